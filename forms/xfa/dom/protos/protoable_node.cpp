/*
 * Gives a node whatever its prototype states and it doesn't: attributes, child elements,
 * processing instructions, a name. A read asks the node first without creating anything, then the
 * prototype, which asks its own in turn, and defaults come last. A read that must yield a child of
 * the node's own makes one linked to the prototype's child. Links run both ways: a user holds its
 * prototype by reference, the prototype lists its users by plain pointer, and link, releaseProto
 * and removeUser keep both sides in step. Changes are announced the other way, from a prototype to
 * its users.
 */
#include "forms/xfa/dom/protos/protoable_node.h"

#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/node/node_extras.h"

namespace {

// These say which node it is and where it inherits from: none is specified by a prototype.
bool isIdentity(XFATag tag)
{
    return tag == XFATag::id || tag == XFATag::use || tag == XFATag::usehref;
}
bool isIdentity(xqAtom attribute)
{
    return attribute == "id"_xa || attribute == "use"_xa || attribute == "usehref"_xa;
}

xqAtom getNameGivenBy(XFAProtoableNodeImpl* proto)
{
    const xqAttrImpl* name
        = proto ? proto->getXMLAttributeNode("name"_xa, XFAInherit::yes) : nullptr;
    return name ? name->getValueAtom() : xqAtom();
}

}

XFAProtoImpl::XFAProtoImpl(const XFANodeInit& init)
    : XFAProtoableNodeImpl(init)
{
    setTransparent(true);
}

XFAProtoableNodeImpl::XFAProtoableNodeImpl(const XFANodeInit& init)
    : XFANodeImpl(init)
{
}

// The prototype's list holds plain pointers, so a node must leave it before it goes.
XFAProtoableNodeImpl::~XFAProtoableNodeImpl()
{
    releaseProto();
}

void XFAProtoableNodeImpl::releaseProto()
{
    // The local reference keeps the prototype alive until removeUser returns, since this node may
    // have held the last one. A second call finds null and does nothing.
    if (const XFAProtoableNode proto = std::exchange(proto_, nullptr))
        proto->removeUser(*this);
}

// A user that leaves only empties its place: a template's node has a user for each row of a form.
void XFAProtoableNodeImpl::removeUser(XFAProtoableNodeImpl& user)
{
    XFANodeExtras& own = *extras();
    own.users[user.placeAmongUsers_] = nullptr;
    // Closing gaps moves the whole list, so it waits until more than half the places are empty:
    // with 10 places, the sixth departure triggers it.
    if (++own.usersGone > own.users.size() / 2)
        users();
}

// Closes the gaps first, so the result holds no null and each user's place equals its index. The
// span lasts only until a user is linked or the gaps are closed again.
std::span<XFAProtoableNodeImpl*> XFAProtoableNodeImpl::users() const
{
    if (!extras())
        return {};
    if (std::exchange(extras()->usersGone, 0) > 0) {
        std::erase(extras()->users, nullptr);
        numberUsers(0, extras()->users.size());
    }
    return extras()->users;
}

// The range must be free of gaps, as each entry is dereferenced.
void XFAProtoableNodeImpl::numberUsers(std::size_t from, std::size_t to) const
{
    for (std::size_t place = from; place < to; ++place)
        extras()->users[place]->placeAmongUsers_ = static_cast<std::uint32_t>(place);
}

std::size_t XFAProtoableNodeImpl::getUserCount() const
{
    return extras() ? extras()->users.size() - extras()->usersGone : 0;
}

XFAProtoableNodeImpl* XFAProtoableNodeImpl::getUser(std::size_t index) const
{
    return index < getUserCount() ? users()[index] : nullptr;
}

// Searches whichever is shorter, the parent's children or the list: for a parent of 3 children and
// 1000 users, 3 steps do. Both ways give the lowest place, or nothing when no user has that
// parent.
std::optional<std::size_t> XFAProtoableNodeImpl::findUserByParent(const XFANodeImpl& parent) const
{
    const auto all = users();
    if (parent.getChildCount() < all.size()) {
        std::optional<std::size_t> first;
        for (XFANodeImpl* child : parent.children())
            if (auto* user = castObject<XFAProtoableNodeImpl>(child); user && user->proto_ == this)
                first = std::min<std::size_t>(first.value_or(all.size()), user->placeAmongUsers_);
        return first;
    }
    const auto found = std::ranges::find(all, &parent, &XFANodeImpl::getParent);
    return found != all.end() ? std::optional<std::size_t>(found - all.begin()) : std::nullopt;
}

std::size_t XFAProtoableNodeImpl::getPlaceAmongUsers() const
{
    // Called for its effect alone. When the first of three users has left, the third still carries
    // place 2 until the gap is closed, and 1 after that.
    proto_->users();
    return placeAmongUsers_;
}

void XFAProtoableNodeImpl::moveUser(std::size_t from, std::size_t to)
{
    const auto all = users();
    const auto [low, high] = std::minmax(from, to);
    if (high >= all.size())
        return;
    const auto moved = all.subspan(low, high - low + 1);
    // In a b c d, moving 1 to 3 gives a c d b, and moving 3 to 1 gives a d b c. Users outside the
    // two places stay put, so only this stretch is numbered again.
    std::rotate(moved.begin(), from < to ? moved.begin() + 1 : moved.end() - 1, moved.end());
    numberUsers(low, high + 1);
}

void XFAProtoableNodeImpl::link(XFAProtoableNodeImpl* proto)
{
    // A new name costs a large scope its index.
    const bool mayRename = getNameGivenBy(proto_.get()) != getNameGivenBy(proto);
    // The old prototype must drop this node before proto_ and placeAmongUsers_ change: the
    // assignment may release it, and removeUser finds the entry by the old place.
    if (proto_)
        proto_->removeUser(*this);
    proto_ = proto;
    if (proto) {
        auto& list = proto->ensureExtras().users;
        // The size counts empty places too, and so is the index that push_back fills.
        placeAmongUsers_ = static_cast<std::uint32_t>(list.size());
        list.push_back(this);
    }
    if (mayRename)
        forgetInheritedName();
}

void XFAProtoableNodeImpl::forgetInheritedName()
{
    // A stated name wins over an inherited one, so only a node without its own has something to
    // forget. The users follow because a name may come down through several prototypes.
    if (!getXMLAttributeNode("name"_xa))
        forgetName();
    for (XFAProtoableNodeImpl* user : users())
        user->forgetInheritedName();
}

bool XFAProtoableNodeImpl::isProtoRestricted(XFATag tag)
{
    return tag == XFATag::locale;
}

void XFAProtoableNodeImpl::prefixReferences(const xqString&, std::vector<xqAtom>*) { }

XFAAttribute XFAProtoableNodeImpl::readAttribute(XFATag tag, XFARead read, XFACheck check)
{
    if (XFAAttribute own = XFANodeImpl::readAttribute(tag, XFARead::peek, check))
        return own;
    // The read mode is passed on, so when no node states an unrestricted attribute, the default
    // comes from the end of the chain. A restricted one goes to the prototype only if the chain
    // specifies it.
    if (proto_
        && (!isProtoRestricted(tag)
            || proto_->isPropertyTypeSpecified(
                tag, XFAPropertyType::attribute, XFAInherit::yes, 0)))
        return proto_->readAttribute(tag, read, check);
    if (read == XFARead::peek || !XFANodeImpl::readAttribute(tag, read, check))
        return nullptr;
    return getDefaultAttribute(tag);
}

bool XFAProtoableNodeImpl::isPropertyTypeSpecified(
    XFATag tag, XFAPropertyType type, XFAInherit inherit, std::size_t occurrence)
{
    // What identifies a prototype is never reported as specified by its user, even when
    // inheritance is asked for.
    return XFANodeImpl::isPropertyTypeSpecified(tag, type, inherit, occurrence)
        || (proto_ && inherit == XFAInherit::yes && !isIdentity(tag)
            && proto_->isPropertyTypeSpecified(tag, type, inherit, occurrence));
}

xqAttrImpl* XFAProtoableNodeImpl::getXMLAttributeNode(xqAtom name, XFAInherit inherit)
{
    xqAttrImpl* own = XFANodeImpl::getXMLAttributeNode(name);
    if (own || !proto_ || inherit == XFAInherit::no || isIdentity(name))
        return own;
    return proto_->getXMLAttributeNode(name, inherit);
}

XFANodeImpl* XFAProtoableNodeImpl::readElement(
    XFATag tag, std::size_t occurrence, XFARead read, XFACheck check)
{
    if (XFANodeImpl* own = XFANodeImpl::readElement(tag, occurrence, XFARead::peek, check))
        return own;
    XFANodeImpl* inherited = proto_ ? proto_->peekElement(tag, occurrence) : nullptr;
    // This is the prototype's own node, not a copy: writing to it would change every user that
    // inherits it.
    if (read == XFARead::peek || (inherited && read == XFARead::peekOrDefault))
        return inherited;
    auto* model = castObject<XFAProtoableNodeImpl>(inherited);
    if (!model)
        return XFANodeImpl::readElement(tag, occurrence, read, XFACheck::no);
    // A new child goes last, so the ones before it must exist first. Asking for occurrence 2 when
    // the node has none of its own brings in 0 and 1, and the order matches the prototype's.
    for (std::size_t earlier = countChildren(model->getClassName(), XFABy::className);
         earlier < occurrence; ++earlier)
        getElement(tag, earlier);
    return inherit(*model);
}

XFANodeImpl* XFAProtoableNodeImpl::readOneOfChild(XFARead read)
{
    if (XFANodeImpl* own = XFANodeImpl::readOneOfChild(XFARead::peek))
        return own;
    XFANodeImpl* inherited = proto_ ? proto_->peekOneOfChild() : nullptr;
    if (read == XFARead::peek || (inherited && read == XFARead::peekOrDefault))
        return inherited;
    if (auto* model = castObject<XFAProtoableNodeImpl>(inherited))
        return inherit(*model);
    // An element without a choice answers with its text, which may be inherited too.
    const XFATag tag = proto_ ? getDefaultOneOfTag() : XFATag::none;
    if (tag != XFATag::none && getPropertyType(tag) == XFAPropertyType::element)
        return readElement(tag, 0, read, XFACheck::no);
    return XFANodeImpl::readOneOfChild(read);
}

XFANodeImpl* XFAProtoableNodeImpl::inherit(XFAProtoableNodeImpl& protosChild)
{
    const DocumentChangeGuard guard(*this);
    // Shared mode links the new child to protosChild, so a later write lands in this node's child
    // and leaves the prototype's alone.
    return protosChild.instantiate(*this, XFAProtoMode::shared);
}

XFANodeImpl* XFAProtoableNodeImpl::setElement(XFANodeImpl* node, XFATag tag, std::size_t occurrence)
{
    XFANodeImpl* placed = XFANodeImpl::setElement(node, tag, occurrence);
    auto* user = castObject<XFAProtoableNodeImpl>(placed);
    // The peek comes first so that getElement isn't asked for a child the prototype lacks, which
    // it might create. Where the prototype merely inherits the child, getElement gives it one of
    // its own, and the chain stays level by level.
    if (user && proto_ && proto_->peekElement(user->getTag(), occurrence))
        if (auto* model
            = castObject<XFAProtoableNodeImpl>(proto_->getElement(user->getTag(), occurrence)))
            user->setProto(*model);
    return placed;
}

XFANodeImpl* XFAProtoableNodeImpl::setOneOfChild(XFANodeImpl* node)
{
    XFANodeImpl* placed = XFANodeImpl::setOneOfChild(node);
    auto* user = castObject<XFAProtoableNodeImpl>(placed);
    auto* model
        = user && proto_ ? castObject<XFAProtoableNodeImpl>(proto_->getOneOfChild()) : nullptr;
    // A choice of another kind than the prototype's has nothing to inherit from it, and is left
    // without this link.
    if (model && model->getTag() == user->getTag())
        user->setProto(*model);
    return placed;
}

bool XFAProtoableNodeImpl::isDefault(XFAInherit inherit)
{
    return XFANodeImpl::isDefault()
        && (inherit == XFAInherit::no || !proto_ || proto_->isDefault(inherit));
}

XFANode XFAProtoableNodeImpl::clone(XFANodeImpl* parent, XFADepth depth)
{
    const XFANode copy = XFANodeImpl::clone(parent, depth);
    auto* protoable = castObject<XFAProtoableNodeImpl>(copy.get());
    if (!protoable)
        ThrowEngineError(XFAError::wrongArgumentType);
    // Only the link is made, as setProto would also bring in the prototype's children. The copy
    // becomes one more user, last in the list.
    if (proto_)
        protoable->link(proto_.get());
    protoable->isExternal_ = isExternal_;
    return copy;
}

// All or nothing: a single instruction of the node's own for this target hides the prototype's,
// and the two are not merged. The two methods below work alike.
std::vector<xqString> XFAProtoableNodeImpl::getPIData(xqAtom target, XFAInherit inherit)
{
    const std::vector<xqString> own = XFANodeImpl::getPIData(target);
    return own.empty() && proto_ && inherit == XFAInherit::yes ? proto_->getPIData(target, inherit)
                                                               : own;
}

std::vector<xqString> XFAProtoableNodeImpl::getPIValues(
    xqAtom target, const xqString& key, XFAInherit inherit)
{
    const std::vector<xqString> own = XFANodeImpl::getPIValues(target, key);
    return own.empty() && proto_ && inherit == XFAInherit::yes
        ? proto_->getPIValues(target, key, inherit)
        : own;
}

std::vector<xqString> XFAProtoableNodeImpl::listPIs(XFAInherit inherit)
{
    const std::vector<xqString> own = XFANodeImpl::listPIs();
    return own.empty() && proto_ && inherit == XFAInherit::yes ? proto_->listPIs(inherit) : own;
}

void XFAProtoableNodeImpl::prepareSave(bool forScript)
{
    if (!forScript || !isContentNode() || !proto_)
        return;
    const PeerNotificationMute mute(*this);
    const DocumentChangeGuard guard(*this);
    XFANodeImpl* topmostDefault = nullptr;
    // Finds the top of the unbroken run of defaults before materialize gives the node content of
    // its own, so that the run can be made default again afterwards. If the node and its parent
    // are defaults but the grandparent is not, that is the parent.
    for (XFANodeImpl* node = this; node && node->isDefault(); node = node->getParent())
        topmostDefault = node;
    materialize(false);
    if (topmostDefault)
        topmostDefault->makeDefault();
}

void XFAProtoableNodeImpl::setAccessDenied(bool isDenied)
{
    XFANodeImpl::setAccessDenied(isDenied);
    if (proto_)
        proto_->setAccessDenied(isDenied);
}

void XFAProtoableNodeImpl::notifyPeers(
    std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    using namespace XFANotification;
    if (!getModel() || getModel()->isLoading() || isMuted())
        return;
    // A listener may drop the last other reference to this node, which is still needed below.
    const XFANode held(this);
    XFATreeImpl::notifyPeers(event, argument, object);
    if (getUserCount() > 0) {
        if (event < attributeChanged || event > descendantRemoved || event == parentChanged)
            return;
        // An event keeps its distance from the start of its group: attributeChanged + 1 becomes
        // protoAttributeChanged + 1. Both groups must therefore list their events in the same
        // order.
        const bool isOwn = event <= valueChanged;
        const std::uint32_t forwarded = isOwn ? event - attributeChanged + protoAttributeChanged
                                              : event - childAdded + protoChildAdded;
        // A copy, because listeners may link or release users, which would invalidate the span;
        // its references also keep each user alive.
        for (const XFAProtoableNode& user :
            std::vector<XFAProtoableNode>(users().begin(), users().end())) {
            // Such a parent hears of it from its own prototype.
            auto* parent = user->isContainer()
                ? nullptr
                : castObject<XFAProtoableNodeImpl>(user->getParent());
            // When the parent's prototype is this node's parent, the notice sent up at the end
            // reaches it that way. Muting it here keeps it from hearing the same change twice.
            const bool hearsItself
                = parent && parent->proto_ && parent->proto_.get() == getParent();
            const PeerNotificationMute mute(hearsItself ? *parent : *user, hearsItself);
            user->notifyPeers(forwarded, argument, isOwn ? this : object);
        }
    }
    notifyParent(event, argument, object);
}
