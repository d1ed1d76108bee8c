/*
 * Gathers the operators of one widget's appearance in a single content writer and turns them into
 * a form XObject at the end. The box, the rotation and the document come from reset, and the
 * drawing methods place their text relative to that box. Writing a default appearance leaves a
 * text object open and remembers its font name; the text drawn next goes on from there, and finish
 * registers the font under that name. So the default appearance has to come before the text, and
 * both before finish. The free functions below help with clips, fitted sizes and kinds of fonts.
 */
#include "forms/fields/appearance/widget_appearance.h"

#include "forms/fields/appearance/content/default_appearance.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/text/plain_text.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pd_sys_font.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cstring>

namespace {

// No page is larger. Beyond it the sums of sides and insets would leave the range of Fixed.
constexpr Fixed largestSide = fixedFromInt(14400);
// The floor for writeDefaultAppearanceAutoSize and measureText: a text that would need less stays
// at 4 points and may run out of its room.
constexpr Fixed smallestAutoSize = fixedFromInt(4);
// The ceiling for a single line in writeDefaultAppearanceAutoSize. Text of several lines stops at
// the default size of the UI language instead.
constexpr Fixed largestAutoSize = fixedFromInt(144);

// Upward is positive, so the upper inset is subtracted and the lower one added: 100 by 20 points
// less 2, 1, 2, 1 leaves 2 to 98 across and 1 to 19 upwards.
FixedRect without(const FixedRect& box, const FixedRect& insets)
{
    return {box.left + insets.left, box.top - insets.top, box.right - insets.right,
        box.bottom + insets.bottom};
}

}

FixedRect GetLineClip(const FixedRect& box, FixedRect insets, Fixed fontSize)
{
    // An automatic size of 0 gives capitals of height 0, so the insets then stay unless they are
    // together higher than the box.
    const Fixed capitals = PeluSupport.fixedMultiply(fontSize, capitalHeight);
    // In a box 10 points high, insets of 1 leave 8. Capitals of 9 wouldn't fit, so the clip takes
    // the full 10; the left and right insets stay.
    if (heightOf(box) - insets.top - insets.bottom < capitals)
        insets.top = insets.bottom = 0;
    return without(box, insets);
}

// Without a rectangle the given rotation is ignored too, since reset takes the two together.
WidgetAppearanceContext::WidgetAppearanceContext(
    const FixedRect* annotRect, int rotation, CosDoc document, bool xfaDocument)
    : xfaDocument_(xfaDocument)
{
    reset(annotRect, rotation, document);
}

// Whether the widget has characteristics, and the state of list rows, outlast a reset.
void WidgetAppearanceContext::reset(const FixedRect* annotRect, int rotation, CosDoc document)
{
    if (annotRect) {
        rotation_ = rotation;
        box_ = {0, std::min(heightOf(*annotRect), largestSide),
            std::min(widthOf(*annotRect), largestSide), 0};
        // A widget 20 wide and 50 high that is turned by 90 degrees gets a box 50 wide and 20
        // high.
        if (rotation == 90 || rotation == 270)
            std::swap(box_.top, box_.right);
    }
    if (document)
        document_ = document;
    // Otherwise finish would add the font of a default appearance that was dropped with the
    // content.
    defaultFont_ = Atom::none;
    writer_.reset();
}

CosObj WidgetAppearanceContext::finish()
{
    writer_.setBBox(box_);
    // A failure here costs the font entry but not the appearance.
    if (defaultFont_ != Atom::none)
        tryHost([&] { addDefaultFont(); });
    const CosObj form = writer_.makeFormXObject(document_, rotation_);
    // The form is complete by now, so a failure to share its fonts doesn't take it away from the
    // caller.
    tryHost([&] { addFontsToDefaultResources(); });
    return form;
}

// The default appearance sets it, even when the text has no letter in it.
void WidgetAppearanceContext::addDefaultFont()
{
    writer_.takeResources(); // those that the text brings come first
    const CosObj resources = GetZazoFormDefaultResources(document_);
    CosObj font = GetOrAddDRFont(resources, defaultFont_);
    // Helvetica stands in for a font that can't be had, but under the name in defaultFont_,
    // because the content already written refers to that name.
    if (!IsDict(font))
        font = GetOrAddDRFont(resources, MapFontNameAlias("Helvetica"_atom));
    writer_.addFont(Atom::none, defaultFont_, font);
}

void WidgetAppearanceContext::addFontsToDefaultResources()
{
    for (const ContentResource& font : writer_.takeResources()) {
        // IsIdentityHFont also says yes when the encoding can't be found out, so doubtful fonts
        // stay out of the resources that other fields share.
        if (font.category != "Font"_atom || IsNull(font.object) || IsIdentityHFont(font.object))
            continue;
        const Atom key = GetWrittenName(font.alias);
        const CosObj resources = GetZazoFormDefaultResources(document_);
        // A font that is there under this name is kept, since other default appearances may refer
        // to it.
        if (!IsNull(LookupDRFont(resources, key)))
            continue;
        // A dictionary can't hold an object of another document, so a foreign font is copied
        // first.
        const bool isOurs = Cos.getObjectDoc(font.object) == document_;
        Cos.putDictEntry(GetOrCreateDictEntry(resources, "Font"_atom), key,
            isOurs ? font.object : Cos.copyObject(font.object, document_, true));
    }
}

FixedMatrix WidgetAppearanceContext::getRotationMatrix() const
{
    switch (rotation_) {
    case 90:
        // For a box of 50 by 20 this takes (x, y) to (20 - y, x): the origin goes to the lower
        // right corner (20, 0) of the widget, and (50, 20) to (0, 50).
        return {0, fixedOne, -fixedOne, 0, heightOf(box_), 0};
    case 180:
        return {-fixedOne, 0, 0, -fixedOne, widthOf(box_), heightOf(box_)};
    case 270:
        // The opposite turn: (x, y) goes to (y, 50 - x) in the same box, so the origin lands at
        // the upper left corner.
        return {0, -fixedOne, fixedOne, 0, 0, widthOf(box_)};
    default:
        return {};
    }
}

void WidgetAppearanceContext::clipToRect(const FixedRect& rect)
{
    // In PDF a clip can only shrink, so the state from before it is saved for restoreState to
    // bring back.
    writer_.saveState();
    writer_.rectangle(rect);
    writer_.clip();
    // The clip takes effect with the operator that ends the path; this one ends it without
    // painting.
    writer_.endPath();
}

// Works from the size of the given rectangle, not from box_, and overwrites it. A second call with
// the same variable would take the inset off again.
void WidgetAppearanceContext::clipToBox(FixedRect& rect, Fixed inset)
{
    FixedRect box{inset, std::min(heightOf(rect), largestSide) - inset,
        std::min(widthOf(rect), largestSide) - inset, inset};
    // Both sides have lost the same inset already, so they can be swapped afterwards: 20 by 50
    // with an inset of 1 becomes 1 to 49 across and 1 to 19 upwards.
    if (rotation_ != 0 && rotation_ != 180)
        std::swap(box.top, box.right);
    rect = box;
    clipToRect(rect);
}

void WidgetAppearanceContext::restoreState()
{
    writer_.restoreState();
}

void WidgetAppearanceContext::concatMatrix(const FixedMatrix& matrix)
{
    writer_.concatMatrix(matrix);
}

void WidgetAppearanceContext::beginVariableText()
{
    // PDF marks the text of a field by this tag. endVariableText has to close it.
    writer_.markedContent("Tx"_atom);
}

void WidgetAppearanceContext::endVariableText()
{
    writer_.markedContent(Atom::none);
}

void WidgetAppearanceContext::writeDAText(CosObj string, std::optional<Fixed> size)
{
    // No text object is begun then and defaultFont_ stays as it is; goOnInFont begins one itself
    // where it is needed.
    if (Cos.getObjectType(string) != CosKind::string)
        return;
    std::int32_t length = 0;
    const char* bytes = Cos.getStringBytes(string, &length);
    std::string text{bytes, static_cast<std::size_t>(length)};
    // Without a size the string stays as it is. A size of 0 or less means the default one: "/Helv
    // 0 Tf 0 g" becomes "/Helv 12 Tf 0 g" where that is 12.
    if (size)
        text = SetDAFontSize(text, *size > 0 ? *size : GetDefaultTextSizeForUILanguage());
    defaultFont_ = FindDAFont(text);
    // Left open on purpose, so that the font and colour set here hold for the text that follows.
    writer_.beginText();
    writer_.appendForeign(text += '\n');
}

void WidgetAppearanceContext::writeDefaultAppearance(CosObj string)
{
    writeDAText(string, std::nullopt);
}

void WidgetAppearanceContext::writeDefaultAppearanceWithSize(CosObj string, Fixed size)
{
    writeDAText(string, size);
}

void WidgetAppearanceContext::writeDefaultAppearanceAutoSize(CosObj string,
    const TextAttributes& attributes, const FormString& text, Fixed borderInset, bool multiline)
{
    // The width loses twice the inset on each side, the height once: 100 by 20 with an inset of 1
    // leaves 96 by 18.
    writeDAText(string,
        FitFontSize(document_, attributes, text, widthOf(box_) - 4 * borderInset,
            heightOf(box_) - 2 * borderInset, multiline, smallestAutoSize,
            multiline ? GetDefaultTextSizeForUILanguage() : largestAutoSize));
}

// Whether the default appearance has another font than the form's own of that name, with other
// codes for the same letters.
bool WidgetAppearanceContext::hasCodesOfItsOwn(const TextEditAttrs& attrs) const
{
    const CosObj resources = GetZazoFormDefaultResources(document_);
    const Atom name = Core.atomFromString(
        FormString::fromText(attrs.fontName.handle()).toText().utf8().c_str());
    const CosObj used = LookupDRFont(resources, defaultFont_),
                 named = LookupDRFont(resources, MapFontNameAlias(name));
    // When either font is missing the answer is no, and goOnInFont takes the font as set.
    return defaultFont_ != Atom::none && IsDict(used) && IsDict(named)
        && !CosObjectsEquivalent(
            Cos.getDictEntry(used, "Encoding"_atom), Cos.getDictEntry(named, "Encoding"_atom));
}

// The text services write the font only where another one was there before, and leave the beginning
// of the text to whoever has set it.
void WidgetAppearanceContext::goOnInFont(const TextEditAttrs& attrs)
{
    // Text services that are told of a font don't write it again. Where the same letters have
    // other codes in it, they aren't told.
    if (!hasCodesOfItsOwn(attrs))
        writer_.setTextServicesFont(attrs.fontName.handle(), attrs.fontSize);
    if (!writer_.isInText())
        writer_.beginText();
}

void WidgetAppearanceContext::drawText(const FixedRect& insets, const TextEditAttrs& attrs,
    const FormString& text, bool multiline, FixedRect* extent)
{
    // Cleared before the early return, so that a blank or transparent text reports no extent.
    if (extent)
        *extent = {};
    if (text.isBlank() || attrs.color.isSpace(ColorSpec::transparent))
        return;
    writer_.bindTextServices(document_, xfaDocument_, true);
    const FixedRect rect = without(box_, insets);
    const auto assumeFont = [&] {
        if (!hasCharacteristics_)
            goOnInFont(attrs);
    };
    // Size 0 lets the layout find one for this rectangle, without the limits of 4 and 144.
    // drawLaidOutText then draws the result of that layout, so the two calls belong together.
    if (attrs.fontSize == 0) {
        writer_.layoutText(text, &attrs, widthOf(rect), heightOf(rect), multiline, 0, 0);
        assumeFont();
        writer_.drawLaidOutText(rect, multiline);
    } else {
        assumeFont();
        writer_.drawTextRecord(text, attrs, rect, multiline);
    }
    // Blanks at the end therefore count for a single line that isn't aligned to the right, outside
    // of XFA forms.
    const bool endsRight
        = attrs.hAlign == TextEditAttrs::right || attrs.hAlign == TextEditAttrs::combRight;
    // The blanks at the end of a line take no room on the pages of an XFA form.
    if (extent)
        *extent = writer_.getLayoutExtent(!multiline && !endsRight && !xfaDocument_);
}

void WidgetAppearanceContext::drawSingleLineText(
    const FixedRect& insets, const TextEditAttrs& attrs, const FormString& text, FixedRect* extent)
{
    drawText(insets, attrs, text, false, extent);
}

void WidgetAppearanceContext::drawMultiLineText(
    const FixedRect& insets, const TextEditAttrs& attrs, const FormString& text, FixedRect* extent)
{
    drawText(insets, attrs, text, true, extent);
}

void WidgetAppearanceContext::drawRichText(const FormString& xhtml, TextEditAttrs& attrs,
    const FixedRect& insets, bool multiline, FixedRect* extent)
{
    if (extent)
        *extent = {};
    writer_.bindTextServices(document_, xfaDocument_, true);
    // Rich text isn't fitted to its room. The size is written back into the caller's attributes.
    if (attrs.fontSize == 0)
        attrs.fontSize = GetDefaultTextSizeForUILanguage();
    if (!hasCharacteristics_)
        goOnInFont(attrs);
    writer_.drawLayoutText(xhtml.toText().handle(), attrs, without(box_, insets), multiline);
    if (extent)
        *extent = writer_.getLayoutExtent(false);
}

Fixed WidgetAppearanceContext::measureText(
    const FormString& text, const TextEditAttrs& attrs, Fixed width, Fixed height)
{
    writer_.bindTextServices(document_, xfaDocument_, true);
    return writer_.layoutText(
        text, &attrs, width, height, false, smallestAutoSize, GetDefaultTextSizeForUILanguage());
}

void WidgetAppearanceContext::drawBarcode(
    const XFABarcodeParams& barcode, const TextEditAttrs& attrs, const PMPGenParamSet* options)
{
    writer_.setBBox(box_);
    writer_.bindTextServices(document_, xfaDocument_, true);
    // The options reach the encoder alone; other symbologies are drawn by the writer from the
    // parameters and the attributes.
    if (IsEncoderSymbology(barcode.type.handle()))
        PMDBarcode{}.drawIntoAppearance(document_, writer_, barcode, options, &attrs);
    else
        writer_.drawBarcodeContent(barcode, attrs, box_);
}

Fixed FitFontSize(CosDoc document, const TextAttributes& attributes, const FormString& text,
    Fixed width, Fixed height, bool multiline, Fixed minSize, Fixed maxSize, Fixed step)
{
    // Looking up the font may add it to the form's default resources, so even measuring can change
    // the document.
    const CosObj font
        = GetOrAddDRFont(GetZazoFormDefaultResources(document), MapFontNameAlias(attributes.font));
    const Fixed size = FitTextSize(
        text, PDModel.fontFromCosObj(font), width, height, multiline, minSize, maxSize, step);
    // When no size fits, the smallest is used and the text may overflow.
    return size > 0 ? size : minSize;
}

bool IsIdentityHFont(CosObj fontDictionary)
{
    // Stays true when the host raises an error below. An encoding without a name gives false.
    bool isIdentity = true;
    tryHost([&] {
        const char* name = PDModel.getFontEncodingName(PDModel.fontFromCosObj(fontDictionary));
        isIdentity = name && std::strcmp(name, "Identity-H") == 0;
    });
    return isIdentity;
}

bool IsCJKFont(Atom fontName)
{
    // A known alias settles it by its language, without a search among the system's fonts.
    if (const char* language = GetFontAliasLanguage(fontName))
        return std::strcmp(language, "ENU") != 0;
    SysFontAttrs attrs;
    attrs.name = fontName;
    const SysFont font = PDSysFont.findFontByAttrs(&attrs, 1);
    PlatformFontInfo* info = font ? PDSysFont.getPlatformFontInfo(font) : nullptr;
    if (!info)
        return false;
    // Read before the release, after which the info must not be used.
    const std::int32_t encoding = info->textEncoding;
    PDSysFont.releasePlatformFontInfo(info);
    return encoding == 1 || encoding == 2 || encoding == 3 || encoding == 25;
}
