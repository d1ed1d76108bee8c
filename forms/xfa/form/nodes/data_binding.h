#pragma once

#include "forms/xfa/data/nodes/data_node.h"

class XFADataBinding;

// Keeps a form's node and its data in step: their values, and whether scripts may change them.
class XFAFormDataListener final : public xqPeerImpl {
public:
    XFA_CLASS_ID(21510, xqPeerImpl)

    XFAFormDataListener(XFANodeImpl& formNode, XFADataNodeImpl& data);
    // The data is free again with its last listener; if it was only made to be read, it goes.
    ~XFAFormDataListener() override;

    XFADataNodeImpl* getDataNode() const { return data_.get(); }
    // For a selection, whose values tell their group nothing.
    void watchValues();
    // Grows whenever any data becomes free again.
    static std::uint64_t getReleaseCount();

    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override;

private:
    bool isOwnValueChange(xqObjImpl* changed) const;
    void saveValue() const;

    XFANodeImpl& formNode_;
    XFADataNode data_;
    std::list<XFANodeImpl*>::iterator place_;
    bool watchesValues_ = false;
};

struct XFABindOptions {
    enum class Direction : bool { toForm, toData } direction = Direction::toForm;
    bool attaches = true; // else the value moves once, through that picture
    xqString picture;
    bool keepsDefault = true; // what is loaded isn't saved with the form
};

// What fields, groups and subforms of a form have in common.
class XFADataBinding {
public:
    static XFADataBinding* of(XFANodeImpl* node); // null for null, and for any other node

    // Moves the value. Data of a kind that it can't take leaves it unbound.
    void bindData(XFANodeImpl* data, const XFABindOptions& options = {});
    void setEncryptedBinding(XFANodeImpl* encrypted); // whose value is never moved
    virtual void releaseBindings();

    XFADataNodeImpl* getBoundData() const { return listener_ ? listener_->getDataNode() : nullptr; }
    XFANodeImpl* getEncryptedBinding() const { return encrypted_.get(); }
    bool hasBinding() const { return listener_ || encrypted_; }

    // The data is of a kind that it takes.
    virtual void loadValueFromData(XFADataNodeImpl&, bool /* keepsDefault */) { }
    virtual void saveValueToData(XFADataNodeImpl&) { }

protected:
    explicit XFADataBinding(XFANodeImpl& node)
        : node_(node)
    {
    }
    ~XFADataBinding() { setEncryptedBinding(nullptr); }

    virtual bool takesData(XFADataNodeImpl& data) = 0;
    virtual void prepareData(XFADataNodeImpl&, const XFABindOptions&) { }
    // A node that has got something to test needs a dispatcher.
    void noteValidateChange(xqObjImpl* changed);

    xqRef<XFAFormDataListener> listener_;

private:
    XFANodeImpl& node_;
    XFANode encrypted_;
};

// Null for a node that has none, or can't have any.
XFADataNodeImpl* GetXFABoundData(XFANodeImpl* node);

class CPDField;

// What the document's layer notes on a field or a group; the form itself never looks at it.
struct XFADocumentLink {
    CPDField* boundField = nullptr;
    bool hasSignatureMark = false;
    bool isClosedByOthers = false; // a program that knows the document's field alone
};
