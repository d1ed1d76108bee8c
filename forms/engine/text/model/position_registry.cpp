/*
 * Keeps the positions of one stream on their text while it is edited. A position rests as a
 * distance in filed_, so changing one distance shifts all behind it, and waits in loose_ with a
 * plain index while that index may change. Both edit notes first file whatever is loose.
 */
#include "forms/engine/text/model/position_registry.h"

#include <algorithm>

void TextPosnRegistry::add(xqTextPosn& position)
{
    position.looseSlot_ = loose_.size();
    loose_.push_back(&position);
    position.state_ = xqTextPosn::State::loose;
}

void TextPosnRegistry::remove(xqTextPosn& position)
{
    loosen(position);
    loose_.back()->looseSlot_ = position.looseSlot_;
    loose_[position.looseSlot_] = loose_.back();
    loose_.pop_back();
}

void TextPosnRegistry::loosen(xqTextPosn& position)
{
    if (position.state_ != xqTextPosn::State::filed)
        return;
    position.index_ = indexOf(position);
    // The next one takes over the distance, or it and all behind it would slide towards the start.
    if (SpanTree::Span* next = position.getNext())
        next->setLength(next->getLength() + position.getLength());
    filed_.remove(position);
    add(position);
}

std::size_t TextPosnRegistry::indexOf(const xqTextPosn& filed)
{
    return filed.getStart() + filed.getLength();
}

xqTextPosn* TextPosnRegistry::findFirstFrom(std::size_t index) const
{
    std::size_t before = index - 1;
    return static_cast<xqTextPosn*>(index == 0 ? filed_.getFirst() : filed_.find(before));
}

void TextPosnRegistry::fileAll()
{
    for (xqTextPosn* position : loose_) {
        xqTextPosn* const next = findFirstFrom(position->index_);
        // With others filed at 3 and 10, a position at 7 gets the distance 4, and the one at 10
        // goes from 7 to 3, so it still ends at 10.
        position->setLength(position->index_ - (next ? next->getStart() : filed_.getTotal()));
        if (next)
            next->setLength(next->getLength() - position->getLength());
        filed_.insert(*position, next);
        position->state_ = xqTextPosn::State::filed;
    }
    loose_.clear();
}

void TextPosnRegistry::noteInsertion(std::size_t index, std::size_t count)
{
    fileAll();
    xqTextPosn* behind = findFirstFrom(index);
    // Those right at the place part by their affinity: with 5 inserted at 4, one at 4 goes to 9 or
    // stays, and one at 9 goes to 14.
    while (behind && indexOf(*behind) == index)
        loosen(*std::exchange(behind, static_cast<xqTextPosn*>(behind->getNext())));
    if (behind)
        behind->setLength(behind->getLength() + count);
    for (xqTextPosn* position : loose_)
        position->index_ += position->hasAffinity() ? 0 : count;
}

// Only the distances shrink, so positions that have come together move as one from then on.
void TextPosnRegistry::noteDeletion(std::size_t index, std::size_t count)
{
    fileAll();
    while (count > 0) {
        std::size_t offset = index;
        SpanTree::Span* const distance = filed_.find(offset);
        // Behind the last position nothing has to move.
        if (!distance)
            return;
        const std::size_t part = std::min(count, distance->getLength() - offset);
        distance->setLength(distance->getLength() - part);
        count -= part;
    }
}

void TextPosnRegistry::detachAll()
{
    while (SpanTree::Span* first = filed_.getFirst())
        static_cast<xqTextPosn*>(first)->reset();
    while (!loose_.empty())
        loose_.back()->reset();
}
