#pragma once

#include "forms/xfa/dom/tree/tree.h"

#include <unordered_map>

// How far a look among a tree's children goes.
enum class XFAReach : bool {
    children,
    scope, // each transparent child is followed by its own children
};

// The tree behind this one in such a walk; the first for null, and null at the end.
XFATreeImpl* NextWithin(XFATreeImpl& owner, XFAReach reach, XFATreeImpl* tree);

inline xqAtom KeyOf(XFATreeImpl& tree, XFABy by)
{
    return by == XFABy::name ? tree.getName() : tree.getClassName();
}

// What a tree with many children knows of them, so that finding one walks none of the others. Each
// table is made when it is first asked for, and goes on from where it ended when more have been
// appended. Any other change spoils the row that it touches, and asking for that one starts anew.
class XFAChildIndex {
public:
    // Trees in their order, each of which knows its place.
    class Row {
    public:
        void append(XFATreeImpl& tree);
        void removeLast();
        const std::vector<XFATreeImpl*>& trees() const { return trees_; }
        const std::vector<XFATreeImpl*>& firstOfEachClass() const { return firstOfEachClass_; }
        std::size_t placeOf(const XFATreeImpl& tree); // the row's length when it isn't there

        bool isSpoiled = false;

    private:
        std::vector<XFATreeImpl*> trees_;
        std::vector<XFATreeImpl*> firstOfEachClass_;
        std::unique_ptr<std::unordered_map<const XFATreeImpl*, std::size_t>> places_;
    };

    // Null where a walk is as quick.
    static Row* findRow(XFATreeImpl& owner, XFAReach reach, XFABy by, xqAtom key);
    static const std::vector<XFATreeImpl*>* findChildren(XFATreeImpl& owner);

    // The child is linked at that moment. One that was added may still be under construction.
    static void childAdded(XFATreeImpl& child);
    static void childWillLeave(XFATreeImpl& child);
    static void childRenamed(XFATreeImpl& child);

private:
    struct Table {
        XFAReach reach;
        XFABy by;
        std::unordered_map<xqAtom, Row> rows;
        XFATreeImpl* last = nullptr; // what comes behind it is not in the rows yet
        std::uint64_t caughtUpAt = 0; // XFATreeImpl::getChangeCount
        std::vector<XFATreeImpl*> newcomers; // before `last`, and not yet asked for their names

        void clear();
        void spoil(XFATreeImpl& tree);
        bool stepBack(XFATreeImpl& tree);
        void settleNewcomers();
        void catchUp(XFATreeImpl& owner);
        bool hasReached(const XFATreeImpl& tree) const;
    };

    static XFAChildIndex* of(XFATreeImpl& owner, XFAReach reach);
    template <class Visit> static void forEachTableWith(XFATreeImpl& child, const Visit& visit);

    std::vector<XFATreeImpl*> children_; // the first of them
    std::vector<std::unique_ptr<Table>> tables_;
};
