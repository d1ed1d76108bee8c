/*
 * Finds the rows and the scroll places of a list drawn on a page, and works the list by clicks
 * alone. ListForm converts between the list's own upright form and the turned page; readList uses
 * it to say where rows and scroll bar can be hit. lookThroughList clicks and reads in turn, first
 * up to the start, then down past the visitor, and clickRow is such a visitor. What has been read
 * holds good until the next click.
 */
#include "pellumo/app/shown_list.h"

#include "pellumo/fonts/shown_text.h"
#include "pellumo/graphics/draw_list.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"
#include "pellumo/text/encodings.h"
#include "pellumo/view/input.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

namespace pellumo {
namespace {

constexpr std::int32_t utf8 = 2;
constexpr double barWidth = 15; // in device units, as that of its arrows is long

// Upright as the list's own form has it, in device units from its left top corner.
struct Place {
    double x, y;
};

class ListForm {
public:
    explicit ListForm(const graphics::DrawCall& list)
        : list_{list}
        , box_{model::rectOr(model::entryOf(list.object, "BBox"_atom), {})}
    {
        const CosObj numbers = model::entryOf(list.object, "Matrix"_atom);
        const auto at
            = [&](std::int32_t i) { return model::fixedOr(model::itemOf(numbers, i), 0); };
        if (model::lengthOf(numbers) == 6)
            matrix_ = {at(0), at(1), at(2), at(3), at(4), at(5)};
        support::transformRect(&turned_, &matrix_, &box_);
        // On a page turned by 90 or 270 degrees the device width shows the form's height, so that
        // is what it is divided by. The 1.0 keeps an empty box from dividing by zero.
        const bool liesOnItsSide = list.rotation % 180 != 0;
        scale_ = (list.rect.right - list.rect.left)
            / std::max(1.0,
                double(
                    liesOnItsSide ? turned_.top - turned_.bottom : turned_.right - turned_.left));
    }

    double width() const { return scale_ * (box_.right - box_.left); }
    double height() const { return scale_ * (box_.top - box_.bottom); }
    Place placeOf(Fixed x, Fixed y) const
    {
        return {scale_ * (x - box_.left), scale_ * (box_.top - y)};
    }

    DevicePoint pointAt(Place place) const
    {
        // Undoes placeOf, then applies the form's matrix and the page's rotation. With a width of
        // 100 and a height of 40, the point (10, 5) becomes (35, 10) at 90 degrees, (90, 35) at
        // 180 and (5, 90) at 270. The pairs are built before they are assigned, so x is still the
        // old one when y is set.
        FixedPoint point{static_cast<Fixed>(box_.left + place.x / scale_),
            static_cast<Fixed>(box_.top - place.y / scale_)};
        support::transformPoint(&point, &matrix_, &point);
        double x = scale_ * (point.x - turned_.left), y = scale_ * (turned_.top - point.y);
        const double width = scale_ * (turned_.right - turned_.left);
        const double height = scale_ * (turned_.top - turned_.bottom);
        switch (list_.rotation) {
        case 90:
            std::tie(x, y) = std::pair{height - y, x};
            break;
        case 180:
            std::tie(x, y) = std::pair{width - x, height - y};
            break;
        case 270:
            std::tie(x, y) = std::pair{y, width - x};
            break;
        }
        return {list_.rect.left + static_cast<std::int32_t>(x),
            list_.rect.top + static_cast<std::int32_t>(y)};
    }

private:
    const graphics::DrawCall& list_;
    FixedRect box_, turned_;
    FixedMatrix matrix_;
    double scale_ = 1;
};

}

ShownList readList(const graphics::DrawCall& list)
{
    ShownList shown;
    const ListForm form{list};
    const std::vector<fonts::ShownText> texts = fonts::textsShownBy(list.object);
    if (texts.empty())
        return shown;

    // The texts leave room for the scroll bar on one side. On the other one is twice the border.
    const FixedRect& first = texts.front().box;
    // With gaps of 4 before and 19 behind, the border is 2. The difference of 15 is more than half
    // a bar, so the bar lies behind, and its middle is 9.5 from that edge.
    const double before = form.placeOf(first.left, 0).x;
    const double behind = form.width() - form.placeOf(first.right, 0).x;
    const double border = std::min(before, behind) / 2;
    if (std::abs(behind - before) > barWidth / 2) {
        const double x = border + barWidth / 2;
        // In a list higher than 45 the click lands 2 units beyond the arrow, where it moves a
        // page; a lower list has no room for that, and its arrow is clicked.
        const double fromEnd = border + (form.height() > 3 * barWidth ? barWidth + 2 : 2);
        const auto pointAt = [&](double y) {
            return form.pointAt({behind > before ? form.width() - x : x, y});
        };
        shown.pageUp = pointAt(fromEnd);
        shown.pageDown = pointAt(form.height() - fromEnd);
    }

    for (const auto& [text, box, marked] : texts) {
        constexpr double leastToHit = 3;
        const double top = std::max(form.placeOf(0, box.top).y, border);
        const double bottom = std::min(form.placeOf(0, box.bottom).y, form.height() - border);
        // Rows are cut to what lies inside the border. A sliver of less than 3 units is left out,
        // as a click could miss it.
        if (bottom - top >= leastToHit)
            shown.rows.push_back({encodeUnicode(text, utf8),
                form.pointAt(
                    {form.placeOf(box.left / 2 + box.right / 2, 0).x, (top + bottom) / 2})});
    }
    return shown;
}

void lookThroughList(PageView pageView, const std::function<std::optional<ShownList>()>& read,
    const std::function<bool(const ShownList&)>& visit)
{
    for (const bool isOnWayBack : {true, false}) {
        std::vector<std::vector<ShownList::Row>> before;
        bool wasStuck = false;
        while (std::optional<ShownList> list = read()) {
            if (!isOnWayBack && visit(*list))
                return;
            // The same rows as before mean that the last click moved nothing. One try at the line
            // places follows; a second failure, or no such place, ends the pass. The visitor may
            // thus be shown the same rows twice.
            const bool isStuck = !before.empty() && list->rows == before.back();
            // The arrows of a low list stand so close that a click may lead back.
            const bool isRound = !isStuck && std::ranges::count(before, list->rows) > 0;
            const auto& next = isOnWayBack ? (isStuck ? list->lineUp : list->pageUp)
                                           : (isStuck ? list->lineDown : list->pageDown);
            if (!next || isRound || (isStuck && wasStuck))
                break;
            wasStuck = isStuck;
            view::click(pageView, next->x, next->y);
            before.push_back(std::move(list->rows));
        }
    }
}

bool clickRow(PageView pageView, const std::function<std::optional<ShownList>()>& read,
    const std::string& text, std::int16_t modifiers)
{
    std::optional<DevicePoint> place;
    lookThroughList(pageView, read, [&](const ShownList& list) {
        const auto row = std::ranges::find(list.rows, text, &ShownList::Row::text);
        // Answering true stops the scrolling at once, so the place is still right when it is
        // clicked below.
        if (row != list.rows.end())
            place = row->middle;
        return place.has_value();
    });
    if (place)
        view::click(pageView, place->x, place->y, modifiers);
    return place.has_value();
}

}
