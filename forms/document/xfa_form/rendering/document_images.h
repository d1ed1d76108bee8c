#pragma once

#include "forms/engine/graphics/images/image_handler.h"
#include "pellumo/api/types.h"

// The pictures that a form's document has for it, by the names that the template uses.
class PDFImageHandler final : public gfxImageHandler {
public:
    explicit PDFImageHandler(PDDoc document)
        : document_(document)
    {
    }

    xqString getName() const override { return "PDF"_xq; }
    std::unique_ptr<gfxImageHandler> clone() const override;
    // OutputError::fileMissing for a broken entry.
    bool loadImage(const xqString& name, xqStreamFile& file) override;

private:
    PDDoc document_;
};
