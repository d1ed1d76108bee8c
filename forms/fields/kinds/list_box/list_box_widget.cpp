/*
 * Draws a list box: settles the text attributes, works out which rows fit, paints bands behind the
 * selected ones and then their text. drawContent leads through this and leaves in wasCut_ whether
 * a selected item is out of sight, which isTextCut reads after a scratch drawing. A drawing that
 * is neither scratch nor text only also stores the top index that it arrived at in the field.
 */
#include "forms/engine/locale/fallback_list.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/kinds/choice/choice_widget.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/resources/ui_language.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/cos.h"

#include <algorithm>
#include <deque>

namespace {

// The rows that a list box shows, from the top index on.
struct VisibleRows {
    std::uint32_t top;
    std::uint32_t last; // the last one that can be read
    std::deque<Fixed> heights; // one more is cut off at the lower edge
};

// A list that is scrolled too far ends with its last item, so the top index may go back.
VisibleRows ComputeVisibleRows(std::uint32_t top, WidgetAppearanceContext& appearance,
    const std::vector<ChoiceOption>& options, Fixed available)
{
    // The subtraction needs at least one option; drawContent returns early for an empty list.
    VisibleRows rows{top, static_cast<std::uint32_t>(options.size()) - 1, {}};
    Fixed height = 0;
    for (std::uint32_t i = top; i < options.size(); ++i) {
        rows.heights.push_back(appearance.getRowHeight(options[i].display));
        height += rows.heights.back();
        if (height > available) {
            // A row counts as readable with up to a tenth of it cut off. With rows of 12 in a
            // height of 59, the fifth ends 1 too low and is still the last; in a height of 58 it
            // is 2 too low, and the fourth is. The first row counts even if it alone is too high.
            const bool isReadable = height - available <= rows.heights.back() / 10;
            rows.last = i > top && !isReadable ? i - 1 : i;
            return rows;
        }
    }
    // Reached only when the items from top on leave no row cut off. Of ten items, each 12 high, in
    // a height of 60, a top of 8 fills 24; three more fit above, so top becomes 5.
    while (rows.top > 0) {
        const Fixed above = appearance.getRowHeight(options[rows.top - 1].display);
        if (height + above > available)
            break;
        height += above;
        rows.heights.push_front(above);
        --rows.top;
    }
    return rows;
}

}

CLstBxWidget::CLstBxWidget(CLstBxField& field, PDAnnot annotation, std::uint32_t index)
    : CChoiceBasedWidget(annotation, index)
    , field_(field)
{
}

// The largest size at which every item fits into the width.
Fixed CLstBxWidget::fitFontSize(
    WidgetAppearanceContext& appearance, const std::vector<ChoiceOption>& options, Fixed inset)
{
    TextEditAttrs attrs;
    GetFieldTextAttrs(*this, attrs);
    if (const XFANode node = field_.getXFANode(true))
        GetXFAFieldTextAttrs(getDocument(), node, attrs, false);
    // The inset goes off twice on each side of the width, but once at the top and bottom.
    const Fixed width = widthOf(appearance.getBox()) - 4 * inset;
    const Fixed height = heightOf(appearance.getBox()) - 2 * inset;
    // The usual size is the upper limit; the options can only lower it.
    Fixed size = GetDefaultTextSizeForUILanguage();
    for (const ChoiceOption& option : options)
        size = std::min(size, appearance.measureText(option.display, attrs, width, height));
    return size;
}

bool CLstBxWidget::isTextCut()
{
    const DocFlagsGuard measuringDoesNotCount{getDocument()};
    Cos.destroyObject(drawAppearance({}, {.scratch = true}));
    return wasCut_;
}

void CLstBxWidget::drawContent(
    WidgetAppearanceContext& appearance, const FormString&, const Look& look)
{
    const ChoiceOptionList list = field_.buildOptionList(FormString::pdfText);
    if (list.options.empty())
        return;
    BorderStyle border;
    getBorderStyle(border);
    const Fixed inset = BorderInset(border);
    FixedRect area = appearance.getBox();
    InsetFixedRect(area, inset, inset);
    const bool isFramed = appearance.hasCharacteristics();

    TextAttributes attributes;
    getTextAttributes(attributes);
    // Remembered here because the size is overwritten next, while the default appearance below
    // still has to know that it was 0.
    const bool isAutoSize = attributes.fontSize == 0;
    if (isAutoSize)
        attributes.fontSize = fitFontSize(appearance, list.options, inset);
    CAS::Text locale;
    if (const XFANode node = field_.getXFANode(true)) {
        locale = NewASTextFromXQString(node->resolveLocale().getName());
        TextEditAttrs attrs;
        GetXFAFieldTextAttrs(getDocument(), node, attrs, false);
        // The paragraph of the XFA field decides over the widget's own alignment, so this has to
        // come before setUpRows.
        attributes.quadding = attrs.hAlign;
    }
    appearance.setUpRows(inset, attributes, locale.handle());

    std::uint32_t top = field_.getTopIndex();
    // The list may be shorter than the stored index. With 5 options, a top of 7 and nothing
    // selected, it starts at 4, and ComputeVisibleRows then goes back as far as rows fit.
    if (top >= list.options.size())
        top = list.selected.empty() ? static_cast<std::uint32_t>(list.options.size()) - 1
                                    : list.selected.front();
    VisibleRows rows = ComputeVisibleRows(top, appearance, list.options, heightOf(area));
    // Starts again from the first selected item if it isn't readable. That compares with last, not
    // with the number of heights, as these include a row that is cut off.
    if (!list.selected.empty()
        && (list.selected.front() < rows.top || list.selected.front() > rows.last))
        rows = ComputeVisibleRows(list.selected.front(), appearance, list.options, heightOf(area));
    if (!look.textOnly && !look.scratch)
        field_.setTopIndex(rows.top);
    // The selection is in ascending order, so its two ends tell for all of it: with rows 0 to 5
    // readable, a selection of 1 and 9 is cut.
    wasCut_ = !list.selected.empty()
        && (list.selected.front() < rows.top || list.selected.back() > rows.last);

    appearance.beginVariableText();
    if (isFramed)
        appearance.clipToRect(area);
    const auto isSelected
        = [&](std::uint32_t index) { return std::ranges::binary_search(list.selected, index); };
    Fixed offset = 0;
    // All bands come before any text, since later content of a PDF paints over earlier content.
    for (std::uint32_t index = rows.top; const Fixed height : rows.heights) {
        if (isSelected(index++))
            appearance.fillRowBand(offset, height, GetSelectionColor());
        offset += height;
    }
    // With an automatic size the entry can't be written as it stands, because the size found above
    // has to go in.
    if (!isFramed && isAutoSize)
        appearance.writeDefaultAppearanceWithSize(getDAEntry(), attributes.fontSize);
    else if (!isFramed)
        appearance.writeDefaultAppearance(getDAEntry());
    appearance.startRows();
    const ColorSpec selectedText = GetSelectedTextColor();
    for (std::uint32_t index = rows.top; const Fixed height : rows.heights) {
        appearance.drawRow(
            list.options[index].display, height, isSelected(index) ? &selectedText : nullptr);
        ++index;
    }
    // Ends the clipping, so it depends on the same condition as clipToRect.
    if (isFramed)
        appearance.restoreState();
    appearance.endVariableText();

    // The border goes over the rows. A background painted now would hide them, hence noBackground.
    if (isFramed && !look.textOnly)
        drawBackgroundAndBorder(appearance, {.noBackground = true, .border = look.border});
}
