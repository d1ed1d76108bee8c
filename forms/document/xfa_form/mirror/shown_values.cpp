#include "forms/document/xfa_form/mirror/shown_values.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/lc_time.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"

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

bool hasDecimalComma(XFAFieldImpl& field, const xqString& value)
{
    return IsXFANumeric(PeekXFAValueContent(field)) && value.view().find(',') != std::string::npos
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

std::vector<XFANode> ReadXFAShownValues(
    XFAFormModelImpl& form, const std::function<bool(XFANodeImpl& field)>& isTyped)
{
    std::vector<XFANode> read;
    const XFAFormNodes nodes(form);
    const auto readEach = [&](const auto& readField) {
        for (const XFANode& node : nodes.getFields())
            if (XFAFieldImpl* field = GetXFABoundData(node.get()) ? AsXFAField(node) : nullptr)
                if (const std::optional<xqString> stored = readField(*field)) {
                    SetXFARawValue(*field, *stored);
                    read.push_back(node);
                }
    };
    const auto unlessEmpty = [](const xqString& stored) {
        return stored.isEmpty() ? std::nullopt : std::optional(stored);
    };
    readEach(readBoxState);
    bool writesCommas = false;
    readEach([&](XFAFieldImpl& field) {
        const xqString value = field.getRawValueText(), stored = readShownValue(field);
        // What one person has typed says nothing of what a program had stored there before.
        writesCommas
            |= !stored.isEmpty() && hasDecimalComma(field, value) && !(isTyped && isTyped(field));
        return unlessEmpty(stored);
    });
    std::unordered_set<const XFANodeImpl*> isRead;
    for (const XFANode& node : read)
        isRead.insert(node.get());
    if (writesCommas || isTyped)
        readEach([&](XFAFieldImpl& field) -> std::optional<xqString> {
            // "12,5" has become "12.500" where the form stores three decimals.
            if (isRead.contains(&field))
                return std::nullopt;
            const xqString stored = readThousands(field);
            const bool isWhole = !stored.isEmpty()
                && ((writesCommas && !HoldsXFAThousandths(field)) || (isTyped && isTyped(field)));
            return isWhole ? std::optional(stored) : std::nullopt;
        });
    return read;
}
