/*
 * Writes text fields and barcodes as form fields of type Tx. Both set the text style first, then
 * gather their flags, and join the field after that, because the join takes the name and flags as
 * they stand. Then the value is put in, and the widget is drawn last, when the field is complete.
 * Rich text also gets a default style and has the fonts of its markup looked up.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/formfields/fields/field_writer.h"
#include "forms/document/xfa_output/pdf/text/graphic_handler.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/base/number_text.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/rich_values.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <array>

namespace {

// The PDF number for the alignment; whatever is neither right nor center counts as left, 0.
// makeDefaultStyle uses the result as an index too, so it must stay within 0 to 2.
std::uint16_t quaddingOf(XFANodeImpl& formNode)
{
    switch (formNode.peekElementOrDefault(XFATag::para)->getEnum<XFAHAlign>(XFATag::hAlign)) {
    case XFAHAlign::right:
        return 2;
    case XFAHAlign::center:
        return 1;
    default:
        return 0;
    }
}

bool isOn(XFANodeImpl& ui, XFATag tag)
{
    return ui.getText(tag) == "1"_xq;
}

// What rich text starts from.
std::string makeDefaultStyle(
    const xqFontInstance& font, double size, const xqGfxColour& colour, std::uint16_t quadding)
{
    constexpr std::array alignments{"left", "center", "right"};
    const XFARGB rgb = XFARGB::of(colour);
    // Room for the hash, six hex digits and the closing null: red 255, green 128, blue 0 gives
    // #FF8000.
    char digits[8];
    std::snprintf(digits, sizeof digits, "#%02X%02X%02X", rgb.red, rgb.green, rgb.blue);
    std::string style = "font: ";
    if (font.isBold())
        style += "bold ";
    if (font.isItalic())
        style += "italic ";
    return style + '"' + font.getTypeface().c_str() + "\" "
        + FormatEngineNumber(2, false, size).c_str() + "pt; text-align:" + alignments[quadding]
        + "; color:" + digits;
}

}

bool AFDriver::FieldWriter::writeTextField()
{
    XFANodeImpl& ui = ui_;
    const XFATag kind = ui.getTag();
    XFANodeImpl* const content = driver_.getValue().get();
    if (!writeTextStyle())
        return false;

    const bool isRich = kind == XFATag::textEdit && isOn(ui, XFATag::allowRichText);
    const bool isMultiline = kind == XFATag::textEdit && isOn(ui, XFATag::multiLine);
    const bool isPassword = kind == XFATag::passwordEdit;
    const auto cannotScroll
        = [&](XFATag tag) { return ui.getEnum<XFAScrollPolicy>(tag) == XFAScrollPolicy::off; };
    if (isRich)
        flags_ |= flagRichText;
    if (isPassword)
        flags_ |= flagPassword;
    if (isMultiline)
        flags_ |= flagMultiline;
    // Just a multiline field heeds the vertical policy: a single line with nothing but
    // vScrollPolicy off gets no flag, a multiline one does.
    if (cannotScroll(XFATag::hScrollPolicy) || (isMultiline && cannotScroll(XFATag::vScrollPolicy)))
        flags_ |= flagDoNotScroll;
    std::int32_t maxLength = GetXFAMaxLength(content);
    // Cells need a plain single line. A comb on rich or multiline text is logged, and the limit
    // from the content stays; otherwise the number of cells replaces that limit, since a PDF comb
    // field divides its width by MaxLen. Passwords skip the comb without a warning.
    if (XFANodeImpl* const comb = isPassword ? nullptr : ui.peekElement(XFATag::comb)) {
        if (isRich || isMultiline) {
            driver_.log(
                xqMessage(OutputError::cannotDivideIntoCells, XQStringFromFormString(name_)),
                logWarning);
        } else {
            flags_ |= flagComb;
            maxLength = CountXFACombCells(*comb, content);
        }
    }

    auto* const field = dynamic_cast<CTextField*>(joinField("Tx"_atom, name_));
    if (!field)
        return false;
    const std::uint16_t quadding = quaddingOf(formNode_);
    // On this widget alone, as other widgets of the same field may be aligned differently.
    if (CWidget* const object = field->findWidget(annotation_))
        object->setAlignment(quadding);
    if (maxLength > 0)
        Cos.putDictEntry(
            dictionary_, "MaxLen"_atom, Cos.newInteger(driver_.getCosDocument(), false, maxLength));
    if (isRich) {
        if (GetXFATag(content) == XFATag::exData) {
            // This drawing is done for the fonts that the handler meets. Each is then looked up
            // for the field; the key that comes back isn't needed here.
            PDFRGraphicHandler handler(formNode_.getModel());
            driver_.drawBoxValue(node_, {}, handler, {});
            for (const xqFontInstance& font : handler.getFonts())
                findFieldFont(font);
        }
        const std::string style = makeDefaultStyle(font_, fontSize_, colour_, quadding);
        field->setDefaultStyleString(NewASTextFromXQString(xqString(style)));
    }

    auto& formField = static_cast<XFAFieldImpl&>(formNode_);
    const auto markup = GetRichTextValue(&formField);
    // Markup wins; without it the text is the formatted value.
    field->setValueText(
        NewFormStringFromXQString(markup ? *markup : formField.getFormattedValue()));
    return drawWidget(*field);
}

bool AFDriver::FieldWriter::writeBarcodeField()
{
    if (!writeTextStyle())
        return false;
    constexpr std::uint32_t isDrawnByLines = 0x1000, isEncrypted = 0x2000;
    const xqRef<XFABarcodeResolver>& barcodes = driver_.getOptions().barcodeResolver;
    if (barcodes && barcodes->isNonLinearType(ui_.getText(XFATag::type)))
        flags_ |= isDrawnByLines;
    if (!PeekXFAText(&ui_, {XFATag::encrypt, XFATag::certificate}).isEmpty())
        flags_ |= isEncrypted;
    CPDField* const field = joinField("Tx"_atom, name_);
    if (!field)
        return false;
    // A barcode takes the raw value, where a text field without markup takes the formatted one.
    field->setValueText(NewFormStringFromXQString(GetXFARawValueText(formNode_)));
    return drawWidget(*field);
}
