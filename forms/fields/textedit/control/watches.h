#pragma once

#include "forms/engine/text/attr/text_attr.h"
#include "forms/fields/textedit/control/edit_control.h"

// What the operations of the control run inside.

// Reports at its end that the selection has moved, if it has.
class PeluTextEditCtrl::SelectionMonitor {
public:
    explicit SelectionMonitor(PeluTextEditCtrl& control);
    ~SelectionMonitor() noexcept(false); // the client's errors pass, unless another is on its way
    SelectionMonitor(const SelectionMonitor&) = delete;
    SelectionMonitor& operator=(const SelectionMonitor&) = delete;

    void restart(); // reports, and watches from here on
    void suppress() { suppressed_ = true; } // until then

private:
    void remember();
    void report();
    bool haveAttributesChanged() const;

    PeluTextEditCtrl& control_;
    std::uint32_t anchor_ = 0;
    std::uint32_t focus_ = 0;
    xqTextAttr attrs_; // of rich text
    bool suppressed_ = false;
    int exceptions_ = std::uncaught_exceptions();
};

class PeluTextEditCtrl::CaretHide {
public:
    explicit CaretHide(PeluTextEditCtrl& control)
        : control_(control)
    {
        control.beginCaretHide();
    }
    ~CaretHide() { control_.endCaretHide(); }
    CaretHide(const CaretHide&) = delete;
    CaretHide& operator=(const CaretHide&) = delete;

private:
    PeluTextEditCtrl& control_;
};
