#pragma once

#include "forms/engine/graphics/attr_pool.h"
#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/textedit/gfx/env.h"
#include "forms/fields/textedit/text/text_handler.h"

struct XFABarcodeParams;

// A rich text that flows through several boxes.
struct TextStreamHolder {
    xqTextStream stream;
    TextEditAttrs style;
};

// Lays text out in rectangles of page space and writes it as page content, whose resources it keeps
// until they are taken. The text and its style stay from one call to the next.
class PLTSLayoutContext {
public:
    PLTSLayoutContext(CosDoc document, bool xfaDocument, bool collectGlyphRuns, bool growingText);

    PeluFontService& getFontService() const { return environment_.getFontService(); }

    void applyStyle(const TextEditAttrs& style, bool keepFontStyle);
    // The box that is given becomes what the text needs on one line.
    void measureText(HostText text, Fixed& width, Fixed& height, const TextEditAttrs& style,
        bool keepFontStyle = false);
    // From the top left corner of the box downwards, so that `top` is the lower edge of the text.
    FixedRect getTextExtent(bool ink, bool italicAllowance);
    // The size at which the text fits, and stays laid out. A limit of 0 is the usual one.
    Fixed fitTextSize(HostText text, Fixed width, Fixed height, bool multiline, Fixed minimum,
        Fixed maximum, const TextEditAttrs* style);

    // From now on content goes on in a text object that is open with this font, and ends it.
    void setAssumedFont(Atom name, Fixed size) { assumedFont_ = {name, size}; }
    CAS::Text drawLaidOutText(const FixedRect& rect, bool multiline);
    CAS::Text drawText(
        HostText text, const FixedRect& rect, bool multiline, const TextEditAttrs& style);
    CAS::Text drawXHTMLText(
        HostText text, const FixedRect& rect, bool multiline, const TextEditAttrs& style);
    CAS::Text drawRichValue(
        const CAgg& spans, const FixedRect& rect, bool multiline, const TextEditAttrs& style);
    // The lines of a text that somebody else has laid out, as far as they are in that part of it.
    // Its own (0, 0) is at the origin.
    CAS::Text drawDisplay(xqTextDisplay& display, const xqMeasureRect& part, FixedPoint origin);
    // No text for a type that isn't known.
    CAS::Text drawBarcode(
        const XFABarcodeParams& barcode, const TextEditAttrs& style, const FixedRect& rect);

    // It must not outlive the context.
    std::unique_ptr<TextStreamHolder> newTextStream(const CAgg& spans, const TextEditAttrs& style);
    struct Flow {
        CAS::Text content;
        bool allFitted = true;
        Fixed usedHeight = 0;
    };
    // With `wholeLinesOnly`, what doesn't fit is left out and goes into `rest`, which may be null
    // or the holder itself.
    Flow flowText(const TextStreamHolder& holder, const FixedRect& rect, bool multiline,
        bool wholeLinesOnly, TextStreamHolder* rest);

    // What each of several boxes has of a text that goes on from one to the next: whole lines, and
    // the last box all that is left. Good until another text is laid out.
    std::vector<std::pair<xqTextPosn, xqTextPosn>> cutText(HostText text, bool isRich, Fixed width,
        const std::vector<Fixed>& heights, const TextEditAttrs& style);

    // Fonts are finished with the resources, or in a batch at its end. Each resource has its name
    // as its alias.
    void beginBatch() { isInBatch_ = true; }
    void endBatch();
    std::vector<ContentResource> takeResources();

private:
    PeluGfxDriver& driver() { return *environment_.getDriver(); }
    xqMeasurement baselineOffset(bool store);
    void fill(Fixed width, Fixed height, bool multiline, const TextEditAttrs* style,
        bool keepFontStyle, const std::function<void()>& setText);
    void fillRich(const FixedRect& rect, bool multiline, const TextEditAttrs& style,
        const std::function<void()>& setText);
    void fillPlain(HostText text, Fixed width, Fixed height, bool multiline,
        const TextEditAttrs* style, bool keepFontStyle = false,
        std::size_t mostCharacters = textEnd);
    // False when lines were left out.
    bool draw(const FixedRect& rect, bool assumesFont = true, bool wholeLinesOnly = false);

    PeluGfxEnv environment_;
    xqGfxAttrPool attributePool_;
    PeluTextHandler handler_;
    std::optional<std::pair<Atom, Fixed>> assumedFont_;
    bool isBaselineMode_ = false;
    bool isXFADocument_;
    char32_t digitZero_ = U'0';
    bool isInBatch_ = false;
};

// Whether drawBarcode knows the type.
bool IsBarcodeTypeName(HostText name);
