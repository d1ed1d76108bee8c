#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

namespace pellumo::fonts::layout {

using Glyph = std::uint32_t;

// Thrown while a table is read, and caught by whoever can do without that piece of it.
struct MalformedTable { };

// A coverage table or a class definition.
class GlyphMap {
public:
    struct Range {
        std::uint16_t first;
        std::uint16_t last;
        std::uint16_t value; // the class, or the coverage index of the first glyph
    };

    GlyphMap() = default;
    explicit GlyphMap(std::vector<Range> ranges);

    std::optional<std::size_t> coverageIndex(Glyph glyph) const
    {
        const Range* range = find(glyph);
        return range ? std::optional<std::size_t>(range->value + glyph - range->first)
                     : std::nullopt;
    }
    bool covers(Glyph glyph) const { return find(glyph); }
    std::size_t classOf(Glyph glyph) const
    {
        const Range* range = find(glyph);
        return range ? range->value : 0;
    }
    // One more than the highest coverage index.
    std::size_t coverageSize() const { return coverageSize_; }
    const std::vector<Range>& ranges() const { return ranges_; }

private:
    const Range* find(Glyph glyph) const
    {
        if (ranges_.empty())
            return nullptr;
        const Range* range = ranges_.data();
        for (std::size_t count = ranges_.size(); count > 1; count -= count / 2)
            range += range[count / 2].first <= glyph ? count / 2 : 0;
        return range->first <= glyph && glyph <= range->last ? range : nullptr;
    }

    std::vector<Range> ranges_;
    std::size_t coverageSize_ = 0;
};

// The bytes of one table, with what was already read of them. Offsets may share their targets, so
// the size doesn't bound the reading; an allowance does.
struct TableSource {
    explicit TableSource(std::string_view tableBytes);
    void spend(std::size_t work);

    std::string_view bytes;
    std::size_t allowance;
    std::map<std::size_t, GlyphMap> coverages;
    std::map<std::size_t, GlyphMap> classDefinitions;
};

// Reads one structure of a table, field after field. Throws MalformedTable at the table's end and
// when the allowance is spent.
class TableReader {
public:
    explicit TableReader(TableSource& source, std::size_t start = 0)
        : source_(&source)
        , start_(start)
        , position_(start)
    {
    }

    std::uint16_t u16();
    std::int16_t i16() { return static_cast<std::int16_t>(u16()); }
    std::uint32_t u32();
    void spend(std::size_t work) { source_->spend(work); }

    // These read an offset from the start of this structure.
    TableReader child();
    TableReader child32();
    std::optional<TableReader> optionalChild();
    const GlyphMap& coverage() { return child().asCoverage(); }
    const GlyphMap& classDefinition(); // a null offset puts every glyph into class 0

    const GlyphMap& asCoverage();

    template <class Read> auto list(std::size_t count, Read read)
    {
        spend(count);
        std::vector<decltype(read())> items;
        items.reserve(count);
        while (items.size() < count)
            items.push_back(read());
        return items;
    }
    // A count, and that many items.
    template <class Read> auto list(Read read) { return list(u16(), read); }
    std::vector<std::uint16_t> numbers(std::size_t count)
    {
        return list(count, [this] { return u16(); });
    }
    std::vector<std::uint16_t> numbers() { return numbers(u16()); }

private:
    TableReader at(std::size_t offset) const;
    GlyphMap readRanges();
    GlyphMap readCoverage();
    GlyphMap readClassDefinition();

    TableSource* source_;
    std::size_t start_;
    std::size_t position_;
};

inline void require(bool condition)
{
    if (!condition)
        throw MalformedTable();
}

}
