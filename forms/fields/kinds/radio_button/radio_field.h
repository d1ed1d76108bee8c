#pragma once

#include "forms/fields/kinds/check_box/check_box_base.h"

class CRadioField : public CChkBxBasedField {
public:
    using CChkBxBasedField::CChkBxBasedField;

    Atom getType() const override;
    FormString getScriptTypeName() const override;
    bool resetToDefault(bool checkPermissions) override;
    void removeWidget(std::uint32_t index) override;
    void createWidget(PDAnnot annotation, std::uint32_t index) override;

    // Counts among the widgets whose objects exist; a null value counts those that export nothing.
    std::uint32_t countWidgetsWithExportValue(const FormString& value);
    // "Choice1", "Choice2" and so on, in the user's language: the first that no widget exports.
    FormString nameNewButton();

private:
    std::uint32_t firstFreeNumber_ = 1; // those below it are taken
};

class CRadioWidget : public CChkBxBasedWidget {
public:
    CRadioWidget(CRadioField& field, PDAnnot annotation, std::uint32_t index);
    // For a widget that has no appearance to tell by which state it is on.
    void takeNewName();

    CPDField* getField() const override { return &field_; }
    FormString getTooltip(FormString::Kind kind, bool withGroup = false) override;
    char getStyleChar() override;
    int getStyleIndex() override;
    void toggle() override; // the button that is on stays on

private:
    bool isRound() override { return getStyleChar() == 'l'; }

    CRadioField& field_;
};
