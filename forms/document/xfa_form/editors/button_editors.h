#pragma once

#include "forms/document/xfa_form/editors/buttons_general.h"
#include "forms/document/xfa_form/editors/radio_editor.h"

// The editors of buttons with the viewer's pointer over them. Whether a value that the form
// calculates may be changed is the person's to decide, or the form's author's.

class piXFAButtonEditor final : public XFAButtonEditor {
public:
    using XFAButtonEditor::XFAButtonEditor;

protected:
    void setCursor() override;
};

class piXFARadioEditor final : public XFARadioEditor {
public:
    using XFARadioEditor::XFARadioEditor;

protected:
    void setCursor() override;
    bool mayOverrideCalculation() override; // of the whole group
};

class piXFACheckEditor final : public XFACheckEditor {
public:
    using XFACheckEditor::XFACheckEditor;

protected:
    void setCursor() override;
    bool mayOverrideCalculation() override;
};
