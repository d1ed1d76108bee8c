#pragma once

#include "forms/document/xfa_output/base/shapes/outline.h"
#include "forms/xfa/layout/environment/layout_handler.h"
#include "forms/xfa/layout/nodes/layout_node.h"

class DeviceDriver;

// These stand between a laid-out text and a device, for as long as one object is drawn. Each piece
// becomes the device's current box and then a run of text, a line or a rectangle.

// Draws and captions.
class PAStaticTextHandler : public XFALayoutHandler {
public:
    PAStaticTextHandler(DeviceDriver& driver, XFAModelImpl* model)
        : XFALayoutHandler(model)
        , driver_(driver)
    {
    }

    bool takesLetterSpacing() const override;
    void drawText(const xqMeasurePoint& position, const xqString& text, const xqFontInstance& font,
        const XFAFontAppearance& look) override;
    void drawChars(const xqMeasurePoint& position, std::span<const std::uint32_t> glyphs,
        const xqFontInstance& font, const XFAFontAppearance& look) override;
    void drawRectangle(const xqMeasureRect& rect, XFANodeImpl& rectangle) override;
    void drawLine(
        const xqMeasurePoint& from, const xqMeasurePoint& extent, XFANodeImpl& line) override;
    void setClipRect(const xqMeasureRect& rect) override;
    void beginParagraph() override;
    void setSourceText(std::u32string_view text) override;
    void drawGlyphRuns(const xqGfxClusterList& clusters, bool isRightToLeft) override;
    void beginNestedStream(const xqGfxStyle& style) override;
    void endNestedStream(const xqGfxStyle& style) override;

protected:
    DeviceDriver& driver_;
};

// The values of fields, which may stand beside the place that they were laid out for.
class PAFieldTextHandler : public PAStaticTextHandler {
public:
    PAFieldTextHandler(DeviceDriver& driver, XFAModelImpl* model, const xqMeasurement& xOffset = {})
        : PAStaticTextHandler(driver, model)
        , xOffset_(xOffset)
    {
    }

    void drawText(const xqMeasurePoint& position, const xqString& text, const xqFontInstance& font,
        const XFAFontAppearance& look) override;
    void drawChars(const xqMeasurePoint& position, std::span<const std::uint32_t> glyphs,
        const xqFontInstance& font, const XFAFontAppearance& look) override;
    void drawRectangle(const xqMeasureRect& rect, XFANodeImpl& rectangle) override;
    void drawLine(
        const xqMeasurePoint& from, const xqMeasurePoint& extent, XFANodeImpl& line) override;

protected:
    // Before each run: what stands behind it.
    virtual void drawBehind(const xqMeasurePoint& /* position */) { }

private:
    xqMeasurement xOffset_;
};

// A list whose selected items have a gray ground.
class PAChoiceListSelectTextHandler final : public PAFieldTextHandler {
public:
    PAChoiceListSelectTextHandler(
        DeviceDriver& driver, XFALayoutNodeImpl& list, const xqMeasurement& xOffset = {});

    bool highlightsSelection = false;
    void setSourceText(std::u32string_view text) override;

protected:
    void drawBehind(const xqMeasurePoint& position) override;

private:
    XFALayoutNode list_;
    xqMeasurement lineHeight_;
    xqString pendingText_; // of the item whose run comes next
};

// Symbols.
class PAGraphicHandler final : public PAStaticTextHandler {
public:
    using PAStaticTextHandler::PAStaticTextHandler;

    void drawLine(
        const xqMeasurePoint& from, const xqMeasurePoint& extent, XFANodeImpl& line) override;
    void setSourceText(std::u32string_view) override { }
    void beginNestedStream(const xqGfxStyle&) override { }
    void endNestedStream(const xqGfxStyle&) override { }
};
