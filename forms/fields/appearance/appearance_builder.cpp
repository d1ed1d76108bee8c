/*
 * Draws frames, text, icons and captions into one widget appearance from plain attributes. The
 * drawing methods write operators to the ContentWriter of a shared WidgetAppearanceContext, and
 * finish turns what has gathered there into a form XObject. Text with attributes gets its font and
 * fitted size through Fonts, while Unicode text is laid out by the writer's own text services. A
 * clip opened by beginClip has to be closed by endClip before finish, since it rests on a saved
 * graphics state.
 */
#include "forms/fields/appearance/appearance_builder.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/font_metrics.h"
#include "forms/fields/appearance/icon_layout.h"
#include "forms/fields/appearance/text/plain_text.h"
#include "forms/fields/appearance/text/text_measuring.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

// Limits of automatic sizes: a single line may grow from 4 to 144, while several lines stop at 12
// unless the caller gives another maximum.
constexpr Fixed smallestSize = fixedFromInt(4);
constexpr Fixed largestLineSize = fixedFromInt(144);
constexpr Fixed usualSize = fixedFromInt(12);

// A font size of 0 passes because it asks for a fitted size. Quadding above 2, a rendering mode
// above 3, a negative size, a missing font or blank text stops the drawing.
bool canDraw(const TextAttributes& attributes, const FormString& text)
{
    return attributes.quadding <= 2 && attributes.renderingMode <= 3
        && attributes.font != Atom::none && attributes.fontSize >= 0 && !text.isBlank();
}

}

// The fonts of the form. Without a document they stand in one of their own, for as long as they are
// measured.
class AppearanceBuilder::Fonts {
public:
    explicit Fonts(CosDoc document)
        : scratch_(document ? nullptr : CoreTool.newScratchDoc())
        , document_(document ? document : PDModel.getCosDoc(scratch_))
    {
    }
    ~Fonts()
    {
        // Null when the appearance has a document of its own, which therefore stays open.
        if (scratch_)
            PDModel.closeDoc(scratch_);
    }
    // A copy would close the same scratch document a second time.
    Fonts(const Fonts&) = delete;
    Fonts& operator=(const Fonts&) = delete;

    CosDoc document() const { return document_; }
    CosObj find(Atom resource) const
    {
        return GetOrAddDRFont(GetZazoFormDefaultResources(document_), resource);
    }
    // What the appearance refers to: the null object is found when that is finished.
    CosObj toKeep(CosObj font) const { return scratch_ ? Cos.getNullObject() : font; }

private:
    // Has to stay declared before document_, whose initializer reads it.
    PDDoc scratch_;
    CosDoc document_;
};

// The box goes in unrotated as the BBox, and the rotation is passed on separately.
CosObj AppearanceBuilder::finish(CosDoc document)
{
    ContentWriter& writer = appearance_.getWriter();
    writer.setBBox(appearance_.getBox());
    return writer.makeFormXObject(document, appearance_.getRotation());
}

void AppearanceBuilder::drawBorder(const BorderStyle& border, const ColorSpec& borderColor,
    const ColorSpec& background, bool pressed)
{
    appearance_.drawFrame(nullptr,
        {.style = border.style,
            .width = IntToFixed(border.width),
            .borderColor = borderColor,
            .background = background,
            .pressed = pressed});
}

// Insets all four sides: a box of 100 by 20 with an inset of 1 is clipped to 1 1 98 18.
void AppearanceBuilder::beginClip(Fixed borderInset)
{
    FixedRect rect = appearance_.getBox();
    InsetFixedRect(rect, borderInset, borderInset);
    appearance_.clipToRect(rect);
}

// Fits a single line into room.x by room.y, so the limits are those of a line and not the usual
// size of 12.
Fixed AppearanceBuilder::fitCaptionFontSize(
    const Fonts& fonts, const TextAttributes& attributes, FixedPoint room, const FormString& text)
{
    return FitFontSize(
        fonts.document(), attributes, text, room.x, room.y, false, smallestSize, largestLineSize);
}

void AppearanceBuilder::drawTextLine(
    Fixed borderInset, TextAttributes attributes, const FormString& text)
{
    if (!canDraw(attributes, text) || attributes.fillColor.isSpace(ColorSpec::transparent))
        return;
    const Fonts fonts{appearance_.getDocument()};
    FixedRect rect = appearance_.getBox();
    // The box starts at the origin, so its right and top serve as width and height. With an inset
    // of 1, a box of 100 by 20 leaves 96 by 18 for the text; the 4 taken from the width are the 2
    // on each side that the rectangle loses below.
    if (attributes.fontSize == 0)
        attributes.fontSize = fitCaptionFontSize(
            fonts, attributes, {rect.right - 4 * borderInset, rect.top - 2 * borderInset}, text);
    const CosObj font = fonts.find(attributes.fontResource);
    const LineMetrics metrics
        = GetLineMetrics(fonts.document(), attributes.font, attributes.fontSize);
    // Centres the line: one that is 12 high in a box 20 high leaves 4 above and 4 below. The value
    // turns negative when the line is higher than the box.
    const Fixed free = (rect.top - metrics.height) / 2;
    InsetFixedRect(rect, 2 * borderInset, 0);
    rect.bottom += borderInset;
    rect.top -= metrics.descent + free;

    tryHost([&] {
        FormString shown = text;
        // Fonts that aren't CJK get the ordinary yen sign U+00A5 in place of the fullwidth U+FFE5.
        // Both strings begin with the UTF-16 byte order mark. The second needs its length of 4
        // spelled out, because it holds a zero byte at which a plain literal would end.
        if (!metrics.isCJK) {
            shown.convertTo(FormString::utf16);
            shown.replace(FormString{std::string_view{"\xFE\xFF\xFF\xE5"}, FormString::utf16},
                FormString{std::string_view{"\xFE\xFF\x00\xA5", 4}, FormString::utf16});
        }
        ContentWriter& writer = appearance_.getWriter();
        writer.setFillColor(attributes.fillColor);
        writer.beginText();
        // A font of the scratch document is gone once fonts is destroyed, so the writer gets null
        // for it. DrawTextInRect still takes the real font, which lives long enough to be
        // measured.
        selectFont(attributes, fonts.toKeep(font));
        if (attributes.characterSpacing)
            writer.setCharSpacing(attributes.characterSpacing);
        DrawTextInRect(writer, shown, font, rect, attributes.quadding, false);
        writer.endText();
    });
}

// The content refers to the font by its resource name alone, so the entry under the same name has
// to be added with it.
void AppearanceBuilder::selectFont(const TextAttributes& attributes, CosObj font)
{
    ContentWriter& writer = appearance_.getWriter();
    writer.setFont(attributes.fontResource, attributes.fontSize);
    writer.addFont(Atom::none, attributes.fontResource, font);
}

void AppearanceBuilder::drawTextLines(Fixed borderInset, TextAttributes attributes,
    const FormString& text, Fixed minSize, Fixed maxSize)
{
    if (!canDraw(attributes, text))
        return;
    tryHost([&] {
        const Fonts fonts{appearance_.getDocument()};
        const CosObj font = fonts.find(attributes.fontResource);
        FixedRect rect = appearance_.getBox();
        // Any size below 1 counts as automatic here, not just 0. A minimum of 8 and no maximum
        // gives the range 8 to 12 and a last argument of 2; without a minimum they are 4 to 12 and
        // 1. If no size fits, the least is used and the text may overflow.
        if (attributes.fontSize < fixedOne) {
            const Fixed least = minSize ? minSize : smallestSize;
            const Fixed size = FitTextSize(text, PDModel.fontFromCosObj(font),
                rect.right - 4 * borderInset, rect.top - 2 * borderInset, true, least,
                maxSize ? maxSize : usualSize, minSize ? minSize / 4 : fixedOne);
            attributes.fontSize = size == noSizeFits ? least : size;
        }
        InsetFixedRect(rect, 2 * borderInset, 2 * borderInset);

        ContentWriter& writer = appearance_.getWriter();
        writer.setFillColor(attributes.fillColor);
        writer.beginText();
        selectFont(attributes, fonts.toKeep(font));
        // These settings are 0 at the start of a PDF page or form, so a zero needs no operator.
        if (attributes.leading)
            writer.setLeading(attributes.leading);
        if (attributes.characterSpacing)
            writer.setCharSpacing(attributes.characterSpacing);
        if (attributes.wordSpacing)
            writer.setWordSpacing(attributes.wordSpacing);
        DrawTextInRect(writer, text, font, rect, attributes.quadding, true);
        writer.endText();
    });
}

void AppearanceBuilder::drawIconAndCaption(Fixed borderInset, std::uint32_t place, CosObj icon,
    const TextAttributes& attributes, const FormString& caption)
{
    const bool hasIcon = !IsNull(icon);
    const bool hasCaption = !caption.isBlank();
    // Nothing is drawn if the chosen layout asks for just the part that is missing, or if both
    // parts are missing.
    if (hasIcon ? !hasCaption && place == captionOnly : !hasCaption || place == iconOnly)
        return;
    // Without an icon any remaining place becomes captionOnly, even one out of range; with an
    // icon, a place out of range draws nothing.
    if (!hasIcon)
        place = captionOnly;
    else if (place > captionOver)
        return;

    const Fonts fonts{appearance_.getDocument()};
    const CosObj fontDictionary = fonts.find(attributes.fontResource);
    const PDFont font = PDModel.fontFromCosObj(fontDictionary);
    FixedRect area = appearance_.getBox();
    InsetFixedRect(area, 2 * borderInset, 2 * borderInset);
    TextAttributes sized = attributes;
    // Measured with the original attributes, whose size is still 0; the result goes to the copy
    // that is used from here on.
    if (sized.fontSize == 0 && place != iconOnly)
        sized.fontSize
            = fitCaptionFontSize(fonts, attributes, GetCaptionRoom(area, place), caption);

    const FixedRect fontBox = PDModel.getFontMetrics(font).boundingBox;
    // Font boxes are in thousandths of the size: a height of 1156 at size 10 gives 11.56. Dividing
    // first keeps the product in the range of Fixed, which 1156 times 144 would leave.
    const auto atSize = [&](Fixed thousandths) {
        return PeluSupport.fixedMultiply(
            PeluSupport.fixedDivide(thousandths, fixedFromInt(1000)), sized.fontSize);
    };
    const Fixed width
        = PeluSupport.fixedMultiply(MeasureTextWidth(caption, font, true), sized.fontSize);
    const Fixed lineHeight = atSize(heightOf(fontBox));
    IconAndCaption parts = ArrangeIconAndCaption(area, place, borderInset, width, lineHeight);
    // The arrangement may leave no part for the icon, for example when a caption beside it takes
    // all the width.
    if (parts.icon && hasIcon)
        DrawIcon(appearance_.getWriter(), icon, *parts.icon, IconFit{});

    // Checked after the icon is drawn, so a transparent caption hides just itself.
    if (place == iconOnly || !hasCaption || attributes.fillColor.isSpace(ColorSpec::transparent))
        return;
    // Moves the top by the part of the font box under the baseline; its bottom is usually
    // negative, which raises the top.
    parts.caption.top -= atSize(fontBox.bottom);
    if (place == captionBelow) { // half of the gap is under the caption
        parts.caption.top += borderInset / 2;
        parts.caption.bottom += borderInset / 2;
    }
    tryHost([&] {
        ContentWriter& writer = appearance_.getWriter();
        writer.setFillColor(sized.fillColor);
        writer.beginText();
        selectFont(sized, fonts.toKeep(fontDictionary));
        // Quadding 1 centres the caption in its part, whatever the attributes say.
        DrawTextInRect(writer, caption, fontDictionary, parts.caption, 1, false);
        writer.endText();
    });
}

void AppearanceBuilder::drawUnicodeText(bool multiline, Fixed borderInset,
    const UnicodeTextParams& params, HostText text, Fixed minSize, Fixed maxSize, bool createFonts)
{
    TextEditAttrs attrs;
    // The name is lent by the caller, so the attributes own a duplicate.
    if (params.fontName)
        attrs.fontName = OwnedText{ASExtra.duplicateText(params.fontName)};
    attrs.fontSize = PeluSupport.floatToFixed(params.fontSize);
    attrs.color = params.color;
    // The alignments are numbers from another plug-in. They are checked before the cast, and one
    // out of range leaves the default in place.
    if (params.horizontalAlign >= 0 && params.horizontalAlign <= TextEditAttrs::justifyAll)
        attrs.hAlign = static_cast<TextEditAttrs::HorizontalAlign>(params.horizontalAlign);
    if (params.verticalAlign >= 0 && params.verticalAlign <= TextEditAttrs::bottom)
        attrs.vAlign = static_cast<TextEditAttrs::VerticalAlign>(params.verticalAlign);
    attrs.rtlOptions = params.flags & 1;
    attrs.nativeZeroDigit = params.nativeZeroDigit;

    ContentWriter& writer = appearance_.getWriter();
    // Binds the text services before the layout and the drawing below, both of which go through
    // this writer.
    writer.bindTextServices(appearance_.getDocument(), false, true, createFonts);
    FixedRect rect = appearance_.getBox();
    InsetFixedRect(rect, 2 * borderInset, 2 * borderInset);
    const FormString shown = FormString::fromText(text);
    // The size is fitted to the same rectangle in which the text is then drawn: 96 by 16 for a box
    // of 100 by 20 and an inset of 1.
    if (attrs.fontSize == 0)
        attrs.fontSize = writer.layoutText(
            shown, &attrs, widthOf(rect), heightOf(rect), multiline, minSize, maxSize);
    writer.setFillColor(params.color);
    writer.drawTextRecord(shown, attrs, rect, multiline);
}
