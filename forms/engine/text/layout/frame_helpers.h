#pragma once

#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/layout/sparse_stream.h"

// Walks through the frames of a stream that has a display, each for one question.

// Where a walk is, or where it found its answer.
struct xqTextFrameLineInfo {
    std::size_t frameIndex = 0;
    std::size_t lineIndex = 0; // in that frame
    std::size_t lineNumber = 0; // through all frames
    xqMeasurement frameOffset; // the heights of the frames before
};

class xqTextFrameHelper : public xqTextFrameLineInfo {
public:
    enum class MissingFrames { skip, visit, create };

    virtual ~xqTextFrameHelper() = default;
    bool run(); // false when a visit has ended the walk
    xqTextDispLine* getCurrentLine() const; // null when there is none
    bool isInPieces() const { return stream_.getFrame(frameIndex)->isInPieces(); }

protected:
    xqTextFrameHelper(xqTextSparseStream& stream, MissingFrames mode)
        : stream_(stream)
        , mode_(mode)
    {
    }
    // These answer whether the walk goes on.
    virtual bool visitFrame(xqTextFrame& frame) = 0;
    virtual bool visitMissingFrame() { return true; }
    virtual void finish() { }

    xqTextSparseStream& stream_;

private:
    MissingFrames mode_;
};

class xqTextFrameDispInfo final : public xqTextFrameHelper {
public:
    xqTextFrameDispInfo(xqTextSparseStream& stream, bool ink)
        : xqTextFrameHelper(stream, MissingFrames::skip)
        , ink_(ink)
    {
    }
    std::optional<xqMeasureRect> bounds;

private:
    bool visitFrame(xqTextFrame& frame) override;
    bool ink_;
};

class xqTextFrameGfxDraw final : public xqTextFrameHelper {
public:
    xqTextFrameGfxDraw(xqTextSparseStream& stream, const xqTextDrawRequest& request)
        : xqTextFrameHelper(stream, MissingFrames::skip)
        , request_(request)
    {
    }
    bool getResult() const { return isComplete_; }

private:
    bool visitFrame(xqTextFrame& frame) override;
    const xqTextDrawRequest& request_;
    bool isComplete_ = true;
};

// Its walk ends at the line of that number.
class xqTextFrameLineFinder final : public xqTextFrameHelper {
public:
    xqTextFrameLineFinder(xqTextSparseStream& stream, std::size_t target)
        : xqTextFrameHelper(stream, MissingFrames::skip)
        , target_(target)
    {
    }

private:
    bool visitFrame(xqTextFrame& frame) override;
    std::size_t target_;
};

class xqTextFrameSelRect final : public xqTextFrameHelper {
public:
    xqTextFrameSelRect(
        xqTextSparseStream& stream, const xqTextHighlight& range, std::vector<xqMeasureRect>& rects)
        : xqTextFrameHelper(stream, MissingFrames::skip)
        , range_(range)
        , rects_(rects)
    {
    }

private:
    bool visitFrame(xqTextFrame& frame) override;
    const xqTextHighlight& range_;
    std::vector<xqMeasureRect>& rects_;
};

class xqTextFrameLineHelper : public xqTextFrameHelper {
protected:
    using xqTextFrameHelper::xqTextFrameHelper;
    bool visitFrame(xqTextFrame& frame) override;
    // The lines of the frame that can matter.
    virtual xqTextFrame::LineSpan chooseLines(const xqTextFrame& frame) const
    {
        return {0, frame.getLineCount()};
    }
    virtual bool visitLine(xqTextDispLine& line) = 0;
};

// The first line that reaches below an offset, or else the last. Unless all lines match, one that
// is kept with the line before gives way to that.
class xqTextFrameOffsetFinder final : public xqTextFrameLineHelper {
public:
    xqTextFrameOffsetFinder(xqTextSparseStream& stream, const xqMeasurement& target, bool matchAll)
        : xqTextFrameLineHelper(stream, MissingFrames::create)
        , target_(target)
        , matchAll_(matchAll)
    {
    }
    const xqTextDispLine* foundLine = nullptr;
    xqTextFrameLineInfo found;

private:
    bool visitFrame(xqTextFrame& frame) override;
    xqTextFrame::LineSpan chooseLines(const xqTextFrame& frame) const override;
    bool visitLine(xqTextDispLine& line) override;
    xqMeasurement target_;
    bool matchAll_;
};

// Without a list, its walk ends at the first break.
class xqTextFramePageBreak final : public xqTextFrameLineHelper {
public:
    xqTextFramePageBreak(xqTextSparseStream& stream, std::vector<xqMeasurement>* offsets)
        : xqTextFrameLineHelper(stream, MissingFrames::create)
        , offsets_(offsets)
    {
    }

private:
    bool visitLine(xqTextDispLine& line) override;
    std::vector<xqMeasurement>* offsets_;
};

// Finds the first line that has something inside it, or else the last that has it at its end.
class xqTextFrameCaret : public xqTextFrameLineHelper {
public:
    bool find();

protected:
    using xqTextFrameLineHelper::xqTextFrameLineHelper;
    virtual xqTextLineStatus testLine(xqTextDispLine& line) = 0;

private:
    bool visitLine(xqTextDispLine& line) final;
    void finish() final;
    std::optional<xqTextFrameLineInfo> saved_;
};

class xqTextFrameCaretRect : public xqTextFrameCaret {
public:
    xqTextFrameCaretRect(xqTextSparseStream& stream, const xqTextPosnBase& position,
        bool acceptsLineEnd = false, bool inLine = true)
        : xqTextFrameCaret(stream, MissingFrames::visit)
        , position_(position)
        , acceptsLineEnd_(acceptsLineEnd)
        , inLine_(inLine)
    {
    }
    xqMeasureRect rect; // in the line, or else in its frame

private:
    bool visitMissingFrame() override;
    xqTextFrame::LineSpan chooseLines(const xqTextFrame& frame) const override;
    xqTextLineStatus testLine(xqTextDispLine& line) override;
    xqTextPosnBase position_;
    bool acceptsLineEnd_;
    bool inLine_;
};

class xqTextFrameCaretPosn final : public xqTextFrameCaret {
public:
    xqTextFrameCaretPosn(xqTextSparseStream& stream, const xqTextStream& hitStream,
        const xqMeasurePoint& point, bool reportNested)
        : xqTextFrameCaret(stream, MissingFrames::skip)
        , hitStream_(hitStream)
        , point_(point)
        , reportNested_(reportNested)
    {
    }
    xqTextPosnBase position;

private:
    xqMeasurePoint getPointFrom(const xqMeasurePoint& origin) const;
    xqTextFrame::LineSpan chooseLines(const xqTextFrame& frame) const override;
    xqTextLineStatus testLine(xqTextDispLine& line) override;
    const xqTextStream& hitStream_;
    xqMeasurePoint point_;
    bool reportNested_;
};

class xqTextFrameCaretStartEnd final : private xqTextFrameCaretRect {
public:
    xqTextFrameCaretStartEnd(xqTextSparseStream& stream, const xqTextPosnBase& position)
        : xqTextFrameCaretRect(stream, position)
        , positionStream_(position.getStream())
    {
    }
    bool findEdge(bool atEnd, bool visual, xqTextPosnBase& out);

private:
    xqTextStream* positionStream_;
};
