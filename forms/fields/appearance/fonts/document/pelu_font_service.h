#pragma once

#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"

// A font dictionary, and its key in the form's default resources. Either may be missing: the null
// object, Atom::none.
struct FontResource {
    Atom key = Atom::none;
    CosObj dictionary = nullptr;
};

// A font whose codes are glyphs.
struct IdentityFontResource : FontResource {
    ContentFont font
        = nullptr; // null when none can be made, as for a font that may not be embedded
    bool found = false; // the service keeps the font; else the caller releases it
    bool isSubset = false; // of the glyphs that are shown
};

// The font service of one document. It knows the fonts of the form's default resources, and makes
// PDF fonts of the others.
//
// Text that may never be written is set with fonts of the service's scratch document, which
// commitUsedFonts brings into the real one.
class PeluFontService : public XFAFontService {
public:
    // Without an XFA form's configuration. Deferred, the form's fonts are registered while the host
    // is idle. With useFontWidths, the widths in their dictionaries go before those of the
    // programs.
    PeluFontService(CosDoc document, bool xfaMode, bool useFontWidths, bool deferred);
    PeluFontService(
        CosDoc document, const XFAFontSettings& settings, bool useFontWidths, bool deferred);
    ~PeluFontService() override;

    // These raise a warning for a script that the host lacks.
    xqFontItem* resolveFont(
        const xqFontInfo& request, const xqFontEncoding* encoding, const xqString& locale) override;
    xqFontItem* resolveFontForText(const xqFontInfo& request, const xqString& text,
        bool keepRequestedNames, bool useFirstCharacter, const xqString& locale) override;
    xqFontItem* findLocaleFontForText(
        const xqString& text, const xqFontInfo& request, const xqString& locale) override;
    const xqFontEncoding* findScriptEntry(const xqFontEncoding* encoding) override;
    xqFontItem* findHostFont(const xqFontInfo& request) override;
    // Null unless it is a standard or CJK font of PDF forms.
    xqFontItem* registerDeviceFont(const XFADeviceFont& font) override;

    bool areDocumentFontsDone() const { return documentFontsDone_; }
    void registerDocumentFontsNow();
    PDDoc getDocument() const;
    PDDoc getScratchDocument();
    // Fonts must allow editing from then on, also where the form was only to be rendered.
    void clearNeedsRendering() { needsRendering_ = false; }

    // Fonts for writing. Their dictionaries belong to the document, or to the scratch document.

    // For text in the item's encoding.
    FontResource getFontResource(const xqFontInstance& instance, bool forScratch);
    // One that is embedded in the document serves all its texts. The caller finishes it whenever he
    // has shown more glyphs.
    IdentityFontResource getIdentityFontResource(
        const xqFontInstance& instance, bool forScratch, bool embed);
    // For a character that the font has but can't be written with: an installed font that is like
    // it. Null when none has the character.
    static xqFontInstance findStandInFont(const xqFontInstance& font, char32_t character);
    // Whether any font has the character, so that pages can show it.
    bool hasFontFor(char32_t character);
    // Copies what getFontResource gave for scratch into the default resources of a document, by
    // default the service's own.
    void commitUsedFonts(CosDoc target = nullptr);
    bool hasFontKey(Atom key) const; // among the default resources
    bool fontCreationFlag = false; // while it is set, fonts are embedded whole

    // For the editors, which name fonts by key or PostScript name. False, and no change, for a name
    // that isn't known.

    bool mapTypeface(xqString& typeface, bool& bold, bool& italic);
    // Where another key has that typeface already, this one gets a typeface of its own.
    bool resolveTypeface(xqString& typeface, bool& bold, bool& italic);
    std::int32_t getFontScript(const xqString& typeface, bool bold, bool italic); // -1 for none
    struct Metrics {
        Fixed ascent, descent, defaultLineGap, lineHeight; // in ems
    };
    Metrics getFontMetrics(HostText typeface, bool bold, bool italic);
    // Null for the standard and CJK fonts of forms, and for one that came with the document.
    HeldContent<ContentFont> getSystemFontForInstance(const xqFontInstance& instance);

private:
    // Holds a PDF object, which may be the null object.
    class HeldObject {
    public:
        explicit HeldObject(CosObj object);
        HeldObject(HeldObject&& other) noexcept;
        HeldObject& operator=(CosObj object);
        ~HeldObject();
        operator CosObj() const { return object_; }

    private:
        CosObj object_;
    };

    // The PDF font that an item is written with.
    struct ResourceCacheItem {
        Atom key;
        HeldObject documentFont, scratchFont;
        FontEncodingId encodingId;
        TpxFont embeddedProgram = nullptr; // that the item was made of, if any
        HeldContent<ContentFont> contentFont = nullptr;
    };
    using Resources = std::multimap<xqString, ResourceCacheItem>;

    struct KeyFont {
        TpxRef<TpxFont> font;
        CosObj dictionary;
    };

    std::unordered_map<char32_t, bool> isShown_; // once somebody has asked

    void initialize(bool embedsByDefault, bool deferred, const XFADeviceInfo& device = {});
    CosDoc getScratchCosDoc();
    CosObj getScratchResources();
    CosObj findDocumentFont(Atom key) const;

    static void registerDocumentFontsOnIdle(void* service);
    void finishDocumentFonts();
    bool collectDocumentFonts(bool withoutWaiting);
    void registerLastDocumentFont(bool withoutWaiting);
    void registerDocumentFont(Atom key, CosObj font);
    CosObj copyToScratch(Atom& key, CosObj& font);
    xqFontInfo describeDocumentFont(Atom key, CosObj copy, TpxFont font);
    void makeUniqueTypeface(xqFontInfo& description);
    xqFontItem* registerFontItem(const xqFontInfo& description, TpxFont font, FontEncodingId id);
    bool canEmbedDocumentFont(CosObj font) const;
    bool hasForbiddenProgram(CosObj font) const;

    void checkKeyScript(Atom key) const;
    void prepareRequest(xqFontInfo& description);
    KeyFont findKeyFont(Atom key);
    xqFontItem* registerKeyFont(xqFontInfo& description, Atom key);
    xqFontItem* addKeyFontItem(xqFontInfo description, Atom key, bool byKey);
    CosObj findDocumentType0Font(const xqFontInfo& request) const;

    static xqString getResourceKey(const xqFontInfo& font, bool identity = false);
    static ResourceCacheItem* findResource(Resources& resources, const xqString& resourceKey);
    static ResourceCacheItem* findResourceFor(
        Resources& resources, const xqFontItem& item, bool identity = false);
    static TpxFont embeddedProgramOf(const xqFontItem& item); // null unless it came in a document
    // The dictionary belongs to either document.
    void addResource(const xqFontItem& item, Atom key, CosObj dictionary);
    void addResource(const xqFontItem& item, Atom key, CosObj documentFont, CosObj scratchFont);
    CosObj completeResource(ResourceCacheItem& resource, bool forScratch);
    FontResource newFontResource(const xqFontItem& item, bool forScratch);
    Atom findResourceKey(const xqFontItem& item, Atom name);
    bool servesItem(CosObj font, const xqFontItem& item) const;
    CosObj newFontDictionary(
        SysFont font, const xqString& typeface, FontEncodingId encodingId, bool forScratch);
    KeyFont makeFontResource(const xqFontInfo& description, Atom key);
    void addScratchFontResource(CosObj font, Atom key);
    void useScratchFont(const FontResource& font);

    std::optional<xqFontInfo> describeFontName(Atom name);
    std::optional<xqFontInfo> registerInstalledFont(const xqString& fontName);

    CosDoc cosDoc_;
    struct DocumentCloser {
        void operator()(PDDoc document) const;
    };
    std::unique_ptr<std::remove_pointer_t<PDDoc>, DocumentCloser>
        scratchDoc_; // ends after its fonts
    bool xfaMode_;
    bool needsRendering_ = false;
    bool useFontWidths_;
    bool documentFontsDone_ = false;
    std::vector<std::pair<Atom, CosObj>> pendingDocumentFonts_;
    std::int64_t copiedProgramBytes_ = 0;
    std::vector<Atom> usedFontKeys_;
    std::unordered_map<Atom, Atom> systemFontNames_; // to the names of the font engine
    std::unordered_map<Atom, Atom> fontKeyAliases_; // from keys with a prefix to those without
    std::unordered_map<Atom, xqFontInfo> keyFonts_;
    Resources fontResources_, identityFontResources_, subsets_;
};

// Writes the typeface into the descriptor of the font, if it has one.
void SetFontFamilyEntry(CosObj font, const xqString& typeface);
