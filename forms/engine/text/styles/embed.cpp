/*
 * Links an embedded object to the item that holds it and to the wrappers that show it. The item
 * gives its position, while a refresh goes to the wrapper that was added last.
 */
#include "forms/engine/text/styles/embed.h"

#include "forms/engine/text/display/wrappers/object_wrapper.h"
#include "forms/engine/text/model/items.h"

#include <algorithm>

xqTextPosnBase xqTextEmbed::getPosition() const
{
    if (!holder_ || !holder_->getStream())
        return {};
    return xqTextPosnBase(holder_->getStream(), holder_->getIndex(), true);
}

void xqTextEmbed::removeOwner(const xqTextDispObjWrapper& owner)
{
    // An owner that isn't listed is ignored; one that was added twice stays listed once.
    if (const auto found = std::ranges::find(owners_, &owner); found != owners_.end())
        owners_.erase(found);
}

void xqTextEmbed::refreshDisplay(bool erase)
{
    // Laying out again replaces the line that keeps it.
    if (!owners_.empty())
        xqRef(owners_.back())->refreshSize(erase);
}

std::optional<xqMeasurement> GetOwnerObjectWidth(const xqTextDispObjWrapper* owner)
{
    return owner ? std::optional(owner->getObject().getWidth()) : std::nullopt;
}
