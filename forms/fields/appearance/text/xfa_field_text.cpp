/*
 * Turns the font, paragraph, margin and caption settings of XFA template nodes into the text
 * attributes and insets used for widgets. The small take functions each fill one group of
 * attributes, and the functions for fields and captions combine them, mostly on top of values that
 * the caller has put there. Where the layout has a box for the widget, its margins come before
 * those of the template. The last part deals with text that is spread over several boxes, and
 * adjusts each piece so that it looks the way it did within the whole.
 */
#include "forms/fields/appearance/text/xfa_field_text.h"

#include "forms/engine/locale/fallback_list.h"
#include "forms/engine/locale/picture.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/above/xfa_pages.h"
#include "forms/fields/above/xfa_template.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_lengths.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/cut_text.h"
#include "forms/xfa/layout/box/room_for_lines.h"
#include "forms/xfa/layout/nodes/hidden_object_peer.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/queries/captions.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

#include <charconv>
#include <cstdio>

namespace {

using Attrs = TextEditAttrs;

// Older forms are laid out by the rules of their time.

OwnedText ownedText(const xqString& text)
{
    return OwnedText{NewASTextFromXQString(text).release()};
}

// A property that isn't specified leaves what is there.
void takeMeasurement(const XFANode& node, XFATag property, Fixed& value)
{
    if (node->isPropertySpecified(property))
        value = GetXFALength(*node, property);
}

// Reads the number at the start and ignores what follows, so "0.5em" gives 0.5. A text that
// doesn't start with a number gives 0.
double numberIn(const xqString& text)
{
    double number = 0;
    std::from_chars(text.c_str(), text.c_str() + text.length(), number);
    return number;
}

// "120%" as 1.2.
Fixed scaleOf(const XFANode& font, XFATag property)
{
    // Without the property the scale is 1, whatever was in the attributes before.
    if (!font->isPropertySpecified(property))
        return fixedOne;
    return XFANumberToFixed(numberIn(font->getText(property)) / 100);
}

// A value of none leaves the attributes alone, so a decoration that is already there stays.
// Running it twice for the same font, as GetXFAFieldTextAttrs may do, gives the same result.
void takeDecorations(const XFANode& font, Attrs& attrs)
{
    const bool words
        = font->getEnum<XFAUnderlinePeriod>(XFATag::underlinePeriod) == XFAUnderlinePeriod::word;
    switch (font->getEnum<XFAUnderline>(XFATag::underline)) {
    case XFAUnderline::none:
        break;
    case XFAUnderline::single:
        attrs.underline = words ? Attrs::underlineWords : Attrs::underlineAll;
        break;
    case XFAUnderline::double_:
        attrs.underline = words ? Attrs::doubleUnderlineWords : Attrs::doubleUnderlineAll;
        break;
    }
    switch (font->getEnum<XFALineThrough>(XFATag::lineThrough)) {
    case XFALineThrough::none:
        break;
    case XFALineThrough::single:
        attrs.lineThrough = 1;
        break;
    case XFALineThrough::double_:
        attrs.lineThrough = 2;
        break;
    }
}

// Leaves out size and colour: fields take them separately, and captions keep those the caller has
// set.
void takeFont(const XFANode& font, Attrs& attrs)
{
    attrs.fontName = ownedText(font->getText(XFATag::typeface));
    attrs.italic = font->getEnum<XFAPosture>(XFATag::posture) == XFAPosture::italic;
    attrs.bold = font->getEnum<XFAWeight>(XFATag::weight) == XFAWeight::bold;
    takeDecorations(font, attrs);
    takeMeasurement(font, XFATag::baselineShift, attrs.baselineShift);
}

void takeColor(const XFANode& font, Attrs& attrs)
{
    const XFANode color = PeekXFAPath(font, {XFATag::fill, XFATag::color});
    unsigned red = 0, green = 0, blue = 0;
    if (!color)
        return;
    // Blanks are allowed around the commas, and parts that are missing stay 0: "255, 128" gives
    // red 255, green 128 and blue 0.
    std::sscanf(color->getText(XFATag::value).c_str(), "%u ,%u ,%u", &red, &green, &blue);
    attrs.color.setRGB8(static_cast<std::uint8_t>(red), static_cast<std::uint8_t>(green),
        static_cast<std::uint8_t>(blue));
}

void takeLetterSpacing(const XFANode& font, Attrs& attrs)
{
    enum Kind : std::uint32_t { length = 0, ems = 1, percent = 2 };
    // Reset first, so a font without letter spacing gets none, unlike the measurements that keep
    // what is there.
    attrs.charSpacing = 0;
    attrs.charSpacingKind = length;
    if (!font->isPropertySpecified(XFATag::letterSpacing))
        return;
    const xqString text = font->getText(XFATag::letterSpacing);
    const double number = numberIn(text);
    // "0.1em" is stored as 0.1 of kind ems, "5%" as 0.05 of kind percent, and anything else, such
    // as "2pt", is converted as a length.
    if (text.view().ends_with("em")) {
        attrs.charSpacingKind = ems;
        attrs.charSpacing = XFANumberToFixed(number);
    } else if (text.view().ends_with('%')) {
        attrs.charSpacingKind = percent;
        attrs.charSpacing = XFANumberToFixed(number / 100);
    } else {
        attrs.charSpacing = GetXFALength(*font, XFATag::letterSpacing);
    }
}

void takeVerticalAlign(const XFANode& para, Attrs& attrs)
{
    switch (para->getEnum<XFAVAlign>(XFATag::vAlign)) {
    case XFAVAlign::top:
        attrs.vAlign = Attrs::top;
        break;
    case XFAVAlign::middle:
        attrs.vAlign = Attrs::middle;
        break;
    case XFAVAlign::bottom:
        attrs.vAlign = Attrs::bottom;
        break;
    }
}

// The vertical alignment is taken from the paragraph in any case, while the measurements below
// replace only what is specified.
void takeParagraph(const XFANode& para, Attrs& attrs)
{
    takeVerticalAlign(para, attrs);
    takeMeasurement(para, XFATag::lineHeight, attrs.lineHeight);
    takeMeasurement(para, XFATag::marginLeft, attrs.marginLeft);
    takeMeasurement(para, XFATag::marginRight, attrs.marginRight);
    takeMeasurement(para, XFATag::textIndent, attrs.textIndent);
    takeMeasurement(para, XFATag::spaceAbove, attrs.spaceAbove);
    takeMeasurement(para, XFATag::spaceBelow, attrs.spaceBelow);
}

void takeHyphenation(const XFANode& para, Attrs& attrs)
{
    const XFANode rules = para->peekElement(XFATag::hyphenation);
    // Falls back to the usual count if there is no hyphenation node or it doesn't specify the
    // property. A negative count becomes 0, since -1 would turn into a huge number once unsigned.
    const auto count = [&](XFATag property, std::uint32_t usual) {
        return rules && rules->isPropertySpecified(property)
            ? static_cast<std::uint32_t>(std::max(rules->getInteger(property), 0))
            : usual;
    };
    const auto isOn = [&](XFATag property) { return rules && rules->getFlag(property); };
    constexpr std::uint32_t usualHyphenation = 2;
    attrs.hyphenation = isOn(XFATag::hyphenate) ? usualHyphenation : 0;
    attrs.hyphWordChars = count(XFATag::wordCharacterCount, 7);
    attrs.hyphRemainChars = count(XFATag::remainCharacterCount, 3);
    attrs.hyphPushChars = count(XFATag::pushCharacterCount, 3);
    // This one isn't read from the template.
    attrs.hyphLadderCount = 2;
    attrs.hyphExcludeInitialCap = isOn(XFATag::excludeInitialCap);
    attrs.hyphExcludeAllCaps = isOn(XFATag::excludeAllCaps);
}

// Only left, centre and right have a comb form. The justified and radix alignments are taken as
// they are, even if the field is a comb.
void takeHorizontalAlign(const XFANode& field, const XFANode& para, bool isComb, Attrs& attrs)
{
    switch (para->getEnum<XFAHAlign>(XFATag::hAlign)) {
    case XFAHAlign::left:
        attrs.hAlign = isComb ? Attrs::combLeft : Attrs::left;
        break;
    case XFAHAlign::center:
        attrs.hAlign = isComb ? Attrs::combCentre : Attrs::centre;
        break;
    case XFAHAlign::right:
        attrs.hAlign = isComb ? Attrs::combRight : Attrs::right;
        break;
    case XFAHAlign::justify:
        attrs.hAlign = Attrs::justify;
        break;
    case XFAHAlign::justifyAll:
        attrs.hAlign = Attrs::justifyAll;
        break;
    case XFAHAlign::radix:
        attrs.hAlign = Attrs::radix;
        attrs.radixOffset = GetXFALength(*para, XFATag::radixOffset);
        // Finds the radix in the field's own picture by the rules of its locale; -1 means that
        // there is none to align by.
        attrs.radixIndex = FindPictureRadix(
            PeekXFAText(field, {XFATag::format, XFATag::picture}), field->resolveLocale())
                               .value_or(-1);
        break;
    }
}

void takeTemplateInfo(XFATemplateModelImpl* model, Attrs& attrs)
{
    if (!model)
        return;
    const XFAVersion version = model->getOriginalVersion();
    attrs.hasTemplateInfo = 1;
    // Moves the major version to the hundreds: 28 becomes 2 * 100 + 8 = 208, and 33 becomes 303.
    attrs.templateVersion = version / 10 * 100 + version % 10;
    attrs.legacyPositioning
        = model->isCompatibilityFlagSet(XFACompatibilityFlag::legacyPositioning);
    attrs.v27Layout = model->isCompatibilityFlagSet(XFACompatibilityFlag::v27Layout);
    attrs.v27XHTMLVersionProcessing
        = model->isCompatibilityFlagSet(XFACompatibilityFlag::v27XHTMLVersionProcessing);
}

FixedRect insetsOf(const XFANode& margin)
{
    return {GetXFALength(*margin, XFATag::leftInset), GetXFALength(*margin, XFATag::topInset),
        GetXFALength(*margin, XFATag::rightInset), GetXFALength(*margin, XFATag::bottomInset)};
}

// As the layout does it, where pages are laid out.
void makeRoomForLines(CWidget& widget, XFANodeImpl& field, FixedRect& insets)
{
    // A field that can grow in height, in a document whose pages grow too, makes its own room, so
    // its insets stay whole.
    if (auto* const container = castObject<XFAContainerImpl>(&field);
        container && container->isHeightGrowable() && DoXFAPagesGrow(widget.getDocument()))
        return;
    const FixedRect rect = PDModel.getAnnotRect(widget.getAnnot());
    // The height is counted across the lines, so a widget turned by 90 or 270 uses the width of
    // its rectangle.
    const Fixed height = widget.getRotation() % 180 ? widthOf(rect) : heightOf(rect);
    const double scale = GetXFAInsetScale(field, double(height) / fixedOne,
        double(insets.top + insets.bottom) / fixedOne,
        GetFontServiceForDocument(widget.getDocument(), true));
    // Top and bottom shrink or grow by the same factor and so keep their proportion: insets of 4
    // and 2 at a scale of 0.5 become 2 and 1.
    insets.top = static_cast<Fixed>(insets.top * scale);
    insets.bottom = static_cast<Fixed>(insets.bottom * scale);
}

}

// Fills the attributes in two stages. Alignment, decorations, locale and password character are
// taken for every field; spacing, scales, kerning and hyphenation only if the lines aren't placed
// by the default appearance. Without withFont, the caller's typeface, size and colour stay.
void GetXFAFieldTextAttrs(PDDoc document, const XFANode& field, TextEditAttrs& attrs, bool withFont)
{
    attrs.nativeZeroDigit = U'0';
    // Only older forms have their lines where the default appearance wants them.
    attrs.hasLineMetrics = attrs.hasLineMetrics
        && HasTemplateFlag(document, XFACompatibilityFlag::legacyPositioning);
    takeTemplateInfo(GetXFATemplateModel(document), attrs);

    // Asks first whether this kind of node can have a font at all. A null field, or one that
    // can't, ends in errBadParameter, by which time some attributes have already changed.
    const XFANode font = field && field->getChildRelation(XFATag::font)
        ? field->getElement(XFATag::font)
        : nullptr;
    if (!font)
        raiseHostError(errBadParameter);
    if (withFont) {
        takeFont(font, attrs);
        attrs.fontSize = GetXFALength(*font, XFATag::size);
        takeColor(font, attrs);
    }
    attrs.locale = ownedText(field->resolveLocale().getName());
    takeDecorations(font, attrs);

    const XFANode ui = PeekXFAChoice(field, XFATag::ui);
    // A comb may come from the alignment that is already in the attributes or from the template.
    // This has to be read before takeHorizontalAlign overwrites the alignment.
    const bool isComb = attrs.hAlign >= Attrs::combLeft || PeekXFAPath(ui, {XFATag::comb});
    const XFANode para = field->getElement(XFATag::para);
    takeHorizontalAlign(field, para, isComb, attrs);
    if (GetXFATag(ui) == XFATag::passwordEdit) {
        const FormString shown = NewFormStringFromXQString(ui->getText(XFATag::passwordChar));
        // Only the first character counts, and an asterisk stands in when none is given.
        attrs.passwordChar = shown.isEmpty() ? U'*' : shown.charAt(0);
    }
    // The measurements below would move lines that the default appearance has already placed.
    if (attrs.hasLineMetrics)
        return;

    // Repeats a step of takeFont for callers that left the font out.
    takeMeasurement(font, XFATag::baselineShift, attrs.baselineShift);
    takeParagraph(para, attrs);
    attrs.hScale = scaleOf(font, XFATag::fontHorizontalScale);
    attrs.vScale = scaleOf(font, XFATag::fontVerticalScale);
    attrs.pairKerning = font->getEnum<XFAKerningMode>(XFATag::kerningMode) == XFAKerningMode::pair;
    takeLetterSpacing(font, attrs);
    takeHyphenation(para, attrs);
}

// Expects the size and colour in the attributes already, as neither is taken from the caption's
// font. Unlike for a field, the paragraph's measurements are taken even if the attributes have
// line metrics.
void GetXFACaptionTextAttrs(PDDoc document, const XFANode& field, TextEditAttrs& attrs)
{
    attrs.hasLineMetrics = attrs.hasLineMetrics
        && HasTemplateFlag(document, XFACompatibilityFlag::legacyPositioning);
    takeTemplateInfo(GetXFATemplateModel(document), attrs);
    attrs.nativeZeroDigit = U'0';
    attrs.locale = ownedText(field->resolveLocale().getName());
    const XFANode caption = field->getElement(XFATag::caption);
    takeFont(caption->getElement(XFATag::font), attrs);
    const XFANode para = caption->getElement(XFATag::para);
    // A radix alignment would be looked up in the field's picture, which says nothing about the
    // caption's text, so the alignment that is there stays.
    if (para->getEnum<XFAHAlign>(XFATag::hAlign) != XFAHAlign::radix)
        takeHorizontalAlign(field, para, false, attrs);
    takeParagraph(para, attrs);
}

std::uint32_t GetXFAZeroDigit(const XFANode& field)
{
    return field->resolveLocale().getZeroDigit();
}

FixedRect GetXFAMarginInsets(const XFANode& node)
{
    return insetsOf(node->getElement(XFATag::margin));
}

// Without a form that is rendered dynamically the result is an empty box model, which callers can
// ask for margins or a text range without checking it first.
XFABoxModel FindWidgetBoxModel(PDDoc document, std::uint32_t layoutId)
{
    const XFAFormOfFields* form = FindXFAFormOfFields(document);
    return form && form->needsDynamicRender(true) ? form->findLayoutBox(layoutId) : XFABoxModel{};
}

FormString GetXFAInlineCaption(const XFANode& field)
{
    const XFANode caption = PeekXFAPath(field, {XFATag::caption});
    // A caption that is missing, placed elsewhere or takes up no room gives an empty string.
    if (!caption || caption->getEnum<XFAPlacement>(XFATag::placement) != XFAPlacement::inline_
        || !TakesUpXFARoom(*caption))
        return {};
    return NewFormStringFromXQString(GetNodeCaptionText(field));
}

// Returns whether the insets came from the layout. If they didn't, they are made from the margin
// of the field's ui element and fitted to the height of the widget; with no such margin they start
// at zero.
bool GetXFAWidgetInsets(CWidget& widget, const XFANode& field, FixedRect& insets, XFATextEnds ends)
{
    const PDDoc document = widget.getDocument();
    const bool elementOverrules
        = HasTemplateFlag(document, XFACompatibilityFlag::annotsBorderAdjust);
    const auto laidOut = FindWidgetBoxModel(document, widget.getLayoutId()).getWidgetMargins();
    insets = laidOut.value_or(FixedRect{});
    // The margins of the layout are final unless the compatibility flag lets the template's margin
    // element overrule them.
    if (laidOut && !elementOverrules)
        return true;
    const XFANode margin = PeekXFAPath(PeekXFAChoice(field, XFATag::ui), {XFATag::margin});
    if (margin && !laidOut)
        insets = insetsOf(margin);
    // Each side that the margin element specifies drops to 0, and the others stay. Laid-out insets
    // of {2, 1, 2, 1} with only leftInset specified become {0, 1, 2, 1}.
    if (margin && elementOverrules)
        for (const auto& [property, side] :
            {std::pair{XFATag::leftInset, &insets.left}, {XFATag::topInset, &insets.top},
                {XFATag::rightInset, &insets.right}, {XFATag::bottomInset, &insets.bottom}})
            if (margin->isPropertySpecified(property))
                *side = 0;
    if (!laidOut) {
        // An end that isn't in this widget needs no inset. This comes before the fitting, which
        // works with the sum of top and bottom.
        insets.top = ends.above ? insets.top : 0;
        insets.bottom = ends.below ? insets.bottom : 0;
        makeRoomForLines(widget, *field, insets);
    }
    return laidOut.has_value();
}

// Looks at what stands just outside the range. Nothing there means the text itself starts or ends
// here, a paragraph mark means a clean cut between paragraphs, and anything else means that the
// cut runs through a paragraph.
XFATextCuts::XFATextCuts(const xqTextPosn& start, const xqTextPosn& end)
{
    const auto isWithinParagraph = [](TextItemKind neighbour) {
        return neighbour != TextItemKind::end && neighbour != TextItemKind::paragraph;
    };
    isBelowText = start.peekPrev() != TextItemKind::end;
    isContinued = isWithinParagraph(start.peekPrev());
    goesOn = isWithinParagraph(end.peekNext());
    isSpread = IsLineStretchedAt(end);
    // A cut through a paragraph at either end is enough. A piece that begins and ends between
    // paragraphs keeps its own vertical alignment.
    isPlaced = isContinued || goesOn;
}

// Returns the height of the added line, 1pt, so that the caller can allow for it.
Fixed PutLineAboveXHTML(FormString& xhtml)
{
    // The margins are 0 and the font size and line height 1pt, so that the line takes up just the
    // height that is returned.
    constexpr char line[] = "<p style=\"margin:0pt;text-indent:0pt;font-size:1pt;line-height:1pt\">"
                            "<span style=\"xfa-spacerun:yes\">&#160;</span></p>";
    const xqString text = XQStringFromFormString(xhtml);
    // The text has to start with the tag that encloses its paragraphs, as the line goes right
    // behind the first ">".
    const std::size_t body = text.find(">").value_or(0) + 1; // behind its tag
    xhtml = NewFormStringFromXQString(
        xqString(text.substring(0, body)).append(line).append(text.view().substr(body)));
    return fixedOne;
}

// Makes a piece of a longer text look as it did in the whole. For plain text only the attributes
// change; rich text is also rewritten, since its paragraphs carry their own settings.
void CopyLaidOutRichText(
    const XFATextCuts& cuts, TextEditAttrs& attrs, FormString& text, bool rich, PDDoc document)
{
    // The vertical alignment was meant for the whole text, and would shift a piece of it within
    // its box.
    if (cuts.isPlaced)
        attrs.vAlign = TextEditAttrs::top;
    if (!rich) {
        if (!cuts.isContinued)
            return;
        // With a hanging indent, the lines after the first stand further in, and a continued piece
        // has only such lines. A margin of 5 with an indent of -10 becomes a margin of 15 with no
        // indent.
        if (attrs.textIndent < 0)
            attrs.marginLeft -= attrs.textIndent;
        attrs.textIndent = 0;
        attrs.spaceAbove = 0;
        return;
    }

    PeluTextHandler handler{&GetFontServiceForDocument(document, true)};
    xqTextStream* const stream = &handler.getStream();
    handler.applyStyle(attrs, true);
    handler.setText(XQStringFromFormString(text));
    if (cuts.isPlaced) // its paragraphs say something else
        handler.setVerticalAlignment(xqTextAttr::VerticalAlign::top);
    if (cuts.isContinued) {
        // An empty range at the start, widened to its paragraph, so only the paragraph that began
        // in an earlier piece is changed. Those after it begin in this piece and keep their indent
        // and spacing.
        xqTextRange first(stream, 0, 0);
        first.selectParagraph();
        xqTextAttr present;
        first.getTextAttr(present);
        first.setTextAttr(GetContinuedParagraphAttr(present));
    }
    // The last line of the piece now ends a paragraph, and justified text doesn't stretch such a
    // line by itself, though it was stretched in the whole.
    if (cuts.isSpread)
        StretchLastLine(*stream);
    if (cuts.goesOn) {
        // A line that breaks at a soft hyphen shows it, and a text that ends there doesn't.
        constexpr char32_t softHyphen = 0xAD;
        xqTextPosnBase end(stream, textEnd);
        char32_t last = 0;
        // Only a soft hyphen at the very end is replaced by a visible one; those further up still
        // work as places to break.
        if (end.peekPrev(0, &last) == TextItemKind::text && last == softHyphen) {
            end.prev();
            end.deleteForward();
            end.insertChar(U'-');
        }
        xqTextAttr close; // what stands below comes later
        close.setMeasure(xqTextAttr::SpaceAfter, {});
        // The empty range at the end reaches the last paragraph only, so the spacing between the
        // paragraphs above it is kept.
        xqTextRange(stream, textEnd).setTextAttr(close);
    }
    text = NewFormStringFromXQString(handler.getXHTML());
}
