/*
 * Fetches the picture of an object as a device wants it, and tells how a picture fills its box.
 * The image service turns a node into a key and a slot: the slot finds a picture that is converted
 * already, the key fetches one that isn't. What goes wrong on the way is reported as a message,
 * and drawing goes on with what there is.
 */
#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/document/xfa_output/base/output_error_ids.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/images/image_service.h"

std::unique_ptr<xqGfxImageData> DeviceDriver::loadImage(XFANodeImpl& node)
{
    XFAImageService* service = options_.imageService;
    if (!service)
        return nullptr;
    std::uint32_t slot = 0;
    const xqString key = service->getCacheKey(&node, &slot);
    if (key.isEmpty())
        return nullptr;
    // The caller gets a copy of its own, so changing it leaves the kept picture as it was.
    if (const xqGfxImageData* known = images_.find(slot))
        return std::make_unique<xqGfxImageData>(*known);

    std::unique_ptr<xqGfxImageData> image = service->getImageByCacheKey(key);
    if (!image)
        return nullptr;
    bool isAdapted = false;
    // A picture that can't be converted is still returned, but not kept, so the next drawing tries
    // again.
    try {
        service->convertToDeviceGray(*image, getNodeName());
        isAdapted = true;
    } catch (const xqExFull& error) {
        if (getMessenger())
            getMessenger()->sendMessage(xqRef(new XFALogMessageImpl(error, 3)));
    }
    // keep() drops others until there is room and then adds the picture whatever its size; one
    // beyond the limit would empty the cache for nothing. It also expects a slot that isn't there
    // yet, which find() has shown above.
    if (isAdapted && image->pixels.size() <= mostBytesOfPictures)
        images_.keep(slot, *image, image->pixels.size(),
            [&](std::uint32_t other) { return service->hasSlot(other); });
    return image;
}

void DeviceDriver::logLostPicture(const xqExFull& error)
{
    if (messenger_)
        messenger_->sendMessage(xqRef(new XFALogMessageImpl(error, 3)));
    if (getFormNode())
        getFormNode()->logError(error);
}

// Reads widget_ and value_, so drawLeafNode() must have set them for the object.
XFAAspect DeviceDriver::getImageAspect()
{
    switch (GetXFATag(widget_)) {
    case XFATag::barcode:
        // A fitted symbol is stretched to its box, and can't be read any more.
        return options_.barcodeResolver
                && options_.barcodeResolver->isDeviceNativeType(widget_->getText(XFATag::type))
            ? XFAAspect::fit
            : XFAAspect::actual;
    case XFATag::exObject:
        return widget_->getText(XFATag::classId) == xfaSWFPlayerClassId ? XFAAspect::none
                                                                        : XFAAspect::fit;
    default:
        break;
    }
    if (GetXFATag(value_) != XFATag::image)
        return XFAAspect::fit;
    try {
        return value_->getEnum<XFAAspect>(XFATag::aspect);
    } catch (const xqExFull&) {
        logOnce(xqMessage(OutputError::unknownImageFit, getNodeName()), 3, getFormNode());
        return XFAAspect::fit;
    }
}
