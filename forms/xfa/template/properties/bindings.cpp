/*
 * Turns the relative data references of binding elements into longer ones that start at a root of
 * the data. The walk goes outwards from the element through its containers, and each puts its own
 * step in front until the path is absolute. If a container's place depends on the data, or the
 * ancestors run out first, there is no context and the reference stays as written. The result is
 * stored in the node and goes stale until updateResolvedReference() runs again.
 */
#include "forms/xfa/template/properties/bindings.h"

#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/template/containers/container.h"

namespace {

xqString join(const xqString& front, const xqString& back)
{
    // An empty side adds no dot: "a" and "b" give "a.b", but "" and "b" give "b".
    if (front.isEmpty() || back.isEmpty())
        return front.isEmpty() ? back : front;
    return xqString(front).appendChar('.').append(back);
}

// What the container puts before the references inside it. Nothing when only the data can tell.
std::optional<xqString> stepOf(
    XFAContainerImpl& container, const xqString& connection, XFAUsage usage)
{
    if (!connection.isEmpty()) {
        XFANodeImpl* connect = container.getConnect(connection, usage);
        // A container without a matching connect adds an empty step, which lets the walk go on;
        // only nullopt ends it.
        return connect ? StripCurrentPrefix(connect->getText(XFATag::ref)) : xqString();
    }
    XFANodeImpl* bind = container.peekElement(XFATag::bind);
    const XFAMatch match = bind ? bind->getEnum<XFAMatch>(XFATag::match) : XFAMatch::once;
    if (match == XFAMatch::dataRef)
        return StripCurrentPrefix(bind->getText(XFATag::ref));
    // Such a container has no data of its own, so what is inside it counts from the next container
    // out.
    if (match == XFAMatch::none || (match == XFAMatch::once && container.getName().isEmpty()))
        return xqString();
    if (container.getTag() == XFATag::subform && container.getParent() == container.getModel())
        return "$record"_xq;
    return std::nullopt;
}

xqString computeDataContext(XFANodeImpl* start, const xqString& connection, XFAUsage usage)
{
    xqString path;
    // With "$.b" on an inner subform and a plain named subform at the top, the path grows from "b"
    // to "$record.b", which is absolute and ends the walk.
    for (XFANodeImpl* node = start ? start->getParent() : nullptr; node; node = node->getParent()) {
        auto* container = castObject<XFAContainerImpl>(node);
        if (!container || !container->supportsConnect())
            continue;
        const auto step = stepOf(*container, connection, usage);
        if (!step)
            break;
        path = join(*step, path);
        if (IsAbsoluteDataReference(path))
            return path;
    }
    return xqString::getEmpty();
}

}

bool IsAbsoluteDataReference(const xqString& reference)
{
    // "$record.a" and "!a" are absolute, while "$.a" and "a" are relative.
    const std::string_view text = reference;
    return (text.starts_with('$') && !text.starts_with("$.")) || text.starts_with('!')
        || text.starts_with("xfa.datasets.") || text.starts_with("xfa.data.")
        || text.starts_with("xfa.record.");
}

xqString StripCurrentPrefix(const xqString& reference)
{
    return reference.view().starts_with("$.") ? reference.substring(2) : reference;
}

// A bind or a connect says what its container's data is, and so starts outside that.
xqString XFABindingNodeImpl::getDataContext()
{
    // The walk begins at the parent of what is passed, so passing the container skips its own
    // step. The last case below passes the node itself, and so includes the container.
    if (getTag() == XFATag::bind)
        return computeDataContext(getParent(), {}, XFAUsage::importOnly);
    const xqString connection = getText(XFATag::connection);
    if (getTag() == XFATag::connect)
        return computeDataContext(getParent(), connection, getEnum<XFAUsage>(XFATag::usage));
    return computeDataContext(this, connection, XFAUsage::importOnly);
}

void XFABindingNodeImpl::updateResolvedReference()
{
    // The "ref" of a bind counts only when it matches by dataRef; the other kinds have no such
    // condition.
    const bool hasReference
        = getTag() != XFATag::bind || getEnum<XFAMatch>(XFATag::match) == XFAMatch::dataRef;
    resolved_ = hasReference ? getText(XFATag::ref) : xqString::getEmpty();
    if (resolved_.isEmpty() || IsAbsoluteDataReference(resolved_))
        return;
    // "$.x" in the context "$record.a" becomes "$record.a.x".
    if (const xqString context = getDataContext(); !context.isEmpty())
        resolved_ = join(context, StripCurrentPrefix(resolved_));
}

XFANode XFABindingNodeImpl::clone(XFANodeImpl* parent, XFADepth depth)
{
    const XFANode copy = XFAProtoableNodeImpl::clone(parent, depth);
    // The copy keeps what was resolved at the original's place, even under another parent, until
    // it is updated itself.
    if (auto* binding = castObject<XFABindingNodeImpl>(copy.get()))
        binding->resolved_ = resolved_;
    return copy;
}
