/*
 * Adds pages one by one to a batch and totals them over all batches. A batch begins with the first
 * addPage() after clearPages(), which folds the finished batch into earlier_; if a relayout was
 * requested, the counts of that batch are dropped instead.
 */
#include "forms/xfa/layout/pass/page_counts.h"

#include <algorithm>

bool XFAPageCounts::needsFirstNumber(std::int32_t numbered) const
{
    return numbered > 0 && (pages_.empty() || !hasNumber_);
}

void XFAPageCounts::addPage(std::int32_t numbered, bool isOdd, std::int32_t firstNumber)
{
    if (pages_.empty()) {
        if (!isRelayoutRequested_)
            earlier_ = getAll();
        current_ = {};
        isRelayoutRequested_ = hasNumber_ = false;
    }
    std::size_t number = 0;
    if (numbered > 0) {
        // With 1, 0 and 1 for numbered and 7 for firstNumber, three pages get 7, 0 and 8.
        number = hasNumber_ ? current_.lastNumber + static_cast<std::size_t>(numbered)
                            : static_cast<std::size_t>(std::max(firstNumber, 0));
        current_.lastNumber = number;
        hasNumber_ = true;
    }
    ++current_.pages;
    current_.sheets += isOdd;
    pages_.push_back({number, current_.sheets, numbered > 0});
}

void XFAPageCounts::removeLastPage(bool isOdd)
{
    if (pages_.empty())
        return;
    pages_.pop_back();
    // Goes by the flag and not by the number, since a page may be numbered 0.
    const auto numbered = std::find_if(
        pages_.rbegin(), pages_.rend(), [](const Page& page) { return page.isNumbered; });
    hasNumber_ = numbered != pages_.rend();
    current_.lastNumber = hasNumber_ ? numbered->number : 0;
    --current_.pages;
    current_.sheets -= isOdd;
}

void XFAPageCounts::requestRelayout(bool isFull)
{
    if (isFull)
        earlier_ = {};
    isRelayoutRequested_ = true;
}

auto XFAPageCounts::getAll() const -> Counts
{
    return {earlier_.pages + current_.pages, earlier_.lastNumber + current_.lastNumber,
        earlier_.sheets + current_.sheets};
}

std::size_t XFAPageCounts::getPageNumber(std::size_t pageIndex, bool acrossBatches) const
{
    const std::size_t number = pageIndex < pages_.size() ? pages_[pageIndex].number : 0;
    // A 0 stays 0 even across batches.
    return number != 0 && acrossBatches ? earlier_.lastNumber + number : number;
}
