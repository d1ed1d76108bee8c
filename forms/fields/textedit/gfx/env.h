#pragma once

#include "forms/engine/graphics/env.h"
#include "forms/fields/textedit/gfx/driver.h"

class PeluTextEditCtrl;

// The driver of a text that is being edited: the caret goes to the control, and rectangles, which
// are the selection's, are kept instead of being drawn.
class PeluGfxDisplayDriver final : public PeluGfxDriver {
public:
    PeluGfxDisplayDriver(PeluFontService& fontService, PeluTextEditCtrl& control);

    // The next font that is set may be another one than before.
    void resetVerticalOffset(const xqFontInstance& font);
    // Since the outermost drawing began.
    const std::vector<xqMeasureRect>& getDrawnRects() const { return drawnRects_; }
    // The first way that the text scrolls from now on is answered as the origin, until it scrolls
    // again.
    void startCapture() { isCapturing_ = true; }

    xqMeasurePoint getOrigin(bool toParent = false) const override;
    void absDrawRect(const xqMeasureRect& rect, std::uint32_t flags) override;
    bool scrollContent(
        const xqMeasurement& dx, const xqMeasurement& dy, const xqMeasureRect& area) override;
    bool isInteractive() const override { return true; }
    void resetAttributes(bool keeps) override;

    void showCaret() override;
    void hideCaret() override;
    bool isCaretShown() const override;
    void setCaretPos(const xqMeasurePoint& position) override;
    void setCaretSize(const xqMeasurement& width, const xqMeasurement& height) override;
    xqMeasurePoint getCaretPos() const override { return caretPos_; }
    xqMeasurement getCaretWidth() const override { return caretWidth_; }
    xqMeasurement getCaretHeight() const override { return caretHeight_; }

private:
    bool isDisplay() const override { return true; }
    void verticalOffsetChanged() override { setCaretPos(caretPos_); }

    PeluTextEditCtrl& control_;
    xqMeasurePoint caretPos_;
    xqMeasurement caretWidth_, caretHeight_;
    std::vector<xqMeasureRect> drawnRects_;
    bool isCapturing_ = false;
    xqMeasurePoint captured_;
};

// Where the engine draws the text of a field: for the control that edits it, or without one into
// page content.
class PeluGfxEnv final : public xqGfxEnv {
public:
    static constexpr xqClassId classId = 17608;

    PeluGfxEnv(PeluFontService& service, PeluTextEditCtrl* control);
    xqClassId getClassId() const override { return classId; }

    PeluFontService& getFontService() const { return static_cast<PeluFontService&>(*fontService); }
    PeluGfxDriver* getDriver() override { return driver_.get(); } // never null
    // Only with a control.
    PeluGfxDisplayDriver& getDisplayDriver() const
    {
        return static_cast<PeluGfxDisplayDriver&>(*driver_);
    }

    void invalidateRect(const xqMeasureRect& rect, bool flag) override;

private:
    PeluTextEditCtrl* control_;
    std::unique_ptr<PeluGfxDriver> driver_;
};
