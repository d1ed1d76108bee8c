/*
 * Builds the tree by field name or by page, and later adds, moves and removes single nodes so that
 * the order holds. By name, the sorted names_ of a parent yield the neighbour of a new node; by
 * page, the order of the annotations on the page does. newNode and newNamedNode enter what they
 * make into the lookup maps, which the other methods search both to find places and to avoid
 * listing a widget or container twice, so the maps must always match the tree.
 */
#include "forms/tools/authoring/fieldspanel/panel_controller.h"

#include "forms/document/pageview/tabbing/tab_order_mode.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/base/field.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/pd_model.h"

// Where the nodes of the fields panel stand, when it is filled and when fields come and go. What a
// damaged form has twice is listed once, and what can't be read of it is left out.

namespace {

bool isRadio(const CPDField& field)
{
    return field.getType() == "RadioButton"_atom;
}

// A damaged form is reported once, by an error that ends whatever asks first.
template <class Calls> void despiteDamage(const Calls& calls)
{
    // The second attempt starts from the beginning, so the calls must bear being repeated after
    // they broke off halfway.
    if (tryHost(calls))
        tryHost(calls);
}

}

template <class Item, class... Arguments>
TreeNode FieldsPanelController::newNode(Place place, Arguments&&... arguments)
{
    // The node comes first, because the item keeps it as a constant member. Once set as the node's
    // data, the item belongs to the node.
    const TreeNode node = tree.insertNode(place.position, place.relative);
    auto item = std::make_unique<Item>(*this, node, arguments...);
    if (const PDAnnot annotation = item->getAnnot())
        widgetNodes_.emplace(annotation, node);
    tree.setNodeData(node, static_cast<FieldPanelItem*>(item.release()));
    return node;
}

template <class Item, class... Arguments>
TreeNode FieldsPanelController::newNamedNode(
    TreeNode parent, Place place, const CPDField& field, Arguments... arguments)
{
    const TreeNode node = newNode<Item>(place, field, arguments...);
    // The iterator marks this very entry among equal names, so that a leaving node takes out its
    // own and no other. Those of a multimap stay valid while other entries come and go.
    namesOfNodes_.try_emplace(node, parent, names_[parent].emplace(field.getFullName(), node));
    return node;
}

FieldsPanelController::Place FieldsPanelController::placeByName(
    TreeNode parent, const CPDField& field) const
{
    if (const auto siblings = names_.find(parent); siblings != names_.end())
        if (const auto next = siblings->second.upper_bound(field.getFullName());
            next != siblings->second.end())
            return {TreePosition::before, next->second};
    return {TreePosition::lastChild, parent};
}

TreeNode FieldsPanelController::findGroup(TreeNode parent, const CPDField& field) const
{
    const auto siblings = names_.find(parent);
    if (siblings == names_.end())
        return nullptr;
    // In the view by pages only groups are entered by name, plain widgets are not, so whatever is
    // found there is a group.
    const auto group = siblings->second.find(field.getFullName());
    return group == siblings->second.end() ? nullptr : group->second;
}

void FieldsPanelController::rebuild()
{
    // Removing and adding nodes changes the tree's selection, which must not reach the pages. The
    // guard also covers mirrorSelection at the end.
    const CountGuard syncing{&syncGuard};
    {
        tree.beginUpdate();
        // The inner block ends the update before the selection is mirrored, and does so even if
        // filling is broken off by an exception.
        const AtEnd updated{[&] { tree.endUpdate(); }};
        pageNodes_.clear();
        tree.removeAllNodes();
        if (sortMode_ == byName)
            buildByFieldName();
        else
            buildByPage();
    }
    if (IsInTabOrderMode(viewDocument))
        InvalidatePageViewAnnots(PeluView.getPageView(viewDocument));
    mirrorSelection();
}

// By name

void FieldsPanelController::buildByFieldName()
{
    CPDFieldTree* fields = GetAllFields(PeluView.getPDFDocument(viewDocument), true);
    if (!fields)
        return;
    const WaitCursor waiting;
    despiteDamage([&] { fields->load(); });
    // The root gets no node of its own; its children stand at the top level, under a null parent.
    addFields(nullptr, *fields->getRoot());
}

void FieldsPanelController::addFields(TreeNode parent, CPDField& field)
{
    std::vector<CPDField*> kids;
    // Only the collecting is repeated after an error, and the list is emptied for it, or children
    // found by the first attempt would be in it twice.
    despiteDamage([&] {
        kids.clear();
        field.getChildren(kids, true);
    });
    for (CPDField* kid : kids)
        addFieldNode(parent, *kid);
}

void FieldsPanelController::addFieldNode(TreeNode parent, CPDField& field)
{
    // A field with widgets has no node for itself: each widget gets one directly under the given
    // parent.
    if (field.hasWidgets())
        return field.forEachWidget(
            [&](CWidget& widget) { addWidgetNode(parent, field, widget.getAnnot()); });

    // Counts the nodes above the new one: 0 at the top level, 2 inside a container that is itself
    // in a container.
    int depth = 0;
    for (TreeNode above = parent; above; above = getParent(above))
        ++depth;
    if (depth == maxFieldLevels || containerNodes_.contains(field.getFullName()))
        return;
    const TreeNode node
        = newNamedNode<FieldPanelFieldItem>(parent, placeByName(parent, field), field, nullptr);
    // Entered before its children are added, so that a damaged tree which leads back to this field
    // stops at the test above.
    containerNodes_.emplace(field.getFullName(), node);
    addFields(node, field);
    // Comes after the children, since the item of a node that is opened while empty would start to
    // fill it.
    tree.setNodeExpanded(node, WasFieldLeftOpen(field));
}

void FieldsPanelController::populateChildren(TreeNode node)
{
    const FieldPanelItem* item = getItem(node);
    if (CPDField* field = item && !item->getAnnot() ? item->getField() : nullptr)
        addFields(node, *field);
}

// In the view by pages it becomes the last one.
void FieldsPanelController::addWidgetNode(
    TreeNode parent, const CPDField& field, PDAnnot annotation)
{
    if (widgetNodes_.contains(annotation))
        return;
    if (isRadio(field))
        addRadioWidgetNode(parent, field, annotation);
    else if (sortMode_ == byName)
        newNamedNode<FieldPanelFieldItem>(parent, placeByName(parent, field), field, annotation);
    else
        newNode<FieldPanelFieldItem>({TreePosition::lastChild, parent}, field, annotation);
}

void FieldsPanelController::addRadioWidgetNode(
    TreeNode parent, const CPDField& field, PDAnnot annotation)
{
    // The first button of a field makes the group and later ones find it. By pages the parent is
    // the page's node, so a field with buttons on two pages has a group on each.
    TreeNode group = findGroup(parent, field);
    if (!group)
        group = newNamedNode<FieldPanelGroupItem>(parent,
            sortMode_ == byName ? placeByName(parent, field)
                                : Place{TreePosition::lastChild, parent},
            field);
    newNode<FieldPanelRadioItem>({TreePosition::lastChild, group}, field, annotation);
}

void FieldsPanelController::insertIntoFieldSubtree(CPDField& field, PDAnnot annotation)
{
    // Beside its field's other widgets: those of a damaged form may not name their parent.
    if (const CWidget* first = field.getWidget(0))
        if (const auto known = widgetNodes_.find(first->getAnnot()); known != widgetNodes_.end()) {
            const TreeNode parent = getParent(known->second);
            // A radio button's parent is its group, and addWidgetNode wants the node that holds
            // the group, which is one level higher.
            return addWidgetNode(isRadio(field) ? getParent(parent) : parent, field, annotation);
        }

    // The topmost field that has no node yet brings those below it.
    CPDField* newcomer = &field;
    // If only "a" has a node and "a.b.c" comes, the first round moves up to "a.b", the second
    // finds "a" and adds "a.b" there, which brings "a.b.c" along. The limit ends the climb where
    // damaged parents form a circle.
    for (int level = 0; level < maxFieldLevels; ++level) {
        CPDField* parent = newcomer->getParent();
        if (!parent || parent == field.getTree().getRoot())
            return addFieldNode(nullptr, *newcomer);
        if (const auto known = containerNodes_.find(parent->getFullName());
            known != containerNodes_.end())
            return addFieldNode(known->second, *newcomer);
        newcomer = parent;
    }
}

// By page

void FieldsPanelController::buildByPage()
{
    const PDDoc document = PeluView.getPDFDocument(viewDocument);
    for (std::int32_t index = 0; index < PDModel.getPageCount(document); ++index) {
        const TreeNode pageNode
            = newNode<FieldPanelPageItem>({TreePosition::lastChild, nullptr}, index + 1);
        // The place in this list is the page index, by which insertInTabOrder finds the node.
        pageNodes_.push_back(pageNode);
        // Wrapped page by page, so an error that comes twice costs only the rest of this page.
        // Widgets that the first attempt listed are skipped in the second by addWidgetNode.
        despiteDamage([&] {
            const HeldPage page = HeldPage::own(PDModel.acquirePage(document, index));
            for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page.get()); ++i)
                if (const PDAnnot annotation = PDModel.getPageAnnot(page.get(), i);
                    PDModel.getAnnotType(annotation) == "Widget"_atom)
                    if (const CPDField* field = GetFieldFromAnnot(annotation, document))
                        addWidgetNode(pageNode, *field, annotation);
        });
        tree.setNodeExpanded(pageNode, true);
    }
}

// The child of the parent that comes last among those before the annotation; null for none. A
// group stands where its first button does.
TreeNode FieldsPanelController::findNodeBefore(
    PDAnnot annotation, std::int32_t pageIndex, TreeNode parent) const
{
    const HeldPage page
        = HeldPage::own(PDModel.acquirePage(PeluView.getPDFDocument(viewDocument), pageIndex));
    // Goes backwards from the annotation's neighbour: index 3 looks at 2, 1 and 0. An index of 0
    // or below looks at nothing and gives null.
    for (std::int32_t i = PDModel.getPageAnnotIndex(page.get(), annotation); i-- > 0;) {
        const auto known = widgetNodes_.find(PDModel.getPageAnnot(page.get(), i));
        if (known == widgetNodes_.end())
            continue;
        const TreeNode node = known->second, above = getParent(node);
        if (above == parent)
            return node;
        // A group counts only at its first button. For a new widget behind A, r1, B and r2, with
        // r1 and r2 in one group, r2 is passed over and B is the answer.
        if (getParent(above) == parent && !tree.getRelatedNode(TreeRelation::previous, node))
            return above;
    }
    return nullptr;
}

void FieldsPanelController::insertInTabOrder(const CPDField& field, PDAnnot annotation)
{
    const int page = GetAnnotPageIndex(annotation);
    // Without a page, or on a page that has no node, the annotation is not listed.
    if (page < 0 || page >= std::ssize(pageNodes_) || widgetNodes_.contains(annotation))
        return;
    const TreeNode pageNode = pageNodes_[static_cast<std::size_t>(page)];
    const TreeNode group = findGroup(pageNode, field);
    // Inside an existing group only its own buttons are compared; otherwise the page's direct
    // children are.
    const TreeNode before = findNodeBefore(annotation, page, group ? group : pageNode);
    // The newcomer is the group's first button now, which can move the whole group further up the
    // page.
    if (group && !before)
        return placeGroupAnew(group, annotation);

    // Without a node before it there is no group either, as that case has just returned, so the
    // front of the page is right.
    const Place place
        = before ? Place{TreePosition::after, before} : Place{TreePosition::firstChild, pageNode};
    if (group)
        newNode<FieldPanelRadioItem>(place, field, annotation);
    else if (!isRadio(field))
        newNode<FieldPanelFieldItem>(place, field, annotation);
    else
        newNode<FieldPanelRadioItem>(
            {TreePosition::lastChild, newNamedNode<FieldPanelGroupItem>(pageNode, place, field)},
            field, annotation);
}

// The group's first button is another one now. The annotation that joins it in front may be null.
void FieldsPanelController::placeGroupAnew(TreeNode group, PDAnnot joining)
{
    // Field, state, page and buttons are all read before the group's node is removed, because its
    // items go with it.
    CPDField* field = getItem(group)->getField();
    const bool expanded = tree.isNodeExpanded(group);
    const TreeNode pageNode = getParent(group);
    std::vector<PDAnnot> buttons;
    if (joining)
        buttons.push_back(joining);
    for (const FieldPanelItem* button : getChildItems(group))
        buttons.push_back(button->getAnnot());
    // Takes the buttons' nodes along, and they must be out of widgetNodes_, or inserting them
    // again would pass them over.
    tree.removeNode(group);
    if (!field)
        return;
    // The buttons are in page order, so the first makes the group anew at its own place and each
    // further one lands behind those before it.
    for (const PDAnnot button : buttons)
        insertNewWidget(*field, button);
    tree.setNodeExpanded(findGroup(pageNode, *field), expanded);
}

// Coming and going

void FieldsPanelController::insertNewWidget(CPDField& field, PDAnnot annotation)
{
    if (sortMode_ == byName)
        insertIntoFieldSubtree(field, annotation);
    else
        insertInTabOrder(field, annotation);
    // A widget can be selected on the page before its node exists, so the tree has to catch up
    // here.
    if (PeluViewUserInterface.isAnnotSelected(viewDocument, annotation))
        selectWidgetNode(annotation);
    tree.refresh(); // the field's other widgets may be numbered now
}

void FieldsPanelController::removeWidget(PDAnnot annotation)
{
    const auto known = widgetNodes_.find(annotation);
    if (known == widgetNodes_.end())
        return;
    // Parent, kind and position are read first, as neither the entry nor the item outlives the
    // removal.
    const TreeNode node = known->second, parent = getParent(node);
    const bool leadsGroup = getItem(node)->getKind() == FieldPanelItem::radioKind
        && !tree.getRelatedNode(TreeRelation::previous, node);
    tree.removeNode(node);
    // A last remaining button always leads its group, so testing for the leader also finds the
    // group that is now empty.
    if (leadsGroup && !tree.getRelatedNode(TreeRelation::firstChild, parent))
        tree.removeNode(parent);
    else if (leadsGroup && sortMode_ == byTabOrder)
        placeGroupAnew(parent, nullptr);
    tree.refresh();
}

void FieldsPanelController::removeContainer(const CPDField& field)
{
    // Found by its full name, so the field must still have the one under which it was listed. The
    // nodes below it go too.
    if (const auto known = containerNodes_.find(field.getFullName());
        known != containerNodes_.end())
        tree.removeNode(known->second);
}
