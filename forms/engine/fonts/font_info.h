#pragma once

#include "forms/engine/base/atoms.h"
#include "forms/engine/base/xq_string.h"
#include "pellumo/api/font_engine_handles.h"

#include <cstdint>

// With the values of XFA's enumeration.
enum class GenericFamily : std::uint32_t {
    sansSerif = 0x840000,
    serif,
    cursive,
    fantasy,
    monospace,
    unknown, // matches any
};

// Describes a font, one that is asked for or one that is open. Weight and posture have two values
// each: a numeric weight is bold from 700 on.
class xqFontInfo {
public:
    xqFontInfo() = default;
    explicit xqFontInfo(const xqString& typeface, bool bold = false, bool italic = false,
        GenericFamily family = GenericFamily::unknown);
    xqFontInfo(const xqString& typeface, const xqString& fontName, bool bold, bool italic,
        GenericFamily family = GenericFamily::unknown);
    explicit xqFontInfo(TpxFont font) { readFont(font); }
    xqFontInfo(const xqFontInfo&) = default;
    xqFontInfo& operator=(const xqFontInfo&) = default;
    virtual ~xqFontInfo() = default;

    // Takes the font's names and style; false for no font.
    bool readFont(TpxFont font);

    const xqString& getTypeface() const { return typeface_; }
    // The same for typefaces that differ in the case of ASCII letters alone.
    xqAtom getTypefaceKey() const { return typefaceKey_; }
    const xqString& getFontName() const { return fontName_; } // PostScript; may be empty
    bool isBold() const { return bold_; }
    bool isItalic() const { return italic_; }
    GenericFamily getGenericFamily() const { return genericFamily_; }
    const xqString& getCopyright() const { return copyright_; }
    const xqString& getTrademark() const { return trademark_; }
    const xqString& getLicenseDescription() const { return licenseDescription_; }

    // Without a key, that of the typeface.
    void setTypeface(const xqString& typeface, xqAtom typefaceKey = {});
    void setFontName(const xqString& fontName) { fontName_ = fontName; }
    void setStyle(bool bold, bool italic);
    void setGenericFamily(GenericFamily family) { genericFamily_ = family; }

    // "Arial Narrow_Bold_Normal"
    const xqString& getStyleKey() const;
    // ("", "-", "", false) gives "ArialNarrow-Bold", (" ", " ", " ", false) "Arial Narrow Bold".
    xqString getStyleKey(std::string_view spaceReplacement, std::string_view weightSeparator,
        std::string_view postureSeparator, bool spellNormal) const;

    // The same typeface and style, of generic families that agree.
    bool matches(const xqFontInfo* other) const;

private:
    xqString typeface_;
    xqAtom typefaceKey_ = ""_xa;
    xqString fontName_;
    bool bold_ = false;
    bool italic_ = false;
    mutable xqString styleKey_; // empty until it is asked for
    xqString copyright_;
    xqString trademark_;
    xqString licenseDescription_;
    GenericFamily genericFamily_ = GenericFamily::unknown;
};

xqAtom InternTypefaceKey(const xqString& typeface);

std::uint32_t GetEngineFontStyle(TpxFont font); // of TpxStyle, as the font is drawn
// The name by which menus list the font, or the nearest that it has; empty when it has none.
xqString GetEngineFamilyName(TpxFont font);
