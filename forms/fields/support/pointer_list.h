#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <utility>
#include <vector>

// Pointers to what others own, in an order that whoever makes the list may decide.
template <class Item> class PointerList {
public:
    // Where a new item goes; past the end counts as the end.
    using Placement = std::function<std::size_t(const PointerList& list, const Item* item)>;

    explicit PointerList(Placement placement = {})
        : placement_(std::move(placement))
    {
    }

    std::size_t count() const { return items_.size(); }
    Item* at(std::size_t index) const { return index < count() ? items_[index] : nullptr; }

    std::size_t insert(Item* item) // the position that it got
    {
        const std::size_t wanted = placement_ ? placement_(*this, item) : count();
        const std::size_t position = std::min(wanted, count());
        items_.insert(items_.begin() + static_cast<std::ptrdiff_t>(position), item);
        return position;
    }

private:
    Placement placement_;
    std::vector<Item*> items_;
};
