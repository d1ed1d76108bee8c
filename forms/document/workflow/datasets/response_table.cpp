/*
 * Keeps the table of a response file, where a form field is a column of the portfolio's schema and
 * a returned form is an embedded file with its cells. UpdateRow is the main path: it reads an
 * answer, adds missing columns for an XFA form, and then sets or clears the cell of each data
 * column. SetDataCell chooses between number, date and text by the column's subtype and the kind
 * of field, and asks the data set's own form how to read or show a value. The map of subtypes is
 * passed along and must grow with the schema, since UpdateRow goes through it to fill the row.
 */
#include "forms/document/workflow/datasets/response_table.h"

#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/workflow/datasets/blank_form.h"
#include "forms/document/workflow/datasets/chosen_items.h"
#include "forms/document/workflow/datasets/form_additions.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/xfa/layout/traversal/traversal_service.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <optional>
#include <set>

namespace {

using Kind = FieldAdaptor::Kind;

// Keys of the table's own columns begin with it. GetDataNameOfColumn returns an empty name for
// them, by which UpdateRow knows to leave their cells alone.
constexpr std::string_view ownMark = "@@";
constexpr std::size_t mostColumns = 2000; // more come with the form itself alone
constexpr std::size_t mostWithLongLists = 1500; // the others are for the first rows of each list

// Where each field stands among all annotations of the document, or in the order of an XFA form.
class FieldPositions {
public:
    // Fills only one of the maps: byNode_ if the document has an XFA form model, otherwise
    // byWidget_.
    explicit FieldPositions(PDDoc document)
    {
        if (const piDocumentContext* form = FindDocumentContext(document);
            form && form->getFormModel())
            readLayout(*form);
        else
            readPages(document);
    }

    // -1 for a field that no page shows.
    std::int32_t of(const FieldAdaptor& field) const
    {
        if (CPDField* own = field.getPDField()) {
            // A field with several widgets stands where its first one does.
            const auto found = byWidget_.find(own->getWidgetAnnotDict(nullptr, 0));
            return found == byWidget_.end() ? -1 : found->second;
        }
        XFANodeImpl* node = field.getXFANode().get();
        auto found = byNode_.find(node);
        // The order may have the members of a group without the group itself. Then the first
        // member that has a position gives it to the group.
        if (found == byNode_.end() && field.isXFAExclGroup())
            for (XFANodeImpl* member : node->children())
                if (found = byNode_.find(member); found != byNode_.end())
                    break;
        return found == byNode_.end() ? -1 : found->second;
    }

private:
    void readLayout(const piDocumentContext& form)
    {
        XFALayoutNodeList order;
        XFATraversalService{form.getLayout()}.computeTraversalOrder(
            order, XFATraversalService::allPages, true);
        for (const XFALayoutNode& node : order)
            add(node->getFormNode().get());
        // Pages that come from the file need no layout.
        if (order.empty())
            VisitFormFields(form.getFormModel(), [&](XFANodeImpl& field) {
                add(&field);
                return true;
            });
    }

    void add(XFANodeImpl* node)
    {
        // The position is the number of nodes so far. A node that comes again keeps its first
        // position and uses up no number.
        byNode_.emplace(node, static_cast<std::int32_t>(byNode_.size()));
    }

    void readPages(PDDoc document)
    {
        // Counts on from page to page, and links and notes count too. If the first page has 3
        // annotations, the second begins at 3. The numbers have gaps between fields, but only
        // their order matters.
        std::int32_t position = 0;
        for (std::int32_t i = 0, pages = PDModel.getPageCount(document); i < pages; ++i) {
            const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i));
            for (std::int32_t k = 0, count = PDModel.getPageAnnotCount(page.get()); k < count; ++k)
                byWidget_.emplace(
                    PDModel.getAnnotCosObj(PDModel.getPageAnnot(page.get(), k)), position++);
        }
    }

    std::unordered_map<CosObj, std::int32_t> byWidget_;
    std::unordered_map<XFANodeImpl*, std::int32_t> byNode_;
};

// The last part of the name, unless that is a mere number. "1. Child" and "No." are whole names.
std::string labelOf(const std::string& name)
{
    std::size_t start = name.size();
    // Goes back to the last point that divides names. In "order.price" that leaves "price". A
    // point at the very end or before a space doesn't divide, so "No." and "1. Child" run through
    // to the start. For "price.2" the last part is "2", and the whole name is returned.
    while (start > 0 && (name[start - 1] != '.' || start == name.size() || name[start] == ' '))
        --start;
    const std::string last = name.substr(start);
    const bool isNumber = last.find_first_not_of("0123456789") == last.npos;
    return isNumber ? name : last;
}

// What another version of the form has, or a copy that was joined behind it, isn't to be taken for
// a field of the same name in another group. Rows of a table go on below each other's headings.
std::string labelOfAddition(const FieldAdaptor& field, const std::set<std::string>& known)
{
    const std::string name = GetDataName(field).utf8();
    std::string label = labelOf(name);
    // The first row goes without its index, "price[0]" as "price", while "price[1]" keeps it.
    if (label.ends_with("[0]"))
        label.resize(label.size() - 3);
    return field.getPDField() && known.contains(label) ? name : label;
}

std::set<std::string> listLabels(CosObj schema, const std::unordered_map<Atom, Atom>& columns)
{
    std::set<std::string> labels;
    for (const auto& [key, subtype] : columns) {
        CAS::Text label;
        // getSchemaField writes the label into the text behind the handle, so there must be a text
        // before the handle is taken.
        label.ensure();
        SchemaField column{.key = key, .label = label.handle()};
        if (Portfolio.getSchemaField(schema, &column))
            labels.insert(label.utf8());
    }
    return labels;
}

// Where all of them have columns, their order doesn't count.
std::vector<FieldAdaptor> fieldsInPageOrder(
    PDDoc form, const std::unordered_map<Atom, Atom>& columns)
{
    std::vector<FieldAdaptor> fields = CollectDataObjects(form);
    // Finding the positions may take a layout of the whole form, which is spared here.
    if (std::ranges::all_of(fields, [&](const FieldAdaptor& field) {
            return columns.contains(FindColumnKey(GetDataName(field)));
        }))
        return fields;
    const FieldPositions positions{form};
    // As an unsigned number, -1 is 4294967295 and sorts behind every real position. The sort is
    // stable, so fields without a page keep the order in which they were collected.
    std::ranges::stable_sort(fields, {}, [&](const FieldAdaptor& field) {
        return static_cast<std::uint32_t>(positions.of(field)); // those on no page come last
    });
    return fields;
}

// The letters are those of a PDF collection schema: number, date and text. A time without a day is
// no date there, so it becomes a text, which timeText makes readable.
Atom subtypeOf(const FieldAdaptor& field)
{
    const Kind kind = field.getKind();
    if (kind == Kind::numeric)
        return "N"_atom;
    return kind == Kind::dateTime && field.getDetailedKind() != Kind::time ? "D"_atom : "S"_atom;
}

bool isList(const FieldAdaptor& field)
{
    const Kind kind = field.getKind();
    return kind == Kind::listBox || kind == Kind::comboBox;
}

bool areButtons(const FieldAdaptor& field)
{
    const Kind kind = field.getKind();
    return kind == Kind::exclusionGroup || kind == Kind::radioButton || kind == Kind::checkBox;
}

// Also by the parts of the form around it.
bool isHiddenNow(const FieldAdaptor& field)
{
    // A field without an XFA node counts as shown. So does one that is merely invisible, which
    // keeps its place on the page.
    const XFAPresence presence
        = field.getXFANode() ? GetXFAEffectivePresence(*field.getXFANode()) : XFAPresence::visible;
    return presence == XFAPresence::hidden || presence == XFAPresence::inactive;
}

CAS::Text timeText(const CAS::Text& value)
{
    HostTimeRec time;
    if (!ParseCompactTimeText(value, time))
        return value;
    // Six characters have seconds: "143005" becomes "14:30:05". Other lengths that can be parsed
    // are shown without them, and what can't be parsed stays as it is.
    const std::string text = value.utf16Length() == 6
        ? FormatString("%02d:%02d:%02d", time.hour, time.minute, time.second)
        : FormatString("%02d:%02d", time.hour, time.minute);
    return CAS::Text::fromBytes(text.c_str());
}

bool collectFileName(CosObj name, CosObj, void* names)
{
    static_cast<std::vector<CAS::Text>*>(names)->push_back(CAS::Text::fromCosObject(name));
    return true;
}

bool collectSubtype(CosObj key, CosObj column, void* subtypes)
{
    // The schema may have a Type entry of its own, which is a name and no column.
    if (IsDict(column))
        static_cast<std::unordered_map<Atom, Atom>*>(subtypes)->emplace(
            Cos.getNameAtom(key), Cos.getNameAtom(Cos.getDictEntry(column, "Subtype"_atom)));
    return true;
}

// Takes the entry out of the row's dictionary, so that the cell is empty rather than 0 or an empty
// text. A response without a row needs nothing.
void clearCell(PDFileSpec response, Atom column)
{
    const CosObj row = Cos.getDictEntry(PDModel.getEmbeddedFileCosObj(response), "CI"_atom);
    if (IsDict(row))
        Cos.removeDictEntry(row, column);
}

PDDoc dataSetOfResponse(PDFileSpec response)
{
    return PDModel.docFromCosDoc(Cos.getObjectDoc(PDModel.getEmbeddedFileCosObj(response)));
}

// A copy that has lost its formats may be that of a form in another language, where the text is
// another number.
bool isUncertain(PDDoc dataSet, CPDField& own, const CAS::Text& text)
{
    // Without a field of the same name in the data set there is nothing that could read the text
    // otherwise, and it counts as certain.
    CPDField* const reader = FindFieldByName(GetAllFields(dataSet, true), own.getFullName());
    return reader && MayMeanAnotherValueThere(own, *reader, FormString::fromText(text.handle()));
}

// Other programs store what the field shows, and may have left out its format, or it had none when
// the form was sent. Empty where that leaves open which number it is.
CAS::Text numberOfResponse(PDFileSpec response, Atom column, const DataValue& value)
{
    CPDField* const own = value.field.getPDField();
    if (!own)
        return value.text;
    // A format or a calculation of its own says how the field's text is to be read, so the data
    // set isn't asked.
    if (GetTypedFormat(*own) != TypedFormat::text || HasCalculation(own->getDict()))
        return ValueForScripts(*own, FormString::fromText(value.text.handle())).toText();
    const PDDoc dataSet = dataSetOfResponse(response);
    if (isUncertain(dataSet, *own, value.text))
        return {};
    // From here on, the answer's field says nothing about its text, so the column's field in the
    // data set reads it. If that is an XFA field whose pattern doesn't fit, the text is read as a
    // number of another form.
    const FieldAdaptor shown = FindFieldOfColumn(dataSet, column);
    if (CPDField* const field = shown.getPDField())
        return ReadNumberOfOtherForm(value.text, GetNumberColumn(*field));
    XFAFieldImpl* const field = shown ? AsXFAField(shown.getXFANode()) : nullptr;
    if (!field)
        return value.text;
    const auto read = ReadXFATypedNumber(*field, xqString{value.text.utf8()}); // 0.05 for "5%"
    return read && !read->isEmpty() ? NewASTextFromXQString(*read)
                                    : ReadNumberOfOtherForm(value.text, GetNumberColumn(*field));
}

// So it is with whole dates, unless a form in another language may have had them.
FieldAdaptor dateReaderOf(PDFileSpec response, Atom column, const DataValue& value)
{
    // The answer's own field reads the date unless it is a PDF field without a format. Then an XFA
    // field of the data set takes over, whatever the text is. A PDF field there does so only for a
    // day with its year that can't mean another day in the two forms.
    CPDField* const own = value.field.getPDField();
    const FieldAdaptor shown = own && GetTypedFormat(*own) == TypedFormat::text
        ? FindFieldOfColumn(dataSetOfResponse(response), column)
        : FieldAdaptor{};
    CPDField* const reader = shown.getPDField();
    if (shown && AsXFAField(shown.getXFANode()))
        return shown;
    // The fields behind both pointers exist here: reader is found only where own is.
    return reader && IsDayWithYear(value.text)
            && !MayMeanAnotherValueThere(*own, *reader, FormString::fromText(value.text.handle()))
        ? shown
        : value.field;
}

// People type it as the form shows it, and an XFA form keeps another text.
CAS::Text dateIn(const DataValue& value, const FieldAdaptor& reader)
{
    // The text is converted only if a PDF field has it and an XFA field is to read it. Elsewhere
    // it is already in the reader's terms.
    XFAFieldImpl* const field = value.field.getPDField() && !reader.getPDField()
        ? AsXFAField(reader.getXFANode())
        : nullptr;
    return field ? NewASTextFromXQString(ReadXFATypedDate(*field, xqString{value.text.utf8()}))
                 : value.text;
}

CAS::Text showNumber(const FieldAdaptor& field, const CAS::Text& value)
{
    // Words that somebody has typed instead of a number go through unchanged.
    if (!readNumericText(value.utf8()))
        return value;
    if (CPDField* const own = field.getPDField())
        return ShowNumber(*own, FormString::fromText(value.handle())).toText();
    XFAFieldImpl* const own = AsXFAField(field.getXFANode());
    return own ? NewASTextFromXQString(ShowXFAValue(*own, xqString{value.utf8()})) : value;
}

XFANumbers numbersOf(const FieldAdaptor& field)
{
    XFAFieldImpl* const own = field.getPDField() ? nullptr : AsXFAField(field.getXFANode());
    return own ? GetXFANumbers(*own) : XFANumbers::none;
}

bool isCodeOfDigits(const CAS::Text& text)
{
    // Stricter than IsCodeText alone: "AB12" has letters, so it is none.
    return IsCodeText(text.units())
        && text.units().find_first_not_of(u"+0123456789") == std::u16string_view::npos;
}

// A postcode or an account number, of which a number would change the digits.
bool isCode(const DataValue& value)
{
    // With a format or a calculation the text is an amount, however much it looks like a code.
    if (CPDField* const own = value.field.getPDField()) // where the table's form has a number
        return GetTypedFormat(*own) == TypedFormat::text && !HasCalculation(own->getDict())
            && isCodeOfDigits(value.text);
    // A field that keeps numbers as texts may have any code. One without numbers must have digits
    // alone and no calculation. In the remaining kinds of XFA fields, a number is a number.
    const XFANumbers numbers = numbersOf(value.field);
    return numbers == XFANumbers::asTexts
        ? IsCodeText(value.text.units())
        : numbers == XFANumbers::none && !value.field.isCalculated() && isCodeOfDigits(value.text);
}

// The table is sorted by it, and shows the text.
void putNumberBesideText(PDFileSpec response, Atom column, double number)
{
    // The text must be in the row already, as it moves into D of a new dictionary that takes its
    // place. A cell "3.10 EUR" becomes one with D "3.10 EUR" and Number 3.1. A second call without
    // setting the text again would put that dictionary into another one.
    const CosObj row = Cos.getDictEntry(PDModel.getEmbeddedFileCosObj(response), "CI"_atom);
    const CosDoc objects = Cos.getObjectDoc(row);
    const CosObj cell = Cos.newDictionary(objects, false, 2);
    Cos.putDictEntry(cell, "D"_atom, Cos.getDictEntry(row, column));
    Cos.putDictEntry(cell, "Number"_atom, Cos.newNumberFromDouble(objects, false, number));
    Cos.putDictEntry(row, column, cell);
}

// As the answer's own form shows it, which may be in another language than the table.
void setShownNumber(
    PDFileSpec response, Atom column, const FieldAdaptor& field, const DataValue& value)
{
    const CAS::Text shown = showNumber(field, value.text);
    const CAS::Text words
        = ReadWordsForTable(FindFieldOfColumn(dataSetOfResponse(response), column), shown);
    Portfolio.setCollectionItemText(response, column, words.handle());
    CPDField* const own = field.getPDField();
    // A PDF field's text is turned into the number that its scripts would see; an XFA value is
    // taken as it is.
    const CAS::Text stored = own
        ? ValueForScripts(*own, FormString::fromText(value.text.handle())).toText()
        : value.text;
    const std::optional<double> number = readNumericText(stored.utf8());
    // A code gets no number, neither if the value is one nor if the form shows it as one.
    // Otherwise "01234" would be sorted as 1234.
    if (number && !isCode(value) && !isCodeOfDigits(shown))
        putNumberBesideText(response, column, *number);
}

std::optional<double> readNumber(PDFileSpec response, Atom column, const DataValue& value)
{
    // No number for a code, so that setNumberOrDate stores "01234" with its zero, as a text.
    return isCode(value) ? std::nullopt
                         : readNumericText(numberOfResponse(response, column, value).utf8());
}

// Where one form has a percentage and the other an amount, 2 is no 200%.
bool isPercentageOfOne(PDFileSpec response, Atom column, const DataValue& value)
{
    CPDField* const own = value.field.getPDField();
    if (!own || GetTypedFormat(*own) != TypedFormat::number)
        return false;
    const FieldAdaptor shown = FindFieldOfColumn(dataSetOfResponse(response), column);
    CPDField* const reader = shown.getPDField();
    const auto isPercentage
        = [](CPDField* field) { return LoadFieldScripts(field).category == "Percent"_atom; };
    // True if just one of the two has the percent format. SetDataCell then stores what the
    // answer's form shows instead of a bare number, which the table would show a hundred times too
    // large or too small.
    return reader && isPercentage(own) != isPercentage(reader);
}

// Another version of the form may have decimals where the table's has none, or a text such as
// "3.10".
bool isRoundedByTable(PDFileSpec response, Atom column, const DataValue& value)
{
    const Kind kind = value.field.getKind();
    const FieldAdaptor shown = FindFieldOfColumn(dataSetOfResponse(response), column);
    if (!shown || (kind != Kind::numeric && (kind != Kind::text || value.field.isCalculated())))
        return false;
    // Only digits are counted, since the forms may differ in separators and currency signs:
    // "1,234.50" and "1.234,50" have six each.
    const auto countDigits = [](const CAS::Text& text) {
        return std::ranges::count_if(
            text.units(), [](char16_t letter) { return letter >= u'0' && letter <= u'9'; });
    };
    const std::optional<double> read = readNumber(response, column, value);
    // The same number is shown by both forms. If the answer has "3.10" and the table's field has
    // no decimals, that is 1 digit against 3, and the value counts as rounded. Fifteen significant
    // digits keep 0.1 from turning into a long binary fraction.
    return read
        && countDigits(showNumber(shown, CAS::Text::fromUTF8(FormatString("%.15g", *read))))
        < countDigits(showNumber(value.field, value.text));
}

// What is no number or date is there in the words that people have written.
void setNumberOrDate(PDFileSpec response, Atom column, Atom subtype, const DataValue& value)
{
    if (subtype == "N"_atom) {
        if (const std::optional<double> read = readNumber(response, column, value))
            Portfolio.setCollectionItemNumber(response, column, *read);
        else
            Portfolio.setCollectionItemText(response, column, value.text.handle());
    } else if (subtype == "D"_atom) {
        const FieldAdaptor reader = dateReaderOf(response, column, value);
        CPDField* const own = reader.getPDField();
        // A PDF field that doesn't show whole dates leaves part of the day open, so its text is
        // stored instead. The same goes for what the reader can't parse.
        if (HostTimeRec time;
            (!own || ShowsWholeDates(*own)) && reader.getDateTimeValue(dateIn(value, reader), time))
            Portfolio.setCollectionItemDate(response, column, &time);
        else
            Portfolio.setCollectionItemText(response, column, value.text.handle());
    }
}

CAS::Text attachedNameOf(PDFileSpec response)
{
    return CAS::Text::fromCosObject(
        Cos.getDictEntry(PDModel.getEmbeddedFileCosObj(response), "UF"_atom));
}

// People send back many answers under one name. Whoever takes all files out of the data set would
// have one of them, so the others become "day (2).pdf" and so on.
void giveOwnFileNames(PDDoc dataSet, const std::vector<PDFileSpec>& added)
{
    std::map<std::string, int> names; // with how many have come under each
    const auto countOf
        = [&](const CAS::Text& name) -> int& { return names[FoldName(name).utf8()]; };
    // First the files that were there before. Those just added are in the list too, and are left
    // out here so as not to collide with themselves.
    for (const CAS::Text& name : ListResponses(dataSet))
        if (const PDFileSpec response = FindResponse(dataSet, name);
            std::ranges::find(added, response) == added.end())
            ++countOf(attachedNameOf(response));
    for (const PDFileSpec response : added) {
        const CAS::Text name = attachedNameOf(response);
        const std::string whole = name.utf8();
        // Without a point, rfind gives npos and the number goes to the end of the name.
        const std::size_t end = std::min(whole.rfind('.'), whole.size());
        CAS::Text own = name;
        // Starts at the number of files that have come under the name, and goes on while the new
        // name is taken. With one "day.pdf" there, the first to come is "day (2).pdf". That raises
        // the count to 2, so the next one starts at "day (3).pdf".
        for (int count = countOf(name); countOf(own) > 0;)
            own.setFromUTF8(
                whole.substr(0, end) + " (" + std::to_string(++count) + ")" + whole.substr(end));
        ++countOf(own);
        if (own.compare(name) == 0)
            continue;
        ++countOf(name);
        // The name that people know has to be noted before UF is overwritten, or
        // GetResponseFileName couldn't give it back.
        NoteArrivedFileName(response, name);
        const CosObj file = PDModel.getEmbeddedFileCosObj(response);
        PutTextEntry(file, "UF"_atom, FormString::fromText(own.handle()));
        Cos.putDictEntry(file, "F"_atom, NewStringObject(Cos.getObjectDoc(file), own.utf8()));
    }
}

std::string columnNameOf(const CAS::Text& dataName)
{
    const std::string name = dataName.utf8();
    // A schema dictionary uses the key Type for itself, so a field of that name would overwrite
    // it. GetDataNameOfColumn turns the name back.
    return name == "Type" ? "@@Type@@" : name;
}

FormString keyOf(const CAS::Text& name)
{
    return FormString::fromText(name.handle()).as(FormString::utf16);
}

// Whether it stands in such a row of a list that people make longer.
bool isBehindTenthRow(const CAS::Text& name)
{
    const std::u16string_view path = name.units();
    // An index of two or more digits puts its end more than two places behind the bracket:
    // "row[10]", the eleventh row, counts, and "row[9]" doesn't. Each index in the path is looked
    // at, so "row[0].item[12]" counts as well.
    for (std::size_t at = path.find(u'['); at != path.npos; at = path.find(u'[', at + 1))
        if (path.find(u']', at) > at + 2)
            return true;
    return false;
}

// Of an answer that shares little with the table. Those of its own form stay together in front.
std::optional<std::int32_t> placeOfOtherForm(const std::vector<FieldAdaptor>& fields, CosObj schema,
    const std::unordered_map<Atom, Atom>& columns)
{
    const auto known = std::ranges::count_if(fields, [&](const FieldAdaptor& field) {
        return columns.contains(FindColumnKey(InFirstRows(GetDataName(field))));
    });
    // With half of the fields known, the answer fits the table. Of 10 fields, 5 are enough, and
    // with 4 the others go behind the last column. A form without fields fits too.
    if (2 * known >= std::ssize(fields))
        return std::nullopt;
    std::int32_t last = 0;
    for (const auto& [key, subtype] : columns)
        if (SchemaField column{.key = key};
            !GetDataNameOfColumn(key).isEmpty() && Portfolio.getSchemaField(schema, &column))
            last = std::max(last, column.order);
    return last + 1;
}

// How many more columns one answer gets for those rows: nobody takes them all.
std::size_t shareForLongLists(
    const std::vector<FieldAdaptor>& fields, const std::unordered_map<Atom, Atom>& columns)
{
    // The columns that the answer already has for such rows are part of its share, so updating its
    // row again doesn't take half of the rest each time.
    const std::size_t own = std::ranges::count_if(fields, [&](const FieldAdaptor& field) {
        const CAS::Text name = GetDataName(field);
        return isBehindTenthRow(name) && columns.contains(FindColumnKey(name));
    });
    // The smaller number is subtracted, as the difference is unsigned and would wrap with more
    // than 1500 columns.
    const std::size_t left = mostWithLongLists - std::min(mostWithLongLists, columns.size());
    // With 1000 columns, 500 are left, and a new answer may add 250. When it comes again, it has
    // 250 of 1250 columns, 250 are left, and (250 + 250) / 2 - 250 gives 0.
    return std::max((left + own) / 2, own) - own;
}

}

Atom MakeColumnKey(const CAS::Text& dataName)
{
    return Core.atomFromString(columnNameOf(dataName).c_str());
}

// Only looks the atom up and doesn't make one. For a name that has no atom it gives Atom::none,
// which AddColumnsOfRows takes as a sign that there is no column.
Atom FindColumnKey(const CAS::Text& dataName)
{
    return Core.findAtom(columnNameOf(dataName).c_str());
}

CAS::Text GetDataNameOfColumn(Atom column)
{
    const std::string_view key = Core.getAtomString(column);
    CAS::Text name;
    if (!key.starts_with(ownMark) || key == "@@Type@@")
        name.setFromUTF8(key == "@@Type@@" ? "Type" : key);
    return name;
}

// Adds the column first and sets then whether it is visible and editable. A map from
// GetColumnSubtypes doesn't learn of it, so a caller who goes on using one has to enter the column
// there too.
void AddColumn(PDDoc dataSet, const NewColumn& column)
{
    const CosObj collection = PDModel.getCollection(dataSet);
    Portfolio.addCollectionField(
        collection, column.key, column.order, column.subtype, column.label.handle());
    const SchemaField field{
        .key = column.key, .isVisible = column.isVisible, .isEditable = column.isEditable};
    Portfolio.setSchemaField(Portfolio.getCollectionSchema(collection), &field);
}

void AddFormColumns(PDDoc dataSet, PDDoc form)
{
    const std::vector<FieldAdaptor> fields = CollectDataObjects(form);
    const FieldPositions positions{form};
    // Holds one label for each field, at the same index. All of them are collected before the
    // first column is added, because a heading depends on the labels of later rows.
    std::vector<std::string> labels;
    std::set<std::string> known;
    for (const FieldAdaptor& field : fields)
        known.insert(labels.emplace_back(labelOf(GetDataName(field).utf8())));
    for (std::size_t i = 0; i < fields.size(); ++i) {
        const FieldAdaptor& field = fields[i];
        const std::int32_t order = positions.of(field);
        // A field that no page shows gets no column, while one that is hidden on its page gets a
        // hidden column.
        if (order < 0)
            continue;
        std::string label = labels[i];
        if (label.ends_with("[0]")) {
            const std::string name = label.substr(0, label.size() - 3);
            // The index stays if there is a second row to tell it from: with "price[1]" in the
            // form, "price[0]" is left as it is, otherwise it becomes "price".
            label = known.contains(name + "[1]") ? label : name;
        }
        NewColumn column{.key = MakeColumnKey(GetDataName(field)),
            .subtype = subtypeOf(field),
            .order = order,
            .isVisible = !field.isHidden(),
            .isEditable = true};
        column.label.setFromUTF8(label);
        AddColumn(dataSet, column);
    }
}

std::unordered_map<Atom, Atom> GetColumnSubtypes(PDDoc dataSet)
{
    std::unordered_map<Atom, Atom> subtypes;
    const CosObj schema = Portfolio.getCollectionSchema(PDModel.getCollection(dataSet));
    if (IsDict(schema))
        Cos.enumerateEntries(schema, hostCallback<collectSubtype>(), &subtypes);
    return subtypes;
}

// Goes through the fields in the order of the page and gives a column to each shown field that has
// none. The result is false only if one of the limits has kept a field out; hidden fields don't
// count as missing.
bool AddColumnsOfRows(
    PDDoc dataSet, PDDoc form, const DataValues& values, std::unordered_map<Atom, Atom>& subtypes)
{
    const CosObj schema = Portfolio.getCollectionSchema(PDModel.getCollection(dataSet));
    std::optional<std::set<std::string>> labels; // of the columns so far
    const std::vector<FieldAdaptor> fields = fieldsInPageOrder(form, subtypes);
    const auto otherPlace = placeOfOtherForm(fields, schema, subtypes);
    // In front of all fields, and behind the table's own columns
    std::int32_t order = otherPlace.value_or(-1);
    std::set<std::string> own, repeated; // "price", of several articles
    for (const FieldAdaptor& field : fields)
        if (const std::string label = labelOf(GetDataName(field).utf8()); !own.insert(label).second)
            repeated.insert(label);
    // Worked out before columns are added, as it depends on how many there are and which of them
    // this answer already has.
    std::size_t roomForLongLists = shareForLongLists(fields, subtypes);
    bool isWhole = true;
    for (const FieldAdaptor& field : fields) {
        const CAS::Text name = GetDataName(field);
        SchemaField known{.key = FindColumnKey(name)};
        const bool isKnown
            = known.key != Atom::none && IsDict(schema) && Portfolio.getSchemaField(schema, &known);
        if (isKnown) {
            // A new column takes the place of the known one before it. Between columns with places
            // 3 and 4, a new field gets 3 as well, and follows its neighbour because it is added
            // later. For a form that shares little, the place stays the same throughout.
            order = otherPlace.value_or(known.order);
            // One answer that shows the field is enough to show the column. It isn't hidden again
            // for an answer that hides the field.
            if (!known.isVisible && !isHiddenNow(field)) {
                known.isVisible = true;
                Portfolio.setSchemaField(schema, &known);
            }
            continue;
        }
        if (isHiddenNow(field))
            continue;
        const bool isFarDown = isBehindTenthRow(name);
        if (subtypes.size() >= mostColumns || (isFarDown && roomForLongLists == 0)) {
            isWhole = false;
            continue;
        }
        // Takes off 1 for a row far down and 0 for others. It can't wrap, since such a row with no
        // room left has gone on to the next field above.
        roomForLongLists -= isFarDown;
        // The labels are read only when the first column is to be added. Those that occur several
        // times in this form count as taken from the start, so even the first "price" of a PDF
        // form gets its whole name.
        if (!labels) {
            labels = listLabels(schema, subtypes);
            labels->merge(repeated);
        }
        const std::string label = labelOfAddition(field, *labels);
        const Atom key = MakeColumnKey(name);
        const FieldAdaptor shown = FindFieldOfColumn(dataSet, key);
        const auto read = values.find(name); // perhaps by the form that the answer has lost
        // The data set's field decides if there is one, then the field by which the answer was
        // read, and the form's own field last.
        Atom subtype = subtypeOf(shown ? shown : read == values.end() ? field : read->second.field);
        if (subtype == "N"_atom && !shown)
            subtype = "S"_atom; // the answer's own form alone knows how to show it
        AddColumn(
            dataSet, {key, CAS::Text::fromUTF8(label), subtype, order, true, /*isEditable=*/true});
        // UpdateRow fills the row from this map, so without the entry the new column would stay
        // empty. The limits above count by it as well.
        subtypes.emplace(key, subtype);
        labels->insert(label);
    }
    return isWhole;
}

// Columns that the data set has keep their heading, place and visibility; the source's count only
// for those that are new.
void AddMissingColumns(PDDoc dataSet, PDDoc source)
{
    const CosObj schema = Portfolio.getCollectionSchema(PDModel.getCollection(source));
    if (!IsDict(schema))
        return;
    std::vector<Atom> keys; // in their order, which counts where several have one place
    Cos.enumerateEntries(schema, hostCallback<[](CosObj key, CosObj, void* list) {
        static_cast<std::vector<Atom>*>(list)->push_back(Cos.getNameAtom(key));
        return true;
    }>(),
        &keys);
    const std::unordered_map<Atom, Atom> known = GetColumnSubtypes(dataSet);
    for (const Atom key : keys) {
        NewColumn column{.key = key};
        column.label.ensure();
        SchemaField field{.key = key, .label = column.label.handle()};
        // An entry that is no column, such as the schema's type, fails in getSchemaField and is
        // passed over.
        if (known.contains(key) || !Portfolio.getSchemaField(schema, &field))
            continue;
        column.subtype = field.subtype;
        column.order = field.order;
        column.isVisible = field.isVisible;
        column.isEditable = field.isEditable;
        AddColumn(dataSet, column);
    }
}

std::vector<CAS::Text> ListResponses(PDDoc dataSet)
{
    std::vector<CAS::Text> names;
    const PDNameTree files = PDModel.getNameTree(dataSet, "EmbeddedFiles"_atom);
    if (PDModel.isNameTreeValid(files))
        PDModel.enumerateNameTree(files, hostCallback<collectFileName>(), &names);
    return names;
}

// No value means that the document is neither a data set nor an archive. An empty list means that
// it is one and has no responses.
std::optional<std::vector<CAS::Path>> ListResponseFiles(PDDoc document)
{
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(document);
    const std::uint32_t workflow = state ? state->getWorkflowState() : WorkflowState::none;
    if (workflow != WorkflowState::dataSet && workflow != WorkflowState::archive)
        return std::nullopt;
    std::vector<CAS::Path> files;
    for (const CAS::Text& name : ListResponses(document))
        files.push_back(GetResponsePath(document, name));
    return files;
}

std::vector<CAS::Path> ListResponsesOfOtherForms(PDDoc document)
{
    std::vector<CAS::Path> files = ListResponseFiles(document).value_or(std::vector<CAS::Path>{});
    // The paths are turned back into response names, as the mark for other fields is in the row
    // and not in the file.
    std::erase_if(files, [&](const CAS::Path& file) {
        return !HasOtherFields(FindResponse(document, ResponseNameOfPath(file)));
    });
    return files;
}

bool IsOutdatedResponse(PDDoc response)
{
    const PDFileSpec row = Portfolio.getParentFile(response);
    // Only the word for no makes it outdated. With another text or an empty cell it counts as
    // current, and so does a document that was opened from no table.
    return row && GetTextCell(row, latestColumn).compare(MakeUIStringText(IDS_NO)) == 0;
}

bool HasOtherFields(PDFileSpec response)
{
    return GetTextCell(response, hasOtherFieldsColumn).compare(MakeUIStringText(IDS_YES)) == 0;
}

PDFileSpec FindResponse(PDDoc dataSet, const CAS::Text& name)
{
    return FindEmbeddedFile(dataSet, keyOf(name));
}

CAS::Text GetResponseFileName(PDFileSpec response)
{
    // Desc has the name under which the file arrived, if giveOwnFileNames had to change it. UF has
    // the present one.
    const CosObj arrived = Cos.getDictEntry(PDModel.getEmbeddedFileCosObj(response), "Desc"_atom);
    return IsNull(arrived) ? attachedNameOf(response) : CAS::Text::fromCosObject(arrived);
}

void NoteArrivedFileName(PDFileSpec response, const CAS::Text& name)
{
    const CosObj file = PDModel.getEmbeddedFileCosObj(response);
    // The first name stays, even if the file is renamed again.
    if (!Cos.dictHasKey(file, "Desc"_atom))
        PutTextEntry(file, "Desc"_atom, FormString::fromText(name.handle()));
}

// Covers the embedded file's data alone. The same form under another name or with other cells has
// the same digest. Reading in pieces spares having the whole file in memory.
MD5 DigestResponse(PDFileSpec response)
{
    MD5 digest;
    ReadStreamInPieces(
        Cos.getDictEntry(
            Cos.getDictEntry(PDModel.getEmbeddedFileCosObj(response), "EF"_atom), "F"_atom),
        [&](std::string_view piece) { digest.add(piece); });
    return digest;
}

// Rows that have no number in the arrival column are left out rather than given 0.
std::map<std::string, double> GetRowPlaces(PDDoc dataSet)
{
    const Atom column = Core.atomFromString(arrivalColumn);
    std::map<std::string, double> places;
    for (const CAS::Text& name : ListResponses(dataSet))
        if (double place = 0;
            Portfolio.getCollectionItemNumber(FindResponse(dataSet, name), column, &place))
            places.emplace(name.utf8(), place);
    return places;
}

void PutRowsLast(PDDoc dataSet, const std::vector<CAS::Text>& names)
{
    const Atom column = Core.atomFromString(arrivalColumn);
    const CosObj collection = PDModel.getCollection(dataSet);
    Portfolio.refreshPortfolioView(dataSet); // it may be sorted by what people have answered
    // The column is hidden and stands far in front; it is there for sorting alone.
    if (!GetColumnSubtypes(dataSet).contains(column))
        AddColumn(dataSet,
            {column, MakeUIStringTextByKey("$$$/Dialogs/ResponseTable/Arrival"), "N"_atom, -12,
                false});
    // A sort order that the table already has is left as it is.
    if (!Cos.dictHasKey(collection, "Sort"_atom)) {
        const CosDoc objects = PDModel.getCosDoc(dataSet);
        const CosObj sort = Cos.newDictionary(objects, false, 2);
        Cos.putDictEntry(sort, "S"_atom, Cos.newName(objects, false, column));
        Cos.putDictEntry(collection, "Sort"_atom, sort);
    }
    std::vector<std::pair<std::string, CAS::Text>> added; // with the time, which sorts as a text
    for (const CAS::Text& name : names) {
        const PDFileSpec row = FindResponse(dataSet, name);
        if (!PDModel.isEmbeddedFileValid(row)) // another program had added the same answer
            continue;
        HostTimeRec time{};
        Portfolio.getCollectionItemDate(row, Core.atomFromString(receivedDateColumn), &time);
        // Fixed widths with leading zeros make the order of the texts that of the times: without
        // them, month 10 would come before month 9. A row without a date keeps its zeros and comes
        // first.
        added.emplace_back(FormatString("%04d%02d%02d%02d%02d%02d", time.year, time.month, time.day,
                               time.hour, time.minute, time.second),
            name);
    }
    // Rows of the same second keep the order in which the caller has named them.
    std::ranges::stable_sort(added, {}, &std::pair<std::string, CAS::Text>::first);
    double last = 0;
    // Goes on from the highest place, not from the number of rows, since rows may have been
    // removed. With places 1 and 7, the next row gets 8. In an empty table the first gets 1.
    for (const auto& [name, place] : GetRowPlaces(dataSet))
        last = std::max(last, place);
    std::vector<PDFileSpec> rows;
    for (const auto& [time, name] : added)
        Portfolio.setCollectionItemNumber(
            rows.emplace_back(FindResponse(dataSet, name)), column, ++last);
    // The rows are in order of arrival now, so among those that share a free name the earliest
    // keeps it and the later ones get numbers.
    giveOwnFileNames(dataSet, rows);
}

CAS::Text GetFreeResponseName(PDDoc dataSet, const CAS::Text& name)
{
    CAS::Text free = name;
    for (std::int32_t count = 1; PDModel.isEmbeddedFileValid(FindResponse(dataSet, free));
         ++count) {
        // Starts from the given name each time, so that "answer" is followed by "answer[1]" and
        // "answer[2]" and not by "answer[1][2]".
        free = name;
        free.append(CAS::Text::fromChar('['));
        free.appendInt(count);
        free.append(CAS::Text::fromChar(']'));
    }
    return free;
}

CAS::Path GetResponsePath(PDDoc dataSet, const CAS::Text& name)
{
    FileSystem fileSystem = nullptr;
    Path folder = nullptr;
    Portfolio.getPortfolioRootFolder(dataSet, &fileSystem, &folder);
    // Takes over the folder, which createPath still needs, so it has to live until the path is
    // made.
    const CAS::Path root = CAS::Path::own(folder, fileSystem);
    return CAS::Path::own(
        PeluSupport.createPath(fileSystem, "DIPathWithASText"_atom, name.handle(), folder),
        fileSystem);
}

CAS::Text ResponseNameOfPath(const CAS::Path& path)
{
    constexpr std::size_t markLength = 3; // "|" and two more
    const std::string shown = path.getNameAsText(CAS::PathName::display).utf8();
    // A bar at the very start isn't the one in front of the name, so the search begins at the
    // second character. With the bar at index 2, the name starts at index 5. If nothing follows
    // there, the result is empty.
    const std::size_t mark = shown.find('|', 1);
    CAS::Text name;
    if (mark != shown.npos && mark + markLength < shown.size())
        name.setFromUTF8(std::string_view{shown}.substr(mark + markLength));
    return name;
}

void SetTextCell(PDFileSpec response, const char* column, const CAS::Text& text)
{
    Portfolio.setCollectionItemText(response, Core.atomFromString(column), text.handle());
}

CAS::Text GetTextCell(PDFileSpec response, const char* column)
{
    CAS::Text text;
    Portfolio.getCollectionItemText(response, Core.atomFromString(column), text.handle());
    return text;
}

void SetDataCell(PDFileSpec response, Atom column, Atom subtype, const DataValue& value)
{
    // An empty number or date takes the cell away. In a text column, an empty answer goes on and
    // is stored as an empty text.
    if (value.text.isEmpty() && subtype != "S"_atom)
        return clearCell(response, column);
    if (subtype == "N"_atom || subtype == "D"_atom) {
        // A number column shows the answer's own text if its bare number would mislead. A date
        // column does so for whatever comes from a numeric field, as a number is no day.
        if (subtype == "N"_atom ? isPercentageOfOne(response, column, value)
                    || isRoundedByTable(response, column, value)
                                : value.field.getKind() == Kind::numeric)
            return setShownNumber(response, column, value.field, value);
        if (!isList(value.field) && !areButtons(value.field))
            return setNumberOrDate(response, column, subtype, value);
        DataValue chosen{value}; // its code is no number that somebody has typed
        chosen.text = ReadChoicesForTable(
            FindFieldOfColumn(dataSetOfResponse(response), column), value.field, value.text);
        // Only a list box can have several choices at once. Those can't be one number or date, so
        // they are stored as words alone.
        const bool isOne
            = value.field.getKind() != Kind::listBox || SplitChoices(value.text).size() == 1;
        if (isOne && subtype == "D"_atom)
            return setNumberOrDate(response, column, subtype, chosen);
        Portfolio.setCollectionItemText(response, column, chosen.text.handle());
        // The words stay visible, and if they can be read as a number, the column still sorts by
        // it.
        if (isOne && subtype == "N"_atom)
            if (const std::optional<double> number = readNumber(response, column, chosen))
                putNumberBesideText(response, column, *number);
    } else {
        const FieldAdaptor shown = areButtons(value.field)
            ? FindFieldOfColumn(dataSetOfResponse(response), column)
            : FieldAdaptor{};
        // A PDF box says "Off", where the table's XFA form has its own value for a box that isn't
        // ticked, or none.
        if (value.text.utf8() == "Off" && value.field.getPDField() && shown.getXFANode())
            return Portfolio.setCollectionItemText(response, column, ReadOff(shown).handle());
        const Kind kind = value.field.getKind();
        const bool isTime = value.field.getXFANode() && value.field.getDetailedKind() == Kind::time;
        const bool isChoice = isList(value.field) || areButtons(value.field);
        // A number in a text column is stored as its form shows it, with the number beside it for
        // sorting.
        if (kind == Kind::numeric
            || (kind == Kind::text && numbersOf(value.field) != XFANumbers::none))
            return setShownNumber(response, column, value.field, value);
        // Another field has read this value, so that one shows it.
        if (!isTime && !isChoice && value.reader.getXFANode())
            return setShownNumber(response, column, value.reader, value);
        // Times get their colons, choices the data set's words for them, and other texts go
        // through ReadWordsForTable.
        const CAS::Text text = isTime ? timeText(value.text)
            : isChoice
            ? ReadChoicesForTable(
                FindFieldOfColumn(dataSetOfResponse(response), column), value.field, value.text)
            : ReadWordsForTable(FindFieldOfColumn(dataSetOfResponse(response), column), value.text);
        Portfolio.setCollectionItemText(response, column, text.handle());
    }
}

CAS::Text ReadOff(const FieldAdaptor& ofDataSet)
{
    XFAFieldImpl* const box = AsXFAField(ofDataSet.getXFANode());
    // Without an XFA field, or if it has no value for this state, the text is empty.
    const auto off = box ? box->getOffValue() : std::nullopt;
    return NewASTextFromXQString(off.value_or(xqString::getEmpty()));
}

void NoteValuesLeftOut(PDDoc dataSet, PDFileSpec response, const DataValues& values,
    std::unordered_map<Atom, Atom>& subtypes, bool isWhole)
{
    const Atom column = Core.atomFromString(leftOutColumn);
    // Empty values aren't missed, so only those with a text count.
    const auto count = std::ranges::count_if(values, [&](const auto& value) {
        return !value.second.text.isEmpty() && !subtypes.contains(FindColumnKey(value.first));
    });
    // If no limit was reached, what has no column belongs to hidden fields and isn't reported. An
    // older count is taken away then.
    if (count == 0 || (isWhole && subtypes.size() < mostColumns))
        return clearCell(response, column);
    // The column is made when the first value is left out, and later calls find it in the map.
    if (subtypes.emplace(column, "N"_atom).second)
        AddColumn(dataSet,
            {column, MakeUIStringTextByKey("$$$/Dialogs/ResponseTable/LeftOut"), "N"_atom, -2});
    Portfolio.setCollectionItemNumber(response, column, static_cast<double>(count));
}

void UpdateRow(PDDoc dataSet, PDFileSpec response, PDDoc form)
{
    std::unordered_map<Atom, Atom> subtypes = GetColumnSubtypes(dataSet);
    const bool isSigned = HasSignedField(form);
    WholeForms wholeForms{dataSet};
    const DataValues sent = ReadAnswer(form, wholeForms.openOther(form, HasOtherFields(response)));
    // Only an XFA form can add columns here, as its rows can be repeated. For other forms the
    // columns stay as they are. The map has to be complete before the loop below.
    const bool isWhole = !HasXFAForm(form) || AddColumnsOfRows(dataSet, form, sent, subtypes);
    NoteValuesLeftOut(dataSet, response, sent, subtypes, isWhole);
    std::unordered_map<Atom, DataValue> values;
    for (const auto& [field, value] : sent)
        values.emplace(FindColumnKey(field), value);
    for (const auto& [column, subtype] : subtypes) {
        if (GetDataNameOfColumn(column).isEmpty())
            continue;
        const auto value = values.find(column);
        // In a signed form, a total of the data set that comes back empty or is kept as signed
        // can't be taken from the answer. Its cell is neither set nor cleared, or the table's own
        // result would be lost.
        if (value != values.end() && isSigned
            && ((value->second.text.isEmpty() && value->second.field.getPDField())
                || IsKeptAsSigned(value->second.field))
            && IsTotalOf(dataSet, value->second.field))
            continue; // the table alone has it
        if (value != values.end())
            tryHost([&] { SetDataCell(response, column, subtype, value->second); });
        else
            clearCell(response, column);
    }
}

FieldAdaptor FindFieldOfColumn(PDDoc dataSet, Atom column)
{
    const CAS::Text name = GetDataNameOfColumn(column);
    const FieldAdaptor field = name.isEmpty() ? FieldAdaptor{} : FindFieldAdaptor(dataSet, name);
    // The exact name comes first. A row that the data set's form doesn't have is then looked for
    // by the name that InFirstRows makes of it, so that its format is known too.
    return field || name.isEmpty() ? field : FindFieldAdaptor(dataSet, InFirstRows(name));
}

// An amount that a script of the form's author writes on the page. Texts and dates are there as
// they are.
static CAS::Text showScriptedAmount(CPDField& field, const CAS::Text& value)
{
    const std::string amount = value.utf8();
    if (!readNumericText(amount))
        return value;
    const CAS::Text shown = field.getDisplayValue(FormString::fromText(value.handle())).toText();
    // A script may write no digit at all for some amounts, such as a dash for 0. The table shows
    // the amount then, and also if the script's text would be read as another number.
    const bool isHidden = shown.utf8().find_first_of("0123456789") == std::string::npos;
    return isHidden || showsOtherNumber(amount, shown.utf8()) ? value : shown;
}

// No value means that the column has no way of its own to show the text, which goes for dates and
// plain texts.
std::optional<CAS::Text> ShowCell(PDDoc dataSet, Atom column, const CAS::Text& value)
{
    const FieldAdaptor field = FindFieldOfColumn(dataSet, column);
    if (isList(field))
        return ShowChoices(field, value);
    // Formatting "01234" as a number would drop its zero or add separators.
    if (field.getKind() == Kind::numeric)
        return isCodeOfDigits(value) ? value : showNumber(field, value);
    CPDField* const own = field.getKind() == Kind::text ? field.getPDField() : nullptr;
    return own && !LoadFieldScripts(own).format.isEmpty()
        ? std::optional{showScriptedAmount(*own, value)}
        : std::nullopt;
}
