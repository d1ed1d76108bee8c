#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Numbers the pages of a form, and counts them with their sheets. A batch is a pass whose pages go
// on after those of the passes before, unless somebody has asked for a relayout since.
class XFAPageCounts {
public:
    // How many numbers the page area takes; the first page of a batch that has one needs to know
    // which that is.
    bool needsFirstNumber(std::int32_t numbered) const;
    void addPage(std::int32_t numbered, bool isOdd, std::int32_t firstNumber = 0);
    void removeLastPage(bool isOdd);
    void clearPages() { pages_.clear(); }
    // The next batch takes the place of the last one; fully, of all before too.
    void requestRelayout(bool isFull);

    struct Counts {
        std::size_t pages = 0;
        std::size_t lastNumber = 0;
        std::size_t sheets = 0;
    };
    const Counts& getCurrent() const { return current_; }
    Counts getAll() const; // of all batches
    // 0 for a page without one, and past the last.
    std::size_t getPageNumber(std::size_t pageIndex, bool acrossBatches) const;
    // How many sheets the batch has begun up to that page, and with it.
    std::size_t getSheetsUpTo(std::size_t pageIndex) const
    {
        return pageIndex < pages_.size() ? pages_[pageIndex].sheets : 0;
    }

private:
    struct Page {
        std::size_t number;
        std::size_t sheets;
        bool isNumbered; // the first number may be 0
    };
    std::vector<Page> pages_;
    Counts current_;
    Counts earlier_;
    bool isRelayoutRequested_ = false;
    bool hasNumber_ = false;
};
