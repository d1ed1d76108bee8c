/*
 * Shows the edges and size of the selected widgets' rectangles in a chosen unit and writes typed
 * values back. Loading takes the crop box of the first widget's page, works out a permitted range
 * for each measure, and fills in a value where all the widgets share it. A typed value goes the
 * other way: it becomes a partial rectangle edit, built from the rectangle of the widget it is
 * applied to, after which the items are loaded again. The check box hwlk affects both directions,
 * since it decides whether moving an edge takes the opposite edge along or resizes the widget.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/tools/authoring/properties/appearance_values.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

constexpr ItemId left = "plef"_id, right = "prig"_id, top = "ptop"_id, bottom = "pbot"_id;
constexpr ItemId width = "widt"_id, height = "heig"_id;
constexpr ItemId measures[] = {left, right, bottom, top, height, width};

struct Unit {
    UIStringId name;
    ItemUnits code;
    std::intptr_t preference;
};
// The position in this table is also the index in the unit list, so both must keep the same order.
// The last column is compared with the application preference: a preference of 1 finds inches, at
// index 4.
constexpr Unit units[] = {
    {IDS_UNIT_Points, ItemUnits::points, 0},
    {IDS_UNIT_Picas, ItemUnits::picas, 4},
    {IDS_UNIT_Millimeters, ItemUnits::millimetres, 2},
    {IDS_UNIT_Centimeters, ItemUnits::centimetres, 3},
    {IDS_UNIT_Inches, ItemUnits::inches, 1},
};

// Sums of edges are made in 64 bits and brought back here, so a result beyond the range of Fixed
// stops at its end instead of wrapping round to the other sign.
Fixed bounded(std::int64_t value)
{
    return static_cast<Fixed>(std::clamp<std::int64_t>(value, INT32_MIN, INT32_MAX));
}

Fixed measureOf(const FixedRect& rect, ItemId id)
{
    switch (id) {
    case left:
        return rect.left;
    case right:
        return rect.right;
    case bottom:
        return rect.bottom;
    case top:
        return rect.top;
    default:
        return id == width ? widthOf(rect) : heightOf(rect);
    }
}

// What keeps the rectangle on the page, and its edges in their order.
std::pair<std::int64_t, std::int64_t> limitsOf(
    const FixedRect& rect, const FixedRect& page, ItemId id, bool keepSize)
{
    // For a page from 0 to 612 and a rectangle from 100 to 172, left may go up to 540 if the size
    // is kept (612 - 72), and otherwise to 172, where it meets the right edge.
    const std::int64_t across = widthOf(rect), up = heightOf(rect);
    switch (id) {
    case left:
        return {page.left, keepSize ? page.right - across : rect.right};
    case right:
        return {keepSize ? page.left + across : rect.left, page.right};
    case bottom:
        return {page.bottom, keepSize ? page.top - up : rect.top};
    case top:
        return {keepSize ? page.bottom + up : rect.bottom, page.top};
    // A new width is measured from the present left edge, so the same rectangle can become 612 -
    // 100 = 512 wide.
    case width:
        return {0, std::int64_t{page.right} - rect.left};
    default:
        return {0, std::int64_t{page.top} - rect.bottom};
    }
}

// With the size kept, the opposite edge is part of the edit: left going from 100 to 120 at a width
// of 72 sets right to 192. Without it, that edge stays unset.
RectEdit editOf(const FixedRect& rect, ItemId id, Fixed value, bool keepSize)
{
    const auto kept = [&](std::int64_t distance) {
        return keepSize ? std::optional{bounded(value + distance)} : std::nullopt;
    };
    switch (id) {
    case left:
        return {.left = value, .right = kept(widthOf(rect))};
    case right:
        return {.left = kept(-widthOf(rect)), .right = value};
    case bottom:
        return {.bottom = value, .top = kept(heightOf(rect))};
    case top:
        return {.bottom = kept(-heightOf(rect)), .top = value};
    case width:
        return {.width = value};
    default:
        return {.height = value};
    }
}

class CPropsPosition : public CFieldPropertyPanel {
public:
    CPropsPosition()
        : CFieldPropertyPanel({"PPPosition", IDS_PANEL_POSITION, 7300, "PI_Forms_Position"})
    {
    }

private:
    void initItems() override
    {
        constexpr std::int32_t pageUnits = 39;
        for (const Unit& unit : units)
            addListEntries("unit"_id, {unit.name});
        const auto preferred
            = std::ranges::find(units, PeluView.getAppPref(pageUnits), &Unit::preference);
        // Has to come before changeUnit(), which reads the unit from the list. A preference that
        // matches no row selects points.
        selectListEntry("unit"_id,
            preferred == std::end(units) ? 0 : static_cast<std::int32_t>(preferred - units));
        changeUnit();
        trackItems({left, right, top, bottom, width, height, "hwlk"_id, "pocl"_id});
    }

    void loadFromWidgets() override
    {
        // Stands in for the page when the index is negative, leaving the edges practically
        // unlimited. Limits computed from it can exceed 32 bits, which bounded() then cuts back.
        constexpr FixedRect anywhere{INT32_MIN, INT32_MAX, INT32_MAX, INT32_MIN};
        const int index = GetAnnotPageIndex(widgets.front());
        const FixedRect page = index < 0
            ? anywhere
            : PDModel.getCropBox(HeldPage::own(PDModel.acquirePage(getDocument(), index)).get());
        for (const ItemId id : measures)
            loadValue(id, page);
        enableItems({width, height}, !keepsSize());
    }

    void onItemChanged(ItemId id) override
    {
        if (id == "unit"_id)
            changeUnit();
        else if (std::ranges::count(measures, id) > 0)
            takeValue(id);
        reload();
    }

    bool keepsSize() const { return isItemChecked("hwlk"_id); }

    void changeUnit()
    {
        for (const ItemId id : measures) {
            UITCORE.setItemUnits(getItem(id), units[getSelectedListIndex("unit"_id)].code);
            UITCORE.setItemShowsUnits(getItem(id), true);
        }
    }

    // A widget that lies outside its page shows where that is.
    void loadValue(ItemId id, const FixedRect& page)
    {
        const DialogItem item = getItem(id);
        const FixedRect first = PDModel.getAnnotRect(widgets.front());
        const Fixed value = measureOf(first, id);
        const auto [lowest, highest] = limitsOf(first, page, id, keepsSize());
        // The range is widened to take in the present value: a left edge at -10 on a page that
        // starts at 0 gives a minimum of -10, not 0.
        UITCORE.setItemMinFloatValue(item, std::min(value, bounded(lowest)));
        UITCORE.setItemMaxFloatValue(item, std::max(value, bounded(highest)));
        if (std::ranges::all_of(widgets,
                [&](PDAnnot each) { return measureOf(PDModel.getAnnotRect(each), id) == value; }))
            UITCORE.setItemFloatValue(item, value);
        else
            setItemText(id, {});
    }

    void takeValue(ItemId id)
    {
        // An item is blank when the widgets differ. Text without a digit is ignored, so that such
        // a blank isn't written to all of them as a number.
        if (getItemText(id).utf8().find_first_of("0123456789") == std::string::npos)
            return;
        const Fixed value = UITCORE.getItemFloatValue(getItem(id));
        applyToWidgets([&](CPDField&, CWidget& widget) {
            // The edit starts from the rectangle of the widget at hand, not the first one, so
            // widgets of different sizes keep their own sizes when hwlk is checked.
            SetWidgetRect(
                widget, editOf(PDModel.getAnnotRect(widget.getAnnot()), id, value, keepsSize()));
        });
    }
};

}

std::unique_ptr<CFieldPropertyPanel> NewPositionPanel()
{
    return std::make_unique<CPropsPosition>();
}
