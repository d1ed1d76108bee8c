#pragma once

#include "forms/fields/base/field.h"

struct IconFit;

// A push button. It has no value: what it shows is in its widgets, and the field passes changes on
// to all of them, or as a group to the push buttons below it.
class CButtonField : public CPDField {
public:
    using CPDField::CPDField;

    Atom getType() const override;
    FormString getScriptTypeName() const override;
    bool supportsRequired() const override { return false; }
    void setFlags(std::uint32_t operation, std::uint32_t bits) override;
    CosObj getEntry(Atom key) override;
    bool setValue(CosObj, Atom) override { return false; }
    FormString getValueKey(FormString::Kind kind) override;
    bool setValueText(const FormString&) override { return false; }
    void setDVKey(CosObj) override { }
    FormString getDVText(FormString::Kind kind) override;
    void setDVText(const FormString&) override { }
    void setDVFromText(HostText) override { }
    void getDefaultWidgetSize(Fixed& width, Fixed& height) override;
    void createWidget(PDAnnot annotation, std::uint32_t index) override;

    // By the keys that a widget's MK has for them: captions CA, RC under the pointer and AC while
    // pressed; icons I, RI and IX.
    void setCaption(Atom key, const FormString& caption);
    bool setIcon(CosObj icon, Atom key); // the null object removes it; false when there was none
    void setCaptionPosition(std::uint32_t position);
    void setIconFit(const IconFit& fit);

    // Places the icon as the XFA field has its picture, as far as the field doesn't say how it
    // fits.
    void adoptIconPlacement(const XFANode& node);
    // Makes the image of the XFA button that shows this field its icon.
    void syncIconFromXFA();
};
