#pragma once

#include <cstddef>
#include <cstdint>
#include <list>
#include <map>
#include <utility>

// Pictures as a device wants them, by their places in the image service's store: a field's other
// picture has another one. Beyond the number of bytes, or of pictures, the one drawn longest ago
// goes first.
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

    const Picture& keep(std::uint32_t slot, Picture picture, std::size_t bytes)
    {
        while (!order_.empty() && (bytes_ + bytes > mostBytes_ || order_.size() >= mostPictures)) {
            const auto oldest = entries_.find(order_.front());
            bytes_ -= oldest->second.bytes;
            entries_.erase(oldest);
            order_.pop_front();
        }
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
    std::map<std::uint32_t, Entry> entries_;
    std::list<std::uint32_t> order_;
    std::size_t mostBytes_, bytes_ = 0;
};
