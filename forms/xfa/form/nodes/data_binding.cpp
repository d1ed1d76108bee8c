/*
 * Ties form nodes to data nodes and carries values and access rights both ways. bindData makes a
 * listener that is a peer of both nodes; its peerNotify then loads into the form what changes in
 * the data, and saves to the data what changes in the form. Busy mutes the listener meanwhile, so
 * that a change doesn't echo. The data lists the form nodes bound to it, and is free again when
 * the last of their listeners is gone. Data that gets encrypted is unbound, and its values are
 * wiped from the form.
 */
#include "forms/xfa/form/nodes/data_binding.h"

#include "forms/engine/base/at_end.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/nodes/form_excl_group.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/form/nodes/form_subform.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"

namespace {

// Shared by all forms. A caller can compare two readings to learn whether any data became free in
// between.
std::uint64_t releaseCount = 0;

// What the listener changes doesn't come back to it.
class Busy {
public:
    // A listener that is already muted is left alone, so with nested guards only the outermost
    // turns notifications on again. The counted reference keeps the listener alive until then,
    // even if its binding drops it.
    explicit Busy(xqPeerImpl* listener)
        : listener_(listener && !listener->ignoresNotifications() ? listener : nullptr)
    {
        if (listener_)
            listener_->setIgnoresNotifications(true);
    }
    ~Busy()
    {
        if (listener_)
            listener_->setIgnoresNotifications(false);
    }
    Busy(const Busy&) = delete;

private:
    xqPeer listener_;
};

void resetNodeProperties(XFANodeImpl& node)
{
    for (const XFAAttributeInfo& attribute : node.getNodeSchema().attributes())
        if (attribute.tag != XFATag::name)
            node.removeXMLAttribute(node.getTagName(attribute.tag));
    // Works on a snapshot because removing changes the children, and checks the parent because one
    // removal may have taken out others. Containers and the instance manager stay, so the form
    // keeps its structure.
    for (const XFANode& child : node.children().snapshot())
        if (!child->isContainer() && child->getTag() != XFATag::instanceManager
            && child->getParent() == &node)
            child->remove();
}

void unbindNode(XFANodeImpl& node)
{
    if (node.getTag() != XFATag::subform)
        XFADataBinding::of(&node)->bindData(nullptr);
    // The buttons of a group may be bound on their own and hold values too, so they are cleared
    // along with it.
    if (auto* group = castObject<XFAExclGroupImpl>(&node))
        for (const XFAField& member : group->getMembers())
            unbindNode(*member);
    resetNodeProperties(node);
}

// Nothing of what has been encrypted may stay in the form.
void rebindData(XFANodeImpl& data)
{
    // Unbinding destroys listeners, which erase themselves from this very list; hence the
    // snapshot.
    for (const XFATree& bound : XFAFormModelImpl::getFormNodes(&data)->snapshot()) {
        auto& node = static_cast<XFANodeImpl&>(*bound);
        if (const XFAInstance* instance = XFAInstance::of(&node);
            instance && instance->getManager())
            instance->getManager()->trimInstances();
        unbindNode(node);
    }
    for (const XFANode& child : data.children().snapshot())
        rebindData(*child);
}

}

// place_ is this listener's own entry in the data's list. Iterators of a std::list survive other
// insertions and erasures, so the destructor can erase it directly, even if the same form node is
// listed twice.
XFAFormDataListener::XFAFormDataListener(XFANodeImpl& formNode, XFADataNodeImpl& data)
    : formNode_(formNode)
    , data_(&data)
    , place_(data.formNodes.insert(data.formNodes.end(), &formNode))
{
    formNode.addPeer(this);
    data.addPeer(this);
}

XFAFormDataListener::~XFAFormDataListener()
{
    // Links go first, so that freeing or removing the data below can't notify a listener that is
    // half destroyed.
    unlinkAll();
    data_->formNodes.erase(place_);
    if (!data_->formNodes.empty())
        return;
    data_->setBound(false);
    ++releaseCount;
    if (data_->getParent() && data_->getModel() && data_->isDefault())
        data_->remove();
}

std::uint64_t XFAFormDataListener::getReleaseCount()
{
    return releaseCount;
}

// Can be called again after values were added: those already listened to are skipped.
void XFAFormDataListener::watchValues()
{
    watchesValues_ = true;
    for (XFANodeImpl* value : data_->children())
        if (!listensTo(*value))
            value->addPeer(this);
}

bool XFAFormDataListener::isOwnValueChange(xqObjImpl* changed) const
{
    XFANodeImpl* node = castObject<XFANodeImpl>(changed);
    if (!node)
        return true; // a group's value was set, or XML was loaded into the node
    // Climbs to the nearest value element and asks whose it is. The value of a field, or of a
    // button directly in this group, counts; a caption's value has the caption as its parent and
    // doesn't, so editing a caption saves nothing.
    while (node && node != &formNode_ && node->getTag() != XFATag::value)
        node = node->getParent();
    const XFANodeImpl* field = node && node != &formNode_ ? node->getParent() : nullptr;
    return field && field->getTag() == XFATag::field
        && (field == &formNode_ || field->getParent() == &formNode_);
}

void XFAFormDataListener::saveValue() const
{
    if (const XFAFormModelImpl* form = XFAFormModelImpl::of(&formNode_))
        form->merge().saveValue(formNode_, *data_);
    else
        XFADataBinding::of(&formNode_)->saveValueToData(*data_);
}

void XFAFormDataListener::peerNotify(
    xqPeerImpl& source, std::uint32_t event, const xqString&, xqObjImpl* object)
{
    using namespace XFANotification;
    const bool isFromForm = &source == &formNode_;
    const bool changesValue = event == valueChanged || event == childValueChanged
        || (watchesValues_ && !isFromForm && (event == childAdded || event == childRemoved));
    const bool changesAccess = (event == accessDenied || event == accessGranted)
        && (isFromForm || &source == data_.get());
    if ((!changesValue && !changesAccess && event != childEncrypted) || !formNode_.getModel()
        || !data_->getModel())
        return;

    // Scripts or removals set off below may release either node, so both are held to the end.
    const XFANode held[] = {&formNode_, data_};
    const Busy busy(this);
    XFADataBinding& binding = *XFADataBinding::of(&formNode_);
    // Access is copied to the other side: a change in the form goes to the data, one in the data
    // to the form.
    if (changesAccess)
        (isFromForm ? held[1] : held[0])->setAccessDenied(event == accessDenied);
    else if (changesValue && !isFromForm)
        binding.loadValueFromData(*data_, false);
    else if (changesValue && isOwnValueChange(object))
        saveValue();
    else if (XFADataNodeImpl* replaced = XFADataNodeImpl::of(castObject<XFANodeImpl>(object));
             replaced && event == childEncrypted)
        rebindData(*replaced);
}

// The class must match exactly, so a new class with a binding needs its own case here, or it
// counts as unbound. The casts go through the concrete class because the binding is a separate
// base of it.
XFADataBinding* XFADataBinding::of(XFANodeImpl* node)
{
    switch (node ? node->getClassId() : 0) {
    case XFAFormFieldImpl::classId:
    case XFAFormChoiceListFieldImpl::classId:
        return static_cast<XFAFormFieldImpl*>(node);
    case XFAFormExclGroupImpl::classId:
        return static_cast<XFAFormExclGroupImpl*>(node);
    case XFAFormSubformImpl::classId:
        return static_cast<XFAFormSubformImpl*>(node);
    default:
        return nullptr;
    }
}

XFADataNodeImpl* GetXFABoundData(XFANodeImpl* node)
{
    const XFADataBinding* binding = XFADataBinding::of(node);
    return binding ? binding->getBoundData() : nullptr;
}

void XFADataBinding::bindData(XFANodeImpl* node, const XFABindOptions& options)
{
    const XFADataNode data = XFADataNodeImpl::of(node);
    const bool isTaken = data && takesData(*data);
    // The new listener enters the data's list before the old one is released. Binding again to the
    // same data thus never leaves the list empty, which would free the data and remove it if it is
    // default.
    if (options.attaches)
        listener_ = isTaken ? makeRef<XFAFormDataListener>(node_, *data) : nullptr;
    // Refused or null data has by now ended an attached binding. Without attaching, the existing
    // binding is untouched.
    if (!isTaken)
        return;
    prepareData(*data, options);
    const Busy busy(options.attaches ? listener_.get() : nullptr);
    // What a signature locks can't be changed in a new row, either.
    if (options.attaches && data->isAccessDenied()) {
        node_.setAccessDenied(true);
        if (node_.isValidAttribute(XFATag::access))
            node_.setEnum(XFAAccess::readOnly, XFATag::access);
    }
    if (options.direction == XFABindOptions::Direction::toData)
        saveValueToData(*data);
    else
        loadValueFromData(*data, options.keepsDefault);
}

void XFADataBinding::setEncryptedBinding(XFANodeImpl* encrypted)
{
    // An encrypted node and a listener exclude each other, since a listener would move values.
    // Passing null frees the encrypted node and counts as a release.
    if (encrypted)
        listener_ = nullptr;
    else if (encrypted_) {
        encrypted_->setBound(false);
        ++releaseCount;
    }
    encrypted_ = encrypted;
}

void XFADataBinding::releaseBindings()
{
    listener_ = nullptr;
    setEncryptedBinding(nullptr);
}

void XFADataBinding::noteValidateChange(xqObjImpl* changed)
{
    const auto* validate = castObject<XFANodeImpl>(changed);
    XFAFormModelImpl* form = validate && validate->getTag() == XFATag::validate
        ? XFAFormModelImpl::of(&node_)
        : nullptr;
    // While the form is loading, validate elements arrive without a dispatcher being made here.
    if (form && !form->isLoading())
        form->events().createValidateDispatcher(node_);
}
