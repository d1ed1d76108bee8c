/*
 * Writes the data of many inputs as one table of separated lines or as one XML document. For a
 * table, the inputs are collected into CollectedFiles, their cells are reworked in place by steps
 * that rely on their order, and the lines are written at the end. For XML, the forms are looked
 * through first, then each input is written in turn behind a comment with its name, and a failure
 * usually leaves a comment in place of the data. Reports gather in CollectedFiles and are told
 * after the writing. ExportFile asks before it replaces a file that isn't known as an earlier
 * export.
 */
#include "forms/document/formdata/spreadsheet/export_writers.h"

#include "forms/document/datafiles/text_files.h"
#include "forms/document/formdata/import/xml_records.h"
#include "forms/document/formdata/spreadsheet/form_of_copy.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/formdata/spreadsheet/unsaved_inputs.h"
#include "forms/document/formdata/spreadsheet/xml_answers.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/above/responses.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/files/file_digest.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/held_alerts.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/strings/identifiers.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/xfa.h"

#include <strings.h>

#include <algorithm>
#include <optional>

namespace {

// Comma-separated lines, kept until it is known whether they need the mark of UTF-8.
class Spreadsheet {
public:
    // The separator goes in front, so the first cell of this line stays empty above the titles of
    // the rows. All headings must be there before endHeadings(), and that before the first row.
    void addHeading(std::u16string_view cell) { add(separator_ + quotedIfNeeded(cell)); }
    void addQuotedHeading(std::u16string_view cell) { add(separator_ + QuoteCell(cell)); }
    void endHeadings() { text_ += '\r'; }

    void addRow(const CAS::Text& title, const ExportRow& row, const std::vector<CAS::Text>& columns)
    {
        // Titles are raw and get quotes where needed; the cells of a row are quoted already and
        // keep their quotes. A column without a cell still gets its separator: Ann without data
        // under five columns is Ann,,,,, in the file.
        add(quotedIfNeeded(title.units()));
        for (const CAS::Text& column : columns) {
            text_ += static_cast<char>(separator_);
            if (const auto value = row.find(column); value != row.end())
                text_ += withLineFeeds(value->second.utf8());
        }
        text_ += '\r';
    }

    void writeTo(CAS::File& output) const
    {
        WriteAllBytes(output, GetMarkOfTextFile(text_));
        WriteAllBytes(output, text_);
    }

private:
    // Some forms and data have other line ends, and equal texts are to be equal cells.
    static std::string withLineFeeds(std::string cell)
    {
        // CR LF becomes one LF and a lone CR does as well, so no CR of a cell can be taken for the
        // one that ends a line of the sheet.
        for (std::size_t at = 0; (at = cell.find('\r', at)) != cell.npos; ++at)
            cell.replace(at, cell.compare(at, 2, "\r\n") == 0 ? 2 : 1, "\n");
        return cell;
    }

    // Names are strangers' too, and spreadsheet programs may separate at more than the separator.
    static std::u16string quotedIfNeeded(std::u16string_view cell)
    {
        constexpr std::u16string_view separatesOrCalculates = u",;\t\"\r\n=+@";
        return cell.find_first_of(separatesOrCalculates) == cell.npos ? std::u16string{cell}
                                                                      : QuoteCell(cell);
    }

    void add(std::u16string_view units)
    {
        CAS::Text text;
        text.setFromUnicode(units);
        text_ += text.utf8();
    }

    // Settled when the sheet is made, so headings and rows agree. Both signs are ASCII, which lets
    // addRow() add them to the UTF-8 text as one byte.
    const char16_t separator_ = HasDecimalComma() ? u';' : u',';
    std::string text_; // in UTF-8: photos may make it long
};

std::u16string_view LastSOMSegment(std::u16string_view name)
{
    // row[1].x gives x and p[0].b gives b, but a.b has no bracket in front of its point and stays
    // whole.
    const std::size_t end = name.rfind(u"].");
    return end == name.npos ? name : name.substr(end + 2);
}

void showProgress(DialogItem progress, std::int32_t done)
{
    if (progress)
        UITCORE.setItemIntValue(progress, done);
}

void finish(CAS::File& output, const CAS::Path& path, const char* creator)
{
    PeluSupport.setFileTypeCreator(path.fileSystem(), path.handle(), "TEXT", creator);
    output.close();
}

// Those that a form has told come first, in its order. Others are there, too: an XFA form may be
// among plain ones, or data of a newer form, which has a field more.
std::vector<CAS::Text> chooseColumns(const CollectedFiles& collected)
{
    std::vector<CAS::Text> columns;
    std::set<std::u16string> bound;
    // Fields count as bound even when no data have come for them; that admits attributes of
    // further rows, as row[3].id for the field row[0].id.
    for (const CAS::Text& name : collected.fieldOrder.texts()) {
        bound.insert(WithoutIndices(name.units()));
        if (collected.columns.contains(name) || collected.attributes.contains(name))
            columns.push_back(name);
    }
    for (const CAS::Text& name : collected.columns.texts())
        if (!collected.fieldOrder.contains(name) && !collected.leftOut.contains(name))
            columns.push_back(name);
    for (const CAS::Text& name : collected.attributes.texts())
        if (!collected.fieldOrder.contains(name) && !collected.columns.contains(name)
            && bound.contains(WithoutIndices(name.units())))
            columns.push_back(name);
    // A column of buttons stays if one row at least has more than a pair of quotes in it.
    std::erase_if(columns, [&](const CAS::Text& name) {
        return collected.buttons.contains(name)
            && std::ranges::none_of(collected.rows, [&](const auto& row) {
                   const auto cell = row.second.find(name);
                   return cell != row.second.end() && cell->second.units() != QuoteCell(u"");
               });
    });
    return columns;
}

// The list of which such a column is one choice: "list" for "list.value[1]". Nothing for a field of
// that name.
std::optional<std::u16string> findListOf(const CAS::Text& column, CollectedFiles& collected)
{
    // list.value[1] loses its index here and its last part in WithoutValue(). A name without an
    // index is looked at only if it is in loneValues.
    const std::u16string_view name = column.units();
    const auto list = name.ends_with(u']')      ? WithoutValue(name.substr(0, name.rfind(u'[')))
        : collected.loneValues.contains(column) ? WithoutValue(name)
                                                : std::nullopt;
    // A column that the form itself has as a field, under its own name or that of the first rows,
    // is no choice of a list.
    if (!list || collected.fieldOrder.contains(column)
        || collected.fieldOrder.contains(InFirstRows(column)))
        return std::nullopt;
    CAS::Text field;
    field.setFromUnicode(*list);
    // Even if no form has told of the list, the column counts as a choice, unless a row that was
    // read from fields has it as it stands.
    const bool isList = collected.fieldOrder.contains(InFirstRows(field))
        || std::ranges::none_of(collected.rowsOfFields,
            [&](const std::string& key) { return collected.rows[key].contains(column); });
    return isList ? list : std::nullopt;
}

// Data of lists in which several items can be chosen have an element for each choice.
void joinChoices(CollectedFiles& collected)
{
    std::vector<std::pair<CAS::Text, CAS::Text>> choices; // with their lists, in order
    // The columns are built anew in their old order. As add() ignores what it knows, a list takes
    // the place of its first choice.
    const OrderedTextSet columns = std::exchange(collected.columns, {});
    for (const CAS::Text& column : columns.texts())
        if (const auto list = findListOf(column, collected)) {
            choices.emplace_back(column, CAS::Text{}).second.setFromUnicode(*list);
            collected.columns.add(choices.back().second);
            collected.lists.add(choices.back().second);
        } else {
            collected.columns.add(column);
        }
    for (auto& [key, row] : collected.rows) {
        std::map<CAS::Text, std::string, TextOrder> chosen;
        // In the order of the columns: A in list.value[0] and B in list.value[1] leave one cell
        // A,B in list. A row without a choice gets no cell.
        for (const auto& [column, list] : choices) {
            const auto cell = row.find(column);
            if (cell == row.end())
                continue;
            const CAS::Text choice = TextOfCell(cell->second);
            std::string& all = chosen[list];
            (all += all.empty() ? "" : ",") += choice.utf8();
            row.erase(cell);
        }
        for (const auto& [list, all] : chosen)
            row[list].setFromUnicode(QuoteCell(CAS::Text::fromUTF8(all).units()));
    }
}

// A value that the field exports is none of its states. Texts have the items that are chosen in a
// list on lines of their own.
void nameChoices(CollectedFiles& collected)
{
    for (const std::string& key : collected.rowsOfFields) {
        const NumberColumns& own = collected.numbers.ofRows[key];
        const auto forms = collected.items.get().find(key);
        for (auto& [column, cell] : collected.rows[key]) {
            // Where the form's items say that the lines were typed, they stay; else the line end
            // between two items becomes a comma.
            if (collected.lists.contains(column)
                && (forms == collected.items.get().end()
                    || !AreTypedLines(
                        forms->second, InFirstRows(column).units(), UnquoteCell(cell.units()))))
                cell.replaceCString("\r", CAS::Text::fromChar(','));
            const auto field = collected.exportValues.find(column);
            const auto read = own.find(column);
            if (field == collected.exportValues.end()
                || (read != own.end() && read->second.isUndecided))
                continue;
            const auto& values = field->second;
            const auto state = values.find(cell);
            // The map leads from what is exported to the state. If 1 stands for 2 and 2 for 3, a
            // cell with 2 is left alone, as 2 is a state already and would turn into 3.
            if (state != values.end() && std::ranges::none_of(values, [&](const auto& each) {
                    return each.second.compare(cell) == 0;
                }))
                cell = state->second;
        }
    }
}

// Of data alone, nobody knows which texts are numbers or dates. Where people write a decimal comma,
// programs make dates of numbers with a point.
void tellOfMissingForms(CollectedFiles& collected)
{
    const auto textOf = [](const auto& cell) { return TextOfCell(cell.second); };
    OrderedTextSet amounts; // columns in which others have written some as people do here
    if (!collected.doubtfulRows.empty())
        for (const auto& [key, row] : collected.rows)
            for (const auto& cell : row)
                if (IsNumberWithMarks(textOf(cell)) && !MayBeMisread(textOf(cell)))
                    amounts.add(cell.first);
    const auto check = [&](const std::string& key) {
        const auto forms = collected.items.get().find(key);
        const bool isUnread = collected.unreadRows.contains(key),
                   isDoubtful = collected.doubtfulRows.contains(key);
        const auto isOfForm = [&](const CAS::Text& column) {
            return collected.fieldOrder.contains(column)
                || (forms != collected.items.get().end()
                    && std::ranges::any_of(forms->second, [&](const FormLists* form) {
                           return form->texts.contains(std::u16string{column.units()});
                       }));
        };
        const auto row = collected.rows.find(key);
        // One such cell is enough, and the row is told once. A cell counts if it could be misread
        // and its row is among the unread ones, or no form knows its column in the first rows, or
        // the row is doubtful and the column has numbers with marks that can't be misread.
        if (row == collected.rows.end() || std::ranges::none_of(row->second, [&](const auto& cell) {
                return MayBeMisread(textOf(cell))
                    && (isUnread || !isOfForm(InFirstRows(cell.first))
                        || (isDoubtful && amounts.contains(cell.first)
                            && IsNumberWithMarks(textOf(cell))));
            }))
            return;
        collected.reports.addMissingForm("NoForm", GetRowName(key));
    };
    for (const DataRow& row : collected.dataRows)
        check(row.key);
    for (const XFADataText& data : collected.xfaData)
        check(data.key);
}

// People add rows, which the forms that were read needn't have.
void noteNumbersOfAddedRows(CollectedFiles& collected)
{
    // row[4].price is treated as row[0].price is. An entry that the column has already stays, as
    // emplace() doesn't replace it.
    NumberColumns& numbers = collected.numbers.columns;
    for (const CAS::Text& column : collected.columns.texts())
        if (!collected.fieldOrder.contains(column))
            if (const auto first = numbers.find(InFirstRows(column)); first != numbers.end())
                numbers.emplace(column, first->second);
}

// "2,3" is a number in another form alone.
void keepSeveralChoices(CollectedFiles& collected)
{
    // Comes after nameChoices(), which would pass over the cells marked here, and before
    // WriteNumberCells(), which gets the marks with collected.numbers.
    for (const auto& [key, forms] : collected.items.get())
        for (const auto& [column, cell] : collected.rows[key])
            if (collected.lists.contains(column)
                && AreSeveralItems(forms, InFirstRows(column).units(), UnquoteCell(cell.units())))
                collected.numbers.ofRows[key][column].isUndecided = true;
}

// In the order of their paths, and those of a text in that of its lines: "#10" stands behind "#9".
std::vector<const ExportRowTable::value_type*> orderRows(const ExportRowTable& rows)
{
    std::vector<const ExportRowTable::value_type*> ordered;
    for (const auto& row : rows)
        ordered.push_back(&row);
    // The map has its keys in the order of their letters, where #10 stands before #9. The pointers
    // hold only while no row is removed.
    std::ranges::stable_sort(ordered, {}, [](const auto* row) { return GetRowPlace(row->first); });
    return ordered;
}

void ExportFormDataAsCSV(CAS::File& output, const CAS::Path& outputPath,
    const std::vector<CAS::Path>& inputs, DialogItem progress)
{
    NoteInputNames(inputs);
    CollectedFiles collected{inputs};
    // A form reads the data that are there before it.
    std::vector<CAS::Path> ordered = inputs;
    // Stable, so that the inputs keep the order they were given in within each group.
    std::ranges::stable_partition(
        ordered, [](const CAS::Path& input) { return GetInputKind(input) != InputKind::pdf; });
    for (std::int32_t done = 0; const CAS::Path& input : ordered) {
        CollectFileDataRow(input, collected);
        showProgress(progress, ++done);
    }
    ReadDataByOtherForms(collected);

    // joinChoices() fills collected.lists, which the next two steps read, and gives the columns
    // the names from which chooseColumns() picks, so it must come first.
    joinChoices(collected);
    nameChoices(collected);
    keepSeveralChoices(collected);
    const std::vector<CAS::Text> columns = chooseColumns(collected);
    Spreadsheet sheet;
    for (const CAS::Text& column : columns)
        sheet.addHeading(column.units());
    if (columns.empty())
        sheet.addHeading(u""); // the first separator is always there
    sheet.endHeadings();
    WriteTextsOfMixedCodes(collected);
    collected.otherFormats.read(collected);
    noteNumbersOfAddedRows(collected);
    WriteNumberCells(collected.rows, collected.numbers);
    WriteTimesAlike(collected.rows);
    // Checks the cells as they will stand in the file, so it has to follow the steps that rewrite
    // numbers and times.
    tellOfMissingForms(collected);
    for (const auto* const row : orderRows(collected.rows))
        sheet.addRow(CAS::Text::fromUTF8(row->first), row->second, columns);
    sheet.writeTo(output);

    // One string holds all paths, with $$$ between two of them: /a.pdf$$$/b.pdf.
    std::string recent;
    for (const std::string& path : collected.exportedPaths)
        recent += (recent.empty() ? "" : "$$$") + path;
    SetLastExportedDocs(recent);
    finish(output, outputPath, "XCEL");
    for (const DataRow& row : collected.dataRows)
        collected.reports.addDataRow(row);
    for (const auto& [file, texts] : collected.drawnTexts.list())
        collected.reports.addTotals("OutsideFields", file, texts);
    collected.reports.tell();
}

// A comment can't hold two hyphens in a row, end with one, or escape a control character.
void writeComment(CAS::File& output, const CAS::Text& text)
{
    // "a--" becomes "a- - ": a hyphen that follows another gets a space in front, and one at the
    // end a space behind it.
    std::u16string units;
    for (const char16_t unit : text.units()) {
        if (unit == u'-' && units.ends_with(u'-'))
            units += u' ';
        units += unit < u' ' || unit >= 0xFFFE ? u' ' : unit;
    }
    if (units.ends_with(u'-'))
        units += u' ';
    CAS::Text comment;
    comment.setFromUnicode(u"<!--" + units + u"-->\n");
    WriteTextAsUTF8(output, comment);
}

// The comments stand where the data would have been, and the next input can still follow. The
// error goes back unchanged for the caller to report.
std::int32_t writeFailure(CAS::File& output, const CAS::Text& name, std::int32_t error)
{
    writeComment(output, name);
    writeComment(output,
        MakeUIStringText(error == errNotPermitted ? IDS_ERROR_FORM_DATA_EXPORT_NOT_ALLOWED
                                                  : IDS_SHAREDWF_EXPORT_DATA_CANCELLED));
    return error;
}

CAS::Text nameOfPart(const CAS::Text& file, const CAS::Text& part)
{
    CAS::Text name = file;
    name.append(CAS::Text::fromChar('/'));
    name.append(part);
    return name;
}

// The form that is open to be exported, or that it has stored.
template <class Read> void readMergedForm(PDDoc document, const Read& read)
{
    // A model that is alive comes first, as it may have what isn't stored yet. Else one is merged
    // from the stored values, which live only in here: the callback must take what it needs at
    // once. It isn't called at all where there is no model.
    const piDocumentContext* const live = FindDocumentContext(document, true);
    if (XFAFormModelImpl* const model = live ? GetXFAFormModel(live->getAppModel()) : nullptr)
        return read(*model);
    XFAStoredValues values{document};
    if (XFAFormModelImpl* const model = values.merge())
        read(*model);
}

std::int32_t copyXMLFile(CAS::File& output, const CAS::Path& path, const CAS::Text& name,
    const ExportRow& cells, EmptyCells emptyCells)
{
    CAS::File input;
    if (const std::int32_t error = tryHost([&] { input.open(path, fileOpenRead); }))
        return writeFailure(output, name, error);
    if (cells.empty())
        return CopyXMLDataWithComment(output, input, name);
    // The text is complete before the first byte goes out, so data that can't be read or changed
    // leave a comment and no half of a record.
    std::string text;
    if (const std::int32_t error = StopErrors([&] {
            const xqDocument data = LoadInputXML(input);
            WriteCellsIntoXML(*data->getDocumentElement(), cells, emptyCells);
            text = GetRootElementText(*data);
        }))
        return writeFailure(output, name, error);
    writeComment(output, name);
    WriteAllBytes(output, text.ends_with('\n') ? text : text + '\n');
    return 0;
}

// The data of several forms stand beside those of the other files, each with a name of its own.
std::int32_t writeXMLInput(
    CAS::File& output, const CAS::Path& path, const CAS::Text& name, const XMLAnswers& answers)
{
    // Out here because the records point into it and are still written after StopErrors() has
    // returned.
    xqDocument data;
    std::vector<XMLRecord> records;
    const std::string fileKey = path.getNameAsText(CAS::PathName::display).utf8();
    if (const std::int32_t error = StopErrors([&] {
            CAS::File file;
            file.open(path, fileOpenRead);
            data = LoadInputXML(file);
            records = ListXMLAnswers(data->getDocumentElement());
            if (records.empty())
                answers.complete(*data->getDocumentElement(), fileKey);
        }))
        return writeFailure(output, name, error);
    const auto write = [&](const CAS::Text& part, xqElementImpl& element) {
        writeComment(output, part);
        WriteAllBytes(output, GetElementText(*data, element) + "\n");
    };
    if (records.empty())
        write(name, *data->getDocumentElement());
    // AddRowOfPart() gets the file, the record's name and the rows so far for each key, so the
    // records must be passed in their order, each once.
    ExportRowTable rows; // with the same keys as those of the answers
    for (const XMLRecord& record : records) {
        answers.complete(
            *record.data, AddRowOfPart(fileKey, std::string{record.name.view()}, rows));
        write(nameOfPart(name, NewASTextFromXQString(record.name)), *record.data);
    }
    return 0;
}

// An XFA form that was saved before needn't come to life to say its data.
FormLists readLists(PDDoc form)
{
    if (!XFA.isXFADocument(form))
        return ReadFormLists(form);
    if (auto lists = ReadScriptedLists(form))
        return *std::move(lists);
    FormLists lists;
    readMergedForm(form, [&](XFAFormModelImpl& model) { lists = ReadFormLists(model); });
    return lists;
}

// In data, numbers and dates are as the form keeps them.
std::int32_t writeXMLOfForm(
    CAS::File& output, PDDoc form, const CAS::Text& name, CollectedFiles& collected)
{
    const CAS::Text file = GetInputName(form);
    collected.reports.addFormDoubts(file, form);
    collected.drawnTexts.add(file, form);
    if (!XFA.isXFADocument(form))
        collected.reports.addScriptedDates(FindScriptedDates(form));
    const PDDoc reader = collected.totals.complete(form, collected.reports);
    if (!reader)
        collected.reports.addLostForm(file, form);
    else if (XFA.isXFADocument(reader))
        WriteMeantValues(form, reader);
    // If the lists can't be read or written, the data are exported all the same.
    StopErrors([&] {
        const FormLists lists = readLists(form);
        collected.reports.addTotals(
            "Uncertain", file, collected.otherFormats.writeInto(form, lists));
        collected.items.add(name.utf8(), lists);
    });
    // The cells stay empty without a reader, without permission or after an error. Then the form's
    // own data are written, and WritePDFDataAsXMLWithComment() asks for permission again and
    // leaves its refusal in the output.
    ExportRow cells;
    if (reader && MayModifyDocForms(form))
        StopErrors([&] { cells = ReadRowOfCopy(form, reader, collected.stylesheet); });
    return cells.empty() ? WritePDFDataAsXMLWithComment(output, form, name)
                         : WriteCopyAsXMLWithComment(output, reader, name, cells);
}

void writeXMLOfResponses(CAS::File& output, const std::vector<CAS::Path>& responses,
    const CAS::Text& name, CollectedFiles& collected)
{
    // Responses fail one by one: each has its own holder for alerts and its own error, and the
    // next is tried after a failure. One that can't be opened is reported under the name of the
    // response file, as its own isn't known yet.
    for (const CAS::Path& path : responses) {
        const EngineAlertsHeld damage;
        std::optional<InputDocument> response;
        std::int32_t error = StopErrors([&] { response.emplace(path); });
        CAS::Text part = name;
        if (!error) {
            part = nameOfPart(name, GetFileName(GetPathOfDocument(response->form())));
            error = writeXMLOfForm(output, response->form(), part, collected);
            if (IsOutdatedResponse(response->form()))
                collected.reports.addMissingForm("Outdated", part);
        }
        collected.reports.addDamage(part, damage);
        if (error)
            collected.reports.addFailure(part, error);
    }
}

std::int32_t writeXMLOfInput(
    CAS::File& output, const CAS::Path& path, const XMLAnswers& answers, CollectedFiles& collected)
{
    const CAS::Text name = path.getNameAsText(CAS::PathName::deviceIndependentText);
    const InputKind kind = GetInputKind(path);
    if (kind == InputKind::xml)
        return writeXMLInput(output, path, name, answers);
    if (kind != InputKind::pdf)
        return errGeneral;
    std::optional<InputDocument> input;
    if (const std::int32_t error = StopErrors([&] { input.emplace(path); }))
        return writeFailure(output, name, error);
    if (const auto responses = ListResponseFiles(input->form())) {
        writeXMLOfResponses(output, *responses, name, collected);
        // Answers 0, because failures were reported for each response and the caller would report
        // them again under the name of the whole file.
        return 0;
    }
    return writeXMLOfForm(output, input->form(), name, collected);
}

void ExportFormDataAsXML(CAS::File& output, const CAS::Path& outputPath,
    const std::vector<CAS::Path>& inputs, DialogItem progress)
{
    WriteAllBytes(output, startOfXMLExport);
    NoteInputNames(inputs);
    CollectedFiles collected{inputs};
    const XMLAnswers answers{inputs, collected};
    // A first round before any input is written, since writeXMLOfForm() needs what otherFormats
    // has read from all the forms. Alerts are held here without being reported; the second round
    // opens the files again and reports the damage. A plain form that is the only input has no
    // others to learn from and isn't added.
    for (const CAS::Path& input : inputs)
        if (const EngineAlertsHeld isToldLater; GetInputKind(input) == InputKind::pdf)
            StopErrors([&] {
                InputDocument form{input};
                const auto responses = ListResponseFiles(form.form());
                if (responses) {
                    collected.otherFormats.addResponseFile(std::move(form));
                    collected.otherFormats.addAll(*responses);
                } else if (inputs.size() > 1) {
                    collected.otherFormats.add(std::move(form));
                }
            });
    collected.otherFormats.read(collected);
    for (std::int32_t done = 0; const CAS::Path& input : inputs) {
        const CAS::Text name = input.getNameAsText(CAS::PathName::display);
        const EngineAlertsHeld damage;
        const std::int32_t error = writeXMLOfInput(output, input, answers, collected);
        collected.reports.addDamage(name, damage);
        if (error)
            collected.reports.addFailure(name, error);
        showProgress(progress, ++done);
    }
    WriteAllBytes(output, "</Data>");
    finish(output, outputPath, "TEXT");
    TellMixedCodes(collected);
    for (const auto& [file, texts] : collected.drawnTexts.list())
        collected.reports.addTotals("OutsideFields", file, texts);
    collected.reports.tell();
}

}

void ExportFormDataFiles(CAS::File& output, const CAS::Path& outputPath,
    const std::vector<CAS::Path>& inputs, DialogItem progress, bool toXML)
{
    // Must live as long as the export below runs, so it needs a name.
    const UnsavedInputs unsaved{inputs};
    if (output.handle() && !inputs.empty())
        (toXML ? ExportFormDataAsXML : ExportFormDataAsCSV)(output, outputPath, inputs, progress);
}

bool IsAmongInputs(const CAS::Path& outputPath, const std::vector<CAS::Path>& inputs)
{
    return std::ranges::any_of(
        inputs, [&](const CAS::Path& input) { return input.isSame(outputPath); });
}

namespace {

bool refuseName(const CAS::Path& outputPath, std::initializer_list<std::string_view> extensions,
    const char* messageKey)
{
    const CAS::Text name = GetFileName(outputPath);
    const std::string file = name.utf8();
    // The file must have something in front of the extension: A.XML is refused, .xml alone is not.
    // strcasecmp() needs the extensions to end with a zero, as literals do.
    if (std::ranges::none_of(extensions, [&](std::string_view extension) {
            return file.size() > extension.size()
                && strcasecmp(file.c_str() + file.size() - extension.size(), extension.data()) == 0;
        }))
        return false;
    CAS::Text message = MakeUIStringTextByKey(messageKey);
    message.replaceCString("%1", NameInMessage(name));
    ShowAlertText(nullptr, message);
    return true;
}

// Each digest is a line of the same length, on which commit() relies when it cuts the list.
std::string digestOf(const CAS::Path& file)
{
    return BytesToHexText(DigestFile(file)).utf8() + '\n';
}

// What can't be read can't be replaced either, which is told then.
bool isEarlierExport(const CAS::Path& path)
{
    FileInfo file;
    // Stays true for a file that is missing, empty or unreadable, so the question comes only for
    // one that has content and isn't in the list.
    bool isEarlier = true;
    if (path.getItemInfo(file) && file.exists && file.fileSize > 0)
        StopErrors(
            [&] { isEarlier = GetExportDigests().find(digestOf(path)) != std::string::npos; });
    return isEarlier;
}

// Runs in the initializer of file_, so a No throws before any draft is made. The answer is the
// argument itself, which has to outlive its use.
const CAS::Path& requireLeave(const CAS::Path& target)
{
    constexpr int yes = 1;
    CAS::Text question = MakeUIStringTextByKey("$$$/Dialogs/ExportData/Replace");
    question.replaceCString("%1", NameInMessage(GetFileName(target)));
    if (!isEarlierExport(target) && AskYesNo(nullptr, question, true) != yes)
        raiseHostError(errFileExists);
    return target;
}

}

ExportFile::ExportFile(const CAS::Path& target)
    : file_{requireLeave(target)}
{
}

void ExportFile::commit()
{
    constexpr std::size_t mostKnown = 200;
    // Taken from the draft before the commit, after which it may no longer stand there.
    const std::string own = digestOf(draft());
    file_.commit();
    std::string known = GetExportDigests();
    // An export with the same bytes moves to the front instead of standing twice. The list is then
    // cut to 200 lines from its start: when 200 are known and a new one comes, the one at the end
    // falls out.
    if (const std::size_t again = known.find(own); again != known.npos)
        known.erase(again, own.size());
    SetExportDigests((own + known).substr(0, mostKnown * own.size()));
}

bool RefuseWorkbookName(const CAS::Path& outputPath)
{
    return refuseName(outputPath, {".xlsx", ".xls", ".ods"}, "$$$/Dialogs/ExportData/Workbook");
}

bool RefuseXMLName(const CAS::Path& outputPath)
{
    return refuseName(outputPath, {".xml"}, "$$$/Dialogs/ExportData/NotXML");
}

void WriteCSVWithRowTitles(CAS::File& output, const std::vector<CAS::Text>& rowTitles,
    const std::vector<CAS::Text>& columns, const ExportRowTable& rows)
{
    constexpr std::u16string_view beforeHeading = u"_%%_";
    if (rows.empty())
        return;
    Spreadsheet sheet;
    std::vector<CAS::Text> keys;
    // Rows of an XFA form have the same fields, which only their whole names tell apart.
    std::map<std::u16string_view, int> sameNames;
    const auto givenHeading = [&](std::u16string_view column) {
        const std::size_t mark = column.find(beforeHeading);
        return mark == column.npos ? std::nullopt
                                   : std::optional{column.substr(mark + beforeHeading.size())};
    };
    // Counted over all columns first, as a heading depends on those after it, too. The keys are
    // views into the columns, so nothing may change these meanwhile.
    for (const CAS::Text& column : columns)
        ++sameNames[givenHeading(column.units()).value_or(LastSOMSegment(column.units()))];
    for (const CAS::Text& column : columns) {
        if (column.isEmpty())
            continue;
        const std::u16string_view text = column.units();
        const std::u16string_view name = LastSOMSegment(text);
        // A given heading wins over the rest. row[0].x and row[1].x would both be x and keep their
        // whole names, while a lone p[0].b is just b.
        sheet.addQuotedHeading(givenHeading(text).value_or(sameNames[name] > 1 ? text : name));
        // Without the mark find() gives npos, and the whole name is the key.
        keys.emplace_back().setFromUnicode(text.substr(0, text.find(beforeHeading)));
    }
    sheet.endHeadings();
    auto title = rowTitles.begin();
    // Titles go to the rows in the order of their keys, which are compared as texts: 10 comes
    // before 2. The shorter of both ends the sheet, so rows without a title are left out.
    for (auto row = rows.begin(); row != rows.end() && title != rowTitles.end(); ++row, ++title)
        sheet.addRow(*title, row->second, keys);
    sheet.writeTo(output);
}

static std::int32_t writeData(CAS::File& output, PDDoc document, const CAS::Text& name,
    const ExportRow& cells, EmptyCells emptyCells)
{
    constexpr std::int32_t indentedXML = 2;
    CAS::Path data;
    // Declared behind the path, so it runs while that still exists, on each way out.
    const AtEnd removeData{[&] { data.removeFile(); }};
    bool isExported = false;
    const std::int32_t error = StopErrors([&] {
        isExported = data.makeTempFile(false)
            && XFA.exportFormDataEx(
                data.fileSystem(), data.handle(), document, indentedXML, nullptr, nullptr);
    });
    // The call may answer false without an error of its own; errGeneral then keeps the failure
    // from passing as 0.
    if (!isExported)
        return writeFailure(output, name, error ? error : errGeneral);
    return copyXMLFile(output, data, name, cells, emptyCells);
}

std::int32_t WritePDFDataAsXMLWithComment(CAS::File& output, PDDoc document, const CAS::Text& name)
{
    if (!MayModifyDocForms(document))
        return writeFailure(output, name, errNotPermitted);
    WriteMeantValues(document);
    // Stays empty for a form that isn't XFA or that fails here, and then no cells are put into the
    // exported data.
    ExportRow patterned;
    if (XFA.isXFADocument(document))
        StopErrors([&] {
            readMergedForm(
                document, [&](XFAFormModelImpl& form) { patterned = ReadPatternedCells(form); });
        });
    return writeData(output, document, name, patterned, EmptyCells::areLeftOut);
}

std::int32_t WriteCopyAsXMLWithComment(
    CAS::File& output, PDDoc whole, const CAS::Text& name, const ExportRow& cells)
{
    return writeData(output, whole, name, cells, EmptyCells::count);
}

std::int32_t CopyXMLDataWithComment(CAS::File& output, CAS::File& input, const CAS::Text& name)
{
    std::string data;
    if (const std::int32_t error
        = StopErrors([&] { data = GetRootElementText(*LoadInputXML(input)); }))
        return writeFailure(output, name, error);
    // Nothing has been written yet when the input turns out to be unreadable, so writeFailure()
    // can put its own comments there instead.
    writeComment(output, name);
    WriteAllBytes(output, data.ends_with('\n') ? data : data + '\n');
    return 0;
}

void WriteTextAsUTF8(CAS::File& output, const CAS::Text& text)
{
    WriteAllBytes(output, text.utf8());
}
