/*
 * Answers at which index an annotation stands in an array without a walk for each question. Each
 * annotation gets the next slot when it is added and keeps it; a removal only takes 1 from the
 * tree of counts, so the index is the number of annotations left in the slots before its own.
 * indexOf compares its answer with the array and reads everything anew when another object stands
 * there.
 */
#include "pellumo/model/annot_order.h"

#include "pellumo/model/reading.h"

namespace pellumo::model {

std::int32_t AnnotOrder::countBefore(std::size_t slot) const
{
    std::int32_t count = 0;
    // Each round drops the lowest set bit: for slot 6 it adds counts_[5], which covers slots 4 and
    // 5, then counts_[3], which covers 0 to 3.
    for (; slot > 0; slot &= slot - 1)
        count += counts_[slot - 1];
    return count;
}

void AnnotOrder::change(std::size_t slot, std::int32_t difference)
{
    for (++slot; slot <= counts_.size(); slot += slot & -slot)
        counts_[slot - 1] += difference;
}

void AnnotOrder::read(CosObj annots)
{
    array_ = annots;
    length_ = 0;
    slots_.clear();
    counts_.clear();
    for (std::int32_t i = 0; i < lengthOf(annots); ++i)
        added(cos::getArrayItem(annots, i));
}

void AnnotOrder::added(CosObj annotation)
{
    const std::size_t slot = counts_.size();
    // try_emplace keeps the first slot of an annotation that comes twice, which leaves slots_
    // smaller than length_.
    slots_.try_emplace(annotation, slot);
    // A new node of the tree sums up the slots since the last one that it covers.
    const std::size_t node = slot + 1;
    counts_.push_back(1 + countBefore(slot) - countBefore(node & (node - 1)));
    ++length_;
}

void AnnotOrder::removed(CosObj annotation)
{
    const auto found = slots_.find(annotation);
    if (found == slots_.end())
        return;
    if (slots_.size() != static_cast<std::size_t>(length_))
        array_ = nullptr; // some annotation stands there twice: the array is read again
    change(found->second, -1);
    slots_.erase(found);
    --length_;
}

std::int32_t AnnotOrder::indexOf(CosObj annots, CosObj annotation)
{
    const auto lookUp = [&] {
        const auto found = slots_.find(annotation);
        return found == slots_.end() ? -1 : countBefore(found->second);
    };
    const bool isKnown = array_ == annots && length_ == lengthOf(annots);
    if (!isKnown)
        read(annots);
    const std::int32_t index = lookUp();
    if (index < 0 || cos::getArrayItem(annots, index) == annotation)
        return index;
    read(annots); // somebody has changed the order
    return lookUp();
}

}
