#pragma once

#include "forms/engine/fonts/font_maps.h"
#include "forms/engine/fonts/font_table.h"
#include "forms/engine/locale/locale_id.h"

#include <list>
#include <unordered_set>

// Turns requests for fonts into items, which it owns. An encoding that is null stands for any, and
// an empty locale for the root of all.
class xqFontService {
public:
    enum Flag : std::uint32_t {
        interactive = 0x1, // layout keeps the names of the fonts that it asked for
        embedByDefault = 0x2,
        fontLinking = 0x4, // without this and the one above, no font of the host is opened
        editable = 0x10, // Unicode takes a licence for editing; one Roman item for a font
        writesPDF = 0x20, // Unicode takes a licence for printing; CJK text goes through CMaps
        rasterizing = 0x80, // of fonts whose technology can't be embedded
        warnsOfMissingScripts = 0x100,
        symbolicAsUnicode = 0x200,
        hasRangedMaps = 0x800,
    };

    // Without a font set, that of the host's framework, if there is one.
    explicit xqFontService(TpxFontSet fontEngine = nullptr);
    xqFontService(const xqFontService&) = delete;
    xqFontService& operator=(const xqFontService&) = delete;
    virtual ~xqFontService();

    // Resolution.

    // These three raise FontError::noFont when there is no font at all, and never answer null.
    // Missing support for a script is an exception of severity 1.
    virtual xqFontInstance createFontInstance(const xqFontInfo& request, const xqMeasurement& size,
        FontEncodingId encodingId = FontEncodingId::unknown, const xqString& locale = {});
    virtual xqFontInstance createScaledFontInstance(const xqFontInfo& request,
        const xqMeasurement& size, FontEncodingId encodingId, const xqString& locale,
        double horizontalScale, double verticalScale);
    virtual xqFontItem* resolveFont(
        const xqFontInfo& request, const xqFontEncoding* encoding, const xqString& locale);
    // One that has glyphs for all of the text, or null.
    virtual xqFontItem* resolveFontForText(const xqFontInfo& request, const xqString& text,
        bool keepRequestedNames, bool useFirstCharacter, const xqString& locale);
    virtual xqFontItem* findLocaleFontForText(
        const xqString& text, const xqFontInfo& request, const xqString& locale);
    // The supported encoding that serves this one: itself, UTF-16 or null.
    virtual const xqFontEncoding* findScriptEntry(const xqFontEncoding* encoding);
    // False when the font is known already, with its PostScript name.
    virtual bool registerFont(const xqFontInfo& font);
    // A derived service's last word before the default fonts are tried.
    virtual xqFontItem* findHostFont(const xqFontInfo&) { return nullptr; }
    virtual void noteGlyphUsed(xqFontItem&, TpxGlyphID, char32_t) { }

    // Null when none has the character. A typeface that isn't empty takes the place of the
    // request's.
    xqFontItem* resolveFontForCharacter(const xqFontInfo& request, char32_t character,
        bool keepRequestedNames, const xqString& typeface, const xqString& locale);
    xqFontInstance fontInstanceForCharacter(const xqFontInstance& instance,
        std::optional<char32_t> character, const xqString& locale, const xqString& typeface = {});
    // Null when there is none.
    xqFontInstance getDefaultFontInstance(); // at 10 points
    xqFontInstance getSymbolFontInstance(const xqMeasurement& size); // for check marks

    // Among the open fonts.
    xqFontItem* exactLookup(const xqFontInfo& request, const xqFontEncoding* encoding);
    xqFontItem* candidateLookup(
        const xqFontInfo& request, const xqFontEncoding* encoding, bool anyFamily, bool anyStyle);
    bool isFontAvailable(const xqFontInfo& request);
    xqFontItem* defaultFontSearch(const xqFontEncoding* encoding, bool bold, bool italic,
        GenericFamily family, const xqString& locale);

    // Settings and tables.

    bool hasFlag(Flag flag) const { return flags_ & flag; }
    void setFlag(Flag flag, bool on) { flags_ = on ? flags_ | flag : flags_ & ~flag; }
    TpxFontSet getFontEngine() const { return fontEngine_; } // lent; may be null
    xqFontTable& getFontTable() { return fontTable_; }
    const xqCharConverter& getUTF16Converter() const;
    const xqCharConverter& getUTF32Converter() const;

    // Font maps.

    // Ranges are written "U+4E00-U+9FFF, 3000". A map of the same key and ranges is replaced.
    void addFontMap(const xqString& fromKey, const xqString& toKey, bool always,
        bool noSubstitutionRecord, const xqString& ranges = {});
    void addTypefaceMap(
        const xqString& fromKey, const xqString& toKey, bool always, const xqString& ranges = {});
    // Character 0 is none.
    xqFontMapRecord* findMapRecord(const xqFontInfo& request, char32_t character = 0);
    // Changes the request, and answers the item that the map has led to before, if any.
    xqFontItem* applyFontMap(
        xqFontInfo& request, const xqFontEncoding* encoding = nullptr, char32_t character = 0);
    void rememberMapResult(
        const xqFontInfo& request, xqFontItem& item, const xqFontEncoding* encoding);
    bool mapSuppressesSubstitution(const xqFontInfo& request);
    // True when that is news.
    bool addSubstitution(const xqString& requestKey, const xqString& fontKey);
    // Which font was drawn with which, by their style keys.
    const std::map<xqString, xqString>& getSubstitutions() const { return substitutions_; }

    // Scripts and encodings.

    // For script none: of all scripts; an empty typeface then brings the defaults back.
    void setScriptTypeface(std::int32_t scriptCode, const xqString& typeface);
    void resetScriptTypefaces();
    // The typefaces for a locale that are available, the best first.
    const std::vector<xqString>& getLocaleTypefaces(const xqString& locale);
    // May raise the warning FontError::noScriptSupport.
    TpxRef<TpxFont> hostFontForScript(const xqFontEncoding* encoding);
    xqFontItem* findScriptFontForText(
        std::int32_t scriptCode, const xqString& text, const xqFontEncoding* encoding);
    void addSupportedEncoding(FontEncodingId id);
    void clearSupportedEncodings() { supportedEncodings_.clear(); }
    static const xqFontEncoding* findLocaleEncoding(xqLocaleId locale);
    // Letter case counts. Raises FontError::unknownEncoding for a name that isn't known.
    static FontEncodingId encodingIdByName(const xqString& name);
    static bool isCJKFont(const xqFontItem& item);

    // Fonts of the host. Null is the answer for a font that is missing or can't be used.

    // Relaxed, a font of another style will do.
    TpxRef<TpxFont> findHostFontByName(const xqFontInfo& request, bool relaxed);
    xqFontItem* hostFontLookup(const xqFontInfo& request, bool relaxed, bool otherEncodings,
        const xqFontEncoding* encoding);
    xqFontItem* itemFromHostFont(const xqFontInfo& request, TpxFont font,
        const xqFontEncoding* encoding, bool keepRequestedNames);
    xqFontItem* addHostFont(const xqFontInfo& request, TpxFont font, FontEncodingId encodingId,
        EmbedMode mode, bool keepRequestedNames, bool checkGlyphWidths = false);
    xqFontItem* itemForHostFont(TpxFont font, const xqFontEncoding* encoding);
    const xqFontEncoding* encodingForHostFont(TpxFont font);
    // By the service's settings and the names of the request; nothing for a font that can't be
    // used.
    std::optional<EmbedMode> decideEmbedding(TpxFont font, const xqFontInfo& request);

    // "TrueType", "CID", "Type1" or "ATC".
    void allowEmbedTechnology(const xqString& name);
    void clearEmbedTechnologies() { embedTechnologies_.clear(); }
    void addNeverEmbedName(const xqString& name) { neverEmbedNames_.insert(name); }
    void addAlwaysEmbedName(const xqString& name) { alwaysEmbedNames_.insert(name); }
    // Any but 0 has embedded fonts cut to subsets.
    void setSubsetThreshold(std::uint32_t threshold) { subsetThreshold_ = threshold; }
    // The ranges of characters that rasterized fonts leave to others, by the map key of those.
    void setRasterFallbacks(std::multimap<xqString, xqString> ranges)
    {
        rasterFallbacks_ = std::move(ranges);
    }

protected:
    // Null when none is registered. Valid until the next font is.
    const xqFontInfo* findRegisteredFont(const xqFontInfo& request) const;
    const xqFontInfo* findRegisteredFontByName(const xqString& fontName) const;
    // Gives the request the PostScript name and generic family that are registered for it.
    void applyRegisteredFont(xqFontInfo& request) const;

private:
    struct ScriptTypeface {
        xqString byDefault, current;
    };

    bool allowsHostLookups() const { return flags_ & (embedByDefault | fontLinking); }
    std::uint32_t getSupportOptions() const;
    bool isRegisteredByName(const xqFontInfo& font) const;
    // With a style, only a font that has it.
    TpxRef<TpxFont> findHostFontInAnyTechnology(
        const xqString& fontName, const xqFontInfo* style = nullptr) const;
    TpxRef<TpxFont> findEngineScriptFont(std::int32_t scriptCode) const;
    const xqFontEncoding* findPlatformEncoding() const;
    void addRasterFallbackMaps(const xqFontInfo& request);
    xqFontItem* findOrOpenFont(const xqFontInfo& request, bool relaxed, bool otherEncodings,
        const xqFontEncoding* encoding);
    xqFontItem* findSubstitute(
        const xqFontInfo& request, const xqFontEncoding* encoding, const xqString& locale);
    xqFontItem* findHostFontForText(
        xqFontInfo& request, const xqString& text, bool keepRequestedNames);

    TpxRef<TpxFontSet> fontEngine_;
    xqFontTable fontTable_;
    std::uint32_t flags_ = warnsOfMissingScripts;
    std::unordered_map<xqAtom, std::vector<xqFontInfo>> registeredFonts_; // by typeface key
    std::unordered_map<xqString, xqFontInfo> registeredFontNames_; // the first of each
    std::unordered_map<xqAtom, std::list<xqFontMapRecord>> fontMaps_; // by what they replace
    std::map<xqString, xqString> substitutions_;
    std::vector<const xqFontEncoding*> supportedEncodings_;
    std::map<std::int32_t, ScriptTypeface> scriptTypefaces_;
    std::map<xqString, std::vector<xqString>> localeTypefaces_;
    std::unordered_set<xqString> missingHostNames_;
    std::vector<TpxTechnology> embedTechnologies_;
    std::unordered_set<xqString> neverEmbedNames_, alwaysEmbedNames_;
    std::uint32_t subsetThreshold_ = 0;
    std::multimap<xqString, xqString> rasterFallbacks_;
    xqFontItem* defaultFont_ = nullptr;
    std::optional<xqFontItem*> symbolFont_; // once it has been looked for
};
