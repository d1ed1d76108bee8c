/*
 * Runs the shaping engine in tests on installed fonts. `TestShaper` ties the parts together: it
 * resolves the bidi levels of a text and hands text, levels and style to the engine, which calls
 * back into `TestFonts` for glyphs and layout and into `TestClient` for what a style asks for. The
 * engine's handles are plain pointers to the records defined here, so a record must outlive
 * whatever holds its handle. For comparison, `shapeWithHarfBuzz` shapes a text in the same style
 * without the engine, and `realWords` gathers words to try from the names in ICU.
 */
#pragma once

#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fenlix/fonts/opentype_font.h"
#include "forms/engine/shaping/fonts/font_cache.h"
#include "forms/engine/shaping/glue/layout_context.h"
#include "pellumo/fonts/layout/testing.h"

#include <unicode/locid.h>

#include <cstring>
#include <map>
#include <set>

// A client for the engine, as plain as can be. Characters and outlines are read with HarfBuzz, so
// that a test can hand in layout tables of its own; the lookups are the font engine's.
namespace shaping {

// Owns the HarfBuzz font and the layout built from its tables. Fonts reach the layout callbacks as
// the base type and are cast back to this one, so no other kind of record may be passed there.
struct FontRecord : TpxFontRecord {
    using Tables = pellumo::fonts::OpenTypeLayout::Tables;

    // A name is one of an installed Noto or DejaVu font.
    explicit FontRecord(const std::string& name)
        : family(name)
        , keyName(name + "-Regular")
    {
        const std::string folder = name.starts_with("Noto") ? "noto/" : "dejavu/";
        const std::string path = "/usr/share/fonts/truetype/" + folder + name
            + (name.starts_with("Noto") ? "-Regular.ttf" : ".ttf");
        // HarfBuzz answers a file that it can't read with an empty blob and no error, so a font
        // that isn't installed shows up only later, through glyphs that are missing.
        hb_blob_t* file = hb_blob_create_from_file(path.c_str());
        hb_face_t* face = hb_face_create(file, 0);
        font = hb_font_create(face);
        unitsPerEm = static_cast<float>(hb_face_get_upem(face));
        // The font keeps a reference to the face and the face one to the blob, so both can be let
        // go here.
        hb_face_destroy(face);
        hb_blob_destroy(file);
        // Comes last, because the layout is built from `font` and `unitsPerEm`.
        setTables(ownTables());
    }
    ~FontRecord() override { hb_font_destroy(font); }

    // Reads the tables of the font file afresh, whatever `setTables` was given before. A test can
    // change a few of them and hand them back.
    Tables ownTables() const { return pellumo::fonts::readLayoutTables(hb_font_get_face(font)); }
    // Replaces the whole layout, so references into the old one end here. The HarfBuzz font isn't
    // touched and goes on shaping with the tables of the file.
    void setTables(Tables tables)
    {
        layout.emplace(std::move(tables), static_cast<int>(unitsPerEm),
            static_cast<int>(hb_face_get_glyph_count(hb_font_get_face(font))));
    }
    // Gives 0, the missing glyph, both for characters that the font hasn't and for those listed in
    // `lacks`.
    GlyphID glyphOf(char32_t code) const
    {
        hb_codepoint_t glyph = 0;
        return lacks.find(code) == lacks.npos && hb_font_get_nominal_glyph(font, code, &glyph)
            ? glyph
            : 0;
    }

    std::string family, keyName, styleName = "Regular";
    ScriptCode script = ScriptCode::roman;
    int codePage = 1252;
    hb_font_t* font;
    float unitsPerEm;
    // Characters to be treated as missing. Only `glyphOf` looks here, so HarfBuzz still finds them
    // when it shapes by itself.
    std::u32string lacks;
    // Mutable because a `FontID` points to a const record, and the layout is reached through it.
    mutable std::optional<pellumo::fonts::OpenTypeLayout> layout;
};

// Stands for a font at a size. One is made with `new` for each `createFontInstance` and lives
// until `releaseFontInstance`.
struct FontInstanceRecord {
    FontID font;
    // Points per font unit rather than points: size 10 with 1000 units per em is stored as 0.01.
    PointSize size;
};

// What `TestClient` answers from. A test sets the fields before it shapes, and `TestClient` reads
// most of them back unchanged.
struct StyleRecord {
    FontID font;
    FontID fallback = nullptr;
    float size = 10;
    LanguageCode language = 13;
    bool kerns = true;
    bool ligates = true;
    float tracking = 0;
    float slant = 0;
    DigitSet digits = 1;
    Capitalization capitalization = Capitalization::none;
    ScriptPosition position = ScriptPosition::normal;
    // Answers to `queryAttribute` by key. An entry for "kern" has no effect, since `kerns` decides
    // that one.
    std::map<Tag, float> attributes;
};

// Serves fonts to the engine straight from their records and ignores character maps and encodings.
// The overrides are private, so they are reached through the interface; tests use the public
// fields.
class TestFonts : public IWRFontAccess {
public:
    explicit TestFonts(IWRLockProvider* locks = nullptr)
    {
        context.init(this, nullptr, nullptr, nullptr, locks);
    }
    // Ends the context while the rest of this object, which it calls back into, still exists.
    ~TestFonts() override { context.terminate(); }

    WRFontContextImpl context;
    // A list item is the address of an element here, so the vector mustn't grow or shrink while
    // items are held.
    std::vector<FontID> installed; // null is an item that can't be used
    // Goes up with each list or item handed out and down with each one released, so it is 0 again
    // when all were given back. Font instances aren't counted.
    int unreleased = 0; // lists and items
    // Called with each request before the lookups run, if it is set.
    std::function<void(const LayoutRequest&)> onLayout;

private:
    static pellumo::fonts::OpenTypeLayout& layoutOf(TpxFont font)
    {
        return *static_cast<FontRecord*>(font)->layout;
    }
    // Fills in the classes even when the font has no glyph classes; the return value says whether
    // it has them.
    static bool classesOf(
        FontID font, const GlyphID* glyphs, std::size_t count, TpxGlyphClassValue* classes)
    {
        for (std::size_t i = 0; i < count; ++i)
            classes[i] = font->layout->glyphClass(glyphs[i]);
        return font->layout->hasGlyphClasses();
    }
    template <class Text>
    static Result map(FontID font, Text text, std::span<GlyphID> glyphs, int& count)
    {
        for (count = 0; count < std::ssize(text); ++count)
            glyphs[count]
                = font->glyphOf(std::make_unsigned_t<typename Text::value_type>(text[count]));
        return Result::success;
    }

    FontList getFontList() override { return ++unreleased, reinterpret_cast<FontList>(this); }
    void releaseFontList(FontList) override { --unreleased; }
    int getItemCount(FontList) override { return static_cast<int>(installed.size()); }
    FontListItem getItem(FontList, int index) override
    {
        return ++unreleased, reinterpret_cast<FontListItem>(&installed[index]);
    }
    // Releasing a null item changes nothing in the count.
    void releaseItem(FontListItem item) override { unreleased -= item != nullptr; }
    // An item has one font, or none if its entry in `installed` is null.
    int countItemFonts(FontListItem item) override { return getFontForItem(item, 0) != nullptr; }
    FontID getFontForItem(FontListItem item, int) override
    {
        return *reinterpret_cast<const FontID*>(item);
    }

    FontInstance createFontInstance(FontID font, PointSize size, CMap) override
    {
        return new FontInstanceRecord{font, {size.x / font->unitsPerEm, size.y / font->unitsPerEm}};
    }
    void releaseFontInstance(FontInstance instance) override { delete instance; }
    float getGlyphAdvance(FontInstance instance, GlyphID glyph) override
    {
        // HarfBuzz gives advances in font units here, because no scale is set on the font. With a
        // stored size of 0.01, an advance of 600 becomes 6 points.
        return instance->size.x * hb_font_get_glyph_h_advance(instance->font->font, glyph);
    }
    GlyphBox getGlyphBounds(FontInstance instance, GlyphID glyph) override
    {
        // Stays all zero if the glyph has no extents, which gives an empty box.
        hb_glyph_extents_t box{};
        hb_font_get_glyph_extents(instance->font->font, glyph, &box);
        const auto [x, y] = instance->size;
        // HarfBuzz measures upwards from the baseline and has negative heights, while the engine's
        // y axis grows downwards. With y = 0.01, a bearing of 700 and a height of -710 give -7 for
        // the upper edge and 0.1 for the lower.
        return {x * box.x_bearing, -y * box.y_bearing, x * (box.x_bearing + box.width),
            -y * (box.y_bearing + box.height)};
    }
    // The same for every font, so line heights in tests don't depend on the font file.
    FontMetrics getFontMetrics(FontID) override { return {-0.9f, 0.3f, 0.1f}; }
    std::array<float, 4> getFontMetricsRecord(FontID) override { return {0, 1}; }
    GlyphID getFontMissingGlyph(FontID) override { return 0; }
    std::string getFontName(FontID font) override { return font->family; }
    std::string getFontKeyName(FontID font) override { return font->keyName; }
    std::string getFontFullName(FontID font) override
    {
        return font->family + " " + font->styleName;
    }
    std::string getFontStyleName(FontID font) override { return font->styleName; }
    std::string getFontNameAnsi(FontID font) override { return font->family; }
    std::optional<ScriptCode> getFontNameCode(FontID) override { return std::nullopt; }
    ScriptCode getFontScriptCode(FontID font) override { return font->script; }
    int getFontTechnology(FontID) override { return trueTypeTechnology; }
    int getFontCodePageCount(FontID) override { return 1; }
    int getFontCodePage(FontID font, int) override { return font->codePage; }
    std::uint32_t getFontGlyphCount(FontID font) override
    {
        return hb_face_get_glyph_count(hb_font_get_face(font->font));
    }
    bool getGlyphOutline(FontID, GlyphID, const OutlineCallback&) override { return false; }
    Result mapChars16(
        FontID font, std::string_view bytes, CMap, std::span<GlyphID> glyphs, int& count) override
    {
        return map(font, bytes, glyphs, count);
    }
    Result mapChars32(
        FontID font, std::u32string_view text, CMap, std::span<GlyphID> glyphs, int& count) override
    {
        return map(font, text, glyphs, count);
    }
    Result applyLayout(FontInstance instance, StrikeBuffer& strikes, int first, int& count,
        const LayoutRequest& request) override
    {
        if (onLayout)
            onLayout(request);
        // The layout interface takes a font that isn't const, so the const of the handle is cast
        // away. The records themselves must not be declared const.
        return context_.applyLayout(
            const_cast<FontRecord*>(instance->font), strikes, first, count, request);
    }
    Result getGlyphClasses(FontID font, std::span<const GlyphID> glyphs,
        std::span<TpxGlyphClassValue> classes) override
    {
        return classesOf(font, glyphs.data(), glyphs.size(), classes.data()) ? Result::success
                                                                             : Result::noSuchData;
    }
    bool hasFeature(FontID font, Tag feature, Tag script, Tag language) override
    {
        return font->layout->hasFeature(feature, script, language);
    }
    std::vector<Tag> getFeatureTags(FontID font, Tag script, Tag language) override
    {
        return font->layout->featureTags(script, language);
    }
    CMap getCMap(int) override { return nullptr; }
    CMap getCMapForEncoding(FontID, Encoding) override { return nullptr; }
    void releaseCMap(CMap) override { }
    Encoding getDefaultEncoding() override { return nullptr; }
    Encoding getEncoding(int) override { return nullptr; }
    void releaseEncoding(Encoding) override { }
    std::uint32_t mapCodes(CMap, std::uint32_t) override { return 0; }
    Result convertText(
        CMap, std::string_view, std::size_t&, CMap, std::span<char>, std::size_t&) override
    {
        return Result::notDone;
    }

    // Declared before `context_`, which is built from it.
    TpxLayoutInterface engine_{
        [](TpxFont font, const TpxLayoutRequest& request, TpxLayoutCallbacks& run) {
            return layoutOf(font).layOut(request, run);
        },
        [](TpxFont font, const GlyphID* glyphs, std::size_t count, TpxGlyphClassValue* classes) {
            return classesOf(static_cast<FontRecord*>(font), glyphs, count, classes);
        }};
    OMRATipoxaContext context_{engine_};
};

class TestClient : public FenlixStyleClientControl {
    // Compares font and size alone. Styles that differ only in tracking, slant or features count
    // as the same, and `needsBreak` sees no break between them.
    bool isSameStyle(Style a, Style b) override { return a->font == b->font && a->size == b->size; }
    bool isSameStyleForFont(Style a, Style b) override { return a == b || isSameStyle(a, b); }
    bool canMergeStyles(Style, Style) override { return true; }
    SizedFont getStyleFont(Style style) override
    {
        return {style->font, {style->size, style->size}};
    }
    SizedFont getFallbackFont(Style style) override
    {
        return {style->fallback, {style->size, style->size}};
    }
    LanguageCode getLanguageCode(Style style) override { return style->language; }
    int getFeatureCount(Style) override { return 1; }
    StyleFeature getFeature(Style, int) override { return {"rlig"_tag, featureOn}; }
    float getTracking(Style style) override { return style->tracking; }
    bool allowsKerning(Style style, FontID) override { return style->kerns; }
    Offset kernPair(Style, GlyphID, Style, GlyphID, bool, FontID) override { return {}; }
    std::uint32_t getDefaultSpvd(Style) override { return 194; }
    bool mirrorsCharacters(Style) override { return true; }
    DigitSet getDigitSet(Style style) override { return style->digits; }
    bool allowsLigatures(Style style) override { return style->ligates; }
    bool allowsKashida(Style) override { return true; }
    Capitalization getCapitalization(Style style) override { return style->capitalization; }
    ScriptPosition getScriptPosition(Style style) override { return style->position; }
    Offset getMarkOffsets(Style) override { return {}; }
    SpecialKind classifyChar(Style, char32_t code, GlyphID& glyph, float&) override
    {
        using enum SpecialKind;
        // Only the object character gets its glyph here; for others the caller's value stays.
        if (code == 0xFFFC)
            glyph = 1;
        return code == ' '   ? wordSpace
            : code == '\t'   ? tab
            : code == '\b'   ? rightTab
            : code == 0x18   ? replacedByText
            : code == 0x2001 ? flushSpace
            : code == 0x200E ? marker
            : code == 0xFFFC ? object
                             : ordinary;
    }
    // Returns the full length even if the buffer held less, so with "12" and room for one
    // character it copies "1" and returns 2.
    int getReplacementText(Style, int, std::span<char32_t> buffer) override
    {
        std::copy_n(
            replacement.begin(), std::min(replacement.size(), buffer.size()), buffer.begin());
        return static_cast<int>(replacement.size());
    }
    // Differs from position to position, so a result shows which one was asked for: position 3
    // gives 23.
    float getGlyphWidth(Style, int position) override { return 20.0f + position; }
    float getStartSideBearing(Style, GlyphID, const FenlixStrike&) override { return 0; }
    float getEndSideBearing(Style, GlyphID, const FenlixStrike&) override { return 0; }
    float getSlant(Style style) override { return style->slant; }
    int queryAttribute(Tag, Tag key, Style style, void* value, std::size_t size) override
    {
        const auto known = style->attributes.find(key);
        if (key != "kern"_tag && known == style->attributes.end())
            return 0;
        // `known` may be the end of the map when the key is "kern", but then it isn't read.
        // Kerning that is on is reported as unset, and kerning that is off as 0.
        const float answer = key != "kern"_tag ? known->second : style->kerns ? unsetAttribute : 0;
        std::memcpy(value, &answer, size);
        return static_cast<int>(size);
    }
    bool needsBreak(std::uint32_t, Style a, Style b) override { return !isSameStyle(a, b); }

public:
    std::u32string replacement = U"12";
};

// An engine with one font and one style.
struct TestShaper {
    explicit TestShaper(const std::string& fontName)
        : font(fontName)
    {
        engine.setFontContext(&fonts.context);
        engine.setClientControl(&client);
    }

    // Takes the paragraph direction from the first strong character and gives the whole text the
    // one style. Nothing is shaped yet, so a test can still change the engine before it calls
    // `shapeText`.
    FenlixImpl& setText(std::u32string_view text, std::uint32_t format = 0x8000, float measure = 0)
    {
        std::vector<BidiClass> classes, resolved(text.size());
        for (const char32_t code : text)
            classes.push_back(GetBidiClass(code));
        std::vector<std::uint8_t> levels(text.size());
        ResolveBidiLevels(
            bidiDirectionFromText, classes, levels, resolved, {}, standardBidiVariant);
        // `ResolveBidiLevels` leaves BN characters out of its runs. Here each takes the level
        // before it, so that it doesn't split a run: Hebrew, BN, Hebrew after Latin text would
        // have levels 1, 0, 1 and gets 1, 1, 1.
        for (std::size_t i = 1; i < text.size(); ++i)
            levels[i] = classes[i] == BidiClass::BN ? levels[i - 1] : levels[i];
        engine.setParagraphFormat(format, spacing, measure);
        engine.setText32(text);
        engine.setLevels(StartsRightToLeft(classes), levels);
        engine.setCharStyle(&style, 0, static_cast<int>(text.size()));
        return engine;
    }
    FenlixImpl& shape(std::u32string_view text, std::uint32_t format = 0x8000, float measure = 0)
    {
        setText(text, format, measure).shapeText(withMarkPass);
        return engine;
    }
    std::vector<GlyphID> glyphs()
    {
        std::vector<GlyphID> all;
        for (const GlyphPlace& place : engine.getGlyphPositions())
            all.push_back(place.glyph);
        return all;
    }
    // Looks each character up by itself, without any layout, which gives the glyphs to expect
    // where no substitution applies.
    std::vector<GlyphID> glyphsOf(std::u32string_view text) const
    {
        std::vector<GlyphID> all;
        for (const char32_t code : text)
            all.push_back(font.glyphOf(code));
        return all;
    }
    // After `buildSpans`.
    Offset drawnAt(int index)
    {
        const FenlixStrike& strike = engine.getStrike(index);
        // In right-to-left runs the drawing position lies further right, by the advance without
        // its adjustment. An advance of 12 with an adjustment of 2 moves it by 10.
        const float spare
            = strike.runInfo.isRightToLeft() ? engine.getAdvance(index) - strike.advanceAdjust : 0;
        return {strike.x + spare + strike.xOffset, strike.y + strike.yOffset};
    }

    FontRecord font;
    StyleRecord style{&font};
    ParagraphSpacing spacing;
    TestFonts fonts;
    TestClient client;
    FenlixImpl engine;
};

// The words in the names of all countries and languages, as far as they are in one script and in
// the font.
inline std::set<std::u32string> realWords(
    const char* locale, ScriptCode script, const FontRecord& font)
{
    icu::UnicodeString names, name;
    // ICU ends the list with a null pointer. The space after each name also closes the last word,
    // since a word is stored only when something else follows it.
    for (auto country = icu::Locale::getISOCountries(); *country; ++country)
        names += icu::Locale("", *country).getDisplayCountry(icu::Locale(locale), name) + ' ';
    for (auto language = icu::Locale::getISOLanguages(); *language; ++language)
        names += icu::Locale(*language).getDisplayLanguage(icu::Locale(locale), name) + ' ';
    std::set<std::u32string> words;
    std::u32string word;
    for (int i = 0; i < names.length(); ++i) {
        const bool isJoiner = names[i] == zeroWidthJoiner || names[i] == zeroWidthNonJoiner;
        // A joiner is kept inside a word but can't begin one. Everything else must be of the
        // script and in the font, so one missing character splits a word in two.
        if (isJoiner ? !word.empty() : GetCharScript(names[i]) == script && font.glyphOf(names[i]))
            word += names[i];
        else if (!word.empty())
            words.insert(std::exchange(word, {}));
    }
    return words;
}

// Asked for what the engine applies, and no more. The caller destroys the buffer.
inline hb_buffer_t* shapeWithHarfBuzz(const StyleRecord& style, std::u32string_view text)
{
    hb_buffer_t* buffer = hb_buffer_create();
    hb_buffer_add_utf32(buffer, reinterpret_cast<const std::uint32_t*>(text.data()),
        static_cast<int>(text.size()), 0, -1);
    const char* language = style.language == 1 ? "ar" : style.language == 21 ? "he" : "en";
    // Set before the guess, which fills in only what is still unset. The script is read after it,
    // because the guess is what finds it.
    hb_buffer_set_language(buffer, hb_language_from_string(language, -1));
    hb_buffer_guess_segment_properties(buffer);
    const hb_script_t script = hb_buffer_get_script(buffer);
    const hb_feature_t features[]
        = {{"kern"_tag, style.kerns, 0, ~0u}, {"liga"_tag, style.ligates, 0, ~0u},
            {"clig"_tag, script == HB_SCRIPT_KHMER, 0, ~0u}, {"rclt"_tag, 0, 0, ~0u},
            {"calt"_tag, script == HB_SCRIPT_ARABIC || script == HB_SCRIPT_SYRIAC, 0, ~0u}};
    // Uses the tables of the font file, even if `setTables` gave the engine others. For
    // right-to-left text HarfBuzz returns the glyphs in visual order; the cluster values are
    // indices into `text`.
    hb_shape(style.font->font, buffer, features, std::size(features));
    return buffer;
}

}
