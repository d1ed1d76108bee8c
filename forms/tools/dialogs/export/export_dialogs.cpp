/*
 * Exports the data of several form files into one CSV or XML file. One dialog gathers the inputs,
 * by hand or from the recently exported ones, and on OK hides itself and asks for the output file.
 * The export then runs under a modeless progress window, and a second, modal one reports the end.
 * In the gathering dialog the rows point into a set of files, so row and set element have to come
 * and go together.
 */
#include "forms/tools/dialogs/export/export_dialogs.h"

#include "forms/document/formdata/spreadsheet/export_writers.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/engine/base/at_end.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/file_dialog_request.h"
#include "forms/host/dialogkit/icon_items.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/files/replacement.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

namespace {

constexpr std::uint32_t exportDialogId = 6910, progressDialogId = 6920;

// The item that the person has changed or pressed; null for any other news.
DialogItem changedItem(Notifier notifier)
{
    return UITCORE.isNotifierType(notifier, userChangedNotifier) ? UITCORE.getNotifierItem(notifier)
                                                                 : nullptr;
}

// Shows how far the export has got; another one then tells that it has ended.
class CExportFormDataProgress : public CPeluKWTDialog {
public:
    // Inputs and output path are kept as references, so both must outlive the dialog.
    CExportFormDataProgress(
        const std::vector<CAS::Path>& inputs, const CAS::Path& outputPath, bool isCompletion)
        : inputs_{inputs}
        , outputPath_{outputPath}
        , isCompletion_{isCompletion}
    {
    }

    void initItems() override
    {
        const auto count = static_cast<std::int32_t>(inputs_.size());
        enableButtons(true);
        UITCORE.setItemMinIntValue(item("pb01"_id), 0);
        UITCORE.setItemMaxIntValue(item("pb01"_id), count);
        // Starts out as finished, with a full bar and usable buttons, which is what the completion
        // dialog shows. runExport sets both back before it begins.
        UITCORE.setItemIntValue(item("pb01"_id), count);
        if (isCompletion_)
            SetItemTextFromResource(item("st01"_id), IDS_FDD_DONE);
    }

    void notify(Notifier notifier) override
    {
        const DialogItem pressed = changedItem(notifier);
        if (pressed == item("btn1"_id))
            PeluViewUserInterface.openFile(outputPath_.fileSystem(), outputPath_.handle());
        else if (pressed == item("btn2"_id))
            UITCORE.endModalDialog(dialog(), 0);
    }

    void onDestroy() override { }

    // The dialog is shown meanwhile.
    void runExport(CAS::File& output, bool toXML)
    {
        constexpr std::int32_t style = 2;
        if (!createModeless(progressDialogId, style))
            raiseHostError(errGeneral);
        ownedByCreator = true;
        // The window is also taken down when the export leaves by an exception, so it can't stay
        // behind an error alert.
        const AtEnd destroy{[&] { UITCORE.destroyDialog(dialog()); }};
        show(true);
        enableButtons(false);
        UITCORE.setItemIntValue(item("pb01"_id), 0);
        ExportFormDataFiles(output, outputPath_, inputs_, item("pb01"_id), toXML);
        enableButtons(true);
        SetItemTextFromResource(item("st01"_id), IDS_FDD_DONE);
    }

private:
    void enableButtons(bool enabled)
    {
        for (const ItemId id : {"btn1"_id, "btn2"_id})
            UITCORE.setItemEnabled(item(id), enabled);
    }

    const std::vector<CAS::Path>& inputs_;
    const CAS::Path& outputPath_;
    const bool isCompletion_;
};

void tellNotSaved(const CAS::Path& path, std::int32_t error)
{
    CAS::Text message = MakeUIStringText(IDS_ERROR_SUBMIT_FAIL_SAVE_FILE);
    message.replaceCString("%1", NameInMessage(path.getNameAsText(CAS::PathName::display)));
    ShowErrorAlert(nullptr, message, error);
}

void exportTo(const CAS::Path& outputPath, const std::vector<CAS::Path>& inputs, bool toXML)
{
    // Workbook names are refused for either format, XML names just when the output is CSV.
    if (RefuseWorkbookName(outputPath) || (!toXML && RefuseXMLName(outputPath)))
        return;
    ViewOfDocFile shown{.path = outputPath};
    FindViewForDocFile(shown);
    // Comes before the test for an open view, so an output that is both an input and on screen is
    // reported as an input.
    if (IsAmongInputs(outputPath, inputs)) {
        CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ExportData/AmongInputs");
        message.replaceCString("%1", NameInMessage(GetFileName(outputPath)));
        return ShowAlertText(nullptr, message);
    }
    // A file shown in a view isn't written over; the person is told that it is in use.
    if (shown.view)
        return tellNotSaved(outputPath, errFileInUse);
    // The data goes into the draft, and commit is reached only if the export got through. After an
    // error the draft is not committed and the number decides which alert appears.
    const std::int32_t error = StopErrors([&] {
        ExportFile file{outputPath};
        CAS::File output;
        output.open(file.draft(), fileOpenWrite | fileOpenCreate);
        CExportFormDataProgress{inputs, outputPath, false}.runExport(output, toXML);
        file.commit();
    });
    if (error == errFileInUse)
        ShowFormsMessageAlert(IDS_ERROR_FILEALREADYOPEN);
    else if (error)
        tellNotSaved(outputPath, error);
    else
        CExportFormDataProgress{inputs, outputPath, true}.runModal(progressDialogId);
}

// Gathers the files.
class CExportFormData : public CPeluKWTDialog {
public:
    void initItems() override
    {
        UITCORE.setItemEnabled(item(okItemId), false);
        icon_.init(item("bulb"_id), PeluViewUserInterface.getIconByName("C_Info_Xl_N.png"), false);
        SetItemTextFromResource(item("dsc1"_id), IDS_FDDTT_DEFAULT);
        list_ = item("lb01"_id);
        UITCORE.setItemStyle(list_, 1);

        constexpr std::string_view between = "$$$";
        const std::string recent = GetLastExportedDocs();
        // Cuts the string at the separators. For "a.pdf$$$b.pdf" the first part runs from 0 to 5
        // and the next starts at 8. There find gives npos, which min brings down to the length,
        // 13, and start becomes 16, which ends the loop. An empty string gives no parts.
        for (std::size_t start = 0, end; start < recent.size(); start = end + between.size()) {
            end = std::min(recent.find(between, start), recent.size());
            recentPaths_.insert(recent.substr(start, end - start));
        }
        UITCORE.setItemEnabled(item(" cb1"_id), !recentPaths_.empty());
    }

    void notify(Notifier notifier) override
    {
        CPeluKWTDialog::notify(notifier);
        const DialogItem changed = changedItem(notifier);
        if (!changed)
            return;
        if (changed == item("btn1"_id))
            addChosenFiles();
        else if (changed == item("btn2"_id))
            removeSelectedFiles();
        else if (changed == item(" cb1"_id))
            listRecentFiles(UITCORE.getItemBooleanValue(changed));
        // Worked out again after whatever change, so OK is enabled exactly while a file is listed.
        UITCORE.setItemEnabled(item(okItemId), !files_.empty());
    }

    bool validate() override
    {
        // Taken from the rows, so the inputs go to the export in the order of the list and not in
        // the sorted order of the set.
        std::vector<CAS::Path> inputs;
        for (std::int32_t i = 0; i < UITCORE.getEntryCount(list_); ++i)
            inputs.push_back(fileOf(UITCORE.getListEntry(list_, i)).path);
        // XML is on offer if each input is XML or PDF; a single input of another kind leaves CSV
        // as the one format.
        const bool offersXML = std::ranges::all_of(inputs, [](const CAS::Path& input) {
            const InputKind kind = GetInputKind(input);
            return kind == InputKind::xml || kind == InputKind::pdf;
        });
        hide();

        CFileDialogRequest request{CFileDialogRequest::Kind::save};
        request.options = FileDialogRecord::showFilters;
        request.setTitle(IDS_SELECT_CSV);
        request.setInitialLocation({}, MakeUIStringText(IDS_INITIAL_EXPORT_FILENAME).handle());
        request.addFilterWithType(IDS_CSV_FILES, "csv", "CSV "_id);
        if (offersXML)
            request.addFilterWithType(IDS_XML_DATA_FILES, "xml", "TEXT"_id);
        // Filter 0 is CSV. Filter 1 exists just when XML was offered, so the comparison can't pick
        // XML for inputs that don't allow it.
        if (request.run())
            exportTo(request.getResult(0), inputs, request.chosenFilter == 1);
        // The dialog is hidden by now, so it ends even if the person cancelled the file chooser or
        // the export failed.
        return true;
    }

    void onDestroy() override { }

private:
    // Two paths are one file where they are shown alike.
    struct ListedFile {
        explicit ListedFile(const CAS::Path& path)
            : path{path}
            , shown{path.getNameAsText(CAS::PathName::display)}
        {
        }
        // This order is what makes the set drop duplicates, so it has to go by the same text as
        // the notion of sameness above.
        bool operator<(const ListedFile& other) const { return shown.compare(other.shown) < 0; }

        CAS::Path path;
        CAS::Text shown;
    };

    // The entry's id is the address of an element of files_. Elements of a std::set don't move
    // when others come or go, so the address holds until that element is erased.
    static const ListedFile& fileOf(ListEntry entry)
    {
        return *reinterpret_cast<const ListedFile*>(UITCORE.getEntryId(entry));
    }

    void add(const CAS::Path& path)
    {
        // A file that is listed already gets no second row, which keeps one row for each element.
        const auto [file, isNew] = files_.emplace(path);
        if (!isNew)
            return;
        const ListEntry entry = UITCORE.insertEntry(list_, 0);
        UITCORE.setEntryId(entry, reinterpret_cast<std::intptr_t>(&*file));
        SetEntryTextFromText(
            entry, path.getNameAsText(CAS::PathName::deviceIndependentText).handle());
    }

    void remove(ListEntry entry)
    {
        // The element must be looked up while the row still has its id, and erased after the row
        // is gone, so that no row points at a dead element.
        const auto file = files_.find(fileOf(entry));
        UITCORE.removeEntry(list_, UITCORE.getEntryIndex(entry));
        files_.erase(file);
    }

    void addChosenFiles()
    {
        constexpr std::uint32_t forFormData = 0x40;
        CFileDialogRequest request{CFileDialogRequest::Kind::open};
        request.options = forFormData | FileDialogRecord::openFile | FileDialogRecord::severalFiles
            | FileDialogRecord::showFilters;
        request.setTitle(IDS_SELECT_FDF);
        request.prompt = MakeUIStringText(IDS_SELECT);
        request.addFilterWithType(IDS_FORMDATA_FILES, "pdf", "PDF "_id);
        request.addType("fdf", "FDF "_id);
        request.addType("xml", "TEXT"_id);
        request.addType("xfdf", "XFDF"_id);
        request.addType("txt", "TEXT"_id);
        request.run();
        for (std::int32_t i = 0; i < request.resultCount(); ++i)
            add(request.getResult(i));
    }

    void removeSelectedFiles()
    {
        // Each removal shortens the selection, so the next one is again at 0. Counting the index
        // up instead would skip: of three selected rows, the second would stay.
        for (std::int32_t left = UITCORE.getSelectedEntryCount(list_); left > 0; --left)
            remove(UITCORE.getNthSelectedEntry(list_, 0));
    }

    void listRecentFiles(bool areListed)
    {
        // Ticking the box adds the recent files, unticking it gathers them here to be removed.
        // Since they are matched by their displayed path, a recent file that was also added by
        // hand goes too.
        std::set<ListedFile> unwanted;
        for (const std::string& name : recentPaths_) {
            CAS::Path path;
            path.fromString(name.c_str(), CAS::PathSyntax::deviceIndependent);
            // A stored name that gives no path is passed over in both cases.
            if (path.hasPath() && areListed)
                add(path);
            else if (path.hasPath())
                unwanted.emplace(path);
        }
        // Goes from the end, so a removal doesn't shift the rows still to be visited: three rows
        // are seen as 2, 1, 0. With an empty list the loop doesn't start.
        for (std::int32_t i = UITCORE.getEntryCount(list_); i-- > 0;)
            if (const ListEntry entry = UITCORE.getListEntry(list_, i);
                unwanted.contains(fileOf(entry)))
                remove(entry);
    }

    CUITIconItem icon_;
    DialogItem list_ = nullptr;
    std::set<ListedFile> files_; // each entry's id points at its own
    // Being a set, it holds a name once even if the preference lists it twice.
    std::set<std::string> recentPaths_;
};

}

void RunExportFormDataDialog(void*)
{
    // Stays in force until the dialog below, a temporary, has run and been destroyed.
    const StKWTResourceContext resources;
    CExportFormData{}.runModal(exportDialogId);
}
