#pragma once

#include <cstddef>
#include <optional>
#include <vector>

// Which characters of a text became which glyphs.

// Indices in the order they were added; a run without gaps takes no memory of its own.
class xqGfxIndexSet {
public:
    xqGfxIndexSet() = default;
    xqGfxIndexSet(std::size_t start, std::size_t count)
        : start_(start)
        , count_(count)
    {
    }

    void add(std::size_t index);
    void clear() { *this = {}; }
    bool isEmpty() const { return count_ == 0 && list_.empty(); }
    std::size_t size() const { return count_ + list_.size(); }
    std::size_t operator[](std::size_t i) const { return list_.empty() ? start_ + i : list_[i]; }
    std::size_t first() const; // the smallest; the set isn't empty
    std::size_t last() const;
    template <class Visit> void forEach(Visit&& visit) const
    {
        for (std::size_t i = 0; i < count_; ++i)
            visit(start_ + i);
        for (const std::size_t index : list_)
            visit(index);
    }

private:
    std::size_t start_ = 0;
    std::size_t count_ = 0;
    std::vector<std::size_t> list_; // in place of the run, once there are gaps
};

struct xqGfxCluster {
    xqGfxIndexSet chars;
    xqGfxIndexSet glyphs;

    static xqGfxCluster single(std::size_t index) { return {{index, 1}, {index, 1}}; }
};

class xqGfxClusterList : public std::vector<xqGfxCluster> {
public:
    using std::vector<xqGfxCluster>::vector;

    // Every index below the totals stands in one cluster. Else raises
    // GraphicsError::charWithoutCluster or glyphWithoutCluster for one that is missing,
    // charInSeveralClusters or glyphInSeveralClusters for one that stands twice and charOutsideText
    // or glyphOutsideText for one beyond. Without a total, only indices that stand twice are wrong.
    void validate(
        std::optional<std::size_t> charTotal, std::optional<std::size_t> glyphTotal) const;
    enum class Order { byChars, byGlyphs };
    void sortBy(Order order); // by their first index; empty sets come first
};
