#pragma once

#include "forms/fields/base/field.h"

// A field to sign. What a signature is, and whether the field has a valid one, the host's signature
// service knows. Without that service the field can't be copied.
class CSigField : public CPDField {
public:
    using CPDField::CPDField;

    void getProperties(CAgg& properties) override;
    CPDField* setProperties(const CAgg& properties, PDAnnot widget) override;
    Atom getType() const override;
    FormString getScriptTypeName() const override;
    bool canChangeValue(bool addingWidget, void* extra = nullptr) override;
    // A form's own "Clear" button empties all fields, and must not take out a signature.
    bool setValueText(const FormString&) override { return false; }
    void setDVKey(CosObj) override { }
    void setDVText(const FormString&) override { }
    void setDVFromText(HostText) override { }
    void getDefaultWidgetSize(Fixed& width, Fixed& height) override;
    bool resetToDefault(bool checkPermissions) override;
    void fieldRegistered() override;
    void createWidget(PDAnnot annotation, std::uint32_t index) override;
};

// An unsigned widget is an empty frame. A signed one keeps the appearance that the signature
// service gave it; only copies of that are changed.
class CSigWidget : public CWidget {
public:
    CSigWidget(CSigField& field, PDAnnot annotation, std::uint32_t index);

    CPDField* getField() const override { return &field_; }
    void setTextAttributes(const TextAttributes& attributes, std::uint32_t mask) override;
    void buildAppearance(const FormString& value, bool keepExisting) override;
    CosObj getStateAppearance(std::uint16_t mode) override;
    CosObj getHighlightAppearance(
        const ColorSpec* border, const ColorSpec* fill, Atom key, Atom state) override;
    bool fitAppearanceToRect() override;
    void releaseAppearance(CosObj appearance) override;

private:
    CosObj drawFrame(CosDoc document, const ColorSpec* border, const ColorSpec* background);
    CosObj makeSignedAppearance();

    CSigField& field_;
};
