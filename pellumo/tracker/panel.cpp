/*
 * Shows the feeds as a tree beside a page about what is selected there. fill builds the tree from
 * the registered sources and the servers, and writePage builds the page from rows that a script
 * returns. Tree nodes are made anew at each filling, so the selection and the closed branches are
 * remembered as keys of entries and put back from them. Plug-ins and scripts can call back into
 * this code while it works, hence its flags and the pointers that hold the window.
 */
#include "pellumo/tracker/panel.h"

#include "pellumo/api/workflow_names.h"
#include "pellumo/text/text_record.h"
#include "pellumo/tracker/addresses.h"
#include "pellumo/tracker/feeds.h"
#include "pellumo/tracker/nodes.h"
#include "pellumo/tracker/pages.h"
#include "pellumo/ui/controls/items.h"
#include "pellumo/ui/controls/list.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/views/tree.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <deque>
#include <set>

namespace pellumo::tracker {
namespace {

using namespace ui;

constexpr const char* panelShows = "Annots:Showing Tracker Panel";
constexpr const char* panelEnds = "Annots:Destroying Tracker Panel";

// What a node of the tree stands for.
struct Entry {
    Page kind;
    std::string label;
    std::string icon;
    std::string feed;
    std::string id; // of an item
    std::string folder;
    std::string link;
    std::string server; // below which it stands
    std::vector<std::string> ids; // of a server's forms

    // By which it is found again when the feeds have changed.
    std::string key() const
    {
        // The id goes before the folder, so showPanel can build an item's key from feed and id
        // without knowing where it is filed. Item 7 of feed f gives the lines "4", "f", "7" and an
        // empty one.
        return std::to_string(static_cast<int>(kind)) + "\n" + feed + "\n"
            + (id.empty() ? folder : id) + "\n" + server;
    }
};

const Entry& entryOf(TreeNode node)
{
    // Holds until fill clears the entries, as data points into them.
    return *static_cast<const Entry*>(node->data);
}

struct TrackerPanel : WindowRecord {
    Tree* tree = nullptr;
    Box* page = nullptr;
    // A deque, since adding at its end leaves the other entries where they are: the tree's nodes
    // keep pointers to them.
    std::deque<Entry> entries;
    std::set<std::string> selection; // keys, also of what hasn't come yet
    // Keys of closed branches. What is not in here stands open, and so do new nodes.
    std::set<std::string> closed;
    // While this is set, the tree is changed by fill itself, which must not alter selection and
    // closed.
    bool isFilling = false;
    bool isWaiting = false; // for the event loop, to fill the tree or write the page anew

    void fill();
    void writePage();
    Subject subject() const;

private:
    TreeNode add(TreeNode parent, Entry entry);
    void addFeed(TreeNode group, const TrackerSource& source);
    void addServers();
    void addRow(const PageRow& row);
    Button& addButton(const std::string& label, std::function<void()> press);
    bool isTypedInto() const;
    std::string selectedRow() const; // its key

    Subject written_; // what the page is about
    Table* table_ = nullptr; // of the page
    // The id of a row in the table is its index here.
    std::vector<std::string> rowKeys_;
};

TrackerPanel* thePanel()
{
    for (const auto& window : allWindows())
        if (auto* panel = dynamic_cast<TrackerPanel*>(window.get()))
            return panel;
    return nullptr;
}

// A closed one is filled when it opens.
void fillLater()
{
    TrackerPanel* panel = thePanel();
    // isWaiting is set last, so a missing or closed panel is left alone, and further calls before
    // the filling add nothing.
    if (!panel || !panel->shown || std::exchange(panel->isWaiting, true))
        return;
    deferCall(
        [](void*) {
            // The panel is looked up again, as it may have gone. If fill has run in the meantime,
            // isWaiting is false and nothing is left to do.
            if (TrackerPanel* waiting = thePanel(); waiting && waiting->isWaiting)
                waiting->fill();
        },
        nullptr);
}

void onSelectionChanged(HostView, TreeNode)
{
    TrackerPanel* panel = thePanel();
    if (!panel || panel->isFilling)
        return;
    // Drops the keys of items that have not come yet, too: the person's own choice takes their
    // place.
    panel->selection.clear();
    for (const TreeNode node : panel->tree->selectedNodes())
        panel->selection.insert(entryOf(node).key());
    panel->writePage();
}

void onExpansionChanged(HostView, TreeNode node)
{
    TrackerPanel* panel = thePanel();
    if (!panel || panel->isFilling)
        return;
    if (node->expanded)
        panel->closed.erase(entryOf(node).key());
    else
        panel->closed.insert(entryOf(node).key());
}

TrackerPanel& makePanel()
{
    const auto panel = makeWindow<TrackerPanel>();
    panel->title = u"Tracker";
    panel->setRoot(std::make_shared<Box>("row", 0));
    panel->tree = createView<Tree>(panel->root.get(), "feed"_id, nullptr);
    panel->tree->getLabel = [](HostView, TreeNode node, HostText label) {
        setUnits(label, widen(entryOf(node).label));
    };
    panel->tree->getIcon
        = [](HostView, TreeNode node) { return getIconByName(entryOf(node).icon.c_str()); };
    panel->tree->selectionChanged = onSelectionChanged;
    panel->tree->expansionChanged = onExpansionChanged;
    panel->tree->activate = [](HostView, TreeNode node) {
        if (const std::string link = entryOf(node).link; !link.empty())
            openInternalAddress(link);
    };
    panel->page = &panel->root->make<Box>("column", 1);
    return *panel;
}

TreeNode TrackerPanel::add(TreeNode parent, Entry entry)
{
    const TreeNode node = tree->insert(TreePosition::lastChild, parent);
    // Must come before the key is asked for, as entryOf reads data.
    node->data = &entries.emplace_back(std::move(entry));
    const std::string key = entryOf(node).key();
    node->expanded = !closed.contains(key);
    tree->select(node, selection.contains(key));
    return node;
}

void TrackerPanel::addFeed(TreeNode group, const TrackerSource& source)
{
    const Node* known = findNode(source.feedUrn);
    // A source whose node or content is still missing gives an empty channel, yet its feed gets a
    // place in the tree.
    const Channel channel = readChannel(known ? known->id : noTrackerNode);
    const TreeNode feed
        = add(group, {.kind = Page::feed, .label = channel.title, .feed = source.feedUrn});
    std::map<std::string, TreeNode> folders;
    for (const FeedItem& item : channel.items) {
        TreeNode parent = feed;
        if (!item.folder.empty()) {
            // Null at the first item of a folder, which then makes the node; later items of that
            // folder share it.
            TreeNode& folder = folders[item.folder];
            if (!folder)
                folder = add(feed,
                    {.kind = Page::folder,
                        .label = item.folder,
                        .feed = source.feedUrn,
                        .folder = item.folder});
            parent = folder;
        }
        constexpr const char* attention = "C_FormsNeedsAttention_N.png";
        constexpr std::string_view local = "local://";
        // The folder has been made by now, so a hidden item brings up its folder without appearing
        // itself.
        if (!item.isHidden)
            add(parent,
                {.kind = Page::items,
                    .label = item.title,
                    .icon = item.isHighlighted         ? attention
                        : item.icon.starts_with(local) ? item.icon.substr(local.size())
                                                       : item.icon,
                    .feed = source.feedUrn,
                    .id = item.id,
                    .folder = item.folder,
                    .link = item.link});
    }
}

void TrackerPanel::addServers()
{
    const Node* known = findNode(TrackerURN::formsServers);
    const Channel channel = readChannel(known ? known->id : noTrackerNode);
    for (const FeedItem& server : channel.items) {
        std::vector<std::string> ids;
        for (const FeedItem& form : server.forms)
            ids.push_back(form.id);
        // The server's own entry carries the ids of its forms, so that its page can be about them.
        const TreeNode node = add(nullptr,
            {.kind = Page::server,
                .label = server.title,
                .server = server.title,
                .ids = std::move(ids)});
        // A form's feed is read from its link and stays empty where that is no Inbox address.
        for (const FeedItem& form : server.forms)
            add(node,
                {.kind = Page::items,
                    .label = form.title,
                    .feed = itemOf(form.link).feed,
                    .id = form.id,
                    .link = form.link,
                    .server = server.title});
    }
}

void TrackerPanel::fill()
{
    // Keeps the window until the end, even if the script that writePage runs should close it.
    const auto held = shared_from_this();
    isWaiting = false;
    isFilling = true;
    // The tree is emptied first, since its nodes point into the entries.
    tree->remove(nullptr);
    entries.clear();
    std::map<std::string, TreeNode> groups;
    for (const TrackerSource* source : sources()) {
        const TrackerSuperGroup& above = *source->superGroup;
        TreeNode& group = groups[above.feedUrn];
        if (!group)
            group = add(nullptr,
                {.kind = Page::group,
                    .label = utf8Of(above.title),
                    .icon = above.icon,
                    .feed = above.feedUrn});
        addFeed(group, *source);
    }
    addServers();
    isFilling = false;
    // A page that is being typed into is left alone while its subject is the same, as writing it
    // anew would destroy the field. Once the subject differs, it is written all the same.
    if (!isTypedInto() || subject() != written_)
        writePage();
}

Subject TrackerPanel::subject() const
{
    Subject chosen;
    for (const TreeNode node : tree->selectedNodes()) {
        const Entry& entry = entryOf(node);
        // Items of one feed are gathered: a and b give the ids {a, b}, with the folder and server
        // of the first. An item beside a feed, or items of two feeds, give the summary, as does an
        // empty selection.
        if (entry.kind == Page::items && chosen.kind == Page::items && chosen.feed == entry.feed) {
            chosen.ids.push_back(entry.id);
            continue;
        }
        if (chosen.kind != Page::summary) // of several kinds or feeds
            return {};
        chosen = {entry.kind, entry.feed, entry.folder, entry.ids, entry.server};
        if (entry.kind == Page::items)
            chosen.ids = {entry.id};
    }
    return chosen;
}

Button& TrackerPanel::addButton(const std::string& label, std::function<void()> press)
{
    Button& button = page->make<Button>("button");
    button.label = widen(label);
    button.onChange = std::move(press);
    return button;
}

void askAndCall(const std::string& question, const std::string& call)
{
    constexpr std::int32_t questionIcon = 4;
    if (person().answerAlert({"Tracker", question, questionIcon, {"Yes", "No"}, {}, false}).button
        == 1)
        callPageScript(call);
}

bool TrackerPanel::isTypedInto() const
{
    Control* focus = focusedControl();
    // True while the focus is on a field of this window whose text has been changed.
    return focus && focus->window() == this && focus->typing() && focus->typing()->changed;
}

std::string TrackerPanel::selectedRow() const
{
    const ListEntry chosen = table_ ? table_->selectedAt() : nullptr;
    return chosen ? rowKeys_[static_cast<std::size_t>(chosen->id)] : "";
}

void TrackerPanel::addRow(const PageRow& row)
{
    // Rows may be shorter than their kind expects; missing cells count as empty.
    const auto cell = [&](std::size_t index) { return index < row.size() ? row[index] : ""; };
    const std::string kind = cell(0);
    if (kind == "text") {
        page->make<Control>("static_text").label = widen(cell(1));
    } else if (kind == "link") {
        // The address is copied, as the rows are gone by the time the button is pressed.
        addButton(cell(1), [address = cell(2)] { openInternalAddress(address); });
    } else if (kind == "ask") {
        addButton(cell(1), [question = cell(2), call = cell(3)] { askAndCall(question, call); });
    } else if (kind == "folder") {
        Edit& edit = page->make<Edit>();
        edit.id = "fold"_id;
        edit.label = u"Folder";
        edit.setText(widen(cell(1)));
        // The subject is taken now, so the folder goes to the items that the page was written for,
        // whatever is selected later.
        edit.onChange = [&edit, chosen = subject()] { fileItems(chosen, narrow(edit.text())); };
    } else if (kind == "table") {
        table_ = &page->make<Table>();
        table_->id = "list"_id;
        for (std::size_t i = 1; i < row.size(); ++i)
            table_->columns.push_back({.title = widen(row[i]), .width = 100});
    } else if (kind == "row" && table_) {
        // The next free index of rowKeys_ becomes the row's id. Its key must be added below, or
        // selectedRow would find another row's key.
        const ListEntry entry
            = table_->append(widen(cell(2)), static_cast<std::intptr_t>(rowKeys_.size()));
        entry->cells.clear();
        for (std::size_t i = 2; i < row.size(); ++i)
            entry->cells.push_back(widen(row[i]));
        // Fills short rows up to the number of columns and cuts longer ones.
        entry->cells.resize(table_->columns.size());
        rowKeys_.push_back(cell(1));
    } else if (kind == "pick" && table_) {
        // The row is looked up at the press, and with none chosen nothing opens. The key "a b"
        // goes behind the address as "a%20b".
        addButton(cell(1), [this, address = cell(2)] {
            if (const std::string key = selectedRow(); !key.empty())
                openInternalAddress(address + escape(key));
        });
    }
}

void TrackerPanel::writePage()
{
    const auto held = shared_from_this();
    written_ = subject();
    const std::vector<PageRow> rows = tracker::writePage(written_);
    if (going)
        return;
    // Read before rowKeys_ is cleared, to choose the same row again below even if it has moved.
    const std::string selected = selectedRow();
    table_ = nullptr;
    rowKeys_.clear();
    // The loop relies on destroy to take the child out of the list.
    while (!page->children.empty()) {
        const auto child = page->children.back();
        child->destroy();
    }
    for (const PageRow& row : rows)
        addRow(row);
    const auto kept = std::ranges::find(rowKeys_, selected);
    if (table_ && kept != rowKeys_.end())
        table_->selectOnly(table_->at(static_cast<std::int32_t>(kept - rowKeys_.begin())));
    fitToContents();
}

// The selected items, as the plug-in names them.
std::vector<std::string> selectedItems()
{
    const TrackerPanel* panel = thePanel();
    const Subject chosen = panel ? panel->subject() : Subject{};
    // A server's subject has ids too, but those are its forms and not chosen items.
    return chosen.kind == Page::items ? chosen.ids : std::vector<std::string>{};
}

HostText newText(const std::string& text)
{
    return text.empty() ? nullptr : newTextOf(widen(text));
}

HostText getShownTrackerItem()
{
    const std::vector<std::string> items = selectedItems();
    return newText(items.size() == 1 ? items.front() : "");
}

TrackerNode getShownTrackerNode()
{
    const TrackerPanel* panel = thePanel();
    // A closed panel shows no node, even while it remembers a selection.
    const Node* node = panel && panel->shown ? findNode(panel->subject().feed.c_str()) : nullptr;
    return node ? node->id : noTrackerNode;
}

HostText getShownTrackerSection()
{
    const TrackerPanel* panel = thePanel();
    if (!panel || !panel->shown)
        return nullptr;
    const Page kind = panel->subject().kind;
    // Feeds, folders, items and servers all count as the forms page.
    return newText(kind == Page::summary ? TrackerURN::summaryPage
            : kind == Page::group        ? TrackerURN::superGroupPage
                                         : TrackerURN::formsPage);
}

}

void showPanel(const std::string& feed, const std::string& item)
{
    TrackerPanel* known = thePanel();
    TrackerPanel& panel = known ? *known : makePanel();
    const auto held = panel.shared_from_this();
    if (!panel.shown)
        view::sendNamedNotification(panelShows, nullptr);
    announceSources();
    if (panel.going)
        return;
    // Remembered before the tree is filled, so that add selects the node, now or at a later
    // filling if the item has not come yet. An empty feed keeps the earlier selection.
    if (!feed.empty())
        panel.selection = {
            Entry{.kind = item.empty() ? Page::feed : Page::items, .feed = feed, .id = item}.key()};
    panel.show();
    panel.fill();
}

void feedsHaveChanged()
{
    fillLater();
}

void endTracker()
{
    destroyWindow(thePanel());
    view::sendNamedNotification(panelEnds, nullptr);
    forgetSources();
}

void setPanelEntries(TableBuilder<SOAPTable>& table)
{
    table.set(SOAP.getShownTrackerItem, getShownTrackerItem);
    table.set(SOAP.getShownTrackerNode, getShownTrackerNode);
    table.set(SOAP.getShownTrackerSection, getShownTrackerSection);
    // Shares its waiting flag with feedsHaveChanged, so a refresh right after new content causes
    // no second filling.
    table.set(SOAP.refreshTrackerView, fillLater);
    table.set(SOAP.removeSelectedTrackerItems, [] { removeItems(selectedItems()); });
}

}
