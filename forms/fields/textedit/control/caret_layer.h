#pragma once

#include "pellumo/api/table.h"

#include <cstdint>

class PeluTextEditCtrl;

// Paints the caret where an edit control says, and makes it blink. Sizes are in device units, and
// places count from the corner of the aperture.
//
// The caret is inverted pixels. A browser can't invert any: there it is painted after each drawing
// of the page view, and erased by another.
class CaretLayer {
public:
    explicit CaretLayer(PeluTextEditCtrl& control);
    ~CaretLayer();
    CaretLayer(const CaretLayer&) = delete;
    CaretLayer& operator=(const CaretLayer&) = delete;

    void setActive(bool active) { active_ = active; } // only then it blinks
    void setCaretSize(std::int32_t width, std::int32_t height);
    void setCaretPos(DevicePoint position);
    void hideCaret();
    void showCaret();
    void suspendCaret(); // erases it until the next blink

private:
    static void blink(void* layer);
    static void paintAfterDrawing(PageView pageView, void* layer);
    static HostCallback<void()> painter();
    void toggle();

    PeluTextEditCtrl& control_;
    DevicePoint size_;
    DevicePoint position_;
    DeviceRect drawnRect_; // where it is erased, however the view has scrolled since
    bool caretShown_ = false;
    bool caretDrawn_ = false;
    bool active_ = false;
    std::uint32_t nextBlinkTick_ = 0;
};
