#pragma once

#include "pellumo/api/pd_sys_font.h"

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

// Null when FreeType can't read it.
Face openFace(const std::string& path, int index);
// Whether its outlines are in a CFF table.
bool isCFFFont(FT_FaceRec_* face);

// A font of this machine, with what the font catalogue says of it. Those that exist live as long as
// the process.
struct InstalledFont final : SysFontRecord {
    std::string path;
    int index = 0; // in a font collection
    Atom name = Atom::none; // PostScript
    std::string family;
    std::string fullName;
    int weight = 400; // 100 to 900
    bool italic = false;
    bool monospaced = false;
    bool symbolic = false; // with characters of its own in the place of letters
    int stretch = 5; // 1 to 9, 5 is normal
    // Of the CJK collection for which the font is made, such as Japan1; else empty.
    std::string ordering;

    // From the font file, which is read when this is first asked for.
    const SysFontAttrs& attributes() const;
    bool hasSerifs() const;
    bool mayBeSubset() const; // as its licence says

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

// By PostScript name; null when there is none.
InstalledFont* findInstalledFont(std::string_view name);

}
