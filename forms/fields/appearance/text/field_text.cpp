/*
 * Works out the attributes with which a field's text is laid out. They are built in layers, each
 * overriding the one before: the widget's text attributes, the type and flags of the field, the
 * default style of rich text, and at last the vertical alignment in the widget's dictionary.
 * Fields other than text fields leave early, after the first layer or, for combo boxes, the
 * vertical centring. Joining the lines of a value is a separate step for callers.
 */
#include "forms/fields/appearance/text/field_text.h"

#include "forms/fields/kinds/text/text_field.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pelu_support.h"

namespace {

TextEditAttrs::Underline underlineOf(const CAS::Cab& style)
{
    // One key holds either a boolean or a name, so both are tried. A name that isn't listed means
    // no underline.
    if (style.getBool("underline", false))
        return TextEditAttrs::underlineAll;
    const Atom kind = style.getAtom("underline", Atom::none);
    if (kind == "underline"_atom)
        return TextEditAttrs::underlineAll;
    if (kind == "double"_atom)
        return TextEditAttrs::doubleUnderlineAll;
    if (kind == "word"_atom)
        return TextEditAttrs::underlineWords;
    if (kind == "double word"_atom)
        return TextEditAttrs::doubleUnderlineWords;
    return TextEditAttrs::noUnderline;
}

// All that the style says, in order of preference, with commas between.
CAS::Text fontFamiliesOf(const CAS::Cab& style)
{
    const CAS::Cab families = style.getCab("fontFamily");
    std::string names;
    // The families are numbered from 0. Without any the text is empty, and the caller keeps the
    // font name it has.
    for (std::int32_t i = 0; i < families.numKeys(); ++i) {
        if (!names.empty())
            names += ',';
        names += Core.getAtomString(families.getAtom(i, Atom::none));
    }
    return CAS::Text::fromUTF8(names);
}

void takeDefaultStyle(CTextField& field, TextEditAttrs& attrs)
{
    const CAS::Cab style = field.getDefaultStyle();
    if (style.numKeys() == 0)
        return;
    if (CAS::Text families = fontFamiliesOf(style); !families.isEmpty())
        attrs.fontName = OwnedText{families.release()};
    constexpr int normalWeight = 400, boldWeight = 700;
    // From here on a style replaces what was there even where it is silent: without a "textSize"
    // the size is the default one for the UI language and not that of the widget. A weight of 600
    // isn't bold yet.
    attrs.bold = style.getInt("fontWeight", normalWeight) >= boldWeight;
    attrs.italic = style.getAtom("fontStyle", Atom::none) == "italic"_atom;
    attrs.fontSize = PeluSupport.floatToFixed(ASExtra.getCabDouble(
        style.handle(), "textSize", PeluSupport.fixedToFloat(GetDefaultTextSizeForUILanguage())));
    CAgg color;
    color.setFromCab(style.getCab("textColor").handle());
    attrs.color = color.asColor();
    attrs.underline = underlineOf(style);
}

}

void GetFieldTextAttrs(CWidget& widget, TextEditAttrs& attrs)
{
    TextAttributes look;
    widget.getTextAttributes(look);
    // Must come before the line metrics, which are written into the same record.
    attrs = {};
    attrs.hasLineMetrics
        = GetDAFontLineMetrics(Cos.getObjectDoc(widget.getAnnotDict()), look.font, attrs);
    attrs.fontSize = look.fontSize;
    attrs.color = look.fillColor;
    attrs.hAlign = look.quadding == 1 ? TextEditAttrs::centre
        : look.quadding == 2          ? TextEditAttrs::right
                                      : TextEditAttrs::left;
    CAS::Text fontName = CAS::Text::fromUTF8(Core.getAtomString(look.font));
    attrs.fontName = OwnedText{fontName.release()};
    attrs.rtlOptions = look.rightToLeftOptions & 1;
    attrs.nativeZeroDigit = look.nativeZeroDigit;
    attrs.charSpacing = look.characterSpacing;

    const Atom type = widget.getField()->getType();
    if (type == "ComboBox"_atom)
        attrs.vAlign = TextEditAttrs::middle;
    if (type != "Tx"_atom)
        return;

    // The cast holds because only fields of type "Tx" get this far.
    auto& field = static_cast<CTextField&>(*widget.getField());
    const std::uint32_t flags = field.getFlags();
    // Adding `combLeft` relies on the comb alignments having the same order as the plain ones:
    // centre becomes `combCentre`. The horizontal alignment has to be set before.
    if (flags & flagComb) {
        attrs.combCells = widget.getCombCells();
        attrs.hAlign
            = static_cast<TextEditAttrs::HorizontalAlign>(attrs.hAlign + TextEditAttrs::combLeft);
    }
    attrs.multiline = (flags & flagMultiline) != 0;
    attrs.vAlign = attrs.multiline ? TextEditAttrs::top : TextEditAttrs::middle;
    if (flags & flagPassword)
        attrs.passwordChar = '*';
    if (flags & flagRichText)
        tryHost([&] { takeDefaultStyle(field, attrs); }); // what was taken of it stays
    // Comes last, so that it overrides the top of multiline and the middle of other fields.
    // Numbers outside 0 to 2 are ignored, as the value is cast straight to the enumeration; 2 is
    // the bottom.
    if (const auto place = GetDictValueOfType(widget.getAnnotDict(), "VQ"_atom, CosKind::integer))
        if (const std::int32_t value = Cos.getInteger(*place); value >= 0 && value <= 2)
            attrs.vAlign = static_cast<TextEditAttrs::VerticalAlign>(value);
}

void JoinLines(FormString& text)
{
    // The pair has to be first: otherwise "a\r\nb" would get two spaces instead of one.
    for (const char* lineBreak : {"\r\n", "\r", "\n"})
        text.replace(FormString::plain(lineBreak), FormString::plain(" "));
}
