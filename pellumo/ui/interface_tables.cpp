/*
 * Fills the function tables through which plug-ins call the host. An entry is set either to one of
 * the host's functions or to a lambda without captures that adapts the arguments.
 * addInterfaceEntries only adds its share to a PeluViewTable builder that the caller has made,
 * while the install functions here make their own builders and gather entries from the other
 * modules first. Where the host has nothing to offer, some entries still get a function with a
 * fixed answer, so that a plug-in that calls them gets a defined reply. installInterfaceTables
 * runs the installers one after another.
 */
#include "pellumo/api/core_tool.h"
#include "pellumo/api/macintosh.h"
#include "pellumo/api/pdfr_priv.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/portfolios.h"
#include "pellumo/api/soap.h"
#include "pellumo/core/notifications.h"
#include "pellumo/cos/xml/cos_xml.h"
#include "pellumo/model/model.h"
#include "pellumo/net/net.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/tracker/addresses.h"
#include "pellumo/tracker/tracker_table.h"
#include "pellumo/ui/data_sets.h"
#include "pellumo/ui/desktop.h"
#include "pellumo/ui/dialog/dialog.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/distribution_wizard.h"
#include "pellumo/ui/host_commands.h"
#include "pellumo/ui/identity.h"
#include "pellumo/ui/image.h"
#include "pellumo/ui/pages/actions_page.h"
#include "pellumo/ui/pages/fields_panel.h"
#include "pellumo/ui/pages/preferences_dialog.h"
#include "pellumo/ui/pages/property_container.h"
#include "pellumo/ui/preferences.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/ui/views/views.h"
#include "pellumo/view/page_content.h"
#include "pellumo/view/text_finder.h"
#include "pellumo/view/view.h"
#include "system/user_cancel.h"

// The two macros are the parameters of table_builder.inc: the type of the table and the list of
// its entries. They are set anew before each inclusion, so each pair has to stay directly above
// its include.
#define PELU_TABLE_TYPE CoreToolTable
#define PELU_ENTRIES "pellumo/api/entries/CoreTool.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE MacintoshTable
#define PELU_ENTRIES "pellumo/api/entries/Macintosh.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE PDFRPrivTable
#define PELU_ENTRIES "pellumo/api/entries/PDFRPriv.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE PeluViewUserInterfaceTable
#define PELU_ENTRIES "pellumo/api/entries/PeluViewUserInterface.def"
#include "pellumo/core/table_builder.inc"
#include "pellumo/ui/authoring/edit_mode.h"

// Writes the entry's name once for both sides: SET(PeluView, newMenu) becomes
// table.set(PeluView.newMenu, newMenu). It needs a builder called table in scope and a host
// function of the very same name; where the names differ or arguments need adapting, the call is
// written out.
#define SET(Table, entry) table.set(Table.entry, entry)

namespace pellumo {
namespace ui {

void addInterfaceEntries(TableBuilder<PeluViewTable>& table)
{
    // Some of these functions are also called with builders of other table types further down. The
    // type of the builder picks the overload or instance, so a change for one table has to be made
    // in the right one.
    addWindowEntries(table);
    addFieldsPanelEntries(table);
    addCommandEntries(table);
    addAuthoringEntries(table);
    // Reports version 11.22. Both numbers are written without a test, so the caller has to pass
    // two valid pointers.
    table.set(PeluView.getProductVersion, [](std::int16_t* major, std::uint16_t* minor) {
        *major = 11;
        *minor = 22;
    });
    table.set(PeluView.getIdentityText,
        [](std::int32_t item) { return text::newTextFromString(getIdentity(item).c_str(), 2); });
    // Hands out a test together with the data to call it with. The test needs none, so the data is
    // set to null rather than left as the caller had it.
    table.set(PeluView.getCancelProc, [](void** clientData) -> TestProc {
        *clientData = nullptr;
        // Asks the system afresh at each call, so a long task can poll it and stop as soon as the
        // person cancels.
        return [](void*) { return os::checkUserCancel(); };
    });
    SET(PeluView, acquireMenuByName);
    SET(PeluView, acquireMenuItem);
    SET(PeluView, addMenuItem);
    table.set(PeluView.alert, [](const char* message) { showNote(message); });
    SET(PeluView, chooseFolderDialog);
    SET(PeluView, copyMenuItem);
    SET(PeluView, detachMenuItem);
    SET(PeluView, executeMenuItem);
    SET(PeluView, formatDateString);
    SET(PeluView, formatDateText);
    SET(PeluView, getActiveTool);
    SET(PeluView, getAlertChoice);
    // The same function also answers getUIEncoding below, so the two entries can't disagree.
    table.set(PeluView.getAppEncoding, getUIEncoding);
    SET(PeluView, getAppLanguage);
    SET(PeluView, getAppPref);
    SET(PeluView, getBoolPref);
    SET(PeluView, getFileDisplayName);
    SET(PeluView, getFolderPath);
    SET(PeluView, getIntPref);
    SET(PeluView, getMenuItemIndex);
    SET(PeluView, getMenubar);
    SET(PeluView, getLocaleName);
    // This host converts no other kinds of files.
    table.set(PeluView.openDocFallback, [](Path, FileSystem) -> PDDoc { return nullptr; });
    SET(PeluView, getPrefTable);
    table.set(PeluView.getPrefText, getPrefText);
    // The same test by which getCommandViewDoc decides to answer null, so both entries agree on
    // when a document is gone.
    table.set(PeluView.isViewDocUnusable, view::isViewDocDead);
    SET(PeluView, getProgressMonitor);
    SET(PeluView, getStringPref);
    SET(PeluView, getToolByType);
    SET(PeluView, getToolType);
    SET(PeluView, getToolbar);
    SET(PeluView, getToolbarButton);
    SET(PeluView, createToolbar);
    SET(PeluView, newToolbarButton);
    SET(PeluView, addToolbarButton);
    SET(PeluView, setButtonTooltip);
    SET(PeluView, getUIEncoding);
    SET(PeluView, getViewDocActiveTool);
    SET(PeluView, getViewDocWindow);
    SET(PeluView, isMenuItemEnabled);
    SET(PeluView, newImageFromStreams);
    SET(PeluView, newMenu);
    SET(PeluView, newMenuItem);
    SET(PeluView, openFileDialog);
    SET(PeluView, popUpMenu);
    SET(PeluView, releaseMenu);
    SET(PeluView, releaseMenuItem);
    SET(PeluView, selectWindow);
    SET(PeluView, setActiveTool);
    SET(PeluView, setAlertChoice);
    SET(PeluView, setAppPref);
    SET(PeluView, setButtonEnabledTest);
    SET(PeluView, setButtonExecuteProc);
    SET(PeluView, setButtonLabel);
    SET(PeluView, setButtonMarkedTest);
    SET(PeluView, setButtonVisibleTest);
    SET(PeluView, setMenuItemEnabledTest);
    SET(PeluView, setMenuItemExecute);
    SET(PeluView, setMenuItemMarkedTest);
    SET(PeluView, setMenuItemTitle);
    SET(PeluView, setMenuItemVisibleTest);
    SET(PeluView, showSelectionProperties);
    SET(PeluView, splitFileName);
    SET(PeluView, showAlert);
}

}

using namespace ui;

namespace {

// SET finds functions of the ui namespace from here on only through the using directive above, as
// this code stands outside of it.
void installCoreToolTable()
{
    TableBuilder<CoreToolTable> table{0xB0000};
    model::addModelEntries(table);
    view::addFinderEntries(table);
    addSupportEntries(table);
    addAuthoringEntries(table);
    cos::addXMLEntries(table);
    // Null for any document: nothing is ever put in its place.
    table.set(CoreTool.getSubstituteDoc, [](PDDoc) { return PDDoc{}; });
    net::addNetEntries(table);
    // The record lives only for this call and merely borrows the message. With the OK button alone
    // there is no choice to report, so the entry returns nothing.
    table.set(CoreTool.showAlertText, [](std::int32_t icon, HostText message) {
        AlertRecord alert{.icon = icon, .message = message, .buttonSet = AlertRecord::ok};
        showAlert(&alert);
    });
    SET(CoreTool, acquireHostTable);
    SET(CoreTool, checkFileHeader);
    SET(CoreTool, getCurrentTimeRec);
    SET(CoreTool, getFileSourceDoc);
    SET(CoreTool, hasFileSourceDoc);
    SET(CoreTool, isBehaviorSwitchOn);
    SET(CoreTool, parseDateText);
    SET(CoreTool, parseDefaultStyle);
    SET(CoreTool, queryServiceSupport);
    SET(CoreTool, parseRichTextXML);
    SET(CoreTool, writeRichTextXML);
    SET(CoreTool, richTextToSpans);
    SET(CoreTool, spansToPlainText);
    SET(CoreTool, spansToRichText);
    SET(CoreTool, getFrameworkProc);
    table.set(CoreTool.getSmoothingFlags, [] { return std::uint16_t{0}; });
    table.set(CoreTool.registerPageContentProvider, view::registerPageContentProvider);
    table.set(CoreTool.unregisterPageContentProvider, view::unregisterPageContentProvider);
    // This entry stands under a name of its own and not as a member of CoreTool, so SET can't
    // express it. The same goes for getCommandParams, setWorkflowProviderProcs and
    // openInternalURL.
    table.set(setPaperPages, view::setPaperPages);
    // Adapts the plug-in's five arguments to the registry's four; the last number is dropped. The
    // routine is kept with its client data, so both must remain usable for as long as
    // notifications can arrive.
    table.set(CoreTool.registerNotification,
        [](CoreToolNotification number, ExtensionID extension, TableRoutine proc, void* clientData,
            std::int32_t) { coreToolNotifications().add(number, extension, proc, clientData); });
}

void installUserInterfaceTable()
{
    TableBuilder<PeluViewUserInterfaceTable> table{0xA0000};
    view::addViewEntries(table);
    net::addNetEntries(table);
    addWindowEntries(table);
    addDialogEntries(table);
    addViewServiceEntries(table);
    addPropertyEntries(table);
    addActionsPageEntries(table);
    addFieldsPanelEntries(table);
    addAuthoringEntries(table);
    addPreferencesEntries(table);
    // The document plays no part: the monitor is the one that PeluView.getProgressMonitor gives.
    table.set(PeluViewUserInterface.getDocProgressMonitor,
        [](ViewDoc, void** clientData) { return getProgressMonitor(clientData); });
    // Bars and menus ask what they show each time that they are looked at.
    table.set(PeluViewUserInterface.updateDocumentUI, [](ViewDoc, bool) {});
    // Sizes are taken as they are: a caller that multiplies 16 by this factor still gets 16.
    table.set(PeluViewUserInterface.getScaleFactor, [] { return 1.0; });
    table.set(Portfolio.refreshPortfolioView, model::keepRowsInPlace);
    // The name is copied into the image's own string, so the caller's buffer may go afterwards. A
    // null image is passed over, but the name itself must not be null.
    table.set(PeluViewUserInterface.setImageName, [](HostImage image, const char* name) {
        if (image)
            image->name = name;
    });
    // Only the code decides what is reported; the document and the text that come with it are
    // ignored.
    table.set(PeluViewUserInterface.reportDocError,
        [](PDDoc, std::int32_t code, const char*) { reportError(code); });
    table.set(PeluViewUserInterface.isLookUpAvailable, [] { return person().lookUp != nullptr; });
    // Tests for itself whether there is a lookup, since a plug-in may call it without asking
    // isLookUpAvailable first. Without one the word is dropped silently.
    table.set(PeluViewUserInterface.lookUpWord, [](HostText word) {
        if (person().lookUp)
            person().lookUp(toUTF8(word));
    });
    // Reads the preference at each call, so a change takes effect at the next question; if it was
    // never set, the answer is false.
    table.set(PeluViewUserInterface.isModelessUIRestricted,
        [] { return getBoolPref("General", "ModalDialogsOnly", false); });
    SET(PeluViewUserInterface, getDecimalSeparator);
    // Opens nothing, but keeps the path in fileHandedToDesktop, where each call replaces the one
    // before. A null path leaves an empty string there.
    table.set(PeluViewUserInterface.openFile,
        [](FileSystem, Path path) { fileHandedToDesktop = path ? path->file.string() : ""; });
    SET(PeluViewUserInterface, newAttributedStringFromRichValue);
    SET(PeluViewUserInterface, readPasteboardRichText);
    SET(PeluViewUserInterface, afterFieldDetection);
    SET(PeluViewUserInterface, canEditFieldProperties);
    SET(PeluViewUserInterface, canOpenFormEditing);
    SET(PeluViewUserInterface, cancelDeferredCall);
    SET(PeluViewUserInterface, commitPrefTable);
    SET(PeluViewUserInterface, deferCall);
    SET(PeluViewUserInterface, getFormEditMode);
    SET(PeluViewUserInterface, getIconByName);
    SET(PeluViewUserInterface, getPanel);
    SET(PeluViewUserInterface, getStringById);
    SET(PeluViewUserInterface, getTaskMenu);
    SET(PeluViewUserInterface, getTaskMenuItem);
    SET(PeluViewUserInterface, getToolFlag);
    SET(PeluViewUserInterface, getUIColor);
    SET(PeluViewUserInterface, getInputScript);
    SET(PeluViewUserInterface, getViewPDFDocument);
    SET(PeluViewUserInterface, hideTooltip);
    SET(PeluViewUserInterface, isAnnotSelected);
    SET(PeluViewUserInterface, isDocumentView);
    SET(PeluViewUserInterface, leaveAuthoringUI);
    SET(PeluViewUserInterface, leaveFormEditMode);
    SET(PeluViewUserInterface, loadLocalizedString);
    SET(PeluViewUserInterface, loadResourceData);
    SET(PeluViewUserInterface, offerDataEntrySupport);
    SET(PeluViewUserInterface, offerLanguageSupport);
    SET(PeluViewUserInterface, publishDataChange);
    SET(PeluViewUserInterface, registerToolbarBuilder);
    SET(PeluViewUserInterface, scheduleCallback);
    SET(PeluViewUserInterface, setDocMessageBarState);
    SET(PeluViewUserInterface, setFormEditMode);
    SET(PeluViewUserInterface, setIntPref);
    SET(PeluViewUserInterface, setMenuItemIcon);
    SET(PeluViewUserInterface, setBoolPref);
    SET(PeluViewUserInterface, setPrefTable);
    table.set(PeluViewUserInterface.setPrefText, setPrefText);
    // Each window shows its own document.
    table.set(PeluViewUserInterface.hasDisplayedPDDoc, [](ViewDoc) { return false; });
    // Gives the window's own document, in keeping with the false above, so a caller that doesn't
    // ask hasDisplayedPDDoc first still gets the right one.
    table.set(PeluViewUserInterface.getDisplayedPDDoc, view::getPDFDocument);
    SET(PeluViewUserInterface, setStringPref);
    SET(PeluViewUserInterface, showDataSetEntry);
    table.set(setWorkflowProviderProcs, setWorkflowProcs);
    table.set(openInternalURL, [](const char* address) { tracker::openInternalAddress(address); });
    SET(PeluViewUserInterface, showTooltip);
    SET(PeluViewUserInterface, showWidgetMessage);
    SET(PeluViewUserInterface, subscribeDataChange);
    SET(PeluViewUserInterface, unsubscribeDataChange);
    // Goes to a registry apart from that of CoreTool, so the same number in both tables means two
    // separate notifications.
    table.set(PeluViewUserInterface.registerNotification,
        [](InterfaceNotification number, ExtensionID extension, TableRoutine proc, void* clientData,
            std::int32_t) { interfaceNotifications().add(number, extension, proc, clientData); });
}

}

// Defined from outside the ui namespace with its qualified name, so it has to be declared there
// already. The tables exist for plug-ins only once this has run.
void ui::installInterfaceTables()
{
    installCoreToolTable();
    installUserInterfaceTable();
    installDialogTable();
    installReviewTable();
    tracker::installTrackerTables();
    // Plug-ins will not load without these two, though they call next to nothing of them.
    TableBuilder<MacintoshTable>{0x20002};
    // The builder is a temporary that is gone at the end of the statement. Its one entry therefore
    // has to be set in the same expression.
    TableBuilder<PDFRPrivTable>{0xA0000}.set(
        PDFRPriv.isSignatureDocument, [](PDDoc) { return false; }); // nobody sends such
}

}
