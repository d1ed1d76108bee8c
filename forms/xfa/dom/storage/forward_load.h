#pragma once

#include "forms/engine/xml/io/xml_loader.h"

// Data that is read only as far as its records are asked for, each of which then goes through the
// stylesheet by itself.
struct XFAForwardLoad {
    explicit XFAForwardLoad(std::shared_ptr<xqStreamFile> stream)
        : loader(std::move(stream))
    {
    }

    XMLProgressiveLoader loader;
    xqString stylesheetFile; // its name
    xqString stylesheetText; // where there is no file
    xqString debugFile;
};
