/*
 * Ties one packet name to the model that holds it. Loading first looks for a child model of that
 * name: a repeated packet is handed to the model that exists, while a first packet gets a fresh
 * model, which receives its document and processing instructions before its content is read.
 * Either way postLoad comes last.
 */
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

XFAModelFactoryImpl::XFAModelFactoryImpl(XFATag packetTag, xqAtom packetName, xqAtom somShortcut)
    : packetTag_(packetTag)
    , packetName_(packetName)
    , somShortcut_(somShortcut)
{
}

bool XFAModelFactoryImpl::isPacketName(xqAtom name)
{
    return name == packetName_;
}

bool XFAModelFactoryImpl::isPacketElement(const xqNodeImpl& xml)
{
    return xml.getLocalName() == packetName_;
}

XFAModel XFAModelFactoryImpl::createModel(XFAAppModelImpl& appModel, xqElementImpl& packet)
{
    return makeRef<XFAModelImpl>(
        XFANodeInit{&appModel, nullptr, &packet, packetTag_}, packetName_, somShortcut_, nullptr);
}

XFAModelImpl* XFAModelFactoryImpl::findModel(XFAAppModelImpl& appModel)
{
    for (XFAModelImpl* model : appModel.getChildModels())
        if (isPacketName(model->getName()))
            return model;
    return nullptr;
}

void XFAModelFactoryImpl::loadModel(
    XFAAppModelImpl& appModel, xqElementImpl& packet, const XFACreatorInfo& creator)
{
    XFAModel model = findModel(appModel);
    // XFAModelImpl's own mergePacket throws packetRepeated, and the exception then skips postLoad
    // as well.
    if (model)
        model->mergePacket(packet, creator);
    else {
        model = createModel(appModel, packet);
        model->setXMLDocument(packet.getOwnerDocument());
        model->scanProcessingInstructions(packet);
        model->loadPacket(packet, creator);
    }
    model->postLoad();
}

void XFAModelFactoryImpl::setOptions(const xqString& name, const xqString&, bool)
{
    // There are no options at this level, so every name ends in the exception.
    ThrowXFAError(XFAError::unknownOption, {name});
}
