#pragma once

#include "forms/xfa/layout/environment/layout_env.h"

class xqWidget;

// The environment of a form that people edit: while somebody does, the selection is shown.
class XFAInteractiveLayoutEnv final : public XFALayoutEnv {
public:
    static constexpr xqClassId classId = 31512;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFALayoutEnv::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    using XFALayoutEnv::XFALayoutEnv;

    // What is null stays; the widget goes when it is null.
    void setup(bool isInteractive, xqWidget* view, const xqGfxColour* foreground = nullptr,
        const xqGfxColour* background = nullptr);
    // While a device draws through it, there is no selection.
    bool isDeviceDrawing = false;

    void invalidateRect(const xqMeasureRect& rect, bool flag) override; // all of the widget
    bool renderTextDisplay(
        const XFATextDrawing& drawing, xqTextDisplay* display, std::int32_t degrees = 0) override;

private:
    xqWidget* view_ = nullptr;
    xqGfxColour foreground_{255, 255, 255, 255};
    xqGfxColour background_{0, 0, 0, 255};
};
