/*
 * Reads PDF, FDF, XFDF, XML, XDP and text files into one table of rows, with quoted cells by
 * column. CollectFileDataRow makes a row and guards against errors, readFileRow picks the reader
 * by the file's kind, and a file with several answers gives up its row for one per answer. Data
 * that name fields pass through a stylesheet, so that they can be collected like other XML. The
 * readers share a CollectedFiles, where columns, lists, number formats and reports gather.
 * ReadDataByOtherForms completes the rows that came without a form, and so has to follow the last
 * file.
 */
#include "forms/document/formdata/spreadsheet/input_files.h"

#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/formdata/data_encoding.h"
#include "forms/document/formdata/export/content_types.h"
#include "forms/document/formdata/import/xml_records.h"
#include "forms/document/formdata/old_totals.h"
#include "forms/document/formdata/open/named_forms.h"
#include "forms/document/formdata/spreadsheet/data_forms.h"
#include "forms/document/formdata/spreadsheet/data_totals.h"
#include "forms/document/formdata/spreadsheet/form_of_copy.h"
#include "forms/document/formdata/spreadsheet/missing_versions.h"
#include "forms/document/formdata/spreadsheet/text_answers.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/formdata/spreadsheet/unsaved_inputs.h"
#include "forms/document/formdata/spreadsheet/xfa_data_totals.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/pageview/documents/named_copies.h"
#include "forms/document/pageview/documents/readable_fields.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/fdf/field_data.h"
#include "forms/document/xfa_form/fdf/xdp_data.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/loading/entry_scripts.h"
#include "forms/document/xfa_form/loading/form_analysis.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/shown_values.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/typed_elsewhere.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/held_alerts.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/queues.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/xfa.h"

#include <strings.h>

#include <algorithm>
#include <charconv>
#include <functional>

namespace {

constexpr char xfdfType[] = "application/vnd.zorvik.xfdf";
constexpr char xdpType[] = "application/vnd.zorvik.xdp+xml";

bool isSameWord(const std::string& first, const char* second)
{
    return strcasecmp(first.c_str(), second) == 0;
}

// The system's list has other names for these two types, if any.
std::string MapFileNameToMimeType(std::string_view name)
{
    // Without a dot, rfind gives npos, and npos + 1 is 0: the whole name is then taken for the
    // extension, so that a file called just "xdp" counts as one.
    const std::string extension{name.substr(name.rfind('.') + 1)};
    return isSameWord(extension, "xfdf") ? xfdfType
        : isSameWord(extension, "xdp")   ? xdpType
                                         : LookUpMIMETypeForFileName(name);
}

std::string lettersOf(std::uint32_t code)
{
    // The highest byte is the first letter: 0x50444620 becomes "PDF " with its blank. A code of 0
    // gives four zero characters, not an empty string.
    return {static_cast<char>(code >> 24), static_cast<char>(code >> 16),
        static_cast<char>(code >> 8), static_cast<char>(code)};
}

xqDocument parse(std::string_view bytes)
{
    xqFixedMemoryStreamFile stream{bytes};
    return LoadXML(stream, {.refusesReferences = true});
}

xqDocument loadFile(const CAS::Path& path)
{
    CAS::File file;
    file.open(path, fileOpenRead);
    return LoadInputXML(file);
}

// Such data have a root of this name, and elsewhere the names of fields as they are in the form.
bool isOfPlainForm(const xqDocumentImpl& data)
{
    // A root of this name in a namespace doesn't count, nor does a document without a root.
    const xqElementImpl* root = data.getDocumentElement();
    return root && root->getLocalName() == "fields"_xa && root->getNamespaceURI().isEmpty();
}

// The columns "NAME.value" whose group holds nothing else.
void noteLoneValues(const ExportRow& row, OrderedTextSet& loneValues)
{
    // Each column counts once for every part of it that ends before a dot, "a.b.value" for "a" and
    // for "a.b". With "a.value", "b.value" and "b.x", the sizes are 1 for a and 2 for b, so only
    // "a.value" is noted.
    std::map<std::u16string, int> sizes; // of the groups, with all below them
    for (const auto& [column, value] : row)
        for (std::size_t dot = 0; (dot = column.units().find(u'.', dot)) != std::u16string::npos;)
            ++sizes[std::u16string{column.units().substr(0, dot++)}];
    for (const auto& [column, value] : row)
        if (const auto list = WithoutValue(column.units()); list && sizes[*list] == 1)
            loneValues.add(column);
}

void collectXMLRow(const xqDocument& data, const std::string& rowKey, OrderedTextSet& columns,
    ExportRowTable& rows, ColumnNames names, OrderedTextSet* attributes = nullptr)
{
    if (const XFAAppModel appModel = LoadForeignData(*data))
        CollectDataModelRow(GetXFADataModel(*appModel), rowKey, columns, rows, names, attributes);
}

// Cells stand quoted in the rows. Whoever compares or parses their text has to take the quotes off
// first, as ReadXFAAnswers does before it looks for "Off".
CAS::Text quoted(const CAS::Text& text)
{
    CAS::Text cell;
    cell.setFromUnicode(QuoteCell(text.units()));
    return cell;
}

CAS::Text cellOf(XFANodeImpl& field)
{
    XFANodeImpl* const data = GetXFABoundData(&field);
    // Asked first, so that the content of a picture doesn't end up as text in the table; its cell
    // is there, but empty. Rich text is reduced to its plain text below, without the markup.
    if (IsPicture(data))
        return quoted({});
    auto* const value = castObject<XFADataValueImpl>(data);
    return quoted(NewASTextFromXQString(
        value && value->isRichText() ? GetPlainText(*value) : GetXFARawValueText(field)));
}

// Null for one that has not come to life.
XFAFormModelImpl* getLiveForm(PDDoc document)
{
    const piDocumentContext* const live = FindDocumentContext(document, true);
    return live ? GetXFAFormModel(live->getAppModel()) : nullptr;
}

// Calls read with each bound field and the column of its data, and does nothing if the form isn't
// live. Fields that share their data come with the same column, so callbacks have to bear repeats:
// insert_or_assign keeps the last one, emplace the first.
template <class Read> void forEachBoundField(PDDoc document, const Read& read)
{
    XFAFormModelImpl* const form = getLiveForm(document);
    if (!form)
        return;
    const XFAFormNodes nodes{*form};
    for (const XFANode& field : nodes.getFields())
        if (XFANodeImpl* const data = GetXFABoundData(field.get()))
            read(field, GetDataColumn(*data));
}

// Other programs write amounts and dates into the data as people have typed them.
std::vector<XFAOwnValue> readShownCells(PDDoc document, XFAFormModelImpl& form, ExportRow& row)
{
    // Has to outlive the call below, since the bound function holds only its address.
    const XFATypedElsewhere typed(document, form);
    const XFAShownValues values
        = ReadXFAShownValues(form, std::bind_front(&XFATypedElsewhere::notationOf, &typed));
    // Only cells that the row already has are replaced: this step changes their notation and adds
    // no columns.
    for (const XFANode& field : values.read)
        if (XFANodeImpl* const data = GetXFABoundData(field.get()))
            if (const auto cell = row.find(GetDataColumn(*data)); cell != row.end())
                cell->second = cellOf(*field);
    return values.listUncertain();
}

// That of a field, or of each item that is chosen in a list which takes several.
template <class Put> void forEachCell(XFANodeImpl& field, const Put& put)
{
    // The field has to be bound, which both callers make sure of. A list that takes several
    // choices is bound to a group with one value per chosen item: two choices give two calls, each
    // with a column of its own, and no choice gives none.
    XFANodeImpl* const data = GetXFABoundData(&field);
    if (data->getTag() != XFATag::dataGroup)
        return put(GetDataColumn(*data), cellOf(field));
    for (XFANodeImpl* const item : data->children())
        if (auto* const value = castObject<XFADataValueImpl>(item))
            put(GetDataColumn(*item), quoted(NewASTextFromXQString(value->getValue())));
}

// What another program has filled in without the data counts where these say nothing, as when the
// form is opened. The others are left.
void fillGaps(XFAFormModelImpl& form, std::vector<XFAOwnValue>& values, const std::string& rowKey,
    CollectedFiles& collected)
{
    collected.reports.addValues(
        "ImportData/ReadTwoWays", GetRowName(rowKey), ClearUpXFATypedAmounts(form, values));
    const XFAFormNodes nodes{form};
    // The template begins with the tick, and no data say that it is still there.
    const auto isUnticked = [&](const XFAOwnValue& own, XFANodeImpl& box, const XFANodeImpl& data) {
        return own.value.utf8() == "Off" && form.merge().hasFilled(data)
            && GetXFAEffectiveAccess(box) == XFAAccess::open;
    };
    // Values that the form takes leave the list, and what remains in it is reported by the caller
    // as the document's own. The cells are read back from the field after it has been set, so they
    // show the form's version of the answer and not the text passed in. A value whose field isn't
    // bound or refuses it stays in the list.
    std::erase_if(values, [&](const XFAOwnValue& own) {
        const XFANode node = nodes.find(own.field.utf8());
        const XFANodeImpl* const data = GetXFABoundData(node.get());
        if (!data || !(own.fillsGap || isUnticked(own, *node, *data)))
            return false;
        if (!SetXFAAnswer(*node, xqString{own.value.utf8()}))
            return false;
        forEachCell(*node, [&](const CAS::Text& column, CAS::Text cell) {
            collected.columns.add(column);
            collected.rows[rowKey][column] = std::move(cell);
        });
        return true;
    });
}

// No data have all fields, and what the template begins with, until the form is saved.
void addDefaults(XFAStoredValues& values, const std::string& rowKey, CollectedFiles& collected)
{
    OrderedTextSet columns, attributes;
    // The merged data go to a table of their own first. From there emplace adds just the cells
    // that the row lacks, so an answer isn't replaced by what the template begins with.
    ExportRowTable merged;
    CollectDataModelRow(
        values.getData(), rowKey, columns, merged, ColumnNames::ofData, &attributes);
    for (const auto& [column, cell] : merged[rowKey])
        if (collected.rows[rowKey].emplace(column, cell).second)
            (columns.contains(column) ? collected.columns : collected.attributes).add(column);
}

void addRowOfData(const std::string& rowKey, CollectedFiles& collected,
    const std::optional<FormIdentity>& form = {})
{
    // The cells have to be in the row by now, since asWritten is a copy that later changes to the
    // row don't reach. A caller that passes a form, even an empty identity as for an FDF that
    // names none, says with it that the data may leave out fields.
    collected.numbers.addRow(rowKey, {});
    collected.dataRows.push_back({.key = rowKey,
        .form = form.value_or(FormIdentity{}),
        .asWritten = collected.rows[rowKey],
        .hasAllFields = !form});
    if (form)
        collected.idsOfForms[rowKey] = form->id;
}

void readXMLRow(const xqDocument& data, const std::string& rowKey, CollectedFiles& collected,
    const FormIdentity& form = {})
{
    // XFA data keep their XML as text besides the row, so that a form can be merged with them
    // later. Those of a plain form become XFDF and then fields, and wait as a data row.
    if (!isOfPlainForm(*data)) {
        collectXMLRow(data, rowKey, collected.columns, collected.rows, ColumnNames::ofData,
            &collected.attributes);
        collected.xfaData.push_back({rowKey, GetRootElementText(*data), form});
        return;
    }
    collectXMLRow(collected.stylesheet.apply(ConvertXDPToXFDF(*data, false)), rowKey,
        collected.columns, collected.rows, ColumnNames::ofData);
    addRowOfData(rowKey, collected);
    noteLoneValues(collected.rows[rowKey], collected.loneValues);
}

// The form shows the first record. The others may be those of other people, and have rows as if
// they had come by themselves.
void collectOtherRecords(
    PDDoc form, XFADataModelImpl& data, const std::string& fileKey, CollectedFiles& collected)
{
    const auto* const root = static_cast<const xqElementImpl*>(data.getXMLNode());
    const std::vector<XMLRecord> records = ListXMLAnswers(root);
    // Starts at 1, because the first record is read with the form itself by collectPacketsRow;
    // with one record or none there is nothing to do. Each record is written out and parsed again
    // to become a document with a root of its own, which readXMLRow needs.
    for (std::size_t i = 1; i < records.size(); ++i)
        readXMLRow(parse(GetElementText(*root->getOwnerDocument(), *records[i].data)),
            AddRowOfPart(fileKey, std::string{records[i].name.view()}, collected.rows), collected,
            GetFormIdentity(form));
}

void collectPacketsRow(PDDoc document, const std::string& rowKey, CollectedFiles& collected)
{
    // The order of the steps counts. The stored data give the row, the merged form corrects the
    // notation of these cells, then come gaps and defaults, which look at what the row already
    // has, and last the values that the completed document calculates or sets.
    XFAStoredValues values{document};
    if (XFADataModelImpl* const data = values.getData())
        collectOtherRecords(document, *data, rowKey, collected);
    // Has to precede merge, after which the data also hold what the template begins with.
    // addDefaults brings that in later, and only where the row has no cell.
    CollectDataModelRow(values.getData(), rowKey, collected.columns, collected.rows,
        ColumnNames::ofData, &collected.attributes);
    FormLists lists;
    if (XFAFormModelImpl* form = values.merge()) {
        CollectXFAFieldOrder(*form, collected.fieldOrder);
        collected.fieldColumns.learn(*form);
        lists = ReadFormLists(*form);
        const XFAFormNodes nodes{*form};
        for (const XFANode& field : nodes.getFields()) {
            XFANodeImpl* const data = GetXFABoundData(field.get());
            // The widget decides, not the data: the column of a button is noted as such, and that
            // of an image field gets an empty cell even if its data look like ordinary text.
            const XFATag widget = GetXFATag(PeekXFAWidget(*field));
            if (data && widget == XFATag::button)
                collected.buttons.add(GetDataColumn(*data));
            else if (data && widget == XFATag::imageEdit) // some data don't say that it is one
                collected.rows[rowKey][GetDataColumn(*data)] = quoted({});
        }
        NumberColumns numbers;
        CollectXFANumberColumns(*form, ColumnNames::ofData, numbers);
        collected.numbers.addRow(rowKey, numbers);
    }
    std::vector<XFAOwnValue> ownValues = values.findOwnValues();
    if (XFAFormModelImpl* form = values.merge()) {
        collected.reports.addValues("ImportData/ReadTwoWays", GetRowName(rowKey),
            readShownCells(document, *form, collected.rows[rowKey]));
        // Follows readShownCells, so that it has the last word on fields with a picture in their
        // bind. Their data are in the notation of that picture, while the form holds the plain
        // value.
        for (const auto& [column, cell] : ReadPatternedCells(*form))
            if (const auto own = collected.rows[rowKey].find(column);
                own != collected.rows[rowKey].end())
                own->second = cell;
        fillGaps(*form, ownValues, rowKey, collected);
        addDefaults(values, rowKey, collected);
    }
    // After this, its fields show what the form's data say.
    collected.totals.complete(document, collected.reports);
    // The lists of the merged template count only if no script changes them; otherwise those of
    // the live answer take their place.
    collected.items.add(rowKey, ReadScriptedLists(document).value_or(std::move(lists)));
    ReadXFATotals(document, collected.rows[rowKey], collected.columns);
    forEachBoundField(document, [&](const XFANode& field, const CAS::Text& column) {
        // The context needs no check here, since forEachBoundField calls back only after it has
        // found one. These fields get their values from scripts that react to entries, so the live
        // document is asked and the row's cell replaced.
        if (!FindDocumentContext(document, true)->loading().isSetByEntries(*field))
            return;
        collected.columns.add(column);
        collected.rows[rowKey].insert_or_assign(column, cellOf(*field));
    });
    collected.reports.addOwnValues(CAS::Text::fromUTF8(rowKey), ownValues);
}

void noteChoices(PDDoc form, CollectedFiles& collected)
{
    CPDFieldTree* fields = GetAllFields(form, true);
    if (!fields)
        return;
    fields->forEachField(true, [&](CPDField* field) {
        const Atom type = field->getType();
        if (type == "ListBox"_atom)
            collected.lists.add(field->getFullName().toText());
        if (type != "CheckBox"_atom && type != "RadioButton"_atom)
            return true;
        auto& button = static_cast<CChkBxBasedField&>(*field);
        // A widget with an Opt text is saved under the name of its state and means that text. With
        // states "0" and "1" and texts "Yes" and "No", the cell "0" stands for "Yes". Widgets
        // without such a text are left out, and where two share a state, the first text stays.
        for (std::uint32_t i = 0; i < button.getWidgetCount(); ++i)
            if (const CosObj text = button.getOptString(i); !IsNull(text))
                collected.exportValues[field->getFullName().toText()].emplace(
                    quoted(StateText(button.getButton(i)->getOnState()).toText()),
                    quoted(CAS::Text::fromCosObject(text)));
        return true;
    });
}

void learnPlainForm(PDDoc form, CollectedFiles& collected)
{
    CollectZazoFormFieldOrder(form, collected.fieldOrder, collected.leftOut);
    // Guarded on its own, so that damage to a button or list doesn't cost the field order
    // collected above.
    tryHost([&] { noteChoices(form, collected); });
}

// One that has lost its XFA part, by the whole form, which has taken its answers.
void readCopy(PDDoc copy, PDDoc whole, XFAFormModelImpl& reader, const std::string& rowKey,
    CollectedFiles& collected)
{
    collected.fieldColumns.learn(reader);
    const bool hasOwnLists = HasListsOfOtherForm(copy, whole);
    if (hasOwnLists)
        collected.items.add(rowKey, ReadFormLists(copy, ReadAnsweredItems));
    // Turns the row from fields to data and has to stay between the two reads of lists: those of
    // the copy are added while the row still goes by its fields, those of the whole form once it
    // goes by data.
    NameAfterData(rowKey, collected);
    if (!hasOwnLists)
        collected.items.add(rowKey, ReadFormLists(whole));
    ReadXFAAnswers(whole, rowKey, collected, hasOwnLists);
    // Comes after ReadXFAAnswers, which would otherwise replace these cells by the whole form's
    // reading. They keep the copy's own text and are marked as undecided.
    for (const XFAOwnValue& value : FindUncertainValues(copy, whole)) {
        const CAS::Text column
            = CAS::Text::fromUTF8(collected.fieldColumns.find(value.field.utf8()));
        collected.rows[rowKey][column] = quoted(value.value);
        collected.numbers.ofRows[rowKey][column].isUndecided = true;
    }
}

void readFormRow(PDDoc form, const std::string& rowKey, CollectedFiles& collected)
{
    // Comes first, so that nothing of such a form gets into the collection. The error is caught
    // further up and reported for this row.
    if (!MayModifyDocForms(form))
        raiseHostError(errNotPermitted);
    collected.reports.addFormDoubts(GetRowName(rowKey), form);
    collected.drawnTexts.add(GetRowName(rowKey), form);
    if (XFA.isXFADocument(form))
        return collectPacketsRow(form, rowKey, collected);
    collected.reports.addValues(
        "ImportData/ReadTwoWays", GetRowName(rowKey), FindUncertainAmounts(form));
    const PDDoc whole = collected.totals.complete(form, collected.reports);
    if (whole) {
        // Only the number formats of the whole form are wanted here, for the columns in general.
        // Its cells go to a row that is thrown away; those of the copy follow below with formats
        // for their own row.
        ExportRow none;
        ReadTypedCells(whole, none, collected.numbers.columns);
    }
    // Damaged fields are told of once, by an error. The others can be had after it.
    CPDFieldTree* const fields = GetAllFields(form, true);
    tryHost([&] {
        if (fields)
            fields->load();
    });
    // The form's dictionary lists fields, but the tree has none that can be used: an error tells
    // more here than an empty row would. A form whose list of fields is itself empty passes.
    if (fields && !fields->hasTerminalFields()
        && !GetArrayItems(Cos.getDictEntry(fields->getFormDict(), "Fields"_atom)).empty())
        raiseHostError(errBadForm);
    learnPlainForm(form, collected);
    collected.idsOfForms[rowKey] = GetDocIdBytes(form, DocIdPart::permanent);
    collectXMLRow(collected.stylesheet.apply(MakeXFDFOfFields(form, RichTextInXFDF::never)), rowKey,
        collected.columns, collected.rows, ColumnNames::ofData);
    NumberColumns numbers;
    // Works on the cells that collectXMLRow has just put into the row, so it can't come earlier.
    ReadTypedCells(form, collected.rows[rowKey], numbers);
    collected.numbers.addRow(rowKey, numbers);
    collected.reports.addScriptedDates(FindScriptedDates(form));
    XFAFormModelImpl* const reader = whole ? getLiveForm(whole) : nullptr;
    // Without a live XFA form behind it, the document is read by its own lists and formats, and
    // the row is listed as one of a plain form. It is reported as lost only if no whole form was
    // found at all.
    if (!reader) {
        collected.items.add(rowKey, ReadFormLists(form, ReadAnsweredItems));
        KeepAsWritten(rowKey, ListUndecided(form), collected);
        collected.otherFormats.addRow(rowKey, FormNumbers{form}.dates, ReadDrawnMarks(form));
        if (!whole)
            collected.reports.addLostForm(GetRowName(rowKey), form);
        return collected.plainForms.push_back(rowKey);
    }
    readCopy(form, whole, *reader, rowKey, collected);
}

void readResponseRows(
    const std::vector<CAS::Path>& responses, const std::string& fileKey, CollectedFiles& collected)
{
    // A response file has no answers of its own, so its row goes, and each response gets one below
    // the same key.
    collected.rows.erase(fileKey);
    for (const CAS::Path& path : responses) {
        // Until the response is open and its name known, the key is that of the response file, so
        // an error on opening is reported there. Each pass has its own guard: one damaged response
        // doesn't keep the next from being read.
        std::string key = fileKey;
        const EngineAlertsHeld damage;
        const std::int32_t error = StopErrors([&] {
            InputDocument response{path};
            const CAS::Path file = GetPathOfDocument(response.form());
            key = AddRowOfPart(fileKey, GetFileName(file).utf8(), collected.rows);
            readFormRow(response.form(), key, collected);
            if (IsOutdatedResponse(response.form()))
                collected.reports.addMissingForm("Outdated", GetRowName(key));
            // Last in the block, because it gives the document away. After an error above, the
            // document is still owned here and gets closed.
            collected.otherFormats.add(std::move(response));
        });
        collected.reports.addDamage(CAS::Text::fromUTF8(key), damage);
        if (error)
            collected.reports.addFailure(CAS::Text::fromUTF8(key), error);
    }
}

// False for the data of one person.
bool readXMLAnswers(xqDocumentImpl& data, const std::string& fileKey, CollectedFiles& collected,
    const FormIdentity& form = {})
{
    const std::vector<XMLRecord> answers = ListXMLAnswers(data.getDocumentElement());
    // The file's row makes way for those of its answers. Without answers in it, the row stays and
    // the caller fills it.
    if (!answers.empty())
        collected.rows.erase(fileKey);
    for (const XMLRecord& answer : answers)
        readXMLRow(parse(GetElementText(data, *answer.data)),
            AddRowOfPart(fileKey, std::string{answer.name.view()}, collected.rows), collected,
            form);
    return !answers.empty();
}

void readTextRows(const CAS::Path& path, const std::string& fileKey, CollectedFiles& collected)
{
    std::vector<ExportRow> answers
        = ReadTextAnswers(path, collected.columns, collected.rows.size());
    // One answer keeps the row of the file. Several get rows such as "list.txt/#1" and
    // "list.txt/#2", which GetRowPlace takes apart again. Without answers the empty row stays.
    if (answers.size() > 1)
        collected.rows.erase(fileKey);
    for (std::size_t i = 0; i < answers.size(); ++i) {
        const std::string key = answers.size() == 1
            ? fileKey
            : AddRowOfPart(fileKey, "#" + std::to_string(i + 1), collected.rows);
        collected.rows[key] = std::move(answers[i]);
        addRowOfData(key, collected);
        collected.rowsOfFields.insert(key);
    }
}

// The data of somebody who has entered nothing.
bool isEmptyElement(const xqDocumentImpl& data)
{
    // A root that holds nothing but white space counts as empty; a document without a root
    // doesn't.
    const xqElementImpl* const root = data.getDocumentElement();
    const xqNodeImpl* const text = root ? root->getFirstChild() : nullptr;
    return root && !FirstChildElementNamed(root, {})
        && (!text || text->getNodeValue().view().find_first_not_of(" \t\r\n") == std::string::npos);
}

void readFileRow(const CAS::Path& path, const std::string& rowKey, CollectedFiles& collected)
{
    const auto collect = [&](const xqDocument& data, OrderedTextSet* attributes = nullptr) {
        collectXMLRow(
            data, rowKey, collected.columns, collected.rows, ColumnNames::ofData, attributes);
    };
    // Searches from the place of the data file. A form that is found gives its path to the
    // identity and is listed once, however many files name it; otherwise the identity comes back
    // as it was read.
    const auto findForm = [&](FormIdentity named) {
        if (const CAS::Path file = FindNamedForm(named.address, path); file.hasPath()) {
            named.path = file.toPathString();
            if (std::ranges::none_of(collected.namedForms,
                    [&](const CAS::Path& known) { return known.isSame(file); }))
                collected.namedForms.push_back(file);
        }
        return named;
    };
    // The reader runs as an argument and so before addRowOfData copies the row. It therefore has
    // to fill in the cells before it returns the form's identity.
    const auto collectFields = [&](const std::function<FormIdentity()>& read) {
        addRowOfData(rowKey, collected, findForm(read()));
        collected.rowsOfFields.insert(rowKey);
    };
    switch (GetInputKind(path)) {
    case InputKind::pdf: {
        InputDocument input{path};
        // The list of responses is read before the document is given away. An ordinary form is
        // given away last, since its row and its doubts are read from the open document.
        if (const auto responses = ListResponseFiles(input.form())) {
            collected.otherFormats.addResponseFile(std::move(input));
            return readResponseRows(*responses, rowKey, collected);
        }
        readFormRow(input.form(), rowKey, collected);
        collected.reports.addFileDoubts(GetRowName(rowKey), input.form());
        return collected.otherFormats.add(std::move(input));
    }
    case InputKind::fdf:
        return collectFields([&] {
            const OwnedFDF data = OpenFDFFile(path);
            FormIdentity named = GetIdentityOfNamedForm(RequireFDFDict(data.get()));
            // Changes the texts in place, so it has to come before the fields are written as XFDF.
            DecodeFields(data.get());
            collect(
                collected.stylesheet.apply(MakeXFDFOfFields(data.get(), RichTextInXFDF::never)));
            return named;
        });
    case InputKind::xfdf:
        return collectFields([&] {
            const xqDocument data = loadFile(path);
            const xqElementImpl* const root = data->getDocumentElement();
            if (!root || root->getLocalName() != "xfdf"_xa) // files of unknown kinds come here, too
                raiseHostError(errGeneral);
            collect(collected.stylesheet.apply(data));
            return GetIdentityOfNamedForm(*data);
        });
    case InputKind::xml: {
        const xqDocument data = loadFile(path);
        if (readXMLAnswers(*data, rowKey, collected))
            return;
        readXMLRow(data, rowKey, collected);
        // Nothing could be read although the root holds something, so this XML is no form data. A
        // root that is empty itself passes and leaves an empty row.
        if (collected.rows[rowKey].empty() && !isEmptyElement(*data)) // a web page, say
            raiseHostError(errGeneral);
        return;
    }
    case InputKind::xdp: {
        const xqDocument data = loadFile(path);
        // Looked for once per file; where the file holds several answers, each of them gets the
        // same form.
        const FormIdentity form = findForm(GetIdentityOfFormInXDP(path));
        if (readXMLAnswers(*data, rowKey, collected, form))
            return;
        collect(data, &collected.attributes);
        collected.xfaData.push_back({rowKey, GetRootElementText(*data), form});
        return;
    }
    case InputKind::text:
        return readTextRows(path, rowKey, collected);
    case InputKind::other:
        raiseHostError(errGeneral);
    }
}

}

// Goes by the picture in a field's bind and not by its type. The cells hold the field's value, so
// they can differ from the text in the data. Needs only the form model, which may be a merged one
// that was never shown.
ExportRow ReadPatternedCells(XFAFormModelImpl& form)
{
    ExportRow cells;
    const XFAFormNodes nodes{form};
    for (const XFANode& field : nodes.getFields())
        if (!PeekXFAText(field, {XFATag::bind, XFATag::picture}).isEmpty())
            if (XFANodeImpl* const data = GetXFABoundData(field.get()))
                cells.insert_or_assign(GetDataColumn(*data), cellOf(*field));
    return cells;
}

// Replaces what the row has in the columns of calculated fields and adds those that it lacks, as
// data often leave out totals. The document has to be live and its results up to date, as after
// the completion in collectPacketsRow; without a live form nothing changes.
void ReadXFATotals(PDDoc document, ExportRow& row, OrderedTextSet& columns)
{
    forEachBoundField(document, [&](const XFANode& field, const CAS::Text& column) {
        if (!IsXFACalculated(*field))
            return;
        columns.add(column);
        row.insert_or_assign(column, cellOf(*field));
    });
}

bool MayHaveOtherXFAItems(PDDoc form, const ExportRow& otherTotals)
{
    // Two passes are needed, because a list may stand in the form before the total that reads it:
    // the first gathers the fields whose totals differ, the second looks for lists that one of
    // them reads. A read-only total among them is enough by itself. With no other totals the
    // answer is false.
    std::set<const XFANodeImpl*> calculated;
    bool mayHaveOthers = false;
    forEachBoundField(form, [&](const XFANode& field, const CAS::Text& column) {
        if (!otherTotals.contains(column))
            return;
        calculated.insert(field.get());
        mayHaveOthers = mayHaveOthers || FieldAdaptor{field}.isReadOnly();
    });
    forEachBoundField(form, [&](const XFANode& field, const CAS::Text&) {
        mayHaveOthers = mayHaveOthers
            || (!ReadListItems(field).empty()
                && std::ranges::any_of(
                    XFAFormModelImpl::require(*field).queues().getReaders(*field),
                    [&](const XFANodeImpl* reader) { return calculated.contains(reader); }));
    });
    return mayHaveOthers;
}

ExportRow ReadXFAConstants(PDDoc document)
{
    ExportRow constants;
    XFAFormModelImpl* const form = getLiveForm(document);
    // Such as the price of the item that somebody has chosen.
    const auto ofEntries = form ? ListXFAFieldsForEntries(*form) : std::set<const XFANodeImpl*>{};
    forEachBoundField(document, [&](const XFANode& field, const CAS::Text& column) {
        const FieldAdaptor own{field};
        // Filled in by the form after somebody's entry, so the value belongs to that answer and is
        // no constant of the form.
        if (own.isFilled() && ofEntries.contains(field.get()))
            return;
        // A constant isn't calculated, has a value, and can't be typed over, being either
        // read-only or out of sight: a hidden price of 12.50, say. An empty field of this kind
        // says nothing about the form.
        if (!own.isCalculated() && (own.isReadOnly() || !own.isVisible(document))
            && !GetXFARawValueText(*field).isEmpty())
            constants.emplace(column, cellOf(*field));
    });
    return constants;
}

Misfits FindXFAMisfits(PDDoc document, const ExportRow& row, const ExportRow& constants)
{
    // The formats are added up through a dereference below, so they have to hold a number from the
    // start, even if no field is ever counted.
    Misfits misfits{.formats = 0};
    forEachBoundField(document, [&](const XFANode& node, const CAS::Text& column) {
        const auto cell = row.find(column);
        // Columns that the row lacks, empty cells and calculated fields can't speak against the
        // form, so none of them is counted.
        if (cell == row.end() || cell->second.units() == QuoteCell(u"") || IsXFACalculated(*node))
            return;
        const xqString value = GetXFARawValueText(*node);
        const auto number = readNumericText(value.view());
        if (const auto constant = constants.find(column); constant != constants.end()) {
            // A constant differs if both its text and its number do: "5" against "5.00" is no
            // misfit, "5" against "6" is one. Without the test for a missing number, two texts
            // that aren't numbers would count as equal, since both give an empty result.
            misfits.values += constant->second.compare(cellOf(*node)) != 0
                && (!number || number != readNumericText(TextOfCell(constant->second).utf8()));
            return;
        }
        auto* const field = dynamic_cast<XFAFieldImpl*>(node.get());
        if (!field)
            return;
        // Number and date fields count among the formats if their value isn't one, and a list with
        // a single choice among the values if no item has that value. Lists without items, or
        // bound to a group of choices, are passed over.
        const bool isNumber = IsXFANumeric(PeekXFAValueContent(*field));
        if (isNumber || HoldsXFADateOrTime(*field))
            *misfits.formats += isNumber ? !number.has_value() : !IsISODate(value.view());
        else if (GetXFATag(PeekXFAWidget(*field)) == XFATag::choiceList
            && GetXFABoundData(field)->getTag() != XFATag::dataGroup && field->getItemCount() > 0)
            misfits.values += field->lookupDisplayText(value).isEmpty();
    });
    return misfits;
}

void ReadXFAAnswers(
    PDDoc document, const std::string& rowKey, CollectedFiles& collected, bool isOtherVersion)
{
    // Puts what the form has made of the answers in place of their written text. Calculated fields
    // are left as they are in the row, and for another version also those that scripts set from
    // entries, because this form would bring in its own values there.
    ExportRow& row = collected.rows[rowKey];
    forEachBoundField(document, [&](const XFANode& field, const CAS::Text& column) {
        if (IsXFACalculated(*field)
            || (isOtherVersion
                && FindDocumentContext(document, true)->loading().isSetByEntries(*field)))
            return;
        auto cell = row.find(column);
        // The single cell of a list with several choices is replaced by one per chosen item. The
        // iterator is no longer valid after the erase, so this branch has to return.
        if (GetXFABoundData(field.get())->getTag() == XFATag::dataGroup) {
            if (cell == row.end())
                return;
            row.erase(cell);
            return forEachCell(*field, [&](const CAS::Text& item, const CAS::Text& choice) {
                collected.columns.add(item);
                row[item] = choice;
            });
        }
        // A field that the row lacks gets a column only if the form has a value for it, so that
        // empty fields don't widen the table.
        if (cell == row.end()) {
            if (GetXFARawValueText(*field).isEmpty())
                return;
            collected.columns.add(column);
            cell = row.emplace(column, CAS::Text{}).first;
        }
        // The form has nothing for words that it can't read.
        const bool isOff = UnquoteCell(cell->second.units()) == u"Off";
        // A text such as "about ten" in a number field leaves the form empty, and the cell then
        // keeps what was written. "Off" goes on all the same: the box is empty in the form, and
        // the cell shall show it so.
        if (!isOff && GetXFARawValueText(*field).isEmpty())
            return;
        cell->second = cellOf(*field);
        // What people have typed into a text is read as in their PDFs, where another version has a
        // number there.
        XFAFieldImpl* const own = AsXFAField(field);
        // The entry marks the cell as already read by the form. ReadRowOfCopy skips such cells,
        // which would otherwise be converted a second time. An entry that is already there is left
        // as it is.
        if (!own || GetXFANumbers(*own) != XFANumbers::none)
            collected.numbers.ofRows[rowKey].emplace(column, NumberColumn{});
    });
}

ExportRow ReadRowOfCopy(PDDoc copy, PDDoc whole, XFDFStylesheet& stylesheet)
{
    XFAFormModelImpl* const reader = getLiveForm(whole);
    if (!reader)
        return {};
    // A collection of its own: lists, columns and reports that arise on the way don't reach the
    // caller, who gets just the row.
    const std::vector<CAS::Path> none;
    CollectedFiles collected{none};
    const std::string key;
    collectXMLRow(stylesheet.apply(MakeXFDFOfFields(copy, RichTextInXFDF::never)), key,
        collected.columns, collected.rows, ColumnNames::ofData);
    NumberColumns numbers;
    ReadTypedCells(copy, collected.rows[key], numbers);
    collected.numbers.addRow(key, numbers);
    readCopy(copy, whole, *reader, key, collected);
    // These are the formats of the whole form. In the loop below they apply only to cells for
    // which readCopy and ReadTypedCells have left no entry in the row's numbers, so that a number
    // isn't converted twice.
    CollectXFANumberColumns(*reader, ColumnNames::ofData, collected.numbers.columns);
    ExportRow& row = collected.rows[key];
    for (auto& [column, cell] : row) // totals, as its pages show them
        if (const auto number = collected.numbers.columns.find(column);
            number != collected.numbers.columns.end()
            && !collected.numbers.ofRows[key].contains(column))
            cell = quoted(ReadNumberOfOtherForm(TextOfCell(cell), number->second));
    // The row is a reference into the collection and would be copied without the move.
    return std::move(row);
}

// "town.value" gives "town" and ".value" an empty text, while "value" and "town.Value" give none:
// the dot is part of the ending, and the case of the letters counts.
std::optional<std::u16string> WithoutValue(std::u16string_view column)
{
    constexpr std::u16string_view ending = u".value";
    if (!column.ends_with(ending))
        return std::nullopt;
    return std::u16string{column.substr(0, column.size() - ending.size())};
}

// The row is made here at once, so the key is taken before anything is read into it. Three parts
// called "x" in "a.pdf" get "a.pdf/x", "a.pdf/x[1]" and "a.pdf/x[2]".
std::string AddRowOfPart(const std::string& fileKey, const std::string& name, ExportRowTable& rows)
{
    const std::string first = fileKey + "/" + name;
    std::string key = first;
    for (int count = 1; !rows.try_emplace(key).second; ++count)
        key = first + "[" + std::to_string(count) + "]";
    return key;
}

RowPlace GetRowPlace(const std::string& key)
{
    // The last mark counts, and only digits may follow it: "list.txt/#12" gives "list.txt" and 12,
    // while "list.txt/#12b" is taken whole as the name of a file.
    const std::size_t mark = key.rfind("/#");
    const char* const end = key.data() + key.size();
    std::size_t line = 0;
    return mark != key.npos && std::from_chars(key.data() + mark + 2, end, line).ptr == end
        ? RowPlace{std::string_view{key}.substr(0, mark), line}
        : RowPlace{key};
}

std::string GetFileMimeType(const CAS::Path& path, std::string_view nameHint)
{
    std::uint32_t type = 0, creator = 0;
    PeluSupport.getFileTypeCreator(path.fileSystem(), path.handle(), &type, &creator);
    // The name outweighs the type and creator that the file system reports. These are asked only
    // if the table of names has no entry, and the general lookup by name comes last.
    const ContentTypeEntry* entry = FindContentTypeByFileName(nameHint);
    if (!entry)
        entry = FindContentTypeByTypeCreator(lettersOf(type), lettersOf(creator)).entry;
    return entry ? std::string{entry->mimeType} : MapFileNameToMimeType(nameHint);
}

InputKind GetInputKind(const CAS::Path& path)
{
    constexpr std::pair<const char*, InputKind> kinds[] = {{"application/pdf", InputKind::pdf},
        {"application/vnd.fdf", InputKind::fdf}, {"text/xml", InputKind::xml},
        {xdpType, InputKind::xdp}, {xfdfType, InputKind::xfdf}, {"", InputKind::xfdf},
        {"text/plain", InputKind::text}, {"text/tab-separated-values", InputKind::text}};
    // An empty type stands in the table as XFDF, whose reader raises an error if the root is a
    // different one. The test for other file systems therefore has to come before the loop, or the
    // answers in a response file would be taken for XFDF.
    const std::string type
        = GetFileMimeType(path, path.getNameAsText(CAS::PathName::display).utf8());
    // The answers in a response file have names without an extension.
    if (type.empty() && path.fileSystem() != PeluSupport.getDefaultFileSystem())
        return InputKind::pdf;
    for (const auto& [name, kind] : kinds)
        if (isSameWord(type, name))
            return kind;
    return InputKind::other;
}

InputDocument::InputDocument(const CAS::Path& path)
{
    const CAS::Path file = UnsavedInputs::findCopy(path);
    outer_.reset(PDModel.openDoc(file.handle(), file.fileSystem(), nullptr, false));
    if (!outer_)
        raiseHostError(errFile);
    // From here on form() gives the inner document if there is one, so the two calls below work on
    // the form and not on its envelope. As the later member, inner_ is closed first, while the
    // envelope is still open. An error in these calls closes both.
    inner_.reset(OpenEnvelopeForm(outer_.get()));
    NameCopiesApart(form(), /*isToRead=*/true);
    RequireReadableFields(form(), SharedLists::areRead);
}

void InputDocument::Close::operator()(PDDoc document) const
{
    // Runs while an InputDocument is destroyed, often because of another error, so an error in
    // closing mustn't get out.
    tryHost([&] { PDModel.closeDoc(document); });
}

xqDocument LoadInputXML(CAS::File& file)
{
    // The size is checked before room is made for it. The text is then cut to what was really
    // read, so that a short read doesn't hand the parser a tail of zero bytes.
    const std::uint32_t size = file.size();
    if (size > maxStreamData)
        raiseHostError(errOutOfMemory);
    std::string bytes(size, '\0');
    bytes.resize(file.read(bytes.data(), size));
    return parse(bytes);
}

std::string GetElementText(xqDocumentImpl& document, xqElementImpl& element)
{
    xqMemoryStreamFile stream;
    // Written as UTF-8 and without a declaration, so that the text can be parsed again by itself.
    // The compact format matters as well: line breaks and indents put between the elements could
    // be read back as content.
    stream.setCharConverter(&GetUTF8Converter());
    SaveXML(document, stream, &element,
        {.format = xqXMLSaveOptions::Format::compact, .hasDeclaration = false});
    return std::string{stream.getData()};
}

std::string GetRootElementText(xqDocumentImpl& document)
{
    return GetElementText(document, *document.getDocumentElement());
}

xqDocument XFDFStylesheet::apply(const xqDocument& xfdf)
{
    constexpr std::int32_t ofApplication = 1, stylesheets = 38;
    // True at first use, and again after a call that ended with an error, since the stylesheet is
    // put back only once its result has been parsed. If the folder can't be had, the XFDF comes
    // back unchanged.
    if (!compiled_) {
        CAS::Path path;
        if (path.fromHostFolder(ofApplication, stylesheets, true) != 0)
            return xfdf;
        path.appendName("xfdf2xml.xsl");
        xqStreamFile source{xqFileId::fromHostPath(path.fileSystem(), path.handle()), {}};
        compiled_ = std::make_unique<xqCompiledStylesheet>(source);
    }
    // The processor gets no document type, by which it would read other files.
    const std::string text = GetRootElementText(*xfdf);
    xqFixedMemoryStreamFile input{text};
    // Data that take too long end the processor, which the next ones need anew.
    std::unique_ptr<xqCompiledStylesheet> compiled = std::move(compiled_);
    xqDocument data = parse(compiled->transformToBytes(input));
    compiled_ = std::move(compiled);
    return data;
}

// A small file can hold endless values. None takes more than half of the room that is left, so that
// there is some for all others.
static void requireRoom(const std::string& file, CollectedFiles& collected)
{
    // A plain comparison of beginnings would also take the rows of "a.xml2" for those of "a.xml".
    // So either the key ends with the name of the file, or a slash follows it, as in the keys of
    // AddRowOfPart.
    const auto isOfFile = [&](const std::string& key) {
        return key.starts_with(file) && (key.size() == file.size() || key[file.size()] == '/');
    };
    std::size_t size = 0;
    // The rows are sorted by key, so those that begin with the file's name lie together and the
    // loop can end at the first other one.
    for (auto row = collected.rows.lower_bound(file);
         row != collected.rows.end() && row->first.starts_with(file); ++row)
        if (isOfFile(row->first))
            for (const auto& [column, cell] : row->second)
                size += cell.units().size();
    // With room for 1000 units, a file of 400 passes and leaves 600, so the next may have up to
    // 300.
    if (size <= collected.roomForText / 2) {
        collected.roomForText -= size;
        return;
    }
    // Everything that would be completed later goes together, or data rows would remain whose rows
    // are gone. An empty row stays for the file, to which its failure is reported, and the room
    // isn't reduced.
    std::erase_if(collected.rows, [&](const auto& row) { return isOfFile(row.first); });
    std::erase_if(collected.dataRows, [&](const DataRow& row) { return isOfFile(row.key); });
    std::erase_if(collected.xfaData, [&](const XFADataText& data) { return isOfFile(data.key); });
    collected.rows[file] = {};
    raiseHostError(errOutOfMemory);
}

void CollectFileDataRow(const CAS::Path& path, CollectedFiles& collected)
{
    const std::string rowKey = path.getNameAsText(CAS::PathName::display).utf8();
    // Made before anything is opened, so that a file that can't be read has its row nevertheless.
    collected.rows[rowKey] = {};
    if (std::string recent = path.toPathString(); !recent.empty())
        collected.exportedPaths.insert(std::move(recent));
    // The check for room belongs inside the guard: its error is then reported like one from
    // reading.
    const auto read = [&] {
        readFileRow(path, rowKey, collected);
        requireRoom(rowKey, collected);
    };
    const EngineAlertsHeld damage;
    const std::int32_t error = path.hasPath() ? StopErrors(read) : errFileNotFound;
    collected.reports.addDamage(path.getNameAsText(CAS::PathName::display), damage);
    if (error)
        collected.reports.addFailure(path.getNameAsText(CAS::PathName::display), error);
}

void ReadDataByOtherForms(CollectedFiles& collected)
{
    // With no field order so far, the documents that are open now are asked for one. Otherwise the
    // loop below has nothing to go through.
    const bool isFormMissing = collected.fieldOrder.texts().empty();
    for (const PDDoc form : isFormMissing ? ListShownDocuments() : std::vector<PDDoc>{})
        tryHost([&] {
            if (!XFA.isXFADocument(form)) {
                const FormColumns columns{form};
                // A plain form lends its order and its choices only if it has all columns of at
                // least one data row; one that happens to be open beside them shall not.
                if (std::ranges::any_of(collected.dataRows, [&](const DataRow& row) {
                        return columns.haveAllOf(collected.rows[row.key]);
                    }))
                    learnPlainForm(form, collected);
                return;
            }
            const piDocumentContext* const context = FindDocumentContext(form, true);
            XFAAppModelImpl* const appModel = context ? context->getAppModel() : nullptr;
            if (XFAFormModelImpl* const model = appModel ? GetXFAFormModel(appModel) : nullptr) {
                CollectXFAFieldOrder(*model, collected.fieldOrder);
                CollectXFANumberColumns(*model, ColumnNames::ofData, collected.numbers.columns);
            }
        });
    // The files read before this have filled in namedForms, so the forms can't be listed earlier.
    // Without data that wait for a form the listing is left out.
    if (!collected.dataRows.empty() || !collected.xfaData.empty())
        collected.totals.listForms(collected.namedForms);
    CompleteDataRows(collected);
    CompleteXFADataRows(collected);
    TellOfMissingVersions(collected);
}

void CollectDocumentDataRow(PDDoc document, const std::string& rowKey, OrderedTextSet& columns,
    ExportRowTable& rows, ColumnNames names, CollectedNumbers& numbers)
{
    NumberColumns own;
    // Gives an empty row where readFormRow raises an error, so the caller has a row for the
    // document in either case.
    if (!MayModifyDocForms(document)) {
        rows[rowKey] = {};
    } else if (XFA.isXFADocument(document)) {
        const piDocumentContext* context = FindDocumentContext(document, true);
        if (XFAAppModelImpl* appModel = context ? context->getAppModel() : nullptr) {
            CollectDataModelRow(GetXFADataModel(*appModel), rowKey, columns, rows, names);
            if (XFAFormModelImpl* const form = GetXFAFormModel(appModel))
                CollectXFANumberColumns(*form, names, own);
        }
    } else {
        // Only xqExFull is caught; other errors go to the caller. The typed cells are read after
        // it all the same, into whatever the row holds by then.
        try {
            collectXMLRow(XFDFStylesheet{}.apply(MakeXFDFOfFields(document, RichTextInXFDF::never)),
                rowKey, columns, rows, names);
        } catch (const xqExFull&) {
            // The row stays as it was.
        }
        ReadTypedCells(document, rows[rowKey], own);
    }
    numbers.addRow(rowKey, own);
}
