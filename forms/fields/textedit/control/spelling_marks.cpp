/*
 * Draws the zigzag below misspelled words and has it wiped again. drawSpellingMarks picks the
 * suspects in view, redrawRange splits each into lines, drawLineMark takes the ends from text
 * space to the device, and DrawSpellingLine clips and draws. The vertical offset is added on the
 * way from the box to the text and taken off on the way back, so the two must stay in step.
 */
#include "forms/fields/textedit/control/spaces.h"
#include "forms/fields/textedit/control/spelling_line.h"
#include "forms/fields/textedit/control/watches.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/gfx/env.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// In text space, so it grows with the zoom, while step stays the same on the screen.
constexpr Fixed belowBaseline = 2 * fixedOne;
constexpr std::int32_t step = 2; // of the zigzag, in pixels

}

// Marks the text that is in view. The word that is being typed isn't marked yet.
void PeluTextEditCtrl::drawSpellingMarks(DrawContext context)
{
    const TextSpelling& spelling = editor_->getSpelling();
    const TextSpelling::Suspects& suspects = spelling.getSuspects();
    if (suspects.empty())
        return;
    const auto inText = [&](Fixed x, Fixed y) {
        xqMeasurePoint point{
            MeasurementFromFixed(x), MeasurementFromFixed(Sum(y, getVerticalOffset()))};
        editor_->toTextCoords(&context_.getEnvironment(), point);
        return point;
    };
    // The two corners of the visible box, taken into the text, give the first and last index in
    // view.
    const FixedPoint size = getUprightSize(getTextBox());
    const xqMeasurePoint topLeft = inText(0, 0), bottomRight = inText(size.x, size.y);
    const auto [from, to] = getTextHandler().getDisplay()->findTextIn({topLeft, bottomRight});
    // Finds the first suspect that starts at or after from. With suspects at 10, 40 and 90 and 45
    // to 80 in view, that is 90; one step back gives 40, which may reach past 45, and the loop
    // ends at 90.
    auto next = suspects.lower_bound(from);
    if (next != suspects.begin())
        --next; // it may run on into the first line
    for (; next != suspects.end() && next->getStart().getIndex() <= to; ++next)
        if (spelling.isMarked(*next))
            redrawRange(*next, true, context);
}

// Works in three ways. Unmarked, it only reports the area as dirty, so that the next drawing
// leaves the mark out. Marked with a context, it draws as part of a drawing under way. Marked
// without one, it opens its own on the page view and hides the caret meanwhile.
void PeluTextEditCtrl::redrawRange(const xqTextRange& range, bool marked, DrawContext context)
{
    if (!shown_)
        return;
    const auto inView = [&](xqMeasurePoint point) {
        editor_->toViewCoords(&context_.getEnvironment(), point);
        return FixedPoint{MeasurementToFixed(point.x), MeasurementToFixed(point.y)};
    };
    ForEachLineOf(range, [&](const LinePiece& piece) {
        const auto& [from, to] = piece;
        const FixedPoint first = inView(from.getCaretBaseline());
        // Takes the height of the first point, so the mark stays level along the line.
        const FixedPoint last{inView(to.getCaretBaseline()).x, first.y};
        // The area reaches from the top of the caret to belowBaseline under its foot, and as far
        // to the right, to take in the zigzag. The ends are sorted because a piece may run from
        // right to left.
        if (xqMeasureRect caret; !marked && from.getCaretRect(caret))
            addDirtyRect({std::min(first.x, last.x), inView(caret.getTopLeft()).y,
                Sum(std::max(first.x, last.x), belowBaseline),
                Sum(inView(caret.getBottomLeft()).y, belowBaseline)});
        else if (marked && context)
            drawLineMark(context, first, last);
        else if (const CaretHide hidden{*this}; marked)
            tryHost(
                [&] { drawOnPageView([&](DrawContext own) { drawLineMark(own, first, last); }); });
    });
}

// The points are on the baseline, in text space.
void PeluTextEditCtrl::drawLineMark(DrawContext context, FixedPoint from, FixedPoint to)
{
    const auto onDevice = [&](FixedPoint point) {
        // Moves down from the baseline and takes off the scrolling: a baseline at 100 with an
        // offset of 40 ends up at 62 in the box.
        point.y = Difference(Sum(point.y, belowBaseline), getVerticalOffset());
        return pagePointToDevice(pageView_, Mapped(point, getTextToPageMatrix()));
    };
    const HostColor color = ToHostColor(spellColor_);
    PeluViewUserInterface.setDrawColors(context, color, color);
    DrawSpellingLine(context, toDevice(getTextBox()), onDevice(from), onDevice(to), rotation_);
}

void DrawSpellingLine(DrawContext context, const DeviceRect& box, DevicePoint from, DevicePoint to,
    std::int32_t degrees)
{
    if (!PointInIntRectInclusive(box, from.x, from.y) && !PointInIntRectInclusive(box, to.x, to.y))
        return;
    // Keeps the zigzag from running out of the field: with a left edge at 20, a start at 5 becomes
    // 20.
    from = ClampPointToRect(from, box);
    to = ClampPointToRect(to, box);
    const bool isLevel = degrees % 180 == 0;
    // Sorted, because text turned by 180 degrees runs towards smaller coordinates.
    const auto [start, end] = isLevel ? std::minmax(from.x, to.x) : std::minmax(from.y, to.y);
    // The zigzag lies on one side of the line, depending on the turn. At 0 degrees and a y of 100
    // it swings between 98 and 100, at 180 degrees between 100 and 102.
    const std::int32_t side = (isLevel ? from.y : from.x) - (degrees < 180 ? step : 0);
    // up alternates between 0 and step, so each stroke starts where the last one ended. From 10 to
    // 15 there are strokes from 10 to 12 and 12 to 14; a third would pass the end and is left out.
    for (std::int32_t along = start, up = 0; along + step <= end; along += step, up = step - up) {
        const std::int32_t first = side + up, second = side + step - up;
        if (isLevel)
            PeluViewUserInterface.drawLine(context, along, first, along + step, second, 1);
        else
            PeluViewUserInterface.drawLine(context, first, along, second, along + step, 1);
    }
}
