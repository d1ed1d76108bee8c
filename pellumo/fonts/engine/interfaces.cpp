/*
 * Offers the font engine to its clients as tables of function pointers, which
 * findFontEngineInterface finds by name. The entries cast opaque handles to the classes behind
 * them and pass the call on, so a handle must be one that this engine made. On the usual path a
 * client takes a font from the font set, joins it with an encoding and a matrix into an instance,
 * and asks that for the glyphs and widths of its bytes. Translators turn bytes of one encoding
 * into another, and text objects keep finished runs of glyphs. installFontEngineTable links these
 * fonts to those for page contents.
 */
#include "pellumo/fonts/engine/interfaces.h"

#include "pellumo/api/pdf_edit_private.h"
#include "pellumo/api/text_meaning.h"
#include "pellumo/core/tables.h"
#include "pellumo/fonts/code_space.h"
#include "pellumo/fonts/engine/engine_instance.h"
#include "pellumo/fonts/engine/errors.h"
#include "pellumo/fonts/engine/font_names.h"
#include "pellumo/fonts/engine/font_set.h"
#include "pellumo/fonts/engine/glyph_outlines.h"

#include <algorithm>
#include <utility>

// The include below reads both macros, so they must be defined before it.
#define PELU_TABLE_TYPE PDFEditPrivateTable
#define PELU_ENTRIES "pellumo/api/entries/PDFEditPrivate.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::fonts {
namespace {

// The name is all that newFromCMap needs to choose an encoding.
struct NamedCMap final : TpxCMapRecord {
    std::string name;
};

// With a font, a translation also fails at a character that the font has no glyph for.
struct Translator final : TpxTranslatorRecord {
    Counted<EngineEncoding> encoding;
    Counted<EngineFont> font; // may be null
};

// Owns copies of what the client passed in. contents and meaning point into the other members, so
// a copy of the whole object would still point into the old one.
struct GlyphText final : TpxTextRecord {
    Counted<TpxFontRecord> font;
    Counted<TpxEncodingRecord> encoding;
    std::vector<TpxRunGlyph> glyphs;
    TpxTextContents contents;
    std::u32string characters;
    std::vector<std::size_t> ends; // none while it has no meaning
    TpxTextMeaning meaning;
};

InstalledFont& sourceOf(TpxFont font)
{
    return EngineFont::of(font).source();
}

// The number of the name is a template argument because an entry of the table gets the font alone.
template <FontNameID id> const char* getNameRecord(TpxFont font)
{
    return EngineFont::of(font).nameRecord(id).c_str();
}

// Raises for an index at or past the end, so a client asks the matching count first.
template <class Item> Item itemAt(const std::vector<Item>& items, std::size_t index, TpxFont font)
{
    if (index >= items.size())
        raiseFontError(font, "the font has no such record");
    return items[index];
}

// These names contain "-UTF16-", so newFromCMap turns each into the UTF-16 encoding. A font
// outside the four collections gives an empty string, not null.
const char* getUnicodeCMapName(TpxFont font)
{
    const std::string& ordering = sourceOf(font).ordering;
    return ordering == "Japan1" ? "UniJIS-UTF16-H"
        : ordering == "CNS1"    ? "UniCNS-UTF16-H"
        : ordering == "GB1"     ? "UniGB-UTF16-H"
        : ordering == "Korea1"  ? "UniKS-UTF16-H"
                                : "";
}

// A client owes one Release for what a New or Find entry gave it. What a Get entry gave is only
// lent, and needs an AddRef to be kept longer than its owner.
TpxBaseInterface base{
    .AddRef = [](TpxObject object) { ++object->references; },
    .Release = [](TpxObject object) { Uncount{}(object); },
};

// The entries read either the engine's font or, through sourceOf, the installed font behind it.
// Parameters without a name have no effect: GetFamilyName gives the same text whatever number
// comes with the font.
TpxFontDictInterface fontDict{
    .GetFontName = [](TpxFont font) { return EngineFont::of(font).name(); },
    .GetFamilyName = [](TpxFont font, std::int32_t) { return sourceOf(font).family.c_str(); },
    .GetFullName = [](TpxFont font, std::int32_t) { return sourceOf(font).fullName.c_str(); },
    .GetStyleName = [](TpxFont font) { return EngineFont::of(font).styleName(); },
    .GetPlatformMenuName
    = [](TpxFont font, std::int32_t, std::int32_t) { return sourceOf(font).menuFamily.c_str(); },
    .GetCopyrightString = getNameRecord<copyrightName>,
    .GetTrademarkString = getNameRecord<trademarkName>,
    .GetLicenseDescription = getNameRecord<licenseName>,
    .GetStyle = [](TpxFont font) -> std::uint32_t {
        // A false flag multiplies its bit to 0, so a bold upright font gives tpxBold alone.
        return sourceOf(font).isMenuBold * tpxBold | sourceOf(font).italic * tpxItalic;
    },
    .GetSyntheticStyle = [](TpxFont) { return 0U; }, // no font is slanted or thickened here
    .GetWeight = [](TpxFont font) { return sourceOf(font).weight; },
    .GetFontTechnology = [](TpxFont font) { return EngineFont::of(font).technology(); },
    .GetFontType = [](TpxFont font) { return EngineFont::of(font).type(); },
    .IsCFF =
        [](TpxFont font) {
            const FontProgram program = programKindOf(EngineFont::of(font).face());
            return program == FontProgram::cff || program == FontProgram::cidCff;
        },
    .WasEmbedded = [](TpxFont font) { return EngineFont::of(font).isEmbedded(); },
    .GetPermissions = [](TpxFont font) { return EngineFont::of(font).permissions(); },
    .GetNumCodePages = [](TpxFont font) { return EngineFont::of(font).codePages().size(); },
    .GetNthCodePage
    = [](TpxFont font, std::size_t i) { return itemAt(EngineFont::of(font).codePages(), i, font); },
    .GetWritingScript =
        [](TpxFont font) {
            // The first code page speaks for the whole font.
            const auto& pages = EngineFont::of(font).codePages();
            return pages.empty() ? tpxNone : pages.front().script;
        },
    .GetUnicodeCMapNameAsATCComponent = getUnicodeCMapName,
    .GetNumAvailablecmaps = [](TpxFont font) { return EngineFont::of(font).cmaps().size(); },
    .GetNthAvailablecmap
    = [](TpxFont font, std::size_t i) { return itemAt(EngineFont::of(font).cmaps(), i, font); },
    .EnumerateVariationSelectors =
        [](TpxFont font, char32_t character, void (*visit)(char32_t, void*), void* clientData) {
            // clientData goes back to the client untouched, so that visit can find its own state.
            for (const char32_t selector : EngineFont::of(font).variationSelectors(character))
                visit(selector, clientData);
        },
    .GetNumGlyphs = [](TpxFont font) { return EngineFont::of(font).glyphCount(); },
    .GetNotdefGlyphID = [](TpxFont) { return TpxGlyphID{0}; }, // FreeType moves it there
    .GetHorizontalMetrics = [](TpxFont font) { return EngineFont::of(font).horizontalMetrics(); },
    .GetFontBBox = [](TpxFont font) { return EngineFont::of(font).fontBox(); },
    .HasFeature =
        [](TpxFont font, OpenTypeTag feature, OpenTypeTag script, OpenTypeTag language) {
            return EngineFont::of(font).layout().hasFeature(feature, script, language);
        },
};

// Null for an encoding other than these four. newFontInstance and newTranslator accept that null
// and answer null in turn.
TpxEncoding newFromPreDefEncoding(TpxPredefinedEncoding which)
{
    using enum TpxPredefinedEncoding;
    return which == builtIn || which == ucs2 || which == utf16 || which == utf16LittleEndian
        ? new EngineEncoding{which}
        : nullptr;
}

// The host's CMaps are code spaces only: it takes a Unicode one to know what a code means.
TpxEncoding newFromCMap(TpxCMap cmap)
{
    // The cast holds because findCMap makes a NamedCMap for each CMap it gives out.
    // "UniJIS-UTF16-H" leads to utf16 and "UniGB-UCS2-H" to ucs2; a name with neither part raises
    // an error instead of giving null.
    const std::string& name = static_cast<NamedCMap*>(cmap)->name;
    if (name.find("-UTF16-") != name.npos)
        return newFromPreDefEncoding(TpxPredefinedEncoding::utf16);
    if (name.find("-UCS2-") != name.npos)
        return newFromPreDefEncoding(TpxPredefinedEncoding::ucs2);
    raiseNamedError(TpxErrorID::cmap, name, "its codes are not those of Unicode");
}

TpxEncodingInterface encodings{
    .NewFromPreDefEncoding = newFromPreDefEncoding,
    .NewFromCodePage = [](std::int32_t codePage) -> TpxEncoding {
        // The added reference lets the client release this encoding just like those made with new.
        return hold(EngineEncoding::ofCodePage(codePage)).release();
    },
    .NewFromCMapNumber =
        [](std::int32_t number) {
            using enum TpxPredefinedEncoding;
            // A number other than 13 and 3 becomes none, which gives null.
            return newFromPreDefEncoding(number == 13 ? utf16LittleEndian
                    : number == 3                     ? builtIn
                                                      : none);
        },
    .NewFromTpxCMap = newFromCMap,
    .NewFromcmap
    = [](std::int32_t platform, std::int32_t encoding, std::int32_t, std::int32_t) -> TpxEncoding {
        // The first two numbers alone choose the subtable.
        return new EngineEncoding{EngineEncoding::Subtable{platform, encoding}};
    },
    .GetWhichPreDefined = [](TpxEncoding one) { return EngineEncoding::of(one).predefined; },
    .GetCodePage = [](TpxEncoding one) { return EngineEncoding::of(one).codePage; },
};

// Null for a missing font or encoding, so the result of a failed lookup can be passed straight in.
// The matrix is copied and must not be null once both are there. The instance holds its font and
// encoding, so the client may release its own references at once.
TpxInstance newFontInstance(
    TpxFont font, const TpxMatrix* matrix, TpxDirection direction, TpxEncoding encoding)
{
    if (!font || !encoding)
        return nullptr;
    auto* instance = new EngineInstance;
    instance->font = hold(&EngineFont::of(font));
    instance->matrix = *matrix;
    instance->direction = direction;
    instance->encoding = hold(&EngineEncoding::of(encoding));
    return instance;
}

// takeGlyph cuts the character off the front of the view, so the loss in size is what was
// consumed: 5 bytes with 3 left over make 2. The client moves on by that many to reach the next
// character.
TpxGlyphID getGlyphID(TpxInstance instance, const char* bytes, std::size_t size,
    std::size_t* consumed, std::uint32_t flags)
{
    std::string_view rest{bytes, size};
    const TpxGlyphID glyph
        = EngineInstance::of(instance).takeGlyph(rest, flags & tpxWithVariations);
    *consumed = size - rest.size();
    return glyph;
}

// Adds up characters by their length and looks up no glyph. The loop ends because a read takes at
// least one byte off, a rule that EngineEncoding::read must keep.
std::size_t getNumGlyphIDs(TpxInstance instance, const char* bytes, std::size_t size)
{
    std::size_t count = 0;
    for (std::string_view rest{bytes, size}; !rest.empty(); ++count)
        rest.remove_prefix(EngineInstance::of(instance).encoding->read(rest).length);
    return count;
}

// The client makes run as long as getNumGlyphIDs says for the same bytes. Only the glyph member of
// an item is set; the others keep their values.
void getGlyphIDs(TpxInstance instance, const char* bytes, std::size_t size, TpxRunGlyph* run)
{
    for (std::string_view rest{bytes, size}; !rest.empty(); ++run)
        run->glyph = EngineInstance::of(instance).takeGlyph(rest);
}

// The features work in the order given, each on the glyph that the one before left, so another
// order can give another glyph. The script is fixed to DFLT. The answer compares only the first
// glyph with the last: a chain that leads back to its start counts as no change.
bool applyFeatures(TpxInstance instance, TpxGlyphID* glyph, const OpenTypeTag* features,
    std::size_t count, OpenTypeTag language)
{
    OpenTypeLayout& layout = EngineInstance::of(instance).font->layout();
    const TpxGlyphID before = *glyph;
    for (const OpenTypeTag feature : std::span{features, count})
        *glyph = layout.substituteGlyph(*glyph, feature, "DFLT"_tag, language);
    return *glyph != before;
}

TpxFontInstanceInterface instances{
    .NewFontInstance = newFontInstance,
    .GetFont = [](TpxInstance one) -> TpxFont { return EngineInstance::of(one).font.get(); },
    .GetEncoding
    = [](TpxInstance one) -> TpxEncoding { return EngineInstance::of(one).encoding.get(); },
    .GetGlyphID = getGlyphID,
    .GetNumGlyphIDs = getNumGlyphIDs,
    .GetGlyphIDs = getGlyphIDs,
    .GetWidth
    = [](TpxInstance one, TpxGlyphID glyph) { return EngineInstance::of(one).advance(glyph); },
    .GetBBox = [](TpxInstance one, TpxGlyphID glyph) { return EngineInstance::of(one).box(glyph); },
    .ApplyFeatures = applyFeatures,
};

// Without a font the translation looks at characters only; without an encoding there is no
// translator.
TpxTranslator newTranslator(TpxEncoding encoding, TpxFont font)
{
    if (!encoding)
        return nullptr;
    auto* translator = new Translator;
    translator->encoding = hold(&EngineEncoding::of(encoding));
    translator->font = hold(static_cast<EngineFont*>(font));
    return translator;
}

// All or nothing: the result grows in a string of its own and reaches output only when the whole
// text is done. room is the capacity on entry and the number of bytes written on return, 0 after a
// failure. With room for 4 bytes, a third character of two bytes makes 6, so the call fails and
// output stays untouched.
bool translateEncoding(TpxTranslator handle, TpxEncoding target, const char* bytes,
    std::size_t size, char* output, std::size_t* room, std::uint32_t)
{
    const auto& translator = *static_cast<Translator*>(handle);
    std::string result;
    for (std::string_view rest{bytes, size}; !rest.empty();) {
        const auto [character, length] = translator.encoding->read(rest);
        rest.remove_prefix(length);
        // The first test must stay first, since the others read the character.
        if (!character || (translator.font && !translator.font->glyphOfCharacter(*character))
            || !EngineEncoding::of(target).write(*character, result) || result.size() > *room) {
            *room = 0;
            return false;
        }
    }
    *room = result.copy(output, result.size());
    return true;
}

// Unlike translateEncoding, this keeps what it has done when it has to stop. size and room bring
// in the lengths, are set to 0 and then count the bytes read and written. After noRoom the client
// can empty its output and go on from bytes + *size.
TpxConversion convertText(TpxEncoding source, const char* bytes, std::size_t* size,
    TpxEncoding target, char* output, std::size_t* room)
{
    const std::string_view text{bytes, std::exchange(*size, 0)};
    const std::size_t capacity = std::exchange(*room, 0);
    // code holds one character at a time and is cleared after each round, so a character is
    // written whole or not at all.
    for (std::string code; *size < text.size(); code.clear()) {
        const auto [character, length] = EngineEncoding::of(source).read(text.substr(*size));
        if (!character || !EngineEncoding::of(target).write(*character, code))
            return TpxConversion::impossible;
        // *room never passes capacity, so the difference can't wrap around. With a capacity of 5
        // and 4 bytes written, a code of two bytes is refused.
        if (code.size() > capacity - *room)
            return TpxConversion::noRoom;
        *room += code.copy(output + *room, code.size());
        *size += length;
    }
    return TpxConversion::done;
}

TpxTranslatorInterface translators{
    .NewTranslator = newTranslator,
    .TranslateEncoding = translateEncoding,
    .ConvertText = convertText,
};

FontSet& setOf(TpxFontSet set)
{
    return *static_cast<FontSet*>(set);
}

// The name must be that of a known code space, although only the name is kept.
TpxCMap findCMap(TpxFontSet, const char* name)
{
    if (!CodeSpace::named(name).exists())
        return nullptr;
    auto* cmap = new NamedCMap;
    cmap->name = name;
    return cmap;
}

// The technology must match too: a font of the right name but another technology gives null.
TpxFont findFont(TpxFontSet set, const char* name, TpxTechnology technology)
{
    EngineFont* font = setOf(set).findByName(name);
    return font && font->technology() == technology ? hold(font).release() : nullptr;
}

TpxFontSetInterface fontSets{
    .GetDefaultFontSet = []() -> TpxFontSet { return &FontSet::shared(); },
    .FindCMap = findCMap,
    .FindFont = findFont,
    .FindFamilyFont
    = [](TpxFontSet set, const char* family, std::int32_t weight, bool italic) -> TpxFont {
        return hold(setOf(set).findByFamily(family, weight, italic)).release();
    },
    .FindScriptFont = [](TpxFontSet set, std::int32_t script) -> TpxFont {
        return hold(setOf(set).findForScript(script)).release();
    },
    .FindCharacterFont = [](TpxFontSet set, char32_t character) -> TpxFont {
        // The search runs over the installed fonts and gives one of those; findInstalled then
        // leads to the engine's font for it. Either step may find nothing, and the answer is then
        // null.
        const InstalledFont* font = findInstalledFontWith(character);
        return hold(font ? setOf(set).findInstalled(*font) : nullptr).release();
    },
    .GetNumFonts = [](TpxFontSet set) { return setOf(set).fonts().size(); },
    .GetNthFont = [](TpxFontSet set, std::size_t index) -> TpxFont {
        // Lent, unlike the fonts from the Find entries, so the client must not release it. An
        // index past the end gives null.
        const auto& fonts = setOf(set).fonts();
        return index < fonts.size() ? fonts[index].get() : nullptr;
    },
};

// contents is copied whole and then its glyph pointer is turned to the text's own array, because
// the client's array need not outlive the call. The unique_ptr frees the text if copying the
// glyphs throws.
TpxText newText(const TpxTextContents* contents)
{
    auto text = std::make_unique<GlyphText>();
    text->font = hold(contents->font);
    text->encoding = hold(contents->encoding);
    text->glyphs.assign(contents->glyphs, contents->glyphs + contents->count);
    text->contents = *contents;
    text->contents.glyphs = text->glyphs.data();
    return text.release();
}

TpxNewTextInterface texts{
    .NewText = newText,
    .GetContents = [](TpxText text) -> const TpxTextContents* {
        return &static_cast<GlyphText*>(text)->contents;
    },
};

TpxTextMeaningInterface meanings{
    .SetMeaning =
        [](TpxText text, const TpxTextMeaning* meaning) {
            // meaning->ends must have one entry for each glyph of the text.
            auto& own = *static_cast<GlyphText*>(text);
            own.ends.assign(meaning->ends, meaning->ends + own.glyphs.size());
            // The number of characters isn't passed in; it is the greatest end, leaving out glyphs
            // marked asFontSays. Ends of 1, asFontSays and 3 give a length of 3.
            std::size_t length = 0;
            for (const std::size_t end : own.ends)
                length = end == TpxTextMeaning::asFontSays ? length : std::max(length, end);
            own.characters.assign(meaning->characters, length);
            // Set last, because the assignments above may move both buffers.
            own.meaning = {own.characters.data(), own.ends.data()};
        },
    .GetMeaning = [](TpxText text) -> const TpxTextMeaning* {
        const auto& own = *static_cast<GlyphText*>(text);
        // A text without glyphs has no ends either, so it gives null even after SetMeaning.
        return own.ends.empty() ? nullptr : &own.meaning;
    },
};

TpxLayoutInterface layouts{
    .LayOut
    = [](TpxFont font, const TpxLayoutRequest& request,
          TpxLayoutCallbacks& run) { return EngineFont::of(font).layout().layOut(request, run); },
    .GetGlyphClasses =
        [](TpxFont font, const std::uint32_t* glyphs, std::size_t count,
            TpxGlyphClassValue* classes) {
            const OpenTypeLayout& layout = EngineFont::of(font).layout();
            // For a font without glyph classes the loop doesn't start: classes is left as it was
            // and the answer is false.
            for (std::size_t i = 0; i < count && layout.hasGlyphClasses(); ++i)
                classes[i] = layout.glyphClass(glyphs[i]);
            return layout.hasGlyphClasses();
        },
    .GetFeatureTags =
        [](TpxFont font, OpenTypeTag script, OpenTypeTag language, OpenTypeTag* tags,
            std::size_t room) {
            const auto all = EngineFont::of(font).layout().featureTags(script, language);
            // Copies what fits but returns the full count. A client can call with a room of 0 to
            // learn the size and again with an array that is large enough.
            std::copy_n(all.begin(), std::min(all.size(), room), tags);
            return all.size();
        },
};

TpxGlyphPathInterface paths{
    .GetGlyphPath =
        [](TpxFont font, TpxGlyphID glyph, const TpxMatrix* matrix, TpxPathStep* steps,
            std::size_t room) {
            // Counts as GetFeatureTags does, but reads the outline anew on each call and raises
            // for a glyph that can't be read.
            const auto all = readGlyphOutline(EngineFont::of(font), glyph, *matrix);
            std::copy_n(all.begin(), std::min(all.size(), room), steps);
            return all.size();
        },
};

}

// Compares with the name that each table carries. A new table must be listed here too, or no
// client can find it. The tables are globals, so the pointer stays good.
void* findFontEngineInterface(std::string_view name)
{
    const std::pair<std::string_view, void*> interfaces[] = {{base.name, &base},
        {fontDict.name, &fontDict}, {encodings.name, &encodings}, {instances.name, &instances},
        {translators.name, &translators}, {fontSets.name, &fontSets}, {texts.name, &texts},
        {meanings.name, &meanings}, {layouts.name, &layouts}, {paths.name, &paths}};
    for (const auto& [itsName, routines] : interfaces)
        if (itsName == name)
            return routines;
    return nullptr;
}

void installFontEngineTable()
{
    TableBuilder<PDFEditPrivateTable> table{0x80000};
    table.set(PDFEditPrivate.getFontEngine, fontSets.GetDefaultFontSet);
    // Lends the set's font, or gives null when the set has a different font under that name.
    table.set(PDFEditPrivate.getSystemFontEngineFont, [](SysFont font) -> TpxFont {
        return FontSet::shared().findInstalled(*static_cast<InstalledFont*>(font));
    });
    // The client gets a reference of its own here, while getSystemFontEngineFont only lends.
    table.set(PDFEditPrivate.sysFontFromEngineFont,
        [](TpxFont font) -> SysFont { return hold(&sourceOf(font)).release(); });
    table.set(PDFEditPrivate.contentFontFromEngineFont,
        [](TpxFont font) { return EngineFont::of(font).contentFont(); });
}

}
