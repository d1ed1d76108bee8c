#pragma once

#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/range.h"

class XFALayoutEnv;

// A text that a box has laid out, or is going to. Boxes share it by reference.
class XFAOMRADisplayImpl final : public xqObjImpl {
public:
    // With what the environment has for all its texts, and without limits to its size.
    XFAOMRADisplayImpl(XFALayoutEnv& env, const xqString& text);

    xqTextRegion& getRegion() { return region_; }
    xqTextRange getRange() { return xqTextRange(&region_); } // all of it
    // Laid out when it is first asked for, so set all four limits before.
    xqTextDisplay& getDisplay() { return region_.createDisplay(); }

private:
    std::shared_ptr<xqGfxAttrPool> attrPool_; // to which the region gives its attributes back
    xqTextRegion region_;
};
