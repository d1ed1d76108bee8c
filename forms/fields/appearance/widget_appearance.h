#pragma once

#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/base/border_style.h"
#include "forms/fields/base/text_attributes.h"

#include <optional>

class PMPGenParamSet;
struct IconFit;

// Background and border of a widget.
struct WidgetFrame {
    std::uint32_t style = BorderStyle::solid;
    Fixed width = fixedOne;
    ColorSpec borderColor{ColorSpec::transparent};
    ColorSpec background{ColorSpec::transparent};
    bool pressed = false; // as the widget looks while the mouse is down
    bool pushes = false; // a pressed widget looks pushed in, whatever its border
    bool comb = false;
    std::int32_t combCells = 0;
};

// At most a width that no page has room for: files may say anything.
Fixed BorderLineWidth(const BorderStyle& border);
// How far a border reaches into its widget, from each side.
Fixed BorderInset(const BorderStyle& border);

// What is left for a line of text: the box less the insets, but up to the upper and lower edge
// where capitals of that size have no room between borders.
FixedRect GetLineClip(const FixedRect& box, FixedRect insets, Fixed fontSize);

// Draws one appearance of a widget.
//
// Its parts come in this order: the frame; then beginVariableText, clipToBox, the default
// appearance, the text itself, restoreState, endVariableText; then finish, or one of the merges
// below, which keep what the form's author drew.
//
// The box is the widget's rectangle moved to the origin and turned so that its text reads upright.
class WidgetAppearanceContext {
public:
    // Without a rectangle the box is empty.
    WidgetAppearanceContext(
        const FixedRect* annotRect, int rotation, CosDoc document, bool xfaDocument = false);

    // Drops what was drawn. Null leaves box and rotation, or the document, as they are.
    void reset(const FixedRect* annotRect = nullptr, int rotation = 0, CosDoc document = nullptr);

    // A new form XObject, or the null object when nothing was drawn. Its fonts are then in the
    // form's default resources too.
    CosObj finish();

    ContentWriter& getWriter() { return writer_; }
    const FixedRect& getBox() const { return box_; }
    int getRotation() const { return rotation_; }
    CosDoc getDocument() const { return document_; }
    FixedMatrix getRotationMatrix() const; // from the box to the widget's rectangle at the origin

    // Whether the widget has an MK dictionary, as it has until told otherwise. Without one the text
    // is drawn in the font that the default appearance has set.
    void setHasCharacteristics(bool has) { hasCharacteristics_ = has; }
    bool hasCharacteristics() const { return hasCharacteristics_; }

    // Every clip is ended by restoreState.
    void clipToRect(const FixedRect& rect);
    // Turns the annotation's rectangle into the box less the inset, and clips to that.
    void clipToBox(FixedRect& rect, Fixed inset);
    void restoreState();
    void concatMatrix(const FixedMatrix& matrix);

    // Frames and marks. No rectangle means the box.

    void drawFrame(const FixedRect* rect, const WidgetFrame& frame);
    void drawRoundFrame(const FixedRect* rect, const WidgetFrame& frame);
    void fillBackground(Fixed opacity, const ColorSpec* color, bool save); // white without a colour
    enum class CirclePaint { fill, stroke, closeStroke };
    void drawCircle(Fixed x, Fixed y, Fixed radius, const ColorSpec* color, CirclePaint paint);
    void drawCross(const FixedRect& rect, const ColorSpec& color);

    // Text. Attributes without a size mean the largest that fits.

    void beginVariableText();
    void endVariableText();
    // Begins a text object with the operators of the default appearance; nothing when it is no
    // string. The others put a size in the place of an automatic one: the given one, or the default
    // one for 0; the largest at which the text fits.
    void writeDefaultAppearance(CosObj string);
    void writeDefaultAppearanceWithSize(CosObj string, Fixed size);
    void writeDefaultAppearanceAutoSize(CosObj string, const TextAttributes& attributes,
        const FormString& text, Fixed borderInset, bool multiline);

    // The text goes into the box less the insets. The extent receives what it takes, 0 for no text:
    // its width as the right edge and its height as the top edge.
    void drawSingleLineText(const FixedRect& insets, const TextEditAttrs& attrs,
        const FormString& text, FixedRect* extent = nullptr);
    void drawMultiLineText(const FixedRect& insets, const TextEditAttrs& attrs,
        const FormString& text, FixedRect* extent = nullptr);
    void drawRichText(const FormString& xhtml, TextEditAttrs& attrs, const FixedRect& insets,
        bool multiline, FixedRect* extent = nullptr);
    // The size at which a line fits, from 4 to the default size.
    Fixed measureText(
        const FormString& text, const TextEditAttrs& attrs, Fixed width, Fixed height);

    void drawBarcode(
        const XFABarcodeParams& barcode, const TextEditAttrs& attrs, const PMPGenParamSet* options);

    // An icon with a caption beside it, in the part of the box that the border leaves. `layout` is
    // the TP of the widget's MK: 0 caption only, 1 icon only, the caption 2 below, 3 above, 4 right
    // of, 5 left of or 6 over the icon. `plain` draws the caption alone, in the font of the default
    // appearance, as the marks of check boxes are. Raises errBadParameter for attributes that no
    // default appearance can have.
    void drawIconAndCaption(const IconFit& fit, Fixed borderInset, std::uint32_t layout,
        CosObj icon, const TextAttributes& attributes, const FormString& caption, bool plain);

    // Rows of a list, from the top downwards: setUpRows, a band behind each selected row,
    // startRows, then the rows.

    void setUpRows(Fixed borderWidth, const TextAttributes& attributes, HostText locale = nullptr);
    void fillRowBand(Fixed offset, Fixed height, const ColorSpec& color);
    void goOnInFont(const TextEditAttrs& attrs);
    void startRows();
    // In a colour of its own, or in that of the attributes.
    void drawRow(const FormString& text, Fixed height, const ColorSpec* color = nullptr);
    Fixed getRowHeight(const FormString& text);

    // An appearance that exists as a part of this one, and the mark that says that its text goes
    // on: a plus sign in the lower right corner.
    void drawExistingAppearance(CosObj form);
    void drawOverflowIndicator(Fixed size, Fixed inset);

private:
    bool hasCodesOfItsOwn(const TextEditAttrs& attrs) const;

    struct Rows {
        Fixed borderWidth = 0;
        TextEditAttrs text;
        Fixed lineHeight = 0;
        FixedRect box; // of the row that was drawn last
    };

    void drawText(const FixedRect& insets, const TextEditAttrs& attrs, const FormString& text,
        bool multiline, FixedRect* extent);
    void drawPlainCaption(
        const FixedRect& area, const TextAttributes& attributes, const FormString& caption);
    void layOutIconAndCaption(const FixedRect& area, const IconFit& fit, Fixed gap,
        std::uint32_t place, CosObj icon, const TextAttributes& attributes,
        const FormString& caption);
    void writeDAText(CosObj string, std::optional<Fixed> size);
    void addDefaultFont();
    void addFontsToDefaultResources();

    ContentWriter writer_;
    FixedRect box_;
    int rotation_ = 0;
    CosDoc document_ = nullptr;
    Atom defaultFont_ = Atom::none; // that a default appearance has set
    bool hasCharacteristics_ = true;
    bool xfaDocument_ = false;
    std::optional<Rows> rows_;
};

// The existing appearance with the newly drawn text in the place of its own; the null object when
// that can't be done. `resources` are the form's default resources.
CosObj ReplaceVariableText(WidgetAppearanceContext& appearance, CosObj existing,
    const TextAttributes& attributes, CosObj resources);

// The newly drawn frame with the text of the existing appearance; the frame alone when that has no
// text of its own.
CosObj ReplaceAppearanceFrame(WidgetAppearanceContext& appearance, CosObj existing);
// Whether a look shows a text that nothing marks as the field's, as some programs write it: nobody
// can tell it from the frame.
bool HasUnmarkedText(CosObj appearance);

// The size from minimum to maximum, in steps, at which the text fits in the font of the attributes.
Fixed FitFontSize(CosDoc document, const TextAttributes& attributes, const FormString& text,
    Fixed width, Fixed height, bool multiline, Fixed minSize, Fixed maxSize, Fixed step = 0);

// The attributes as the text services take them, top aligned and without line metrics.
TextEditAttrs TextAttrsFromDA(const TextAttributes& attributes);
// The same for rows of a list, with the line metrics of the font and never an automatic size.
TextEditAttrs RowAttrsFromDA(
    CosDoc document, const TextAttributes& attributes, HostText locale, bool xfaDocument);

bool IsIdentityHFont(CosObj fontDictionary); // also when that can't be told
bool IsCJKFont(Atom fontName);
