/*
 * Fills choice lists from data, in one of three ways that ApplyBindItems picks by the element's
 * reference and connection. A database gives whole columns; the form's own data is read row by row
 * and then watched, so that the list follows it; a named connection's record is read once and its
 * items are saved. All three end in setItems. For watched data, bindItems also returns the nodes
 * it has read, and the listener uses these to choose what it listens to next.
 */
#include "forms/xfa/form/nodes/bound_items.h"

#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/merge/property_bindings.h"
#include "forms/xfa/template/content/value.h"

namespace {

struct Item {
    xqString label, value;
};
// What of a node counts.
struct Watch {
    bool children = false;
    bool value = false;
};
using Watches = std::unordered_map<xqPeerImpl*, Watch>;

// Items that the data gives again at the next merge aren't saved.
void setItems(XFAFormFieldImpl& field, std::span<const Item> items, bool arePaired, bool areSaved)
{
    // The same mark is used for removing and adding: "stays" leaves the lists default, "ends"
    // makes them content to be saved.
    const auto marks = areSaved ? XFAItemsImpl::Default::ends : XFAItemsImpl::Default::stays;
    const auto [display, save]
        = field.getItemLists(arePaired ? XFAFieldImpl::Items::paired : XFAFieldImpl::Items::own);
    const auto fill = [&](XFAItemsImpl& list, xqString Item::*text) {
        if (!areSaved)
            list.makeDefault();
        list.removeAllItems(marks);
        for (const Item& item : items)
            list.addItem(item.*text, marks);
    };
    fill(*display, &Item::label);
    // An unpaired field has one list for both purposes, and filling it a second time would only
    // repeat the work.
    if (save != display)
        fill(*save, &Item::value);
    field.notifyPeers(XFANotification::childAdded, "items"_xq, display.get());
}

// At least one of the two references is needed, since either can stand in for the other, but
// without both there is no text to show.
bool takesItems(XFAFormFieldImpl& field, XFANodeImpl& element)
{
    return field.getModel() && GetXFATag(PeekXFAWidget(field)) == XFATag::choiceList
        && !(element.getText(XFATag::labelRef).isEmpty()
            && element.getText(XFATag::valueRef).isEmpty());
}

void bindItemsFromConnection(XFAFormFieldImpl& field, XFANodeImpl& element)
{
    const xqString connection = element.getText(XFATag::connection);
    const XFADataModelImpl* data = XFAFormModelImpl::require(field).getDataModel();
    const xqRef provider(dynamic_cast<XFAConnectionDataProvider*>(
        data ? data->getConnectionDataProvider() : nullptr));
    if (connection.isEmpty() || !provider || !provider->hasConnection(field, connection))
        return;
    const auto columnOf = [&](XFATag tag) {
        const xqString name = element.getText(tag);
        return name.isEmpty() ? std::vector<xqString>()
                              : provider->getColumn(field, connection, name);
    };
    std::vector<xqString> values = columnOf(XFATag::valueRef), labels = columnOf(XFATag::labelRef);
    const bool arePaired = !values.empty() && !labels.empty();
    // A single column serves as label and value alike. If both are empty, the field ends up with
    // no items.
    if (!arePaired)
        values.empty() ? values = labels : labels = values;
    std::vector<Item> items;
    // Columns of unequal length are cut to the shorter: three labels and two values give two
    // items.
    for (std::size_t i = 0; i < std::min(values.size(), labels.size()); ++i)
        items.push_back({labels[i], values[i]});
    setItems(field, items, arePaired, false);
}

// Gives the nodes that it has read; nothing when the reference finds none.
std::optional<Watches> bindItems(
    XFAFormFieldImpl& field, XFANodeImpl& element, XFANodeImpl* base, bool areSaved)
{
    const xqString labelRef = element.getText(XFATag::labelRef);
    const xqString valueRef = element.getText(XFATag::valueRef);
    XFANodeImpl& start = base ? *base : field;
    const xqString reference = element.getText(XFATag::ref);
    const std::vector<XFANode> rows = areSaved ? ResolveBindingData(start, reference)
                                               : ResolveAtContainer(field, start, reference);
    // Leaves before setItems, so the old items stay, and the caller can tell this from a list that
    // was filled.
    if (rows.empty())
        return std::nullopt;
    Watches watches;
    // A row in which the reference finds no value still gives an item, with empty text, so the
    // items match the rows in number and order.
    const auto read = [&](XFATreeImpl& row, const xqString& reference) {
        const XFATreeList found = row.resolveNodes(reference, {.nodesOnly = true});
        auto* value
            = found->getLength() > 0 ? castObject<XFADataValueImpl>(found->getItem(0)) : nullptr;
        if (value)
            watches[value].value = true;
        return value ? value->getValue() : xqString::getEmpty();
    };
    const bool arePaired = !labelRef.isEmpty() && !valueRef.isEmpty();
    std::vector<Item> items;
    for (const XFANode& row : rows) {
        const xqString label = read(*row, labelRef.isEmpty() ? valueRef : labelRef);
        items.push_back({label, arePaired ? read(*row, valueRef) : label});
        // Rows and their parent are watched for children coming and going, the values read for
        // their text. A node that is both row and value gets both flags in one entry.
        if (row->getParent())
            watches[row.get()].children = true;
    }
    if (XFATreeImpl* parent = rows.front()->getParent())
        watches[parent].children = true;
    setItems(field, items, arePaired, areSaved);
    return watches;
}

// The field owns this listener through itemsListener, so it holds the field by plain reference; a
// counted one would keep both alive for good. The element is held, since each rebuild reads it
// again.
class XFAFormItemsDataListener final : public xqPeerImpl {
public:
    XFA_CLASS_ID(21512, xqPeerImpl)

    XFAFormItemsDataListener(XFAFormFieldImpl& field, XFANodeImpl& element)
        : field_(field)
        , element_(&element)
    {
    }
    ~XFAFormItemsDataListener() override { unlinkAll(); }

    // A node that stays keeps its link, since it may be telling of its change right now.
    void rebuild()
    {
        // Filling the list notifies others, who might drop the field or replace its listener while
        // this still runs.
        const xqObjRef held[] = {this, &field_};
        auto watches = takesItems(field_, *element_)
            ? bindItems(field_, *element_, field_.getDataNode(), false)
            : std::nullopt;
        // The old watches stay too. If the last row goes, its parent is still watched, and a row
        // added later fills the list again.
        if (!watches)
            return;
        // Only the difference is linked or unlinked. Going from nodes A and B to B and C removes
        // the link to A, adds one to C and leaves B alone.
        const Watches old = std::exchange(watches_, std::move(*watches));
        for (const auto& watch : old)
            if (!watches_.contains(watch.first))
                watch.first->removePeer(this);
        for (const auto& watch : watches_)
            if (!old.contains(watch.first))
                watch.first->addPeer(this);
    }

    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString&, xqObjImpl*) override
    {
        using namespace XFANotification;
        const auto watch = watches_.find(&source);
        // A changed value counts only where a value was read, and a child only under a row or the
        // rows' parent; other news would rebuild the list for nothing.
        if (watch != watches_.end()
            && (event == valueChanged
                    ? watch->second.value
                    : watch->second.children && (event == childAdded || event == childRemoved)))
            rebuild();
    }
    // The entry must go with the node, or the next rebuild would call removePeer through a
    // dangling pointer.
    void peerDetached(xqPeerImpl& source) override { watches_.erase(&source); }

private:
    XFAFormFieldImpl& field_;
    XFANode element_;
    Watches watches_;
};

}

void ApplyBindItems(XFAFormFieldImpl& field, XFANodeImpl& element, const xqString& connection)
{
    if (!takesItems(field, element))
        return;
    const xqString own = element.getText(XFATag::connection);
    // Without a reference, the connection is a database's, which no merge names.
    if (element.getText(XFATag::ref).isEmpty()) {
        if (connection.isEmpty())
            bindItemsFromConnection(field, element);
    } else if (own.isEmpty() && connection.isEmpty()) {
        // The field gets the listener before the first rebuild, and the new one takes the place of
        // any earlier listener with its links.
        const auto listener = makeRef<XFAFormItemsDataListener>(field, element);
        field.itemsListener = listener;
        // Both names are equal and not empty here. The items come from the record in scope, and a
        // listener on the form's own data would overwrite them, so it is dropped first.
        listener->rebuild();
    } else if (own.view() == connection.view()) {
        field.itemsListener = nullptr;
        bindItems(
            field, element, XFAFormModelImpl::require(field).merge().findScopeRecord(field), true);
    }
}
