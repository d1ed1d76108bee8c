#pragma once

#include "forms/engine/text/layout/frame.h"
#include "forms/engine/text/model/stream.h"

#include <optional>
#include <vector>

class xqGfxEnv;
class xqTextScroller;

// A stream that can be laid out, in frames of its own. It gets its display when somebody asks.
class xqTextSparseStream : public xqTextStream {
public:
    enum class Direction { none, leftToRight, rightToLeft };

    xqTextSparseStream();
    xqTextSparseStream(const xqTextSparseStream& source); // shares its context
    xqTextSparseStream(const xqTextStream& source, xqGfxAttrPool* pool);
    explicit xqTextSparseStream(const xqString& text);
    ~xqTextSparseStream() override;

    xqStyleSheet* getStyleSheet(const xqTextStream* fallback = nullptr) const override;
    xqTextContext* getContext() const override { return context_.get(); }
    xqTextContext& ensureContext();
    void setContext(xqTextContext* context);

    // Gives a detached frame its lines again.
    virtual xqTextFrame* renewFrame(std::size_t index) = 0;
    virtual xqRef<xqTextFrame> createNextFrame() { return nullptr; }
    virtual void onFrameRemoving(std::size_t, bool, bool) { }
    virtual void onFrameRemoved(std::size_t) { }
    virtual bool isDisplayStream() const { return false; } // with one frame and no more

    std::size_t getFrameCount() const { return frames_.size(); }
    // Null beyond the table, for an empty entry, and unless raw for a detached frame.
    xqTextFrame* getFrame(std::size_t index, bool raw = false) const;
    xqTextFrame* getOrCreateFrame(std::size_t index, bool install); // null when there is no more
    void insertFrame(std::size_t index, xqRef<xqTextFrame> frame);
    // Leaves the entry empty.
    void removeFrame(std::size_t index, bool notify, bool removeArg, bool deleteText);
    void removeFramesFrom(std::size_t index, bool withText);
    void truncateFrames(std::size_t index);
    // Whether the last frame's last line, or that line of it, ends the text.
    void markFinalLine(bool set, std::optional<std::size_t> lineIndex = std::nullopt);
    void deleteFrameText(std::size_t index);
    void getNextFrameStart(std::size_t index, xqTextPosnBase& position);
    xqTextFrame* releaseFrame(xqTextFrame& frame);

    // The display that it has or lies in, else a new one, laid out. Both may be null.
    xqTextDisplay& createDisplay(
        xqTextScroller* scroller = nullptr, xqGfxEnv* environment = nullptr);
    xqTextDisplay& attachDisplayWithAttr(const xqTextAttr* attr, xqGfxEnv* environment = nullptr);

    std::uint32_t displayOptionWord = 0; // for the display that it creates
    Direction directionOverride = Direction::none; // of paragraphs that name none
    xqStyleSheet* ownStyleSheet = nullptr; // not owned

private:
    friend class xqTextDisplay;

    xqRef<xqTextContext> context_;
    std::vector<xqRef<xqTextFrame>> frames_;
    std::unique_ptr<xqTextDisplay> ownDisplay_;
};
