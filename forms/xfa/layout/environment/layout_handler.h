#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/engine/fonts/font_instance.h"
#include "forms/xfa/config/fonts/font_appearance.h"
#include "forms/xfa/dom/model/model.h"

#include <span>

class xqGfxClusterList;
class xqGfxStyle;

// Receives what the layout driver draws: texts, and rules and boxes as XFA's own elements.
class XFALayoutHandler {
public:
    explicit XFALayoutHandler(XFAModelImpl* model) // of the node that is drawn; may be null
        : model_(model)
    {
    }
    virtual ~XFALayoutHandler() = default;
    XFALayoutHandler(const XFALayoutHandler&) = delete;

    // In which the elements are made.
    XFAModelImpl* getModel() const { return model_.get(); }

    // Whether a run may have `letterSpacing` in its look. Else each letter of a spaced text comes
    // as a run of its own.
    virtual bool takesLetterSpacing() const { return false; }
    virtual void drawText(const xqMeasurePoint& position, const xqString& text,
        const xqFontInstance& font, const XFAFontAppearance& look)
        = 0;
    virtual void drawChars(const xqMeasurePoint& position, std::span<const std::uint32_t> glyphs,
        const xqFontInstance& font, const XFAFontAppearance& look)
        = 0;
    virtual void drawRectangle(const xqMeasureRect& rect, XFANodeImpl& rectangle) = 0;
    virtual void drawLine(
        const xqMeasurePoint& from, const xqMeasurePoint& extent, XFANodeImpl& line)
        = 0;
    virtual void setClipRect(const xqMeasureRect& rect) = 0; // all 0 for none
    virtual void beginParagraph() { } // before the first line of a paragraph
    virtual void setSourceText(std::u32string_view) { }
    virtual void drawGlyphRuns(const xqGfxClusterList&, bool) { }
    virtual void beginNestedStream(const xqGfxStyle&) { }
    virtual void endNestedStream(const xqGfxStyle&) { }

private:
    xqRef<XFAModelImpl> model_;
};
