#include "forms/host/dialogkit/item_helpers.h"

#include "pellumo/api/as_extra.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

namespace {

constexpr std::int16_t unbounded = 32767; // an edge that is never moved

bool isEmpty(HostText text)
{
    return !text || ASExtra.isTextEmpty(text);
}

std::int16_t moved(std::int16_t edge, std::int32_t by)
{
    return static_cast<std::int16_t>(std::clamp(edge + by, INT16_MIN, unbounded - 1));
}

void collectMovable(DialogItem view, DialogItem changed, std::span<const ItemId> excluded,
    std::vector<DialogItem>& movable)
{
    const ItemId id = UITCORE.getItemId(view);
    if (id != 0 && view != changed && std::ranges::count(excluded, id) == 0
        && std::string_view{UITCORE.getItemType(view)} != "KWT Item Group Type")
        movable.push_back(view);
    for (std::int32_t i = UITCORE.getChildViewCount(view) - 1; i >= 0; --i)
        collectMovable(UITCORE.getChildView(view, i), changed, excluded, movable);
}

// The top of the nearest item below the edge; the edge itself when there is none.
std::int16_t nextTop(std::span<const DialogItem> items, std::int16_t edge)
{
    std::optional<std::int16_t> nearest;
    for (const DialogItem item : items)
        if (const std::int16_t top = UITCORE.getItemBounds(item).top; top > edge)
            nearest = std::min(top, nearest.value_or(top));
    return nearest.value_or(edge);
}

void moveEdgesFrom(std::span<const DialogItem> items, std::int16_t from, std::int32_t by)
{
    for (const DialogItem item : items) {
        const KWTRect old = UITCORE.getItemBounds(item);
        KWTRect bounds = old;
        for (std::int16_t* edge : {&bounds.top, &bounds.bottom})
            if (*edge >= from && *edge != unbounded)
                *edge = moved(*edge, by);
        if (bounds != old)
            UITCORE.setItemBounds(item, bounds);
    }
}

}

DialogItem FindRootView(DialogItem view)
{
    while (const DialogItem parent = UITCORE.getParentView(view))
        view = parent;
    return view;
}

void FitItemHeightToText(DialogItem item, HostText text)
{
    KWTRect bounds = UITCORE.getItemBounds(item);
    const std::int32_t height = isEmpty(text)
        ? 0
        : UITCORE
              .measureText(
                  item, CopyTextObjectToHostString(text).c_str(), bounds.right - bounds.left)
              .y;
    if (height == bounds.bottom - bounds.top)
        return;
    bounds.bottom = moved(bounds.top, height);
    UITCORE.setItemBounds(item, bounds);
}

void SetItemTextWithRelayout(DialogItem item, HostText text, std::span<const ItemId> excluded,
    bool allowShrink, bool resizeDialog)
{
    if (!item)
        return;
    const Dialog dialog = UITCORE.getItemParentDialog(item);
    const KWTRect old = UITCORE.getItemBounds(item);
    std::vector<DialogItem> movable;
    collectMovable(FindRootView(item), item, excluded, movable);

    UITCORE.setItemVisible(item, !isEmpty(text));
    if (!isEmpty(text))
        FitItemHeightToText(item, text);
    const std::int32_t delta = isEmpty(text) ? old.top - nextTop(movable, old.bottom)
                                             : UITCORE.getItemBounds(item).bottom - old.bottom;
    if (delta > 0 || (delta < 0 && allowShrink)) {
        if (resizeDialog) {
            KWTRect bounds = UITCORE.getDialogBounds(dialog);
            bounds.bottom = moved(bounds.bottom, delta);
            UITCORE.setDialogBounds(dialog, bounds);
        }
        const bool wasUpdating = UITCORE.isDialogUpdating(dialog);
        UITCORE.setDialogUpdating(dialog, false);
        moveEdgesFrom(movable, old.bottom, delta);
        UITCORE.setDialogUpdating(dialog, wasUpdating);
    }
    SetItemTextFromText(item, text);
}
