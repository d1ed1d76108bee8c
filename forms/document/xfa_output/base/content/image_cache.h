#pragma once

#include <cstddef>
#include <cstdint>
#include <list>
#include <map>
#include <utility>

// Pictures as a device wants them, by their places in the image service's store: a field's other
// picture has another one. Those that the form shows no more go when another one comes; beyond the
// number of bytes, or of pictures, also the one drawn longest ago.
template <class Picture> class XFAPictureCache {
public:
    explicit XFAPictureCache(std::size_t mostBytes)
        : mostBytes_(mostBytes)
    {
    }

    const Picture* find(std::uint32_t slot) // null when it isn't there
    {
        const auto found = entries_.find(slot);
        if (found == entries_.end())
            return nullptr;
        order_.splice(order_.end(), order_, found->second.place);
        return &found->second.picture;
    }

    // `isShown` tells whether the form still has the picture of a place.
    template <class IsShown>
    const Picture& keep(std::uint32_t slot, Picture picture, std::size_t bytes, IsShown isShown)
    {
        for (auto next = order_.begin(); next != order_.end();)
            if (const std::uint32_t other = *next++; !isShown(other))
                drop(other);
        while (!order_.empty() && (bytes_ + bytes > mostBytes_ || order_.size() >= mostPictures))
            drop(order_.front());
        bytes_ += bytes;
        return entries_
            .emplace(slot, Entry{std::move(picture), bytes, order_.insert(order_.end(), slot)})
            .first->second.picture;
    }

private:
    static constexpr std::size_t mostPictures = 1000;

    struct Entry {
        Picture picture;
        std::size_t bytes;
        std::list<std::uint32_t>::iterator place;
    };

    void drop(std::uint32_t slot)
    {
        const auto entry = entries_.find(slot);
        bytes_ -= entry->second.bytes;
        order_.erase(entry->second.place);
        entries_.erase(entry);
    }

    std::map<std::uint32_t, Entry> entries_;
    std::list<std::uint32_t> order_;
    std::size_t mostBytes_, bytes_ = 0;
};
