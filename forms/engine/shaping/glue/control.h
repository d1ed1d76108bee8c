#pragma once

#include "forms/engine/base/disp_font_cache.h"
#include "forms/engine/shaping/glue/driver.h"

namespace shaping {
class OMRAFontAccess;
using IWRFontContext = class WRFontContextImpl;
}

// Starts and stops the shaping library, and makes the drivers.
class OMRAWRSControl {
public:
    OMRAWRSControl();
    OMRAWRSControl(const OMRAWRSControl&) = delete;
    ~OMRAWRSControl();

    void startUp();
    void shutDown(); // does nothing unless it is started

    std::unique_ptr<OMRAWRS> createShaper(xqTextDispFontCache& fontTable);
    xqTextDispFontCache& getFontTable() { return fontTable_; }
    // Null unless it is started.
    shaping::IWRFontContext* getFontContext() const { return fontContext_.get(); }
    shaping::OMRAFontAccess* getFontAccess() const { return fontAccess_.get(); }

    // Switches to a keyboard for that direction unless it is the current one. False when that
    // fails.
    bool selectKeyboardForDirection(bool rightToLeft);

private:
    xqTextDispFontCache fontTable_;
    std::unique_ptr<shaping::OMRAFontAccess> fontAccess_;
    std::unique_ptr<shaping::IWRFontContext> fontContext_;
};

// The control of the process, made and started at the first call.
OMRAWRSControl& EnsureShapingControl();
// When the plug-in is unloaded, after the last text context has gone.
void DestroyShapingControl();
