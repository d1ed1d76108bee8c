/*
 * Moves form data between a document and a file. An export finds the document's form, or makes a
 * temporary one, stores what was typed and hands the result to the writer of the wanted format. An
 * import checks what is permitted, then replaces the data within one form step and lets the form
 * follow them. The exported functions do little but choose how strict that path is and which
 * loader reads the file. The exports share one counter, which decides whether passwords are hidden
 * and which path the XDP writer is told of, so it has to be raised before an export begins.
 */
#include "forms/document/xfa_form/exports/data_exchange.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/net/host_protocol.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/loading/former_state.h"
#include "forms/document/xfa_form/loading/packet_imports.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/shown_use.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/typed_values.h"
#include "forms/document/xfa_form/packets/known_data.h"
#include "forms/document/xfa_form/saving/passwords.h"
#include "forms/document/xfa_form/xdp/data_files.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/fonts/font_error_ids.h"
#include "forms/engine/text/text_error_ids.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/host/host_pseudo_model.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/xml/xml_serializer.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

namespace {

// A count and not a flag, so that submissions may nest: with two guards alive, the end of the
// inner one leaves 1, and exports are still written for a submission.
int submissions = 0;

XDPPacketNames namesOf(const char* const* list)
{
    // No list and an empty list stay apart: null gives nullopt, while a list that starts with its
    // closing null gives an empty vector.
    if (!list)
        return std::nullopt;
    std::vector<xqString> names;
    for (; *list; ++list)
        names.emplace_back(*list);
    return names;
}

bool writeData(piDocumentContext& form, const CAS::Path& path, std::int32_t format,
    const XDPPacketNames& packets, const xqString& encoding)
{
    enum { xdp = 1, xml = 2, xfd = 3, urlEncoded = 5 };
    switch (format) {
    case xdp:
        // During a submission the second path is the document's own; otherwise the path of the
        // output file stands in both places.
        return ExportXDP(form, path, submissions > 0 ? GetPathOfDocument(form.getDocument()) : path,
            packets, encoding);
    case xml:
        return ExportDataXML(form, path, encoding);
    case xfd:
        return ExportDataXFD(form, path);
    case urlEncoded:
        return ExportURLEncoded(form, path, encoding);
    // A number outside the enum, such as 4, writes nothing. In exportData the typed values have
    // been stored by then all the same.
    default:
        return false;
    }
}

bool exportData(const CAS::Path& path, PDDoc document, std::int32_t format,
    const XDPPacketNames& packets, const xqString& encoding)
{
    // Set by the last statement of the lambda alone, so an error reported on the way leaves it
    // false.
    bool isWritten = false;
    ReportingEngineErrors([&] {
        xqRef form(FindDocumentContext(document, true, nullptr, true));
        if (!form) {
            // For this export alone: the document may still be opened, and then has another.
            form = makeRef<piDocumentContext>(document);
            form->isTemporary = true;
            form->loadDataForExport(submissions > 0);
        }
        {
            // The guard covers just the two calls that bring typed values into the data, and ends
            // before anything is written.
            const DocFlagsGuard unchanged(document);
            NoteValuesTypedElsewhere(*form);
            StoreTypedValues(*form);
        }
        // Declared outside the condition because it has to live until writeData is done: inside a
        // block of its own the hiding would end before the file is written.
        std::optional<HiddenPasswords> hidden;
        if (submissions == 0)
            hidden.emplace(*form);
        isWritten = writeData(*form, path, format, packets, encoding);
    });
    // Only a file that was really written gets its type and creator.
    if (isWritten)
        PeluSupport.setFileTypeCreator(path.fileSystem(), path.handle(), "TEXT", "ULEP");
    return isWritten;
}

[[noreturn]] void raiseAsHostError(const xqExFull& error)
{
    // Zero means that the host has no code of its own for this error; then its message is
    // registered as a new host error below.
    if (const std::int32_t code = MapEngineErrorToHostError(error))
        raiseHostError(code);
    // The texts are resolved before the message is read, since the words handed to the host are
    // taken from it right after.
    error.resolveMessageTexts();
    const CAS::Text text = NewASTextFromXQString(error.getMessageText().trimTrailingSpace());
    raiseHostError(
        PeluSupport.registerErrorString(0, text.getBytesCopy(CAS::TextFormat::platform).c_str()));
}

// The form shows the first record. The others may be about other people, and would go out with the
// file of this one. Returns how many there were, 0 where they stay: the form has pages or scripts
// for them, or somebody has signed them. Global fields look also into records of other names.
std::int32_t leaveOutOtherRecords(piDocumentContext& form)
{
    XFADataModelImpl* const data = GetXFADataModel(*form.getAppModel());
    XFADataWindowImpl* const records = data ? &data->getDataWindow() : nullptr;
    const bool hasPagesForAll = !form.isInteractiveForm() && form.needsDynamicRender(true);
    if (!records || !records->hasRecord(1) || hasPagesForAll
        || HasDSigSignatureElement(*data->getXMLNode()))
        return 0;
    const XFADataReaders readers(*form.getAppModel());
    if (readers.mayReadOtherRecords())
        return 0;
    // The records are gathered first and removed afterwards, so that the loop does not count and
    // index a data window that changes under it.
    std::vector<XFANode> others;
    // Offset 0 is the record that stays: with two records after it, the loop looks at 1 and 2.
    // Where the form has global fields, only records named like the first are taken, and the rest
    // remain for those fields to find.
    for (std::int32_t i = 1; std::cmp_less_equal(i, records->getRecordsAfter()); ++i)
        if (XFADataGroupImpl* const record = records->getRecord(i);
            !readers.hasGlobalFields() || record->getName() == records->getRecord(0)->getName())
            others.emplace_back(record);
    for (const XFANode& record : others)
        record->remove();
    return static_cast<std::int32_t>(others.size());
}

void tellOfOtherRecords(PDDoc document, std::int32_t count)
{
    const ViewDoc view = PeluView.findViewDoc(document);
    if (!view)
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ImportData/OtherRecords");
    // The count holds only the records left out, so the one that stayed is added: 2 removed are
    // told as 3 in the file.
    message.replaceCString("%1", CAS::Text::fromInt(count + 1));
    ShowNoteText(view, message);
}

void replaceData(
    piDocumentContext& form, const CAS::Path& path, void (piCosDocument::*load)(xqStreamFile&))
{
    const xqRef held(&form); // a script may close the document
    const piProtocol::ActingFor acting(GetHostProtocol(), form.getDocument());
    // While this is set, importData refuses a further import unless it asks nobody, so a script
    // that runs during the import cannot start another one inside it.
    const Scoped importing(form.loading().isImporting, true);
    const auto takeData = [&](piCosDocument& taker) {
        // The file is opened anew for each call, because takeData is handed to
        // RequireXFADataPlaces and later run on the form itself; each reading starts at the
        // beginning.
        xqStreamFile file(xqFileId::fromHostPath(path.fileSystem(), path.handle()), {});
        (taker.*load)(file);
    };
    // Has to come before the form takes anything: a file refused here leaves the form as it was.
    RequireXFADataPlaces(form, takeData);
    XFAFormStep step(form.getDocument());
    if (XFAFormModelImpl* const model = form.loading().isWatched && !form.loading().keepsAnswers
            ? GetXFAFormModel(form.getAppModel())
            : nullptr)
        model->state().keepPresentState();
    // Made before the new data arrive and followed once the form has taken them up, so it spans
    // the whole change.
    const XFAShownUse use(form);
    takeData(form);
    // After the loading, since the records must be there to be removed, and before followNewData,
    // so that the form never follows records that are about to go.
    const std::int32_t leftOut = leaveOutOtherRecords(form);
    form.loading().followNewData();
    use.follow();
    // Reached only if nothing above has thrown, so an import that fails halfway is not recorded
    // here.
    step.record();
    form.loading().tellOfReplacedEntries();
    // The document is asked for again, as it may have been closed since the start; the held form
    // alone does not keep it open.
    if (leftOut > 0 && form.getDocument() && form.loading().isWatched)
        tellOfOtherRecords(form.getDocument(), leftOut);
}

// An XDP may bring the signed form itself, beside its data.
bool bringsNothingNew(piDocumentContext& form, const CAS::Path& path)
{
    // The file is read into values of its own, so the comparison leaves the data of the form
    // alone.
    XFAStoredValues brought(form.getDocument());
    xqStreamFile file(xqFileId::fromHostPath(path.fileSystem(), path.handle()), {});
    brought.importXFAData(file);
    // Both sides hide their passwords until the texts have been compared. Hiding them on one side
    // alone would make equal data look different.
    const HiddenPasswords ofForm(form.getFormModel()), ofFile(XFANode(brought.merge()));
    const auto textOf = [](const XFADataModelImpl* data) {
        constexpr bool showsHidden = false; // nor what forms make for fields without data
        return XMLSerializer(
            data ? FirstChildElementNamed(data->getXMLElement(), "data"_xa) : nullptr, showsHidden)
            .serializeToBuffer(CanonicalMethod::exclusive);
    };
    // Canonical texts are compared, so the order of attributes or the kind of quotes in the file
    // makes no difference, while a changed value does.
    return textOf(GetXFADataModel(*form.getAppModel())) == textOf(brought.getData());
}

bool importData(const CAS::Path& path, PDDoc document, bool asksNobody)
{
    piDocumentContext* form = FindDocumentContext(document, true, nullptr, asksNobody);
    // A caller that asks nobody passes by the script permission, the import already running and,
    // further down, the permission check of the host model. It still needs a form.
    if (!form || (!asksNobody && (!form->scriptsPermitted() || form->loading().isImporting)))
        return false;
    try {
        auto* host
            = castObject<XFAHostPseudoModelImpl>(form->getAppModel()->getPseudoModel("$host"_xa));
        if (!asksNobody && host && !host->importDataPermsCheck()) {
            // Where the data are locked, a file that would change nothing counts as imported, and
            // the form is not touched. Any other file is refused.
            if (bringsNothingNew(*form, path))
                return true;
            RaiseLockedDataError();
        }
        replaceData(*form, path, &piCosDocument::importXFAData);
        return true;
    } catch (const xqExFull& error) {
        raiseAsHostError(error);
    } catch (const xqException&) {
        // Errors without the fuller description become a plain false, with no host error raised
        // from here.
        return false;
    }
}

}

ExportsForSubmission::ExportsForSubmission()
{
    ++submissions;
}

ExportsForSubmission::~ExportsForSubmission()
{
    --submissions;
}

bool XFAExportFormDataEx(FileSystem fileSystem, Path path, PDDoc document, std::int32_t format,
    const char* const* packets, const char* encoding)
{
    // Null packets and a null encoding are both allowed: the first becomes a missing list, the
    // second an empty text.
    return exportData(
        {path, fileSystem}, document, format, namesOf(packets), encoding ? encoding : "");
}

bool XFAExportFormData(FileSystem fileSystem, Path path, PDDoc document, std::int32_t format)
{
    return exportData({path, fileSystem}, document, format, std::nullopt, {});
}

bool XFAImportFormData(FileSystem fileSystem, Path path, PDDoc document)
{
    return importData({path, fileSystem}, document, false);
}

bool XFAImportFormDataHeadless(FileSystem fileSystem, Path path, PDDoc document)
{
    return importData({path, fileSystem}, document, true);
}

bool XFALoadFormDataFile(FileSystem fileSystem, Path path, PDDoc document)
{
    piDocumentContext* form = FindDocumentContext(document, true);
    return form && ReportingEngineErrors([&] {
        // Thrown inside the reporting lambda, so that a form without script permission leads to a
        // reported error, where importData would just return false.
        if (!form->scriptsPermitted())
            ThrowEngineError(IDS_VUV_LOADXDP_EXCEPTION);
        replaceData(*form, {path, fileSystem}, &piCosDocument::loadPacketsFromFile);
        // Has to follow replaceData, which loads the packets from the file.
        ImportPacketMetadata(*form);
    });
}
