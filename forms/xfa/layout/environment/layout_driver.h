#pragma once

#include "forms/engine/graphics/driver.h"

class XFALayoutEnv;
class XFALayoutHandler;

// Draws nothing itself: all goes to the handler that its environment has at the moment, and nothing
// happens while there is none. Lines and boxes become XFA's elements in the handler's model.
class XFALayoutDriver : public xqGfxDriver {
public:
    XFALayoutDriver();

    XFALayoutEnv* getLayoutEnv() const { return layoutEnv_; } // null until one takes it
    void setLayoutEnv(XFALayoutEnv* env) { layoutEnv_ = env; }

    // Around the text of a field. Only the driver that an editor has put under its text answers
    // true: it may report another origin meanwhile, and then hears of the end, too.
    virtual bool beginOffsetOrigin(const xqMeasurePoint& /* ofText */) { return false; }
    virtual void endOffsetOrigin() { }

    void absLineTo(const xqMeasurePoint& point, std::uint32_t flags) override;
    void absDrawRect(const xqMeasureRect& rect, std::uint32_t flags) override;
    void absDrawText(const xqString& text) override;
    void absDrawChars(std::span<const std::uint32_t> glyphs) override;
    void setRunText(std::u32string_view text) override;
    void setRunClusters(const xqGfxClusterList& clusters, bool flag) override;
    std::int32_t getTextMode() const override;
    bool hasContentHandler() const override { return true; }
    bool canSetCharSpacing() const override;
    xqMeasurement getCharSpacing() const override { return letterSpacing_; }
    void setCharSpacing(const xqMeasurement& spacing) override { letterSpacing_ = spacing; }
    void beginStyle(const xqGfxStyle& style) override;
    void endStyle(const xqGfxStyle& style) override;
    void beginParagraph() override;
    xqGfxDevInfo getDevInfo() const override;
    std::int64_t getDeviceHeight() const override;
    std::int64_t getDeviceWidth() const override;
    bool isInteractive() const override { return false; }
    void applyClip(const xqMeasureRect& clip) override { clip_ = clip; }

private:
    XFALayoutHandler* getHandler() const;
    template <class Draw> void drawClipped(Draw draw);

    XFALayoutEnv* layoutEnv_ = nullptr;
    xqMeasureRect clip_; // for the next text alone
    xqMeasurement letterSpacing_;
};
