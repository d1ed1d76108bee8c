#pragma once

#include "forms/xfa/dom/model/model.h"

// Knows one kind of packet, and makes its model.
class XFAModelFactoryImpl : public xqObjImpl {
public:
    XFA_CLASS_ID(29320, xqObjImpl)

    XFAModelFactoryImpl(XFATag packetTag, xqAtom packetName, xqAtom somShortcut);

    XFATag getPacketTag() const { return packetTag_; }
    xqAtom getPacketName() const { return packetName_; }
    xqAtom getSOMShortcut() const { return somShortcut_; }
    virtual bool isPacketName(xqAtom name);
    virtual bool isPacketElement(const xqNodeImpl& xml);

    // The model is the application model's child from the start.
    virtual XFAModel createModel(XFAAppModelImpl& appModel, xqElementImpl& packet);
    virtual XFAModelImpl* findModel(XFAAppModelImpl& appModel); // null when there is none yet
    // Into its model, which is made if need be.
    void loadModel(XFAAppModelImpl& appModel, xqElementImpl& packet, const XFACreatorInfo& creator);
    // An empty packet, at the parent's end.
    virtual xqElement newPacketElement(xqElementImpl& parent) = 0;
    // XFAError::unknownOption for an option that it doesn't have. A fixed value can't be set again.
    virtual void setOptions(const xqString& name, const xqString& value, bool isFixed);

private:
    XFATag packetTag_;
    xqAtom packetName_;
    xqAtom somShortcut_;
};

using XFAModelFactory = xqRef<XFAModelFactoryImpl>;
