#include "forms/xfa/template/queries/placed_twins.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/sketch.h"
#include "forms/xfa/template/queries/table_rows.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <string_view>
#include <utility>
#include <vector>

namespace {

struct Part : XFASketchedPart {
    xqString words; // of a text, or a caption

    bool isText() const { return node->getTag() == XFATag::draw; }
    double middle() const { return (top + bottom) / 2; }
};
using Line = std::vector<const Part*>; // from the left

// Of all that a field is called, what stands next to it: "from" of "from ... to", and "Private" of
// "Phone. Private".
xqString getNearest(const xqString& words)
{
    std::string_view nearest = words.view();
    nearest = nearest.substr(0, nearest.find(" ... "));
    if (const std::size_t last = nearest.rfind(". "); last != nearest.npos)
        nearest.remove_prefix(last + 2);
    return xqString(nearest);
}

double centerOf(const Part& part)
{
    return (part.left + part.right) / 2;
}

bool areInLine(const Part& one, const Part& other)
{
    return other.top <= one.middle() && one.middle() <= other.bottom;
}

bool isAboveOrBelow(const Part& one, const Part& other)
{
    return one.left < other.right && other.left < one.right;
}

class PlacedTwins {
public:
    PlacedTwins(XFANodeImpl& field, const xqString& words)
        : words_(words)
    {
        for (const XFASketchedPart& part : SketchAroundXFAField(field)) {
            const bool isText = part.node->getTag() == XFATag::draw;
            const bool isSeen
                = !isText || GetPrintRelevance(part.node) != XFAPrintRelevance::printedOnly;
            xqString own = !isText ? GetNamingCaption(part.node)
                : isSeen           ? GetXFACellText(*part.node)
                                   : xqString();
            if (!isText || !own.isEmpty())
                parts_.push_back({part, std::move(own)});
        }
        const xqString nearest = getNearest(words);
        for (const Part& part : parts_) {
            if (part.node == &field)
                own_ = &part;
            if (!part.isInTable && part.words == nearest)
                twins_.push_back(&part);
        }
    }

    xqString getHeading()
    {
        if (!own_ || own_->flow || twins_.size() < 2)
            return {};
        const Part& label = **std::ranges::min_element(
            twins_, {}, [&](const Part* twin) { return distanceTo(*twin); });
        const xqString head = getHeadOfColumn(label);
        return head.isEmpty() ? getBeginOfLine(label) : head;
    }

private:
    // What stands right above the field is nearer than what is beside another one.
    double distanceTo(const Part& twin) const
    {
        const double gap = std::max({twin.left - own_->right, own_->left - twin.right, 0.0});
        const double above = std::abs(own_->top - twin.top);
        return areInLine(twin, *own_) ? gap : gap * 10 + above;
    }

    Line getLine(const Part& of) const
    {
        Line line;
        for (const Part& part : parts_)
            if (&part == &of || areInLine(part, of))
                line.push_back(&part);
        std::ranges::stable_sort(line, {}, &Part::left);
        return line;
    }

    // Whether it may be the caption of a field right above or below it.
    bool isCaption(const Part& text) const
    {
        const Part* below = nullptr;
        for (const Part& part : parts_) {
            if (&part == &text || !isAboveOrBelow(part, text))
                continue;
            if (IsNamelessField(*part.node) && std::abs(text.top - part.bottom) < aside)
                return true;
            if (part.top < text.middle())
                continue;
            // The next line may begin with a text, and have its field there, too.
            if (!below
                || (areInLine(part, *below) ? part.left < below->left : part.top < below->top))
                below = &part;
        }
        return !below || IsNamelessField(*below->node);
    }

    // Headings may stand above the left edge of their columns, or above the middle.
    static const Part* findHead(const Line& heads, const Part& part, bool isAtEdge)
    {
        if (!isAtEdge)
            return *std::ranges::min_element(heads, {},
                [&](const Part* head) { return std::abs(centerOf(*head) - centerOf(part)); });
        const auto next = std::ranges::find_if(
            heads, [&](const Part* head) { return head->left > part.left + aside; });
        return next == heads.begin() ? heads.front() : next[-1];
    }

    xqString getHeadOfColumn(const Part& label) const
    {
        Line above;
        for (const Part& part : parts_)
            if (part.bottom <= label.middle() && part.isText())
                above.push_back(&part);
        std::ranges::stable_sort(above, std::greater{}, &Part::top);
        for (const Part* const text : above) {
            const Line heads = getLine(*text);
            const auto isHead = [&](const Part* part) {
                return part->isText() && SaysWhat(part->words) && !part->words.view().ends_with('.')
                    && !isCaption(*part);
            };
            if (heads.size() < 2 || !std::ranges::all_of(heads, isHead))
                continue;
            const bool isAtEdge = std::ranges::any_of(parts_, [&](const Part& part) {
                return part.top > text->middle()
                    && std::abs(part.left - heads.back()->left) < aside;
            });
            const Part* const own = findHead(heads, label, isAtEdge);
            for (const Part* const twin : twins_)
                if (twin->top > text->middle() && findHead(heads, *twin, isAtEdge) != own)
                    return checkHeading(*own);
            return {};
        }
        return {};
    }

    // As "Monday" before "from" and "to".
    xqString getBeginOfLine(const Part& label) const
    {
        const auto findBegin = [&](const Part& of) -> const Part* {
            const Line line = getLine(of);
            const bool isBegin = line.front() != &of && line.front()->isText()
                && !std::ranges::all_of(line, &Part::isText) && !IsNamelessField(*line[1]->node)
                && SaysWhat(line.front()->words);
            return isBegin ? line.front() : nullptr;
        };
        const Part* const own = findBegin(label);
        if (!own)
            return {};
        for (const Part* const twin : twins_)
            if (const Part* const other = findBegin(*twin);
                other && other != own && other->words != own->words)
                return checkHeading(*own);
        return {};
    }

    xqString checkHeading(const Part& heading) const
    {
        const bool isSaid = words_.view().find(heading.words.view()) != std::string_view::npos;
        return isSaid ? xqString() : heading.words;
    }

    static constexpr double aside = 6; // of each other, where a hand has drawn them

    std::vector<Part> parts_;
    const xqString& words_;
    const Part* own_ = nullptr;
    Line twins_; // all that say the same, and its own
};

}

xqString GetHeadingOfPlacedTwin(XFANodeImpl& field, const xqString& words)
{
    return PlacedTwins(field, words).getHeading();
}
