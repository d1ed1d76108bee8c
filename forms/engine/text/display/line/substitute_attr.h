#pragma once

#include "forms/engine/text/attr/text_attr.h"

// The attributes of a run whose characters its own font lacks: the same, with another font.
class xqTextSubstituteAttr : public xqTextAttr {
public:
    xqTextSubstituteAttr(const xqTextAttr& own, const xqFontInstance& font)
        : xqTextAttr(own)
        , own_(&own)
    {
        setFontInstance(font, own.hasTypeface() ? own.getTypeface() : font.getTypeface());
    }

    const xqTextAttrRef& getOwn() const { return own_; }

private:
    xqTextAttrRef own_;
};
