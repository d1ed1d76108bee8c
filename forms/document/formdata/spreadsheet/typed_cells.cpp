/*
 * Brings numbers, dates and choices into the form in which data hold them, and at the end numbers
 * into the notation of the user's spreadsheet. The walkers at the top visit the fields of one
 * document, or pair those of a copy with the fields of the form that reads it. The functions below
 * them change cells of an ExportRow and note in NumberColumns how each number was written. A text
 * that could mean two things is left alone and noted as undecided. WriteNumberCells relies on
 * these notes, so they have to be complete before it runs.
 */
#include "forms/document/formdata/spreadsheet/typed_cells.h"

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/formats/written_notation.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/amount_marks.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <set>
#include <vector>

#include <unicode/unistr.h>

namespace {

// Scripts write neither leading nor trailing zeros, and most codes with a point have some.
bool isScriptNumber(std::string_view text)
{
    char digits[32];
    const auto end
        = std::to_chars(digits, std::end(digits), ParseDouble(text), std::chars_format::fixed);
    // The text has to come out the same when its number is written back: "7.5" does, while "07.5"
    // and "7.50" both come back as "7.5" and are refused. A text without a point, such as "75", is
    // refused as well.
    return text.find('.') != text.npos && text == std::string_view(digits, end.ptr);
}

// A damaged field costs the others nothing.
template <class Read> void forEachTypedField(PDDoc document, const Read& read)
{
    CPDFieldTree* const fields = GetAllFields(document, true);
    if (!fields)
        return;
    fields->forEachField(true, [&](CPDField* field) {
        tryHost([&] {
            // Calculated fields without a format are visited too, so `read` may get
            // TypedFormat::text and has to tell it apart.
            if (const TypedFormat format = GetTypedFormat(*field);
                format != TypedFormat::text || HasCalculation(field->getDict()))
                read(*field, format, field->getFullName().toText());
        });
        return true;
    });
}

// Into which people write, and that a script of the form's author shows in its own way.
template <class Read> void forEachScriptedText(PDDoc document, const Read& read)
{
    CPDFieldTree* const fields = GetAllFields(document, true);
    if (!fields)
        return;
    fields->forEachField(true, [&](CPDField* field) {
        tryHost([&] {
            // In PDF, "AA" holds a field's additional actions, and "F" among them is the one that
            // formats the value for display. What the page shows can therefore differ from what is
            // stored.
            const CosObj actions = Cos.getDictEntry(field->getDict(), "AA"_atom);
            if (field->getType() == "Tx"_atom && IsDict(actions)
                && Cos.dictHasKey(actions, "F"_atom) && GetTypedFormat(*field) == TypedFormat::text)
                read(*field, field->getFullName().toText());
        });
        return true;
    });
}

// With commas between them, "2" and "3" would be a number.
bool hasSeveralChoices(CPDField& field)
{
    return field.getType() == "ListBox"_atom
        && static_cast<CChoiceBasedField&>(field).getValueStrings(FormString::utf16).size() > 1;
}

// The fields of a copy, each with the one by which the form reads it. Rows that somebody has added
// are like the first one.
template <class Read> void forEachReadField(PDDoc copy, PDDoc reader, const Read& read)
{
    CPDFieldTree* const fields = GetAllFields(copy, true);
    CPDFieldTree* const readers = GetAllFields(reader, true);
    if (!fields || !readers)
        return;
    std::vector<CPDField*> all; // `read` may go through them, too
    fields->forEachField(true, [&](CPDField* field) {
        all.push_back(field);
        return true;
    });
    for (CPDField* const written : all)
        tryHost([&] {
            const CAS::Text column = written->getFullName().toText();
            CPDField* field = FindFieldByName(readers, written->getFullName());
            if (!field)
                field
                    = FindFieldByName(readers, FormString::fromText(InFirstRows(column).handle()));
            // Format and calculation are those of the reader's field. The copy may have lost its
            // own, and `read` has to ask the written field if that matters.
            const TypedFormat format = field ? GetTypedFormat(*field) : TypedFormat::text;
            if (field && (format != TypedFormat::text || HasCalculation(field->getDict()))
                && !hasSeveralChoices(*written))
                read(*written, *field, format, column);
        });
}

// Dropdowns and lists in which something is chosen.
template <class Read> void forEachChoice(PDDoc document, const Read& read)
{
    CPDFieldTree* const fields = GetAllFields(document, true);
    if (!fields)
        return;
    fields->forEachField(true, [&](CPDField* field) {
        if (field->getType() == "ComboBox"_atom || field->getType() == "ListBox"_atom)
            tryHost([&] {
                auto& list = static_cast<CChoiceBasedField&>(*field);
                const std::vector<FormString> chosen = list.getValueStrings(FormString::utf16);
                // An empty first choice counts as none, so `read` can rely on at least one string
                // with a non-empty first.
                if (!chosen.empty() && !chosen.front().isEmpty())
                    read(list, chosen);
            });
        return true;
    });
}

// A field with a number format is noted whatever it holds, one without a format only if its value
// looks like a script's, and a date field not at all. An earlier note for the same column stays.
void noteNumber(CPDField& field, TypedFormat format, const CAS::Text& value,
    const CAS::Text& column, NumberColumns& numbers)
{
    if (format == TypedFormat::number)
        numbers.emplace(column, GetNumberColumn(field));
    else if (format == TypedFormat::text && isScriptNumber(value.utf8()))
        numbers.emplace(column, NumberColumn{HasDecimalComma(), true});
}

// A copy that has lost its XFA part has amounts as people type them, such as "(5)".
FormString readOfCopy(CPDField& reader, TypedFormat format, const FormString& value)
{
    XFAFieldImpl* const own = AsXFAField(reader.getXFANode(true));
    if (own && format == TypedFormat::number) {
        const xqString amount = ReadXFATypedAmount(*own, XQStringFromFormString(value));
        std::string_view number = amount.view();
        number.remove_suffix(number.ends_with('.')); // such forms keep "5." for "5.00"
        // If nothing is left, the value goes to the general reading below instead of being
        // replaced by an empty text.
        if (!number.empty())
            return FormString::plain(number);
    }
    return GetMeantValue(reader, format, value);
}

// A date with other marks was written for another form: "5/6/1950" for none that shows 05.06.1950.
bool hasMarksOfField(CPDField& field, const std::string& date)
{
    const auto picture = GetFieldDatePicture(field);
    const std::size_t mark = date.find_first_of("./-");
    // Only the first mark in the text is compared. Without a picture or a mark there is nothing
    // that could contradict, so the date passes.
    return !picture || mark == date.npos || picture->utf8().find(date[mark]) != std::string::npos;
}

// Whether only people who write decimals otherwise mean a number by this: "7,50", "1.234,50" or
// "1.250.000". One point alone is how data have decimals everywhere.
bool hasOtherMarks(std::string_view text, bool hasDecimalComma)
{
    constexpr std::size_t digitsOfGroup = 3;
    const std::size_t comma = text.rfind(','), point = text.rfind('.'),
                      last = text.find_last_of(",.");
    if (last == text.npos)
        return false;
    const bool isLastComma = last == comma;
    // With both marks, the last one is the decimal. "1.234,50" ends with a comma, which is foreign
    // where decimals have a point and normal where they have a comma.
    if (comma != text.npos && point != text.npos)
        return isLastComma != hasDecimalComma;
    // In "1.250.000" the points can't be decimals. That is foreign where the point is the decimal
    // mark, and normal where it is the comma.
    if (text.find(text[last]) != last) // several of a kind are between groups
        return isLastComma == hasDecimalComma;
    const std::size_t digits
        = std::min(text.find_first_not_of("0123456789", last + 1), text.size()) - last - 1;
    // One mark is left. In "7,50" two digits follow the comma, which can't be a group, so it was
    // written with a decimal comma. In "1,250" three follow, and that passes as a group of
    // thousands.
    return isLastComma && !hasDecimalComma && digits != digitsOfGroup;
}

bool isTypedDate(const CAS::Text& text)
{
    // A date such as 2020-06-05 has one fixed order, so it is the other notations that leave room
    // for a mistake.
    return IsDayWithYear(text) && !IsISODate(text.utf8());
}

// The noise of large amounts stands far in front in their small difference: -0.0599999999999454. A
// result that is noise alone may also be a tiny number, unless the form shows it as 0.
std::string withoutNoiseOfSum(const std::string& number, bool isRounded)
{
    // Expects a text with a point, as writeNumber passes it. In "-0.0599999999999454" the decimals
    // start at 3 and the run of nines at 5, so two decimals are kept and the result is "-0.06".
    const std::size_t first = number.find('.') + 1;
    const std::size_t run = std::min(number.find("0000000", first), number.find("9999999", first));
    if (run == number.npos)
        return number;
    const std::string sum
        = FormatString("%.*f", static_cast<int>(run - first), ParseDouble(number));
    // In "0.0000000000000568" the run starts right behind the point, which leaves "0". That is
    // taken only for a form that rounds what it shows; otherwise the tiny number stays.
    const bool isZero = sum.find_first_not_of("-0.") == sum.npos;
    return !isZero ? sum : isRounded ? "0" : number;
}

std::string withoutNoise(std::string number, const NumberColumn& column)
{
    // A double holds 15 significant digits for sure; what a longer text has behind them may come
    // from binary arithmetic.
    constexpr std::size_t mostDigits = 15, digitsOfNoise = 3;
    if (column.isCalculated && number.size() > mostDigits)
        number = withoutNoiseOfSum(number, column.isRounded);
    // Rounding has to save at least three characters, or the digits are taken as real.
    // "0.30000000000000004" shrinks to "0.3" and is replaced. "1234.5678901234567" loses just two
    // of its 18 and stays. A result with an exponent isn't used either.
    const std::string rounded = FormatString("%.15g", ParseDouble(number));
    return rounded.size() + digitsOfNoise <= number.size() && number.size() > mostDigits
            && rounded.find('e') == rounded.npos
        ? rounded
        : number;
}

CAS::Text getValuesOfItems(CChoiceBasedField& list, const CAS::Text& text)
{
    std::u16string values;
    for (const CAS::Text& value :
        GetValuesOfItems(list, SplitItems(text.units(), ReadListItems(list))))
        values.append(value.units()) += u',';
    // Takes off the comma behind the last value, so there has to be one. readChoice lets no empty
    // text get here.
    values.pop_back();
    CAS::Text all;
    all.setFromUnicode(values);
    return all;
}

// Nothing where the field has neither items nor buttons.
std::optional<CAS::Text> readChoice(CPDField& field, const CAS::Text& text)
{
    const Atom type = field.getType();
    if (type == "CheckBox"_atom || type == "RadioButton"_atom)
        return text.isEmpty() ? CAS::Text::fromBytes("Off") // as some programs write that
                              : GetValueOfButton(static_cast<CChkBxBasedField&>(field), text);
    // Unlike a button, an empty list or dropdown gives nothing, and ReadDataCells then leaves its
    // cell out.
    if (text.isEmpty())
        return std::nullopt;
    if (type == "ComboBox"_atom)
        return GetValueOfItem(static_cast<CChoiceBasedField&>(field), text);
    if (type == "ListBox"_atom)
        return getValuesOfItems(static_cast<CChoiceBasedField&>(field), text);
    return std::nullopt;
}

// XML has a column "list.value[1]" for the second of the items that are chosen in a list.
CPDField* findFieldOfColumn(CPDFieldTree* fields, const CAS::Text& column)
{
    // The exact name goes first, so a field that is really called "list.value" is found as itself
    // and not as part of "list".
    if (CPDField* const field = FindFieldByName(fields, FormString::fromText(column.handle())))
        return field;
    const std::size_t end = column.units().rfind(u".value");
    if (end == std::u16string_view::npos)
        return nullptr;
    CAS::Text name;
    name.setFromUnicode(column.units().substr(0, end));
    CPDField* const list = FindFieldByName(fields, FormString::fromText(name.handle()));
    return list && list->getType() == "ListBox"_atom ? list : nullptr;
}

// Answers 0 where no decimal mark is known, also for a field without a widget. The first widget
// speaks for the others.
char drawnDecimal(CPDField& field)
{
    const bool isShown = field.getWidgetCount() > 0;
    return isShown
        ? GetDrawnDecimal(field.getValueKey(FormString::utf16), field.getWidget(0)->getAnnotDict())
        : 0;
}

CAS::Text writeNumber(const CAS::Text& value, const NumberColumn& column)
{
    std::string number = value.utf8();
    const std::size_t point = number.find('.');
    // Only digits, signs and exactly one point go on. Whole numbers, words and texts with commas,
    // such as "7,50", come back as they are, so typed amounts have to be read before they get
    // here.
    if (point == number.npos || number.rfind('.') != point
        || number.find_first_not_of("0123456789.-") != number.npos)
        return value;
    number = withoutNoise(std::move(number), column);
    // XFA forms keep "5." for "5.00", ".5" for "0.5" and ".0" for "0.00".
    if (number.starts_with('.') || number.starts_with("-."))
        number.insert(number.find('.'), 1, '0');
    if (number.ends_with('.') || number == "0.0")
        number.erase(number.find('.'));
    // Comes last, since the steps before it look for a point and parse the number with it.
    std::ranges::replace(number, '.', HasDecimalComma() ? ',' : '.');
    return CAS::Text::fromUTF8(number);
}

}

bool HasDecimalComma()
{
    // A separator other than a point counts as a comma, and writeNumber then writes a comma.
    return PeluViewUserInterface.getDecimalSeparator() != u'.';
}

bool IsISODate(std::string_view text)
{
    constexpr std::string_view picture = "0000-00-00";
    // Looks at the first ten characters alone. A time may follow, and the digits aren't tested for
    // being a real month or day.
    return text.size() >= picture.size()
        && std::ranges::equal(picture, text.substr(0, picture.size()), [](char expected, char c) {
               return expected == '0' ? c >= '0' && c <= '9' : c == expected;
           });
}

bool IsNumberWithMarks(const CAS::Text& text)
{
    const FormString value = FormString::fromText(text.handle());
    const auto isAmount = [&](bool hasDecimalComma) {
        return readNumericText(ReadTypedAmount(value, hasDecimalComma).toText().utf8()).has_value();
    };
    // Tried with either decimal mark, because it isn't known yet who wrote the text. One without
    // any mark, such as "1250", means the same to both and doesn't count.
    return text.units().find_first_of(u".,") != std::u16string_view::npos
        && (isAmount(false) || isAmount(true));
}

bool MayBeMisread(const CAS::Text& text)
{
    const std::string written = text.utf8();
    // The last case is a lone point where the user has a decimal comma: hasOtherMarks accepts
    // "1.234", but it may be a decimal from data or a group of thousands.
    return isTypedDate(text)
        || (IsNumberWithMarks(text)
            && (hasOtherMarks(written, HasDecimalComma())
                || (HasDecimalComma() && readNumericText(written))));
}

NumberColumn GetNumberColumn(CPDField& field)
{
    // The XFA field decides if there is one; the rest describes a plain PDF field.
    if (XFAFieldImpl* const own = AsXFAField(field.getXFANode(true)))
        return GetNumberColumn(*own);
    // For a calculated column, isRounded is what lets withoutNoiseOfSum turn mere noise into 0.
    return {.hasDecimalComma = ShowsDecimalComma(field),
        .isCalculated = HasCalculation(field.getDict()),
        .isRounded = GetTypedFormat(field) == TypedFormat::number};
}

// What an XFA form has calculated, others have as its pages show it.
NumberColumn GetNumberColumn(XFAFieldImpl& field)
{
    return {.hasDecimalComma = GetXFAPageLocale(field).getDecimalSymbol() == ",",
        .mayHaveWords = GetXFANumbers(field) != XFANumbers::own};
}

void CollectedNumbers::addRow(const std::string& key, const NumberColumns& own)
{
    // Replaces an earlier entry for the row, while `columns` below keeps the notation of the first
    // row that has the column. The order in which rows are added thus decides how the column is
    // read for forms without a format.
    ofRows[key] = own;
    for (const auto& [column, number] : own)
        if (!number.isUndecided)
            columns.emplace(column, number);
}

CAS::Text ReadNumberOfOtherForm(const CAS::Text& written, const NumberColumn& column)
{
    // Scripts write a point even in a form with decimal commas. There a calculated "1.234" would
    // be taken for 1234 if it were read like a typed amount.
    return column.isCalculated && isScriptNumber(written.utf8())
        ? written
        : ReadTypedAmount(FormString::fromText(written.handle()), column.hasDecimalComma).toText();
}

// Tries the export value first, then the name of the button's state, then the text beside it. A
// text that fits none of them is returned unchanged.
CAS::Text GetValueOfButton(CChkBxBasedField& field, const CAS::Text& text)
{
    CAS::Text value = text;
    for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i) {
        const CosObj exported = field.getOptString(i);
        if (IsNull(exported))
            continue;
        const CAS::Text own = CAS::Text::fromCosObject(exported);
        if (own.compare(text) == 0)
            return text;
        // The loop goes on after this match, because a later button may have the text as its
        // export value, and that takes precedence.
        if (StateText(field.getButton(i)->getOnState()).toText().compare(text) == 0)
            value = own;
    }
    if (value.compare(text) != 0)
        return value;
    const auto ofText = FindButtonOfText(field, FormString::fromText(text.handle()));
    return ofText ? ofText->toText() : text;
}

CAS::Text GetValueOfItem(CChoiceBasedField& field, const CAS::Text& text)
{
    return GetValuesOfItems(field, {text}).front();
}

// Gives exactly one value for each text, in the same order. GetValueOfItem and WriteMeantValues
// rely on that when they take the first one or write the values back in place.
std::vector<CAS::Text> GetValuesOfItems(
    CChoiceBasedField& field, const std::vector<CAS::Text>& texts)
{
    const auto isBefore = [](const FormString& one, const FormString& other) {
        return one.compareChars(other) < 0;
    };
    const auto inAnyCase = [](const FormString& text) {
        const std::u16string units = text.units();
        return icu::UnicodeString{units.data(), static_cast<std::int32_t>(units.size())}.foldCase();
    };
    // `item` is the first one with this name in any case. isOnlyOne turns false for good once a
    // different item has the same name; an item whose key and shown text are alike, such as "us"
    // and "US", doesn't conflict with itself.
    struct Alike {
        std::size_t item;
        bool isOnlyOne;
    };
    const std::vector<ChoiceOption> items = field.buildOptionList(FormString::utf16).options;
    std::set<FormString, decltype(isBefore)> keys(isBefore);
    std::map<FormString, FormString, decltype(isBefore)> keysOfShown(isBefore);
    std::map<icu::UnicodeString, Alike> alike;
    for (std::size_t i = 0; i < items.size(); ++i) {
        keys.insert(items[i].key());
        // If two items are shown alike, the key of the first one stays.
        keysOfShown.emplace(items[i].display, items[i].key());
        for (const FormString& name : {items[i].key(), items[i].display}) {
            const auto [known, isNew] = alike.emplace(inAnyCase(name), Alike{i, true});
            known->second.isOnlyOne &= known->second.item == i;
        }
    }
    std::vector<CAS::Text> values;
    for (const CAS::Text& text : texts) {
        const FormString typed = FormString::fromText(text.handle());
        const auto shown = keysOfShown.find(typed);
        const auto similar = alike.find(inAnyCase(typed));
        // Keys come before shown texts: what is the key of one item and the shown text of another
        // stays a key. Case is ignored only as a last resort, for a single candidate, and not in a
        // dropdown into which people may type, where the text can be their own.
        if (keys.contains(typed))
            values.push_back(text);
        else if (shown != keysOfShown.end())
            values.push_back(shown->second.toText());
        else if (!text.isEmpty() && !(field.getFlags() & flagEdit) && similar != alike.end()
            && similar->second.isOnlyOne)
            values.push_back(items[similar->second.item].key().toText());
        else
            values.push_back(text);
    }
    return values;
}

static std::vector<CAS::Text> textsOf(const std::vector<FormString>& strings)
{
    std::vector<CAS::Text> texts;
    for (const FormString& each : strings)
        texts.push_back(each.toText());
    return texts;
}

// May be called with an empty row just to collect the numbers. Formats are handled first, then
// texts shown by scripts, then choices, which may overrule an earlier note.
void ReadTypedCells(PDDoc document, ExportRow& row, NumberColumns& numbers)
{
    forEachTypedField(document, [&](CPDField& field, TypedFormat format, const CAS::Text& column) {
        const auto cell = row.find(column);
        const FormString stored = field.getValueKey(FormString::utf16);
        noteNumber(field, format, stored.toText(), column, numbers);
        // The cell is replaced only while it still holds what the field stores. Anything else has
        // been put there by another step and stays.
        if (cell != row.end() && cell->second.units() == QuoteCell(stored.units()))
            cell->second.setFromUnicode(QuoteCell(GetMeantValue(field, format, stored).units()));
    });
    forEachScriptedText(document, [&](CPDField& field, const CAS::Text& column) {
        // A decimal mark on the page is enough to take the text for a number, even if the stored
        // value alone doesn't look like one. A note made by the walk above stays.
        if (drawnDecimal(field))
            numbers.emplace(column, NumberColumn{HasDecimalComma(), true});
    });
    forEachChoice(document, [&](CChoiceBasedField& field, const std::vector<FormString>& chosen) {
        const auto cell = row.find(field.getFullName().toText());
        std::u16string stored, values;
        for (const FormString& choice : chosen)
            (stored += stored.empty() ? u"" : u",") += choice.units();
        for (const CAS::Text& value : GetValuesOfItems(field, textsOf(chosen)))
            (values += values.empty() ? u"" : u",") += value.units();
        if (cell != row.end() && cell->second.units() == QuoteCell(stored))
            cell->second.setFromUnicode(QuoteCell(values));
        // Without this, WriteNumberCells could read the choices "2" and "3", joined as "2,3", as a
        // number.
        if (cell != row.end() && chosen.size() > 1)
            numbers[cell->first].isUndecided = true;
    });
}

std::set<std::u16string> FindScriptedDates(PDDoc document)
{
    std::set<std::u16string> fields;
    forEachScriptedText(document, [&](CPDField& field, const CAS::Text& column) {
        const auto date = ReadDayAndMonth(field.getValueKey(FormString::utf16).toText().utf8());
        // The indices are dropped, so that the rows of a table share one entry and an open date in
        // one of them is enough.
        if (date && date->isOpen())
            fields.insert(WithoutIndices(column.units()));
    });
    return fields;
}

// Here the document is its own reader. Choices are done first, as the function below deals with
// formats and not with items.
void WriteMeantValues(PDDoc document)
{
    if (!HasXFAForm(document))
        forEachChoice(document, [](CChoiceBasedField& field, std::vector<FormString> chosen) {
            const std::vector<FormString> stored = chosen;
            std::ranges::transform(GetValuesOfItems(field, textsOf(chosen)), chosen.begin(),
                [](const CAS::Text& value) { return FormString::fromText(value.handle()); });
            // A field whose choices are keys already isn't touched, so the document doesn't change
            // without need.
            if (chosen == stored)
                return;
            const CosDoc owner = Cos.getObjectDoc(field.getDict());
            CosObj value = NewStringObject(owner, chosen.front().bytes());
            // The value of a PDF choice field is a string for one choice and an array for several.
            if (chosen.size() > 1) {
                value = Cos.newArray(owner, false, static_cast<std::int32_t>(chosen.size()));
                for (std::int32_t place = 0; const FormString& choice : chosen)
                    Cos.putArrayItem(value, place++, NewStringObject(owner, choice.bytes()));
            }
            Cos.putDictEntry(field.getDict(), "V"_atom, value);
        });
    WriteMeantValues(document, document);
}

void WriteMeantValues(PDDoc document, PDDoc reader)
{
    if (HasXFAForm(document)) // whose data say it
        return;
    // Collected before the first value is written, because the typed values are the evidence for
    // how this copy writes numbers and dates.
    const std::vector<XFAOwnValue> uncertain = FindUncertainValues(document, reader);
    forEachReadField(document, reader,
        [&](CPDField& written, CPDField& field, TypedFormat format, const CAS::Text& column) {
            const auto isThis
                = [&](const XFAOwnValue& value) { return value.field.compare(column) == 0; };
            // In the document itself, fields with a format are put right too. In a copy read by
            // another form, a field that has its own format is left to that one.
            if (format == TypedFormat::text || std::ranges::any_of(uncertain, isThis)
                || (document != reader && GetTypedFormat(written) != TypedFormat::text))
                return;
            const FormString stored = written.getValueKey(FormString::utf16);
            const FormString meant = HasXFAForm(reader)
                ? readOfCopy(field, format, stored)
                : StoreMeantValue(field, field, format, stored);
            // Equal values aren't written again, which leaves their entries as they are.
            if (!(meant == stored))
                Cos.putDictEntry(written.getDict(), "V"_atom,
                    NewStringObject(Cos.getObjectDoc(written.getDict()), meant.bytes()));
        });
}

// A column without a mark is left out, and OtherFormats takes a missing one for 0.
DrawnMarks ReadDrawnMarks(PDDoc copy)
{
    DrawnMarks marks;
    if (CPDFieldTree* const fields = GetAllFields(copy, true))
        fields->forEachField(true, [&](CPDField* field) {
            tryHost([&] { // a damaged one says nothing
                if (field->getType() != "Tx"_atom || GetTypedFormat(*field) != TypedFormat::text)
                    return;
                if (const char mark = drawnDecimal(*field))
                    marks.emplace(field->getFullName().toText(), mark);
            });
            return true;
        });
    return marks;
}

// Learned once and kept with the copy until another reader is asked for. Values that change in
// between don't change it, and the reference is good only until a call with another reader
// replaces the notation.
const WrittenNotation& GetNotationOfCopy(PDDoc copy, PDDoc reader)
{
    DocScriptState& state = *GetDocScriptState(copy, true);
    if (!state.notation || state.readerOfNotation != reader) {
        const auto notation = std::make_shared<WrittenNotation>();
        forEachReadField(
            copy, reader, [&](CPDField& written, CPDField& field, TypedFormat, const CAS::Text&) {
                if (GetTypedFormat(written) == TypedFormat::text)
                    notation->learn(
                        field, written.getValueKey(FormString::utf16), drawnDecimal(written));
            });
        // A field of the copy that still has a number format teaches just one thing: whether this
        // form shows a decimal comma.
        forEachTypedField(copy, [&](CPDField& own, TypedFormat format, const CAS::Text&) {
            if (format == TypedFormat::number && ShowsDecimalComma(own))
                notation->learnDecimalComma();
        });
        state.notation = notation;
        state.readerOfNotation = reader;
    }
    return *state.notation;
}

static Atom keyOfUndecided()
{
    return "ZRVK_Undecided"_atom;
}

// The mark holds the value it is about. It lapses by itself once the field gets another value,
// since IsUndecided compares the two.
void MarkAsUndecided(CPDField& written, const CAS::Text& value)
{
    const CosObj field = written.getDict();
    Cos.putDictEntry(field, keyOfUndecided(),
        NewStringObject(Cos.getObjectDoc(field), FormString::fromText(value.handle()).bytes()));
}

bool IsUndecided(CPDField& written, const CAS::Text& value)
{
    const CosObj marked = Cos.getDictEntry(written.getDict(), keyOfUndecided());
    return !IsNull(marked) && CAS::Text::fromCosObject(marked).compare(value) == 0;
}

void EndUndecided(CPDField& written)
{
    if (Cos.dictHasKey(written.getDict(), keyOfUndecided()))
        Cos.removeDictEntry(written.getDict(), keyOfUndecided());
}

std::vector<XFAOwnValue> ListUndecided(PDDoc form)
{
    std::vector<XFAOwnValue> values;
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        fields->forEachField(true, [&](CPDField* field) {
            if (!Cos.dictHasKey(field->getDict(), keyOfUndecided()))
                return true;
            const CAS::Text value = field->getValueKey(FormString::utf16).toText();
            // A mark that is left over from an earlier value isn't listed.
            if (IsUndecided(*field, value))
                values.push_back({field->getFullName().toText(), value});
            return true;
        });
    return values;
}

// The cheap tests come first: a mark settles the matter, and a text that isn't open at all needs
// no more. The notation of the whole copy is asked only for the rest, as it may have to go through
// all the fields.
bool MayMeanAnotherValueThere(CPDField& written, CPDField& reader, const FormString& value)
{
    const TypedFormat format = GetTypedFormat(reader);
    const CAS::Text text = value.toText();
    if (IsUndecided(written, text))
        return true;
    // What a script has calculated wasn't typed, so its marks aren't in doubt. A reader's field
    // without a number or date format leaves nothing open.
    const bool isOpen = format == TypedFormat::number
        ? FindAmountMarks(text.utf8()).open && !HasCalculation(written.getDict())
        : format == TypedFormat::dateOrTime && isTypedDate(text);
    if (!isOpen)
        return false;
    const PDDoc copy = written.getDocument(), form = reader.getDocument();
    return GetNotationOfCopy(copy, form)
        .mayMeanAnother(reader, value, !AreInOneLanguage(copy, form));
}

std::vector<XFAOwnValue> FindUncertainValues(PDDoc copy, PDDoc reader)
{
    std::vector<XFAOwnValue> values;
    if (HasXFAForm(copy)) // whose data say it
        return values;
    forEachReadField(copy, reader,
        [&](CPDField& written, CPDField& field, TypedFormat, const CAS::Text& column) {
            // A field that has kept its format says itself how its value is to be read.
            if (GetTypedFormat(written) != TypedFormat::text)
                return;
            const FormString value = written.getValueKey(FormString::utf16);
            if (MayMeanAnotherValueThere(written, field, value))
                values.push_back({column, value.toText()});
        });
    return values;
}

bool MayHaveOtherTotals(PDDoc copy, PDDoc reader, const std::vector<XFAOwnValue>& uncertain)
{
    const auto isAmount = [&](const XFAOwnValue& value) {
        // Rows that were added in the copy don't exist in the reader, so the field is looked up by
        // its name in the first rows.
        CPDField* const field = FindFieldByName(
            GetAllFields(reader, true), FormString::fromText(InFirstRows(value.field).handle()));
        return field && GetTypedFormat(*field) == TypedFormat::number;
    };
    // An uncertain amount is enough by itself. If only other values are uncertain, the answer is
    // yes only for documents whose permanent ids differ.
    return !uncertain.empty()
        && (std::ranges::any_of(uncertain, isAmount)
            || GetDocIdBytes(copy, DocIdPart::permanent)
                != GetDocIdBytes(reader, DocIdPart::permanent));
}

bool HasUnreadValues(PDDoc copy)
{
    CPDFieldTree* const fields = GetAllFields(copy, true);
    // Returning false ends the walk, and forEachField then answers false. So this stops at the
    // first unread value.
    return fields && !fields->forEachField(true, [](CPDField* field) {
        bool isUnread = false;
        tryHost([&] { // a damaged one says nothing
            if (field->getType() != "Tx"_atom || GetTypedFormat(*field) != TypedFormat::text)
                return;
            const CAS::Text text = field->getValueKey(FormString::utf16).toText();
            isUnread = IsNumberWithMarks(text) || isTypedDate(text);
        });
        return !isUnread;
    });
}

void ReadCellsOfCopy(PDDoc copy, PDDoc reader, ExportRow& row, NumberColumns& ofRow)
{
    forEachReadField(copy, reader,
        [&](CPDField& written, CPDField& field, TypedFormat format, const CAS::Text& column) {
            const bool isNumber = format == TypedFormat::number;
            const auto cell = row.find(column);
            if ((format != TypedFormat::dateOrTime && !isNumber) || cell == row.end()
                || GetTypedFormat(written) != TypedFormat::text)
                return;
            const FormString stored = written.getValueKey(FormString::utf16);
            const bool isUncertain = MayMeanAnotherValueThere(written, field, stored);
            // Noted even if nothing is uncertain. The entry tells WriteNumberCells that the cell
            // is read, while an undecided one makes it leave the text alone.
            if (isNumber)
                ofRow.emplace(column, NumberColumn{.isUndecided = isUncertain});
            if (!isUncertain)
                cell->second.setFromUnicode(QuoteCell(readOfCopy(field, format, stored).units()));
        });
}

FormNumbers::FormNumbers(PDDoc form)
{
    forEachTypedField(form, [&](CPDField& field, TypedFormat format, const CAS::Text& column) {
        // Without a value, no text field can pass for a script's number here, so `columns` gets
        // only the fields with a number format.
        noteNumber(field, format, {}, column, columns);
        hasFormats = hasFormats || format != TypedFormat::text;
        if (format == TypedFormat::dateOrTime)
            dates.add(column);
    });
}

// Goes through the typed fields twice: amounts and notation first learn from every cell, and only
// then is the first one decided. In a single pass, the early cells would be judged with less
// evidence than the late ones.
ReadCells ReadDataCells(PDDoc form, const ExportRow& row)
{
    ReadCells read;
    AmountsOfData amounts;
    WrittenNotation notation;
    forEachTypedField(form, [&](CPDField& field, TypedFormat format, const CAS::Text& column) {
        const auto cell = row.find(column);
        if (cell == row.end())
            return;
        const FormString value = FormString::fromText(TextOfCell(cell->second).handle());
        notation.learn(field, value);
        if (format == TypedFormat::number)
            amounts.learn(field, value);
    });
    forEachTypedField(form, [&](CPDField& field, TypedFormat format, const CAS::Text& column) {
        const auto cell = row.find(column);
        if (cell == row.end())
            return;
        const CAS::Text text = TextOfCell(cell->second);
        noteNumber(field, format, text, column, read.numbers);
        // A calculated field without a format gets its note above, but its text isn't converted.
        if (format == TypedFormat::text || text.isEmpty())
            return;
        const FormString value = FormString::fromText(text.handle());
        // An amount that is classified as whole has its marks only between groups, so they are
        // simply taken out. The others are read with the field's own format.
        const ForeignAmount amount = amounts.classify(field, value);
        const bool isWhole = amount == ForeignAmount::whole;
        const FormString meant
            = isWhole ? WithoutMarks(value) : GetMeantValue(field, format, value);
        read.cells[column].setFromUnicode(QuoteCell(meant.units()));
        // For amounts, the classification ends the doubt once it says whole or fraction. Dates
        // depend on the notation learned in the first pass.
        const bool isForeign = format == TypedFormat::number
            ? !isWhole && amount != ForeignAmount::fraction && MayMeanAnotherValue(field, value)
            : notation.mayMeanAnother(field, value, false);
        if (isForeign)
            read.foreign.push_back({column, text});
        if (MayBeInAnotherMonth(field, value))
            read.openDates.push_back(column);
        if (HasDayForMonth(field, value))
            read.otherDates.push_back(column);
        // Counts as read if a number comes out and its marks suit the field. A date has to be in
        // data form already, or be changed by the reading and have the marks of the field's
        // picture.
        const bool isRead = format == TypedFormat::number
            ? readNumericText(meant.toText().utf8()).has_value()
                && !hasOtherMarks(text.utf8(), ShowsDecimalComma(field))
            : IsISODate(text.utf8()) || (!(meant == value) && hasMarksOfField(field, text.utf8()));
        read.unread += !isRead;
    });
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        for (const auto& [column, cell] : row) {
            CPDField* const field = findFieldOfColumn(fields, column);
            const CAS::Text text = TextOfCell(cell);
            // Typed cells have been dealt with above; this is for buttons, dropdowns and lists.
            if (!field || read.cells.contains(column))
                continue;
            if (const auto value = readChoice(*field, text))
                read.cells[column].setFromUnicode(QuoteCell(value->units()));
        }
    return read;
}

void CollectXFANumberColumns(XFAFormModelImpl& form, ColumnNames names, NumberColumns& numbers)
{
    const XFAFormNodes nodes{form};
    for (const XFANode& node : nodes.getFields()) {
        auto* const field = dynamic_cast<XFAFormFieldImpl*>(node.get());
        // Takes fields with a number format, and calculated ones whose raw value looks like a
        // script's number.
        if (!field
            || !(GetXFANumbers(*field) != XFANumbers::none
                || (IsXFACalculated(*node) && isScriptNumber(field->getRawValueText()))))
            continue;
        // Data may name a column otherwise than the form does. A field that isn't bound to any
        // data gets no column then.
        XFANodeImpl* const named = names == ColumnNames::ofData ? field->getDataNode()
                                                                : static_cast<XFANodeImpl*>(field);
        if (named)
            numbers.emplace(CAS::Text::fromUTF8(WithoutXFARoot(
                                std::string{named->getSOMExpression().view()}, names)),
                GetNumberColumn(*field));
    }
}

// Has to be the last step for numbers. Afterwards the cells have the user's decimal mark, while
// writeNumber and the tests for script numbers expect a point.
void WriteNumberCells(ExportRowTable& rows, const CollectedNumbers& numbers)
{
    for (auto& [key, row] : rows) {
        const auto own = numbers.ofRows.find(key);
        for (auto& [column, cell] : row) {
            const auto number = numbers.columns.find(column);
            if (number == numbers.columns.end())
                continue;
            CAS::Text value = TextOfCell(cell);
            // A row without an entry holds plain data and is written directly. In a row that has
            // one, a missing column means that its own form has no number there, so the text is
            // read as people type it, in the notation of the form that does.
            if (own != numbers.ofRows.end()) {
                const auto ofRow = own->second.find(column);
                if (ofRow == own->second.end())
                    value = ReadNumberOfOtherForm(value, number->second);
                else if (ofRow->second.isUndecided)
                    continue;
            }
            cell.setFromUnicode(QuoteCell(writeNumber(value, number->second).units()));
        }
    }
}

void WriteTimesAlike(ExportRowTable& rows)
{
    // The quotes belong to the pictures, as cells are quoted. Lengths have to agree too, so a
    // longer text that contains a time isn't touched.
    constexpr std::u16string_view hoursAndMinutes = u"\"00:00\"", withSeconds = u"\"00:00:00\"";
    const auto isLike = [](const CAS::Text& cell, std::u16string_view picture) {
        return std::ranges::equal(cell.units(), picture, [](char16_t letter, char16_t expected) {
            return expected == u'0' ? letter >= u'0' && letter <= u'9' : letter == expected;
        });
    };
    // Columns are collected from all rows first, since the time with seconds may stand below those
    // without. Then "09:30" becomes "09:30:00" in these columns; one in which no row has seconds
    // stays as it is.
    std::set<CAS::Text, TextOrder> exact;
    for (const auto& [key, row] : rows)
        for (const auto& [column, cell] : row)
            if (isLike(cell, withSeconds))
                exact.insert(column);
    for (const CAS::Text& column : exact)
        for (auto& [key, row] : rows)
            if (const auto cell = row.find(column);
                cell != row.end() && isLike(cell->second, hoursAndMinutes))
                cell->second.setFromUnicode(
                    QuoteCell(UnquoteCell(cell->second.units()).append(u":00")));
}
