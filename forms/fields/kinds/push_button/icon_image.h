#pragma once

#include "pellumo/api/types.h"

#include <string>

class xqGfxImageData;

// Images of a PDF, and icons of push buttons that are made of them. An icon is a form XObject.

// Whether a PDF can hold the image as its file has it.
bool IsJPEG(const xqGfxImageData& image);
// The rows of pixels without gaps; empty when they are not all there.
std::string GetPackedPixels(const xqGfxImageData& image);

// Brings its pixels into the form in which a PDF has them: without the alpha channel, and black
// where they are 0.
void PrepareImageForPDF(xqGfxImageData& image);
// Such an image as an image XObject, with what is transparent in it; the null object when it can't
// be one. Its file is kept as it is if the PDF can hold it.
CosObj NewImageXObject(CosDoc document, const xqGfxImageData& image);
// A form that shows the image alone, with one unit for each of its pixels.
CosObj NewImageIcon(CosObj image, std::int32_t width, std::int32_t height);
// The image that such a form shows; the null object when it holds anything else.
CosObj FindFormImageXObject(CosObj form);
