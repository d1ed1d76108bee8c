/*
 * Runs a modal wizard of two pages that asks how a new form is to be made, then sets that off. The
 * start page picks a Mode; the modes that need a document lead on to the second page, and the
 * others finish at once. Both pages hold a reference to the wizard and share the mode, the
 * remembered document and the chosen path through it, with setMode also keeping the label of the
 * Next button in step. The leave methods end the dialog first and then only schedule the work,
 * except for the web page, which is opened directly.
 */
#include "forms/document/workflow/above/tools.h"

#include "forms/document/workflow/online/desktop_app.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/dialogs/wizard/form_creation.h"
#include "forms/tools/dialogs/wizard/wizard_dialog.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/file_dialogs.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/web_link_priv.h"

#include <array>

namespace {

enum class Mode { desktopApp = 1, currentDocument, chosenFile, scan, webPage };

class CCreateFormWizard;

// Asks how the form is to be made.
class CWizardStartPanel : public CWizardHandler {
public:
    explicit CWizardStartPanel(CCreateFormWizard& owner)
        : CWizardHandler(IDS_CREATE_FORM_START, 8020, true)
        , owner_(owner)
    {
    }

    void initPanel() override;
    void onNotify(Notifier notifier) override;
    void onActivate() override;

private:
    // A click on its label, description or icon is as good as one on the radio button.
    template <ItemId radio>
    void initOption(
        ItemId label, ItemId description, ItemId icon, CUITIconItem& iconItem, const char* image);
    void selectOption(ItemId radio);

    CCreateFormWizard& owner_;
    CUITIconItem desktopIcon_, existingIcon_, webIcon_;
};

// Asks which document to start from.
class CExistingFormPanel : public CWizardHandler {
public:
    explicit CExistingFormPanel(CCreateFormWizard& owner)
        : CWizardHandler(IDS_CREATE_FORM_LOCATE_DOC, 8010, true)
        , owner_(owner)
    {
    }

    bool canLeave() override;
    void onNotify(Notifier notifier) override;
    void onActivate() override;

private:
    void updateItems();
    void browse();
    void showPath(const CAS::Path& path);

    CCreateFormWizard& owner_;
    // What was picked in the file dialog. It becomes the wizard's chosenPath only when canLeave
    // accepts it.
    CAS::Path browsedPath_;
};

class CCreateFormWizard : public CWizardDialog {
public:
    CCreateFormWizard()
        : CWizardDialog("A_CreateNewForm_Lg_N.png", IDS_CREATE_FORM)
    {
    }

    void loadDescription(WizardDescription& description) override;
    void initItems() override;
    void notify(Notifier notifier) override;
    void updateButtons() override;
    void updateNextLabel();

    Pages pages() const { return pages_; }
    Mode mode() const { return mode_; }
    void setMode(Mode mode);
    // True for currentDocument, chosenFile and scan, which the start page offers together as the
    // one option "exdc".
    bool startsFromDocument() const { return mode_ != Mode::desktopApp && mode_ != Mode::webPage; }
    Mode usualDocumentMode() const
    {
        return rememberedDoc ? Mode::currentDocument : Mode::chosenFile;
    }

    // Taken when the wizard is made, before its window opens. Null means that the current document
    // can't be offered, and chosenFile becomes the usual mode.
    const ViewDoc rememberedDoc = PeluView.getActiveViewDoc();
    CAS::Path chosenPath;

private:
    static constexpr std::int32_t startIndex = 0, locateIndex = 1;

    void leaveStartPage();
    void leaveLocatePage();

    Mode mode_ = Mode::desktopApp;
    CWizardStartPanel start_{*this};
    CExistingFormPanel locate_{*this};
    // The order must agree with startIndex and locateIndex, which notify and updateButtons compare
    // with the current page.
    const std::array<CWizardHandler*, 2> pages_{&start_, &locate_};
};

template <ItemId radio>
void CWizardStartPanel::initOption(
    ItemId label, ItemId description, ItemId icon, CUITIconItem& iconItem, const char* image)
{
    // Captures nothing, so that it can be a template argument of hostCallback: the radio button
    // comes from the template parameter and the panel from the client data.
    constexpr auto clicked = [](ItemEvent event) {
        static_cast<CWizardStartPanel*>(UITCORE.getEventClientData(event))->selectOption(radio);
    };
    for (const ItemId id : {label, description, icon})
        UITCORE.addItemHandler(findItem(id), ItemEventKind::click, hostCallback<clicked>(), this);
    // The icon item is one of the panel's members, not a local, so that it lives on with the page.
    iconItem.init(findItem(icon), GetResourceImage(image), true);
}

void CWizardStartPanel::initPanel()
{
    const char* fromScratch = "QV_CreateFormScratchAndTemplate_Xl_N.png";
    initOption<"pfst"_id>("pslb"_id, "psds"_id, "pfic"_id, desktopIcon_, fromScratch);
    initOption<"exdc"_id>(
        "edlb"_id, "edds"_id, "edic"_id, existingIcon_, "QV_CreateFormExisting_Xl_N.png");
    initOption<"sfst"_id>("rslb"_id, "rsds"_id, "rfic"_id, webIcon_, fromScratch);

    // Without the desktop app its option is disabled and the mode moves to a document one. This
    // happens before the page is first activated, so onActivate doesn't tick the disabled radio
    // button.
    if (CAS::Text path; !FindDesktopApp(path)) {
        owner_.setMode(owner_.usualDocumentMode());
        for (const ItemId id : {"pfst"_id, "pfic"_id, "pslb"_id, "psds"_id})
            UITCORE.setItemEnabled(findItem(id), false);
    }
    UITCORE.setItemVisible(findItem("pro1"_id), true);
    owner_.updateNextLabel();
}

void CWizardStartPanel::selectOption(ItemId radio)
{
    // The click may have come from the label, description or icon, so the radio button has to be
    // set here.
    UITCORE.setItemBooleanValue(findItem(radio), true);
    // "exdc" has no mode of its own: it gives currentDocument when a document was open at the
    // start, otherwise chosenFile.
    owner_.setMode(radio == "pfst"_id ? Mode::desktopApp
            : radio == "sfst"_id      ? Mode::webPage
                                      : owner_.usualDocumentMode());
}

void CWizardStartPanel::onNotify(Notifier notifier)
{
    const ItemId id = UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
    if (id == "pfst"_id || id == "exdc"_id || id == "sfst"_id)
        selectOption(id);
}

void CWizardStartPanel::onActivate()
{
    // Derived from the mode rather than from the last click, so the tick is right on the first
    // showing and on coming back. A mode of scan, for example, ticks "exdc".
    const ItemId radio = owner_.startsFromDocument() ? "exdc"_id
        : owner_.mode() == Mode::desktopApp          ? "pfst"_id
                                                     : "sfst"_id;
    UITCORE.setItemBooleanValue(findItem(radio), true);
    owner_.relayout();
}

// Read in both directions: onActivate looks up the radio button for the mode, and onNotify the
// mode for the radio button.
constexpr std::pair<ItemId, Mode> documentRadios[]
    = {{"crnt"_id, Mode::currentDocument}, {"selt"_id, Mode::chosenFile}, {"scan"_id, Mode::scan}};

void CExistingFormPanel::onActivate()
{
    if (owner_.chosenPath.hasPath())
        showPath(owner_.chosenPath);
    // chosenFile and scan are left alone, so such a choice survives a trip back to the start page
    // if no option is picked there. currentDocument is worked out anew and gives chosenFile when
    // no document is remembered.
    if (!owner_.startsFromDocument() || owner_.mode() == Mode::currentDocument)
        owner_.setMode(owner_.usualDocumentMode());
    for (const auto& [radio, mode] : documentRadios)
        if (mode == owner_.mode())
            UITCORE.setItemBooleanValue(findItem(radio), true);
    updateItems();
    owner_.relayout();
}

void CExistingFormPanel::updateItems()
{
    const bool choosesFile = owner_.mode() == Mode::chosenFile;
    UITCORE.setItemEnabled(findItem("brws"_id), choosesFile);
    UITCORE.setItemEnabled(findItem("crnt"_id), owner_.rememberedDoc != nullptr);
    // Only displays the name of the picked file; it can't be typed into.
    UITCORE.setItemEnabled(findItem("docn"_id), false);
    // While a file is to be chosen, Enter goes to the browse button. selectPanel calls
    // updateButtons, which makes "next" the default, before onActivate, so the setting made here
    // is the one that holds.
    UITCORE.setDefaultItem(owner_.dialog(), choosesFile ? "brws"_id : "next"_id);
}

void CExistingFormPanel::onNotify(Notifier notifier)
{
    const ItemId id = UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
    if (id == "brws"_id)
        return browse();
    for (const auto& [radio, mode] : documentRadios)
        if (radio == id) {
            owner_.setMode(mode);
            updateItems();
        }
}

void CExistingFormPanel::browse()
{
    constexpr std::int32_t openFilterPreference = 143;
    const FileType types[2] = {{.extension = "pdf", .typeCode = "PDF "_id}};
    // Both texts are kept in variables because the filter and the record hold only their handles,
    // which must stay valid until the file dialog has returned.
    const CAS::Text filterName = MakeUIStringText(IDS_CREATE_FORM_PDF_FILES);
    const CAS::Text buttonLabel = MakeUIStringText(IDS_CREATE_FORM_OPEN);
    // The PDF filter comes first, and the host's own filters are added behind it.
    std::vector<FileFilter> filters{{filterName.handle(), types, 2}};
    constexpr auto collect = [](const FileFilter* filter, void* list) {
        static_cast<std::vector<FileFilter>*>(list)->push_back(*filter);
        return true;
    };
    PeluView.enumOpenFilters(hostCallback<collect>(), &filters);

    // Filled in after the enumeration, because adding filters can move the vector's storage and
    // would leave an earlier data pointer dangling.
    FileDialogRecord record{.flags = FileDialogRecord::showFilters,
        .buttonLabel = buttonLabel.handle(),
        .initialFileSystem = CAS::Path{}.fileSystem(),
        .filters = filters.data(),
        .filterCount = filters.size()};
    auto filterIndex = static_cast<std::int16_t>(PeluView.getAppPref(openFilterPreference));
    const std::vector<CAS::Path> chosen = RunOpenFileDialog(record, &filterIndex);
    // Cancelling keeps the path picked before, if there was one.
    if (chosen.empty())
        return;
    browsedPath_ = chosen.front();
    showPath(browsedPath_);
}

void CExistingFormPanel::showPath(const CAS::Path& path)
{
    SetItemTextFromText(findItem("docn"_id), path.getNameAsText(CAS::PathName::text).handle());
}

// Settles chosenPath, and refuses to go on without a usable document. leaveLocatePage skips this
// check for a scan, which needs no file.
bool CExistingFormPanel::canLeave()
{
    // The view is asked for again here, and without a document in it the page simply stays, with
    // no alert.
    if (owner_.mode() == Mode::currentDocument) {
        const ViewDoc view = PeluView.getActiveViewDoc();
        const PDDoc document = view ? PeluView.getPDFDocument(view) : nullptr;
        if (document)
            owner_.chosenPath.fromFile(PDModel.getDocFile(document));
        return document != nullptr;
    }
    // An empty field means that nothing has been picked yet, which gets a message of its own.
    const CAS::Text shownPath = GetItemText(findItem("docn"_id));
    if (shownPath.isEmpty()) {
        ShowAlertByCode(nullptr, IDS_CREATE_FORM_EMPTY_FILE_PATH);
        return false;
    }
    // The picked file can have been moved or deleted since it was chosen.
    if (!browsedPath_.isFile()) {
        CAS::Text message = MakeUIStringText(IDS_CREATE_FORM_FILE_NOT_FOUND);
        message.replaceCString("%s", shownPath);
        ShowAlertText(nullptr, message);
        return false;
    }
    owner_.chosenPath = browsedPath_;
    return true;
}

void CCreateFormWizard::loadDescription(WizardDescription& description)
{
    CWizardDialog::loadDescription(description);
    // Set after the base has filled in the host's description, which would otherwise overwrite it.
    description.resourceId = 8000;
}

void CCreateFormWizard::initItems()
{
    // The base goes first because it sets up stepPane and the general texts. The lines after it
    // put this wizard's title and labels in their place and hide the step list and the help
    // button.
    CWizardDialog::initItems();
    SetDialogTextFromResource(dialog(), IDS_CREATE_FORM);
    setHelpRecord("PI_Forms_Adhoc_CreateForm");
    SetItemTextFromResource(item("prev"_id), IDS_CREATE_FORM_BACK);
    UITCORE.setDefaultItem(dialog(), "next"_id);
    UITCORE.setItemVisible(item("tihd"_id), false);
    UITCORE.setItemVisible(stepPane, false);
    UITCORE.setItemVisible(item(helpItemId), false);
    // Needed once more because the items hidden above change the layout that the base had worked
    // out.
    relayout();
}

// Takes the place of the base version without calling it: Back is hidden on the start page instead
// of disabled, and the Next label depends on the mode.
void CCreateFormWizard::updateButtons()
{
    UITCORE.setItemVisible(item("prev"_id), current != startIndex);
    SetDialogTextFromResource(
        dialog(), current == startIndex ? IDS_CREATE_FORM : IDS_CREATE_FORM_EXISTING);
    updateNextLabel();
    UITCORE.setDefaultItem(dialog(), "next"_id);
}

// On the start page the label tells whether another page follows or something is launched straight
// away, so it changes with each choice of mode. On the second page the mode plays no part.
void CCreateFormWizard::updateNextLabel()
{
    SetItemTextFromResource(item("next"_id),
        current != startIndex      ? IDS_CREATE_FORM_CONTINUE
            : startsFromDocument() ? IDS_CREATE_FORM_NEXT
                                   : IDS_CREATE_FORM_LAUNCH);
}

void CCreateFormWizard::setMode(Mode mode)
{
    mode_ = mode;
    updateNextLabel();
}

// Handles the buttons before the base can, since the base would step from page to page whatever
// the mode is. Back goes straight to selectPanel without asking canLeave, so a missing file
// doesn't keep the person on the second page.
void CCreateFormWizard::notify(Notifier notifier)
{
    const ItemId id = changedItem(notifier);
    if (id == "prev"_id && current == locateIndex)
        selectPanel(startIndex);
    else if (id == "next"_id && current == startIndex)
        leaveStartPage();
    else if (id == "next"_id && current == locateIndex)
        leaveLocatePage();
    else
        CWizardDialog::notify(notifier);
}

void CCreateFormWizard::leaveStartPage()
{
    if (startsFromDocument())
        return selectPanel(locateIndex);
    // Ends the dialog before anything is launched. The wizard object itself still exists, as it
    // belongs to RunCreateFormWizard, so mode_ can be read afterwards.
    finishAndDelete();
    if (mode_ == Mode::desktopApp)
        ScheduleDesktopAppLaunch();
    else if (WebLinkPriv)
        WebLinkPriv.openURL(
            nullptr, MakeUIStringText(IDS_CREATE_FORM_VELLHUB_GOURL).utf8().c_str(), 0, nullptr);
}

void CCreateFormWizard::leaveLocatePage()
{
    constexpr int cirrovaneForm = 3;
    if (mode_ != Mode::scan && !locate_.canLeave())
        return;
    finishAndDelete();
    if (mode_ == Mode::scan)
        return ScheduleScanForForm();
    // The pointer to a member is fine here because the path is copied before the call returns.
    if (mode_ == Mode::chosenFile)
        return ScheduleFormEditing(&chosenPath);
    // Only currentDocument gets this far. A document without a state, or one whose refreshed state
    // is cirrovaneForm, gets the warning instead of being edited.
    DocFormState* state = GetOpenDocuments().getDocStateForView(rememberedDoc);
    if (state && state->refreshState() != cirrovaneForm)
        ScheduleFormEditing(nullptr);
    else
        ScheduleRuraravoFormWarning();
}

}

void RunCreateFormWizard()
{
    // Can live on the stack because run is told to be modal and returns only after the dialog has
    // ended. The last argument has both pages built before the first is shown.
    CCreateFormWizard wizard;
    wizard.run(wizard.pages(), true, true);
}
