/*
 * Works out what holds for a container from its own attributes, its prototype and its ancestors.
 * Sizes go through findGrowingAxis, which decides whether reading and writing must keep a fixed
 * length and its bounds apart. Presence and access climb the parents and keep the stricter value
 * at each step. The search for failed validations goes the other way, down the tree, and uses that
 * presence to leave out inactive parts.
 */
#include "forms/xfa/template/containers/container.h"

#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/tree/lists.h"

namespace {

// Whatever is neither visible nor invisible shares rank 2, inactive included, so these don't
// override each other in stricter().
int rankOf(XFAPresence presence)
{
    return presence == XFAPresence::visible ? 0 : presence == XFAPresence::invisible ? 1 : 2;
}

int rankOf(XFAAccess access)
{
    switch (access) {
    case XFAAccess::readOnly:
        return 1;
    case XFAAccess::protected_:
        return 2;
    case XFAAccess::nonInteractive:
        return 3;
    default:
        return 0;
    }
}

// On a tie the own value stays. A protected container in a readOnly one has 2 against 1 and
// remains protected; an open one there has 0 against 1 and becomes readOnly.
template <class Enum> Enum stricter(Enum own, Enum ofParent)
{
    return rankOf(ofParent) > rankOf(own) ? ofParent : own;
}

// Nothing for one that is missing or was given empty.
std::optional<xqMeasurement> peekLength(XFANodeImpl& node, XFATag tag)
{
    const XFAAttribute value = node.peekAttribute(tag);
    const auto* length = castObject<XFAMeasurementImpl>(value.get());
    return length && !length->isEmpty() ? std::optional(length->getMeasurement()) : std::nullopt;
}

// Without a model there is nobody to ask, and the script gets an empty value.
XFAScriptValue getDeltas(XFAContainerImpl& container)
{
    return container.getModel() ? XFAScriptValue(container.getModel()->getDeltas(container))
                                : XFAScriptValue();
}

XFAScriptValue getDelta(XFAContainerImpl& container, const xqString& property)
{
    return container.getModel()
        ? XFAScriptValue(container.getModel()->getDelta(container, property))
        : XFAScriptValue();
}

}

XFAContainerImpl::XFAContainerImpl(const XFANodeInit& init)
    : XFAProtoableNodeImpl(init)
{
    setIsContainer(true);
}

XFAAreaImpl::XFAAreaImpl(const XFANodeInit& init)
    : XFAContainerImpl(init)
{
    setTransparent(true);
}

XFAVariablesImpl::XFAVariablesImpl(const XFANodeInit& init)
    : XFAContainerImpl(init)
{
    setTransparent(true);
}

// Null sends the callers to the ordinary handling of attributes, so where an axis can't grow, its
// fixed size and bounds may stand side by side. The axes are static because callers keep the
// pointer.
const XFAContainerImpl::Axis* XFAContainerImpl::findGrowingAxis(XFATag tag)
{
    using enum XFATag;
    static constexpr Axis across{w, minW, maxW}, down{h, minH, maxH};
    if (tag == w || tag == minW || tag == maxW)
        return canGrowWidth() ? &across : nullptr;
    if (tag == h || tag == minH || tag == maxH)
        return canGrowHeight() ? &down : nullptr;
    return nullptr;
}

// If the container itself states minW and its prototype states w, a reading of w must not find the
// prototype's, or the box would be fixed again. The call then goes to XFANodeImpl and passes over
// the step that looks at prototypes. A reading of minW or maxW does the same when w is stated
// here.
XFAAttribute XFAContainerImpl::readAttribute(XFATag tag, XFARead read, XFACheck check)
{
    const auto states = [&](XFATag other) { return getXMLAttributeNode(GetXFATagAtom(other)); };
    if (const Axis* axis = hasProto() ? findGrowingAxis(tag) : nullptr; axis
        && (tag == axis->fixed ? states(axis->minimum) || states(axis->maximum)
                               : states(axis->fixed) != nullptr))
        return XFANodeImpl::readAttribute(tag, read, check);
    return XFAProtoableNodeImpl::readAttribute(tag, read, check);
}

// The qualified call avoids virtual dispatch, so an override of readAttribute can call this
// without running into itself. A peek gets the value as it is, even if missing or empty; other
// readings get the resolved locale name instead.
XFAAttribute XFAContainerImpl::readWithLocale(XFATag tag, XFARead read, XFACheck check)
{
    const XFAAttribute value = XFAContainerImpl::readAttribute(tag, read, check);
    if (tag == XFATag::locale && read != XFARead::peek && (!value || value->isEmpty()))
        return createAttributeValue(tag, resolveLocaleName());
    return value;
}

// Removing an attribute, by a null value, leaves the rest of the axis alone. Any other value on a
// growing axis goes through the exclusion below.
void XFAContainerImpl::setAttribute(const XFAAttribute& given, XFATag tag)
{
    const Axis* axis = given ? findGrowingAxis(tag) : nullptr;
    if (!axis)
        return XFAProtoableNodeImpl::setAttribute(given, tag);

    // Keeps this node alive until the last of several changes is done.
    const XFANode held(this);
    // What is no length raises before anything is removed.
    const XFAAttribute value = given->isKindOf(XFAMeasurementImpl::classId)
        ? given
        : createAttributeValue(tag, given->toString());
    if (tag == axis->fixed) {
        removeXMLAttribute(GetXFATagAtom(axis->minimum));
        removeXMLAttribute(GetXFATagAtom(axis->maximum));
    } else {
        const xqMeasurement length = static_cast<XFAMeasurementImpl&>(*value).getMeasurement();
        const XFATag opposite = tag == axis->minimum ? axis->maximum : axis->minimum;
        // Bounds may not cross, so the new one pushes the old one along. With a maxW of 50 mm, a
        // minW of 60 mm first sets maxW to 60 mm; a minW of 40 mm leaves it. An empty value or a
        // missing opposite bound pushes nothing.
        if (const auto bound = peekLength(*this, opposite); bound && !value->isEmpty()
            && (tag == axis->minimum ? length > *bound : *bound > length))
            XFAProtoableNodeImpl::setAttribute(value, opposite);
        removeXMLAttribute(GetXFATagAtom(axis->fixed));
    }
    XFAProtoableNodeImpl::setAttribute(value, tag);
}

// A stated fixed length rules growth out. Otherwise one missing bound is enough to allow it, and
// with both there must be room between them: 20 to 30 mm can grow, 20 to 20 mm can't. An empty
// attribute counts as missing.
bool XFAContainerImpl::isGrowable(XFATag fixed)
{
    const Axis* axis = findGrowingAxis(fixed);
    if (!axis || peekLength(*this, fixed))
        return false;
    const auto maximum = peekLength(*this, axis->maximum);
    const auto minimum = peekLength(*this, axis->minimum);
    return !maximum || !minimum || *maximum > *minimum;
}

bool XFAContainerImpl::isWidthGrowable()
{
    return isGrowable(XFATag::w);
}

bool XFAContainerImpl::isHeightGrowable()
{
    return isGrowable(XFATag::h);
}

// Without ofParent this climbs until a parent is no container, which counts as visible. The lambda
// puts that climb off until a case needs it.
XFAPresence XFAContainerImpl::getEffectivePresence(std::optional<XFAPresence> ofParent)
{
    const auto inherited = [&] {
        auto* parent = castObject<XFAContainerImpl>(getParent());
        return ofParent ? *ofParent
            : parent    ? parent->getEffectivePresence()
                        : XFAPresence::visible;
    };
    switch (getTag()) {
    case XFATag::draw:
    case XFATag::exclGroup:
    case XFATag::field:
    case XFATag::subform:
        return stricter(getEnum<XFAPresence>(XFATag::presence), inherited());
    // These add nothing of their own and pass on what surrounds them.
    case XFATag::area:
    case XFATag::subformSet:
        return inherited();
    // Other containers don't look at their ancestors at all: only their own presence counts, if
    // their element has that attribute.
    default:
        return isValidAttribute(XFATag::presence) ? getEnum<XFAPresence>(XFATag::presence)
                                                  : XFAPresence::visible;
    }
}

// Unlike presence, access is combined at every container on the way up, whatever its tag. One
// without the attribute counts as open, so it never hides a stricter ancestor.
XFAAccess XFAContainerImpl::getEffectiveAccess(std::optional<XFAAccess> ofParent)
{
    if (auto* parent = castObject<XFAContainerImpl>(getParent()); parent && !ofParent)
        ofParent = parent->getEffectiveAccess();
    const XFAAccess own
        = isValidAttribute(XFATag::access) ? getEnum<XFAAccess>(XFATag::access) : XFAAccess::open;
    return stricter(own, ofParent.value_or(XFAAccess::open));
}

xqString XFAContainerImpl::getAccessKey()
{
    return GetXFAObjectString(
        isValidAttribute(XFATag::accessKey) ? peekAttribute(XFATag::accessKey).get() : nullptr);
}

// Connection and usage together identify an entry, so one connection can have several, one for
// each usage. The first match wins.
XFANodeImpl* XFAContainerImpl::getConnect(const xqString& connection, XFAUsage usage, bool creates)
{
    if (!supportsConnect() || connection.isEmpty())
        return nullptr;
    for (std::size_t i = 0; XFANodeImpl* connect = getChildByTag(XFATag::connect, i); ++i)
        if (connect->getText(XFATag::connection) == connection
            && connect->getEnum<XFAUsage>(XFATag::usage) == usage)
            return connect;
    if (!creates)
        return nullptr;
    // The reference ends with this method, so the returned pointer relies on the container holding
    // its new child.
    const XFANode connect = requireModel().createNode(XFATag::connect, this, ""_xa, ""_xa, true);
    connect->setText(connection, XFATag::connection);
    connect->setEnum(usage, XFATag::usage);
    return connect.get();
}

// Lists a container before those below it, in the order of the children. Without an app model or a
// template model, inactive ones aren't skipped.
void XFAContainerImpl::collectInvalidContainers(XFATreeListImpl& list)
{
    XFAAppModelImpl* appModel = requireModel().getAppModel();
    XFAModelImpl* design = appModel ? appModel->findModel(XFATag::template_) : nullptr;
    const bool skipsInactive = design && design->getOriginalVersion() >= 30;
    for (XFANodeImpl* node : children()) {
        auto* child = castObject<XFAContainerImpl>(node);
        if (!child)
            continue;
        if (const XFATag tag = child->getTag();
            tag == XFATag::exclGroup || tag == XFATag::field || tag == XFATag::subform) {
            // Leaves out everything below an inactive container too, as the descent comes later in
            // the loop.
            if (skipsInactive && child->getEffectivePresence() == XFAPresence::inactive)
                continue;
            if (child->validationState)
                list.append(child);
        }
        // Areas and other containers are never listed themselves, but fields inside them must
        // still be found.
        child->collectInvalidContainers(list);
    }
}

const XFAScriptClass& XFAContainerImpl::scriptClass()
{
    using namespace XFAScript;
    constexpr auto object = XFAScriptValue::Kind::object;
    static const XFAScriptClass containerClass{"container", &XFANodeImpl::scriptClass(), {},
        {
            ofKind(object, method<::getDeltas>("getDeltas", {25, 63})),
            ofKind(object, method<::getDelta>("getDelta", {25, 63})),
        }};
    return containerClass;
}
