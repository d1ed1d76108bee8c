/*
 * Declares the routines behind the host's menus, toolbars, tools, dialogs, preferences and
 * document windows as free functions. They work on handles that one routine returns and the next
 * one takes, and a search that finds no toolbar, button or tool answers with null. What a plug-in
 * wants called back is passed as a routine together with its client data. The install and add
 * routines at the end of the groups put such functions into the tables that plug-ins use.
 */
#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/uitcore.h"
#include "pellumo/core/tables.h"

#include <cstdint>

// The host's user interface without pixels, as the host's own code uses it. What each routine does
// stands in pellumo/api/entries/. How tests and the program play the person's part stands in
// pellumo/ui/menus.h, pellumo/ui/dialogs.h and pellumo/ui/hands.h.

namespace os {
// Declared and not included: bundleOf returns a reference, for which the name of the type is
// enough.
struct Bundle;
}

namespace pellumo::ui {

// Menus, toolbars and tools.
Menubar getMenubar();
Menu acquireMenuByName(Menubar menubar, const char* name);
MenuItem acquireMenuItem(Menubar menubar, const char* name);
MenuItem newMenuItem(HostText title, const char* name, Menu submenu, bool longMenusOnly,
    char shortcut, std::uint16_t modifiers, HostImage icon, ExtensionID extension);
MenuItem copyMenuItem(MenuItem item);
Menu newMenu(HostText title, const char* name, ExtensionID extension);
Menu holdMenu(Menu menu); // until releaseMenu
void popUpMenu(PageView pageView, Menu menu, std::int32_t x, std::int32_t y);
void addMenuItem(Menu menu, MenuItem item, std::int32_t position);
void detachMenuItem(Menu menu, MenuItem item);
std::int32_t getMenuItemIndex(Menu menu, MenuItem item);
void releaseMenu(Menu menu);
void releaseMenuItem(MenuItem item);
void setMenuItemTitle(MenuItem item, HostText title);
void setMenuItemIcon(MenuItem item, HostImage icon);
void setMenuItemExecute(MenuItem item, ExecuteProc proc, void* clientData);
void setMenuItemEnabledTest(MenuItem item, TestProc proc, void* clientData);
void setMenuItemMarkedTest(MenuItem item, TestProc proc, void* clientData);
void setMenuItemVisibleTest(MenuItem item, TestProc proc, void* clientData);
bool isMenuItemEnabled(MenuItem item);
void executeMenuItem(MenuItem item);
Menu getTaskMenu(const char* name);
MenuItem getTaskMenuItem(Menu menu, const char* name);
// Null if no toolbar has the name. Toolbars are not removed, so the handle can be kept.
Toolbar getToolbar(const char* name);
// Compares the button's name, not its label, and finds hidden buttons too. A null toolbar gives
// null.
ToolbarButton getToolbarButton(Toolbar toolbar, Atom name);
// Null if the name is taken, and the toolbar that has it stays as it is. The title is not used.
Toolbar createToolbar(const char* name, HostText title);
// The button is on no toolbar, and so cannot be found by name, until addToolbarButton has put it
// on one. The image is not used.
ToolbarButton newToolbarButton(Atom name, HostImage image);
// Puts a new button at the end of the toolbar. A button that has its place already does not move,
// so it is on one toolbar at most.
void addToolbarButton(Toolbar toolbar, ToolbarButton button);
// The characters are copied, so the text may change or go afterwards. Null empties the tooltip.
void setButtonTooltip(ToolbarButton button, HostText text);
void setButtonLabel(ToolbarButton button, HostText label);
// Replaces the routine and the data set before. The data is kept as a bare pointer and has to live
// as long as the button may be pressed.
void setButtonExecuteProc(ToolbarButton button, ExecuteProc proc, void* clientData);
// Asked when the button is about to be pressed and when its toolbar is described, so the answer
// may change between two calls.
void setButtonEnabledTest(ToolbarButton button, TestProc proc, void* clientData);
void setButtonMarkedTest(ToolbarButton button, TestProc proc, void* clientData);
// A hidden button cannot be pressed, is left out of the description of its toolbar and is not
// found by what a person would call it.
void setButtonVisibleTest(ToolbarButton button, TestProc proc, void* clientData);
// The builder does not run within this call but is handed to deferCall, so the plug-in can finish
// its start first.
void registerToolbarBuilder(void (*builder)(void* clientData), void* clientData);
// Null for a type that no tool has. Types are compared as atoms, so the name has to be interned
// first.
Tool getToolByType(Atom type);
// Atom::none for null, so the result of getToolByType can be passed on unchecked.
Atom getToolType(Tool tool);
Tool getActiveTool();
// The document makes no difference: the answer is that of getActiveTool.
Tool getViewDocActiveTool(ViewDoc document);
// Null and the tool that is active already are ignored without a notification. The second argument
// is not used, so a tool is not remembered beyond the run.
void setActiveTool(Tool tool, bool persistent);
// Whether presses on a form field go to the tool instead of the field, as with the tools that
// create fields; false for null.
bool getToolFlag(Tool tool);

// Alerts and dialogs.
std::int32_t showAlert(AlertRecord* alert);
std::int32_t getAlertChoice(const char* key);
void setAlertChoice(const char* key, std::int32_t choice);
bool openFileDialog(FileDialogRecord* record, FileSystem* fileSystem, Path** paths,
    std::uint16_t* count, std::int16_t* chosenFilter);
bool saveFileDialog(
    FileDialogRecord* record, FileSystem* fileSystem, Path* path, std::int16_t* chosenFilter);
bool chooseFolderDialog(FileDialogRecord* record, FileSystem* fileSystem, Path* path);
const ProgressMonitor* getProgressMonitor(void** clientData);
void showWidgetMessage(ViewDoc document, Atom subtype, const char* name, const char* message);
void offerLanguageSupport(PDDoc document, std::int32_t kind, HostText message, bool ask);
void offerDataEntrySupport(PDDoc document, std::int32_t kind, bool quiet);

// Preferences.
bool getBoolPref(const char* section, const char* key, bool fallback);
std::int32_t getIntPref(const char* section, const char* key, std::int32_t fallback);
char* getStringPref(const char* section, const char* key);
void setBoolPref(const char* section, const char* key, bool value);
void setStringPref(const char* section, const char* key, char* value);
void setIntPref(const char* section, const char* key, std::int32_t value);
std::intptr_t getAppPref(std::int32_t preference);
void setAppPref(std::int32_t preference, std::intptr_t value);
HostCab getPrefTable(const char* table, const char* section);
void setPrefTable(const char* table, const char* section, HostCab values);
// Takes no section, so it concerns the table as a whole and not the values of a single
// setPrefTable.
void commitPrefTable(const char* table);

// Files and folders, languages and dates as people see them.
std::int32_t getFolderPath(
    std::int32_t scope, std::int32_t kind, bool create, FileSystem* fileSystem, Path* path);
void splitFileName(FileSystem fileSystem, Path path, const KnownExtensions* extensions, char** name,
    char** extension);
bool getFileDisplayName(FileSystem fileSystem, Path path, const KnownExtensions* extensions,
    HostText text, char** name);
const char* getAppLanguage();
bool getLocaleName(LocaleQuery* query);
std::int32_t getUIEncoding();
char16_t getDecimalSeparator();
char* formatDateString(const HostTimeRec* time);
void formatDateText(const HostTimeRec* time, HostText text);
bool parseDateText(const char* text, HostTimeRec* time);
void getCurrentTimeRec(HostTimeRec* time);

// Windows of documents, and what they show beside the pages.
Window getViewDocWindow(ViewDoc document);
void selectWindow(Window window);
bool isDocumentView(ViewDoc document);
PDDoc getViewPDFDocument(ViewDoc document);
Panel getPanel(ViewDoc document, const char* name);
void setDocMessageBarState(ViewDoc document, bool shown, bool atOnce);
void showTooltip(PageView pageView, HostText text, std::int32_t delay);
void hideTooltip(PageView pageView, std::int32_t delay, bool now);
void showDataSetEntry(ViewDoc dataSet, const HostNameRecord& entry);

// Form-edit mode.
bool canOpenFormEditing(ViewDoc document, bool showAlerts, std::int32_t kind);
bool getFormEditMode(ViewDoc document, std::uint16_t* mode);
void setFormEditMode(ViewDoc document, std::uint16_t mode);
void leaveFormEditMode(ViewDoc document);
void leaveAuthoringUI(ViewDoc document, bool quiet);
bool isAnnotSelected(ViewDoc document, PDAnnot annotation);
bool canEditFieldProperties(ViewDoc document);
void showSelectionProperties(ViewDoc document);
void afterFieldDetection(ViewDoc document, bool quiet);

// Routines that run once, later, and changes that others are told of.
void deferCall(void (*routine)(void*), void* clientData);
void scheduleCallback(void (*routine)(void*), void* clientData, std::int32_t delay);
// deferCall returns no handle, so a waiting call is known by its routine and client data together;
// both must be the ones it was deferred with.
void cancelDeferredCall(void (*routine)(void*), void* clientData);
void publishDataChange(Atom channel, const char* name, const char* section, bool flag);
void subscribeDataChange(
    Atom channel, const char* name, DataChangeReceiver receiver, bool flag, void* clientData);
// Takes no flag: a subscription is named by channel, name, receiver and client data, and the flag
// given to subscribeDataChange does not tell two of them apart.
void unsubscribeDataChange(
    Atom channel, const char* name, DataChangeReceiver receiver, void* clientData);

// Resources of the plug-in's bundle.
const os::Bundle& bundleOf(const ResourceContext* context); // the host's own for null
bool loadLocalizedString(const ResourceContext* context, const char* key, HostText text);
void* loadResourceData(
    const ResourceContext* context, std::uint32_t type, std::int32_t id, std::int32_t* length);
void getStringById(std::int32_t id, HostText text);
HostImage newImageFromStreams(
    std::int32_t kind, const ImageStateStream* states, std::int32_t count);
HostImage getIconByName(const char* name);
HostColor getUIColor(std::int32_t index);
std::int32_t getInputScript();

// What CoreTool adds to other tables.
HostTable acquireHostTable(Atom name, std::uint32_t version);
bool checkFileHeader(const char* bytes, std::int32_t count, const char* marker);
bool isBehaviorSwitchOn(const char* name, bool fallback);
bool queryServiceSupport();
FrameworkLookup getFrameworkProc();
bool hasFileSourceDoc(PDDoc document);
PDDoc getFileSourceDoc(PDDoc document);

// Rich text: XHTML, and the same as spans of one style each.
HostCab parseDefaultStyle(HostText style);
// The spans go into a cabinet that the caller brings, which leaves the result free to say whether
// the text could be read.
bool parseRichTextXML(HostText xml, HostCab spans);
HostText writeRichTextXML(HostCab spans);
HostCab richTextToSpans(HostText richText, HostCab defaultStyle);
HostText spansToPlainText(HostCab spans);
HostText spansToRichText(HostCab spans, HostCab defaultStyle, std::int32_t flags);
void readPasteboardRichText(HostCab spans);
char* newAttributedStringFromRichValue(HostCab spans);

// Puts menus, tools, dialogs and preferences into the table that documents and pages share with
// them.
void addInterfaceEntries(TableBuilder<PeluViewTable>& table);

void installInterfaceTables();

}
