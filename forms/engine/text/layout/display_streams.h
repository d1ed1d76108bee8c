#pragma once

#include "forms/engine/text/layout/sparse_stream.h"

class xqTextLayout;

// A text in one frame, which keeps all its lines. A size that is negative is no limit; without a
// display the setters only store.
class xqTextDispStr : public xqTextSparseStream {
public:
    xqTextFrame* renewFrame(std::size_t) override { return nullptr; }
    bool isDisplayStream() const override { return true; }

    const xqMeasureRect& getFrameRect() const { return frame_->getRect(); }
    xqMeasurement getNeededWidth() const { return frame_->getNeededWidth(); }
    xqMeasurement getMinWidth() const { return frame_->getMinWidth(); }
    xqMeasurement getMinHeight() const { return frame_->getMinHeight(); }
    xqMeasurement getMaxWidth() const { return frame_->getMaxWidth(); }
    xqMeasurement getMaxHeight() const { return frame_->getMaxHeight(); }
    bool isMaxWidthUnset() const { return getMaxWidth().getValue() < 0; }
    bool isMaxHeightUnset() const { return getMaxHeight().getValue() < 0; }
    xqMeasurement getFixedWidth() const { return frame_->getFixedWidth(); }
    bool hasFixedWidth() const { return frame_->hasFixedWidth(); }
    xqMeasurement getFixedHeight() const { return frame_->getFixedHeight(); }
    bool hasFixedHeight() const { return frame_->hasFixedHeight(); }
    bool getOverflowCheck() const { return frame_->getOverflowCheck(); }
    std::size_t getLineCharCount() const { return frame_->getLineCharCount(); }
    void setLineCharCount(std::size_t count);
    void setNoWrap(bool noWrap);
    // For a text that nobody can scroll: what lies far beyond its largest size gets no lines. A
    // line takes a kilobyte, and a small file may ask for millions.
    void setHiddenTextOmitted(bool isOmitted);
    // For text that is being typed: a long line that isn't wrapped is laid out in pieces, and a key
    // takes its time by one of them. They look like one line.
    void setCutsLongLine(bool cuts);

    // Makes the display when there is none, and has it render those lines.
    bool renderInto(xqTextLayout& layout, bool characterMode, const xqTextPosnBase* from = nullptr,
        const xqTextPosnBase* to = nullptr, xqTextScroller* scroller = nullptr,
        xqGfxEnv* environment = nullptr);

protected:
    using xqTextSparseStream::xqTextSparseStream;

    void setFrame(xqRef<xqTextFrameDisp> frame);
    template <class Frame> Frame& frameAs() const { return static_cast<Frame&>(*frame_); }
    void requestRewrap();
    void requestPlacement();

private:
    xqRef<xqTextFrameDisp> frame_;
};

// A text that grows with its content, between a smallest and a largest size: at first both are a
// square inch.
class xqTextRegion : public xqTextDispStr {
public:
    static constexpr xqClassId classId = 18546;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqTextDispStr::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    xqTextRegion();
    xqTextRegion(const xqTextRegion& source, xqGfxAttrPool* pool = nullptr);
    explicit xqTextRegion(const xqString& text);
    xqTextRegion& operator=(const xqTextRegion& other); // the text and the sizes

    void setMinWidth(const xqMeasurement& width);
    void setMinHeight(const xqMeasurement& height);
    void setWidth(const xqMeasurement& width); // the largest
    void setHeight(const xqMeasurement& height);
    // What the lines are aligned in, whatever they are wrapped to.
    void setFixedWidth(const xqMeasurement& width);
    void setFixedHeight(const xqMeasurement& height);
    void setFixedSize(const xqMeasurement& width, const xqMeasurement& height);
    void setOverflowCheck(bool refusesOverflow); // at first it does
};

// A text of one size, at first a square inch. Text that is too high hangs out of it.
class xqTextBlock : public xqTextDispStr {
public:
    static constexpr xqClassId classId = 18545;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqTextDispStr::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    xqTextBlock();
    xqTextBlock(const xqTextBlock&) = delete;

    void setWidth(const xqMeasurement& width);
    void setHeight(const xqMeasurement& height);
    void setOverflowCheck(bool refusesOverflow);
};

// Without limits: its text is never wrapped.
class xqTextLabel : public xqTextDispStr {
public:
    static constexpr xqClassId classId = 18543;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqTextDispStr::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    xqTextLabel();
    xqTextLabel(const xqTextLabel& source); // shares its context
    xqTextLabel& operator=(const xqTextLabel& other);
};
