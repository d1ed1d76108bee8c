/*
 * Writes the widgets of push buttons, image fields and signatures. The methods rely on the
 * annotation and dictionary that writeWidget has prepared, make the annotation part of a field
 * through joinField, and then let the widget draw itself. Buttons and images both become fields of
 * type Button, one with a caption, the other with an icon.
 */
#include "forms/document/xfa_output/formfields/fields/field_writer.h"
#include "forms/document/xfa_output/pdf/entries/field_entries.h"
#include "forms/document/xfa_output/pdf/text/graphic_handler.h"
#include "forms/fields/kinds/push_button/button_field.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"

// Push buttons, pictures and signatures.

bool AFDriver::FieldWriter::writeButtonField()
{
    PDFRGraphicHandler handler(formNode_.getModel());
    // The caption is drawn here only to learn its fonts. The first one replaces the font chosen
    // before, and this must come ahead of writeTextStyle, which puts font and size into the
    // dictionary.
    driver_.drawBoxCaption(node_, handler, {});
    if (!handler.getFonts().empty()) {
        font_ = handler.getFonts().front();
        fontSize_ = driver_.toPoints(font_.getSize());
    }
    if (!writeTextStyle())
        return false;
    if (driver_.getTargetVersion() >= 170 && ui_.isPropertySpecified(XFATag::highlight)) {
        const auto highlight = ui_.getEnum<XFAHighlight>(XFATag::highlight);
        const Atom mode = highlight == XFAHighlight::inverted ? "I"_atom
            : highlight == XFAHighlight::none                 ? "N"_atom
            : highlight == XFAHighlight::outline              ? "O"_atom
                                                              : "P"_atom;
        Cos.putDictEntry(dictionary_, "H"_atom, Cos.newName(driver_.getCosDocument(), false, mode));
    }
    auto* const field = dynamic_cast<CButtonField*>(joinField("Button"_atom, name_));
    if (!field)
        return false;
    if (const auto caption = driver_.getCaptionText(node_, false))
        field->setCaption("CA"_atom, NewFormStringFromXQString(*caption));
    // A frozen button is part of the field but gets no appearance here.
    return isFrozen_ || drawWidget(*field);
}

bool AFDriver::FieldWriter::writeImageField()
{
    auto* const field = dynamic_cast<CButtonField*>(joinField("Button"_atom, name_));
    if (!field)
        return false;
    constexpr std::uint32_t iconAlone = 1;
    const XFAAspect aspect = driver_.getImageAspect();
    const bool fitsField = aspect == XFAAspect::fit || aspect == XFAAspect::none;
    constexpr std::uint32_t members = IconFit::scaleWhenMember | IconFit::boundsMember;
    // An aspect of fit or none has the icon scaled always (A), the others never (N).
    field->setIconFit(
        {.members = members, .scaleWhen = fitsField ? "A"_atom : "N"_atom, .ignoresBorder = 1});
    field->setCaptionPosition(iconAlone);
    // While this is set, drawImage leaves its result in images.form. The slot is emptied first, so
    // that the picture of an earlier field can't be taken for this one's.
    driver_.images.isWantedAsForm = true;
    driver_.images.form.reset();
    driver_.drawImage();
    driver_.images.isWantedAsForm = false;
    // Without a picture the widget is still drawn, just with no icon.
    if (const HeldContent<ContentElement> icon = std::move(driver_.images.form)) {
        field->adoptIconPlacement(&formNode_);
        field->setIcon(PDFEditRead.getElementCosObj(icon.get()), "I"_atom);
    }
    return drawWidget(*field);
}

bool AFDriver::FieldWriter::writeSignatureField()
{
    if (!writeTextStyle())
        return false;
    WriteSignatureSeedValue(driver_, dictionary_);
    CPDField* const field = joinField("Sig"_atom, name_);
    // A field that has a value is signed already: its appearance is left alone, and that counts as
    // success.
    return field && (!IsNull(field->getEntry("V"_atom)) || drawWidget(*field));
}
