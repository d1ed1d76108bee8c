#pragma once

#include "pellumo/api/types.h"

#include <memory>
#include <string_view>

class PeluTextEditCtrl;

// What an edit control needs of the platform: it paints the caret where the control says and makes
// it blink. Sizes are in device units, and places count from the corner of the aperture.
class PeluTextEditMDImpl {
public:
    virtual ~PeluTextEditMDImpl() = default;

    virtual void setActive(bool active) = 0; // only then it blinks
    // Hands the key on to the control. False for one that is the page view's.
    virtual bool insertTypedText(std::u16string_view characters, std::int16_t modifiers) = 0;
    virtual void setCaretSize(std::int32_t width, std::int32_t height) = 0;
    virtual void setCaretPos(DevicePoint position) = 0;
    virtual void hideCaret() = 0;
    virtual void showCaret() = 0;
    virtual void suspendCaret() = 0; // erases it until the next blink
    virtual std::uint32_t pendingKeyEventTime() const = 0; // 0 when no key waits
};

std::unique_ptr<PeluTextEditMDImpl> NewMacTextEditCtrl(PeluTextEditCtrl& control);
