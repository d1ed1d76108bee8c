#pragma once

#include "forms/engine/graphics/env.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/range.h"
#include "pellumo/api/types.h"

#include <functional>
#include <memory>

class CAgg;
class PeluFontService;
class xqBarcode;
struct TextEditAttrs;

// The engine's text of one field, with its box, its modes and the attributes that it starts from.
// Errors of the engine pass through. Font service, environment and pool must outlive it.
class PeluTextHandler : public xqGfxConnect {
public:
    // For a text that is never drawn.
    explicit PeluTextHandler(PeluFontService* fontService);
    // A region grows with its text; any other text has the size of its box.
    PeluTextHandler(
        PeluFontService* fontService, xqGfxEnv* env, xqGfxAttrPool* attributePool, bool isRegion);
    ~PeluTextHandler() override;

    xqTextDispStr& getStream() const { return *stream_; }
    xqTextDisplay* getDisplay() const { return stream_->getDisplay(); } // null until it is made
    xqTextDisplay& createDisplay(xqTextScroller* scroller = nullptr);
    const xqTextAttr& getBaseAttr() const { return baseAttr_; }
    PeluFontService* getFontService() const { return fontService_; }
    // The font of the attributes at the start of the text; may be null.
    xqFontInstance getFirstFont() const;

    // The box

    const xqMeasurement& getWidth() const { return width_; }
    const xqMeasurement& getHeight() const { return height_; }
    xqMeasureRect getBox() const { return {{}, {}, width_, height_}; }
    void setWidth(const xqMeasurement& width);
    void setHeight(const xqMeasurement& height);
    // Sets the size of regions; 0 is whatever the text needs.
    void setRegionSize(const xqMeasurement& width, const xqMeasurement& height);
    xqMeasurePoint getRegionSize() const;
    xqMeasurement getRegionWidth() const { return getRegionSize().x; }
    void fixWidthToContent(); // once
    // With `ink`, as wide as the glyphs are; else as the lines. Empty without a display.
    xqMeasureRect getContentExtent(bool ink) const;

    // Modes

    void setMultiline(bool on);
    std::size_t getMaxChars() const { return stream_->getMaxChars(); } // 0: any number
    void setMaxChars(std::size_t count) { stream_->setMaxChars(count, true); }
    bool isScrollable() const;
    void setScrollable(bool on);
    // Meanwhile the text may outgrow its box, and textFits tells whether it has.
    void enterTemporaryScroll();
    void leaveTemporaryScroll();
    bool textFits();
    bool overflowsComb(); // false for any other text
    bool fitsWithTab(const xqTextRange& lines) const;
    void suspendLayout() { stream_->suspendDisplay(true); }
    void resumeLayout() { stream_->suspendDisplay(false); }
    void setVerticalAlignment(xqTextAttr::VerticalAlign align);
    // Lines of a multi-line text are that many times as high as its font size; 0 for the font's.
    void setLineSpacingFactor(Fixed factor) { lineSpacingFactor_ = factor; }
    void setFitFromMaximum(bool on) { fitsFromMaximum_ = on; }

    // Gives all of the text the largest size at which it fits, and answers that. A limit of 0 is
    // the usual one.
    xqMeasurement fitFontSize(
        const xqMeasureRect& box, xqMeasurement minSize = {}, xqMeasurement maxSize = {});

    // Style and content. What is set is cut to the maximum length.

    // With `keepFontStyle` the style's bold and italic hold over what its font's name says.
    void applyStyle(const TextEditAttrs& style, bool keepFontStyle, bool resetTabs = false);
    void applyAttributes(const xqTextAttr& attr);
    xqString getPlainText() const { return stream_->getPlainText(true); }
    void setPlainText(xqString text);
    void setContentFrom(const xqTextStream& source);
    void setText(const xqString& text); // XHTML or plain
    xqString getXHTML(MeasureUnit unit = MeasureUnit::point) const;
    void setRichValue(const CAgg& spans);
    void setBarcodeContent(xqBarcode& barcode, const TextEditAttrs& style);

    // Digits and scripts. A zero of 0 is "0".

    // With `usePreference` the digits are shown as "0" unless the person likes national ones.
    void setNativeDigitZero(char32_t zero, bool usePreference);
    void setDigitZero(char32_t zero, bool persist);
    char32_t getNativeDigitZero();
    char32_t getDigitZero() const { return digitZero_; }
    void setThaiLocale();
    void applyThaiLocaleIfNeeded();
    // For plain text, which can't say its direction: unless the style does, the first letter of
    // each line tells.
    void followTextDirection();
    void followTypedDirection(std::size_t index); // of the line there

    void invalidate(const xqMeasureRect& rect, bool flag) override;
    void invalidateTarget(xqGfxEnv* target, const xqMeasureRect& rect, bool flag) override;

private:
    class SizeFitting;

    void setDirection(std::size_t start, std::size_t end, bool isRightToLeft);
    bool hasDirectionOfText(std::size_t start);
    xqTextRange wholeText() const { return xqTextRange(stream_.get()); }
    xqTextBlock& block() const { return static_cast<xqTextBlock&>(*stream_); }
    void applyLegacySettings(const TextEditAttrs& style);
    void applyFont(const TextEditAttrs& style, bool keepFontStyle);
    void applyAlignment(const TextEditAttrs& style);
    bool hasLineSpacing() const { return isMultiline_ && lineSpacingFactor_ != 0; }
    xqMeasurement lineHeightFor(const xqMeasurement& size) const;
    void setLineHeight(const xqTextMeasure& height);
    void withoutOverflowCheck(const std::function<void()>& change);
    void replaceContent(const std::function<void()>& replace);
    void setSpans(const CAgg& spans);
    void setHostRichText(const xqString& text);

    PeluFontService* fontService_;
    xqGfxEnv* env_ = nullptr;
    std::unique_ptr<xqTextDispStr> stream_;
    xqTextRegion* region_ = nullptr; // the stream, if it is one
    xqTextAttr baseAttr_;
    xqMeasurement width_, height_;
    bool isMultiline_ = false;
    bool isWidthFixed_ = false;
    bool isFitCheckForced_ = false;
    bool fitsFromMaximum_ = false;
    bool isDirectionOpen_ = false;
    char32_t digitZero_ = U'0';
    char32_t nativeDigitZero_ = U'0';
    Fixed lineSpacingFactor_ = 0;
};

// With `ink`, as wide as the glyphs are and as high as the lines.
xqMeasureRect GetDisplayExtent(const xqTextDisplay& display, bool ink);
