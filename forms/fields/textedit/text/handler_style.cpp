/*
 * Carries a field's style over into the base attributes of the text handler and into settings of
 * its stream. applyStyle runs the steps in order: legacy settings, locale and direction, font,
 * tabs, look, alignment and paragraph, and then passes the finished baseAttr_ to applyAttributes.
 * The steps share baseAttr_ and stream_, and the font step reads the locale that was set before
 * it.
 */
#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/attribute_converters.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/fields/textedit/text/colours.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/fields/textedit/text/typefaces.h"
#include "forms/host/values/text.h"

#include <algorithm>

// From the style of a field to the engine's attributes.

namespace {

using Attr = xqTextAttr;

double numberOf(Fixed value)
{
    return value / double{fixedOne};
}

void applyLook(const TextEditAttrs& style, Attr& attr)
{
    attr.setColour(ToEngineColour(style.color));
    attr.setFlag(Attr::BackgroundFlag, true); // which is not filled
    attr.setUnderline(LineCodeOfKind(style.underline));
    attr.setOverline(LineCodeOfKind(style.overline));
    attr.setLineThrough(LineCodeOfCount(style.lineThrough));
    attr.setBaselineShift(MeasurementFromFixed(style.baselineShift));
    // A relative spacing keeps its number and kind. Any other is taken as a length and converted
    // like the rest.
    const xqTextMeasure relative(
        static_cast<xqTextMeasure::Kind>(style.charSpacingKind), numberOf(style.charSpacing));
    attr.setMeasure(Attr::LetterSpacing,
        relative.isRelative() ? relative : xqTextMeasure(MeasurementFromFixed(style.charSpacing)));
    if (style.pairKerning)
        attr.setFlag(Attr::Kerning, true);
    if (style.passwordChar != 0) {
        attr.setFlag(Attr::MaskChars, true);
        attr.setEnum(Attr::MaskChar, style.passwordChar);
    }
}

void applyParagraph(const TextEditAttrs& style, Attr& attr)
{
    attr.setVerticalAlign(VerticalAlignOfCode(style.vAlign));
    for (const auto& [id, length] :
        {std::pair{Attr::LineHeight, style.lineHeight}, {Attr::MarginLeft, style.marginLeft},
            {Attr::MarginRight, style.marginRight}, {Attr::TextIndent, style.textIndent},
            {Attr::SpaceBefore, style.spaceAbove}, {Attr::SpaceAfter, style.spaceBelow}})
        attr.setMeasure(id, MeasurementFromFixed(length));
    // The word and ladder limits mean nothing without hyphenation, so they are written only with a
    // level.
    if (style.hyphenation == 0)
        return;
    for (const auto& [id, number] : {std::pair{Attr::HyphenationLevel, style.hyphenation},
             {Attr::HyphenMinWord, style.hyphWordChars},
             {Attr::HyphenMinPrefix, style.hyphRemainChars},
             {Attr::HyphenMinSuffix, style.hyphPushChars},
             {Attr::HyphenMaxLines, style.hyphLadderCount}})
        attr.setEnum(id, number);
    attr.setFlag(Attr::HyphenExcludeInitialCap, style.hyphExcludeInitialCap);
    attr.setFlag(Attr::HyphenExcludeAllCaps, style.hyphExcludeAllCaps);
}

}

void PeluTextHandler::applyStyle(const TextEditAttrs& style, bool keepFontStyle, bool resetTabs)
{
    applyLegacySettings(style);
    const xqString locale = XQStringFromText(style.locale.handle());
    baseAttr_.setLocale(locale.isEmpty() ? "en_US"_xq : locale);
    // Neither a locale nor an option has settled the direction, so it stays open, with left to
    // right set for now.
    isDirectionOpen_ = locale.isEmpty() && !style.rtlOptions;
    if (locale.isEmpty())
        baseAttr_.setEnum(
            Attr::ParagraphDirection, style.rtlOptions ? Attr::rightToLeft : Attr::leftToRight);
    // Must follow setLocale, because the font's encoding is looked up by the locale in baseAttr_.
    applyFont(style, keepFontStyle);
    if (resetTabs)
        baseAttr_.setTabs({});
    applyLook(style, baseAttr_);
    applyAlignment(style);
    applyParagraph(style, baseAttr_);
    applyAttributes(baseAttr_);
}

void PeluTextHandler::applyLegacySettings(const TextEditAttrs& style)
{
    xqTextLegacy legacy = stream_->getLegacy();
    if (style.hasTemplateInfo) {
        // Limited before the cast, so that a huge unsigned version becomes 32767 and not a
        // negative number. The style's own flags then override what the version gives for three
        // bits, and only the lowest bit of each flag counts.
        legacy = xqTextLegacy::forVersion(
            static_cast<int>(std::min<std::uint32_t>(style.templateVersion, INT16_MAX)));
        for (const auto& [bit, flag] : {std::pair{12, style.legacyPositioning},
                 {8, style.v27Layout}, {10, style.v27XHTMLVersionProcessing}})
            legacy.set(bit, flag & 1);
    } else if (style.hasLineMetrics) {
        // Turns every setting on but this one. A style with neither kind of information leaves the
        // stream's settings alone.
        legacy.setAll(-1);
        legacy.set(LineLegacy::noLeaders, false);
    }
    stream_->setLegacy(legacy);
}

// All at once, since each change of a complete font has one looked up.
void PeluTextHandler::applyFont(const TextEditAttrs& style, bool keepFontStyle)
{
    // Below, the size is held to -INT32_MAX at least, since the absolute value of INT32_MIN would
    // overflow.
    bool bold = style.bold, italic = style.italic;
    // A file may give a negative size, and its value is still to be seen.
    xqTextFontDesc font{
        .size = MeasurementFromFixed(std::abs(std::max(style.fontSize, -INT32_MAX)))};
    if (xqString typeface = XQStringFromText(style.fontName.handle()); !typeface.isEmpty()) {
        // A default appearance names its font by a key, and so does a style that has no family.
        bool isBold = false, isItalic = false;
        // The resolved font says itself whether it is bold or italic. The style's own flags add to
        // that only with keepFontStyle, so a bold style on a plain font otherwise ends up plain.
        if (fontService_ && fontService_->resolveTypeface(typeface, isBold, isItalic)) {
            bold = isBold || (keepFontStyle && bold);
            italic = isItalic || (keepFontStyle && italic);
        } else {
            // Nothing was resolved here, so the style's bold and italic stand as given.
            typeface = ChooseTypeface(typeface, fontService_);
        }
        font.typeface = typeface;
    } else if (!baseAttr_.hasTypeface()) {
        // Only when no earlier style has set a typeface; otherwise that one stays.
        font.typeface = "Helvetica"_xq;
    }
    if (fontService_ && font.typeface)
        font.encoding = fontService_->getLocaleEncodingName(baseAttr_.getLocale());
    font.weight = bold ? Attr::boldWeight : Attr::normalWeight;
    font.italic = italic;
    // A scale of 0 means that the style gives none.
    if (style.hScale != 0)
        font.horizontalScale = numberOf(style.hScale);
    if (style.vScale != 0)
        font.verticalScale = numberOf(style.vScale);
    baseAttr_.setFont(font);
}

void PeluTextHandler::applyAlignment(const TextEditAttrs& style)
{
    const bool isComb
        = style.hAlign >= TextEditAttrs::combLeft && style.hAlign <= TextEditAttrs::combRight;
    // A count of 0 also ends the comb of an earlier style, and negative cells count as 0.
    stream_->setLineCharCount(isComb ? static_cast<std::size_t>(std::max(style.combCells, 0)) : 0);
    // A comb alignment is reduced to its place among the combs, so combLeft gives 0, and unknown
    // values fall back to left. The engine's values are one higher, hence the + 1 below.
    const int index = isComb                   ? style.hAlign - TextEditAttrs::combLeft
        : style.hAlign <= TextEditAttrs::radix ? style.hAlign
                                               : TextEditAttrs::left;
    baseAttr_.setHorizontalAlign(static_cast<Attr::HorizontalAlign>(index + 1));
    if (style.hAlign == TextEditAttrs::radix) {
        baseAttr_.setMeasure(Attr::RadixOffset, MeasurementFromFixed(style.radixOffset));
        baseAttr_.setEnum(Attr::RadixChar, static_cast<std::uint32_t>(style.radixIndex));
    }
}
