/*
 * Turns what people and other programs have written for a form's fields into what the fields
 * store: words for boxes, dates, captions of list items, and amounts with marks.
 * ReadXFAShownValues goes over the fields for boxes, then for dates and items, and last for
 * amounts, and writes what it has read into the form. As "1.250" can mean two numbers, an
 * AmountReader learns from the amounts before it reads them. ClearUpXFATypedAmounts uses the same
 * reader for a list of typed values and changes that list, not the form.
 */
#include "forms/document/xfa_form/mirror/shown_values.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/lc_time.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/known_name.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/amount_marks.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/same_entry.h"

#include <unordered_set>

namespace {

// The one item that differs from the text in capitals alone. Where people may write anything, they
// have meant what they wrote.
xqString findItemAlike(XFAFieldImpl& field, const xqString& text)
{
    XFANodeImpl* const widget = PeekXFAWidget(field);
    xqString found;
    if (GetXFATag(widget) != XFATag::choiceList || widget->getFlag(XFATag::textEntry))
        return found;
    for (std::int32_t i = 0; i < field.getItemCount(); ++i) {
        const xqString value = field.getSaveItem(i);
        const auto isAlike = [&](const xqString& name) {
            return isSameText(name.view(), text.view(), Capitals::areShown);
        };
        // An item whose stored value and caption are both alike counts once.
        if (!isAlike(value) && !isAlike(field.getDisplayItem(i)))
            continue;
        // With "Yes" and "YES" in the list, "yes" could mean either, so none is taken.
        if (!found.isEmpty())
            return {};
        found = value;
    }
    return found;
}

xqString findItemOf(XFAFieldImpl& field, const xqString& text)
{
    // Capitals are disregarded just where the list has no item for the text as it is written.
    const xqString item = field.getBoundItem(text);
    return item.isEmpty() ? findItemAlike(field, text) : item;
}

// Of a list that takes several; those that it can't read stay. Nothing where it knows all of them.
std::optional<xqString> readItems(XFAExDataImpl& chosen, XFAFieldImpl& field)
{
    xqString stored;
    bool isAnyRead = false;
    for (const xqString& value : chosen.getValues()) {
        // A value that has a display text is an item's stored value already. If "Red" is the
        // caption of "1", the chosen "Red" and "2" become "1" and "2", a line each.
        const xqString item
            = field.lookupDisplayText(value).isEmpty() ? findItemOf(field, value) : xqString();
        isAnyRead |= !item.isEmpty();
        if (!stored.isEmpty())
            stored.appendChar('\n');
        stored.append(item.isEmpty() ? value : item);
    }
    return isAnyRead ? std::optional(stored) : std::nullopt;
}

// Nothing where the field holds that already, or can't read it.
std::optional<xqString> readDateOrItem(XFAFieldImpl& field)
{
    const xqString value = field.getRawValueText();
    if (auto* const several = castObject<XFAExDataImpl>(PeekXFAValueContent(field));
        several && IsXFAListBox(PeekXFAWidget(field)))
        return readItems(*several, field);
    const bool isDate = HoldsXFADateOrTime(field);
    const bool hasItems = IsXFANumeric(PeekXFAValueContent(field))
        || GetXFATag(PeekXFAWidget(field)) == XFATag::choiceList;
    // A date field isn't searched for items, even if it has some. A field that is neither a date,
    // a number nor a choice keeps its text.
    if (value.isEmpty() || (isDate ? IsXFAStoredDate(field, value) : !hasItems))
        return std::nullopt;
    const xqString stored = isDate                 ? ReadXFATypedDate(field, value)
        : field.lookupDisplayText(value).isEmpty() ? findItemOf(field, value)
                                                   : xqString();
    return stored.isEmpty() ? std::nullopt : std::optional(stored);
}

// What the data have for a number field, letter for letter. Empty for an item of a list.
xqString writtenAmountOf(XFAFieldImpl& field)
{
    // Taken from the data node, as the marks in its text are what AmountReader learns from. List
    // items are left out, since a caption or code with a mark says nothing of how amounts are
    // written.
    auto* const data = castObject<XFADataValueImpl>(GetXFABoundData(&field));
    const bool isAmount = data && IsXFANumeric(PeekXFAValueContent(field))
        && field.lookupDisplayText(field.getRawValueText()).isEmpty();
    return isAmount ? data->getValue().trimBlank() : xqString();
}

// Browsers say "on" and "off" of a box that has no words of its own for that, and other programs
// "Off" of any. Nothing where the value is none of these.
std::optional<xqString> readBoxState(XFAFieldImpl& field)
{
    const auto on = field.getOnValue(), off = field.getOffValue(); // neither has another field
    const std::string value(field.getRawValueText().view());
    // Where "on" or "off" is the box's own word, it is what the field stores already.
    if (!on || (value != "on" && value != "off" && value != "Off") || value == on->view()
        || (off && value == off->view()))
        return std::nullopt;
    // Either spelling of "off" becomes the box's own word for that, or an empty text if it has
    // none.
    if (value != "on")
        return off.value_or(xqString());
    // A box that lists its own words, such as "Yes" and "No", doesn't take "on" for the first of
    // them: the value stays as it is.
    const XFANodeImpl* const items = field.peekElement(XFATag::items);
    return items && items->hasChildren() ? std::nullopt : on;
}

}

// Whether three decimals fit the field, which makes "1.250" a possible fraction there. An integer
// has 0 decimals and a decimal field with two has no room; three, or a negative number, which XFA
// uses for no limit, will do. Types other than these two count as having room.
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
    // Fields of the type time need an ISO time. For others, an ISO date isn't enough if the field
    // lacks the day.
    return GetXFATag(PeekXFAValueContent(field)) == XFATag::time
        ? LcTime::parseISO(value).has_value()
        : LcDate::parseISO(value).has_value() && !LacksXFADay(field, value);
}

namespace {

// Which marks somebody has before decimals, as far as his amounts tell.
struct Writer {
    bool hasPoint = false, hasComma = false;

    // Someone who has written both "12.5" and "12,5" tells as little as someone who has written
    // neither.
    bool isKnown() const { return hasPoint != hasComma; }
    void learn(char decimal)
    {
        hasPoint |= decimal == '.';
        hasComma |= decimal == ',';
    }
};

// What tells "1.250" for 1250 from 1.25, and "1,250" likewise.
class AmountReader {
public:
    // Both arguments are kept as references and have to outlive the reader.
    AmountReader(
        XFAFormModelImpl& form, const std::function<XFANotation(XFANodeImpl& field)>& notationOf)
        : form_(form)
        , notationOf_(notationOf)
    {
    }

    // What one person has typed says nothing of what a program had stored there before.
    void learn(XFAFieldImpl& field, const xqString& value)
    {
        const AmountMarks marks = FindAmountMarks(value.view());
        if (!marks.open && !marks.decimal)
            return;
        const bool isStorable = IsXFANumber(*PeekXFAValueContent(field), value);
        // In a field for integers, a mark that could be either can't stand before decimals, so it
        // parts the thousands, and the other one is the decimal mark: "1,250" there teaches '.'.
        const bool isWhole = marks.open && !isStorable
            && GetXFATag(PeekXFAValueContent(field)) == XFATag::integer
            && (marks.open == ',' || !ReadXFATypedAmount(field, value).isEmpty());
        const char decimal = isWhole ? (marks.open == ',' ? '.' : ',') : marks.decimal;
        if (!decimal)
            return;
        const XFANotation notation = notationOf(field);
        // Of unknown origin, an amount that the field could store as it stands teaches nothing,
        // since a program may have written it as well as a person.
        if (notation == XFANotation::typed || (notation == XFANotation::unknown && !isStorable))
            typed_.learn(decimal);
        else if (isOfProgram(notation)
            && !(isStorable && form_.merge().hasFilled(*GetXFABoundData(&field))))
            stored_.learn(decimal);
    }

    // As the field stores it, and empty for what is no number there.
    xqString read(XFAFieldImpl& field, const xqString& value, XFAShownValues& values) const
    {
        const AmountMarks marks = FindAmountMarks(value.view());
        const bool isStorable = IsXFANumber(*PeekXFAValueContent(field), value);
        if (isStorable && !marks.open)
            return value;
        const xqString radix = GetXFAPageLocale(field).getDecimalSymbol();
        xqString amount = ReadXFATypedAmount(field, value);
        if (marks.open) {
            // Both readings are made. For "1.250", the mark is taken out for 1250; for the
            // fraction, the text is used as it is if the field can store it, or else read with the
            // page's decimal symbol in place of the mark.
            const xqString whole = readWith({}, marks.open, field, value);
            const xqString fraction
                = isStorable ? value : readWith(radix, marks.open, field, value);
            // The form's own reading is still in amount here. If it equals the whole one, the form
            // takes this mark for one between thousands.
            const Meaning meaning = findMeaning(
                field, marks.open, isStorable, isSameValue(amount.view(), whole.view()));
            amount = meaning.isWhole || fraction.isEmpty() ? whole : fraction;
            // Without a fraction there is just one reading and no doubt. Results that the form
            // calculates itself aren't listed either, unless somebody has overridden them. The
            // text names the chosen reading first.
            if (!meaning.isCertain && !fraction.isEmpty()
                && (!IsXFACalculated(field) || IsXFAResultOverridden(field)))
                values.uncertain.emplace_back(&field,
                    ShowXFAValue(field, amount)
                        .append(" and not "_xq)
                        .append(ShowXFAValue(field, meaning.isWhole ? fraction : whole)));
        } else if (amount.isEmpty() && marks.decimal) // "0,5" where groups have a comma
            amount = readWith(radix, marks.decimal, field, value);
        return amount;
    }

private:
    // isWhole says that the mark parts thousands; isCertain, that the user needn't hear of the
    // other reading.
    struct Meaning {
        bool isWhole, isCertain;
    };

    static bool isOfProgram(XFANotation notation)
    {
        return notation == XFANotation::stored || notation == XFANotation::foreign;
    }

    static xqString readWith(
        const xqString& replacement, char mark, XFAFieldImpl& field, const xqString& value)
    {
        return ReadXFATypedAmount(
            field, xqString(value).replaceAll(xqString(std::string_view(&mark, 1)), replacement));
    }

    // Nobody types three decimals where the field has no room for them.
    Meaning findMeaningOfTyped(
        const Writer& writer, char mark, bool isGroupOfForm, bool hasThousandths) const
    {
        // A writer known for "12,5" uses '.' between thousands, and one known for "12.5" uses ','.
        // Of others, the form's own habit is assumed.
        const bool isGroupOfWriter
            = writer.isKnown() ? writer.hasComma == (mark == '.') : isGroupOfForm;
        // With a writer known for "12.5", a form that groups by '.' and a field of two decimals,
        // "1.250" is still 1250, and certain. With room for three decimals it is 1.25, but in
        // doubt.
        const bool isWhole = isGroupOfWriter || (isGroupOfForm && !hasThousandths);
        // For an unknown writer, hasPoint means that both marks were seen, which is no agreement.
        const bool isAgreed
            = writer.isKnown() ? isGroupOfWriter == isGroupOfForm : !writer.hasPoint;
        return {isWhole,
            isAgreed ? writer.isKnown() || isWhole || hasThousandths : isWhole && !hasThousandths};
    }

    // The form itself stores three decimals in some fields alone.
    Meaning findMeaningOfStored(bool isGroupOfForm, bool hasThousandths, bool isForeign) const
    {
        // Nothing speaks for decimal commas, so "1.250" is 1.25, as stored. That is certain if the
        // notation is told and not foreign, or, without notations, if other amounts have a decimal
        // point. Failing that, the form must not group by this mark, or the field must have room
        // for three decimals.
        if (!stored_.hasComma) {
            const bool isKnown = notationOf_ ? !isForeign : stored_.hasPoint;
            return {false, isKnown || !isGroupOfForm || hasThousandths};
        }
        // Next to "12,5" in the data, "1.250" in a field of two decimals is 1250. It stays in
        // doubt if decimal points were seen as well, or if three decimals would fit.
        return {!hasThousandths || (!notationOf_ && !stored_.hasPoint),
            !hasThousandths && !stored_.hasPoint};
    }

    Meaning findMeaning(XFAFieldImpl& field, char mark, bool isStorable, bool isGroupOfForm) const
    {
        const bool hasThousandths = HoldsXFAThousandths(field);
        const XFANotation notation = notationOf(field);
        if (isOfProgram(notation) && isStorable)
            return findMeaningOfStored(
                isGroupOfForm, hasThousandths, notation == XFANotation::foreign);
        // Nobody knows who wrote it, so a whole number is assumed just where something speaks for
        // it and three decimals don't fit, and even then it is listed as uncertain.
        if (notation == XFANotation::unknown && isStorable)
            return isGroupOfForm || typed_.hasComma
                ? Meaning{!hasThousandths, false}
                : Meaning{false, hasThousandths || typed_.hasPoint};
        return findMeaningOfTyped(
            isOfProgram(notation) ? stored_ : typed_, mark, isGroupOfForm, hasThousandths);
    }

    XFANotation notationOf(XFAFieldImpl& field) const
    {
        // Without a function to ask, everything counts as stored by a program.
        return notationOf_ ? notationOf_(field) : XFANotation::stored;
    }

    XFAFormModelImpl& form_;
    const std::function<XFANotation(XFANodeImpl& field)>& notationOf_;
    Writer stored_, typed_;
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
    // Fields may share their data, where "12,5" becomes "12.500" if the form stores three decimals.
    std::unordered_set<const XFANodeImpl*> isRead;
    // The first field that reads a data node settles it: isRead keeps other fields with the same
    // data from reading the result again, in this pass and the later ones.
    const auto readEach = [&](const auto& readField) {
        for (const XFANode& node : nodes.getFields()) {
            const XFANodeImpl* const data = GetXFABoundData(node.get());
            XFAFieldImpl* const field = data && !isRead.contains(data) ? AsXFAField(node) : nullptr;
            // Kept from before the value is replaced, since the call about the century needs the
            // text as it was written.
            const xqString written = field ? field->getRawValueText() : xqString();
            if (const std::optional<xqString> stored = field ? readField(*field) : std::nullopt) {
                SetXFARawValue(*field, *stored);
                if (HoldsXFADateOrTime(*field))
                    TellOfXFACentury(*field, written, {});
                values.read.push_back(node);
                isRead.insert(data);
            }
        }
    };
    readEach(readBoxState);
    // Before the amounts are looked at: a caption that was a number with marks is an item's value
    // by then, and writtenAmountOf leaves it out.
    readEach(readDateOrItem);
    const bool isAnyOpen = std::ranges::any_of(nodes.getFields(), [](const XFANode& node) {
        XFAFieldImpl* const field = AsXFAField(node);
        return field && FindAmountMarks(writtenAmountOf(*field).view()).open;
    });
    // All amounts are learnt from before the first is read, as one at the end of the form may
    // settle one at its start. If no mark is open to two readings, there is no need to learn.
    AmountReader amounts(form, notationOf);
    for (const XFANode& node : nodes.getFields())
        if (XFAFieldImpl* const field = isAnyOpen ? AsXFAField(node) : nullptr)
            amounts.learn(*field, writtenAmountOf(*field));
    readEach([&](XFAFieldImpl& field) {
        const xqString written = writtenAmountOf(field);
        const xqString amount
            = written.isEmpty() ? xqString() : amounts.read(field, written, values);
        // An amount that stays as written isn't set again, but it may have been listed as
        // uncertain all the same.
        return amount.isEmpty() || amount == written ? std::nullopt : std::optional(amount);
    });
    return values;
}

std::vector<XFAOwnValue> ClearUpXFATypedAmounts(
    XFAFormModelImpl& form, std::vector<XFAOwnValue>& values)
{
    // Has to be a variable of this very type: from a lambda handed over directly, a temporary
    // would be made, and the reader would keep a reference to it after its end.
    const std::function<XFANotation(XFANodeImpl&)> typed
        = [](XFANodeImpl&) { return XFANotation::typed; };
    AmountReader amounts(form, typed);
    const XFAFormNodes nodes(form);
    const auto forEachAmount = [&](const auto& visit) {
        for (XFAOwnValue& own : values) {
            if (own.isAsSaved || own.isRestored) // as the form itself has written it
                continue;
            if (XFAFieldImpl* const field = AsXFAField(nodes.find(own.field.utf8()));
                field && IsXFANumeric(PeekXFAValueContent(*field)))
                visit(own, *field, xqString(own.value.utf8()).trimBlank());
        }
    };
    // Entries that don't fill a gap aren't changed below, but they tell how this person writes
    // amounts.
    forEachAmount([&](XFAOwnValue&, XFAFieldImpl& field, const xqString& text) {
        amounts.learn(field, text);
    });
    XFAShownValues read;
    forEachAmount([&](XFAOwnValue& own, XFAFieldImpl& field, const xqString& text) {
        if (!own.fillsGap)
            return;
        const xqString amount = amounts.read(field, text, read);
        // Rewritten just where the form would read the text otherwise. With "12,5" in another
        // entry, "1.250" in a field of two decimals becomes "1250" if the page has decimal points.
        // The amount's point gives way to the page's symbol, as the entry is still a typed text.
        if (!amount.isEmpty()
            && !isSameValue(amount.view(), ReadXFATypedAmount(field, text).view()))
            own.value = NewASTextFromXQString(
                xqString(amount).replaceAll(".", GetXFAPageLocale(field).getDecimalSymbol()));
    });
    return read.listUncertain();
}
