/*
 * Finds the form that the data of an XDP file belong to and brings the two together. `run` tries
 * four sources in turn: a PDF built from the file, a PDF carried in it, a form that it names, and
 * the document already shown. The data are imported at once where that form is open or can be
 * opened here; otherwise `waitForForm` registers them with `AddExpectedForm` and opens the form's
 * address. An `XDPOpening` lives for one call of `OpenXDPData`, so its members can refer to the
 * caller's arguments.
 */
#include "forms/document/formdata/open/data_file_opening.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/above/actions.h"
#include "forms/document/formdata/first_values.h"
#include "forms/document/formdata/import/referenced_pdfs.h"
#include "forms/document/formdata/import/waiting_imports.h"
#include "forms/document/formdata/import/xml_data_import.h"
#include "forms/document/formdata/open/named_forms.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/document/xfa_form/xdp/xdp_forms.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/web/web_urls.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/web_link_priv.h"

namespace {

CAS::Text addressTextOf(const CAS::Path& path)
{
    return path.getNameAsText(CAS::PathName::deviceIndependentText);
}

bool hasContent(const CAS::Path& path)
{
    FileInfo info;
    // Also false when the item can't be read, so a scratch file that was never written counts as
    // no carried form.
    return path.getItemInfo(info) && info.fileSize > 0;
}

struct XDPOpening {
    void run()
    {
        const DataFile carried = ShareScratchFile(MakeTempDataFilePath(formatPDF));
        form = OpenXDPAsPDF(*file, *carried);
        if (form.builtFile.hasPath()) {
            // The view that `fillLocalForm` opens still uses this file, even where the import was
            // refused, so its deletion is put off.
            const DataFile built = ShareTempFile(form.builtFile);
            fillLocalForm(*built);
            DeferTempFileDeletion(built);
        } else if (hasContent(*carried)) {
            openCarriedForm(carried);
        } else if (!form.reference.isEmpty()) {
            openNamedForm();
        } else if (document) {
            fillShownForm();
        } else {
            ShowFormsError(nullptr, IDS_ERROR_LACKS_F_ELEMENT);
        }
    }

    void openCarriedForm(const DataFile& carried)
    {
        if (!isFromBrowser) {
            view = OpenExtractedForm(carried);
            // Who sends both has filled in this form, and what is in no data stands there, too.
            if (const PDDoc opened = PeluView.getPDFDocument(view); !HasDataOfForm(*file, opened))
                fillOpenedForm(opened);
            return;
        }
        // For the browser, the form is opened without a view, only to read its permanent ID. The
        // data then wait under that ID as well as the address.
        const OwnedPDDoc unseen{
            PDModel.openDoc(carried->handle(), carried->fileSystem(), nullptr, true)};
        DeferTempFileDeletion(carried);
        waitForForm(addressTextOf(*carried), GetDocIdBytes(unseen.get(), DocIdPart::permanent));
    }

    void openNamedForm()
    {
        if (const HostFile own = document ? PDModel.getDocFile(document) : nullptr) {
            CAS::Path shown;
            shown.fromFile(own);
            // The reference is resolved against the shown form's path, so that a form which names
            // itself is filled in place instead of being opened again.
            const CAS::Text target = addressTextOf(MakeDIPath(form.reference, shown));
            if (target.compare(addressTextOf(shown)) == 0)
                return fillShownForm();
            return waitForForm(IsFetchableURL(form.reference.utf8()) ? form.reference : target);
        }
        if (IsFetchableURL(form.reference.utf8()))
            return waitForForm(form.reference);
        // Without a shown form's file, the lookup starts from the data file, and then the person
        // is asked. If that gives no path either, no form is opened.
        CAS::Path path = FindNamedForm(form.reference, *file);
        if (!path.hasPath())
            path = AskForNamedForm(form.reference);
        if (path.hasPath())
            fillLocalForm(path);
    }

    void fillShownForm()
    {
        if (source.isEmpty() || AreURLsAccessAllowed(document, source, secondAddress, false))
            ImportXMLDataIntoDoc(view, document, *file, {.tellsOfRefusedValues = true});
    }

    void fillLocalForm(const CAS::Path& path)
    {
        // Permission and approval both concern the open document, so it is opened first and stays
        // open without the data if approval isn't given.
        view = OpenNamedForm(path);
        const PDDoc opened = PeluView.getPDFDocument(view);
        RequireImportPermission(opened);
        // Whoever opens a file of his own machine wants its data.
        const bool isOwnFile = !isFromBrowser && !IsFetchableURL(source.utf8());
        if (!isOwnFile
            && !RequestImportApproval(
                opened, {.origin = source, .file = file}, false, ImportPendingXFAData))
            return;
        fillOpenedForm(opened);
    }

    // Which somebody may have filled in before.
    void fillOpenedForm(PDDoc opened)
    {
        // The former entries and the report must both be there before the import, which overwrites
        // what they are compared with.
        const EntriesBefore entries = ReadEntriesBeforeData(opened);
        XFAImportReport report(opened);
        ImportXDPDataIntoDoc(opened, *file);
        report.keepUnbound();
        report.readShownValues();
        report.tell();
        entries.tellOfReplaced(ReplacedBy::data);
    }

    void waitForForm(const CAS::Text& target, std::string id = {})
    {
        const std::string address = target.utf8();
        const std::string frame = form.frame.getBytesCopy(CAS::TextFormat::platform);
        // `params` only points into `frame`, which must live until the address has been opened. An
        // empty name is passed as null.
        const WebLinkParams params{.frame = frame.empty() ? nullptr : frame.c_str()};
        if (document || !isFromBrowser) {
            // The data are registered before the address is opened, so that they are already
            // waiting when the form arrives.
            AddExpectedForm(nullptr, address, file, std::move(id), source);
            if (MayOpenNamedAddress(target, source) && WebLinkPriv)
                WebLinkPriv.openAddress(view, address.c_str(), 0, &params);
            return;
        }
        if (IsFetchableURL(source.utf8()) && address.starts_with("file:"))
            return ShowFormsError(nullptr, IDS_ERROR_LOCAL_F_KEY_XDP, target);
        // The browser's own file won't last.
        const DataFile copy = ShareScratchFile(MakeTempDataFilePath(formatXDP));
        // True ends the opening here, before data are registered under a copy that wasn't made.
        if (CopyFileWithAlert(*file, *copy))
            return;
        AddExpectedForm(nullptr, address, copy, std::move(id), source);
        WebLink.openURLWithParams(nullptr, address.c_str(), 0, &params);
    }

    ViewDoc& view;
    const PDDoc document; // that the data came to; may be null
    const DataFile& file;
    const bool isFromBrowser;
    const CAS::Text& source;
    const CAS::Text& secondAddress;
    FormOfXDP form;
};

}

void OpenXDPData(ViewDoc& view, const DataFile& file, bool isFromBrowser, const CAS::Text& source,
    const CAS::Text& secondAddress)
{
    // The initializers follow the order of the members; `form` is left out, and `run` fills it.
    XDPOpening{view, view ? PeluView.getPDFDocument(view) : nullptr, file, isFromBrowser, source,
        secondAddress}
        .run();
}
