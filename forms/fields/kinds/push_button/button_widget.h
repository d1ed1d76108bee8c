#pragma once

#include "forms/fields/base/button_widget_base.h"

class CButtonField;
struct IconFit;

// The widget of a push button, with its captions and icons and how they are laid out.
class CButtonWidget : public CButtonBasedWidget {
public:
    CButtonWidget(CButtonField& field, PDAnnot annotation, std::uint32_t index);

    CPDField* getField() const override;
    void getProperties(CAgg& properties, std::uint64_t forSubclasses = 0) override;
    void setProperties(const CAgg& properties) override;
    void buildAppearance(const FormString& value, bool keepExisting) override;
    CosObj getStateAppearance(std::uint16_t mode) override;
    // In an XFA form, every caption is the one that the form gives the button.
    FormString getMKString(Atom key, FormString::Kind kind) override;

    CosObj getIcon(Atom key); // the null object when there is none
    void setIcon(CosObj icon, Atom key);
    // 0 caption only, 1 icon only, the caption 2 below, 3 above, 4 right of, 5 left of or 6 over
    // the icon.
    std::uint32_t getCaptionPosition();
    void setCaptionPosition(std::uint32_t position);
    IconFit getIconFit();
    void setIconFit(const IconFit& fit); // those members that the record names
    static constexpr Fixed keepFraction = 0x7FFFFFFF; // of an alignment

private:
    class FaceDrawing;

    CButtonField& field_;
};

// The highlight modes of a button as dialogs list them: none, push, outline, invert. What is no
// such mode counts as push.
std::uint32_t ButtonHighlightIndex(Atom mode);
Atom ButtonHighlightAtom(std::uint32_t index);
