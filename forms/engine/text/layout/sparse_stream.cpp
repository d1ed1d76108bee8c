/*
 * Keeps the frames that a text is laid out in, and its display. A frame's text runs from its own
 * start to that of the next frame, so inserting or removing one also settles where its neighbour's
 * text ends. Slots can be null after a removal, and getFrame hides detached frames unless asked
 * for them raw, so callers have to expect null.
 */
#include "forms/engine/text/layout/sparse_stream.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/model/range.h"

#include <algorithm>

xqTextSparseStream::xqTextSparseStream() = default;

// A copy shares the context but starts without frames or a display of its own.
xqTextSparseStream::xqTextSparseStream(const xqTextSparseStream& source)
    : xqTextStream(source)
    , context_(source.context_)
{
}

xqTextSparseStream::xqTextSparseStream(const xqTextStream& source, xqGfxAttrPool* pool)
    : xqTextStream(source, pool)
{
}

xqTextSparseStream::xqTextSparseStream(const xqString& text)
    : xqTextStream(text)
{
}

xqTextSparseStream::~xqTextSparseStream()
{
    // The display goes first, while the frames still exist.
    ownDisplay_.reset();
    removeFramesFrom(0, false);
}

xqStyleSheet* xqTextSparseStream::getStyleSheet(const xqTextStream* fallback) const
{
    return ownStyleSheet ? ownStyleSheet : xqTextStream::getStyleSheet(fallback);
}

xqTextContext& xqTextSparseStream::ensureContext()
{
    if (!context_)
        context_ = makeRef<xqTextContext>();
    return *context_;
}

void xqTextSparseStream::setContext(xqTextContext* context)
{
    if (context_ == context)
        return;
    context_ = context;
    if (ownDisplay_)
        ownDisplay_->requestRewrap();
}

xqTextFrame* xqTextSparseStream::getFrame(std::size_t index, bool raw) const
{
    xqTextFrame* frame = index < frames_.size() ? frames_[index].get() : nullptr;
    return frame && (raw || !frame->isDetached()) ? frame : nullptr;
}

// Fills the list up to the index: asking for frame 3 when there is only frame 0 creates 1, 2 and
// 3. If createNextFrame gives none, the answer is null and those already made stay.
xqTextFrame* xqTextSparseStream::getOrCreateFrame(std::size_t index, bool install)
{
    if (index < frames_.size()) {
        xqTextFrame* frame = frames_[index].get();
        return frame && frame->isDetached() ? renewFrame(index) : frame;
    }
    while (frames_.size() <= index) {
        xqRef<xqTextFrame> frame = createNextFrame();
        if (!frame)
            return nullptr;
        if (install) {
            // Its layout would drop it again while no text reaches it.
            if (ownDisplay_)
                ownDisplay_->suspend();
            const AtEnd resume([&] {
                if (ownDisplay_)
                    ownDisplay_->endSuspension(true);
            });
            insertFrame(frames_.size(), std::move(frame));
        } else {
            // It is only stored: it gets no start position here, and the display isn't told.
            frame->stream_ = this;
            frames_.push_back(std::move(frame));
        }
    }
    return frames_[index].get();
}

void xqTextSparseStream::insertFrame(std::size_t index, xqRef<xqTextFrame> frame)
{
    if (index >= frames_.size()) {
        index = frames_.size();
        // Done before the insertion, while the last frame is still the one whose line ended the
        // text.
        markFinalLine(false);
    }
    frames_.insert(frames_.begin() + index, frame);
    frame->stream_ = this;
    xqTextPosnBase start;
    // The new frame is already in the list, so this finds the start of the frame it pushed back,
    // or else the end of the text. It begins there and has no text yet.
    getNextFrameStart(index, start);
    frame->setStartPosition(start);
    if (xqTextDisplay* display = getDisplay())
        display->pointChanged(*this, start.getIndex());
}

void xqTextSparseStream::removeFrame(
    std::size_t index, bool notify, bool removeArg, bool deleteText)
{
    // This reference keeps the frame alive once its slot is cleared, for the calls that follow.
    const xqRef<xqTextFrame> frame = getFrame(index, true);
    if (!frame)
        return;
    if (notify)
        onFrameRemoving(index, removeArg, deleteText);
    if (deleteText)
        deleteFrameText(index);
    // The layout after the deletion may have dropped it.
    if (getFrame(index, true) != frame.get())
        return;
    if (notify)
        onFrameRemoved(index);
    // Cleared rather than erased, which keeps the other indexes valid; callers that want a shorter
    // list cut it themselves.
    frames_[index] = nullptr;
    frame->deleteLines();
    frame->stream_ = nullptr;
}

void xqTextSparseStream::removeFramesFrom(std::size_t index, bool withText)
{
    for (std::size_t i = index; i < frames_.size(); ++i)
        removeFrame(i, withText, withText, withText);
    // Layout after a text deletion can shorten the list, and resize must not lengthen it again
    // with null frames.
    frames_.resize(std::min(index, frames_.size()));
}

void xqTextSparseStream::truncateFrames(std::size_t index)
{
    if (frames_.size() <= index)
        return;
    for (; frames_.size() > index; frames_.pop_back())
        removeFrame(frames_.size() - 1, true, false, false);
    // The last frame that is left now ends the text.
    markFinalLine(true);
}

void xqTextSparseStream::markFinalLine(bool set, std::optional<std::size_t> lineIndex)
{
    const xqTextFrame* frame = frames_.empty() ? nullptr : getFrame(frames_.size() - 1);
    // A line index past the end is cut to the last line.
    if (frame && frame->getLineCount() > 0)
        frame->getLine(std::min(lineIndex.value_or(textEnd), frame->getLineCount() - 1))
            .flags.endsText
            = set;
}

void xqTextSparseStream::deleteFrameText(std::size_t index)
{
    const xqTextFrame* frame = getFrame(index, true);
    if (!frame)
        return;
    xqTextPosnBase end;
    getNextFrameStart(index, end);
    xqTextRange(this, frame->getStartPosition().getIndex(), end.getIndex()).deleteText();
}

void xqTextSparseStream::getNextFrameStart(std::size_t index, xqTextPosnBase& position)
{
    // A cleared slot or a frame without a start counts as no next frame, and the end of the text
    // is taken.
    const xqTextFrame* next = getFrame(index + 1, true);
    if (next && next->getStartPosition())
        position = next->getStartPosition();
    else
        position.attachAt(this, textEnd);
}

xqTextFrame* xqTextSparseStream::releaseFrame(xqTextFrame& frame)
{
    const auto entry = std::ranges::find(frames_, &frame, &xqRef<xqTextFrame>::get);
    // A frame that isn't in this stream is handed back as it is.
    return entry == frames_.end() ? &frame : renewFrame(entry - frames_.begin());
}

xqTextDisplay& xqTextSparseStream::createDisplay(xqTextScroller* scroller, xqGfxEnv* environment)
{
    xqTextDisplay* display = getDisplay();
    if (!display) {
        ownDisplay_ = std::make_unique<xqTextDisplay>(scroller, environment);
        ownDisplay_->optionWord = displayOptionWord;
        ownDisplay_->bind(*this, false, nullptr);
        return *ownDisplay_;
    }
    // A scroller that is already connected stays, and the one passed in is then ignored.
    if (!display->getConnection().getScrollingObject()) {
        display->optionWord = displayOptionWord;
        display->getConnection().setScrollingObject(scroller);
        display->updateScrollRanges();
    }
    return *display;
}

xqTextDisplay& xqTextSparseStream::attachDisplayWithAttr(
    const xqTextAttr* attr, xqGfxEnv* environment)
{
    if (!ownDisplay_)
        ownDisplay_ = std::make_unique<xqTextDisplay>(nullptr, environment);
    ownDisplay_->bind(*this, false, attr);
    return *ownDisplay_;
}
