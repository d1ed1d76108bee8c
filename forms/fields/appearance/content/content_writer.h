#pragma once

#include "forms/host/tables/atoms.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/values/color_spec.h"

#include <string>
#include <string_view>
#include <vector>

class PLTSLayoutContext;
struct TextEditAttrs;
struct XFABarcodeParams;

// An object that the content names. It is written under the alias, or under the name without one.
struct ContentResource {
    Atom category = Atom::none;
    Atom name = Atom::none;
    Atom alias = Atom::none;
    CosObj object = nullptr; // null: the form's font or pattern of that name
};

// A new stream with that data. Short data isn't compressed unless the caller wants it so.
CosObj NewContentStream(CosDoc document, std::string_view content, bool compressed = false);
// Its dictionary is then that of a form XObject, but for the resources.
void MakeFormXObject(CosObj stream, const FixedRect& box, const FixedMatrix& matrix);

// Writes the content of an appearance, operator by operator, and makes a form XObject of it.
//
// The writer follows the graphics state: an operator that would change nothing isn't written, so
// callers set colours and fonts before each drawing. The operators may come in any order; nothing
// is checked or read back. Numbers are 16.16, angles counter-clockwise degrees.
class ContentWriter {
public:
    ContentWriter();
    ~ContentWriter();
    ContentWriter(const ContentWriter&) = delete;
    ContentWriter& operator=(const ContentWriter&) = delete;

    // Starts again. The graphics-state parameters keep their numbers, and a bound context of the
    // text services stays.
    void reset();

    const std::string& getContent() const { return content_; }
    void setContent(std::string_view content) { content_ = content; }
    void appendRaw(std::string_view operators) { content_ += operators; }
    // The same for operators that may have set other colours and another font.
    void appendForeign(std::string_view operators);

    // What the form covers: all that was drawn, until somebody sets it.
    void setBBox(const FixedRect& box);
    const FixedRect& getBBox() const { return bbox_; }

    // A new stream, turned about its middle. The null object when there is no content or the host
    // fails. The content stays.
    CosObj makeFormXObject(CosDoc document, int rotation);

    // The latest comes first. Lent until the writer changes.
    const std::vector<ContentResource>& takeResources();
    void writeResources(CosDoc document, CosObj resources);
    void writeExtGStates(CosDoc document, CosObj resources) const;

    // Graphics state

    void saveState();
    void restoreState();
    void concatMatrix(const FixedMatrix& matrix);
    void setFlatness(Fixed flatness);
    void setLineCap(std::int32_t cap);
    void setLineJoin(std::int32_t join);
    void setLineWidth(Fixed width);
    void setMiterLimit(Fixed limit);
    void setDash(const std::vector<Fixed>& lengths, Fixed phase = 0);
    // Negative alphas and Atom::none leave what is set.
    void setExtGState(Fixed fillAlpha, Fixed strokeAlpha, Atom blendMode);
    void setFillAlpha(Fixed alpha, Atom blendMode = Atom::none);
    void setFillColorSpace(Atom name);
    void setFillColorN(Atom pattern, const std::vector<Fixed>& components);
    // Nothing is painted in a transparent colour, and no operator sets it.
    void setFillColor(const ColorSpec& color);
    void setStrokeColor(const ColorSpec& color);
    void setFillGray(Fixed gray);
    void setStrokeGray(Fixed gray);
    void resetGraphicsState(); // colours and lines only

    // Paths

    void moveTo(Fixed x, Fixed y);
    void lineTo(Fixed x, Fixed y);
    void curveTo(Fixed x1, Fixed y1, Fixed x2, Fixed y2, Fixed x3, Fixed y3);
    void rectangle(const FixedRect& rect);
    void endPath();
    void stroke();
    void closeStroke();
    void fill();
    void clip();

    // Text

    void beginText();
    void endText();
    bool isInText() const { return inText_; }
    void setCharSpacing(Fixed spacing);
    void setWordSpacing(Fixed spacing);
    void setLeading(Fixed leading);
    void setFont(Atom name, Fixed size);
    Atom getFont() const { return state().font; }
    Fixed getFontSize() const { return state().fontSize; }
    void setTextMatrix(const FixedMatrix& matrix);
    const FixedMatrix& getTextMatrix() const { return state().textMatrix; }
    FixedMatrix getLineMatrix() const;
    void moveText(Fixed x, Fixed y);
    // Codes of the font. They begin `shift` further right.
    void showTextBytes(std::string_view codes, Fixed shift = 0);
    // Text of one line: ends of lines within it are left out.
    void showText(const FormString& text, PDFont font, Fixed shift = 0);
    void nextLineShowText(const FormString& text, PDFont font);
    void showUnicodeText(std::u16string_view units);
    // Somebody else wrote a text object that is open with this font.
    void noteFontState(Atom name, Fixed size);

    // The lines from the first one on, below each other from the top of the box; the height that
    // they take.
    Fixed drawTextLines(const std::vector<FormString>& lines, std::size_t first,
        CosObj fontDictionary, const FixedRect& box, int alignment);
    // The text as large as the box allows between the two sizes, but never smaller.
    void drawFittedText(const FormString& text, CosObj fontDictionary, const FixedRect& box,
        int alignment, bool multiline, Fixed minSize, Fixed maxSize);

    // Resources and marked content

    // The first object that comes under a name stays.
    void addResource(Atom category, Atom name, Atom alias, CosObj object);
    void addXObject(Atom name, Atom alias, CosObj object);
    void addFont(Atom name, Atom alias, CosObj object);
    void addPattern(Atom name, Atom alias, CosObj object);
    void drawXObject(Atom name);
    Atom makeResourceName(Atom category, const char* prefix) const;
    // Begins a sequence, with or without a dictionary of properties; Atom::none ends it.
    void markedContent(Atom tag, CosObj properties = nullptr);

    // The text services lay out what is more than lines of one font. One of their contexts has to
    // be bound first; without one the others raise errFailed.

    void bindTextServices(
        CosDoc document, bool xfaDocument, bool collectGlyphRuns, bool activate = false);
    void releaseTextServices();
    void setLayoutStyle(const TextEditAttrs& style, bool keepFontStyle);
    void measureTextRecord(
        const FormString& text, const TextEditAttrs& style, Fixed& width, Fixed& height);
    FixedRect getLayoutExtent(bool withTrailingBlanks);
    // The size at which the text fits. It stays laid out for drawLaidOutText.
    Fixed layoutText(const FormString& text, const TextEditAttrs* style, Fixed width, Fixed height,
        bool multiline, Fixed minSize, Fixed maxSize);
    void drawLaidOutText(const FixedRect& rect, bool multiline);
    void drawTextRecord(
        const FormString& text, const TextEditAttrs& style, const FixedRect& rect, bool multiline);
    void drawLayoutText(
        HostText xhtml, const TextEditAttrs& style, const FixedRect& rect, bool multiline);
    // A gray box for a type that isn't known.
    void drawBarcodeContent(
        const XFABarcodeParams& barcode, const TextEditAttrs& style, const FixedRect& rect);
    // The text object that is open has this font already.
    void setTextServicesFont(HostText fontName, Fixed size);

private:
    struct GraphicsState {
        FixedMatrix matrix;
        Fixed flatness = 0;
        std::int32_t lineCap = 0;
        std::int32_t lineJoin = 0;
        Fixed lineWidth = fixedOne;
        Fixed miterLimit = fixedFromInt(10);
        std::vector<Fixed> dash;
        Fixed dashPhase = 0;
        ColorSpec fillColor;
        ColorSpec strokeColor;
        Atom fillColorSpace = Atom::none;
        Fixed charSpacing = 0;
        Fixed wordSpacing = 0;
        Fixed leading = 0;
        Atom font = Atom::none;
        Fixed fontSize = INT32_MIN; // none is set
        FixedMatrix textMatrix;
        Fixed fillAlpha = fixedOne;
        Fixed strokeAlpha = fixedOne;
        Atom blendMode = "Normal"_atom;
    };
    struct ExtGState {
        Fixed fillAlpha;
        Fixed strokeAlpha;
        Atom blendMode;
    };

    GraphicsState& state() { return states_.back(); }
    const GraphicsState& state() const { return states_.back(); }

    void writeNumber(Fixed number, const char* contentOperator);
    void writeOperator(const char* contentOperator);
    template <class AppendString> void writeShifted(Fixed shift, AppendString append);
    void appendCodes(const FormString& text, PDFont font);
    void growBBox(Fixed x, Fixed y, bool widen);
    void collectTextServicesResources();
    PLTSLayoutContext* requireTextServices() const;
    template <class Draw> void insertContent(Draw draw);

    std::string content_;
    std::vector<GraphicsState> states_{1};
    FixedRect bbox_;
    bool bboxGrown_ = false;
    Fixed maxStrokeWidth_ = 0;
    std::vector<ContentResource> resources_;
    std::vector<ExtGState> extGStates_;
    bool inText_ = false;
    FixedPoint lineOrigin_;
    PLTSLayoutContext* textContext_ = nullptr;
    CosDoc textContextDoc_ = nullptr;
};
