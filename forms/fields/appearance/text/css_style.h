#pragma once

#include "forms/host/values/text.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pd_sys_font.h"

#include <span>
#include <string>
#include <vector>

// A text style as CSS, in which rich text has it, and the fonts of the form's default resources
// that can show it.

// The attributes of one span of a rich text. What they don't say has a default.
struct CRichTextStyle {
    explicit CRichTextStyle(CAgg attributes);

    CAgg attributes;
    ColorSpec defaultColor{ColorSpec::rgb}; // black
};

struct CSSStyleData {
    enum Alignment : std::uint32_t { left = 0, right = 1, center = 2 };

    explicit CSSStyleData(CosObj defaultResources);

    void assignFromFont(CosObj font); // a font dictionary of the resources; nothing but the font
    void assignFromStyle(const CRichTextStyle& style);
    // A negative size is the style's own, and 0 the default size of field text.
    CAS::Text toCSSText(Fixed size) const;

    // Whether a font of that stretch, as PDF has it, is as wide as the style wants.
    bool hasStretch(Atom pdfStretch) const;

    // The font that ResolveCSSFonts found; Atom::none before.
    Atom getResourceName() const;

    struct Family {
        Atom name = Atom::none;
        SysFont sysFont = nullptr; // lent by the host for good
        Atom resourceName = Atom::none;
    };

    CosObj defaultResources;
    std::int32_t weight = 400; // 100 to 900
    bool italic = false;
    std::int32_t script = 0; // of the text: 1 Japanese, 2 and 25 Chinese, 3 Korean
    Atom stretch;
    std::vector<Family> families; // in the order of preference
    Atom genericFamily = Atom::none; // "serif" and the like
    Atom genericResourceName = Atom::none;
    bool isResolved = false; // by a font that is what the style asks for
    // Whether fonts will do that can't be embedded, as the user has set it.
    bool useNonEmbeddable;
    bool useSymbolicNonEmbeddable;

    ColorSpec color{ColorSpec::rgb};
    Alignment alignment = left;
    bool underline = false;
    bool lineThrough = false;
    Fixed size = 0;

private:
    void assignFontFromStyle(const CRichTextStyle& style);
    std::string toCSSFont(Fixed size) const;
};

// Finds a font for each, and adds it to its resources when it isn't there: one that is there with
// this look, a standard font, an installed one, or else the nearest standard font.
void ResolveCSSFonts(std::span<CSSStyleData* const> fonts);
