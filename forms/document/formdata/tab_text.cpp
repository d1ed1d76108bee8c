/*
 * Writes the values of form fields as a row of text between tabs, below a row of their names, and
 * reads such tables back into a form. ReadTabTextFile decodes and parses a whole file and gives
 * nothing for one that seems cut off. ImportTabTextRow then takes one row at a time: it matches
 * the headings in row 0 with fields, gathers their cells and has setFromCell set them. What finds
 * no place or is refused goes into the caller's ImportMisfits. A carriage return ends the rows
 * that are written, and inside quotes it separates lines and choices, which the import splits
 * there again.
 */
#include "forms/document/formdata/tab_text.h"

#include "forms/document/datafiles/text_files.h"
#include "forms/document/formdata/export/field_selection.h"
#include "forms/document/formdata/export/required_fields.h"
#include "forms/document/formdata/import/field_merge.h"
#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/import/import_budget.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/formdata/tab_text_reader.h"
#include "forms/document/pageview/edit_pause.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/engine/base/char_sets.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/calculation_pause.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <clocale>
#include <langinfo.h>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>

namespace {

// Doubles the quotes inside and makes each line end a single carriage return: a line feed is
// dropped after a carriage return and replaced elsewhere. So a"b, CR, LF, c becomes "a""b, CR, c".
std::u16string quoted(std::u16string_view text)
{
    std::u16string cell = u"\"";
    for (std::size_t i = 0; i < text.size(); ++i)
        if (text[i] == u'"')
            cell += u"\"\"";
        else if (text[i] != u'\n')
            cell += text[i];
        else if (i == 0 || text[i - 1] != u'\r')
            cell += u'\r';
    return cell + u'"';
}

// Names and states are quoted only where they could not be read back.
std::u16string nameCell(const FormString& name)
{
    const std::u16string text = name.units();
    return text.starts_with(u'"') || text.find_first_of(u"\t\r\n") != text.npos ? quoted(text)
                                                                                : text;
}

// What the field holds decides the form of the cell, rather than its type alone, except for check
// boxes and radio buttons, which give the name of their state.
std::u16string valueCell(CPDField& field)
{
    if (field.getType() == "CheckBox"_atom || field.getType() == "RadioButton"_atom)
        return nameCell(ReadableState(field.getValueKey(FormString::utf16)));
    const CosObj value = IsRichTextField(field) ? Cos.getDictEntry(field.getDict(), "V"_atom)
                                                : field.getEntry("V"_atom);
    std::u16string text;
    switch (Cos.getObjectType(value)) {
    case CosKind::integer: // as some programs store amounts
    case CosKind::fixed:
    case CosKind::string:
    case CosKind::stream:
        text = FormString::fromCosObj(value).units();
        // More is quoted here than in names: 1,250 gets quotes because of its comma, while 1250
        // stays bare.
        return text.find_first_of(u"\t\r\n,\"") != text.npos ? quoted(text) : text;
    case CosKind::name:
        return nameCell(FormString::fromCosObj(value));
    case CosKind::array:
        // Each choice gets a carriage return before it, and the first of these is erased again. An
        // empty array still gives a pair of quotes, while a field without a value gives an empty
        // cell.
        for (const CosObj item : GetArrayItems(value))
            text += u'\r' + FormString::fromCosObj(item).units();
        return quoted(text.erase(0, 1));
    default:
        return {};
    }
}

// Spreadsheets that don't write Unicode write the encoding of their system. Where ours is Unicode
// or ASCII, the text most likely comes from Windows.
std::string decodeOlderText(std::string_view bytes)
{
    // The empty name asks for the locale of the environment, without changing that of the process.
    // The name of the encoding is copied into a string before the locale that owns it is freed.
    const locale_t locale = newlocale(LC_CTYPE_MASK, "", nullptr);
    const std::string own = locale ? nl_langinfo_l(CODESET, locale) : "";
    if (locale)
        freelocale(locale);
    // "ANSI" is how the C library's name for plain ASCII starts. Without a converter, the text is
    // read as windows-1252.
    const auto converter = own == "UTF-8" || own.starts_with("ANSI")
        ? nullptr
        : xqCharConverter::createConverter(own);
    return GetUTF8Converter().convert(
        converter ? *converter : xqCharConverter{"windows-1252"}, bytes);
}

FormString decodeCell(std::string_view utf8)
{
    return FormString::fromText(CAS::Text::fromUTF8(utf8).handle());
}

// Programs that write such files end the last line, too. People may not, but fill its columns.
bool isCutOff(std::string_view text, const TabTextRows& rows)
{
    // A single row has only names, so no value can have been cut there, and a line end shows that
    // the last row is whole.
    if (rows.size() < 2 || text.ends_with('\r') || text.ends_with('\n'))
        return false;
    if (text.find('\n') == text.npos) // as this viewer writes them
        return true;
    // Empty headings at the end don't count. With the headings A, B and an empty one, the last row
    // needs two cells, not three.
    const auto& names = rows.front();
    const auto lastName = std::find_if(
        names.rbegin(), names.rend(), [](const auto& name) { return !name.isEmpty(); });
    if (std::cmp_less(rows.back().size(), names.rend() - lastName))
        return true;
    // An odd number of quotes means that the cell was opened but not closed, as in "12 without its
    // second quote. A quote that stands alone may be a ditto mark and is let through.
    const std::string_view last = text.substr(text.find_last_of("\t\r\n") + 1);
    return last.size() > 1 && last.starts_with('"') && std::ranges::count(last, '"') % 2 == 1;
}

// Tables of responses head a column with the last part of a field's name where only one has it.
using FieldsByLastPart = std::map<std::u16string, CPDField*>; // null where several have it

// With order.total and tax.total, "total" leads to null, so that neither gets the other's value.
// Names without a dot are left out, as the search by full name finds them.
FieldsByLastPart findLastParts(PDDoc document)
{
    FieldsByLastPart fields;
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        const std::u16string name{field->getFullName().units()};
        if (const std::size_t dot = name.rfind(u'.'); dot != name.npos)
            if (const auto [same, isNew] = fields.emplace(name.substr(dot + 1), field); !isNew)
                same->second = nullptr;
        return true;
    });
    return fields;
}

// Whether the field has taken any of it.
bool setFromCell(CPDField& field, const FormString& given, const AmountsOfData& amounts,
    piDocumentContext* form, ImportMisfits& misfits)
{
    // Amounts are classified against those of the whole row, so the caller must have learned them
    // all before the first call.
    const bool isText = dynamic_cast<CTextField*>(&field);
    const bool isWhole = isText && amounts.classify(field, given) == ForeignAmount::whole;
    const FormString cell = isWhole ? WithoutMarks(given)
        : isText                    ? ReadGivenNumber(field, given)
                                    : given; // items go by their names
    if (isText && !isWhole && MayMeanAnotherValue(field, given))
        misfits.addUncertain(field, given);
    // Setting a value can take the field away. The guard tells so, and has to be asked before the
    // field is used again after each such step.
    const FieldGuard guard{field};
    const bool isDynamic = form && form->needsDynamicRender(true);
    // In a dynamic form the value goes to the XFA node, and the steps for ordinary fields are left
    // out, with their reports of refused values.
    if (isDynamic)
        if (const XFANode node = field.getXFANode(true))
            form->setFieldValue(field, node, XQStringFromFormString(cell));
    if (isDynamic || !guard)
        return true;
    bool isRefused = false, isSame = false;
    if (auto* textField = dynamic_cast<CTextField*>(&field)) {
        misfits.addGiven(field, cell);
        const bool isCut = SetCutValue(*textField, [&] {
            // A field that turns the text down but already holds it has not refused it.
            isRefused = !field.setValueText(cell) && guard && !HoldsFieldText(field, cell);
            return !isRefused;
        });
        if (isCut && guard)
            misfits.addRefused(field, cell);
    } else {
        // valueCell writes the choices of a list on lines of their own, so they are split there.
        // Other fields take the cell as one text.
        const bool hasLines
            = field.getType() == "ListBox"_atom && field.getFlags() & flagMultiSelect;
        std::vector<FormString> texts
            = hasLines ? cell.split(FormString::plain("\r")) : std::vector{cell};
        const FormString before = GetWholeValue(field);
        std::vector<FormString> refused = SetGivenTexts(field, texts);
        // The spreadsheet of many forms has commas between them.
        if (hasLines && texts.size() == 1 && !refused.empty() && guard) {
            // Only a single text that was refused is split at commas, with the list's items as a
            // guide, so that a choice that has a comma in its own name is tried whole first.
            texts.clear();
            for (const CAS::Text& choice : SplitItems(cell.toText().units(), ReadListItems(field)))
                texts.push_back(FormString::fromText(choice.handle()));
            refused = SetGivenTexts(field, texts);
        }
        // The field counts as set if at least one choice was taken: with one of three refused,
        // only that one is reported.
        isRefused = !refused.empty() && refused.size() == texts.size();
        if (guard)
            misfits.addCodes(field, texts);
        for (const FormString& text : refused)
            if (guard)
                misfits.addRefused(field, text);
        isSame = guard && GetWholeValue(field) == before;
    }
    if (guard && !isSame) // or a signed form would look different
        field.regenerateAppearances({}, false);
    return !isRefused;
}

}

// The file gets two rows, however many fields there are. A name and its value are added together,
// so the columns can't shift when a record has no field.
void ExportFieldsAsTabText(
    ViewDoc view, PDDoc document, CAS::File& file, CosObj fields, bool skipPasswords)
{
    const WaitCursor cursor;
    const EditPause pause{view};
    std::u16string names, values;
    for (const FDFExportRecord& record : SelectFieldsForExport(document,
             {.mode = FieldSelectionContext::tabText,
             .fields = fields,
             .skipPasswords = skipPasswords}))
        if (CPDField* field = FindExportedField(document, record)) {
            names += u'\t' + nameCell(record.name);
            values += u'\t' + valueCell(*field);
        }
    const std::string_view language = PeluView.getAppLanguage();
    const bool mayBePlain = language == "ENU" || language == "FRA" || language == "FRC";
    // Each cell was added with a tab before it, so the first tab of both rows is erased. The
    // carriage return after the values matters: without it, isCutOff would take the file for a
    // damaged one.
    WriteAllBytes(
        file, EncodeTextFile(names.erase(0, 1) + u'\r' + values.erase(0, 1) + u'\r', !mayBePlain));
    EndRequiredFieldHighlight(view);
}

std::optional<TabTextRows> ReadTabTextFile(const CAS::Path& path)
{
    ASUtil::CMemBlob content;
    if (tryHost([&] { content = CAS::File::readAll(path, maxStreamData); }))
        return std::nullopt;
    const std::string_view bytes{reinterpret_cast<const char*>(content.data()), content.size()};
    const std::optional<std::string> unicode = DecodeTextFile(bytes);
    // Only bytes that DecodeTextFile can't read as Unicode are taken for an older encoding. Commas
    // or semicolons between cells become tabs before parsing, so the parser knows only one
    // separator.
    const std::string text = PutTabsBetweenCells(unicode ? *unicode : decodeOlderText(bytes));

    TabTextRows rows;
    const FormString empty{"", FormString::pdfDocEncoding};
    ImportBudget budget; // of one row: that is as much as a form takes in from other files
    const bool isWhole = ParseTabText(text, [&](std::string_view cell, bool startsRow) {
        // The budget starts anew with each row, as each may fill a form of its own. A long table
        // is thus not refused for its length, which ParseTabText limits by the number of cells.
        if (startsRow)
            budget = {};
        budget.spend(cell.size());
        (startsRow ? rows.emplace_back() : rows.back())
            .push_back(cell.empty() ? empty : decodeCell(cell));
    });
    // Both checks are needed: the parser stops at too many cells, but takes a text that breaks off
    // for a complete one.
    return isWhole && !isCutOff(text, rows) ? std::optional{std::move(rows)} : std::nullopt;
}

bool IsBlankTabTextRow(const std::vector<FormString>& cells)
{
    // A row without any cells is blank, too.
    return std::ranges::all_of(cells, [](const FormString& cell) { return cell.isEmpty(); });
}

std::size_t ImportTabTextRow(
    PDDoc document, const TabTextRows& rows, std::size_t row, ImportMisfits& misfits)
{
    if (row >= rows.size())
        return 0;
    RequireFieldsWithValues(document);
    piDocumentContext* form = FindDocumentContext(document);
    // Kept outside the block, so that fields set before an error ends it are still counted.
    std::size_t count = 0;
    tryHost([&] {
        std::vector<FormString> names, cells;
        AmountsOfData amounts;
        std::optional<FieldsByLastPart> byLastPart;
        // The full name goes first. The table of last parts is made only when a heading needs it,
        // and then kept for the other columns.
        const auto findField = [&](const FormString& heading) {
            if (CPDField* const field = FindFieldByName(GetAllFields(document, true), heading))
                return field;
            if (!byLastPart)
                byLastPart = findLastParts(document);
            const auto found = byLastPart->find(std::u16string{heading.units()});
            CPDField* const field = found == byLastPart->end() ? nullptr : found->second;
            // With the headings "order.total" and "total", the second would lead to the same
            // field. The full name has precedence, so the short one finds nothing and its text is
            // reported as lost.
            const bool hasOwnColumn
                = field && std::ranges::find(rows[0], field->getFullName()) != rows[0].end();
            return hasOwnColumn ? nullptr : field;
        };
        const FormString noHeading = FormString::plain("");
        std::unordered_map<const CPDField*, std::size_t> places; // of the fields among the names
        for (std::size_t column = 0; column < rows[row].size(); ++column) {
            // A row may have more cells than there are headings. Those have no field, and their
            // text is reported as lost.
            const FormString& heading = column < rows[0].size() ? rows[0][column] : noHeading;
            CPDField* const field = heading.isEmpty() ? nullptr : findField(heading);
            // Null is never put among the places, so columns without a field don't count as
            // repeated.
            const auto former = places.find(field);
            // Text would take the place of a signature.
            if (former != places.end()) { // the last one counts, and an empty one takes none away
                // The cell keeps its place, so that names and cells stay parallel. Where two
                // columns of a field have 5 and 7, 7 is set and 5 reported as lost; with 5 and an
                // empty cell, 5 stays.
                FormString& cell = cells[former->second];
                if (rows[row][column].isEmpty() || rows[row][column] == cell)
                    continue;
                if (!cell.isEmpty())
                    misfits.addLost({heading.toText(), cell.toText()});
                cell = rows[row][column];
            } else if (field && field->hasWidgets() && field->getType() != "Sig"_atom) {
                places.emplace(field, names.size());
                names.push_back(field->getFullName());
                cells.push_back(rows[row][column]);
                // Learned for the whole row here, before any field is set, as setFromCell judges
                // each amount by the others.
                if (field->getType() == "Tx"_atom)
                    amounts.learn(*field, cells.back());
            } else if (!rows[row][column].isEmpty() && !(column == 0 && heading.isEmpty())) {
                misfits.addLost({heading.toText(), rows[row][column].toText()});
            }
        }
        misfits.noteKept(document, names);
        WithoutCalculations(document, [&] {
            // A field may be set more than once. Only the final time counts and reports to the
            // caller; what trials report is dropped, or the same misfit would be listed twice.
            SetGivenFields(document, names, [&](CPDField& field, std::size_t place, bool isFinal) {
                ImportMisfits ofTrial;
                const bool isTaken
                    = setFromCell(field, cells[place], amounts, form, isFinal ? misfits : ofTrial);
                count += isFinal && isTaken;
            });
        });
    });
    return count;
}
