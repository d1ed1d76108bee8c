/*
 * Moves form data between the document of a view and files. An export asks for a path and a
 * format, writes into a draft and commits the draft once the writer has succeeded. An import hands
 * the chosen file to the reader for its format; a reader that fills fields first ends the edit in
 * progress, then opens a value step, and collects misfits that it tells of at the end. Failures
 * travel as host errors, which the import command catches and reports.
 */
#include "forms/document/formdata/data_commands.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_dialogs.h"
#include "forms/document/formdata/export/fdf_export.h"
#include "forms/document/formdata/export/field_selection.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/referenced_pdfs.h"
#include "forms/document/formdata/import/template_pages.h"
#include "forms/document/formdata/import/xfa_choices.h"
#include "forms/document/formdata/import/xml_data_import.h"
#include "forms/document/formdata/import/xml_records.h"
#include "forms/document/formdata/spreadsheet/input_reports.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/formdata/tab_text.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/pageview/documents/password_fields.h"
#include "forms/document/pageview/edit_pause.h"
#include "forms/document/xfa_form/loading/former_state.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/base/field.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/files/replacement.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/xfa.h"

#include <optional>
#include <set>

namespace {

// Formats are single bits, so that one number can hold all that a dialog may offer and then come
// back as the one that was chosen.
constexpr std::uint32_t xfaExports = formatXDP | formatXML, ofFields = formatFDF | formatXFDF;
constexpr std::uint32_t plainExports = ofFields | formatTabText | formatXML;

bool canExchangeData(std::int32_t operation)
{
    // The null test comes first because the calls after it all need a view.
    const ViewDoc view = PeluView.getActiveViewDoc();
    return view && GetFormInWorkflow(view)
        && PeluViewUserInterface.checkDocPermission(view, permissionForm, operation)
        && HasFieldsAnywhere(PeluView.getPDFDocument(view));
}

std::uint32_t importsOf(PDDoc document)
{
    // A form without XFA takes FDF, XFDF, tab text and XML. One with XFA gives up tab text, and
    // takes FDF and XFDF only if it has fields with values.
    const std::uint32_t exports = !XFA.isXFADocument(document) ? plainExports
        : HasFieldsWithValues(document)                        ? xfaExports | ofFields
                                                               : xfaExports;
    return exports | formatXDP | formatXFD;
}

// Into a draft of the file at `path`. False when the writer has told the person why not.
bool writeData(ViewDoc view, std::uint32_t format, const CAS::Path& path, const CAS::Path& draft)
{
    const PDDoc document = PeluView.getPDFDocument(view);
    TellOfCopiedPasswords(document);
    // Gives true so that it can end a chain of conditions: the result is then that of the export
    // before it.
    const auto stamp = [&](const char* type, const char* creator) {
        PeluSupport.setFileTypeCreator(draft.fileSystem(), draft.handle(), type, creator);
        return true;
    };
    // Plain forms come here too when XML was chosen, since formatXML is in both masks.
    if (format & xfaExports) {
        constexpr std::int32_t xdp = 1, indentedXML = 2;
        const EditPause pause{view};
        return XFA.exportFormDataEx(draft.fileSystem(), draft.handle(), document,
                   format == formatXDP ? xdp : indentedXML, nullptr, nullptr)
            && (format == formatXDP ? stamp("XDP ", "PLMO") : stamp("TEXT", "????"));
    }
    if (format == formatTabText) {
        CAS::File file;
        file.open(draft, fileOpenRead | fileOpenWrite | fileOpenCreate);
        ExportFieldsAsTabText(view, document, file, Cos.getNullObject(), true);
        return stamp("TEXT", "XCEL");
    }
    // The location is the final path and not that of the draft, which is merely where the bytes
    // wait until the commit.
    const OwnedFDF data = BuildFDF(view, document, Cos.getNullObject(),
        {.skipPasswords = true, .encoding = "PDFDocEncoding"_atom, .location = path});
    if (format == formatXFDF)
        return XFA.exportAnnotsAsXFDF(draft.fileSystem(), draft.handle(), data.get());
    SaveFDFToFile(data.get(), draft);
    return true;
}

// Whoever has the data alone gets another item.
void tellOfSharedCodes(ViewDoc view)
{
    // A set names each field once, however often its full name turns up.
    std::set<std::u16string> lists;
    if (CPDFieldTree* const fields = GetAllFields(PeluView.getPDFDocument(view), true))
        fields->forEachField(true, [&](CPDField* field) {
            // An error raised for one field ends the check of that field alone, and the walk goes
            // on to the next.
            tryHost([&] {
                if (FindItemUnknownToData(*field))
                    lists.emplace(field->getFullName().units());
            });
            return true;
        });
    if (lists.empty())
        return;
    CAS::Text note = MakeUIStringTextByKey("$$$/Dialogs/ExportData/SharedCodes");
    note.replaceCString("%1", ListNames(lists));
    ShowNoteText(view, note);
}

void showTemplatePages(PDDoc document, CosDoc data, const CAS::Path& path)
{
    // The pages make a document of their own, shown in a new window. The fields of the document
    // passed in are not filled on this path.
    const PDDoc made = SpawnFDFTemplatePages(document, data, false, path).document;
    if (!made)
        raiseHostError(errNoTemplate);
    PeluView.openDocWindow(made, nullptr);
    RunCalculations(made, nullptr);
}

}

void ExportFormDataCommand(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    if (!view)
        return;
    // Goes into the dialog as the formats on offer and comes out as the one chosen, or as
    // formatUnknown. That case is refused before a draft exists.
    std::uint32_t format
        = XFA.isXFADocument(PeluView.getPDFDocument(view)) ? xfaExports : plainExports;
    const CAS::Path path = SaveFormDataDialog(view, format);
    if (!path.hasPath())
        return;
    if (format == formatUnknown)
        raiseHostError(errNotSupported);
    CAS::Replacement draft{path};
    if (!writeData(view, format, path, draft.path()))
        return;
    // A writer that gave false or raised an error never gets this far, so an incomplete draft is
    // not committed. The notes follow the commit, when the export itself is done.
    draft.commit();
    tellOfSharedCodes(view);
    if (ListResponseFiles(PeluView.getPDFDocument(view)))
        ShowNoteText(view, MakeUIStringTextByKey("$$$/Dialogs/ExportData/OwnForm"));
}

bool CanExportFormData(void*)
{
    return canExchangeData(exportDataOperation);
}

void ImportFormDataCommand(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    // Permission is asked for only where there is a view. With none open the command still goes
    // on, as data may bring a form of its own.
    if (view
        && !PeluViewUserInterface.requestDocPermission(view, permissionForm, importDataOperation))
        return;
    const PDDoc document = view ? PeluView.getPDFDocument(view) : nullptr;
    // Without a document only FDF is offered: the importers for the other formats return at once
    // when they have no view or document, while an FDF can still spawn template pages.
    std::uint32_t format = document ? importsOf(document) : formatFDF;
    const CAS::Path path = OpenFormDataDialog(view, format);
    if (path.hasPath())
        ReportImportError(view, tryHost([&] { ImportFormDataFile(view, document, path, format); }));
}

bool CanImportFormData(void*)
{
    return canExchangeData(importDataOperation);
}

bool IsImportFormDataVisible(void*)
{
    return true;
}

void ImportFormDataFile(ViewDoc view, PDDoc document, const CAS::Path& path, std::uint32_t format)
{
    // Whatever is not named here goes to the XML importer, so XDP, XML and XFD share the last
    // branch.
    if (format == formatUnknown || format == formatTabText)
        ImportTextDataFile(view, path);
    else if (format == formatFDF)
        ImportFDFFile(view, document, path, ImportedBy::person);
    else if (format == formatXFDF)
        ImportXFDFFile(view, document, path, ImportedBy::person);
    else
        ImportXMLDataFile(view, document, path, ImportedBy::person);
}

void ImportFDFFile(ViewDoc view, PDDoc document, const CAS::Path& path, ImportedBy by)
{
    // The file is opened and its dictionary required before the edit is ended, so data that fail
    // here leave the person's edit as it was.
    const SharedFDF data = OpenFDFFile(path);
    if (HasTemplatePages(RequireFDFDict(data.get())))
        return showTemplatePages(document, data.get(), path);
    EndEditBeforeImport(view);
    // Lasts to the end of the function, so that everything the import changes falls within one
    // step.
    const ValueStep step{view, ValueStep::command};
    ImportMisfits misfits;
    if (document)
        ImportReceivedFDF(view, document, data, {.file = &path, .misfits = &misfits});
    misfits.tell(view, by);
    // Changes are told to a person only; a script that imports gets no such note.
    if (by == ImportedBy::person)
        misfits.tellOfChanges(view);
}

void ImportXFDFFile(ViewDoc view, PDDoc document, const CAS::Path& path, ImportedBy by)
{
    if (!document)
        return;
    CAS::File{}.open(path, fileOpenRead); // the converter says nothing of a missing file
    PeluView.sendNamedNotification("Pform:Importing XFDF", nullptr);
    EndEditBeforeImport(view);
    const ValueStep step{view, ValueStep::command};
    ImportMisfits misfits;
    ImportXMLAsFDF(view, document, path, {.file = &path, .misfits = &misfits});
    misfits.tell(view, by);
}

void ImportTextDataFile(ViewDoc view, const CAS::Path& path)
{
    if (!view)
        return;
    CAS::File{}.open(path, fileOpenRead); // a missing file is none without rows
    std::optional<TabTextRows> rows = ReadTabTextFile(path);
    // Blank rows at the end are dropped, but never below two rows. A header, one record and two
    // blank rows shrink from four to two, while a header with a single blank row keeps it as its
    // record.
    while (rows && rows->size() > 2 && IsBlankTabTextRow(rows->back()))
        rows->pop_back();
    // Row 0 holds the field names, so there must be a second row, and a header of one empty cell
    // names no field.
    if (!rows || rows->size() < 2 || (rows->front().size() == 1 && rows->front()[0].isEmpty()))
        return ShowFormsError(view, IDS_IMPTXT_COULDNOTLOADDATA);
    EndEditBeforeImport(view);
    // With two rows there is nothing to choose, and row 1 is taken without a dialog. Cancelling
    // the dialog returns before a value step is opened.
    const std::optional<std::size_t> row = rows->size() == 2 ? 1 : RunImportTextDialog(*rows);
    if (!row)
        return;
    const ValueStep step{view, ValueStep::command};
    ImportMisfits misfits;
    const PDDoc document = PeluView.getPDFDocument(view);
    ImportTabTextRow(document, *rows, *row, misfits);
    if (!XFA.isXFADocument(document))
        misfits.compareFields(document);
    misfits.tell(view, ImportedBy::person);
}

void ImportXMLDataFile(ViewDoc view, PDDoc document, const CAS::Path& path, ImportedBy by)
{
    if (!document)
        return;
    CAS::File{}.open(path, fileOpenRead);
    EndEditBeforeImport(view);
    // The values are read from the file of the chosen record, while the path the caller gave still
    // goes along in the options. No record means that the import ends without a change.
    const std::optional<DataFile> record = ChooseXMLRecord(path);
    if (!record)
        return;
    const ValueStep step{view, ValueStep::command};
    // Made before the data go in and told to record its parts after the choices are read. Being
    // declared after the value step, it is also destroyed before it.
    XFAFormStep replacement(document);
    XFAImportReport report(document);
    ImportMisfits misfits;
    ImportXMLDataIntoDoc(view, document, **record, {.file = &path, .misfits = &misfits});
    report.keepUnbound();
    report.readShownValues();
    if (XFA.isXFADocument(document))
        ReadXFAChoices(document, path, report, misfits);
    else
        misfits.compareFields(document);
    replacement.recordParts();
    misfits.tell(view, by);
    if (by == ImportedBy::person)
        report.tell();
}
