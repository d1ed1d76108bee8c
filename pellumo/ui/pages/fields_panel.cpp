#include "pellumo/ui/pages/fields_panel.h"

#include "pellumo/api/forms_private.h"
#include "pellumo/core/atoms.h"
#include "pellumo/ui/controls/items.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/views/tree.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

namespace pellumo::ui {
namespace {

struct FieldsPanel : WindowRecord {
    Tree* tree = nullptr; // null once the plug-in has let go of it
    Button* orderButton = nullptr;

    void askToClose() override { }
};

FieldsPanel* panelOf(ViewDoc document)
{
    for (const auto& window : allWindows())
        if (auto* panel = dynamic_cast<FieldsPanel*>(window.get()))
            if (document && panel->tree && panel->tree->document == document)
                return panel;
    return nullptr;
}

HostTable pluginTable()
{
    return acquireHostTable(internAtom(FormsPrivate.name), 0x10000);
}

template <int number, class Result, class... Parameters, class... Arguments>
Result callPlugin(
    TableEntry<FormsPrivateHFTTable, number, Result(Parameters...)>, Arguments... arguments)
{
    const auto routine = reinterpret_cast<Result (*)(Parameters...)>(pluginTable()[number]);
    return view::callOut([&] { return routine(arguments...); });
}

template <class Entry>
Button& addMenuButton(Control& bar, ItemId id, const char16_t* label, Entry menu, ViewDoc document)
{
    Button& button = bar.make<Button>("button");
    button.id = id;
    button.label = label;
    button.onChange = [=] { popUpMenu(nullptr, callPlugin(menu, document), 0, 0); };
    return button;
}

// A radio group has a node on each of its pages.
std::vector<TreeNode> nodesNamed(Tree& tree, const std::string& name)
{
    std::vector<TreeNode> nodes;
    tree.visit([&](TreeNode node) {
        const std::string label = tree.labelOf(node);
        const TreeNode parent = node->parent;
        const bool isButton = parent->parent && parent->parent->parent;
        if (parent->parent && name == (isButton ? tree.labelOf(parent) + ":" + label : label))
            nodes.push_back(node);
        return true;
    });
    if (nodes.empty())
        tree.refuse("shows no node '" + escapeBreaks(name) + "' on a page");
    return nodes;
}

}

void showFieldsPanel(ViewDoc document)
{
    if (panelOf(document) || !pluginTable())
        return;
    const auto panel = makeWindow<FieldsPanel>();
    panel->document = document;
    panel->title = u"Fields";
    panel->setRoot(std::make_shared<Box>("column", 1));
    Box& bar = panel->root->make<Box>("row", 0);
    addMenuButton(bar, "sort"_id, u"Sort By", FormsPrivate.showFieldsSortMenu, document);
    panel->orderButton
        = &addMenuButton(bar, "ordr"_id, u"Tab Order", FormsPrivate.showTabOrderMenu, document);
    panel->tree = createView<Tree>(panel->root.get(), "tree"_id, document);
    panel->tree->onDrop = [document] { updateFieldsPanel(document); };
    panel->show();
    callPlugin(FormsPrivate.createFieldsPanel, panel->tree);
    callPlugin(FormsPrivate.setFieldsPanelClient, panel->orderButton, document);
    if (panel->tree)
        panel->tree->revealSelection();
}

void hideFieldsPanel(ViewDoc document)
{
    destroyWindow(panelOf(document));
}

void updateFieldsPanel(ViewDoc document)
{
    if (panelOf(document))
        callPlugin(FormsPrivate.updateFieldsPanel, document);
}

std::vector<Menu> fieldsPanelMenus(ViewDoc document)
{
    const FieldsPanel* panel = panelOf(document);
    if (!panel)
        return {};
    std::vector<Menu> menus{callPlugin(FormsPrivate.showFieldsSortMenu, document)};
    if (panel->orderButton->enabled)
        menus.push_back(callPlugin(FormsPrivate.showTabOrderMenu, document));
    std::erase(menus, nullptr);
    return menus;
}

void orderInFieldsPanel(
    ViewDoc document, const std::string& name, const std::optional<std::string>& behind)
{
    const FieldsPanel* panel = panelOf(document);
    if (!panel)
        throw Refused{"there is no fields panel"};
    const view::CallScope scope;
    const auto held = panel->tree->shared_from_this();
    Tree& tree = *panel->tree;
    const auto drag = [&](TreeNode node, TreePosition position, TreeNode target) {
        tree.selectOnly(node);
        tree.drag(node, position, target);
    };
    const std::vector<TreeNode> nodes = nodesNamed(tree, name);
    if (!behind)
        return drag(nodes.front(), TreePosition::firstChild, nodes.front()->parent);
    for (const TreeNode target : nodesNamed(tree, *behind))
        for (const TreeNode node : nodes)
            if (node->parent == target->parent)
                return drag(node, TreePosition::after, target);
    tree.refuse("orders only what lies on one page, or in one group");
}

void addFieldsPanelEntries(TableBuilder<PeluViewTable>& table)
{
    table.set(PeluView.isDocEditingBlocked,
        [](ViewDoc document) { return !canOpenFormEditing(document, false, 0); });
    table.set(PeluView.deleteSelection, [](ViewDoc document) {
        view::setActiveViewDoc(document);
        const MenuItem clear = findMenuItem("Clear");
        return clear && choose(clear);
    });
}

void addFieldsPanelEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    const auto& ui = PeluViewUserInterface;
    table.set(ui.getFieldsPanelTree, [](ViewDoc document) -> HostView {
        const FieldsPanel* panel = panelOf(document);
        return panel ? panel->tree : nullptr;
    });
    table.set(ui.detachFieldsPanel, [](ViewDoc document) {
        if (FieldsPanel* panel = panelOf(document))
            panel->tree = nullptr;
    });
    table.set(ui.enableControl, [](HostView control, bool enabled) {
        with<Control>(control, [&](Control& each) { each.enabled = enabled; });
    });
}

}
