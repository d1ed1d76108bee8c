#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <memory>

class XFATemplateModelImpl;

// The template of an XFA form, by a counted handle. An empty handle has version 0 and no flags.
class XFATemplateModel {
public:
    explicit operator bool() const { return model_ != nullptr; }

    int getVersion() const; // major * 10 + minor
    // Whether the form is to behave as older ones did, in what the flag of that number stands for.
    bool isCompatibilityFlagSet(int flag) const;

private:
    std::shared_ptr<XFATemplateModelImpl> model_;
};

// Empty for a document without an XFA form.
XFATemplateModel GetXFATemplateModel(PDDoc document);
