/*
 * Gives the nodes for pages, fields, radio groups and radio buttons their labels, icons,
 * permissions and reactions. Field and group items hold a full name, and a widget's item its
 * annotation too, from which the field is found anew for each call. A selection made in the tree
 * runs through onNodeStateChanged and followSelection to the pages, under syncGuard so that it
 * does not come back; revealIfSelected serves the other direction. A new field name is only
 * checked here and then left to the controller, while a radio button's export value changes at
 * once.
 */
#include "forms/tools/authoring/fieldspanel/panel_items.h"

#include "forms/fields/access/active_tools.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/tree/field_name.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/tools/authoring/editmode/edit_selection.h"
#include "forms/tools/authoring/field_type_icons.h"
#include "forms/tools/authoring/fieldspanel/fields_panel.h"
#include "forms/tools/authoring/fieldspanel/panel_controller.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/strings/number_suffix.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <unordered_set>

namespace {

const FormString& openStateKey()
{
    static const FormString key("OpenStateProp", FormString::pdfDocEncoding);
    return key;
}

// The annotation's own widget object; null where a damaged form has given its name to another.
CWidget* widgetOf(CPDField* field, PDAnnot annotation)
{
    return field && OwnsWidget(*field, PDModel.getAnnotCosObj(annotation))
        ? field->findWidget(annotation)
        : nullptr;
}

// Reports the first widget that has something against it, and panelAllowed for an empty list.
// Skipping the lock test passes over the widget's own lock only: a field kept by a signature still
// counts as locked.
PanelStatus CheckFieldWidgetsState(std::span<const PDAnnot> widgets, bool skipLockTest)
{
    for (const PDAnnot annotation : widgets) {
        CPDField* field = GetFieldFromAnnot(annotation);
        if (!field || IsFieldSigned(*field))
            return panelNotApplicable;
        // A locked widget that is on no page gives 1 | 2 = 3. Zero fails the condition, and the
        // loop goes on to the next widget.
        if (const std::uint32_t status
            = ((!skipLockTest && IsWidgetLocked(annotation)) || IsKeptBySignature(*field)
                      ? panelLocked
                      : panelAllowed)
                | (GetAnnotPageIndex(annotation) < 0 ? panelOnNoPage : panelAllowed))
            return PanelStatus{status};
    }
    return panelAllowed;
}

// False when there is no page to go to.
bool showFirstWidget(ViewDoc view, std::span<const PDAnnot> widgets)
{
    const PageView pageView = PeluView.getPageView(view);
    // -1 stands for no page view and for no widgets, and is then treated like the negative index
    // of an annotation that is on no page.
    const int page = pageView && !widgets.empty() ? GetAnnotPageIndex(widgets.front()) : -1;
    if (page >= 0) {
        PeluView.goToPage(pageView, page);
        PeluView.scrollAnnotIntoView(pageView, widgets.front());
    }
    return page >= 0;
}

// All at once: of many nodes that leave the selection together, only the first finds work to do.
void deselectWidgetsWithoutSelectedNode(ViewDoc view)
{
    // Goes by what the tree still selects, not by the node that changed. If A to D are selected on
    // the pages and only A and B in the tree, the first call sends C and D away together.
    const std::vector<PDAnnot> listed = CollectSelectedWidgetAnnots(view);
    const std::unordered_set<PDAnnot> staying{listed.begin(), listed.end()};
    std::vector<PDAnnot> leaving = GetFormEditSelection(view);
    std::erase_if(leaving, [&](PDAnnot each) { return staying.contains(each); });
    PeluViewUserInterface.deselectAuthoringWidgets(
        view, leaving.data(), static_cast<std::int32_t>(leaving.size()));
}

FormString withoutBlanksAround(const CAS::Text& label)
{
    CAS::Text trimmed = label;
    trimmed.removeSpaces(false);
    return FormString::fromText(trimmed.handle());
}

}

bool CanEditFieldsInPanel(ViewDoc view)
{
    return !PeluView.isDocEditingBlocked(view) && CanEditFormFields(nullptr, view);
}

void SelectWidgetsOnPages(ViewDoc view, std::span<const PDAnnot> widgets)
{
    const CountGuard syncing{&FieldsPanelController::syncGuard};
    PeluViewUserInterface.clearAuthoringSelection(view);
    // The callers here have had true from showFirstWidget before, so there is a first widget and
    // its page index is not negative.
    PeluViewUserInterface.selectAuthoringWidgets(view, GetAnnotPageIndex(widgets.front()),
        widgets.data(), static_cast<std::int32_t>(widgets.size()));
}

bool WasFieldLeftOpen(const CPDField& field)
{
    return field.getNamedData(openStateKey()) != 0;
}

ViewDoc FieldPanelItem::getViewDoc() const
{
    return panel.viewDocument;
}

PDDoc FieldPanelItem::getPDDoc() const
{
    return PeluView.getPDFDocument(getViewDoc());
}

std::vector<PDAnnot> FieldPanelItem::getWidgets() const
{
    std::vector<PDAnnot> widgets;
    // A group has no annotation and so answers with every button of its field, even in the view by
    // pages, where its node holds only those of one page. A page, or an item whose field is gone,
    // gives an empty list.
    if (const PDAnnot annotation = getAnnot())
        widgets.push_back(annotation);
    else if (CPDField* field = getField())
        field->forEachWidget([&](CWidget& widget) { widgets.push_back(widget.getAnnot()); });
    return widgets;
}

bool FieldPanelItem::isExpanded() const
{
    return panel.tree.isNodeExpanded(node);
}

bool FieldPanelItem::revealSelectedChild()
{
    if (isExpanded())
        return false;
    // The search ends at the first match and opens from the inside out: a closed group with the
    // selected button opens itself, and its true then opens the closed page around it.
    for (FieldPanelItem* child : panel.getChildItems(node))
        if (child->revealIfSelected()) {
            panel.tree.setNodeExpanded(node, true);
            return true;
        }
    return false;
}

// The pages show, and select, what the person selects in the panel.
void FieldPanelItem::followSelection()
{
    // The change came from the pages or from filling the tree, so sending it on would answer the
    // sender.
    if (FieldsPanelController::syncGuard)
        return;
    const ViewDoc view = getViewDoc();
    const bool selected = panel.tree.isNodeSelected(node);
    // A newly selected node needs the widgets of the whole tree selection, since the selection on
    // the pages is replaced as a whole. A deselected one needs just its own, to see whether they
    // are still selected there.
    const std::vector<PDAnnot> widgets
        = selected ? CollectSelectedWidgetAnnots(view) : getWidgets();
    const CountGuard syncing{&FieldsPanelController::syncGuard};
    // The order matters: the page is shown whichever tool is active, and only the selecting below
    // depends on the forms tool.
    if (!showFirstWidget(view, widgets) || !IsFormsToolActive(view))
        return;
    if (selected)
        SelectWidgetsOnPages(view, widgets);
    else if (std::ranges::any_of(widgets,
                 [&](PDAnnot each) { return PeluViewUserInterface.isAnnotSelected(view, each); }))
        deselectWidgetsWithoutSelectedNode(view);
}

bool FieldPanelItem::canRenameField()
{
    const ViewDoc view = getViewDoc();
    if (!getField() || !CanEditFieldsInPanel(view))
        return false;
    const std::vector<PDAnnot> widgets = getWidgets();
    // First without the locks: a signature or a missing page can't be cured by unlocking, so these
    // refuse before any question is asked.
    if (CheckFieldWidgetsState(widgets, true) != panelAllowed)
        return false;
    if (CheckFieldWidgetsState(widgets, false) == panelAllowed)
        return true;
    // Only locks are left as the obstacle here. A node for one widget refuses without asking; the
    // question is for nodes that stand for a whole field.
    if (getAnnot()
        || CAVAlert{view}.runWithMessageId(
               CAVAlert::question, AlertRecord::yesNo, IDS_QUESTION_UNLOCK_FIRST)
            != CAVAlert::yes)
        return false;
    RunWidgetEdits(view, widgets, [view](PDAnnot annotation, CPDField&, CWidget&) {
        PeluViewUserInterface.setWidgetsLocked(view, &annotation, 1, false);
    });
    return true;
}

bool FieldPanelItem::renameField(const CAS::Text& label)
{
    CPDField* field = getField();
    // A label is not always the name: it may be cut, and "#1" may be the name's own end.
    if (!field || label.compare(getLabel()) == 0)
        return false;
    const auto refuse = [&](std::int32_t message) {
        CAVAlert{getViewDoc()}.runWithMessageId(CAVAlert::error, AlertRecord::ok, message);
        return false;
    };
    FormString name = withoutBlanksAround(label);
    if (name.isEmpty())
        return refuse(IDS_ERROR_NULLNAME);
    // The number is only part of the display. Typing "Name#2" over "Name#1" leaves "Name", which
    // is the field's present name, so the next test ends without a message.
    StripNumberSuffix(name, '#');
    if (!NormalizeFieldName(name) || name == field->getFullName())
        return false;
    if (CheckFieldName(&field->getTree(), name, field->getType(), field) != FieldNameCheck::usable)
        return refuse(IDS_ERROR_NAMETYPECLASH);
    // Renaming takes this node away, whose label the host is still editing.
    const CWidget* widget = getAnnot() ? widgetOf(field, getAnnot()) : nullptr;
    // Going on without the widget would leave the id empty, and an empty id renames the whole
    // field.
    if (getAnnot() && !widget)
        return false;
    // Carries an id and names instead of pointers, because the field may be deleted before the
    // controller gets to it.
    panel.renameWhenIdle(
        {widget ? std::optional{widget->getWidgetId()} : std::nullopt, field->getFullName(), name});
    return true;
}

// Pages

CAS::Text FieldPanelPageItem::getLabel()
{
    // Page 99999 is the last to show its number; from 100000 on the label shows 0.
    constexpr std::int32_t tooManyDigits = 100000;
    CAS::Text label = MakeUIStringText(IDS_TREEVIEW_PAGE);
    label.append(CAS::Text::fromChar(' '));
    label.appendInt(pageNumber_ < tooManyDigits ? pageNumber_ : 0);
    return label;
}

HostImage FieldPanelPageItem::getIcon()
{
    return GetResourceImage("A_SinglePage_Sm_N.png");
}

void FieldPanelPageItem::activate()
{
    const PageView pageView = PeluView.getPageView(getViewDoc());
    // Page numbers of the items start at 1, those of the host at 0, so the item for page 1 goes to
    // 0.
    PeluView.goToPage(pageView, pageNumber_ - 1);
    PeluView.setPageViewPageNum(pageView, pageNumber_ - 1);
}

// Fields and widgets

FieldPanelFieldItem::FieldPanelFieldItem(
    FieldsPanelController& panel, TreeNode node, const CPDField& field, PDAnnot annotation)
    : FieldPanelItem(panel, node)
    , name_(field.getFullName())
    , annotation_(annotation)
{
}

CPDField* FieldPanelFieldItem::getField() const
{
    // Null once the field has been deleted or renamed away from the stored name, so callers must
    // test for it.
    return FindFieldByName(GetAllFields(getPDDoc(), true), name_);
}

CAS::Text FieldPanelFieldItem::getLabel()
{
    constexpr int longestName = 1014;
    FormString label = name_;
    // Cut before the number is added, so that widgets of one field with a very long name can still
    // be told apart.
    label.keepChars(longestName);
    // Only a widget that shares its field with others is numbered: the one with index 1 of a field
    // "Name" becomes "Name#1". The field is not even looked up for a container.
    if (CPDField* field = annotation_ ? getField() : nullptr; field && field->getWidgetCount() > 1)
        if (const CWidget* widget = widgetOf(field, annotation_))
            AppendNumberSuffix(label, static_cast<std::int32_t>(widget->getIndex()), '#');
    return label.toText();
}

HostImage FieldPanelFieldItem::getIcon()
{
    const CPDField* field = getField();
    return field ? GetFieldTypeIcon(field->getType(), smallFieldIcon) : nullptr;
}

PanelStatus FieldPanelFieldItem::checkWidgets(bool skipLockTest) const
{
    return CheckFieldWidgetsState(getWidgets(), skipLockTest);
}

PanelStatus FieldPanelFieldItem::checkOperation(PanelOperation operation, bool skipLockTest)
{
    // The value that can be changed in the panel is a radio button's export value, and
    // FieldPanelRadioItem has its own test for that.
    return operation == PanelOperation::changeValue ? panelNotApplicable
                                                    : checkWidgets(skipLockTest);
}

bool FieldPanelFieldItem::canRename()
{
    return canRenameField();
}

void FieldPanelFieldItem::onNodeStateChanged(StateChange change)
{
    if (change == StateChange::selection)
        return followSelection();
    CPDField* field = getField();
    if (!field)
        return;
    // Kept with the field, not with the item, so that it outlives this node; WasFieldLeftOpen
    // reads it when the tree is filled again.
    field->setNamedData(openStateKey(), isExpanded(), nullptr);
    // Only a node without children is filled now. One that has some was filled when it was made.
    if (isExpanded() && !panel.tree.getRelatedNode(TreeRelation::firstChild, node))
        panel.populateChildren(node);
}

void FieldPanelFieldItem::activate()
{
    const ViewDoc view = getViewDoc();
    tryHost([&] {
        if (!IsFormsToolActive(view))
            return;
        const std::vector<PDAnnot> widgets = getWidgets();
        // Selects this item's widgets alone, whereas followSelection takes those of all selected
        // nodes.
        if (showFirstWidget(view, widgets))
            SelectWidgetsOnPages(view, widgets);
    });
}

bool FieldPanelFieldItem::revealIfSelected()
{
    const ViewDoc view = getViewDoc();
    const PageView pageView = PeluView.getPageView(view);
    const bool editing = IsFormsToolActive(view);
    // While the forms tool is active the selection on the pages counts, otherwise the focus.
    if (annotation_)
        return editing ? PeluViewUserInterface.isAnnotSelected(view, annotation_)
                       : PeluView.isFocusAnnot(pageView, annotation_);
    // An open container answers false, since what lies below it is in sight already. A closed one
    // has to speak for its whole subtree.
    const CPDField* field = isExpanded() ? nullptr : getField();
    if (!field)
        return false;
    if (editing)
        return IsFieldSelectedInEditMode(view, *field);
    const PDAnnot focus = PeluView.getFocusAnnot(pageView);
    // The focus can also be on an annotation that is no form field, so its type is tested before
    // its field is asked for.
    const CPDField* focused = focus && PDModel.getAnnotType(focus) == "Widget"_atom
        ? GetFieldFromAnnot(focus, getPDDoc())
        : nullptr;
    return focused && field->isSelfOrAncestorOf(*focused);
}

// Radio buttons

CAS::Text FieldPanelRadioItem::getLabel()
{
    // The cast of a null pointer is null again, so a deleted field and a foreign widget both end
    // in an empty label.
    auto* button = dynamic_cast<CChkBxBasedWidget*>(widgetOf(getField(), getAnnot()));
    return button ? button->getExportValue().toText() : CAS::Text{};
}

PanelStatus FieldPanelRadioItem::checkOperation(PanelOperation operation, bool skipLockTest)
{
    return operation == PanelOperation::rename ? panelNotApplicable : checkWidgets(skipLockTest);
}

bool FieldPanelRadioItem::rename(const CAS::Text& label)
{
    const FormString value = withoutBlanksAround(label);
    auto* button = dynamic_cast<CChkBxBasedWidget*>(widgetOf(getField(), getAnnot()));
    if (!button || value.isEmpty())
        return false;
    // Nothing to do counts as success, and leaves no undo step that would change nothing.
    if (value == button->getExportValue())
        return true;
    // Has to exist before the value is set: the widget may be gone afterwards, and the guard then
    // keeps the appearance from being built on a dead object.
    const WidgetGuard guard{*button};
    // Recorded while the button still has its old export value.
    RecordFieldEdit(FieldEdit::propertyChange, button, {}, getViewDoc());
    button->setExportValue(value);
    if (guard)
        button->regenerateAppearance();
    return true;
}

FieldPanelGroupItem::FieldPanelGroupItem(
    FieldsPanelController& panel, TreeNode node, const CPDField& field)
    : FieldPanelItem(panel, node)
    , name_(field.getFullName())
{
}

HostImage FieldPanelGroupItem::getIcon()
{
    return GetResourceImage("A_RadioButtonGroup_16x16_N.png");
}

CPDField* FieldPanelGroupItem::getField() const
{
    return FindFieldByName(GetAllFields(getPDDoc(), true), name_);
}

PanelStatus FieldPanelGroupItem::checkOperation(PanelOperation operation, bool skipLockTest)
{
    return operation == PanelOperation::changeValue
        ? panelNotApplicable
        : CheckFieldWidgetsState(getWidgets(), skipLockTest);
}

void FieldPanelGroupItem::onNodeStateChanged(StateChange change)
{
    // Opening or closing a group is not written to the field, unlike that of a container.
    if (change == StateChange::selection)
        followSelection();
}
