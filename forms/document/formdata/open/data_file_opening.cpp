/*
 * Puts a hook in place of the host's routine for opening documents, so that opening a data file
 * leads to its filled form. The hook sniffs the file, hands whatever isn't form data on to the
 * replaced routine, and gives the rest to a DataFileOpening. That one chooses by format, looks for
 * the form inside the data, on disk, among the open documents or on the web, and then imports. A
 * form for the browser is filled later: its data is first noted through AddExpectedForm. Failures
 * travel as host errors up to run, which reports them and closes what was opened in vain.
 */
#include "forms/document/formdata/open/data_file_opening.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/above/actions.h"
#include "forms/document/formdata/data_commands.h"
#include "forms/document/formdata/first_values.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/referenced_pdfs.h"
#include "forms/document/formdata/import/template_pages.h"
#include "forms/document/formdata/open/named_forms.h"
#include "forms/document/formdata/signed_changes.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/stream_data.h"
#include "forms/package/host/form_package.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/files/network_volumes.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/pdf/document_ids.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/ewh_priv.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/web_link.h"
#include "pellumo/api/xfa.h"

#include <set>

namespace {

using OpenEntry = decltype(PeluView.openDocWithParams);

// The host's string is freed on return, so the text is copied out of it. No address gives an empty
// string.
std::string addressOf(const CAS::Path& path)
{
    const HostMemory<char> string{PeluSupport.getDIPathString(path.fileSystem(), path.handle())};
    return string ? string.get() : "";
}

// Where the browser has downloaded the file from, or else its own name.
CAS::Text sourceAddressOf(const CAS::Path& path)
{
    if (EWHPrivHFT) {
        const CAS::Text source = CAS::Text::own(
            EWHPrivHFT.getFileSourceURL(path.getNameAsText(CAS::PathName::posix).handle()));
        if (!source.isEmpty() && !source.units().starts_with(u"file://"))
            return source;
    }
    return path.getNameAsText(CAS::PathName::display);
}

bool isExternallyViewed(const OpenDocParams* params)
{
    // The view type is compared only when its flag is set and the pointer isn't null. The
    // preference to ignore external views overrides it.
    return params && params->hasViewType && params->viewType
        && std::string_view{params->viewType} == "AVExternalView"
        && !PeluViewUserInterface.ignoresExternalViews();
}

bool noteView(ViewDoc view, void* views)
{
    // Returning true keeps the enumeration going until each view is in the set.
    static_cast<std::set<ViewDoc>*>(views)->insert(view);
    return true;
}

DataFile extractDesign(const CAS::Path& path)
{
    const auto package = OpenHostPackage(path);
    CAS::Path design
        = package ? ExtractPackageEntryToTempFile(*package, "Designs/Pellumo.xdp") : CAS::Path{};
    // A package that can't be opened and one without the design end in the same error, so the
    // caller gets a file or none of its code runs on.
    if (!design.hasPath())
        RaiseFormDataError(FormDataError::badPackage);
    return ShareTempFile(std::move(design));
}

// Null when the file is only named, not embedded.
DataFile extractForm(CosObj fileSpecification)
{
    const CosObj stream = GetEmbeddedStream(fileSpecification);
    if (IsNull(stream))
        return nullptr;
    // The form keeps the name that the data gives it where a scratch file of that name can be
    // made. Otherwise it gets a temporary PDF name.
    const CAS::Path named
        = MakeScratchFile(CAS::Text::fromCosObject(CoreTool.getFileSpecName(fileSpecification)));
    const DataFile file
        = ShareScratchFile(named.hasPath() ? named : MakeTempDataFilePath(formatPDF));
    WriteWholeFile(*file, ReadStreamData(stream));
    return file;
}

CAS::Path findOpenFormById(CosObj fdf)
{
    // Only the first part of the ID is compared, the one that stays the same when a PDF is saved
    // again.
    const std::vector<CosObj> parts = GetArrayItems(Cos.getDictEntry(fdf, "ID"_atom));
    if (parts.empty() || Cos.getObjectType(parts[0]) != CosKind::string)
        return {};
    std::int32_t length = 0;
    const char* bytes = Cos.getStringBytes(parts[0], &length);
    // An ID is raw bytes and may contain zeros, so the string is built with its length.
    DocIdQuery query{std::string(bytes, length)};
    PeluView.enumViewDocs(hostCallback<MatchDocByPermanentId>(), &query);
    return query.found;
}

bool registersReview(CosObj fdf)
{
    const CosObj scripts = Cos.getDictEntry(fdf, "JavaScript"_atom);
    if (!IsDict(scripts))
        return false;
    // Only the script that runs after the import is searched. A hit adds a message to the question
    // that openWebForm asks; it doesn't stop anything.
    const std::string after
        = CAS::Text::fromCosObject(Cos.getDictEntry(scripts, "After"_atom)).utf8();
    return after.find("Collab.createAnnotStore") != after.npos
        || after.find("Collab.registerReview") != after.npos;
}

bool hasBrowserPlugin()
{
    CAS::Path bundle;
    bundle.fromString(
        "/Library/Internet Plug-ins/ZorvikPDFViewer.plugin", CAS::PathSyntax::platform);
    return bundle.isFolder();
}

// The opening of a single data file, made for one call of run. The methods leave the form's view
// in view_. It stays null where the browser takes over, the person cancels or a message was shown
// instead, and run then returns null without an error.
class DataFileOpening {
public:
    DataFileOpening(CAS::Path path, const OpenDocParams* params)
        : path_{std::move(path)}
        , owner_{params ? static_cast<ViewDoc>(params->owner) : nullptr}
        , isExternal_{isExternallyViewed(params)}
    {
    }

    ViewDoc run(DataFormat kind)
    {
        std::set<ViewDoc> shownBefore;
        // Noted before anything is opened, because afterwards a view that was there can't be told
        // from a new one.
        PeluView.enumViewDocs(hostCallback<noteView>(), &shownBefore);
        const std::int32_t error = tryHost([&] { open(kind); });
        if (!error)
            return view_;
        // Reported while the view still exists, and closed only after that.
        ReportImportError(view_, error);
        // One that was open before may hold the person's work.
        if (view_ && !shownBefore.contains(view_))
            PeluView.closeViewDoc(view_, true);
        return nullptr;
    }

private:
    bool isFromWeb() const
    {
        return source_.units().starts_with(u"http://") || source_.units().starts_with(u"https://");
    }

    void open(DataFormat kind)
    {
        // OpenXDPData sets view_ through the reference, so run also knows the view to close when
        // it raises an error. A form design is first taken out of its package into a temporary
        // file.
        if (kind == formatXDP || kind == formatFormDesign)
            return OpenXDPData(view_,
                kind == formatXDP ? ShareLastingFile(path_) : extractDesign(path_), isExternal_,
                source_, {});
        if (kind == formatXML)
            return openXML();
        // The formats handled above have returned, so what isn't FDF here is XFDF. It is converted
        // into the same tree, and the rest needs no difference between the two.
        data_ = kind == formatFDF
            ? OpenFDFFile(path_)
            : OwnedFDF{XFA.convertXMLFileToPDFTree(path_.fileSystem(), path_.handle())};
        if (!data_)
            return;

        PDDoc named = nullptr;
        const WillImportAnswer answer = BroadcastFDFWillImport(false, named, data_.get());
        // Three cases follow. If the import is allowed but no open view was named, the data finds
        // its own form and the file is kept. If a view was named, the data goes into it. If it
        // isn't allowed, nothing is imported. In the last two the file is removed unless there was
        // a veto.
        view_ = answer.mayImport && named ? PeluView.findViewDoc(named) : nullptr;
        if (answer.mayImport && !view_)
            return openOwnForm(RequireFDFDict(data_.get()));
        // The file was meant for the listener, who has no more use for it.
        if (view_)
            importIntoView();
        if (!answer.isVetoed)
            path_.removeFile();
    }

    // It names no form.
    void openXML()
    {
        // In an external view nobody is asked, and the opening ends without a form.
        const CAS::Path form = isExternal_ ? CAS::Path{} : AskForNamedForm({});
        if (!form.hasPath())
            return;
        view_ = OpenNamedForm(form);
        const PDDoc document = PeluView.getPDFDocument(view_);
        RequireImportPermission(document);
        // The old entries have to be read between the permission check and the import. After the
        // import they would be gone, and tellOfReplaced would have nothing to compare with.
        const EntriesBefore entries = ReadEntriesBeforeData(document);
        ImportXMLDataFile(view_, document, path_, ImportedBy::person);
        entries.tellOfReplaced(ReplacedBy::data);
    }

    void openOwnForm(CosObj fdf)
    {
        // Template pages make a new document, so they are handled before any target is looked at.
        if (HasTemplatePages(fdf))
            return openTemplatePages();
        const CAS::Text target = GetFDFTargetText(fdf);
        // Data from the web may not point to a file on this computer. The test stands before the
        // search for a form, so that nothing is opened by then.
        if (isFromWeb() && target.units().starts_with(u"file:"))
            return ShowFormsError(nullptr, IDS_ERROR_LOCAL_F_KEY, target);
        if (IsFetchableURL(target.utf8()))
            return WebLink ? openWebForm(fdf, target) : ShowFormsError(owner_, IDS_WEBLINK_MISSING);

        // The Unicode name is preferred; F is the older key that serves when UF is absent.
        CosObj file = Cos.getDictEntry(fdf, "UF"_atom);
        if (IsNull(file))
            file = Cos.getDictEntry(fdf, "F"_atom);
        // An external view opens no local form. It says so only when the data names no file at
        // all.
        if (!isExternal_)
            openLocalForm(fdf, file, target);
        else if (IsNull(file))
            ShowFormsError(nullptr, IDS_ERROR_LACKS_F_KEY);
    }

    void openTemplatePages()
    {
        const SpawnedPages pages = SpawnFDFTemplatePages(nullptr, data_.get(), false, path_);
        if (!pages.document)
            raiseHostError(errNoTemplate);
        // Pages from fetched templates are shown by the browser, so view_ stays null and the
        // caller gets no view although all went well.
        if (pages.wasFetched)
            OpenDocumentInBrowser(pages.document);
        else
            view_ = ShowSpawnedDocument(pages.document);
    }

    void openLocalForm(CosObj fdf, CosObj file, const CAS::Text& target)
    {
        // The form is sought from the surest place to the least: embedded in the data, then by its
        // name, then among the open documents by ID, and last by asking the person. An embedded
        // one needs no search and returns at once.
        if (DataFile extracted = extractForm(file)) {
            view_ = OpenExtractedForm(std::move(extracted));
            return importIntoView();
        }
        // Without a file system in the specification null is passed, and FindNamedForm picks one
        // itself.
        const auto system
            = IsDict(file) ? GetDictValueOfType(file, "FS"_atom, CosKind::name) : std::nullopt;
        CAS::Path form = FindNamedForm(target, path_,
            system ? PeluSupport.getFileSystemByName(Cos.getNameAtom(*system)) : nullptr);
        if (!form.hasPath())
            form = findOpenFormById(fdf);
        if (!form.hasPath())
            form = AskForNamedForm(target);
        if (!form.hasPath())
            return;
        view_ = OpenNamedForm(form);
        importIntoView();
    }

    void openWebForm(CosObj fdf, const CAS::Text& target)
    {
        // In an external view there is no question. Elsewhere the person is asked, with an extra
        // message for data that registers a review.
        const auto mayOpen = [&] {
            return isExternal_
                || MayOpenNamedAddress(target, source_,
                    registersReview(fdf) ? MakeUIStringText(IDS_REVIEW_PHONEHOME) : CAS::Text{});
        };
        if (!PeluViewUserInterface.isBrowserIntegrated()) {
            if (!mayOpen())
                return;
            // Here the browser gets the address of the data file, not that of the form, and
            // finding the form is left to the plug-in.
            if (hasBrowserPlugin())
                WebLink.openURLWithParams(nullptr, addressOf(path_).c_str(), 0, nullptr);
            else if (PeluView.getIntPref("Hotfix", "2799528", 0))
                PeluViewUserInterface.openWebTargetWithFile(
                    target.handle(), path_.fileSystem(), path_.handle());
            return;
        }

        // The waiting data gets a file of its own, so it doesn't depend on the one that was
        // opened.
        const DataFile copy = ShareScratchFile(MakeTempDataFilePath(formatFDF));
        SaveFDFToFile(data_.get(), *copy);
        std::string address = target.utf8();
        // A share that has no local path leaves the address empty, and then there is nothing to
        // open or to wait for.
        if (IsNetworkShareURL(address))
            address = MapShareURLToLocalPath(address);
        if (address.empty())
            return;
        const std::string frame
            = CAS::Text::fromCosObject(Cos.getDictEntry(fdf, "Target"_atom)).utf8();
        // The parameters only point into frame, which therefore has to live until the call is
        // over. An empty name becomes null.
        const WebLinkParams params{.frame = frame.empty() ? nullptr : frame.c_str()};
        // Noted before the browser is sent off, so that the data is already waiting when the form
        // appears.
        AddExpectedForm(nullptr, address, copy, {}, source_);
        if (mayOpen())
            WebLink.openURLWithParams(nullptr, address.c_str(), 0, &params);
    }

    void importIntoView()
    {
        const PDDoc document = PeluView.getPDFDocument(view_);
        // The order matters: the permission is checked before anything changes, a running edit and
        // the opening of a signed form are ended before the import, and the entries are read last,
        // just before they may be replaced.
        RequireImportPermission(document);
        EndEditBeforeImport(view_);
        EndOpeningOfSignedForm(document);
        // A source without a web address means that the data is the person's own file. Only then
        // is its path passed along.
        const bool isOwnFile = !IsFetchableURL(source_.utf8());
        const EntriesBefore entries = ReadEntriesBeforeData(document);
        ImportReceivedFDF(view_, document, data_,
            {.checkOrigin = true,
                .origin = source_,
                .isOwnFile = isOwnFile,
                .file = isOwnFile ? &path_ : nullptr});
        entries.tellOfReplaced(ReplacedBy::data);
        if (PeluView.findViewDoc(document)) // whoever only reads it saves nothing
            TellOfReplacedSignedEntries(document);
    }

    CAS::Path path_;
    const ViewDoc owner_;
    const bool isExternal_;
    // Computed from path_, which has to be declared before it, since members are initialised in
    // the order of their declaration.
    const CAS::Text source_ = sourceAddressOf(path_);
    SharedFDF data_;
    ViewDoc view_ = nullptr;
};

}

void InstallOpenDocHook()
{
    PeluSupport.replaceTableEntry(PeluViewTable::routines, OpenEntry::number,
        hostCallback<OpenDocWithParamsHook>(), extensionID, 1);
}

ViewDoc OpenDocWithParamsHook(Path path, FileSystem fileSystem, HostText title, void* openParams)
{
    const auto params = static_cast<OpenDocParams*>(openParams);
    const CAS::Path file{path, fileSystem};
    // PDF files are sorted out by kind before the sniffing, and a null path isn't sniffed either.
    // Both go to the host.
    if (path && !IsFileOfKind(file, "pdf"))
        if (const DataFormat kind = SniffDataFile(file); kind & openedDataFormats)
            return DataFileOpening{file, params}.run(kind);
    // The replaced routine is looked up by this hook's own callback, so it has to be the same one
    // that InstallOpenDocHook put in. Calling the table's entry instead would lead back here.
    const TableRoutine ofHost = PeluSupport.getReplacedEntry(
        PeluViewTable::routines, OpenEntry::number, hostCallback<OpenDocWithParamsHook>());
    return reinterpret_cast<OpenEntry::Routine>(ofHost)(path, fileSystem, title, params);
}

void OpenDocumentInBrowser(PDDoc document)
{
    constexpr std::uint16_t wholeAndTidy = 49;
    // The document belongs to this function from here on, and the caller may not use it
    // afterwards.
    OwnedPDDoc owned{document};
    const DataFile file = ShareScratchFile(MakeTempDataFilePath(formatPDF));
    const std::string address = addressOf(*file);
    // The values are taken out before the document is saved. They wait in a file of their own for
    // a form at this address with this permanent ID, and come back in when it is opened.
    if (const OwnedFDF values = TakeValuesOut(document)) {
        const DataFile data = NewTempFile();
        SaveFDFToFile(values.get(), *data);
        AddExpectedForm(nullptr, address, data, GetDocIdBytes(document, DocIdPart::permanent));
    }
    PDModel.saveDoc(document, wholeAndTidy, file->handle(), file->fileSystem());
    // The browser reads the file after this function has returned, so it can't be deleted here.
    DeferTempFileDeletion(file);
    owned.reset();
    WebLink.openURL(nullptr, address.c_str(), 0);
}

ViewDoc ImportFDFFromFile(ViewDoc view, FileSystem fileSystem, Path path)
{
    const SharedFDF data = OpenFDFFile({path, fileSystem});
    bool isImported = false;
    // An error during the import is caught here and leaves isImported false, so the caller sees
    // null just as when nothing was imported.
    tryHost([&] { isImported = ImportFDFIntoDoc(view, PeluView.getPDFDocument(view), data); });
    return isImported ? view : nullptr;
}
