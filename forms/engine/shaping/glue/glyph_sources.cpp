/*
 * Finds out which characters each glyph of a line comes from. It starts with one record per
 * character and replays the engine's edit log over the records, joining, copying or removing them
 * as the glyphs were. Edits must be replayed in their order, since each one's index refers to the
 * buffer as the earlier edits left it. Characters that end up without a glyph are given to a
 * neighbour at the end.
 */
#include "forms/engine/shaping/glue/glyph_sources.h"

#include "forms/engine/shaping/fenlix/log/replay.h"

namespace shaping {

namespace {

using Sources = RecordBuffer<GlyphSource>;

constexpr char32_t thaiSaraAm = 0x0E33;

// Gathers characters from several sources and gives them back sorted and without duplicates.
// Taking the set also empties the union, so one object can serve many edits.
class CharacterUnion {
public:
    void add(const xqGfxIndexSet& characters)
    {
        characters.forEach([&](std::size_t character) { all_.push_back(character); });
    }
    xqGfxIndexSet take()
    {
        std::ranges::sort(all_);
        all_.erase(std::unique(all_.begin(), all_.end()), all_.end());
        xqGfxIndexSet set;
        for (const std::size_t character : all_)
            set.add(character);
        all_.clear();
        return set;
    }

private:
    std::vector<std::size_t> all_;
};

// Extra glyphs copy the source of the last old one. When glyphs are lost, the first takes over
// their characters: 3 replaced by 1 at index 5 joins the sources 5 to 7 and removes 6 and 7.
void traceReplacement(
    Sources& sources, const EditRecord& edit, std::u32string_view text, std::uint64_t group)
{
    const int last = edit.index + edit.oldCount - 1;
    int grouped = edit.newCount;
    if (edit.newCount > edit.oldCount) {
        // The second half of this vowel stands by itself.
        if (edit.newCount == edit.oldCount + 1
            && text[sources.at(last).characters.first()] == thaiSaraAm) {
            // Marked before the insertion below, so the copy carries the mark too. One glyph fewer
            // is grouped, which leaves the second half out.
            sources.at(last).isOneOfSeveral = true;
            --grouped;
        }
        sources.insert(last + 1, edit.newCount - edit.oldCount, sources.at(last));
    } else if (const int lost = edit.oldCount - edit.newCount; edit.newCount == 0) {
        // The characters of the removed glyphs have no glyph now and wait for adoptOrphans.
        sources.remove(edit.index, lost);
    } else if (lost > 0) {
        CharacterUnion characters;
        for (int i = edit.index; i <= edit.index + lost; ++i)
            characters.add(sources.at(i).characters);
        sources.at(edit.index).characters = characters.take();
        sources.remove(edit.index + 1, lost);
    }
    for (int i = 0; i < grouped; ++i)
        sources.at(edit.index + i).group = group;
}

void adoptOrphans(Sources& sources, std::size_t length)
{
    constexpr int none = -1;
    std::vector<int> glyphs(length, none);
    for (int glyph = 0; glyph < sources.getCount(); ++glyph)
        sources.at(glyph).characters.forEach(
            [&](std::size_t character) { glyphs[character] = glyph; });
    CharacterUnion characters;
    for (std::size_t start = 0, end = 0; start < length && sources.getCount() > 0;
         start = end + 1) {
        // A run of characters without glyphs goes to the glyph of the character before it, or at
        // the start of the text to that of the one after. If only characters 0 and 1 are missing,
        // the glyph of character 2 adopts both.
        for (end = start; end < length && glyphs[end] == none;)
            ++end;
        if (end == start)
            continue;
        xqGfxIndexSet& adopting = sources.at(glyphs[start > 0 ? start - 1 : end]).characters;
        characters.add(adopting);
        characters.add({start, end - start});
        adopting = characters.take();
    }
}

}

Sources TraceGlyphSources(const EditLog& log, std::u32string_view text)
{
    Sources sources;
    sources.reserve(static_cast<int>(text.size()));
    for (std::size_t i = 0; i < text.size(); ++i)
        sources.append().characters = {i, 1};

    CharacterUnion characters;
    std::uint64_t groups = 0;
    replayEdits(log, sources, 0, 0, [&](const EditRecord& edit) {
        // Returns without replayEdit, because traceReplacement changes the records itself. Groups
        // count from 1, so 0 remains for glyphs that belong to none.
        if (edit.kind == EditKind::replacement)
            return traceReplacement(sources, edit, text, ++groups);
        if (edit.kind == EditKind::ligature) {
            // The components are read before replayEdit changes the buffer, while their indexes
            // still hold.
            for (const int component : log.componentsOf(edit))
                characters.add(sources.at(component).characters);
            sources.at(edit.index).characters = characters.take();
        }
        if (edit.kind == EditKind::multiple)
            sources.at(edit.index).isOneOfSeveral = true;
        replayEdit(log, edit, sources);
    });
    adoptOrphans(sources, text.size());
    return sources;
}

}
