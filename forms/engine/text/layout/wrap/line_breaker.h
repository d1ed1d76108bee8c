#pragma once

#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/layout/wrap/hyphenation.h"
#include "forms/engine/text/layout/wrap/tab_tracker.h"
#include "forms/engine/text/layout/wrap/wrap_line.h"

// Cuts one measured block into lines, and commits them. Widths are in points.
class xqTextBreakState {
public:
    xqTextBreakState(xqTextWrapLine& line, xqTextWrapPoint point, bool isInList);

    // False when the block was left before its end.
    bool breakIntoLines();

private:
    enum class Break { atOpportunity, insideWord };

    void readParagraph(const xqTextAttr& attr);
    void computeGeometry();
    xqTextWrapCluster getCluster(std::size_t start) const;
    bool isOpportunity(std::size_t index) const { return !flags_.empty() && flags_[index] & 1; }
    bool cutIntoCells();
    bool wrapClusters();
    bool overflows(const xqTextWrapCluster& cluster) const;
    bool endLineHere(xqTextParagraphEnd end);
    bool breakAt(Break where, std::size_t& next);
    bool emitLine(xqTextBreakKind kind, xqTextParagraphEnd end = xqTextParagraphEnd::none);
    void turnTrailingTabsIntoSpaces();
    std::optional<std::size_t> countSpacesBehindTabs() const;
    bool prepareNextLine(xqTextBreakKind kind);
    xqTextWrapPoint::Context readContext(std::size_t end);
    bool isWideInOwnFont(std::size_t index) const;
    bool partsUnjoinedLetters(std::size_t index) const;
    bool isShapedAlone(std::size_t index);
    xqTextPosnBase findResumablePosition(std::size_t index);

    xqTextWrapLine& line_;
    xqTextWrapState& state_;
    const xqTextLegacy legacy_;
    const bool isInList_;
    const bool isBounded_;
    xqTextWrapPoint point_; // of the line that is being filled
    xqTextAttrRef blockAttr_;
    bool isFirstLine_ = true;
    std::size_t contextEnd_ = 0; // how far the point's context has been read
    // How far a letter of a known width, or an ambiguous one, has been looked for. A block of Thai
    // has neither, and each of its lines asks.
    std::size_t widthSearchEnd_ = 0;

    xqTextLineParams params_;
    float firstLineIndent_ = 0;
    float otherLinesIndent_ = 0;
    float availableWidth_ = 0; // between the margins
    float textWidth_ = 0; // less the indent

    std::span<std::uint8_t> flags_; // none when it isn't bounded
    xqTextBreakCandidate committed_; // the line up to the last opportunity
    xqTextBreakCandidate pending_;
    xqTextTabTracker tabs_;
    std::optional<xqTextWordBreaker> wordBreaker_;
    bool isTooLongToHyphenate_ = false;
};
