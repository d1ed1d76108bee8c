/*
 * Finds a heading that tells a placed field from others called the same. It collects the parts
 * around the field that say the same words and takes the nearest as the field's own label. Then it
 * looks for a head above the label's column, and failing that for a text at the beginning of its
 * line. A heading is used only if another twin has a different one, and if the name does not
 * contain it yet.
 */
#include "forms/xfa/template/queries/placed_twins.h"

#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/surroundings.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <string_view>

namespace {

// Of all that a field is called, what stands next to it: "from" of "from ... to", and "Private" of
// "Phone. Private".
xqString getNearest(const xqString& words)
{
    std::string_view nearest = words.view();
    // Has to come before the cut at ". ", which would also match within " ... " and leave "to" of
    // "from ... to".
    nearest = nearest.substr(0, nearest.find(" ... "));
    if (const std::size_t last = nearest.rfind(". "); last != nearest.npos)
        nearest.remove_prefix(last + 2);
    return xqString(nearest);
}

// The words are kept by reference and must outlive the object.
class PlacedTwins : public XFASurroundings {
public:
    PlacedTwins(XFANodeImpl& field, const xqString& words)
        : XFASurroundings(field)
        , words_(words)
    {
        const xqString nearest = getNearest(words);
        // Twins may be texts as well as fields with such a caption; parts in tables are left out.
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (!parts_[i].isInTable && wordsOf(i) == nearest)
                twins_.push_back(i);
    }

    xqString getHeading()
    {
        // With fewer than two twins there is nothing to tell apart. The check also makes sure that
        // the search for the nearest one has something to find.
        if (parts_[own_].flow || twins_.size() < 2)
            return {};
        const std::size_t label = *std::ranges::min_element(
            twins_, {}, [&](std::size_t twin) { return distanceTo(parts_[twin]); });
        const xqString head = getHeadOfColumn(label);
        return head.isEmpty() ? getBeginOfLine(label) : head;
    }

private:
    xqString wordsOf(std::size_t i)
    {
        return isText(i) ? textOf(i) : GetNamingCaption(parts_[i].node);
    }

    double middleOf(std::size_t i) const { return (parts_[i].top + parts_[i].bottom) / 2; }
    double centerOf(std::size_t i) const { return (parts_[i].left + parts_[i].right) / 2; }

    // What stands right above the field is nearer than what is beside another one.
    double distanceTo(const XFASketchedPart& twin) const
    {
        const XFASketchedPart& field = parts_[own_];
        const double gap = std::max({twin.left - field.right, field.left - twin.right, 0.0});
        return areInLine(twin, field) ? gap : gap * 10 + std::abs(field.top - twin.top);
    }

    // Whether it may be the caption of a field right above or below it.
    bool isCaption(std::size_t text)
    {
        std::optional<std::size_t> below;
        for (std::size_t i = 0; i < parts_.size(); ++i) {
            const XFASketchedPart &part = parts_[i], &own = parts_[text];
            if (i == text || part.left >= own.right || own.left >= part.right
                || (part.node->getTag() == XFATag::draw && !isText(i)))
                continue;
            // A nameless field that ends within 6 points of the top of the text has its caption
            // below it.
            if (isNameless(i) && std::abs(own.top - part.bottom) < aside)
                return true;
            if (part.top < middleOf(text))
                continue;
            // The next line may begin with a text, and have its field there, too.
            if (!below
                || (areInLine(part, parts_[*below]) ? part.left < parts_[*below].left
                                                    : part.top < parts_[*below].top))
                below = i;
        }
        // With nothing below, the text heads no column, so it is treated like a caption and is no
        // head.
        return !below || isNameless(*below);
    }

    // Headings may stand above the left edge of their columns, or above the middle.
    std::size_t findHead(const Parts& heads, std::size_t part, bool isAtEdge) const
    {
        if (!isAtEdge)
            return *std::ranges::min_element(heads, {},
                [&](std::size_t head) { return std::abs(centerOf(head) - centerOf(part)); });
        // Takes the last head that does not start clearly to the right of the part. With heads at
        // 100, 200 and 300, a part at 196 reaches to 202 and gets the one at 200. The heads have
        // to be in order from left to right.
        const auto next = std::ranges::find_if(
            heads, [&](std::size_t head) { return parts_[head].left > parts_[part].left + aside; });
        return next == heads.begin() ? heads.front() : next[-1];
    }

    xqString getHeadOfColumn(std::size_t label)
    {
        Parts above;
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (parts_[i].bottom <= middleOf(label) && isText(i))
                above.push_back(i);
        // From the lowest text upwards, so that the nearest row of heads is found first. That row
        // decides alone: if it does not tell the twins apart, those above it are not tried.
        std::ranges::stable_sort(
            above, std::greater{}, [&](std::size_t i) { return parts_[i].top; });
        for (const std::size_t text : above) {
            const Parts heads = findLine(text);
            const auto isHead = [&](std::size_t i) {
                return isText(i) && SaysWhat(textOf(i)) && !textOf(i).view().ends_with('.')
                    && !isCaption(i);
            };
            if (heads.size() < 2 || !std::ranges::all_of(heads, isHead))
                continue;
            // A part below that starts where the last head does shows that the columns are aligned
            // at their left edges.
            const bool isAtEdge = std::ranges::any_of(parts_, [&](const XFASketchedPart& part) {
                return part.top > middleOf(text)
                    && std::abs(part.left - parts_[heads.back()].left) < aside;
            });
            const std::size_t own = findHead(heads, label, isAtEdge);
            // "Private" below "Phone" gets its heading if another "Private" stands below "Fax",
            // but not if both are in the same column.
            for (const std::size_t twin : twins_)
                if (parts_[twin].top > middleOf(text) && findHead(heads, twin, isAtEdge) != own)
                    return checkHeading(own);
            return {};
        }
        return {};
    }

    // As "Monday" before "from" and "to"
    std::optional<std::size_t> findBeginOfLine(std::size_t of)
    {
        const Parts line = findLine(of);
        // A text right before a nameless field is that field's caption and does not head the line.
        // A line of texts alone has nothing to head.
        const bool isBegin = line.front() != of && isText(line.front())
            && !std::ranges::all_of(line, [&](std::size_t i) { return isText(i); })
            && !isNameless(line[1]) && SaysWhat(textOf(line.front()));
        return isBegin ? std::optional{line.front()} : std::nullopt;
    }

    xqString getBeginOfLine(std::size_t label)
    {
        const std::optional<std::size_t> own = findBeginOfLine(label);
        if (!own)
            return {};
        // Compares the texts and not the parts: two lines that both begin with "Monday" are not
        // told apart by it.
        for (const std::size_t twin : twins_)
            if (const auto other = findBeginOfLine(twin); other && textOf(*other) != textOf(*own))
                return checkHeading(*own);
        return {};
    }

    // Empty if the name has it already
    xqString checkHeading(std::size_t heading)
    {
        const bool isSaid = words_.view().find(textOf(heading).view()) != std::string_view::npos;
        return isSaid ? xqString() : textOf(heading);
    }

    static constexpr double aside = 6; // of each other, where a hand has drawn them

    const xqString& words_;
    Parts twins_; // all that say the same, and its own
};

}

xqString GetHeadingOfPlacedTwin(XFANodeImpl& field, const xqString& words)
{
    PlacedTwins around(field, words);
    // getHeading reads the part of the field itself, so isThere is asked first.
    return around.isThere() ? around.getHeading() : xqString();
}
