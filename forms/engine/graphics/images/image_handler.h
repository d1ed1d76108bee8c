#pragma once

#include "forms/engine/base/xq_string.h"

#include <memory>

class xqStreamFile;

// Finds the images that a form names, in place of files and addresses: those in the form's
// document, for example.
class gfxImageHandler {
public:
    virtual ~gfxImageHandler() = default;

    virtual xqString getName() const = 0;
    virtual std::unique_ptr<gfxImageHandler> clone() const = 0;
    // Writes the image's file into the stream; false when there is none of that name.
    virtual bool loadImage(const xqString& name, xqStreamFile& file) = 0;
};
