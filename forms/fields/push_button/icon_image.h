#pragma once

#include "pellumo/api/types.h"

#include <string>

class xqGfxImageData;

// Images as icons of push buttons. An icon is a form XObject.

// Whether a PDF can hold the image as its file has it.
bool IsJPEG(const xqGfxImageData& image);
// The rows of pixels without gaps; empty when they are not all there.
std::string GetPackedPixels(const xqGfxImageData& image);

// An image without an alpha channel as an image XObject; the null object when it can't be one.
CosObj NewImageXObject(CosDoc document, const xqGfxImageData& image);
// A form that shows the image alone, with one unit for each of its pixels.
CosObj NewImageIcon(CosObj image, std::int32_t width, std::int32_t height);
// The image that such a form shows; the null object when it holds anything else.
CosObj FindFormImageXObject(CosObj form);
