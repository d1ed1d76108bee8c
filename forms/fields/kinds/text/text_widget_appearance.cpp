/*
 * Draws the text of a widget and finds out whether it is larger than its room. drawTextAppearance
 * prepares background and target document, then a TextPass takes attributes and margins from the
 * widget or its XFA form, and its draw clips, writes and measures. Lines that the form has laid
 * out are drawn as they are where possible; otherwise the text is broken into lines anew. The
 * margins are shared by all these steps and moved by some, so their order matters. getTextRoom
 * makes a pass for its measures alone, without drawing.
 */
#include "forms/fields/kinds/text/text_widget.h"

#include "forms/engine/base/xml_text.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/font_scratch_docs.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/kinds/barcode/xfa_barcode.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/services/layout_context.h"
#include "forms/host/resources/ui_language.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/box/last_line.h"
#include "pellumo/api/pd_model.h"

namespace {

// Draws the text of one widget into its appearance, between the frame and the end.
class TextPass {
public:
    // The pass keeps references to the widget, the appearance and the form field, so all three
    // must outlive it.
    TextPass(CTextWidget& widget, CTextField& field, WidgetAppearanceContext& appearance,
        const XFANode& formField)
        : widget_(widget)
        , appearance_(appearance)
        , formField_(formField)
        , flags_(field.getFlags())
        , isRich_(flags_ & flagRichText)
        , width_(appearance.getBox().right)
        , height_(appearance.getBox().top)
    {
        BorderStyle border;
        widget.getBorderStyle(border);
        inset_ = BorderInset(border);
        GetFieldTextAttrs(widget, attrs_);
        // The form can replace attributes and margins, so this comes before the questions below,
        // which depend on both.
        if (formField_)
            takeAttrsOfFormField();
        if (attrs_.hasLineMetrics) {
            attrs_.boxHeight = height_;
            attrs_.borderInset = inset_;
        }
        // With an inset of 1 this is 2 at the left and right, 1 at the bottom, and at the top 1
        // for a single line or 2 for several. A comb keeps its initial margins, and the layout of
        // a form has set its own.
        if (!usesFormLayout() && !isComb())
            margins_ = {2 * inset_, isMultiline() ? 2 * inset_ : inset_, 2 * inset_, inset_};
    }

    // Whether the text is larger than the widget.
    bool draw(FormString text)
    {
        appearance_.beginVariableText();
        // Without MK the text continues what the form's author drew.
        const bool isFramed = appearance_.hasCharacteristics() || formField_;
        // Without a frame the room reaches to the right and lower edge, and nothing is clipped.
        FixedRect box{margins_.left, height_ - margins_.top, width_, 0};
        if (isFramed)
            box = clip();
        else
            writeDefaultAppearance(text);
        const FixedRect extent = drawText(text);
        // Ends the clip, so it belongs to the same condition as clip().
        if (isFramed)
            appearance_.restoreState();
        appearance_.endVariableText();
        return isLarger(extent, box);
    }

    const TextEditAttrs& getAttrs() const { return attrs_; }
    Fixed getWidth() const { return width_ - margins_.left - margins_.right; }
    Fixed getHeight() const { return height_ - margins_.top - margins_.bottom; }

    void drawBarcode(const FormString& value)
    {
        appearance_.beginVariableText();
        // Begin and end are written even when there are no parameters, which leaves an empty text
        // section.
        if (XFABarcode barcode; GetXFABarcodeParams(widget_, formField_, value, barcode))
            appearance_.drawBarcode(barcode.params, attrs_, &barcode.options);
        appearance_.endVariableText();
    }

private:
    bool isMultiline() const { return flags_ & flagMultiline; }
    bool isRichText() const { return isRich_; }
    // Relies on the order of the alignments: those of a comb come last, from combLeft on.
    bool isComb() const { return attrs_.hAlign >= TextEditAttrs::combLeft; }
    // The place of the text is then the form's own affair.
    bool usesFormLayout() const { return formField_ && !attrs_.hasLineMetrics; }

    void takeAttrsOfFormField()
    {
        PDDoc document = widget_.getDocument();
        GetXFAFieldTextAttrs(document, formField_, attrs_, false);
        XFATextEnds ends;
        // Only the first widget has the start of the text and only the last its end. Of three,
        // index 0 gives true and false, index 1 twice false, and index 2 false and true.
        if (widget_.isPartOfSeveral())
            ends = {widget_.getIndex() == 0,
                widget_.getIndex() + 1 == widget_.getField()->getWidgetCount()};
        isLaidOut_ = GetXFAWidgetInsets(widget_, formField_, margins_, ends);
        // Switching the metrics off makes usesFormLayout() true, so the margins of the form stay
        // and its own lines can be drawn.
        if (isLaidOut_ && attrs_.hasLineMetrics && isMultiline() && hasRoomForItsLinesOnly())
            attrs_.hasLineMetrics = false;
    }

    // A box that grows with its text: lines that are further apart would be cut off.
    bool hasRoomForItsLinesOnly() const
    {
        const XFABoxModel box = FindWidgetBoxModel(widget_.getDocument(), widget_.getLayoutId());
        auto* const content = box.as<XFABoxModelContentImpl>();
        return content && (content->isHeightGrowable() || content->isSplitPiece());
    }

    FixedRect clip()
    {
        // Here the clip and the room are the same rectangle, the one that the form has worked out.
        if (usesFormLayout()) {
            const FixedRect box{
                margins_.left, height_ - margins_.top, width_ - margins_.right, margins_.bottom};
            appearance_.clipToRect(box);
            return box;
        }
        FixedRect box{inset_, height_ - inset_, width_ - inset_, inset_};
        // The clip is not the room that is returned: that one starts at the margins and is what
        // the text is measured against. With an inset of 1, a single line in a widget of 100 by 20
        // has a room from 2 to 99 and from 1 to 19, so 97 by 18.
        appearance_.clipToRect(
            GetLineClip(appearance_.getBox(), {inset_, inset_, inset_, inset_}, attrs_.fontSize));
        // The cells of a comb share the whole widget.
        if (isComb())
            return appearance_.getBox();
        box.left = margins_.left;
        box.top = height_ - margins_.top;
        return box;
    }

    void writeDefaultAppearance(const FormString& text)
    {
        CosObj string = widget_.getDAEntry();
        TextAttributes attributes;
        widget_.getTextAttributes(attributes);
        // A size of 0 means automatic. Rich text gets the 0 as it is, while for plain text the
        // size is worked out from the text and the room.
        if (attributes.fontSize)
            appearance_.writeDefaultAppearance(string);
        else if (isRichText())
            appearance_.writeDefaultAppearanceWithSize(string, 0);
        else
            appearance_.writeDefaultAppearanceAutoSize(
                string, attributes, text, inset_, isMultiline());
    }

    FixedRect drawText(FormString& text)
    {
        // Cuts that came with the display text go first. Without them the lines of the form are
        // drawn, and where that is not possible, the range of its box gives the cuts.
        std::optional<XFATextCuts> cuts = widget_.getTextCuts();
        // The form lays an automatic size out as none.
        if (!cuts && isLaidOut_ && isMultiline() && usesFormLayout() && attrs_.fontSize)
            if (const auto extent = drawLaidOutLines())
                return *extent;
        if (!cuts && isLaidOut_)
            cuts = takeLaidOutPart();
        // Only rich text can say how the first and the last line of a part look. A plain one is a
        // single paragraph.
        if (cuts && (cuts->isBelowText || cuts->goesOn) && !std::exchange(isRich_, true))
            text = NewFormStringFromXQString(PlainTextToXHTML(XQStringFromFormString(text), false)
                                                 .replaceAll("</p><p>", "<br/>"));
        // A plain part has just become markup, with a line break for each paragraph end:
        // "a</p><p>b" turns into "a<br/>b". isRich_ stays on from there, so the choice of drawing
        // below and isLarger treat it as rich too.
        if (cuts)
            CopyLaidOutRichText(*cuts, attrs_, text, isRichText(), widget_.getDocument());
        // A single line cannot break, yet a value from another program may still have line breaks
        // in it.
        if (!isMultiline() && !formField_)
            JoinLines(text);

        // A part that goes on below other text gets an extra line above it, and the top margin
        // shrinks by its height to push that line out of place. With a margin of 2 and a line of
        // 12 it becomes -10, so the real text starts at 2 again. The height of the extra line is
        // taken off the extent afterwards.
        const Fixed raise = cuts && cuts->isBelowText ? PutLineAboveXHTML(text) : 0;
        margins_.top -= raise;
        FixedRect extent;
        if (isRichText())
            appearance_.drawRichText(text, attrs_, margins_, isMultiline(), &extent);
        else if (isMultiline())
            appearance_.drawMultiLineText(margins_, attrs_, text, &extent);
        else
            appearance_.drawSingleLineText(margins_, attrs_, text, &extent);
        extent.top -= raise;
        return extent;
    }

    // The widget is as high as the lines that the form was laid out with. Broken anew, they could
    // be one more, which nobody would see.
    std::optional<FixedRect> drawLaidOutLines()
    {
        const PDDoc document = widget_.getDocument();
        const XFABoxModel box = FindWidgetBoxModel(document, widget_.getLayoutId());
        auto* const content = box.as<XFABoxModelContentImpl>();
        if (!content)
            return std::nullopt;
        // No text at all sends the caller on to break the lines itself. A text of which this
        // widget shows nothing is an answer: an empty extent, with nothing to draw.
        const auto [text, shown] = content->getShownLines();
        if (!text)
            return std::nullopt;
        if (shown.isEmpty())
            return FixedRect{};
        xqTextDisplay& display = text->getDisplay();
        const xqMeasureRect lines = display.getTextRect(false);
        // What is only measured is in another document, with fonts of its own.
        if (appearance_.getDocument() == PDModel.getCosDoc(document)) {
            // Moves the upper left corner of the shown part to the margins. Its y0 is added
            // because the form counts downwards and the page upwards.
            const FixedPoint origin{margins_.left - MeasurementToFixed(shown.x0()),
                height_ - margins_.top + MeasurementToFixed(shown.y0())};
            PLTSLayoutContext context(appearance_.getDocument(), true, true, false);
            // Other programs search for words that the box has no room for, too.
            const CAS::Text drawn = context.drawDisplay(
                display, content->isSplitPiece() ? shown : UnionRects(shown, lines), origin);
            ContentWriter& writer = appearance_.getWriter();
            writer.resetGraphicsState();
            writer.appendForeign(FormString::fromText(drawn.handle()).bytes());
            // The content names fonts and other resources by alias, and the names mean nothing
            // unless the appearance has them too.
            for (const ContentResource& resource : context.takeResources())
                writer.addResource(resource.category, Atom::none, resource.alias, resource.object);
        }
        // What does not fit here goes on in another widget, so a piece is never reported as too
        // large.
        if (content->isSplitPiece())
            return FixedRect{};
        // The height is that of the last line of the text. isLarger reads top as height and right
        // as width, hence the zeros.
        const auto last = FindLastXFALine(display, content->getTextPositions()->end);
        return FixedRect{0, MeasurementToFixed(last ? last->y1() : lines.y0()),
            MeasurementToFixed(lines.x1()), 0};
    }

    // A part of a text stands where the whole one has it.
    std::optional<XFATextCuts> takeLaidOutPart()
    {
        const XFABoxModel box = FindWidgetBoxModel(widget_.getDocument(), widget_.getLayoutId());
        xqTextPosn start, end;
        // Without a range the box has no text of this field, and the value is drawn whole.
        if (!box.getTextRange(start, end))
            return std::nullopt;
        auto* const content = box.as<XFABoxModelContentImpl>();
        XFATextCuts cuts(start, end);
        cuts.isPlaced |= content->isSplitPiece();
        if (content->isSplitPiece() && attrs_.vAlign != TextEditAttrs::top) {
            // Exactly their room, as the lists of a text may still say how they are aligned.
            const auto [first, last] = content->getLinesOfPiece();
            // The bottom is worked out from the old top margin, so it has to come first. In a
            // height of 100 with a top margin of 2 and lines from 10 to 40, the bottom becomes 58
            // and the top 12, which leaves exactly 30 for the lines.
            margins_.bottom = height_ - margins_.top - MeasurementToFixed(last);
            margins_.top += MeasurementToFixed(first);
        }
        return cuts;
    }

    bool isLarger(const FixedRect& extent, const FixedRect& box) const
    {
        // Half a unit is allowed for rounding: in a room of 97 a line of 97.4 fits and one of 97.6
        // does not.
        constexpr Fixed tolerance = fixedOne / 2;
        const bool isTooWide = extent.right > widthOf(box) + tolerance;
        const bool isTooHigh = extent.top > heightOf(box) + tolerance;
        // Plain text of several lines is broken at the width, so only its height counts, and for a
        // single line only its width. Rich text can be too large either way, for instance by a
        // long word.
        return isRichText() ? isTooWide || isTooHigh : isMultiline() ? isTooHigh : isTooWide;
    }

    CTextWidget& widget_;
    WidgetAppearanceContext& appearance_;
    const XFANode& formField_;
    // Stands before isRich_, which is initialised from it; members are initialised in the order of
    // their declaration.
    const std::uint32_t flags_;
    // Not constant, as drawText turns it on for a plain part that it makes into markup.
    bool isRich_;
    const Fixed width_;
    const Fixed height_;
    Fixed inset_ = 0;
    FixedRect margins_; // the distances of the text from each side
    TextEditAttrs attrs_;
    bool isLaidOut_ = false; // by the XFA form
};

}

// What the editor of the text has to work with: the attributes and the room within the margins, as
// they are before drawing moves them.
CTextWidget::TextRoom CTextWidget::getTextRoom()
{
    const FixedRect rect = PDModel.getAnnotRect(getAnnot());
    // Uses the scratch document, so that asking for the room adds nothing to the file.
    WidgetAppearanceContext appearance{
        &rect, getRotation(), GetFontScratchDoc(getDocument()), true};
    const XFANode formField = field_.getXFANode(true);
    const TextPass pass{*this, field_, appearance, formField};
    TextRoom room{pass.getAttrs(), pass.getWidth(), pass.getHeight()};
    // An automatic size has no value to work with yet, so the default of the user's language takes
    // its place.
    if (room.attrs.fontSize == 0)
        room.attrs.fontSize = GetDefaultTextSizeForUILanguage();
    return room;
}

CTextWidget::DrawnText CTextWidget::drawTextAppearance(
    FormString value, bool measure, bool omitBackground)
{
    const FixedRect rect = PDModel.getAnnotRect(getAnnot());
    PDDoc document = getDocument();
    // Measuring goes through all the steps of drawing. In the scratch document its fonts and
    // streams do not end up in the file.
    CosDoc target = measure ? GetFontScratchDoc(document) : PDModel.getCosDoc(document);
    WidgetAppearanceContext appearance{&rect, getRotation(), target, HasXFAForm(document)};
    CosObj existing = drawBackgroundAndBorder(appearance, {});
    if (omitBackground)
        appearance.reset();
    // Has to be set before the pass, whose draw decides by it whether the text is clipped or
    // continues the author's drawing.
    appearance.setHasCharacteristics(IsDict(getMK()));

    // Null is the field's own value, while an empty text is drawn as empty.
    if (!value)
        value = field_.getValueKey(FormString::pdfText);
    XFANode formField = field_.getXFANode(true);
    // A node of another class has no text layout to offer, so the widget is drawn as in a form
    // without XFA.
    if (!IsXFAKindOf(formField, classField))
        formField = {};
    // Starts with overflows false, which stays the answer for barcodes and for an empty text.
    DrawnText drawn{};
    if (formField && field_.getXFABarcodeType())
        TextPass{*this, field_, appearance, formField}.drawBarcode(value);
    else if (!value.isEmpty())
        drawn.overflows = TextPass{*this, field_, appearance, formField}.draw(std::move(value));
    else if (!field_.getValueKey(FormString::pdfText).isEmpty()) {
        // Without an appearance, other programs would show the whole text of which this is a part.
        appearance.beginVariableText();
        appearance.endVariableText();
    }

    drawn.appearance = Cos.getNullObject();
    // An appearance that is already there keeps what surrounds its text, and only the variable
    // part is exchanged. With an XFA field everything is drawn anew.
    if (!IsNull(existing) && !formField) {
        TextAttributes attributes;
        getTextAttributes(attributes);
        drawn.appearance = ReplaceVariableText(appearance, existing, attributes,
            GetZazoFormDefaultResources(PDModel.getCosDoc(document)));
    }
    // Also the way out when the text could not be exchanged: the appearance built above is
    // finished and used whole.
    if (IsNull(drawn.appearance))
        drawn.appearance = appearance.finish();
    return drawn;
}
