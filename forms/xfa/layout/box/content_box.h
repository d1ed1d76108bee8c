#pragma once

#include "forms/xfa/layout/box/captioned_box.h"

#include <vector>

// A field or draw whose content is text. It always knows its size, but has its laid-out text only
// while it is measured, cut or drawn, and a little longer. Whoever asks for it gets it made anew;
// then it stays until dropText. That of a cut object stays, too: its pieces share it.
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
    // What this piece shows of the text; nothing without a text.
    struct Positions {
        xqTextPosn start, end;
    };
    const Positions* getTextPositions();
    const Positions* peekTextPositions(); // the text may go with the next one that is laid out
    // The text with the part that is shown of it, which is empty where there is nothing to show.
    std::pair<xqRef<XFAOMRADisplayImpl>, xqMeasureRect> getShownLines();
    // Where the lines of a piece begin and end, from its top: they are aligned in the whole object.
    std::pair<xqMeasurement, xqMeasurement> getLinesOfPiece();
    void dropText(); // unless it is a piece, breaks the page, or shows other objects

    // The highest place at which it can be cut, at or above that height; 0 for none.
    xqMeasurement getSplitHeight(const xqMeasurement& height);
    bool isTextAbove(const xqMeasurement& height);
    // In a table's row, a cell with less text than the others needn't have any below the cut. It is
    // aligned in the part above then.
    bool canTextEndAbove(const xqMeasurement& height);
    XFABoxModel splitBelowText(const xqMeasurement& height); // after that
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

    struct Cut {
        xqMeasurement y; // in the text's space
        xqTextPosn position; // what comes below it
        bool isAfterMark = false; // of a paragraph, which no piece shows
    };

protected:
    void prepare() override;
    void place() override;

private:
    bool hasText() const; // of its own, not what the template brings
    void placeParts(); // caption and content
    void makeRoomForLines();
    void makeText();
    void ensureText(); // as it was, after it has let go
    TextSize measureContent(const TextLimits& limits);
    void showAll();
    xqMeasureRect getShownRect() const; // of the text
    bool isAboveText(const xqMeasurement& y) const;
    XFABoxModel splitAt(const Cut& cut);
    xqMeasurement getHeightBelowText() const;
    void splitCaption(XFABoxModelContentImpl& lower, const xqMeasurement& height);

    xqRef<XFAOMRADisplayImpl> display_; // null while nobody needs it
    std::unique_ptr<Positions> positions_;
    std::optional<xqMeasureRect> piece_; // in the display's space, once the object is cut
    bool hasGivenMargins_ = false; // to lines that had no room
    bool isTextKept_ = false; // as somebody has asked for it
    bool hasResolvedReferences_ = false;
    bool hasPageBreak_ = false;
};
