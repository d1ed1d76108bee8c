#include "forms/document/xfa_form/mirror/shown_values.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/lc_time.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/known_name.h"

#include <unordered_set>

namespace {

// Empty where the field holds that already, or can't read it.
xqString readShownValue(XFAFieldImpl& field)
{
    const xqString value = field.getRawValueText();
    if (value.isEmpty())
        return {};
    const XFANodeImpl* const content = PeekXFAValueContent(field);
    const bool isDate = HoldsXFADateOrTime(field), isNumber = IsXFANumeric(content);
    if (!isDate && !isNumber && GetXFATag(PeekXFAWidget(field)) != XFATag::choiceList)
        return {};
    if (isDate)
        return IsXFAStoredDate(field, value) ? xqString() : ReadXFATypedDate(field, value);
    if (!field.lookupDisplayText(value).isEmpty())
        return {};
    if (const xqString item = field.getBoundItem(value); !item.isEmpty())
        return item;
    return isNumber && !IsXFANumber(*content, value) ? ReadXFATypedAmount(field, value)
                                                     : xqString();
}

// Browsers say "on" and "off" of a box that has no words of its own for that. Nothing where the
// value is none of these.
std::optional<xqString> readBoxState(XFAFieldImpl& field)
{
    const auto on = field.getOnValue(), off = field.getOffValue(); // neither has another field
    const std::string value(field.getRawValueText().view());
    if (!on || (value != "on" && value != "off") || value == on->view()
        || (off && value == off->view()))
        return std::nullopt;
    if (value == "off")
        return off.value_or(xqString());
    const XFANodeImpl* const items = field.peekElement(XFATag::items);
    return items && items->hasChildren() ? std::nullopt : on;
}

bool isInCommaNumbers(XFAFieldImpl& field)
{
    return IsXFANumeric(PeekXFAValueContent(field))
        && GetXFAPageLocale(field).getDecimalSymbol() == ",";
}

// "1.000", which is 1000 for who also writes "1.000,50".
xqString readThousands(XFAFieldImpl& field)
{
    constexpr std::size_t digitsOfGroup = 3;
    auto* const data = castObject<XFADataValueImpl>(GetXFABoundData(&field));
    if (!data || !IsXFANumeric(PeekXFAValueContent(field))
        || GetXFAPageLocale(field).getDecimalSymbol() == ".")
        return {};
    const xqString value = data->getValue();
    const std::size_t point = value.view().find('.');
    const bool hasGroup = point != std::string::npos && point > 0
        && point + 1 + digitsOfGroup == value.view().size()
        && value.view().find_first_not_of("-.0123456789") == std::string::npos;
    return hasGroup ? ReadXFATypedAmount(field, value) : xqString();
}

}

bool HoldsXFAThousandths(XFANodeImpl& field)
{
    constexpr int digitsOfGroup = 3;
    XFANodeImpl* const content = PeekXFAValueContent(field);
    const XFATag type = GetXFATag(content);
    const int decimals = type == XFATag::integer ? 0
        : type == XFATag::decimal                ? content->getInteger(XFATag::fracDigits)
                                                 : digitsOfGroup;
    return decimals < 0 || decimals >= digitsOfGroup;
}

bool IsXFAStoredDate(XFAFieldImpl& field, const xqString& value)
{
    return GetXFATag(PeekXFAValueContent(field)) == XFATag::time
        ? LcTime::parseISO(value).has_value()
        : LcDate::parseISO(value).has_value();
}

namespace {

// What tells "1.250" for 1250 from 1.25 in a form whose numbers have a decimal comma.
class AmountReader {
public:
    AmountReader(
        XFAFormModelImpl& form, const std::function<XFANotation(XFANodeImpl& field)>& notationOf)
        : form_(form)
        , notationOf_(notationOf)
    {
    }

    // "12,50" and, in a field for whole numbers, "1.250" are written as the form shows them; "12.5"
    // is not. What one person has typed says nothing of what a program had stored there before.
    void learn(XFAFieldImpl& field, const xqString& value, bool isRead)
    {
        bool& isSeen = isRead ? isAsShown_ : isAsStored_;
        if (isSeen || !isInCommaNumbers(field)
            || value.view().find_first_of(".,") == std::string::npos)
            return;
        const bool tells = isRead
            || (IsXFANumber(*PeekXFAValueContent(field), value) && readThousands(field).isEmpty()
                && !form_.merge().hasFilled(*GetXFABoundData(&field)));
        isSeen = tells && notationOf(field) == XFANotation::stored;
    }

    std::optional<xqString> read(XFAFieldImpl& field, XFAShownValues& values) const
    {
        if (!isAsShown_ && !notationOf_)
            return std::nullopt;
        const xqString amount = readThousands(field);
        const XFANotation notation = amount.isEmpty() ? XFANotation::stored : notationOf(field);
        if (amount.isEmpty() || (notation == XFANotation::stored && !isAsShown_))
            return std::nullopt;
        // The form itself stores three decimals in some fields alone.
        const bool mayBeStored = HoldsXFAThousandths(field);
        const bool isWhole
            = notation == XFANotation::typed || !mayBeStored || (!notationOf_ && !isAsStored_);
        const bool isCertain = notation == XFANotation::typed
            || (notation == XFANotation::stored && !mayBeStored && !isAsStored_);
        if (!isCertain && !IsXFACalculated(field)) {
            const xqString whole = ShowXFAValue(field, amount),
                           fraction = ShowXFAValue(field, field.getRawValueText());
            const auto& [now, other]
                = isWhole ? std::tie(whole, fraction) : std::tie(fraction, whole);
            values.uncertain.emplace_back(&field,
                xqString(std::string(now.view()) + " and not " + std::string(other.view())));
        }
        return isWhole ? std::optional(amount) : std::nullopt;
    }

private:
    XFANotation notationOf(XFAFieldImpl& field) const
    {
        return notationOf_ ? notationOf_(field) : XFANotation::stored;
    }

    XFAFormModelImpl& form_;
    const std::function<XFANotation(XFANodeImpl& field)>& notationOf_;
    bool isAsShown_ = false, isAsStored_ = false;
};

}

std::vector<XFAOwnValue> XFAShownValues::listUncertain() const
{
    std::vector<XFAOwnValue> list;
    for (const auto& [field, text] : uncertain)
        list.push_back(
            {NewASTextFromXQString(GetXFAKnownName(field.get())), NewASTextFromXQString(text)});
    return list;
}

XFAShownValues ReadXFAShownValues(
    XFAFormModelImpl& form, const std::function<XFANotation(XFANodeImpl& field)>& notationOf)
{
    XFAShownValues values;
    const XFAFormNodes nodes(form);
    const auto readEach = [&](const auto& readField) {
        for (const XFANode& node : nodes.getFields())
            if (XFAFieldImpl* field = GetXFABoundData(node.get()) ? AsXFAField(node) : nullptr)
                if (const std::optional<xqString> stored = readField(*field)) {
                    SetXFARawValue(*field, *stored);
                    values.read.push_back(node);
                }
    };
    readEach(readBoxState);
    AmountReader amounts(form, notationOf);
    readEach([&](XFAFieldImpl& field) {
        const xqString value = field.getRawValueText(), stored = readShownValue(field);
        amounts.learn(field, value, !stored.isEmpty());
        return stored.isEmpty() ? std::nullopt : std::optional(stored);
    });
    std::unordered_set<const XFANodeImpl*> isRead;
    for (const XFANode& node : values.read)
        isRead.insert(node.get());
    readEach([&](XFAFieldImpl& field) {
        // "12,5" has become "12.500" where the form stores three decimals.
        return isRead.contains(&field) ? std::nullopt : amounts.read(field, values);
    });
    return values;
}
