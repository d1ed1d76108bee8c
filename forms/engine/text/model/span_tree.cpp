/*
 * Keeps spans in a binary tree ordered by place, in which each one stores the total length of its
 * subtree. `find` goes down by these totals and `getStart` goes up by them, so a change of length
 * or shape has to correct them on the way. Random priorities, kept in heap order by rotations,
 * hold the tree shallow.
 */
#include "forms/engine/text/model/span_tree.h"

void SpanTree::Span::setLength(std::size_t length)
{
    // Unsigned arithmetic wraps and still comes out right: from 10 to 4 the difference is a huge
    // number, but adding it takes 6 off.
    for (Span* span = this; span; span = span->parent_)
        span->total_ += length - length_;
    length_ = length;
}

std::size_t SpanTree::Span::getStart() const
{
    std::size_t start = totalOf(children_[0]);
    for (const Span* span = this; span->parent_; span = span->parent_) {
        // Seen from a right child, the parent and its left side lie before this span.
        if (span == span->parent_->children_[1])
            start += span->parent_->total_ - span->total_;
    }
    return start;
}

SpanTree::Span* SpanTree::Span::getNeighbour(int side) const
{
    if (children_[side])
        return outermost(children_[side], !side);
    const Span* span = this;
    while (span->parent_ && span == span->parent_->children_[side])
        span = span->parent_;
    return span->parent_;
}

SpanTree::Span* SpanTree::outermost(Span* span, int side)
{
    while (span && span->children_[side])
        span = span->children_[side];
    return span;
}

SpanTree::Span* SpanTree::find(std::size_t& offset) const
{
    for (Span* span = root_; span;) {
        const std::size_t before = totalOf(span->children_[0]);
        if (offset < before) {
            span = span->children_[0];
            continue;
        }
        offset -= before;
        // Spans of length zero are passed over: lengths 3, 0 and 4 with offset 3 give the third
        // span and offset 0.
        if (offset < span->length_)
            return span;
        offset -= span->length_;
        span = span->children_[1];
    }
    return nullptr;
}

SpanTree::Span*& SpanTree::linkTo(const Span& span)
{
    return span.parent_ ? span.parent_->children_[span.parent_->children_[1] == &span] : root_;
}

// The span takes its parent's place, and the order stays.
void SpanTree::rotateUp(Span& span)
{
    Span& parent = *span.parent_;
    const int side = parent.children_[1] == &span;
    Span* const inner = span.children_[!side];
    linkTo(parent) = &span;
    span.parent_ = parent.parent_;
    span.children_[!side] = &parent;
    parent.parent_ = &span;
    parent.children_[side] = inner;
    if (inner)
        inner->parent_ = &parent;
    span.total_ = parent.total_;
    parent.total_ = parent.length_ + totalOf(parent.children_[0]) + totalOf(parent.children_[1]);
}

void SpanTree::insert(Span& span, Span* before)
{
    random_ ^= random_ << 13;
    random_ ^= random_ >> 17;
    random_ ^= random_ << 5;
    span.priority_ = random_;
    span.total_ = span.length_;

    // The new span becomes a leaf right before `before`: its left child if that place is free,
    // otherwise the right child of the last span on its left side.
    const bool goesLeft = before && !before->children_[0];
    span.parent_ = goesLeft ? before : outermost(before ? before->children_[0] : root_, 1);
    (span.parent_ ? span.parent_->children_[!goesLeft] : root_) = &span;
    for (Span* above = span.parent_; above; above = above->parent_)
        above->total_ += span.length_;
    while (span.parent_ && span.parent_->priority_ < span.priority_)
        rotateUp(span);
}

void SpanTree::remove(Span& span)
{
    // Rotating up the child of higher priority brings the span down to a leaf and keeps the heap
    // order among the others.
    while (span.children_[0] || span.children_[1]) {
        const auto [left, right] = span.children_;
        rotateUp(!right || (left && left->priority_ > right->priority_) ? *left : *right);
    }
    for (Span* above = span.parent_; above; above = above->parent_)
        above->total_ -= span.length_;
    linkTo(span) = nullptr;
    span.parent_ = nullptr;
}
