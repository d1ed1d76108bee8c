#pragma once

#include "forms/engine/text/attr/tab_list.h"
#include "forms/engine/text/layout/wrap/break_candidate.h"

#include <vector>

class xqTextDispAlign;
class xqTextDispFiller;
class xqTextDispLineBase;
class xqTextDispTab;

// Follows the pen along a line of the scratch line, and gives each tab its width: at once when the
// text starts at the stop, else when that text is measured.
class xqTextTabTracker {
public:
    enum class Step { plain, positioned, mayBreak, endsLine };

    xqTextTabTracker(xqTextDispLineBase& line, bool isBounded)
        : line_(line)
        , isBounded_(isBounded)
    {
    }

    // The start counts from the frame's edge, as the stops do.
    void resetLine(float startX, float textWidth);
    Step step(const xqTextWrapCluster& cluster)
    {
        if (cluster.character == '\t')
            return stepOverTab(cluster.start);
        if (aligningTab_ || pendingAlignment_)
            measureAlignedText(cluster);
        else
            x += cluster.width;
        return Step::plain;
    }
    // Whether it begins the marker of a list item that would be set over the text before it.
    bool isMarkerBehindPen(const xqTextWrapCluster& cluster) const;
    // How far the text so far reaches, from the line's start.
    float getReach() const;
    void settle();
    // Makes tabs again of those from that character on, for another step over them.
    void rewindTo(std::size_t index);

    float x = 0;
    float alignmentX = 0; // where the text of a list item starts
    float fixedTabWidths = 0; // of the line's tabs that text starts at
    float carriedWidth = 0; // of the last of them

private:
    enum class Decimal { none, beforePoint, afterPoint }; // of right-to-left text
    struct PassedTab {
        std::size_t character;
        std::size_t object;
    };

    Step stepOverTab(std::size_t index);
    xqTextDispFiller* takeFiller(std::size_t index);
    void align(xqTextDispAlign& filler);
    bool findStop(xqTextDispTab& tab, std::size_t index);
    Step fillWithoutStop(xqTextDispTab& tab);
    void measureAlignedText(const xqTextWrapCluster& cluster);
    bool measureNumber(const xqTextWrapCluster& cluster);
    void forgetAlignedText();

    xqTextDispLineBase& line_;
    const bool isBounded_;
    float startX_ = 0;
    float textWidth_ = 0;
    std::size_t objectIndex_ = 0;
    std::vector<PassedTab> passed_;

    xqTextDispAlign* pendingAlignment_ = nullptr;
    xqTextDispTab* aligningTab_ = nullptr;
    TabAlignment alignment_ = TabAlignment::after;
    float room_ = 0; // from the pen at the tab to the stop
    float accumulated_ = 0; // of the text behind it
    float pendingSpace_ = 0;
    Decimal decimal_ = Decimal::none;
    float decimalWidth_ = 0;
};
