#pragma once

#include "pellumo/api/types.h"

#include <utility>

// Keeps a reference to a page, which the host counts.
class HeldPage {
public:
    HeldPage() = default;
    explicit HeldPage(PDPage page); // takes a reference of its own
    // Takes over the reference that came with an acquired page.
    static HeldPage own(PDPage acquired);

    HeldPage(const HeldPage& other)
        : HeldPage(other.page_)
    {
    }
    HeldPage(HeldPage&& other) noexcept
        : page_(std::exchange(other.page_, nullptr))
    {
    }
    HeldPage& operator=(HeldPage other) noexcept
    {
        std::swap(page_, other.page_);
        return *this;
    }
    ~HeldPage();

    PDPage get() const { return page_; }
    explicit operator bool() const { return page_ != nullptr; }

private:
    PDPage page_ = nullptr;
};
