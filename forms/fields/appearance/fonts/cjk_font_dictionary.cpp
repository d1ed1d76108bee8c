/*
 * Turns a font dictionary into a composite (Type0) font for Chinese, Japanese or Korean, with all
 * values taken from tables. The kind and the base font choose a row of cjkFonts, and the kind
 * alone a row of collections. From these an ObjectWriter builds the parts from the inside out:
 * descriptor and widths go into the descendant font, which goes into the dictionary of the caller.
 * Everything is created in the document that this dictionary belongs to.
 */
#include "forms/fields/appearance/fonts/cjk_font_dictionary.h"

#include "forms/util/pdf/pdf_objects.h"

#include <initializer_list>
#include <span>
#include <string_view>

namespace {

// One width for the characters from `first` to `last`, both included, in thousandths of the font
// size. A single character has the same number in both.
struct CIDWidths {
    std::int16_t first, last;
    std::int16_t width;
};

#include "forms/fields/appearance/fonts/cjk_font_widths.inc"

// Who keeps the character collections.
constexpr std::string_view collectionRegistry = "Adobe";

// What the fonts of one kind share: the CMap from text codes to character numbers, and the
// collection that these numbers belong to. The CMap and the collection must fit each other, or
// codes would lead to the wrong glyphs.
struct CollectionOfKind {
    FontKind kind;
    const char* cmap;
    std::string_view ordering;
    std::int32_t supplement;
};

// The CMaps read strings as UTF-16 and are for horizontal writing. AddCJKFontEntries uses the row
// it finds without a check, so a kind that gets there needs a row here.
constexpr CollectionOfKind collections[] = {
    {FontKind::japanese, "UniJIS-UTF16-H", "Japan1", 2},
    {FontKind::traditionalChinese, "UniCNS-UTF16-H", "CNS1", 0},
    {FontKind::simplifiedChinese, "UniGB-UTF16-H", "GB1", 2},
    {FontKind::korean, "UniKS-UTF16-H", "Korea1", 1},
};

// `baseFont` serves for the search alone, while `name` is what gets written: the row found by
// "HeiseiMin-W3-UniJIS-UCS2-H" writes "HeiseiMin-W3". The measures are in thousandths of the font
// size.
struct CJKFont {
    FontKind kind;
    CachedAtom baseFont;
    const char* name;
    std::int32_t ascent, capHeight, descent, flags, stemV, xHeight;
    // Left, bottom, right and top, the order that FontBBox has.
    std::int32_t box[4];
    // Has zeros among its bytes, so the table needs literals that know their length; a plain C
    // string would end at the first zero. Empty for fonts without such a record.
    std::string_view panose;
    std::span<const CIDWidths> widths;
};

using namespace std::string_view_literals;

// The last font of a kind stands in for others of it.
CJKFont cjkFonts[] = {
    {FontKind::japanese, {"HeiseiKakuGo-W5-UniJIS-UCS2-H"}, "HeiseiKakuGo-W5", 752, 737, -221, 4,
        114, 553, {-92, -250, 1010, 922}, "\x08\x01\x02\x0B\x06\0\0\0\0\0\0\0"sv, widthsOfKaGo},
    {FontKind::japanese, {"HeiseiMin-W3-UniJIS-UCS2-H"}, "HeiseiMin-W3", 723, 709, -241, 6, 69, 450,
        {-123, -257, 1001, 910}, "\x01\x05\x02\x02\x04\0\0\0\0\0\0\0"sv, widthsOfKaMi},
    {FontKind::traditionalChinese, {"MSung-Light-UniCNS-UCS2-H"}, "MSung-Light", 752, 737, -271, 6,
        58, 553, {-160, -249, 1015, 888}, {}, widthsOfMSun},
    {FontKind::traditionalChinese, {"MHei-Medium-UniCNS-UCS2-H"}, "MHei-Medium", 752, 737, -271, 6,
        58, 553, {-45, -250, 1015, 887}, {}, widthsOfMHei},
    {FontKind::simplifiedChinese, {"STSong-Light-UniGB-UCS2-H"}, "STSong-Light", 752, 737, -271, 6,
        58, 553, {-25, -254, 1000, 880}, {}, widthsOfSTSo},
    {FontKind::korean, {"HYSMyeongJo-Medium-UniKS-UCS2-H"}, "HYSMyeongJo-Medium", 752, 737, -271, 6,
        58, 553, {0, -148, 1001, 880}, {}, widthsOfHySm},
    {FontKind::korean, {"HYGoThic-Medium-UniKS-UCS2-H"}, "HYGoThic-Medium", 752, 737, -271, 6, 58,
        553, {-6, -145, 1003, 880}, {}, widthsOfHyGo},
};

// Goes on replacing the row found until one has the right base font.
// "HeiseiKakuGo-W5-UniJIS-UCS2-H" stops at the first row, while an unknown Japanese name runs on
// to HeiseiMin-W3. The kind must have a row, or the null pointer would be dereferenced;
// newAliasFont keeps Latin and symbol fonts away for that.
CJKFont& findFont(FontKind kind, Atom baseFont)
{
    CJKFont* found = nullptr;
    for (CJKFont& font : cjkFonts)
        if (font.kind == kind && (!found || found->baseFont != baseFont))
            found = &font;
    return *found;
}

// Direct objects of one document, put where they belong.
class ObjectWriter {
public:
    explicit ObjectWriter(CosDoc document)
        : document_{document}
    {
    }

    CosObj name(const char* text) const { return Cos.newNameFromString(document_, false, text); }
    CosObj integer(std::int32_t value) const { return Cos.newInteger(document_, false, value); }
    // Passes the length along, because the bytes may contain zeros.
    CosObj string(std::string_view bytes) const
    {
        return Cos.newString(
            document_, false, bytes.data(), static_cast<std::int32_t>(bytes.size()));
    }
    CosObj array(std::initializer_list<CosObj> items) const
    {
        const CosObj array
            = Cos.newArray(document_, false, static_cast<std::int32_t>(items.size()));
        // Inserting at the length reached so far appends, which keeps the order of the list.
        for (const CosObj item : items)
            Cos.insertArrayItem(array, Cos.getArrayLength(array), item);
        return array;
    }
    CosObj dictionary(std::initializer_list<std::pair<Atom, CosObj>> entries) const
    {
        const CosObj dictionary
            = Cos.newDictionary(document_, false, static_cast<std::int32_t>(entries.size()));
        for (const auto& [key, value] : entries)
            Cos.putDictEntry(dictionary, key, value);
        return dictionary;
    }

private:
    CosDoc document_;
};

// [c [width]] for one character, [first last width] for more.
CosObj widthsArray(const ObjectWriter& write, std::span<const CIDWidths> widths)
{
    const CosObj array = write.array({});
    const auto append
        = [&](CosObj item) { Cos.insertArrayItem(array, Cos.getArrayLength(array), item); };
    // A range from 5 to 5 with width 300 adds 5 [300], and one from 7 to 9 with width 500 adds 7 9
    // 500. A reader tells the two forms apart by whether an array follows the first number.
    for (const CIDWidths& range : widths) {
        append(write.integer(range.first));
        if (range.first == range.last) {
            append(write.array({write.integer(range.width)}));
        } else {
            append(write.integer(range.last));
            append(write.integer(range.width));
        }
    }
    return array;
}

CosObj newDescriptor(const ObjectWriter& write, const CJKFont& font)
{
    const auto number = [&](std::int32_t value) { return write.integer(value); };
    // Goes into the descriptor even when it stays empty for want of a Panose record.
    const CosObj style = write.dictionary({});
    if (!font.panose.empty())
        Cos.putDictEntry(style, "Panose"_atom, write.string(font.panose));
    return write.dictionary({
        {"Type"_atom, write.name("FontDescriptor")},
        {"FontName"_atom, write.name(font.name)},
        {"ItalicAngle"_atom, number(0)},
        {"FontBBox"_atom,
            write.array({number(font.box[0]), number(font.box[1]), number(font.box[2]),
                number(font.box[3])})},
        {"Style"_atom, style},
        {"Ascent"_atom, number(font.ascent)},
        {"CapHeight"_atom, number(font.capHeight)},
        {"Descent"_atom, number(font.descent)},
        {"Flags"_atom, number(font.flags)},
        {"StemV"_atom, number(font.stemV)},
        {"XHeight"_atom, number(font.xHeight)},
    });
}

}

// Sets Subtype, Encoding and DescendantFonts, and leaves the other entries, BaseFont among them,
// to the caller. The kind has to be one of the four in the tables.
void AddCJKFontEntries(CosObj font, FontKind kind, Atom baseFont)
{
    const CJKFont& known = findFont(kind, baseFont);
    const CollectionOfKind& collection
        = *std::ranges::find(collections, kind, &CollectionOfKind::kind);
    const ObjectWriter write{Cos.getObjectDoc(font)};
    // DW is the width of the characters that W doesn't list; 1000 is the full font size, as is
    // usual for ideographs.
    const CosObj descendant = write.dictionary({
        {"Type"_atom, write.name("Font")},
        {"Subtype"_atom, write.name("CIDFontType0")},
        {"BaseFont"_atom, write.name(known.name)},
        {"FontDescriptor"_atom, newDescriptor(write, known)},
        {"CIDSystemInfo"_atom,
            write.dictionary({
                {"Registry"_atom, write.string(collectionRegistry)},
                {"Ordering"_atom, write.string(collection.ordering)},
                {"Supplement"_atom, write.integer(collection.supplement)},
            })},
        {"DW"_atom, write.integer(1000)},
        {"W"_atom, widthsArray(write, known.widths)},
    });
    // The caller's dictionary is changed only from here on, when its parts are complete.
    Cos.putDictEntry(font, "Subtype"_atom, write.name("Type0"));
    Cos.putDictEntry(font, "Encoding"_atom, write.name(collection.cmap));
    Cos.putDictEntry(font, "DescendantFonts"_atom, write.array({descendant}));
}
