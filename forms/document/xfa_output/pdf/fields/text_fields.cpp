/*
 * Writes text, password and barcode fields as PDF fields of type Tx. Both methods set the text
 * style, gather the field flags from the ui element, and only then hand the widget to joinField.
 * After that they set the value and draw the widget. Text fields also get alignment, a length
 * limit and, for rich text, a default style. They return false when the style or the field can't
 * be had.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/fields/field_widget.h"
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

#include <array>

namespace {

// These are PDF's quadding numbers, and makeDefaultStyle also uses them as an index into its
// alignments. Justified and other alignments count as left, 0.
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

// Zero means no limit. The limit sits in maxChars for plain text and in maxLength for exData,
// where it counts only if the content type is HTML or plain text.
std::int32_t getMaxLength(XFANodeImpl* content)
{
    if (GetXFATag(content) == XFATag::text)
        return content->getInteger(XFATag::maxChars);
    if (GetXFATag(content) != XFATag::exData)
        return 0;
    const xqString type = content->getText(XFATag::contentType);
    const bool isText
        = type.compareNoCase("text/html") == 0 || type.compareNoCase("text/plain") == 0;
    return isText ? content->getInteger(XFATag::maxLength) : 0;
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
    // Room for "#", six hex digits and the closing zero: pure red gives "#FF0000".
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

bool PeluPDFRDriver::writeTextField(FieldWidget& widget)
{
    XFANodeImpl& ui = widget.ui;
    const XFATag kind = ui.getTag();
    XFANodeImpl* const content = getValue().get();
    if (!writeTextStyle(widget))
        return false;

    const bool isRich = kind == XFATag::textEdit && isOn(ui, XFATag::allowRichText);
    const bool isMultiline = kind == XFATag::textEdit && isOn(ui, XFATag::multiLine);
    const bool isPassword = kind == XFATag::passwordEdit;
    const auto cannotScroll
        = [&](XFATag tag) { return ui.getEnum<XFAScrollPolicy>(tag) == XFAScrollPolicy::off; };
    if (isRich)
        widget.flags |= flagRichText;
    if (isPassword)
        widget.flags |= flagPassword;
    if (isMultiline)
        widget.flags |= flagMultiline;
    // The vertical policy matters only with several lines. A single-line field looks at the
    // horizontal one alone.
    if (cannotScroll(XFATag::hScrollPolicy) || (isMultiline && cannotScroll(XFATag::vScrollPolicy)))
        widget.flags |= flagDoNotScroll;
    std::int32_t maxLength = getMaxLength(content);
    // PDF allows comb cells only in fields that are neither multiline nor password, and only with
    // a MaxLen. Passwords skip the comb silently, while rich or multiline fields log a warning and
    // go on without it.
    if (XFANodeImpl* const comb = isPassword ? nullptr : ui.peekElement(XFATag::comb)) {
        if (isRich || isMultiline) {
            log(xqMessage(OutputError::cannotDivideIntoCells, XQStringFromFormString(widget.name)),
                logWarning);
        } else {
            widget.flags |= flagComb;
            const std::int32_t cells = comb->getInteger(XFATag::numberOfCells);
            // The cell count beats the content's own limit: 8 cells with a limit of 20 give 8.
            // With no cell count the limit of 20 stays, and with neither it becomes 1, so that a
            // comb field has a MaxLen.
            maxLength = cells >= 1 ? cells : std::max(maxLength, 1);
        }
    }

    auto* const field = dynamic_cast<CTextField*>(joinField(widget, "Tx"_atom, widget.name));
    if (!field)
        return false;
    const std::uint16_t quadding = quaddingOf(widget.formNode);
    // The alignment goes to the widget that belongs to this annotation, not to the field as a
    // whole.
    if (CWidget* const object = field->findWidget(widget.annotation))
        object->setAlignment(quadding);
    if (maxLength > 0)
        Cos.putDictEntry(
            widget.dictionary, "MaxLen"_atom, Cos.newInteger(getCosDocument(), false, maxLength));
    if (isRich) {
        // Rich content can use more fonts than the widget's own. Running it through a separate
        // handler collects them, and each is passed to findFieldFont.
        if (GetXFATag(content) == XFATag::exData) {
            PDFRGraphicHandler handler(widget.formNode.getModel());
            drawBoxValue(widget.node, {}, handler, {});
            for (const xqFontInstance& font : handler.getFonts())
                findFieldFont(font);
        }
        const std::string style
            = makeDefaultStyle(widget.font, widget.fontSize, widget.colour, quadding);
        field->setDefaultStyleString(NewASTextFromXQString(xqString(style)));
    }

    // The cast is unchecked, so the caller must pass a form node that is a field.
    auto& formField = static_cast<XFAFieldImpl&>(widget.formNode);
    const auto markup = GetRichTextValue(&formField);
    // Rich markup wins where there is some. Otherwise the value goes in as formatted for display.
    field->setValueText(
        NewFormStringFromXQString(markup ? *markup : formField.getFormattedValue()));
    return drawWidget(*field, widget);
}

bool PeluPDFRDriver::writeBarcodeField(FieldWidget& widget)
{
    if (!writeTextStyle(widget))
        return false;
    constexpr std::uint32_t isDrawnByLines = 0x1000, isEncrypted = 0x2000;
    const xqRef<XFABarcodeResolver>& barcodes = getOptions().barcodeResolver;
    // Without a resolver the type can't be judged, and the flag stays off.
    if (barcodes && barcodes->isNonLinearType(widget.ui.getText(XFATag::type)))
        widget.flags |= isDrawnByLines;
    if (isEncryptingBarcode(widget.ui))
        widget.flags |= isEncrypted;
    CPDField* const field = joinField(widget, "Tx"_atom, widget.name);
    if (!field)
        return false;
    // Takes the raw value, unlike writeTextField, which falls back on the formatted one.
    field->setValueText(NewFormStringFromXQString(GetXFARawValueText(widget.formNode)));
    return drawWidget(*field, widget);
}
