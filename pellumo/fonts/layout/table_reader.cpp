/*
 * Reads big-endian numbers, offsets and lists out of a font table, and turns coverage tables and
 * class definitions into sorted glyph ranges. Readers of sub-tables share one TableSource, so they
 * draw on the same allowance and reuse the same finished maps. A failed check throws through
 * require, so a caller gets a whole GlyphMap or an exception.
 */
#include "pellumo/fonts/layout/table_reader.h"

#include <algorithm>

namespace pellumo::fonts::layout {

namespace {

// A table of 1000 bytes may cost 65536 + 16 * 1000 = 81536 units; large ones stop at 16777216.
constexpr std::size_t workPerByte = 16;
constexpr std::size_t leastAllowance = 1 << 16;
constexpr std::size_t mostAllowance = 1 << 24;

}

GlyphMap::GlyphMap(std::vector<Range> ranges)
    : ranges_(std::move(ranges))
{
    // find halves its way through ranges sorted by first glyph. Where two begin with the same
    // glyph, the stable order makes the one listed later win.
    std::ranges::stable_sort(ranges_, {}, &Range::first);
    for (const Range& range : ranges_) {
        require(range.first <= range.last);
        // A range from 10 to 14 with value 3 ends at index 7, so the size is at least 8.
        coverageSize_
            = std::max<std::size_t>(coverageSize_, range.value + range.last - range.first + 1);
    }
}

TableSource::TableSource(std::string_view tableBytes)
    : bytes(tableBytes)
    , allowance(std::min(leastAllowance + workPerByte * bytes.size(), mostAllowance))
{
}

void TableSource::spend(std::size_t work)
{
    require(work <= allowance);
    allowance -= work;
}

std::uint16_t TableReader::u16()
{
    require(position_ + 2 <= source_->bytes.size());
    spend(1);
    const auto* bytes = reinterpret_cast<const unsigned char*>(source_->bytes.data()) + position_;
    position_ += 2;
    return static_cast<std::uint16_t>(bytes[0] << 8 | bytes[1]);
}

std::uint32_t TableReader::u32()
{
    const std::uint32_t high = u16();
    // high has a statement of its own because the operands of | may be evaluated in either order.
    return high << 16 | u16();
}

TableReader TableReader::at(std::size_t offset) const
{
    require(offset != 0);
    return TableReader(*source_, start_ + offset);
}

TableReader TableReader::child()
{
    return at(u16());
}

TableReader TableReader::child32()
{
    return at(u32());
}

std::optional<TableReader> TableReader::optionalChild()
{
    const std::size_t offset = u16();
    return offset ? std::optional(at(offset)) : std::nullopt;
}

GlyphMap TableReader::readRanges()
{
    return GlyphMap(list([this] { return GlyphMap::Range{u16(), u16(), u16()}; }));
}

GlyphMap TableReader::readCoverage()
{
    const int format = u16();
    if (format == 2)
        return readRanges();
    require(format == 1);
    std::vector<GlyphMap::Range> ranges;
    std::uint16_t index = 0;
    for (const std::uint16_t glyph : numbers()) {
        // Glyphs 5, 6, 7, 9 become {5, 7, 0} and {9, 9, 3}.
        if (!ranges.empty() && ranges.back().last + 1 == glyph)
            ranges.back().last = glyph;
        else
            ranges.push_back({glyph, glyph, index});
        ++index;
    }
    return GlyphMap(std::move(ranges));
}

GlyphMap TableReader::readClassDefinition()
{
    const int format = u16();
    if (format == 2)
        return readRanges();
    require(format == 1);
    std::vector<GlyphMap::Range> ranges;
    Glyph next = u16();
    for (const std::uint16_t value : numbers()) {
        // Glyph has 32 bits, so next can reach 0x10000 and be refused instead of wrapping to 0.
        require(next <= 0xFFFF);
        const auto glyph = static_cast<std::uint16_t>(next++);
        if (!ranges.empty() && ranges.back().value == value)
            ranges.back().last = glyph;
        else
            ranges.push_back({glyph, glyph, value});
    }
    return GlyphMap(std::move(ranges));
}

const GlyphMap& TableReader::asCoverage()
{
    // Looked up by start_ but read from position_, so call this before reading any field.
    // References into a std::map outlast later insertions.
    if (const auto known = source_->coverages.find(start_); known != source_->coverages.end())
        return known->second;
    return source_->coverages.emplace(start_, readCoverage()).first->second;
}

const GlyphMap& TableReader::classDefinition()
{
    static const GlyphMap noClasses;
    auto table = optionalChild();
    if (!table)
        return noClasses;
    auto& all = source_->classDefinitions;
    if (const auto known = all.find(table->start_); known != all.end())
        return known->second;
    return all.emplace(table->start_, table->readClassDefinition()).first->second;
}

}
