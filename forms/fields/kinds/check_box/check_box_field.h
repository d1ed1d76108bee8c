#pragma once

#include "forms/fields/kinds/check_box/check_box_base.h"

#include <optional>

class CChkBxField : public CChkBxBasedField {
public:
    using CChkBxBasedField::CChkBxBasedField;

    Atom getType() const override;
    FormString getScriptTypeName() const override;
    CosObj getEntry(Atom key) override;
    void createWidget(PDAnnot annotation, std::uint32_t index) override;
    bool setState(const FormString& value, bool notify) override;
};

// In an XFA form a check box may have a third state, neither on nor off.
class CChkBxWidget : public CChkBxBasedWidget {
public:
    // Without appearances or a state to name it, the widget is on in the state "On".
    CChkBxWidget(CChkBxField& field, PDAnnot annotation, std::uint32_t index);
    ~CChkBxWidget() override;

    CPDField* getField() const override { return &field_; }
    void buildAppearance(const FormString& value, bool keepExisting) override;
    CosObj getStateAppearance(std::uint16_t mode) override;
    CosObj getAppearanceEntry(Atom key, Atom state) override;
    char getStyleChar() override;
    void toggle() override;
    TriState getTriState() override;

    bool allowsNeutral();
    void forgetTriState() { triState_.reset(); }

private:
    void drawMark(WidgetAppearanceContext& appearance, const StateLook& look) override;
    void toggleXFA(const XFANode& node);
    void forgetNeutralAppearance();

    CChkBxField& field_;
    std::optional<TriState> triState_; // of XFA forms alone; empty until somebody asks
    CosObj neutralAppearance_ = nullptr;
};
