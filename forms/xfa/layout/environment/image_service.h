#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/engine/graphics/images/image_store.h"
#include "forms/xfa/dom/node/node_ref.h"

// What the layout asks of the service that has a form's pictures. Errors pass through.
class XFALayoutImageService {
public:
    virtual void clearNodeLists() = 0;
    // Nothing is decoded before somebody asks for it.
    virtual void registerImage(const XFANode& node) = 0;
    virtual void registerImageData(
        const XFANode& node, const xqString& data, xqGfxImageSource::Encoding encoding)
        = 0;
    virtual void prepareRichMediaPoster(const XFANode& field) = 0;
    virtual void removeImage(const XFANode& node) = 0;
    virtual bool isRegistered(const XFANode& node) = 0;
    // 0 for a picture that can't be had.
    virtual xqMeasurement getImageWidth(const XFANode& node) = 0;
    virtual xqMeasurement getImageHeight(const XFANode& node) = 0;

protected:
    ~XFALayoutImageService() = default;
};
