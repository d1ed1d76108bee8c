#pragma once

#include "forms/xfa/layout/box/captioned_box.h"

#include <vector>

// A field or draw whose content is text. It always knows its size, but may let go of its laid-out
// text: whoever asks for that gets it made anew. That of a cut object is shared by its pieces.
class XFABoxModelContentImpl final : public XFABoxModelCaptionableImpl {
public:
    static constexpr xqClassId classId = 31496;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelCaptionableImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    using XFABoxModelCaptionableImpl::XFABoxModelCaptionableImpl;
    ~XFABoxModelContentImpl() override;

    // Null for a draw that is drawn from what the template brings.
    xqTextRegion* getTextRegion();
    xqTextDisplay* getTextDisplay();
    // What this piece shows of the text; nothing without a text. also: getTextPositions
    struct Positions {
        xqTextPosn start, end;
    };
    const Positions* getTextPositions();
    void dropText(); // unless it is a piece, or somebody edits it

    // The highest place at which it can be cut, at or above that height; 0 for none.
    xqMeasurement getSplitHeight(const xqMeasurement& height);
    std::vector<xqMeasurement> getPageBreaks(); // from the top of the content

    void resetLayout() override;
    void relayoutGrowable(bool full) override;
    bool hasTextContent() const override { return true; }
    xqString getContentText(const char* format) const override;
    bool drawContent(const XFATextDrawing& drawing) override;
    bool isContentOverflowing() const override;
    std::int32_t getDisplayMarker() const override;
    bool hasResolvedReferences() const override { return hasResolvedReferences_; }
    bool isSplitPiece() const override { return piece_ || (getCaption() && getCaption()->piece); }
    bool hasPageBreak() const override;
    XFABoxModel split(const xqMeasurement& height, bool isForced = false) override;

protected:
    void prepare() override;
    void place() override;

private:
    void makeText();
    void ensureText(); // as it was, after it has let go
    TextSize measureContent(const TextLimits& limits);
    void showAll();
    void splitCaption(XFABoxModelContentImpl& lower, const xqMeasurement& height);

    xqRef<XFAOMRADisplayImpl> display_; // null while it has let go
    std::unique_ptr<Positions> positions_;
    std::optional<xqMeasureRect> piece_; // in the display's space, once the object is cut
    bool hasResolvedReferences_ = false;
    bool hasPageBreak_ = false;
};
