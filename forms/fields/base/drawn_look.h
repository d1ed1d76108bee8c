#pragma once

#include "pellumo/api/types.h"

#include <cstddef>

class CWidget;
class FormString;

// What the normal appearance of a widget was drawn from. A form may calculate hundreds of fields
// after each change, most of which go on to show what they did.
class DrawnLook {
public:
    // Whether the widget shows this text already, in the colours, font and size that it has now.
    // Otherwise it is to be drawn, and then noted.
    bool isShown(CWidget& widget, const FormString& text);
    void noteDrawn(CWidget& widget);
    bool wasDrawn() const { return appearance_; } // here, and not by another program

private:
    std::size_t look_ = 0; // 0 where that can't be told
    CosObj appearance_ = nullptr;
};
