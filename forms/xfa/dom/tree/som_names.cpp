/*
 * Answers where a tree stands among the trees of its scope that go by the same name or class, and
 * writes the SOM expressions built on that. Namesakes collects those trees, from the child index
 * where there is a row and by a walk otherwise, and the methods for index, siblings and lists read
 * their answers from it. It needs a tree with a parent, so its callers deal with the top of a tree
 * first. An expression is made from the leaf upwards: a step and its index, put behind the
 * expression of the parent.
 */
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/tree/child_index.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/dom/tree/scopes.h"

#include <string>

namespace {

// The trees of a tree's scope that go by its name, itself among them.
class Namesakes {
public:
    // The tree must have a parent, since ScopeOf starts from it without a check.
    Namesakes(XFATreeImpl& tree, XFABy by)
    {
        XFATreeImpl& scope = ScopeOf(tree);
        // isSameName is virtual and may be stricter than equal keys, so what the index or the walk
        // offers still has to pass it.
        const auto isSame = [&](XFATreeImpl* other) { return tree.isSameName(*other, by); };
        // Without a row the scope is walked. With one, the first tree of each class answers for
        // its class: if all of them agree, the row is used as it stands, otherwise the trees that
        // pass are copied out.
        auto* row = XFAChildIndex::findRow(scope, XFAReach::scope, by, KeyOf(tree, by));
        if (!row) {
            for (XFATreeImpl* other = nullptr; (other = NextWithin(scope, XFAReach::scope, other));)
                if (isSame(other))
                    found_.push_back(other);
        } else if (std::ranges::all_of(row->firstOfEachClass(), isSame))
            row_ = row;
        else
            std::ranges::copy_if(row->trees(), std::back_inserter(found_), isSame);
    }

    const std::vector<XFATreeImpl*>& trees() const { return row_ ? row_->trees() : found_; }
    std::size_t placeOf(const XFATreeImpl& tree) const
    {
        // A tree missing from found_ gets the size of found_, one past the last place.
        return row_ ? row_->placeOf(tree)
                    : static_cast<std::size_t>(std::ranges::find(found_, &tree) - found_.begin());
    }

private:
    // Borrowed from the index. While it is null, found_ holds the answer.
    XFAChildIndex::Row* row_ = nullptr;
    std::vector<XFATreeImpl*> found_;
};

void appendIndex(xqString& step, XFATreeImpl& tree, bool omitsZero)
{
    // A step such as "#subform" counts by class, as counting by name would raise for a nameless
    // tree. The third "b" becomes "b[2]"; the first becomes "b[0]", or stays "b" with omitsZero.
    const std::size_t index
        = tree.getIndex(step.view().starts_with('#') ? XFABy::className : XFABy::name);
    if (index != 0 || !omitsZero)
        step.appendChar('[').append(std::string_view(std::to_string(index))).appendChar(']');
}

}

xqString EscapeSOMDots(const xqString& text)
{
    // A dot separates steps, so the name "a.b" must be written "a\.b" to stay one step.
    return text.containsChar('.') ? xqString(text).replaceAll(".", "\\.") : text;
}

bool XFATreeImpl::hasName()
{
    return !getName().isEmpty();
}

xqString XFATreeImpl::getSOMName()
{
    return hasName() ? xqString(getName()) : xqString("#").append(getClassName().view());
}

void XFATreeImpl::requireName(XFABy by, const char* asked, const char* instead)
{
    if (by == XFABy::name && getName().isEmpty())
        ThrowXFAError(XFAError::namelessObject, {asked, instead});
}

bool XFATreeImpl::isSameName(XFATreeImpl& other, XFABy by)
{
    return KeyOf(*this, by) == KeyOf(other, by);
}

std::size_t XFATreeImpl::getIndex(XFABy by)
{
    // Asked before the parent is looked at, so a nameless tree raises at the top too, where the
    // index would be 0.
    requireName(by, "index", "classIndex");
    return parent_ ? Namesakes(*this, by).placeOf(*this) : 0;
}

XFATreeImpl* XFATreeImpl::getSibling(std::size_t index, XFABy by)
{
    // A tree without a parent is its own only sibling, at place 0.
    if (!parent_)
        return index == 0 ? this : nullptr;
    const Namesakes namesakes(*this, by);
    return index < namesakes.trees().size() ? namesakes.trees()[index] : nullptr;
}

XFATreeImpl* XFATreeImpl::getLastSibling(XFABy by)
{
    if (!parent_)
        return this;
    const Namesakes namesakes(*this, by);
    // Falls back on the tree itself, so the result is never null.
    return namesakes.trees().empty() ? this : namesakes.trees().back();
}

XFATreeList XFATreeImpl::getAll(XFABy by)
{
    requireName(by, "all", "classAll");
    return parent_ ? XFATreeListImpl::of(Namesakes(*this, by).trees())
                   : XFATreeListImpl::of({this});
}

XFATreeImpl* XFATreeImpl::findDescendant(xqAtom name, XFABy by)
{
    // The direct parent decides, which may be a transparent tree between this one and the one
    // found. Trees that it hides are passed over, and the search goes on to the next.
    const auto isFound = [](XFATreeImpl* tree) { return tree->parent_->showsChildByName(*tree); };
    if (const auto* row = XFAChildIndex::findRow(*this, XFAReach::scope, by, name)) {
        const auto found = std::ranges::find_if(row->trees(), isFound);
        return found != row->trees().end() ? *found : nullptr;
    }
    for (XFATreeImpl* tree = nullptr; (tree = NextWithin(*this, XFAReach::scope, tree));)
        if (KeyOf(*tree, by) == name && isFound(tree))
            return tree;
    return nullptr;
}

xqString XFATreeImpl::getSOMExpression(XFATreeImpl* root, bool omitsZeroIndex)
{
    if (this == root)
        return "$"_xq;
    xqString step = EscapeSOMDots(getSOMName());
    if (step.isEmpty())
        ThrowXFAError(XFAError::kindWithoutName, {getClassName().view()});
    // omitsZeroIndex counts for this last step alone: the call for the parent leaves it false,
    // which gives "a[0].b" and not "a.b".
    appendIndex(step, *this, omitsZeroIndex);
    // A root that is not above the tree is never met, so the expression then starts at the top.
    if (!parent_ || parent_ == root)
        return step;
    return parent_->getSOMExpression(root).appendChar('.').append(step);
}

xqString XFATreeImpl::getShortestSOMExpression(XFATreeImpl& root)
{
    if (!root.isAncestorOf(*this))
        return xqString::getEmpty();
    SOMNameFilter filter(getSOMName());
    const auto belowRoot = makeRef<XFATreeListImpl>();
    belowRoot->collect(filter, root);

    xqString step = EscapeSOMDots(getSOMName());
    // Counts the trees of that name that the parent can reach. The index is written only when
    // there are several.
    const std::size_t nearby = parent_->resolveNodes(xqString(step).append("[*]"))->getLength();
    if (nearby > 1)
        appendIndex(step, *this, false);
    // When the parent reaches as many as there are below the root, the step alone will do. With
    // two "b" nearby and five below the root, the parent's expression goes in front, as in
    // "a.b[1]". Stopping at the root keeps the recursion below it.
    if (nearby == belowRoot->getLength() || parent_ == &root)
        return step;
    return parent_->getShortestSOMExpression(root).appendChar('.').append(step);
}
