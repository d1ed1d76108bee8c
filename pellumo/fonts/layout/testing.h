/*
 * Lets OpenTypeLayout run over a plain vector of glyphs, with tables copied from a HarfBuzz face.
 * layOut hands the engine the run's length and the object itself, and the callbacks then change
 * the items in place. Multiple substitutions and ligatures can change the vector's length, so
 * later indices must count from the new state.
 */
#pragma once

#include "pellumo/fonts/layout/opentype_layout.h"

#include <hb.h>

#include <string>
#include <vector>

namespace pellumo::fonts {

inline OpenTypeLayout::Tables readLayoutTables(hb_face_t* face)
{
    const auto read = [&](OpenTypeTag tag) {
        hb_blob_t* blob = hb_face_reference_table(face, tag);
        unsigned size = 0;
        const char* data = hb_blob_get_data(blob, &size);
        // The bytes are copied before the blob's reference is given up, as the data belongs to the
        // blob.
        std::string bytes = size ? std::string(data, size) : std::string();
        hb_blob_destroy(blob);
        return bytes;
    };
    return {read("GDEF"_tag), read("GSUB"_tag), read("GPOS"_tag)};
}

// The plainest owner of a run, left to right. An index outside the run throws.
class PlainRun final : public TpxLayoutCallbacks {
public:
    static constexpr OpenTypeTag latin = "latn"_tag;
    static constexpr OpenTypeTag defaultLanguage = "dflt"_tag;

    struct Item {
        std::uint32_t glyph;
        TpxLayoutPoint offset;
        float extraAdvance = 0;
        int attachedTo = -1;
        int component = 99; // the last one, unless a ligature was formed over it
    };

    bool layOut(OpenTypeLayout& layout, TpxLayoutStage stage, std::span<const OpenTypeTag> features,
        OpenTypeTag script = latin, OpenTypeTag language = defaultLanguage)
    {
        return layout.layOut(
            {stage, script, language, features, static_cast<int>(items.size())}, *this);
    }

    std::uint32_t glyph(int index) override { return items.at(index).glyph; }
    void substitute(int index, std::uint32_t glyph) override { items.at(index).glyph = glyph; }
    void substituteMultiple(int index, std::span<const std::uint32_t> glyphs) override
    {
        // at() checks the index before erase, which checks nothing. Each new glyph inherits the
        // old item's other fields, and an empty list just removes the item.
        const Item old = items.at(index);
        items.insert(items.erase(items.begin() + index), glyphs.size(), old);
        for (const std::uint32_t glyph : glyphs)
            substitute(index++, glyph);
    }
    void ligate(int start, int end, std::uint32_t glyph) override
    {
        // With start 2 and end 5, item 4 takes the glyph and items 2 and 3 go, so the ligature
        // lands at 2 with the other fields of item 4.
        substitute(end - 1, glyph);
        items.erase(items.begin() + start, items.begin() + end - 1);
    }
    void ligateListed(std::span<const int> indices, std::uint32_t glyph) override
    {
        substitute(indices.back(), glyph);
        // Goes backwards so that erasing leaves the earlier indices valid. For indices 2, 4, 7 the
        // skipped items 5 and 6 get component 1, and item 3 gets 0.
        for (int k = static_cast<int>(indices.size()) - 1; k > 0; --k) {
            for (int between = indices[k - 1] + 1; between < indices[k]; ++between)
                items.at(between).component = k - 1;
            items.erase(items.begin() + indices[k]);
        }
        substitute(indices.front(), glyph);
    }
    int glyphClass(int index) override { return items.at(index).component; }
    int featureValue(int, int) override { return value; }
    void adjust(int index, TpxLayoutPoint placement, TpxLayoutPoint advance) override
    {
        Item& item = items.at(index);
        item.offset = {item.offset.x + placement.x, item.offset.y + placement.y};
        item.extraAdvance += advance.x;
    }
    void attach(
        int staying, int moving, bool, bool, TpxLayoutPoint to, TpxLayoutPoint from) override
    {

        items.at(moving).attachedTo = staying;
        // Replaces whatever adjust had added: to (300, 700) and from (100, 0) give (200, 700).
        items.at(moving).offset = {to.x - from.x, to.y - from.y};
    }
    bool isInRange(int from, int to, std::span<const int>) override
    {
        return from >= first && to <= last;
    }

    std::vector<Item> items;
    int value = -1;
    // Both ends are inclusive.
    int first = 0;
    int last = 1 << 30;
};

}
