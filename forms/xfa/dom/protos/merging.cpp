#include "forms/engine/xml/xml_error_ids.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/node/node_extras.h"
#include "forms/xfa/dom/protos/fragment_context.h"
#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/tree/occurrences.h"

#include <unordered_set>

namespace {

xqAtom ownValue(XFANodeImpl& node, xqAtom name)
{
    const xqAttrImpl* attribute = node.getXMLAttributeNode(name);
    return attribute ? attribute->getValueAtom() : xqAtom();
}

bool states(XFANodeImpl& node, XFATag attribute)
{
    return node.isPropertyTypeSpecified(attribute, XFAPropertyType::attribute, XFAInherit::yes, 0);
}

// Text has no link to its prototype: it is a copy.
bool isCopiedText(const XFANodeImpl& node)
{
    return node.getTag() <= XFATag::hashXML;
}

// The prototype's children that a child of the node uses itself are not brought in again.
std::unordered_set<std::string_view> idsUsedByChildren(const XFANodeImpl& node)
{
    std::unordered_set<std::string_view> ids;
    for (XFANodeImpl* child : node.children()) {
        if (const xqAtom usehref = ownValue(*child, "usehref"_xa)) {
            if (const std::size_t hash = usehref.view().find('#'); hash != std::string_view::npos)
                ids.insert(usehref.view().substr(hash + 1));
        } else if (const xqAtom use = ownValue(*child, "use"_xa); !use.isEmpty())
            ids.insert(use.view().substr(1));
    }
    return ids;
}

void mark(xqNodeImpl* xml, XFAProtoMarks marks)
{
    if (xml && marks.leftOut)
        xml->setMarked(true, true);
    if (xml && marks.fragment)
        xml->setKeepMark(true, true);
}

bool isFromFragment(const xqNodeImpl* xml)
{
    return xml && xml->isKeepMark();
}

std::size_t heightOfUsers(const XFAProtoableNodeImpl& node)
{
    std::size_t height = 0;
    for (std::size_t i = 0; i < node.getUserCount(); ++i)
        height = std::max(height, 1 + heightOfUsers(*node.getUser(i)));
    return height;
}

}

xqString PrefixIdReference(
    const xqString& reference, const xqString& prefix, std::vector<xqAtom>* ids)
{
    if (!reference.view().starts_with('#'))
        return reference;
    const std::string_view id = reference.view().substr(1);
    if (ids)
        ids->push_back(InternAtom(id));
    return xqString("#").append(prefix).appendChar(':').append(id);
}

void XFAProtoableNodeImpl::checkChain(const XFAProtoableNodeImpl& proto)
{
    std::size_t length = heightOfUsers(*this);
    for (const XFAProtoableNodeImpl* node = &proto; node; node = node->getProto(), ++length)
        if (node == this)
            ThrowXFAError(XFAError::basedOnItself, {getSOMExpression()});
    if (length >= maxXFADepth)
        ThrowXFAError(XFAError::cannotBePlaced, {getName().view()});
}

bool XFAProtoableNodeImpl::setProto(
    XFAProtoableNodeImpl& proto, XFAProtoMode mode, XFAProtoMarks marks)
{
    if (&proto == this)
        return false;
    if (proto_ == &proto)
        return true;
    const XFANode held[] = {this, &proto};
    checkChain(proto);
    if (proto_)
        detachProto();
    if (marks.fragment) {
        clearFragment();
        isFragmentApplied_ = isExternal_;
    }
    merge(proto, mode, marks);
    return true;
}

void XFAProtoableNodeImpl::setProtoLink(XFAProtoableNodeImpl& proto)
{
    checkChain(proto);
    link(&proto);
    for (const XFANode& child : proto.children().snapshot()) {
        auto* model = castObject<XFAProtoableNodeImpl>(child.get());
        const XFAChildReln* relation = getChildRelation(child->getTag());
        // Being a property, it doesn't say so itself.
        if (model && model->XFATreeImpl::isTransparent() && relation
            && relation->max != XFAChildReln::unbounded)
            inherit(*model);
    }
}

bool XFAProtoableNodeImpl::reapplyProto(XFAProtoMode mode)
{
    const XFAProtoableNode proto = proto_;
    if (!proto)
        return false;
    detachProto();
    return setProto(*proto, mode);
}

void XFAProtoableNodeImpl::merge(
    XFAProtoableNodeImpl& proto, XFAProtoMode mode, XFAProtoMarks marks)
{
    const NestingLevel level(*this);
    proto.resolveOwnReference();
    FragmentContext* context = nullptr;
    if (mode == XFAProtoMode::shared) {
        checkChain(proto);
        link(&proto);
        // Without it, the content that the node may get couldn't be read back.
        if (const xqAtom type
            = proto.getTag() == XFATag::exData ? ownValue(proto, "contentType"_xa) : xqAtom();
            type && !ownValue(*this, "contentType"_xa)) {
            const PeerNotificationMute mute(*this);
            const DocumentChangeGuard guard(*this);
            setXMLAttribute("contentType"_xa, type);
        }
        if (!proto.hasChildren() && !(hasChildren() && proto.hasProto()))
            return;
    } else {
        context = getModel() ? getModel()->fragmentContext : nullptr;
        if (marks.fragment)
            ensureExtras().fragmentSource = &proto;
    }

    const bool locks
        = isReadOnly() || proto.isReadOnly() || (getParent() && getParent()->isReadOnly());
    setReadOnly(false);
    if (mode == XFAProtoMode::copying)
        copyAttributes(proto, context, marks);
    mergeChildren(proto, mode, marks);
    if (context)
        prefixReferences(context->prefix, &context->referencedIds);
    if (locks)
        lock();
}

void XFAProtoableNodeImpl::copyAttributes(
    XFAProtoableNodeImpl& proto, FragmentContext* context, XFAProtoMarks marks)
{
    for (const XFAAttributeInfo& attribute : getNodeSchema().attributes()) {
        const XFATag tag = attribute.tag;
        if (tag == XFATag::usehref || !states(proto, tag) || states(*this, tag))
            continue;
        XFAAttribute value = proto.getAttribute(tag);
        if (context && tag == XFATag::id)
            value = XFAStringImpl::fromText(
                xqString(context->prefix).appendChar(':').append(value->toString()));
        else if (context && tag == XFATag::use)
            value = XFAStringImpl::fromText(
                PrefixIdReference(value->toString(), context->prefix, &context->referencedIds));
        if (tag == XFATag::use) {
            // What it names may not have been copied yet.
            XFANodeImpl::setAttribute(value, tag);
            requireModel().addUseNode(*this);
        } else
            setAttribute(value, tag);
        mark(getXMLAttributeNode(getTagName(tag)), marks);
    }
}

void XFAProtoableNodeImpl::mergeChildren(
    XFAProtoableNodeImpl& proto, XFAProtoMode mode, XFAProtoMarks marks)
{
    const bool copies = mode == XFAProtoMode::copying;
    const auto usedIds = idsUsedByChildren(*this);
    const auto apply = [&](XFANodeImpl& child, XFATreeImpl* match, bool creates) {
        const xqAtom id = ownValue(child, "id"_xa);
        if ((copies || child.getTag() != XFATag::proto)
            && (id.isEmpty() || !usedIds.contains(id.view())))
            applyProtoChild(child, static_cast<XFANodeImpl*>(match), creates, mode, marks);
    };

    // An empty text that was only made to be read would hide the prototype's.
    for (const XFANode& child : children().snapshot())
        if (isCopiedText(*child) && child->isDefault())
            child->remove();

    // Limited properties that the node lacks are inherited when they are read.
    const Members own = getPropertiesAndChildren();
    const bool mergesProperties = copies || !own.properties.empty();
    const Members inherited
        = mergesProperties ? proto.collectProperties({}) : proto.getPropertiesAndChildren();
    if (mergesProperties) {
        XFAOccurrences matches(own.properties);
        for (const XFANode& child : inherited.properties)
            apply(*child, matches.next(*child).partner, copies);
    }
    if (const XFANode child = proto.peekOneOfChild())
        apply(*child, XFANodeImpl::readOneOfChild(XFARead::peek), copies);
    XFAOccurrences matches(own.children);
    for (const XFANode& child : inherited.children)
        apply(*child, own.children.empty() ? nullptr : matches.next(*child).partner, true);
}

void XFAProtoableNodeImpl::applyProtoChild(
    XFANodeImpl& child, XFANodeImpl* match, bool creates, XFAProtoMode mode, XFAProtoMarks marks)
{
    auto* model = castObject<XFAProtoableNodeImpl>(&child);
    if (match) {
        auto* user = castObject<XFAProtoableNodeImpl>(match);
        if (user && model && user->getTag() == model->getTag()
            && ownValue(*user, "usehref"_xa).isEmpty() && ownValue(*user, "use"_xa).isEmpty())
            user->setProto(*model, mode, marks);
        return;
    }
    if (!creates)
        return;

    XFANode made;
    {
        const PeerNotificationMute mute(*this);
        const DocumentChangeGuard guard(*this, mode == XFAProtoMode::shared);
        made = model ? model->instantiate(*this, mode) : child.clone(this, XFADepth::deep);
        if (!made)
            ThrowEngineError(XMLError::readOnly);
        if (!model) {
            marks.leftOut |= child.isMarked() || isMarked();
            marks.fragment |= isFromFragment(child.getXMLNode()) || isFromFragment(getXMLNode());
        }
        if (mode == XFAProtoMode::shared || child.isDefault(XFAInherit::yes))
            made->makeDefault();
        mark(made->getXMLNode(), marks);
    }
    notifyPeers(XFANotification::childAdded, made->getClassName(), made.get());
}

XFANodeImpl* XFAProtoableNodeImpl::instantiate(XFANodeImpl& parent, XFAProtoMode mode)
{
    const PeerNotificationMute mute(parent, mode == XFAProtoMode::shared);
    XFAModelImpl& model = parent.getModel() ? *parent.getModel() : requireModel();
    model.countProtoNode();
    const XFANode made = model.createNode(getTag(), &parent, ""_xa, getNS(), true);
    auto* user = castObject<XFAProtoableNodeImpl>(made.get());
    if (!user)
        ThrowEngineError(XFAError::wrongArgumentType);

    const bool isOfOtherModel = parent.getModel() != getModel();
    if (!getName().isEmpty())
        user->setTreeName(getName());
    mark(user->getXMLNode(),
        {isMarked() || parent.isMarked(), isOfOtherModel || isFromFragment(getXMLNode())});
    user->merge(*this, mode, {.fragment = isOfOtherModel});
    user->markAs(mode);
    user->isExternal_ = isExternal_;
    return user;
}

void XFAProtoableNodeImpl::markAs(XFAProtoMode mode)
{
    if (mode == XFAProtoMode::shared)
        makeDefault();
    else
        makeNonDefault();
}

void XFAProtoableNodeImpl::detachProto()
{
    const XFANode held(this);
    link(nullptr);
    const std::vector<XFANode> all = children().snapshot();
    for (auto next = all.rbegin(); next != all.rend(); ++next) {
        auto* child = castObject<XFAProtoableNodeImpl>(next->get());
        if (!child || child->getParent() != this || (!child->proto_ && !isCopiedText(*child)))
            continue;
        if (child->isDefault())
            child->remove();
        else if (!ownValue(*child, "use"_xa).isEmpty())
            child->resolveReference(Reference::use);
        else if (child->proto_ && ownValue(*child, "usehref"_xa).isEmpty())
            child->detachProto();
    }
    // On a default, every attribute has that mark.
    if (!isDefault())
        for (const XFAAttributeInfo& attribute : getNodeSchema().attributes())
            if (const xqAttrImpl* xml = getXMLAttributeNode(getTagName(attribute.tag));
                xml && xml->isExcluded())
                removeXMLAttribute(xml->getLocalName());
}

void XFAProtoableNodeImpl::clearFragment()
{
    if (extras())
        extras()->fragmentSource = nullptr;
    const std::vector<XFANode> all = children().snapshot();
    for (auto child = all.rbegin(); child != all.rend(); ++child)
        if (isFromFragment((*child)->getXMLNode()) && (*child)->getParent() == this)
            (*child)->remove();
    for (const XFAAttributeInfo& attribute : getNodeSchema().attributes())
        if (isFromFragment(getXMLAttributeNode(getTagName(attribute.tag))))
            setAttribute(nullptr, attribute.tag);
}

XFANodeImpl* XFAProtoableNodeImpl::getFragmentSource() const
{
    return extras() ? extras()->fragmentSource.get() : nullptr;
}

void XFAProtoableNodeImpl::clearFragmentSources()
{
    if (extras())
        extras()->fragmentSource = nullptr;
    for (XFANodeImpl* child : children())
        if (auto* protoable = castObject<XFAProtoableNodeImpl>(child))
            protoable->clearFragmentSources();
}

void XFAProtoableNodeImpl::materialize(bool cutsLinks)
{
    const XFANode held(this);
    makeNonDefault(XFADepth::deep);
    for (const XFAAttributeInfo& attribute : getNodeSchema().attributes()) {
        const XFATag tag = attribute.tag;
        if (tag == XFATag::id || tag == XFATag::use || tag == XFATag::usehref
            || getXMLAttributeNode(getTagName(tag)))
            continue;
        if (const XFAAttribute value = peekAttribute(tag))
            setAttribute(value, tag);
    }

    const auto materializeChild = [&](XFANodeImpl* child) {
        if (auto* protoable = castObject<XFAProtoableNodeImpl>(child))
            protoable->materialize(cutsLinks);
    };
    const Members members = collectProperties({});
    for (const XFANode& property : members.properties)
        materializeChild(getElement(property->getTag(), property->getOccurrenceInParent()));
    if (peekOneOfChild())
        materializeChild(getOneOfChild());
    for (const XFANode& child : members.children)
        materializeChild(child.get());

    if (!cutsLinks)
        return;
    link(nullptr);
    if (extras())
        extras()->fragmentSource = nullptr;
    isExternal_ = isFragmentApplied_ = isUnresolvable_ = false;
}
