/*
 * Cuts a text into grapheme clusters and words with tables indexed by the classes on either side
 * of a place. The grapheme iterator pulls properties from its source and stays one character
 * ahead. The word iterator pulls clusters from that one, judges each by its first character, and
 * stays one or two clusters ahead.
 */
#include "forms/engine/text/unicode/break_iterators.h"

#include <utility>

namespace {

// Rows are the class before, columns the class after.
// clang-format off
constexpr bool graphemeBoundaries[10][10] = {
    {1, 1, 1, 0, 1, 1, 1, 1, 1, 1}, // Control
    {1, 1, 1, 0, 1, 0, 1, 1, 1, 1}, // CR
    {1, 1, 1, 0, 1, 1, 1, 1, 1, 1}, // Any
    {1, 1, 1, 0, 1, 1, 1, 1, 1, 1}, // Extend
    {1, 1, 1, 0, 0, 1, 0, 0, 1, 0}, // L
    {1, 1, 1, 0, 1, 1, 1, 1, 1, 1}, // LF
    {1, 1, 1, 0, 1, 1, 1, 1, 0, 0}, // LV
    {1, 1, 1, 0, 1, 1, 1, 1, 0, 1}, // LVT
    {1, 1, 1, 0, 1, 1, 1, 1, 0, 1}, // T
    {1, 1, 1, 0, 1, 1, 1, 1, 0, 0}, // V
};

// What a cluster does to the word before it: join takes it in and compares with its class from
// then on, skip takes it in but keeps the old class, and peek lets the cluster behind it decide.
enum WordAction { join, stop, skip, peek };
constexpr WordAction wordActions[8][8] = {
    {join, stop, join, skip, stop, peek, stop, join}, // ALetter
    {stop, stop, stop, skip, stop, stop, stop, stop}, // Any
    {join, stop, join, skip, join, stop, stop, join}, // ExtendNumLet
    {stop, stop, stop, skip, stop, stop, stop, stop}, // Format
    {stop, stop, join, skip, join, stop, stop, stop}, // Katakana
    {stop, stop, stop, skip, stop, stop, stop, stop}, // MidLetter
    {stop, stop, stop, skip, stop, stop, stop, stop}, // MidNum
    {join, stop, join, skip, stop, stop, peek, join}, // Numeric
};
// clang-format on

template <class Entry, std::size_t size, class Class>
Entry entryOf(const Entry (&table)[size][size], Class before, Class after)
{
    // Unchecked, so rows and columns must follow the order of the enums.
    return table[static_cast<std::size_t>(before)][static_cast<std::size_t>(after)];
}

}

bool xqCharPropDataIterator::next(std::size_t& position, xqCharProps& properties)
{
    if (position >= data_.size())
        return false;
    properties = data_[position++];
    return true;
}

bool xqCharPropStringIterator::next(std::size_t& position, xqCharProps& properties)
{
    if (position >= text_.length())
        return false;
    properties = GetCharProperties(text_.nextCodePoint(position));
    return true;
}

std::size_t xqTextGraphemeBreakIterator::reset()
{
    const std::size_t first = position_ = source_.reset();
    isAtEnd_ = !source_.next(position_, current_);
    return first;
}

std::size_t xqTextGraphemeBreakIterator::next()
{
    const std::optional<Cluster> cluster = nextCluster();
    return cluster ? cluster->end : endMark;
}

auto xqTextGraphemeBreakIterator::nextCluster() -> std::optional<Cluster>
{
    if (isAtEnd_)
        return std::nullopt;
    // The end is position_ because current_ has already been read. For a letter, a mark and a
    // letter at 0 to 2 it starts as 1, becomes 2 with the mark, and is returned as 2 though
    // position_ is then 3.
    for (Cluster cluster{position_, current_};; cluster.end = position_) {
        const xqGraphemeClass before = GraphemeClassOf(current_);
        isAtEnd_ = !source_.next(position_, current_);
        if (isAtEnd_ || entryOf(graphemeBoundaries, before, GraphemeClassOf(current_)))
            return cluster;
    }
}

std::size_t xqTextWordBreakIterator::reset()
{
    const std::size_t first = clusters_.reset();
    wordStart_ = clusters_.nextCluster();
    readAhead_.reset();
    return first;
}

auto xqTextWordBreakIterator::takeCluster() -> std::optional<Cluster>
{
    // The exchange empties readAhead_, which a plain move would leave holding a value, so that no
    // cluster comes twice.
    return readAhead_ ? std::exchange(readAhead_, std::nullopt) : clusters_.nextCluster();
}

std::size_t xqTextWordBreakIterator::next()
{
    if (!wordStart_)
        return endMark;
    std::size_t end = wordStart_->end;
    xqWordClass wordClass = WordClassOf(wordStart_->properties);
    while ((wordStart_ = takeCluster())) {
        const xqWordClass nextClass = WordClassOf(wordStart_->properties);
        switch (entryOf(wordActions, wordClass, nextClass)) {
        case join:
            wordClass = nextClass;
            [[fallthrough]];
        case skip:
            end = wordStart_->end;
            break;
        case stop:
            return end;
        // ALetter, MidLetter, ALetter at 0 to 2 make one word that ends at 3. With Numeric as the
        // third, the word ends at 1, and wordStart_ and readAhead_ hold the other two for the next
        // call.
        case peek:
            readAhead_ = clusters_.nextCluster();
            if (!readAhead_ || WordClassOf(readAhead_->properties) != wordClass)
                return end;
            end = takeCluster()->end;
        }
    }
    return end;
}
