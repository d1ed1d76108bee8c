/*
 * Answers what a node is called, where it stands among its namesakes, and which node a reference
 * means. A name is read from the XML attribute and cached until forgetName drops it. Position
 * depends on how the parent holds the node: children limited by the grammar are counted by class,
 * the rest by the general rules of the tree. References within the form and into external
 * fragments are looked up differently, but both results pass the same check for circles and for
 * the expected tags.
 */
#include "forms/engine/base/uuid.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/dom/tree/lists.h"

namespace {

// Children held this way are reached by their class, so they count as having no name and are not
// transparent.
bool isLimited(XFAPropertyType type)
{
    return type == XFAPropertyType::element || type == XFAPropertyType::oneOf;
}

XFAProtoableNodeImpl* checkReferenceTarget(
    XFANodeImpl& from, XFATreeImpl* found, XFATag tag, XFATag otherTag)
{
    auto* target = castObject<XFAProtoableNodeImpl>(found);
    if (!target)
        return nullptr;
    // Basing a node on its own ancestor would nest without end. This comes before the test of the
    // tag, so an ancestor throws even if its tag wouldn't have fitted.
    if (target->isAncestorOf(from))
        ThrowXFAError(XFAError::basedOnItself, {from.getSOMExpression()});
    return target->getTag() == tag || target->getTag() == otherTag ? target : nullptr;
}

XFATree findInFragment(XFAModelImpl& fragment, const xqString& reference, const SOMOptions& options)
{
    const auto hash = reference.findChar('#');
    // "x#abc" gives "abc". A reference without '#' means the first subform inside the template's
    // first subform.
    const xqString part
        = hash ? reference.substring(*hash + 1) : "som($template.#subform.#subform)"_xq;
    const auto bracket = part.findChar('(');
    // What doesn't have the form som(...) is taken as an id.
    if (!bracket || part.findNoCase("som") != 0)
        return fragment.getNodeById(FindAtom(part));
    xqString expression = part.substring(*bracket + 1);
    // Drops the closing bracket: "som($template.a)" leaves "$template.a".
    if (!expression.isEmpty())
        expression.truncate(expression.length() - 1);
    // An expression that doesn't start at a '$' root is searched for beneath the template's
    // subform, so "Address" becomes "$template.#subform..Address".
    if (!expression.view().starts_with('$'))
        expression = xqString("$template.#subform..").append(expression);
    return fragment.resolveNode(expression, options);
}

}

xqAtom XFANodeImpl::getName()
{
    if (name_)
        return name_;
    // Text has no name, and the fallback at the end must not be reached for it.
    if (xml_ && xml_->isText())
        return ""_xa;
    // Peeking leaves defaults out. Only a name that was found is cached, so an unnamed node looks
    // again on the next call.
    if ((!xml_ || xml_->isElement()) && isValidAttribute(XFATag::name))
        if (const XFAAttribute name = peekAttribute(XFATag::name); name && !name->isEmpty())
            return name_ = InternAtom(name->toString());
    // A generic node goes by the name of its XML element. This answer isn't cached.
    return getTag() == XFATag::node && xml_ ? xml_->getLocalName() : ""_xa;
}

void XFANodeImpl::forgetName()
{
    // The cache is cleared before the change is announced, so whoever asks in response reads the
    // new name.
    name_ = {};
    nameChanged();
}

void XFANodeImpl::setName(xqAtom name)
{
    setText(name, XFATag::name);
}

void XFANodeImpl::setNameQuiet(xqAtom name)
{
    // Where the name can't be set, this does nothing, while setAttribute would throw.
    if (!getXMLElement() || !isValidAttribute(XFATag::name))
        return;
    const PeerNotificationMute mute(*this);
    setXMLAttribute("name"_xa, name);
}

XFAPropertyType XFANodeImpl::getTypeInParent()
{
    return getParent() ? getParent()->getPropertyType(getTag()) : XFAPropertyType::invalid;
}

bool XFANodeImpl::hasName()
{
    return !isLimited(getTypeInParent()) && !getName().isEmpty();
}

bool XFANodeImpl::isTransparent()
{
    // A container without a name lets its children be found as if they stood in its parent, unless
    // the parent holds it as a limited child.
    return (XFATreeImpl::isTransparent() || (isContainer_ && getName().isEmpty()))
        && !isLimited(getTypeInParent());
}

bool XFANodeImpl::showsChildByName(XFATreeImpl& child)
{
    const XFAPropertyType type = getPropertyType(child.getTag());
    return type == XFAPropertyType::oneOf || type == XFAPropertyType::child;
}

XFATreeImpl* XFANodeImpl::getSibling(std::size_t index, XFABy by)
{
    const XFAChildReln* relation = getParent() ? getParent()->getChildRelation(getTag()) : nullptr;
    if (!relation || relation->max == XFAChildReln::unbounded)
        return XFATreeImpl::getSibling(index, by);
    // With a maximum of 3, indexes 0 to 2 are passed on and 3 gives null. With a maximum of 1, the
    // node is its own sole sibling.
    if (index >= relation->max)
        return nullptr;
    return relation->max == 1 ? this : getParent()->getElement(getTag(), index);
}

XFATreeImpl* XFANodeImpl::getLastSibling(XFABy by)
{
    return isLimited(getTypeInParent()) ? getAll(by)->snapshot().back().get()
                                        : XFATreeImpl::getLastSibling(by);
}

std::size_t XFANodeImpl::getIndex(XFABy by)
{
    requireName(by, "index", "classIndex");
    switch (getTypeInParent()) {
    case XFAPropertyType::oneOf:
        // The group holds one child, whatever its tag, so it is first by definition.
        return 0;
    case XFAPropertyType::element:
        return getOccurrenceInParent();
    default:
        return XFATreeImpl::getIndex(by);
    }
}

XFATreeList XFANodeImpl::getAll(XFABy by)
{
    requireName(by, "all", "classAll");
    switch (getTypeInParent()) {
    case XFAPropertyType::oneOf:
        return XFATreeListImpl::of({this});
    case XFAPropertyType::element:
        // The search goes by class even when names were asked for, since such children count as
        // nameless.
        return XFATreeListImpl::of(getParent()->findChildren(getClassName(), XFABy::className));
    default:
        return XFATreeImpl::getAll(by);
    }
}

bool XFANodeImpl::isSameName(XFATreeImpl& other, XFABy by)
{
    if (!XFATreeImpl::isSameName(other, by))
        return false;
    if (!getParent() || other.getTag() == getTag())
        return true;
    // Behind a transparent parent, a namesake may be of a class that this parent doesn't take.
    XFAPropertyType type = getParent()->getPropertyType(other.getTag());
    // If this parent doesn't know the other's tag, the other is judged by its own parent.
    if (auto* node = castObject<XFANodeImpl>(&other); node && type == XFAPropertyType::invalid)
        type = node->getTypeInParent();
    return type == getTypeInParent();
}

xqString XFANodeImpl::getID()
{
    if (!isValidAttribute(XFATag::id))
        return xqString::getEmpty();
    return GetXFAObjectString(readAttribute(XFATag::id, XFARead::get, XFACheck::no).get());
}

void XFANodeImpl::setID(const xqString& id)
{
    setText(id, XFATag::id);
}

void XFANodeImpl::replaceID(const xqString& id)
{
    // The old attribute has to go first, because setAttribute refuses an id that is already
    // specified. An empty id just removes it.
    if (xqAttrImpl* old = getXMLAttributeNode("id"_xa))
        getXMLElement()->removeAttributeNode(old);
    if (!id.isEmpty())
        setID(id);
}

xqString XFANodeImpl::getOrCreateID()
{
    xqString id = getID();
    if (!id.isEmpty())
        return id;
    // A node named Total gets "Total_ID"; an unnamed one uses its class name. If the document has
    // that id registered already, a UUID takes its place.
    id = xqString(getName().isEmpty() ? getClassName() : getName()).append("_ID");
    const xqDocumentImpl* document = xml_ ? xml_->getOwnerDocument() : nullptr;
    if (const xqAtom known = FindAtom(id); known && document && document->isIdRegistered(known))
        id = xqUUID::fromTime().toString();
    replaceID(id);
    return id;
}

XFAProtoableNodeImpl* XFANodeImpl::resolveNodeReference(XFATag tag, XFATag otherTag,
    XFANodeImpl& context, const xqString& reference, const SOMOptions& options)
{
    // Three forms are taken: "#abc" is an id, "som(a.b)" has its wrapper cut off to leave "a.b",
    // and other text is an expression as it stands. Expressions start from context, whereas ids
    // are looked up in this node's model.
    const std::string_view text = reference.view();
    if (text.empty())
        return nullptr;
    XFATree found;
    if (text.starts_with('#')) {
        const xqString id = reference.substring(1);
        found = requireModel().findIdNode(id);
        // The second lookup is made only if the first found nothing and the text is known as an
        // atom.
        if (const xqAtom known = found ? xqAtom() : FindAtom(id))
            found = requireModel().getNodeById(known);
    } else if (text.starts_with("som(") && text.ends_with(')'))
        found = context.resolveNode(reference.substring(4, text.size() - 5), options);
    else
        found = context.resolveNode(reference, options);
    // An expression may make a node, which then stands nowhere and ends here.
    return found && found->getParent() ? checkReferenceTarget(*this, found.get(), tag, otherTag)
                                       : nullptr;
}

XFAProtoableNode XFANodeImpl::resolveExternalProto(
    XFATag tag, XFATag otherTag, const xqString& reference, const SOMOptions& options)
{
    if (reference.isEmpty())
        return nullptr;
    XFAAppModelImpl* appModel = requireModel().getAppModel();
    // The application supplies fragments through this callback. Without it, or if it has none to
    // give, the reference stays unresolved and null is returned.
    const XFAModel fragment = appModel && appModel->settings.fragmentResolver
        ? appModel->settings.fragmentResolver(*this)
        : nullptr;
    if (!fragment)
        return nullptr;
    const XFATree found = findInFragment(*fragment, reference, options);

    bool isCircular = false;
    // Errors gathered on the fragment are moved to this node's log and cleared there, so that a
    // later use of the same fragment doesn't report them again.
    const std::vector<xqExFull> errors = fragment->getErrorList();
    fragment->clearErrorList();
    for (const xqExFull& error : errors) {
        logError(error);
        isCircular |= error.hasMessageId(XFAError::basedOnItself);
    }
    if (!isCircular)
        return checkReferenceTarget(*this, found.get(), tag, otherTag);
    // A circle inside the fragment makes its result unusable, so the target's fragment sources are
    // cleared and the caller gets null.
    if (auto* target = castObject<XFAProtoableNodeImpl>(found.get()))
        target->clearFragmentSources();
    return nullptr;
}
