/*
 * Registers a record of callbacks with the host and answers them: which items and tools are
 * covered, which tabs the inspector has and shows, what the property bar displays, and whether any
 * of it may be changed. Callbacks that depend on the selected widgets take a fresh Selection from
 * the view and judge by that. createPanels has to run for an inspector before updateInspector,
 * because it records the panel ids by which tabs are shown or hidden. Likewise createPropertyBar
 * attaches the FormsPropertyBar that updateBar later fetches from the host and fills.
 */
#include "forms/tools/authoring/properties/property_handler.h"

#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/service_fields.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/tools/authoring/editmode/edit_selection.h"
#include "forms/tools/authoring/editmode/widget_action_triggers.h"
#include "forms/tools/authoring/fieldspanel/fields_panel.h"
#include "forms/tools/authoring/properties/general_values.h"
#include "forms/tools/authoring/properties/property_bar.h"
#include "forms/tools/dialogs/properties/panels.h"
#include "pellumo/api/actions_panel.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

// What is selected, as far as that decides which tabs there are.
struct Selection {
    explicit Selection(ViewDoc view);

    std::int32_t count() const { return static_cast<std::int32_t>(widgets.size()); }
    // False for an empty selection whenever a real type is asked for, because type is then still
    // Atom::none although uniform is true.
    bool areAll(Atom wanted) const { return uniform && type == wanted; }
    bool isOne(Atom wanted) const { return count() == 1 && type == wanted; }
    // Format, validation and calculation belong to a single field, so two text fields together
    // don't qualify.
    bool hasScriptedValue() const
    {
        return (isOne("Tx"_atom) || isOne("ComboBox"_atom)) && !isSivorn;
    }
    bool isKeptBySignature() const;
    std::int32_t getLockState() const;
    // Locked, signed, or in a document whose fields may not be changed.
    bool isUnchangeable() const;

    const ViewDoc view;
    const std::vector<PDAnnot> widgets;
    Atom type = Atom::none; // of the first one's field
    bool uniform = true;
    const bool isSivorn;
};

Selection::Selection(ViewDoc view)
    : view(view)
    , widgets(GetSelectedWidgets(view))
    , isSivorn(IsSivornFormView(view))
{
    // The loop variable is a reference so that the first element can be told by its address. Its
    // field sets type, and the first annotation that differs ends the loop: a text field followed
    // by a check box leaves type at "Tx" and uniform false. An annotation without a field resets
    // type to Atom::none and also ends it.
    for (const PDAnnot& annotation : widgets) {
        const CPDField* field = GetFieldFromAnnot(annotation, PeluView.getPDFDocument(view));
        if (!field)
            type = Atom::none;
        else if (&annotation == widgets.data())
            type = field->getType();
        uniform = field && field->getType() == type;
        if (!uniform)
            break;
    }
}

// One such field is enough for the whole selection. Annotations without a field don't count.
bool Selection::isKeptBySignature() const
{
    return std::ranges::any_of(widgets, [&](PDAnnot annotation) {
        CPDField* field = GetFieldFromAnnot(annotation, PeluView.getPDFDocument(view));
        return field && IsKeptBySignature(*field);
    });
}

std::int32_t Selection::getLockState() const
{
    return PeluViewUserInterface.getWidgetsLockState(view, widgets.data(), count());
}

bool Selection::isUnchangeable() const
{
    // Any of the three is enough. Only the lowest bit of the lock state is looked at here, whereas
    // updateInspector passes the whole value to the host.
    return (getLockState() & 1) || isKeptBySignature() || !CanEditFormFields(nullptr, view);
}

// In the order of the tabs. The row without a tab of ours stands for the host's Actions.
const struct Tab {
    // A row's position is also its index in panelIds_, so createPanels and updateInspector must
    // both go by this table. A new tab needs only a new row, placed where the tab should stand.
    NewPropertyPanel* create;
    bool (*isShown)(const Selection&);
} tabs[] = {
    {NewGeneralPanel, [](const Selection&) { return true; }},
    {NewAppearancePanel, [](const Selection& s) { return s.type != "Barcode"_atom; }},
    {NewPositionPanel, [](const Selection&) { return true; }},
    {NewTextOptionsPanel, [](const Selection& s) { return s.areAll("Tx"_atom); }},
    {NewComboBoxOptionsPanel, [](const Selection& s) { return s.areAll("ComboBox"_atom); }},
    {NewListBoxOptionsPanel, [](const Selection& s) { return s.areAll("ListBox"_atom); }},
    {NewButtonOptionsPanel, [](const Selection& s) { return s.areAll("Button"_atom); }},
    {NewCheckBoxOptionsPanel, [](const Selection& s) { return s.areAll("CheckBox"_atom); }},
    {NewRadioButtonOptionsPanel, [](const Selection& s) { return s.areAll("RadioButton"_atom); }},
    {NewBarcodeOptionsPanel, [](const Selection& s) { return s.isOne("Barcode"_atom); }},
    {nullptr, [](const Selection& s) { return !s.isSivorn; }},
    {NewFormatPanel, [](const Selection& s) { return s.hasScriptedValue(); }},
    {NewValidatePanel, [](const Selection& s) { return s.hasScriptedValue(); }},
    {NewCalculatePanel, [](const Selection& s) { return s.hasScriptedValue(); }},
    {NewSelectionChangePanel, [](const Selection& s) { return s.isOne("ListBox"_atom); }},
    {NewSignedPanel, [](const Selection& s) { return s.isOne("Sig"_atom); }},
    {NewBarcodeValuePanel, [](const Selection& s) { return s.isOne("Barcode"_atom); }},
    {NewBarcodeSecurityPanel, [](const Selection&) { return false; }}, // no setting turns it on
};

struct Captions {
    const char* type;
    std::int32_t inspector;
    std::int32_t toolbar;
};

// A type without a row, Atom::none included, gets the general captions, so the bar has a title
// even when the active tool makes no field.
Captions captionsOf(Atom type)
{
    constexpr Captions all[] = {
        {"Tx", IDS_CAPTION_TEXT, IDS_TOOLBAR_CAPTION_TEXT},
        {"ComboBox", IDS_CAPTION_COMBOBOX, IDS_TOOLBAR_CAPTION_COMBOBOX},
        {"ListBox", IDS_CAPTION_LISTBOX, IDS_TOOLBAR_CAPTION_LISTBOX},
        {"Button", IDS_CAPTION_BUTTON, IDS_TOOLBAR_CAPTION_BUTTON},
        {"CheckBox", IDS_CAPTION_CHECKBOX, IDS_TOOLBAR_CAPTION_CHECKBOX},
        {"RadioButton", IDS_CAPTION_RADIOBUTTON, IDS_TOOLBAR_CAPTION_RADIOBUTTON},
        {"Sig", IDS_CAPTION_SIGNATURE, IDS_TOOLBAR_CAPTION_SIGNATURE},
        {"Barcode", IDS_CAPTION_BARCODE, IDS_TOOLBAR_CAPTION_BARCODE},
    };
    for (const Captions& each : all)
        if (Core.atomFromString(each.type) == type)
            return each;
    return {"", IDS_CAPTION_NONE, IDS_TOOLBAR_CAPTION_NONE};
}

CAS::Text inspectorCaption(const Selection& selection)
{
    return MakeUIStringText(
        selection.uniform ? captionsOf(selection.type).inspector : IDS_CAPTION_MULTIPLE);
}

// Callers use the result without a null test and rely on the allocation to raise when it fails.
template <class Item> Item* newHostArray(std::size_t count)
{
    return static_cast<Item*>(AllocZeroedOrRaise(count, sizeof(Item)));
}

// Describes the selected widgets and their possible triggers in a record for the host's own panel.
// The record, its two arrays and the released titles are handed over with the last call; nothing
// here keeps or frees them.
void LoadActionsPanel(const Selection& selection, PropertyContainer inspector)
{
    PropertyPageRecord* panel = PeluViewUserInterface.getPanelRecord(inspector, "Actions"_atom);
    if (!panel || selection.widgets.empty())
        return;
    const auto triggers = GetWidgetActionTriggers();
    // The counts come from the same containers that size the arrays, and both arrays are filled
    // completely below, before the host sees the record.
    auto* record
        = new (newHostArray<ActionsPanelRecord>(1)) ActionsPanelRecord{.document = selection.view,
            .annotations = newHostArray<CosObj>(selection.widgets.size()),
            .annotationCount = selection.count(),
            .triggers = newHostArray<ActionsPanelRecord::Trigger>(triggers.size()),
            .triggerCount = static_cast<std::int32_t>(triggers.size()),
            .editable = !selection.isUnchangeable()};
    std::ranges::transform(selection.widgets, record->annotations, PDModel.getAnnotCosObj);
    std::ranges::transform(triggers, record->triggers, [](const WidgetActionTrigger& each) {
        // release detaches the title from its temporary text, which would otherwise take the
        // string with it at the end of the statement.
        return ActionsPanelRecord::Trigger{each.trigger, MakeUIStringText(each.title).release()};
    });
    PeluViewUserInterface.loadActionsPanel(panel, inspector, record);
}

// The other panels are loaded when they come to the front.
void loadFrontPanel(const Selection& selection, PropertyContainer inspector)
{
    // A panel of ours is tried first. The host's Actions tab isn't a CFieldPropertyPanel, so it is
    // recognised by its page id.
    PropertyPageRecord* front = PeluViewUserInterface.getCurrentPanelRecord(inspector);
    if (CFieldPropertyPanel* panel = CFieldPropertyPanel::getCurrentPanel(inspector)) {
        panel->setWidgets(selection.view, selection.widgets);
        // Locking follows setWidgets, so that it has the last word on whether the freshly filled
        // items can be changed.
        if (selection.isUnchangeable())
            panel->lockItems(true);
    } else if (front && front->getPageId(front) == "Actions"_atom) {
        LoadActionsPanel(selection, inspector);
    }
}

// The host holds the addresses of this object and of record_, which is why copying is forbidden.
// The callbacks that need panelIds_ get the object back as their first argument; the others work
// from the view, inspector or bar they are handed.
class CWidgetPropertyHandler {
public:
    CWidgetPropertyHandler();
    CWidgetPropertyHandler(const CWidgetPropertyHandler&) = delete;
    CWidgetPropertyHandler& operator=(const CWidgetPropertyHandler&) = delete;

private:
    static void fillInterests(void*, HostCab interests);
    static void createPanels(void* self, ViewDoc, PropertyContainer inspector);
    static void updateForSelection(void* self, ViewDoc, PropertyContainer, PropertyBar);
    static void onPanelActivated(void*, ViewDoc view, PropertyContainer inspector, Atom);
    static void setSelectionLocked(void*, ViewDoc, PropertyContainer, PropertyBar, bool locked);
    static std::uint32_t getSelectionState(void*, ViewDoc view);
    static void createPropertyBar(void*, ViewDoc view, PropertyBar bar);
    static void destroyPropertyBar(void*, PropertyBar bar);

    void updateInspector(const Selection& selection, PropertyContainer inspector) const;
    static void updateBar(const Selection& selection, PropertyBar bar);

    PropertyHandlerRecord record_;
    // Parallel to tabs. An entry stays Atom::none if no panel was made for its row, as when the
    // host offers no Actions panel.
    Atom panelIds_[std::size(tabs)] = {}; // the inspector owns the tabs
};

std::unique_ptr<CWidgetPropertyHandler> handler;

CWidgetPropertyHandler::CWidgetPropertyHandler()
    : record_{.clientData = this,
        .fillInterests = hostCallback<fillInterests>(),
        .updateForSelection = hostCallback<updateForSelection>(),
        .createPanels = hostCallback<createPanels>(),
        .createPropertyBar = hostCallback<createPropertyBar>(),
        .destroyPropertyBar = hostCallback<destroyPropertyBar>(),
        .onPanelActivated = hostCallback<onPanelActivated>(),
        .setSelectionLocked = hostCallback<setSelectionLocked>(),
        .getSelectionState = hostCallback<getSelectionState>(),
        .name = "Widget"_atom}
{
    // Filled before registration, so that the ids are in order by the time the host can call back.
    std::ranges::fill(panelIds_, Atom::none);
    PeluViewUserInterface.registerPropertyHandler(&record_);
}

void CWidgetPropertyHandler::fillInterests(void*, HostCab interests)
{
    // Builds one list of atoms and moves it into the host's cab under the given key. The host's
    // cab itself is only borrowed.
    const auto put = [&](const char* key, std::initializer_list<const char*> names) {
        CAS::Cab list = CAS::Cab::create();
        for (const char* name : names)
            ASExtra.putCabAtom(list.handle(), nullptr, Core.atomFromString(name));
        CAS::Cab::borrow(interests).putCab(key, std::move(list));
    };
    put("Treeview", {"Widget"});
    put("Annots", {"Widget"});
    put("Tools",
        {"Button", "CheckBox", "ComboBox", "ListBox", "RadioButton", "Sig", "Tx", "Barcode",
            "ZqSig", "ZqSigBlock", "ZqInitial", "ZqTitle", "ZqCompany", "ZqName", "ZqEmail",
            "ZqDate"});
}

void CWidgetPropertyHandler::createPanels(void* self, ViewDoc, PropertyContainer inspector)
{
    PeluViewUserInterface.resetInspector(inspector, 0);
    std::int32_t position = 0;
    // Makes every panel in the table, even those that don't suit the current selection;
    // updateInspector decides which are seen. position advances only when a tab is really added,
    // so there are no gaps. If the host has no Actions panel, Format stands at position 10 instead
    // of 11, while its id is still kept in panelIds_[11].
    for (const Tab& tab : tabs) {
        Atom& id = static_cast<CWidgetPropertyHandler*>(self)->panelIds_[&tab - tabs];
        if (tab.create) {
            // The inspector takes over the panel, so ownership is given up here and only the id is
            // remembered.
            CFieldPropertyPanel* panel = tab.create().release();
            id = panel->panelId;
            panel->attachToInspector(inspector, position++);
        } else if (PropertyPageRecord* actions = PeluViewUserInterface.getActionsPanelRecord()) {
            id = actions->getPageId(actions);
            PeluViewUserInterface.addInspectorPanel(inspector, actions, position++);
            PeluViewUserInterface.setPanelIdentifier(inspector, id, "PI_Actions");
        }
    }
    PeluViewUserInterface.selectInspectorPanel(inspector, "PPBasic"_atom);
}

void CWidgetPropertyHandler::updateForSelection(
    void* self, ViewDoc view, PropertyContainer inspector, PropertyBar bar)
{
    // Without a document there is no selection to describe, so only the bar's title is cleared.
    if (!view)
        return PeluViewUserInterface.setPropertyBarTitle(bar, nullptr);
    // Inspector and bar share one snapshot and so can't disagree about what is selected. Either of
    // them may be absent.
    const Selection selection{view};
    if (inspector)
        static_cast<CWidgetPropertyHandler*>(self)->updateInspector(selection, inspector);
    if (bar)
        updateBar(selection, bar);
}

// The host keeps a tab in front for as long as it is shown.
void CWidgetPropertyHandler::updateInspector(
    const Selection& selection, PropertyContainer inspector) const
{
    PeluViewUserInterface.prepareInspector(inspector);
    // With nothing selected, the tabs, title and lock state stay as they were, and only the front
    // panel is told of the empty selection.
    if (!selection.widgets.empty()) {
        for (const Tab& tab : tabs)
            PeluViewUserInterface.setPanelShown(
                inspector, panelIds_[&tab - tabs], tab.isShown(selection));
        PeluViewUserInterface.setInspectorTitle(inspector, inspectorCaption(selection).handle());
        PeluViewUserInterface.setInspectorLockState(inspector, selection.getLockState());
    }
    // Must follow the showing and hiding of tabs: if the front tab was hidden, another one has
    // come forward, and that is the one to load.
    loadFrontPanel(selection, inspector);
}

void CWidgetPropertyHandler::updateBar(const Selection& selection, PropertyBar bar)
{
    const Tool tool = PeluView.getActiveTool();
    const Atom toolType = tool ? PeluView.getToolType(tool) : Atom::none;
    // The client is the object that createPropertyBar attached, so the cast depends on no other
    // kind of client being set on this bar.
    auto& client = *static_cast<FormsPropertyBar*>(PeluViewUserInterface.getPropertyBarClient(bar));
    client.setSelection(selection.view, selection.widgets, toolType);
    // Selected widgets name the bar even while a tool is active. The tool's type counts only when
    // there are none.
    const CAS::Text caption = selection.widgets.empty()
        ? MakeUIStringText(captionsOf(toolType).toolbar)
        : inspectorCaption(selection);
    PeluViewUserInterface.setPropertyBarTitle(bar, caption.handle());
    // hasSubject answers for what setSelection stored above, so it can't be asked earlier.
    PeluViewUserInterface.enablePropertyBar(
        bar, client.hasSubject() && !selection.isUnchangeable());
}

void CWidgetPropertyHandler::onPanelActivated(
    void*, ViewDoc view, PropertyContainer inspector, Atom)
{
    // A tab that was behind may still hold an earlier selection, so the current one is read again.
    if (view)
        loadFrontPanel(Selection{view}, inspector);
}

void CWidgetPropertyHandler::setSelectionLocked(
    void*, ViewDoc view, PropertyContainer inspector, PropertyBar bar, bool locked)
{
    const Selection selection{view};
    if (selection.widgets.empty() || !CanEditFormFields(nullptr, view))
        return;
    // A field kept by its signature turns a request to unlock into a lock, and for the whole
    // selection: unlocking a signed signature together with a button leaves both locked.
    locked |= selection.isKeptBySignature();
    std::vector<PDAnnot> changing = selection.widgets;
    // Widgets already in the wanted state are dropped, so they aren't edited again.
    std::erase_if(
        changing, [&](PDAnnot annotation) { return IsWidgetLocked(annotation) == locked; });
    // Each lock is set inside a widget edit, which is what lets Undo take it back.
    RunWidgetEdits(view, changing, [&](PDAnnot annotation, CPDField&, CWidget&) {
        PeluViewUserInterface.setWidgetsLocked(view, &annotation, 1, locked);
    });
    PeluViewUserInterface.enablePropertyBar(bar, !locked);
    // Only the front panel is adjusted here. The others are locked by loadFrontPanel when they
    // come forward.
    if (CFieldPropertyPanel* panel = CFieldPropertyPanel::getCurrentPanel(inspector))
        panel->lockItems(locked);
}

// What the bits mean is the host's affair.
std::uint32_t CWidgetPropertyHandler::getSelectionState(void*, ViewDoc view)
{
    constexpr std::uint32_t noWidgets = 13, widgets = 15, textFieldsInPanel = 10;
    // Missing rights outweigh everything else, so a document that can't be edited reports
    // noWidgets even with widgets selected.
    if (!view || !CanEditFormFields(nullptr, view))
        return noWidgets;
    if (!GetFormEditSelection(view).empty())
        return widgets;
    // Reached only when the form edit selection is empty. An authoring selection then holds no
    // widgets, and any other kind counts only if it contains field items.
    if (PeluView.getSelectionType(view) == "Authoring"_atom || CountSelectedFieldItems(view) < 1)
        return noWidgets;
    // The smaller value is for text fields selected as field items. The same fields in the form
    // edit selection have already returned widgets above.
    return Selection{view}.areAll("Tx"_atom) ? textFieldsInPanel : widgets;
}

void CWidgetPropertyHandler::createPropertyBar(void*, ViewDoc view, PropertyBar bar)
{
    // The bar is held by a plain pointer in the host until destroyPropertyBar deletes it, so the
    // two callbacks must come in pairs. It shows no values until updateBar gives it a selection.
    PeluViewUserInterface.setPropertyBarClient(
        bar, new FormsPropertyBar{view, PeluViewUserInterface.getPropertyBarHost(bar)});
}

void CWidgetPropertyHandler::destroyPropertyBar(void*, PropertyBar bar)
{
    delete static_cast<FormsPropertyBar*>(PeluViewUserInterface.getPropertyBarClient(bar));
}

}

void InitWidgetPropertyHandler()
{
    // A repeated call does nothing, so the record isn't registered twice.
    if (!handler)
        handler = std::make_unique<CWidgetPropertyHandler>();
}

void TermWidgetPropertyHandler()
{
    handler.reset();
}
