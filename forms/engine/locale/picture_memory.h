#pragma once

#include "forms/engine/base/xq_string.h"

#include <memory>
#include <unordered_map>

// Keeps what was made of the pictures that were used last, as many values share one. For the main
// thread, as all strings are.
template <class Made> class PictureMemory {
public:
    template <class Make> std::shared_ptr<const Made> get(const xqString& picture, const Make& make)
    {
        if (const auto found = made_.find(picture); found != made_.end())
            return found->second;
        auto made = std::make_shared<const Made>(make(picture));
        constexpr std::size_t maxCount = 256;
        if (made_.size() >= maxCount)
            made_.clear();
        made_.emplace(picture, made);
        return made;
    }

private:
    std::unordered_map<xqString, std::shared_ptr<const Made>> made_;
};
