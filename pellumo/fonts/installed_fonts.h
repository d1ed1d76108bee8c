#pragma once

#include "pellumo/api/pd_sys_font.h"
#include "pellumo/fonts/counted.h"
#include "pellumo/fonts/encodings.h"

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

struct FT_FaceRec_;

namespace pellumo::fonts {

// An open font file, read with FreeType in the units of its em.
struct FaceCloser {
    void operator()(FT_FaceRec_* face) const;
};
using Face = std::unique_ptr<FT_FaceRec_, FaceCloser>;

FontProgram programKindOf(FT_FaceRec_* face);

// A font of this machine, with what the font catalogue says of it. Those of the catalogue live as
// long as the process. The font engine makes others, of the programs in documents and under the
// names of fonts that aren't here.
struct InstalledFont final : SysFontRecord {
    std::string path;
    int index = 0; // in a font collection
    std::string embeddedProgram; // in place of a file
    bool isTrueType = false;
    Atom name = Atom::none; // PostScript
    std::string family;
    std::string fullName;
    // The family of at most four styles in which menus list it, and its place there.
    std::string menuFamily;
    bool isMenuBold = false;
    int weight = 400; // 100 to 900
    bool italic = false;
    bool monospaced = false;
    bool symbolic = false; // with characters of its own in the place of letters
    // The encoding of a symbolic font whose cmap claims to be Unicode, but has the codes of this
    // encoding.
    std::optional<BaseEncoding> ownEncoding;
    int stretch = 5; // 1 to 9, 5 is normal
    // The ordering of the CJK collection for which the font is made, such as Japan1; else empty.
    std::string ordering;

    // Null when FreeType can't read it. The font must outlive the face.
    Face open() const;

    // From the font file, which is read when this is first asked for.
    const SysFontAttrs& attributes() const;
    bool hasSerifs() const;
    bool mayBeSubset() const; // as its licence says
    // A font of its own with this one's program.
    Counted<InstalledFont> renamed(std::string_view name, std::string_view family) const;

private:
    struct Details {
        SysFontAttrs attributes;
        bool hasSerifs = false;
        bool mayBeSubset = true;
    };
    const Details& details() const;
    mutable std::optional<Details> details_;
};

// In the order of their families; every name once.
std::span<const std::unique_ptr<InstalledFont>> installedFonts();

// The words that tell the members of a family apart, taken off a PostScript name.
std::string_view familyOfFontName(std::string_view name);

// By PostScript name; null when there is none.
InstalledFont* findInstalledFont(std::string_view name);
// The font that fontconfig prefers of those with an outline for the character, or null.
InstalledFont* findInstalledFontWith(char32_t character);

}
