/*
 * Makes the tiling patterns with which areas are hatched, from a small table of drawing
 * instructions. MakeBuiltInPattern finds the row for a name, has newPattern build the stream, and
 * puts it into the resources under that name, where LookupPattern finds it. It doesn't look for an
 * existing one first, so a caller who wants to reuse a pattern asks LookupPattern before.
 */
#include "forms/fields/base/fill_patterns.h"

#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace {

struct BuiltInPattern {
    CachedAtom name;
    int width, height; // of the box
    // A step larger than the box leaves a gap: rows of squiggly are 13 apart with a box 12 high.
    int xStep, yStep;
    std::string_view content;
};

// The strokes of the hatches run past the box, which clips them, so that they join from tile to
// tile. The line of vhatch goes from -2 to 4 in a box 2 high.
BuiltInPattern patterns[] = {
    {{"squiggly"}, 10, 12, 10, 13, "q 1 i  1 J 1 j 1 w 10 M []0 d 0 1 m 5 11 l 10 1 l S Q "},
    {{"nehatch"}, 2, 2, 2, 2,
        "q 1 i  1 J 1 j 0.25 w 10 M []0 d -4 -4 m 6 6 l -2 -4 m 8 6 l -6 -4 m 4 6 l S Q "},
    {{"nwhatch"}, 2, 2, 2, 2,
        "q 1 i  1 J 1 j 0.25 w 10 M []0 d 6 -4 m -4 6 l 8 -4 m -2 6 l 4 -4 m -6 6 l S Q "},
    {{"vhatch"}, 2, 2, 2, 2, "q 1 i  1 J 1 j 0.25 w 10 M []0 d 1 -2 m 1 4 l S Q "},
    {{"hhatch"}, 2, 2, 2, 2, "q 1 i  1 J 1 j 0.25 w 10 M []0 d -2 1 m 4 1 l S Q "},
};

CosObj newPattern(CosDoc document, const BuiltInPattern& pattern)
{
    const ByteStream source = PeluSupport.openMemoryReadStream(
        pattern.content.data(), static_cast<std::uint32_t>(pattern.content.size()));
    CosObj stream = nullptr;
    // The error is held back until the source is closed, which would otherwise stay open.
    const std::int32_t error = tryHost([&] {
        stream = Cos.newStream(document, true, source, 0, true, Cos.getNullObject(),
            Cos.getNullObject(), static_cast<std::int64_t>(pattern.content.size()));
    });
    PeluSupport.closeStream(source);
    if (error)
        raiseHostError(error);

    const auto putInteger = [&](Atom key, int value) {
        Cos.putDictEntry(stream, key, Cos.newInteger(document, false, value));
    };
    Cos.putDictEntry(stream, "Type"_atom, Cos.newName(document, false, "Pattern"_atom));
    putInteger("PatternType"_atom, 1);
    // Uncoloured: the content sets no colour, and whoever paints with the pattern names one.
    putInteger("PaintType"_atom, 2);
    putInteger("TilingType"_atom, 3);
    Cos.putDictEntry(
        stream, "XStep"_atom, Cos.newFixed(document, false, fixedFromInt(pattern.xStep)));
    Cos.putDictEntry(
        stream, "YStep"_atom, Cos.newFixed(document, false, fixedFromInt(pattern.yStep)));
    PutRectEntry(
        stream, "BBox"_atom, {0, fixedFromInt(pattern.height), fixedFromInt(pattern.width), 0});
    CosObj procSets
        = GetOrCreateArrayEntry(GetOrCreateDictEntry(stream, "Resources"_atom), "ProcSet"_atom);
    Cos.insertArrayItem(procSets, 0, Cos.newName(document, false, "PDF"_atom));
    return stream;
}

}

CosObj LookupPattern(CosObj resources, Atom name)
{
    const CosObj known = Cos.getDictEntry(resources, "Pattern"_atom);
    return IsDict(known) ? Cos.getDictEntry(known, name) : Cos.getNullObject();
}

CosObj MakeBuiltInPattern(CosObj resources, Atom name)
{
    const auto pattern = std::find_if(std::begin(patterns), std::end(patterns),
        [&](BuiltInPattern& candidate) { return candidate.name == name; });
    // Comes before the Pattern dictionary is made, so an unknown name leaves the resources as they
    // were.
    if (pattern == std::end(patterns))
        return Cos.getNullObject();
    CosObj stream = Cos.getNullObject();
    const std::int32_t error = tryHost([&] {
        stream = newPattern(Cos.getObjectDoc(resources), *pattern);
        Cos.putDictEntry(GetOrCreateDictEntry(resources, "Pattern"_atom), name, stream);
    });
    // The stream may exist although putting it into the resources failed, so the error decides.
    return error ? Cos.getNullObject() : stream;
}
