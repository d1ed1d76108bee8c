/*
 * Answers for a push button wherever a field is asked for its value, with a null object or an
 * empty text, and passes captions, icons and their placement on to the widgets. Those setters all
 * go through forEachButton.
 */
#include "forms/fields/kinds/push_button/button_field.h"

#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/fields/tree/field_types.h"
#include "forms/util/pdf/pdf_objects.h"

namespace {

// A push button has no value.
FormString noText(FormString::Kind kind)
{
    return FormString::plain("").storedAs(kind);
}

template <class Change> void forEachButton(CButtonField& field, const Change& change)
{
    // A group can have widgets of other kinds below it, such as those of text fields; the cast
    // passes over them.
    field.forEachWidget([&](CWidget& widget) {
        if (auto* button = dynamic_cast<CButtonWidget*>(&widget))
            change(*button);
    });
}

}

std::unique_ptr<CPDField> NewButtonField(
    CPDFieldTree& tree, CosObj dictionary, const FormString& fullName)
{
    return std::make_unique<CButtonField>(tree, dictionary, fullName);
}

Atom CButtonField::getType() const
{
    return "Button"_atom;
}

FormString CButtonField::getScriptTypeName() const
{
    return FormString::plain("button");
}

void CButtonField::setFlags(std::uint32_t operation, std::uint32_t bits)
{
    // Only operations that could set the required bit have it masked out; others pass unchanged,
    // so the bit can still be cleared.
    if (operation == replaceFlags || operation == addFlags)
        bits &= ~std::uint32_t{flagRequired};
    CPDField::setFlags(operation, bits);
}

CosObj CButtonField::getEntry(Atom)
{
    return Cos.getNullObject();
}

FormString CButtonField::getValueKey(FormString::Kind kind)
{
    return noText(kind);
}

FormString CButtonField::getDVText(FormString::Kind kind)
{
    return noText(kind);
}

void CButtonField::getDefaultWidgetSize(Fixed& width, Fixed& height)
{
    // In points, so 72 is an inch.
    width = fixedFromInt(72);
    height = fixedFromInt(20);
}

void CButtonField::createWidget(PDAnnot annotation, std::uint32_t index)
{
    // A widget that already had this index is destroyed.
    widgets_[index] = std::make_unique<CButtonWidget>(*this, annotation, index);
}

void CButtonField::setCaption(Atom key, const FormString& caption)
{
    forEachButton(*this, [&](CButtonWidget& widget) { widget.setMKString(key, caption); });
}

bool CButtonField::setIcon(CosObj icon, Atom key)
{
    // Whoever asks a group learns only that there are buttons.
    bool changed = false;
    forEachButton(*this, [&](CButtonWidget& widget) {
        // Setting an icon counts as a change even if it is the same one. Removing counts only
        // where the button has one, and leaves the others untouched.
        const bool changes = !IsNull(icon) || !IsNull(widget.getIcon(key));
        changed |= changes || widget.getField() != this;
        if (changes)
            widget.setIcon(icon, key);
    });
    return changed;
}

void CButtonField::setCaptionPosition(std::uint32_t position)
{
    forEachButton(*this, [&](CButtonWidget& widget) { widget.setCaptionPosition(position); });
}

void CButtonField::setIconFit(const IconFit& fit)
{
    forEachButton(*this, [&](CButtonWidget& widget) { widget.setIconFit(fit); });
}
