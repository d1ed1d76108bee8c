/*
 * Writes push buttons, image fields and signatures as PDF form fields. Each method gets a
 * FieldWidget, joins it to a field of the fitting type through joinField, adds what is special to
 * its kind, and ends in drawWidget unless there is nothing to draw. They return false when the
 * text style or the field can't be had.
 */
#include "forms/document/xfa_output/pdf/fields/field_widget.h"
#include "forms/document/xfa_output/pdf/text/graphic_handler.h"
#include "forms/fields/kinds/push_button/button_field.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"

// Push buttons, pictures and signatures.

bool PeluPDFRDriver::writeButtonField(FieldWidget& widget)
{
    PDFRGraphicHandler handler(widget.formNode.getModel());
    // The caption goes through a handler of its own to learn its fonts. The first becomes the
    // widget's font, and this has to happen before writeTextStyle.
    drawBoxCaption(widget.node, {}, handler, {});
    if (!handler.getFonts().empty()) {
        widget.font = handler.getFonts().front();
        widget.fontSize = toPoints(widget.font.getSize());
    }
    if (!writeTextStyle(widget))
        return false;
    if (getTargetVersion() >= 170 && widget.ui.isPropertySpecified(XFATag::highlight)) {
        const auto highlight = widget.ui.getEnum<XFAHighlight>(XFATag::highlight);
        // A highlight other than these three counts as push, "P".
        const Atom mode = highlight == XFAHighlight::inverted ? "I"_atom
            : highlight == XFAHighlight::none                 ? "N"_atom
            : highlight == XFAHighlight::outline              ? "O"_atom
                                                              : "P"_atom;
        Cos.putDictEntry(widget.dictionary, "H"_atom, Cos.newName(getCosDocument(), false, mode));
    }
    auto* const field = dynamic_cast<CButtonField*>(joinField(widget, "Button"_atom, widget.name));
    if (!field)
        return false;
    if (const auto caption = getCaptionText(widget.node, false))
        field->setCaption("CA"_atom, NewFormStringFromXQString(*caption));
    // A frozen button counts as written without drawWidget.
    return widget.isFrozen || drawWidget(*field, widget);
}

bool PeluPDFRDriver::writeImageField(FieldWidget& widget)
{
    auto* const field = dynamic_cast<CButtonField*>(joinField(widget, "Button"_atom, widget.name));
    if (!field)
        return false;
    constexpr std::uint32_t iconAlone = 1;
    const XFAAspect aspect = getImageAspect();
    const bool fitsField = aspect == XFAAspect::fit || aspect == XFAAspect::none;
    constexpr std::uint32_t members = IconFit::scaleWhenMember | IconFit::boundsMember;
    // In PDF, "A" scales the icon always and "N" never.
    field->setIconFit(
        {.members = members, .scaleWhen = fitsField ? "A"_atom : "N"_atom, .ignoresBorder = 1});
    field->setCaptionPosition(iconAlone);
    images.isWantedAsForm = true;
    // Emptied first, so that an icon left from an earlier field can't be taken for this one if
    // drawImage yields nothing.
    images.form.reset();
    drawImage();
    images.isWantedAsForm = false;
    // Without an icon the field is still drawn, only empty.
    if (const HeldContent<ContentElement> icon = std::move(images.form)) {
        field->adoptIconPlacement(&widget.formNode);
        field->setIcon(PDFEditRead.getElementCosObj(icon.get()), "I"_atom);
    }
    return drawWidget(*field, widget);
}

bool PeluPDFRDriver::writeSignatureField(FieldWidget& widget)
{
    if (!writeTextStyle(widget))
        return false;
    writeSignatureSeedValue(widget.dictionary);
    CPDField* const field = joinField(widget, "Sig"_atom, widget.name);
    // A signature field that already has a value counts as done and isn't drawn again.
    return field && (!IsNull(field->getEntry("V"_atom)) || drawWidget(*field, widget));
}
