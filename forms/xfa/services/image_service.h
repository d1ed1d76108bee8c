#pragma once

#include "forms/engine/graphics/images/image_data.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <memory>

// The images of an XFA form's fields.
class XFAImageService {
public:
    bool hasImage(const XFANode& field) const;
    void prepareImage(const XFANode& field); // before it is loaded
    std::unique_ptr<xqGfxImageData> loadImage(const XFANode& field); // null when it can't be had
};
