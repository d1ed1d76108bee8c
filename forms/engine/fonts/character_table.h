#pragma once

#include <array>
#include <memory>
#include <vector>

// A value for each character, kept in pages of 256 that are made when they are first written to.
template <class Value> class xqCharacterTable {
public:
    // What a character has that was never set.
    explicit xqCharacterTable(Value unset)
        : unset_(unset)
    {
    }

    Value getUnset() const { return unset_; }
    Value get(char32_t character) const
    {
        const std::size_t page = character / pageSize;
        return page < pages_.size() && pages_[page] ? (*pages_[page])[character % pageSize]
                                                    : unset_;
    }
    // Nothing is kept of numbers beyond Unicode.
    void set(char32_t character, Value value)
    {
        if (character > 0x10FFFF)
            return;
        const std::size_t page = character / pageSize;
        if (page >= pages_.size())
            pages_.resize(page + 1);
        if (!pages_[page])
            (pages_[page] = std::make_unique<Page>())->fill(unset_);
        (*pages_[page])[character % pageSize] = value;
    }

private:
    static constexpr std::size_t pageSize = 256;
    using Page = std::array<Value, pageSize>;

    std::vector<std::unique_ptr<Page>> pages_;
    Value unset_;
};

using xqGlyphWidthCache = xqCharacterTable<float>;
