#pragma once

#include <cstddef>
#include <cstdint>

// Spans that lie end to end. Where one starts, and which one holds an offset, is found in
// logarithmic time however their lengths change. The tree owns none of them.
class SpanTree {
public:
    class Span {
    public:
        explicit Span(std::size_t length = 0)
            : length_(length)
        {
        }
        Span(const Span&) = delete;

        std::size_t getLength() const { return length_; }
        void setLength(std::size_t length);
        std::size_t getStart() const;
        // Null at the ends.
        Span* getNext() const { return getNeighbour(1); }
        Span* getPrevious() const { return getNeighbour(0); }

    private:
        friend class SpanTree;
        Span* getNeighbour(int side) const;

        Span* parent_ = nullptr;
        Span* children_[2] = {};
        std::size_t length_;
        std::size_t total_ = 0; // with all below it
        std::uint32_t priority_ = 0; // random, and never above the parent's: that keeps it shallow
    };

    SpanTree() = default;
    SpanTree(const SpanTree&) = delete;

    std::size_t getTotal() const { return totalOf(root_); }
    Span* getFirst() const { return outermost(root_, 0); }
    Span* getLast() const { return outermost(root_, 1); }
    // The first that ends beyond the offset, which becomes one in that span; null when none does.
    Span* find(std::size_t& offset) const;

    void insert(Span& span, Span* before); // null is the end
    void remove(Span& span);

private:
    static std::size_t totalOf(const Span* span) { return span ? span->total_ : 0; }
    static Span* outermost(Span* span, int side);
    Span*& linkTo(const Span& span);
    void rotateUp(Span& span);

    Span* root_ = nullptr;
    std::uint32_t random_ = 0x9E3779B9;
};
