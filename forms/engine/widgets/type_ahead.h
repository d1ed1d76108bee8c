#pragma once

#include "system/clock.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <unicode/uchar.h>

// How people find an entry of a list by typing how it begins. Letters that come quickly after each
// other are one word; the same letter again leads on to the next entry that begins with it.
class TypeAhead {
public:
    // Whether a blank belongs to what is being typed.
    bool isTyping() const { return !typed_.empty() && os::tickCount() - lastTick_ <= pause; }

    void end() { typed_.clear(); } // by a key that isn't a letter

    // The entry to go to, or -1, whatever the case of the letters. `read` gets the index of an
    // entry and returns what reads its characters one by one; none is selected where `selected` is
    // -1.
    template <class Read>
    std::int32_t find(char16_t letter, std::int32_t count, std::int32_t selected, const Read& read)
    {
        const auto beginsWith = [&](std::int32_t index, const std::u16string& text) {
            auto next = read(index);
            return std::ranges::all_of(text,
                [&](char16_t typed) { return u_tolower(static_cast<UChar32>(next())) == typed; });
        };
        letter = static_cast<char16_t>(u_tolower(letter));
        if (!isTyping())
            typed_.clear();
        typed_ += letter;
        lastTick_ = os::tickCount();
        const auto search = [&](std::int32_t start, const std::u16string& text) {
            for (std::int32_t i = 0; i < count; ++i)
                if (const std::int32_t index = (start + i) % count; beginsWith(index, text))
                    return index;
            return -1;
        };
        const bool isOneLetter = typed_.find_first_not_of(letter) == typed_.npos;
        std::int32_t found = -1;
        if (typed_.size() > 1)
            found = search(selected < 0 ? 0 : selected, typed_);
        if (found < 0 && isOneLetter)
            found = search(selected + 1, std::u16string(1, letter));
        if (found < 0)
            typed_.pop_back(); // a slip, which the next letters needn't suffer from
        return found;
    }

private:
    static constexpr std::uint32_t pause = 60; // a second

    std::u16string typed_;
    std::uint32_t lastTick_ = 0;
};
