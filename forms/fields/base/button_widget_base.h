#pragma once

#include "forms/fields/base/widget.h"

// What the widgets of push buttons, check boxes and radio buttons share: captions and a state.
class CButtonBasedWidget : public CWidget {
public:
    using CWidget::CWidget;

    // A caption: CA, or RC under the pointer, or AC while pressed. Of a check box or radio button,
    // CA is its mark. Empty when it is not there.
    virtual FormString getMKString(Atom key, FormString::Kind kind);
    void setMKString(Atom key, const FormString& caption);

    // Which of its appearances the widget shows; Atom::none for none.
    Atom getAppearanceState();
    void setAppearanceState(Atom state);
};
