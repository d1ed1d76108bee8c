#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

// A value for `count` characters of a line, which may be none.
template <class Value> struct xqTextDispMapItem : Value {
    xqTextDispMapItem(const Value& value, std::size_t start, std::size_t count)
        : Value(value)
        , start(start)
        , count(count)
    {
    }

    std::size_t end() const { return start + count; }

    std::size_t start;
    std::size_t count;
};

// Items in the order of their characters. They don't overlap, and may leave gaps.
template <class Value> class xqTextDispRangeList : public std::vector<xqTextDispMapItem<Value>> {
public:
    using Item = xqTextDispMapItem<Value>;
    // Makes a value stand for what follows that many characters.
    using Advance = void (*)(Value&, std::size_t);

    // These answer size() when there is no such item.
    std::size_t lowerBound(std::size_t index) const
    {
        return countWhile([&](const Item& item) { return item.start < index; });
    }
    // The first that starts there, even an empty one; else the one that holds it or ends there.
    std::size_t findAt(std::size_t index) const
    {
        const std::size_t next = lowerBound(index);
        if (next < this->size() && (*this)[next].start == index)
            return next;
        return next > 0 && index <= (*this)[next - 1].end() ? next - 1 : this->size();
    }
    // The index of the range that the character belongs to.
    std::size_t findHolding(std::size_t index) const
    {
        const std::size_t found = countWhile([&](const Item& item) { return item.end() <= index; });
        return found < this->size() && (*this)[found].start <= index ? found : this->size();
    }

    std::size_t insertSorted(const Item& item)
    {
        std::size_t place = this->size();
        if (place > 0 && item.start < this->back().start) {
            place = lowerBound(item.start);
            while ((*this)[place].start == item.start && (*this)[place].end() <= item.end())
                ++place;
        }
        this->insert(this->begin() + place, item);
        return place;
    }
    void eraseAt(std::size_t place)
    {
        if (place < this->size())
            this->erase(this->begin() + place);
    }

    // Takes the characters out, and with them the items that have no others. Every other character
    // keeps its value.
    void removeSpan(std::size_t start, std::size_t count, Advance advance = nullptr)
    {
        const std::size_t end = start + count;
        if (advance)
            splitAt(end, advance);
        for (std::size_t place = countWhile([&](const Item& item) { return item.end() <= start; });
             place < this->size();) {
            Item& item = (*this)[place];
            if (item.start >= end) {
                item.start -= count;
            } else {
                item.count -= std::min(item.end(), end) - std::max(item.start, start);
                item.start = std::min(item.start, start);
                if (item.count == 0) {
                    eraseAt(place);
                    continue;
                }
            }
            ++place;
        }
    }
    // Opens room for `count` characters, which the source's items are for.
    void insertSpans(std::size_t start, const xqTextDispRangeList& source, std::size_t count,
        Advance advance = nullptr)
    {
        splitAt(start, advance);
        // Empty items stay in front of the text that they stood before.
        const std::size_t place = countWhile([&](const Item& item) { return item.end() <= start; });
        for (std::size_t later = place; later < this->size(); ++later)
            (*this)[later].start += count;
        this->insert(this->begin() + place, source.begin(), source.end());
        for (std::size_t added = place; added < place + source.size(); ++added)
            (*this)[added].start += start;
    }
    void shiftNonEmptyFrom(std::size_t start, std::ptrdiff_t by = 1)
    {
        for (std::size_t place = lowerBound(start); place < this->size(); ++place) {
            if ((*this)[place].count > 0)
                (*this)[place].start += by;
        }
    }

private:
    template <class Test> std::size_t countWhile(Test test) const
    {
        return std::partition_point(this->begin(), this->end(), test) - this->begin();
    }

    void splitAt(std::size_t index, Advance advance)
    {
        const std::size_t place = findHolding(index);
        if (place == this->size() || (*this)[place].start == index)
            return;
        Item tail = (*this)[place];
        const std::size_t head = index - tail.start;
        if (advance)
            advance(tail, head);
        tail.start = index;
        tail.count -= head;
        (*this)[place].count = head;
        insertSorted(tail);
    }
};
