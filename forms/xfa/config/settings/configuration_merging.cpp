/*
 * Merges a further configuration packet into the one that is already loaded, in two steps.
 * mergePacket loads it into a model of its own and keeps that as pending; postLoad carries its
 * contents over and discards it. Merging goes down both trees side by side: values are
 * overwritten, children with a counterpart are merged, and the others are copied. Locked nodes are
 * left as they are.
 */
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <unordered_map>

namespace {

// A part that can't be merged costs that part alone.
template <class Step> void logFailureOf(XFANodeImpl& target, const Step& step)
{
    // Only the engine's own exceptions are logged on the target; others pass through and end the
    // merge.
    try {
        step();
    } catch (const xqExFull& error) {
        target.logError(error);
    }
}

void mergeAttributes(XFANodeImpl& source, XFANodeImpl& target)
{
    if (target.isReadOnly() || !source.getXMLElement())
        return;
    // Attributes are set one at a time, and one that is unknown or doesn't fit the target is
    // passed over without a message.
    for (const xqAttr& attribute : source.getXMLElement()->getAttributes()) {
        const xqAtom name = attribute->getLocalName();
        if (attribute->isNamespaceDeclaration()
            || target.requireModel().handleEventAttribute(*attribute, name, target, true))
            continue;
        // Setting the name that it has would cost its parent the index of all children.
        if (const xqAttrImpl* own = target.getXMLAttributeNode(name);
            own && own->getValueAtom() == attribute->getValueAtom())
            continue;
        if (const auto tag = LookupXFATagByName(name, XFANameKind::attribute);
            tag && target.isValidAttribute(*tag))
            logFailureOf(target, [&] { target.setText(attribute->getNodeValue(), *tag); });
    }
}

// The children of a `map` by their "from"; there may be thousands.
class EquateIndex {
public:
    // Stores plain pointers to the children of the map, so none of them may be removed while the
    // index is in use.
    explicit EquateIndex(XFANodeImpl& map)
        : map_(map)
    {
    }

    XFANodeImpl* findMatch(XFANodeImpl& equate)
    {
        // Goes on behind the last child indexed so far. Children that were cloned into the map
        // since the previous call are thus found as well, and each child is visited once, however
        // many equates are merged.
        while (XFANodeImpl* next = last_ ? last_->getNextSibling() : map_.getFirstChild()) {
            // emplace doesn't replace an entry, so the first of several children with the same
            // "from" is the one that is found.
            first_.emplace(fromOf(*next), next);
            last_ = next;
        }
        const auto found = first_.find(fromOf(equate));
        return found != first_.end() ? found->second : nullptr;
    }

private:
    static xqAtom fromOf(XFANodeImpl& node)
    {
        const xqAttrImpl* from = node.getXMLAttributeNode("from"_xa);
        // Children without a "from" share the empty key, so they match one another.
        return from ? from->getValueAtom() : ""_xa;
    }

    XFANodeImpl& map_;
    XFANodeImpl* last_ = nullptr;
    std::unordered_map<xqAtom, XFANodeImpl*> first_;
};

void mergeNode(XFANodeImpl& source, XFANodeImpl& target);

void mergeChild(XFANodeImpl& child, XFANodeImpl& target, EquateIndex& equates)
{
    // An entry that may occur any number of times and has no name can't be told from its siblings.
    // It is added to the list and not matched, apart from equate.
    const XFAChildReln* relation = target.getChildRelation(child.getTag());
    const bool isListItem = relation && relation->max == XFAChildReln::unbounded
        && !child.isValidAttribute(XFATag::name);
    if (!isListItem) {
        // The attributes follow after the content. The match is then marked as no longer default,
        // since it now holds what the packet said.
        if (XFANodeImpl* match = target.getChildByName(child.getName())) {
            mergeNode(child, *match);
            mergeAttributes(child, *match);
            return match->makeNonDefault();
        }
    } else if (XFANodeImpl* match
        = child.getTag() == XFATag::equate ? equates.findMatch(child) : nullptr)
        return mergeAttributes(child, *match);
    child.clone(&target, XFADepth::deep);
}

void mergeNode(XFANodeImpl& source, XFANodeImpl& target)
{
    if (target.isReadOnly())
        return target.logError(
            MakeXFAError(XFAError::locked, {target.getName().view()}, xfaWarning));

    auto* sourceValue = castObject<XFAConfigurationValueImpl>(&source);
    // Both sides must be values for this. In a mixed pair, a key and a value, the children are
    // merged as below.
    if (auto* value = castObject<XFAConfigurationValueImpl>(&target); value && sourceValue) {
        value->setValue(sourceValue->getValue());
        const auto* sourceUri = castObject<XFAConfigurationUriImpl>(&source);
        // The base path goes along with the address, as the two belong together.
        if (auto* uri = castObject<XFAConfigurationUriImpl>(&target); uri && sourceUri)
            uri->copyBasePath(*sourceUri);
        return;
    }
    // The index belongs to this target and is built at the first equate, so other nodes pay
    // nothing for it.
    EquateIndex equates(target);
    for (XFANodeImpl* child : source.children())
        logFailureOf(target, [&] { mergeChild(*child, target, equates); });
}

}

void XFAConfigurationModelImpl::mergePacket(xqElementImpl& packet, const XFACreatorInfo& creator)
{
    const auto further
        = makeRef<XFAConfigurationModelImpl>(XFANodeInit{getParent(), nullptr, &packet});
    // The XML document must be set before the packet is loaded.
    further->setXMLDocument(getXMLDocument());
    try {
        further->loadPacket(packet, creator);
    } catch (...) {
        // The model was given the same parent as this one, so after a failure it has to be taken
        // out again. The exception goes on to the caller.
        if (further->getParent())
            further->remove();
        throw;
    }
    pending_ = further;
}

void XFAConfigurationModelImpl::postLoad()
{
    // Taking the pending model out first means that a second call finds nothing and can't merge it
    // twice.
    const XFAConfigurationModel further = std::exchange(pending_, nullptr);
    if (!further)
        return;
    const Loading loading(*this);
    // The errors were logged on the model that is about to go. They are taken over even if a lock
    // prevents the merge.
    for (const xqExFull& error : further->getErrorList())
        addError(error);
    // With the check out here a locked configuration is skipped silently, whereas mergeNode would
    // log a warning.
    if (!isReadOnly())
        mergeNode(*further, *this);
    if (further->getParent())
        further->remove();
}
