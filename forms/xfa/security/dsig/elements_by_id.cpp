/*
 * Finds the element that an identifier stands for by comparing what the document has registered
 * with a list of "Id" attributes, which the first lookup gathers in one walk.
 */
#include "forms/xfa/security/dsig/elements_by_id.h"

#include "forms/engine/xml/query/document_order.h"

ElementsById::ElementsById(const xqNodeImpl& node)
    : root_(&GetTreeRoot(node))
    , document_(GetDocumentOf(node))
{
}

void ElementsById::read()
{
    if (std::exchange(isRead_, true))
        return;
    xqNodeImpl* otherRoot = root_ == document_.get() ? nullptr : document_.get();
    // A node outside its document has a root of its own, so both trees are walked; a null second
    // root is skipped.
    for (xqNodeImpl* root : {root_.get(), otherRoot}) {
        for (xqNodeImpl* node = root; node; node = node->getNextInTree(root)) {
            xqElementImpl* element = asElement(node);
            const xqAttrImpl* id = element ? element->getAttributeNodeNS(""_xa, "Id"_xa) : nullptr;
            if (!id || id->isNamespaceDeclaration())
                continue;
            // A second element with the same value empties the entry, and a third leaves it empty.
            if (const auto [entry, isNew] = elements_.try_emplace(id->getValueAtom(), element);
                !isNew)
                entry->second = nullptr;
        }
    }
}

xqElementImpl* ElementsById::find(xqAtom id)
{
    if (id.isEmpty())
        return nullptr;
    read();
    xqElementImpl* registered = document_ ? document_->getElementById(id) : nullptr;
    const auto found = elements_.find(id);
    if (found == elements_.end())
        return registered;
    return !registered || found->second == registered ? found->second.get() : nullptr;
}

bool ElementsById::isTaken(xqAtom id)
{
    // An identifier shared by several elements gives null in find() but still has its entry here.
    return find(id) || elements_.contains(id);
}
