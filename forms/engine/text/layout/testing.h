/*
 * Helpers that lay out a text and report the result in a form that is easy to compare. A text is
 * written into a stream, laid out by making its display, and read back as one string with marks
 * between lines and frames. The device puts nothing on a screen but notes baselines and the caret,
 * and pages are made one by one as they are asked for.
 */
#pragma once

#include "forms/engine/text/display/line/testing.h"

#include <set>

// An interactive device that keeps its caret, and the baselines that it has drawn on.
class ScreenDriver : public xqGfxDriver {
public:
    ScreenDriver() { setResolution(72000, 72000); }

    void absLineTo(const xqMeasurePoint&, std::uint32_t) override { }
    void absDrawRect(const xqMeasureRect&, std::uint32_t) override { }
    // A set, so several runs of text on one baseline count once.
    void absDrawText(const xqString&) override { baselines.insert(getAbsCurrentPoint().y); }
    void absDrawChars(std::span<const std::uint32_t>) override { absDrawText({}); }
    xqGfxDevInfo getDevInfo() const override
    {
        return {getClassId(), 72000, xqGfxDevInfo::Snap::none};
    }
    std::int64_t getDeviceHeight() const override { return 100'000'000; }
    std::int64_t getDeviceWidth() const override { return 100'000'000; }
    bool isInteractive() const override { return true; }
    void applyClip(const xqMeasureRect&) override { }
    void showCaret() override { showsCaret = true; }
    void hideCaret() override { showsCaret = false; }
    void setCaretPos(const xqMeasurePoint& position) override { caret = position; }
    void setCaretSize(const xqMeasurement& width, const xqMeasurement& height) override
    {
        caretSize = {width, height};
    }

    std::set<xqMeasurement> baselines;
    xqMeasurePoint caret;
    xqMeasurePoint caretSize;
    bool showsCaret = false;
};

class Screen : public xqGfxEnv {
public:
    xqGfxDriver* getDriver() override { return &driver; }
    ScreenDriver driver;
};

// Collects what a display wants to be drawn again.
class Damage : public xqGfxConnect {
public:
    void invalidate(const xqMeasureRect& rect, bool) override { rects.push_back(rect); }
    void invalidateTarget(xqGfxEnv*, const xqMeasureRect& rect, bool) override
    {
        rects.push_back(rect);
    }
    std::vector<xqMeasureRect> rects;
};

// A text that fills as many frames as it needs, whose widths take turns.
class PagedStream : public xqTextSparseStream {
public:
    PagedStream(std::vector<double> widths, double height, std::size_t mostFrames = 1000)
        : widths_(std::move(widths))
        , height_(height)
        , mostFrames_(mostFrames)
    {
    }
    xqTextFrame* renewFrame(std::size_t) override { return nullptr; }
    xqRef<xqTextFrame> createNextFrame() override
    {
        // Null means that there are no more frames, so a small limit leaves text without a place
        // to go.
        if (getFrameCount() == mostFrames_)
            return nullptr;
        // The count is the index of the frame to come: with widths 50 and 80, frames 0 and 2 are
        // 50 wide and frame 1 is 80. At least one width is needed, as the count is divided by
        // their number.
        return new Page({points(widths_[getFrameCount() % widths_.size()]), points(height_)});
    }

private:
    // Smallest and largest size are the same, so a page can't follow the size of its text.
    struct Page : xqTextFrame {
        explicit Page(const xqMeasurePoint& size)
            : size(size)
        {
        }
        xqMeasurement getMinWidth() const override { return size.x; }
        xqMeasurement getMaxWidth() const override { return size.x; }
        xqMeasurement getMinHeight() const override { return size.y; }
        xqMeasurement getMaxHeight() const override { return size.y; }
        xqMeasurePoint size;
    };
    std::vector<double> widths_;
    double height_;
    std::size_t mostFrames_;
};

class LayoutTest : public LineTest {
protected:
    // The one on top is slack for a line of just that many cells, and too little for another cell
    // if a cell is wider than it.
    static double widthOf(int characters) { return characters * cell + 1; }

    // Gives a stream the text in `attr`; "¶" is a paragraph mark.
    template <class Stream> Stream& write(Stream& stream, xqString text)
    {
        stream.setServices({&pool, &service});
        stream.setLegacy(legacy);
        stream.setText(text.replaceAll("¶", "\u2029"));
        xqTextRange(&stream).setTextAttr(attr);
        return stream;
    }

    // What the lines show, with "|" between them and "#" between frames.
    static std::string linesOf(xqTextSparseStream& stream)
    {
        // Making the display lays the text out, which creates the frames that are counted below.
        stream.createDisplay();
        std::u32string text;
        for (std::size_t i = 0; i < stream.getFrameCount(); ++i) {
            const xqTextFrame& frame = *stream.getFrame(i);
            // Two lines in the first frame and one in the next read "ab|cd#ef". A frame without
            // lines leaves no mark of its own.
            for (std::size_t j = 0; j < frame.getLineCount(); ++j)
                text += (j > 0          ? U"|"
                                : i > 0 ? U"#"
                                        : U"")
                    + frame.getLine(j).getContent().characters;
        }
        return std::string(xqString(text));
    }
    std::string wrapped(const xqString& text, int characters)
    {
        return linesOf(write(fill({}, widthOf(characters)), text));
    }
};
