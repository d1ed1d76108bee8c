/*
 * Decides whether a tree may arrive, leave or be renamed without changing the position of a closed
 * sibling among its namesakes. Leaving and renaming both build on the check of the siblings that
 * follow.
 */
#include "forms/xfa/dom/tree/closings.h"

#include "forms/xfa/dom/model/model.h"

bool MayXFANamesakesShift(XFATreeImpl& parent, xqAtom name, XFATreeImpl* next)
{
    if (!XFATreeImpl::isAnyClosed())
        return true;
    // Records are counted, whatever their names are.
    const bool holdsRecords = parent.getTag() == XFATag::dataGroup && parent.getParent()
        && parent.getParent()->isKindOf(XFAModelImpl::classId);
    // Only later siblings can shift: if the first of three leaves, a closed third would become the
    // second.
    for (XFATreeImpl* tree = next; tree; tree = tree->getNextSibling())
        if ((holdsRecords || tree->getName() == name) && !tree->isSubtreeAccessible())
            return false;
    return true;
}

bool MayXFATreeLeave(XFATreeImpl& tree)
{
    XFATreeImpl* parent = tree.getParent();
    return !parent
        || (tree.isSubtreeAccessible()
            && MayXFANamesakesShift(*parent, tree.getName(), tree.getNextSibling()));
}

bool MayXFATreeBeRenamed(XFATreeImpl& tree, xqAtom name)
{
    XFATreeImpl* parent = tree.getParent();
    return tree.getName() == name
        || (MayXFATreeLeave(tree)
            && (!parent || MayXFANamesakesShift(*parent, name, tree.getNextSibling())));
}
