/*
 * Turns the binary lookups of GSUB and GPOS into checked structures. readLookup reads the header
 * and takes each subtable through readSubtable, which unwraps an extension and chooses a reader by
 * stage and type, and then through addSubtable, which joins it to the Lookup and its glyph filter.
 * A TableReader is a cursor, so fields must be read in the order in which the font stores them;
 * braced initializers keep that order, as they evaluate from left to right. MalformedTable ends
 * the reading of one subtable, and readLookup goes on with the next.
 */
#include "pellumo/fonts/layout/lookups.h"

#include <algorithm>
#include <bit>

namespace pellumo::fonts::layout {

namespace {

// A count and that many items, enough for every glyph of the coverage.
template <class Read> auto listFor(const GlyphMap& coverage, TableReader& table, Read read)
{
    auto items = table.list(read);
    // Extra items are kept. With fewer, the coverage index of a covered glyph could point past the
    // end of the list.
    require(items.size() >= coverage.coverageSize());
    return items;
}

int readFormat(TableReader& table, int highest)
{
    const int format = table.u16();
    require(format >= 1 && format <= highest);
    return format;
}

// For sequences whose first item is given by the coverage.
std::size_t readLaterCount(TableReader& table)
{
    const std::size_t count = table.u16();
    // The count includes the first item, so 3 means that 2 follow. From 0 the subtraction would
    // wrap to a huge size_t.
    require(count > 0);
    return count - 1;
}

// Reads one context subtable. The context and its coverage are gathered in members and moved out
// at the end, so each subtable needs a new reader.
class ContextReader {
public:
    ContextReader(bool chained, std::size_t lookupCount)
        : chained_(chained)
        , lookupCount_(lookupCount)
    {
    }

    Subtable read(TableReader table)
    {
        context_.format = static_cast<Context::Format>(readFormat(table, 3));
        if (context_.format == Context::Format::coverages) {
            context_.ruleSets = {{readRule(table)}};
            return {coverage_, std::move(context_)};
        }
        coverage_ = &table.coverage();
        if (context_.format == Context::Format::classes) {
            // A chained context stores three class definitions, for backtrack, input and lookahead
            // in this order. A plain one stores a single definition, which then serves all three.
            context_.backtrackClasses = &table.classDefinition();
            context_.inputClasses = chained_ ? &table.classDefinition() : context_.backtrackClasses;
            context_.lookaheadClasses = chained_ ? &table.classDefinition() : context_.inputClasses;
        }
        context_.ruleSets = table.list([&] {
            // A null offset gives an empty set rather than none, so that the sets after it keep
            // their index.
            auto set = table.optionalChild();
            if (!set)
                return std::vector<Context::Rule>();
            return set->list([&] { return readRule(set->child()); });
        });
        return {coverage_, std::move(context_)};
    }

private:
    Numbers readSequence(TableReader& table, std::size_t count)
    {
        if (context_.format != Context::Format::coverages)
            return table.numbers(count);
        // The coverages of all sequences go into one list, and the rule keeps their places in it.
        // After 2 backtrack coverages, the first later input gets place 2.
        return table.list(count, [&] {
            require(context_.coverages.size() <= 0xFFFF);
            context_.coverages.push_back(&table.coverage());
            return static_cast<std::uint16_t>(context_.coverages.size() - 1);
        });
    }

    Context::Rule readRule(TableReader table)
    {
        table.spend(sizeof(Context::Rule) / 8);
        Context::Rule rule;
        if (chained_)
            rule.backtrack = readSequence(table, table.u16());
        const std::size_t laterCount = readLaterCount(table);
        // A plain rule has the action count before its input sequence, a chained rule only after
        // its lookahead.
        std::size_t actionCount = chained_ ? 0 : table.u16();
        // The first input coverage is the one of the whole subtable. With an input count of 3, one
        // coverage is read here and two by readSequence.
        if (context_.format == Context::Format::coverages)
            coverage_ = &table.coverage();
        rule.laterInput = readSequence(table, laterCount);
        if (chained_) {
            rule.lookahead = readSequence(table, table.u16());
            actionCount = table.u16();
        }
        rule.actions = table.list(actionCount, [&] {
            const Context::Action action{table.u16(), table.u16()};
            require(action.lookup < lookupCount_);
            return action;
        });
        return rule;
    }

    bool chained_;
    std::size_t lookupCount_;
    const GlyphMap* coverage_ = nullptr;
    Context context_{};
};

Subtable readSubstitution(TableReader table, int type)
{
    const int format = readFormat(table, type == 1 ? 2 : 1);
    const GlyphMap& coverage = table.coverage();
    const auto readGlyphs = [&] { return listFor(coverage, table, [&] { return table.u16(); }); };
    switch (type) {
    case 1:
        if (format == 1)
            return {&coverage, DeltaSubstitution{table.u16()}};
        return {&coverage, SingleSubstitution{readGlyphs()}};
    case 2:
        return {&coverage, MultipleSubstitution{listFor(coverage, table, [&] {
                    const Numbers glyphs = table.child().numbers();
                    return std::vector<Glyph>(glyphs.begin(), glyphs.end());
                })}};
    case 3:
        return {&coverage, AlternateSubstitution{listFor(coverage, table, [&] {
                    return table.child().numbers();
                })}};
    case 4:
        return {&coverage, LigatureSubstitution{listFor(coverage, table, [&] {
                    TableReader set = table.child();
                    return set.list([&] {
                        TableReader ligature = set.child();
                        return LigatureSubstitution::Ligature{
                            ligature.u16(), ligature.numbers(readLaterCount(ligature))};
                    });
                })}};
    case 8: {
        const auto readCoverages = [&] { return table.list([&] { return &table.coverage(); }); };
        return {&coverage, ReverseSubstitution{readCoverages(), readCoverages(), readGlyphs()}};
    }
    }
    throw MalformedTable();
}

Value readValue(TableReader& table, unsigned format)
{
    // A field whose bit is clear takes up no room in the table and counts as 0. Format 5 has bits
    // 1 and 4, so only xPlacement and xAdvance are read.
    const auto field = [&](unsigned bit) { return format & bit ? table.i16() : std::int16_t{0}; };
    const Value value{field(1), field(2), field(4), field(8)};
    // The offsets of device tables follow the fields, one for each bit set in 0xF0. They are
    // skipped, or the next record would be read from the wrong place.
    for (int devices = std::popcount(format & 0xF0); devices > 0; --devices)
        table.u16();
    return value;
}

Anchor readAnchor(TableReader& parent)
{
    auto table = parent.optionalChild();
    if (!table)
        return std::nullopt;
    readFormat(*table, 3);
    return Point{table->i16(), table->i16()};
}

Subtable readPairAdjustment(TableReader& table, int format, const GlyphMap& coverage)
{
    const unsigned firstFormat = table.u16();
    const unsigned secondFormat = table.u16();
    const auto readValues = [&](TableReader& from) {
        return ValuePair{readValue(from, firstFormat), readValue(from, secondFormat)};
    };
    if (format == 1) {
        using Pair = GlyphPairAdjustment::Pair;
        return {&coverage, GlyphPairAdjustment{secondFormat != 0, listFor(coverage, table, [&] {
                                                   TableReader set = table.child();
                                                   auto pairs = set.list([&] {
                                                       return Pair{set.u16(), readValues(set)};
                                                   });
                                                   // Sorted by second glyph even if the font has them
                                                   // out of order. Being stable, the sort keeps pairs
                                                   // with the same second glyph in the font's order.
                                                   std::ranges::stable_sort(
                                                       pairs, {}, &Pair::secondGlyph);
                                                   return pairs;
                                               })}};
    }
    ClassPairAdjustment pairs{secondFormat != 0, &table.classDefinition(), &table.classDefinition(),
        table.u16(), table.u16()};
    // One row of secondCount pairs for each first class, so classes 2 and 1 with a secondCount of
    // 4 are at 2 * 4 + 1 = 9. The product of two 16-bit counts stays below 2^32.
    pairs.values
        = table.list(pairs.firstCount * pairs.secondCount, [&] { return readValues(table); });
    return {&coverage, std::move(pairs)};
}

Subtable readMarkAttachment(
    TableReader& table, MarkAttachment::Target target, const GlyphMap& coverage)
{
    MarkAttachment attachment{target, &table.coverage(), table.u16()};
    require(attachment.classCount > 0);
    TableReader marks = table.child();
    attachment.marks = listFor(coverage, marks, [&] {
        const MarkAttachment::Mark mark{marks.u16(), readAnchor(marks)};
        require(mark.markClass < attachment.classCount);
        return mark;
    });
    const auto readAnchors = [&](TableReader& from, std::size_t components) {
        // Component by component, with an anchor for each class. With 3 components and 2 classes
        // there are 6, and class 1 of the last component is at 2 * 2 + 1 = 5.
        return from.list(components * attachment.classCount, [&] { return readAnchor(from); });
    };
    TableReader targets = table.child();
    attachment.targets = listFor(*attachment.targetCoverage, targets, [&] {
        if (target != MarkAttachment::Target::ligature)
            return readAnchors(targets, 1);
        auto ligature = targets.optionalChild();
        return ligature ? readAnchors(*ligature, ligature->u16()) : std::vector<Anchor>();
    });
    return {&coverage, std::move(attachment)};
}

Subtable readPositioning(TableReader table, int type)
{
    const int format = readFormat(table, type <= 2 ? 2 : 1);
    const GlyphMap& coverage = table.coverage();
    switch (type) {
    case 1: {
        const unsigned valueFormat = table.u16();
        const auto read = [&] { return readValue(table, valueFormat); };
        if (format == 1)
            return {&coverage, CommonAdjustment{read()}};
        return {&coverage, SingleAdjustment{listFor(coverage, table, read)}};
    }
    case 2:
        return readPairAdjustment(table, format, coverage);
    case 3:
        return {&coverage, CursiveAttachment{listFor(coverage, table, [&] {
                    return CursiveAttachment::Anchors{readAnchor(table), readAnchor(table)};
                })}};
    case 4:
        return readMarkAttachment(table, MarkAttachment::Target::base, coverage);
    case 5:
        return readMarkAttachment(table, MarkAttachment::Target::ligature, coverage);
    case 6:
        return readMarkAttachment(table, MarkAttachment::Target::mark, coverage);
    }
    throw MalformedTable();
}

Subtable readSubtable(TableReader table, TpxLayoutStage stage, int type, std::size_t lookupCount)
{
    // Both tables number the context, the chained context and the extension in a row.
    const bool substitutes = stage == TpxLayoutStage::substitution;
    const int context = substitutes ? 5 : 7;
    if (type == context + 2) {
        readFormat(table, 1);
        // The extension wraps a subtable of another type behind a 32-bit offset. It is unwrapped
        // once: an extension inside it reaches readSubstitution or readPositioning, which throw
        // for such a type.
        type = table.u16();
        table = table.child32();
    }
    if (type == context || type == context + 1)
        return ContextReader(type != context, lookupCount).read(table);
    return substitutes ? readSubstitution(table, type) : readPositioning(table, type);
}

void addSubtable(Lookup& lookup, Subtable subtable, TableReader& table)
{
    const bool backwards = std::holds_alternative<ReverseSubstitution>(subtable.rules);
    // A lookup runs in one direction, so its first subtable decides, and one that disagrees is
    // left out.
    require(lookup.subtables.empty() || backwards == lookup.runsBackwards);
    table.spend(sizeof(Subtable) / 8);
    for (const GlyphMap::Range& range : subtable.coverage->ranges()) {
        // The filter goes by the glyph modulo its size, so 4096 glyphs in a row already set all of
        // its bits. A range from 0 to 65535 thus takes 4096 steps.
        const Glyph count = std::min<Glyph>(range.last - range.first + 1, GlyphFilter::size);
        table.spend(1 + count / 16);
        for (Glyph i = 0; i < count; ++i)
            lookup.firstGlyphs.add(range.first + i);
    }
    lookup.runsBackwards = backwards;
    lookup.subtables.push_back(std::move(subtable));
}

}

Lookup readLookup(TableReader table, TpxLayoutStage stage, std::size_t lookupCount)
{
    // An exception costs as much as reading many numbers.
    constexpr std::size_t costOfFailure = 256;

    Lookup lookup;
    try {
        const int type = table.u16();
        lookup.flags.bits = table.u16();
        // The mark set comes after the subtable offsets, so the subtables are collected as readers
        // here and parsed afterwards.
        const auto subtables = table.list([&] { return table.optionalChild(); });
        if (lookup.flags.bits & LookupFlags::useMarkSet)
            lookup.flags.markSet = table.u16();
        for (const auto& subtable : subtables) {
            try {
                if (subtable)
                    addSubtable(lookup, readSubtable(*subtable, stage, type, lookupCount), table);
            } catch (const MalformedTable&) {
                // If this throws MalformedTable in turn, the outer handler takes over and the
                // remaining subtables are left out.
                table.spend(costOfFailure);
            }
        }
    } catch (const MalformedTable&) {
        // The subtables read so far are sound.
    }
    return lookup;
}

}
