/*
 * Writes the responses of a data set into one CSV or XML file that the person chooses.
 * ExportResponseData() asks for the target, lets a ResponseExport read the responses one after the
 * other into a draft, and puts the draft in place when the export is complete. List codes that
 * turn out to be mixed are known only after a full pass, so a second pass may write the draft
 * again. An answer that has lost its XFA part is read with the help of a whole form. Failures and
 * uncertain values are gathered on the way and told at the end.
 */
#include "forms/document/formdata/spreadsheet/export_writers.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/blank_form.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/datasets/list_codes.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/files/replacement.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/files/host_process.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/held_alerts.h"
#include "forms/util/screen/progress.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/pdf_date.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/amount_marks.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

namespace {

// Without a path there is nothing to export to, and isXML means nothing.
struct ExportTarget {
    CAS::Path path;
    bool isXML = false;
};

// No path when the person cancels.
ExportTarget askTarget(const DocFormState& dataSet)
{
    const FileType tables[] = {{.extension = "csv", .typeCode = 0x43535620}, {}}; // 'CSV '
    const FileType data[] = {{.extension = "xml", .typeCode = 0x54455854}, {}}; // 'TEXT'
    const CAS::Text tableName = MakeUIStringText(IDS_CSV_FILES);
    const CAS::Text dataName = MakeUIStringText(IDS_XML_DATA_FILES);
    const CAS::Text title = MakeUIStringText(IDS_SELECT_CSV);
    const FileFilter filters[] = {{tableName.handle(), tables, 2}, {dataName.handle(), data, 2}};
    const CAS::Path file = GetPathOfDocument(dataSet.getPDDoc());
    const CAS::Path folder = file.parent();
    std::string name = GetFileName(file).utf8();
    // Without a dot rfind gives npos, and the smaller size keeps the whole name. "set.pdf" becomes
    // "set", and "a.b.pdf" becomes "a.b".
    name.resize(std::min(name.rfind('.'), name.size()));
    CAS::Text proposal = CAS::Text::fromUTF8(name);

    // The record holds handles and pointers, not copies of its own. The texts, the folder and the
    // filters above must therefore live until the dialog returns.
    FileDialogRecord record;
    record.flags = FileDialogRecord::showFilters;
    record.title = title.handle();
    record.initialFileSystem = folder.fileSystem();
    record.initialFolder = folder.handle();
    record.initialName = proposal.handle();
    record.filters = filters;
    record.filterCount = std::size(filters);
    FileSystem fileSystem = nullptr;
    Path path = nullptr;
    std::int16_t chosen = 0;
    if (!PeluView.saveFileDialog(&record, &fileSystem, &path, &chosen))
        return {};
    // The filters count from 0, so 1 is the second one, for XML. The format follows the chosen
    // filter, not the extension of the name.
    return {CAS::Path::own(path, fileSystem), chosen == 1};
}

// The names of columns before the row of a response begins.
constexpr const char* ownColumns[] = {respondentNameColumn, receivedDateColumn, latestColumn};

// Makes one pass over the responses: call either writeXML() or writeTable() once, then take
// reports, count and codes. It keeps a reference to the list of responses, which must outlive it.
class ResponseExport {
public:
    // Mixed codes are written as texts.
    ResponseExport(DocFormState& dataSet, const std::vector<CAS::Path>& responses, ListCodes mixed)
        : dataSet_{dataSet.getPDDoc()}
        , responses_{responses}
        , mixed_{std::move(mixed)}
        , schema_{Portfolio.getCollectionSchema(PDModel.getCollection(dataSet_))}
    {
        // The codes of the data set's own form are known before the first response is read.
        codes.addReader(dataSet_);
    }

    // Writes each response as soon as it is read. A false result means that the person cancelled,
    // and the output then lacks the remaining responses.
    bool writeXML(CAS::File& output)
    {
        WriteAllBytes(output, startOfXMLExport);
        // The formats of all responses are gathered beforehand, because a copy without formats may
        // come before one that has some.
        OtherFormats formats;
        formats.addAll(responses_);
        const bool isWhole = forEachResponse(100, [&](std::size_t, PDDoc response) {
            const CAS::Text name = GetFileName(GetPathOfDocument(response));
            ExportRow cells;
            PDDoc whole = nullptr;
            // A response with XFA is written as it is. One without is read through the form it
            // belongs to, if there is one; if that gives no cells, the branch below writes the PDF
            // fields.
            if (!HasXFAForm(response) && (ownForm_ || isCopyOfOwn(response)))
                StopErrors([&] {
                    whole = ownForm_ ? ownForm_ : openOwn(response);
                    cells = readDataOfCopy(response, whole);
                });
            // A copy that has lost its formats is read by the form that has some.
            if (cells.empty() && !HasXFAForm(response)) {
                WriteMeantValues(response, ownForm_ ? ownForm_ : dataSet_);
                reports.addTotals(
                    "Uncertain", name, formats.writeInto(response, ReadFormLists(response)));
            }
            // An error concerns this response alone: it is noted under its file name, and the loop
            // goes on with the next.
            if (const std::int32_t error = cells.empty()
                    ? WritePDFDataAsXMLWithComment(output, response, name)
                    : WriteCopyAsXMLWithComment(output, whole, name, cells))
                reports.addFailure(name, error);
        });
        WriteAllBytes(output, "</Data>");
        return isWhole;
    }

    // Collects the rows completely before it writes, since the columns and the reading of numbers
    // depend on all the responses together. After a cancel nothing is written to the output.
    bool writeTable(CAS::File& output)
    {
        OrderedTextSet columns;
        ExportRowTable rows;
        OtherFormats others;
        ListsOfRows lists;
        CollectedNumbers numbers;
        ExportRow none;
        // Just the number columns of the data set are wanted here; the cells that come with them
        // go into a row that is not used.
        ReadTypedCells(dataSet_, none, numbers.columns);
        std::map<std::string, CAS::Text> titles;
        const bool isWhole = forEachResponse(70, [&](std::size_t index, PDDoc response) {
            for (const char* column : ownColumns)
                if (hasColumn(Core.atomFromString(column)))
                    columns.add(CAS::Text::fromBytes(column));
            // The same key leads to the cells, the number notes and the title of this response, so
            // they stay together through the steps after the loop.
            const std::string key = keyOfRow(index);
            CollectDocumentDataRow(response, key, columns, rows, ColumnNames::ofForm, numbers);
            if (HasXFAForm(response))
                noteButtonsAndLists(response, numbers.ofRows[key]);
            else
                readCellsOfCopy(response, rows[key], numbers.ofRows[key], numbers.columns);
            // Comes after the data of the form, so that the sender, date and mark of the data set
            // replace a field that happens to have the same name.
            addOwnCells(ResponseNameOfPath(responses_[index]), rows[key]);
            titles[key] = GetFileName(GetPathOfDocument(response));
            if (HasXFAForm(response))
                return;
            // Dates, marks and lists of plain PDF fields have to be interpreted, so they are kept
            // for others.read() below. XFA responses have left before this.
            others.addRow(key, FormNumbers{response}.dates, ReadDrawnMarks(response));
            lists.add(key, ReadFormLists(response, ReadAnsweredItems));
            StopErrors([&] { others.add(response, responses_[index]); });
        });
        // The order of these steps matters. First the formats of the other rows settle what can be
        // settled, then amounts that stay open are marked as undecided, and only then does
        // WriteNumberCells() use those notes to write the numbers.
        for (const auto& [key, uncertain] : others.read(rows, numbers, lists))
            reports.addTotals("Uncertain", titles[key], uncertain);
        for (const auto& [key, title] : titles)
            reports.addTotals(
                "Uncertain", title, keepOpenAmounts(rows[key], numbers.ofRows[key], numbers));
        WriteNumberCells(rows, numbers);
        WriteTimesAlike(rows);
        // The map is sorted by the row keys, so the titles come in the order of the rows.
        const auto names = titles | std::views::values;
        if (isWhole)
            WriteCSVWithRowTitles(
                output, {names.begin(), names.end()}, orderColumns(columns), rows);
        return isWhole;
    }

    InputReports reports;
    std::int32_t count = 0; // of those that could be read
    // Handed back after the first pass, to decide whether a second one is needed and with which
    // codes.
    ListCodes codes;

private:
    // Rows are in the order of their keys, which are texts.
    static std::string keyOfRow(std::size_t index) { return FormatString("%010zu", index); }

    // Into a field without a format, "1.250" is written for 1250 more often than for 1.25, also if
    // an XFA form has numbers with a decimal point there.
    static std::vector<XFAOwnValue> keepOpenAmounts(
        const ExportRow& row, NumberColumns& ofRow, const CollectedNumbers& numbers)
    {
        // Gathers the amounts that stay as they were typed, for the report, and marks them in
        // ofRow so that later steps know they are undecided.
        std::vector<XFAOwnValue> kept;
        for (const auto& [column, cell] : row) {
            const auto number = numbers.columns.find(column);
            // Passes over columns without numbers, calculated ones, and cells for which this row
            // already has a note of its own.
            if (number == numbers.columns.end() || number->second.isCalculated
                || ofRow.contains(column))
                continue;
            const CAS::Text text = TextOfCell(cell);
            // A cell is open when its unclear mark is the one that this column uses for decimals.
            // In a column with a decimal point, "1.250" could be 1.25 or 1250.
            if (FindAmountMarks(text.utf8()).open != (number->second.hasDecimalComma ? ',' : '.'))
                continue;
            ofRow[column].isUndecided = true;
            kept.push_back({column, text});
        }
        return kept;
    }

    bool hasColumn(Atom key) const { return IsDict(schema_) && Cos.dictHasKey(schema_, key); }

    // One that can't be opened is left out. False when the person cancels.
    template <class Work> bool forEachResponse(std::int32_t share, Work work)
    {
        // Opens the responses in turn, prepares what the work needs, and calls it with the index
        // and the document. The share is the part of the progress bar that this loop may fill.
        for (std::size_t i = 0; i < responses_.size(); ++i) {
            std::optional<FormFile> response;
            // Stands before the opening, so that alerts about a damaged file are already held when
            // it is read.
            const EngineAlertsHeld damage;
            if (const std::int32_t error = tryHost([&] { response.emplace(responses_[i]); })) {
                // The file can't be asked for its name, so the row of the data set supplies the
                // sender and the file name, as in "Ann Lee, Ann.pdf".
                const PDFileSpec row = FindResponse(dataSet_, ResponseNameOfPath(responses_[i]));
                // Several may be of people whom nobody knows.
                CAS::Text name = GetTextCell(row, respondentNameColumn);
                name.append(CAS::Text::fromBytes(", "));
                name.append(GetResponseFileName(row));
                reports.addFailure(name, error);
            } else {
                ++count;
                // Comes before the codes and the work, which are then to see the totals as well.
                LoadWithTotalsOfTable(response->get());
                codes.add(response->get());
                if (!HasXFAForm(response->get()))
                    reports.addScriptedDates(FindScriptedDates(response->get()));
                if (HasXFAForm(dataSet_) && !HasXFAForm(response->get()))
                    codes.addCopy(response->get(), dataSet_);
                // Set anew for each response, and null when no such form is found. The work reads
                // it, so it must be ready before the call.
                ownForm_ = wholeForms_.openOther(response->get(),
                    HasOtherFields(FindResponse(dataSet_, ResponseNameOfPath(responses_[i]))));
                // Has to exist while the work runs, so it is a named object and not a temporary
                // one.
                const TextsForCodes texts{response->get(), mixed_};
                work(i, response->get());
                // Comes after the work, as reading the fields may bring up further alerts about
                // damage.
                reports.addDamage(GetFileName(GetPathOfDocument(response->get())), damage);
            }
            // Multiplies before dividing, since the quotient of the counts alone would be 0 until
            // the last one. With a share of 70 and three responses this reports 23, 46 and 70.
            progress_.report(static_cast<std::int32_t>(
                (i + 1) * static_cast<std::size_t>(share) / responses_.size()));
            // Asked once a response is finished, so a cancel takes effect between two of them, and
            // also after the last.
            if (CheckUserCancel())
                return false;
        }
        return true;
    }

    // Whether it has lost the XFA part of this form. Wholly other ones may lie beside it.
    bool isCopyOfOwn(PDDoc response) const
    {
        // One data name in common with the data set is enough. The visitor returns false at the
        // first match, which ends the search.
        bool isCopy = false;
        if (HasXFAForm(dataSet_))
            VisitDocumentFields(response, [&](const FieldAdaptor& field) {
                isCopy = static_cast<bool>(FindFieldAdaptor(dataSet_, GetDataName(field)));
                return !isCopy;
            });
        return isCopy;
    }

    PDDoc openOwn(PDDoc copy)
    {
        // The form belongs to wholeForms_ and is filled with this copy, so its values should be
        // used before the next copy is opened.
        wholeForms_.getOwn().fillInAs(copy);
        return wholeForms_.getOwn().get();
    }

    ExportRow readDataOfCopy(PDDoc copy, PDDoc whole)
    {
        // The cells come from the filled whole form. For fields whose codes are mixed, the code is
        // then replaced by the text of its list item.
        ExportRow cells = ReadRowOfCopy(copy, whole, stylesheet_);
        for (const FieldAdaptor& field : CollectDataObjects(whole)) {
            const XFANode& node = field.getXFANode();
            XFANodeImpl* const data = node ? GetXFABoundData(node.get()) : nullptr;
            if (!data || !mixed_.areMixedIn(GetDataName(field)))
                continue;
            // Cells are found by the column of the bound data, while mixed codes are looked up by
            // the name of the field. A field without data or without a cell is left alone.
            const auto cell = cells.find(GetDataColumn(*data));
            const ListItems items = ReadListItems(node);
            if (cell == cells.end())
                continue;
            // The cell is quoted for CSV but the list holds plain codes, so the quotes come off
            // for the search and go on again afterwards. A code that is not in the list stays as
            // it is.
            const std::u16string code = UnquoteCell(cell->second.units());
            if (const std::u16string* const text = FindItemText(items, code))
                cell->second.setFromUnicode(QuoteCell(*text));
        }
        return cells;
    }

    // Another program may have left out the XFA part of an answer to another form.
    void readCellsOfCopy(
        PDDoc copy, ExportRow& row, NumberColumns& ofRow, NumberColumns& columns) const
    {
        // Starts with what the PDF fields of the copy say, then replaces cells by the values of
        // the XFA form where one can be consulted.
        ReadCellsOfCopy(copy, dataSet_, row, ofRow);
        // Without a whole form of its own, a box that is not ticked still says "Off", the PDF name
        // of that state. The field of the data set tells which value its XFA form has for it.
        if (!ownForm_ && HasXFAForm(dataSet_))
            for (auto& [name, cell] : row)
                if (cell.units() == QuoteCell(u"Off"))
                    if (const FieldAdaptor box = FindFieldAdaptor(dataSet_, name); box.getXFANode())
                        cell.setFromUnicode(QuoteCell(ReadOff(box).units()));
        for (const auto& [name, read] : ReadAnswer(copy, ownForm_)) {
            const FieldAdaptor& field = read.reader ? read.reader : read.field;
            const XFANode& node = field.getXFANode();
            const auto cell = row.find(name);
            // List boxes keep the cell that was read from the copy.
            if (!node || cell == row.end() || field.getKind() == FieldAdaptor::Kind::listBox)
                continue;
            XFAFieldImpl* const number
                = field.getKind() == FieldAdaptor::Kind::numeric ? AsXFAField(node) : nullptr;
            xqString stored = GetXFARawValueText(*node);
            if (read.reader) { // a total, which the copy shows
                stored = xqString{read.text.utf8()};
                // The copy shows a total in the format of its field, so the text is turned into a
                // number by that field. If this fails, the shown text is used.
                if (number)
                    stored = ReadXFATypedNumber(*number, stored).value_or(stored);
            }
            const CAS::Text text = NewASTextFromXQString(stored);
            // The list stays empty unless the codes are mixed; then no item is found and the
            // stored value itself is written.
            const ListItems items = mixed_.areMixedIn(name) ? ReadListItems(node) : ListItems{};
            const std::u16string* const item = FindItemText(items, text.units());
            cell->second.setFromUnicode(QuoteCell(item ? *item : text.units()));
            // An entry that is already there stays, because emplace does not overwrite.
            if (number) {
                ofRow.emplace(name, NumberColumn{});
                columns.emplace(name, GetNumberColumn(*number));
            }
        }
    }

    // Notes two things for later steps: the names of buttons, which orderColumns() leaves out, and
    // list boxes with several selected values, which stand on separate lines in the raw value and
    // must not be read as one number.
    void noteButtonsAndLists(PDDoc response, NumberColumns& ofRow)
    {
        VisitDocumentFields(response, [&](const FieldAdaptor& field) {
            const FieldAdaptor::Kind kind = field.getKind();
            if (kind == FieldAdaptor::Kind::pushButton)
                buttons_.insert(GetDataName(field));
            else if (kind == FieldAdaptor::Kind::listBox
                && GetXFARawValueText(*field.getXFANode()).view().find('\n') != std::string::npos)
                ofRow[GetDataName(field)].isUndecided = true; // "2,3" is no number
            return true;
        });
    }

    // Sender and mark are written even when empty. The date is written only if the row has one, in
    // the form in which the person sees dates.
    void addOwnCells(const CAS::Text& name, ExportRow& row) const
    {
        const PDFileSpec response = FindResponse(dataSet_, name);
        const auto put = [&](const char* column, const CAS::Text& text) {
            CAS::Text cell;
            cell.setFromUnicode(QuoteCell(text.units()));
            row.insert_or_assign(CAS::Text::fromBytes(column), std::move(cell));
        };
        put(respondentNameColumn, GetTextCell(response, respondentNameColumn));
        put(latestColumn, GetTextCell(response, latestColumn));
        if (HostTimeRec date; Portfolio.getCollectionItemDate(
                response, Core.atomFromString(receivedDateColumn), &date)) {
            CAS::Text text;
            FormatPDFDateToText(date, DateForm::localDisplay, text);
            put(receivedDateColumn, text);
        }
    }

    // As the data set shows them; what it doesn't show comes last.
    std::vector<CAS::Text> orderColumns(const OrderedTextSet& columns) const
    {
        // A column with its place in the data set, kept until the labels have been counted and its
        // heading can be chosen.
        struct Column {
            CAS::Text name, label;
            bool isOfForm; // of the data set, and not of a row that somebody has added
        };
        // Several columns may have the same order number; a multimap keeps them all, in the order
        // in which they were put in.
        std::multimap<std::int32_t, Column> shown;
        std::map<std::string, int> labels, ofForm; // how many columns have each
        std::vector<CAS::Text> ordered, others;
        for (const CAS::Text& name : columns.texts()) {
            if (buttons_.contains(name))
                continue;
            const std::string key = name.utf8();
            CAS::Text label;
            SchemaField field{.label = label.handle()};
            // Names that start with "@@" are keys of the data set's own columns and are used
            // directly; the key of a field is looked up by its name.
            field.key
                = key.starts_with("@@") ? Core.atomFromString(key.c_str()) : FindColumnKey(name);
            // Columns that the schema does not know keep the order in which they were found and go
            // to the end.
            if (name.isEmpty() || field.key == Atom::none || !IsDict(schema_)
                || !Portfolio.getSchemaField(schema_, &field)) {
                others.push_back(name);
                continue;
            }
            const bool isOfForm{FindFieldAdaptor(dataSet_, name)};
            // The counts must be complete before a heading is chosen, which is why the columns are
            // gone through a second time below.
            ++labels[label.utf8()];
            ofForm[label.utf8()] += isOfForm;
            shown.emplace(field.order, Column{name, label, isOfForm});
        }
        for (auto& [order, column] : shown) {
            const bool isOwn = column.name.utf8().starts_with("@@");
            // Another version may have a field whose whole name is this label.
            const bool isNameOfOther
                = column.label.compare(column.name) != 0 && columns.contains(column.label);
            // An own column whose label is also that of a form field, or the whole name of another
            // column, gets a longer label, so the two headings differ.
            if (isOwn && (isNameOfOther || ofForm[column.label.utf8()] > 0)) {
                CAS::Text label = MakeUIStringTextByKey("$$$/Dialogs/ExportData/OwnColumn");
                label.replaceCString("%1", column.label);
                column.label = std::move(label);
            }
            // A heading stays the same when others with that label come behind it.
            const int count = (column.isOfForm ? ofForm : labels)[column.label.utf8()];
            if (!column.label.isEmpty()) {
                // A label that is used once is the heading; otherwise the full name is. If
                // "a.Name" and "b.Name" of the form share the label "Name", both are headed by
                // their full names. If just the first is of the form, it keeps "Name" and the
                // added one shows "b.Name".
                const bool isLabel = isOwn || (count == 1 && !isNameOfOther);
                const CAS::Text heading = isLabel ? column.label : column.name;
                // Name and heading travel in one text with a mark between them, such as
                // "a.Name_%%_Name". A column without a label is handed on under its bare name.
                column.name.append(CAS::Text::fromBytes("_%%_"));
                column.name.append(heading);
            }
            ordered.push_back(std::move(column.name));
        }
        ordered.insert(ordered.end(), others.begin(), others.end());
        return ordered;
    }

    // Members are initialized in the order in which they are declared: schema_ and wholeForms_ are
    // made from this document, so it has to stay before them.
    const PDDoc dataSet_;
    const std::vector<CAS::Path>& responses_;
    const ListCodes mixed_;
    const CosObj schema_;
    std::set<CAS::Text, TextOrder> buttons_; // of XFA forms, which have data, too
    WholeForms wholeForms_{dataSet_};
    XFDFStylesheet stylesheet_;
    PDDoc ownForm_ = nullptr; // of an answer that has lost it
    // Runs to 100. writeXML() uses the whole of it for the loop, writeTable() 70 and leaves the
    // rest for the steps after it.
    Progress progress_{100, IDS_SHAREDWF_EXPORTING_DATASET};
};

}

// Does nothing when the person cancels the dialog or the name is refused. Otherwise it ends with
// an error alert, a notice that the export was cancelled, or the number of exported responses
// followed by the reports.
void ExportResponseData(DocFormState& dataSet, const std::vector<CAS::Path>& responses)
{
    const ExportTarget target = askTarget(dataSet);
    if (!target.path.hasPath() || RefuseWorkbookName(target.path))
        return;
    // These are declared outside the protected block because the messages after it need them.
    bool isDone = false;
    std::int32_t count = 0;
    InputReports reports;
    const std::int32_t error = tryHost([&] {
        // A file that is open in a view can't be replaced, and the data set must not be
        // overwritten by its own export.
        ViewOfDocFile shown{.path = target.path};
        FindViewForDocFile(shown);
        if (shown.view || target.path.isSame(GetPathOfDocument(dataSet.getPDDoc())))
            raiseHostError(errFileInUse);
        // Writing goes to a draft, and the target gets the result through commit(). An error or a
        // cancel ends before that call.
        ExportFile file{target.path};
        // Each call makes a new ResponseExport and replaces isDone, count and reports, so a second
        // pass neither doubles the counts nor repeats the messages of the first.
        const auto write = [&](const ListCodes& mixed) {
            CAS::File output;
            output.open(file.draft(), fileOpenWrite | fileOpenCreate);
            ResponseExport data{dataSet, responses, mixed};
            isDone = target.isXML ? data.writeXML(output) : data.writeTable(output);
            count = data.count;
            reports = std::move(data.reports);
            return data.codes;
        };
        // That they are is only known when all have been read.
        const ListCodes codes = write({});
        // The second pass gets the codes of the first and writes the mixed ones as texts. If it is
        // cancelled, isDone is false again and the draft is not used.
        if (isDone && codes.areMixed())
            write(codes);
        // Up to two notes name the lists whose codes are mixed or whose items are worded
        // differently. They are added after the last pass, which would otherwise replace them
        // along with the reports.
        for (const auto& [message, lists] : {std::pair{"MixedCodes", codes.listMixed()},
                 {"OtherWords", codes.listInOtherWords()}}) {
            if (!isDone || lists.empty())
                continue;
            CAS::Text note
                = MakeUIStringTextByKey(std::string{"$$$/Dialogs/ExportData/"} + message);
            note.replaceCString("%1", CAS::Text::fromUTF8(lists));
            reports.addNote(note);
        }
        if (isDone)
            reports.addOtherNumbers(codes.findOtherNumbers());
        // If no response could be read, nothing is put in place; the notice below then gives 0,
        // and the reports name the failures.
        if (isDone && count > 0)
            file.commit();
    });
    if (error) {
        CAS::Text message = MakeUIStringText(IDS_ERROR_SUBMIT_FAIL_SAVE_FILE);
        message.replaceCString("%1", GetFileName(target.path));
        return ShowErrorAlert(dataSet.getViewDoc(), message, error);
    }
    // After a cancel the reports are not shown, as they cover just a part of the responses.
    if (!isDone)
        return dataSet.messageBar.showNotice(MakeUIStringText(IDS_SHAREDWF_EXPORT_DATA_CANCELLED));
    CAS::Text message = MakeUIStringText(IDS_SHAREDWF_EXPORT_DATA_DONE);
    message.replaceCString("%1", CAS::Text::fromInt(count));
    dataSet.messageBar.showNotice(message);
    reports.tell(dataSet.getViewDoc());
}
