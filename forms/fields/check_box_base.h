#pragma once

#include "forms/fields/button_widget_base.h"
#include "forms/fields/field.h"

// What check boxes and radio buttons share. Each widget has a state in which it is on, named in its
// appearances; the field's value is the name of the state that is on now.
//
// What a widget exports is the name of that state, unless the field has an `Opt` array: then it is
// the widget's entry there, and the states are named by numbers.
class CChkBxBasedField : public CPDField {
public:
    using CPDField::CPDField;

    bool resetToDefault(bool checkPermissions) override;

    CosObj getOptString(std::uint32_t index); // the null object when it is not there
    void setExportValue(const FormString& value, std::uint32_t index);
    // Every widget shows whether it is on.
    void refreshAppearanceStates();
};

class CChkBxBasedWidget : public CButtonBasedWidget {
public:
    using CButtonBasedWidget::CButtonBasedWidget;

    CPDField* getField() const override = 0;
    FormString getTooltip(FormString::Kind kind, bool withGroup = false) override;
    Atom getHighlightMode() override;
    void setHighlightMode(Atom mode) override;
    // The mark is always a glyph of ZapfDingbats.
    void getTextAttributes(TextAttributes& attributes) override;
    void setTextAttributes(const TextAttributes& attributes, std::uint32_t mask) override;

    // The mark: "4" check, "l" circle, "8" cross, "u" diamond, "n" square, "H" star, or any other
    // glyph; 0 when the widget doesn't say. The index counts the six.
    virtual char getStyleChar();
    virtual void setStyleChar(char style);
    virtual int getStyleIndex(); // -1 for others
    virtual void setStyleIndex(int index);
    // A click.
    virtual void toggle();

    FormString getExportValue();
    Atom getOnState() const { return onState_; }
    void refreshAppearanceState();

protected:
    CChkBxBasedField* getButtonField() const { return static_cast<CChkBxBasedField*>(getField()); }

    Atom onState_ = Atom::none; // when the name needs more than one byte a character
};

// Whether the widget is on: its field's value is the name of its state.
bool IsWidgetStateCurrentValue(CChkBxBasedWidget& widget);
