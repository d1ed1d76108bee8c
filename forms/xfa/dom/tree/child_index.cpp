/*
 * Keeps lookup tables for trees with more than 64 children in reach, so that finding a child by
 * name or class needs no full walk. Lookups get the index from `of`, then extend their table from
 * where its walk last stopped. Changes to the tree arrive through childAdded, childWillLeave and
 * childRenamed, which visit the tables of the parent and of owners reached through transparent
 * ancestors. The tables hold raw pointers, so a departing child must be reported while it is still
 * linked.
 */
#include "forms/xfa/dom/tree/child_index.h"

#include <algorithm>

namespace {

// Each row of a long table may have some dozen children, and shouldn't pay for an index.
constexpr std::size_t longestWalk = 64;

}

// Walks in document order without a stack. With a transparent A holding a1 and a2, followed by B,
// the scope order is A, a1, a2, B. From a2 it climbs to A, whose parent is the owner, and goes on
// to B. The tree must lie below the owner, or the climb would miss its stop.
XFATreeImpl* NextWithin(XFATreeImpl& owner, XFAReach reach, XFATreeImpl* tree)
{
    if (!tree)
        return owner.getFirstChild();
    if (reach == XFAReach::scope && tree->hasChildren() && tree->isTransparent())
        return tree->getFirstChild();
    while (!tree->getNextSibling() && tree->getParent() != &owner)
        tree = tree->getParent();
    return tree->getNextSibling();
}

void XFAChildIndex::Row::append(XFATreeImpl& tree)
{
    trees_.push_back(&tree);
    if (std::ranges::find(firstOfEachClass_, tree.getClassName(), &XFATreeImpl::getClassName)
        == firstOfEachClass_.end())
        firstOfEachClass_.push_back(&tree);
}

// The row must not be empty. First-of-class entries stand in row order, so the last tree can only
// be the last entry there.
void XFAChildIndex::Row::removeLast()
{
    if (firstOfEachClass_.back() == trees_.back())
        firstOfEachClass_.pop_back();
    // Keeps the map covering an unbroken front part of the row, because placeOf takes the map's
    // size as the next place to fill in.
    if (places_)
        places_->erase(trees_.back());
    trees_.pop_back();
}

std::size_t XFAChildIndex::Row::placeOf(const XFATreeImpl& tree)
{
    if (trees_.size() <= longestWalk)
        return static_cast<std::size_t>(std::ranges::find(trees_, &tree) - trees_.begin());
    // The argument is a number of buckets; the map starts empty. If 100 trees are placed and 3
    // more are appended, the loop below adds just places 100 to 102.
    if (!places_)
        places_ = std::make_unique<decltype(places_)::element_type>(trees_.size());
    for (std::size_t place = places_->size(); place < trees_.size(); ++place)
        places_->emplace(trees_[place], place);
    const auto found = places_->find(&tree);
    return found != places_->end() ? found->second : trees_.size();
}

void XFAChildIndex::Table::clear()
{
    if (last)
        rows = decltype(rows)(); // clearing would keep, and wipe, all its buckets
    last = nullptr;
    caughtUpAt = 0;
    newcomers.clear();
}

// A transparent tree brings its children into the scope, and their keys may be in many rows, so
// the whole table goes. Otherwise one row is marked, and is created if need be, so that a later
// lookup of that key starts anew.
void XFAChildIndex::Table::spoil(XFATreeImpl& tree)
{
    if (reach == XFAReach::scope && tree.hasChildren() && tree.isTransparent())
        clear();
    else if (last)
        rows[KeyOf(tree, by)].isSpoiled = true;
}

// Forgets the last tree alone, as when rows are removed from the end. False where that can't be.
bool XFAChildIndex::Table::stepBack(XFATreeImpl& tree)
{
    // The previous sibling becomes the new end of the walk. If it is transparent, the walk may
    // have ended somewhere below it instead, so stepping back is refused.
    XFATreeImpl* previous = tree.getPreviousSibling();
    if (last != &tree || !previous || (reach == XFAReach::scope && previous->isTransparent()))
        return false;
    const auto row = rows.find(KeyOf(tree, by));
    if (row == rows.end() || row->second.isSpoiled || row->second.trees().back() != &tree)
        return false;
    row->second.removeLast();
    // An unspoiled row in the table is never empty, which the calls of back() on its trees rely
    // on.
    if (row->second.trees().empty())
        rows.erase(row);
    last = previous;
    return true;
}

void XFAChildIndex::Table::settleNewcomers()
{
    // The list is taken out first, because spoil may clear the table and its newcomers during the
    // loop. After such a clear the remaining ones change nothing, and the next walk meets them.
    for (XFATreeImpl* tree : std::exchange(newcomers, {})) {
        // A table's new row comes right behind its last one, and before the total.
        XFATreeImpl* previous = tree->getPreviousSibling();
        // If the walk ended at the previous sibling, the newcomer lies beyond it and catchUp will
        // come to it; appending it here would list it twice. In a scope, a transparent neighbour
        // could have further trees in between.
        const bool isSeen = previous && previous != last
            && (reach == XFAReach::children
                || (!tree->isTransparent() && !previous->isTransparent()));
        const auto row = isSeen ? rows.find(KeyOf(*tree, by)) : rows.end();
        // For row1, row2, total, a row3 put before the total follows row2, the last of its key, so
        // appending keeps the order. Anywhere else the row is spoiled.
        if (row != rows.end() && !row->second.isSpoiled && row->second.trees().back() == previous)
            row->second.append(*tree);
        else
            spoil(*tree);
    }
}

void XFAChildIndex::Table::catchUp(XFATreeImpl& owner)
{
    // Finding that nothing follows a deep tree takes as many steps as it lies deep.
    if (caughtUpAt == XFATreeImpl::getChangeCount())
        return;
    // Spoiled rows are passed over, but `last` still moves on; they are refilled after a clear.
    while (XFATreeImpl* next = NextWithin(owner, reach, last)) {
        last = next;
        if (Row& row = rows[KeyOf(*next, by)]; !row.isSpoiled)
            row.append(*next);
    }
    caughtUpAt = XFATreeImpl::getChangeCount();
}

// True where the walk ended at this tree or below it, not for trees it has passed. If such a tree
// left, `last` would point outside the owner.
bool XFAChildIndex::Table::hasReached(const XFATreeImpl& tree) const
{
    return last == &tree || (last && tree.isAncestorOf(*last));
}

XFAChildIndex* XFAChildIndex::of(XFATreeImpl& owner, XFAReach reach)
{
    if (owner.index_ && (reach == XFAReach::scope || owner.getChildCount() > longestWalk))
        return owner.index_.get();
    std::size_t count = owner.getChildCount();
    // Few direct children can still open a wide scope: ten transparent areas with ten children
    // each need an index. The count stops at 65, which is enough to decide.
    if (reach == XFAReach::scope && count <= longestWalk) {
        count = 0;
        for (XFATreeImpl* tree = nullptr;
             count <= longestWalk && (tree = NextWithin(owner, reach, tree));)
            ++count;
    }
    if (count <= longestWalk)
        return nullptr;
    owner.index_ = std::make_unique<XFAChildIndex>();
    return owner.index_.get();
}

XFAChildIndex::Row* XFAChildIndex::findRow(XFATreeImpl& owner, XFAReach reach, XFABy by, xqAtom key)
{
    XFAChildIndex* index = of(owner, reach);
    if (!index)
        return nullptr;
    const auto found = std::ranges::find_if(index->tables_,
        [&](const auto& table) { return table->reach == reach && table->by == by; });
    Table& table = found != index->tables_.end()
        ? **found
        : *index->tables_.emplace_back(new Table{reach, by});
    // Settling comes before the test, since it may spoil the very row that is asked for. Other
    // spoiled rows stay until their own key is wanted.
    table.settleNewcomers();
    if (const auto row = table.rows.find(key); row != table.rows.end() && row->second.isSpoiled)
        table.clear();
    table.catchUp(owner);

    // An empty row says that there is no such child, while null tells the caller to walk.
    static Row none;
    const auto row = table.rows.find(key);
    return row != table.rows.end() ? &row->second : &none;
}

const std::vector<XFATreeImpl*>* XFAChildIndex::findChildren(XFATreeImpl& owner)
{
    XFAChildIndex* index = of(owner, XFAReach::children);
    if (!index)
        return nullptr;
    std::vector<XFATreeImpl*>& children = index->children_;
    // Resumes behind the last known child, so appended children are picked up without any notice.
    while (XFATreeImpl* next
        = children.empty() ? owner.getFirstChild() : children.back()->getNextSibling())
        children.push_back(next);
    return &children;
}

// The visitor also learns whether the child, with what is below it, ends the table's walk.
template <class Visit> void XFAChildIndex::forEachTableWith(XFATreeImpl& child, const Visit& visit)
{
    // Asking for transparency costs more than looking for an index, which few trees have.
    XFATreeImpl* farthest = nullptr;
    for (XFATreeImpl* owner = child.parent_; owner; owner = owner->parent_)
        if (owner->index_)
            farthest = owner;
    if (!farthest)
        return;

    // Stays true while neither the child nor an ancestor below the owner has a next sibling, which
    // means nothing follows the child in that owner's walk.
    bool endsWalk = !child.next_;
    for (XFATreeImpl* owner = child.parent_;; owner = owner->parent_) {
        if (owner->index_)
            for (const auto& table : owner->index_->tables_)
                if (table->last && (table->reach == XFAReach::scope || owner == child.parent_))
                    visit(*table, endsWalk);
        // A walk from further up doesn't enter an owner that isn't transparent, so tables above it
        // can't hold the child.
        if (owner == farthest || !owner->isTransparent())
            return;
        endsWalk = endsWalk && !owner->next_;
    }
}

void XFAChildIndex::childAdded(XFATreeImpl& child)
{
    // Appending leaves the known front part valid; an insertion shifts it.
    if (child.next_ && child.parent_->index_)
        child.parent_->index_->children_.clear();
    forEachTableWith(child, [&](Table& table, bool endsWalk) {
        if (!endsWalk)
            table.newcomers.push_back(&child);
    });
}

void XFAChildIndex::childWillLeave(XFATreeImpl& child)
{
    if (XFAChildIndex* index = child.parent_->index_.get()) {
        // A last child is in the list only if the list has reached the full child count.
        if (child.next_)
            index->children_.clear();
        else if (index->children_.size() == child.parent_->childCount_)
            index->children_.pop_back();
    }
    forEachTableWith(child, [&](Table& table, bool endsWalk) {
        // Must come first, so that no pointer to the departing child stays among the newcomers.
        table.settleNewcomers();
        if (table.stepBack(child))
            return;
        // A child that ends the walk and wasn't reached lies beyond `last`, so no row holds it and
        // nothing is done.
        if (table.hasReached(child))
            table.clear();
        else if (!endsWalk)
            table.spoil(child);
    });
}

void XFAChildIndex::childRenamed(XFATreeImpl& child)
{
    forEachTableWith(child, [&](Table& table, bool endsWalk) {
        // A name also decides whether the children count in the scope.
        if (table.by != XFABy::name && (table.reach != XFAReach::scope || !child.hasChildren()))
            return;
        // The latest newcomer hasn't been asked for its name yet, so naming it right after adding
        // it costs no table.
        const bool isNew = !table.newcomers.empty() && table.newcomers.back() == &child;
        if (table.hasReached(child) || (!endsWalk && !isNew))
            table.clear();
    });
}
