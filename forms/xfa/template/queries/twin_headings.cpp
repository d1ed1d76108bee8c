#include "forms/xfa/template/queries/twin_headings.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/surroundings.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace {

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

class Twins : public XFASurroundings {
public:
    Twins(XFANodeImpl& field, const xqString& words)
        : XFASurroundings(field)
        , words_(words)
    {
        const xqString nearest = getNearest(words);
        for (const std::size_t i : reading_.order)
            if ((isText(i) ? textOf(i) : GetNamingCaption(parts_[i].node)) == nearest)
                twins_.push_back(i);
    }

    xqString getHeading()
    {
        if (twins_.size() < 2 || words_.view().find(". ") != std::string_view::npos)
            return {}; // or told with the head of its column
        const std::size_t own = findOwnWords();
        for (const auto find : {&Twins::findBegin, &Twins::findHeading, &Twins::findHeadingAbove}) {
            const std::optional<std::size_t> heading = (this->*find)(own);
            if (!heading || words_.view().find(textOf(*heading).view()) != std::string_view::npos)
                continue;
            for (const std::size_t twin : twins_) {
                const std::optional<std::size_t> other
                    = isHeadOfColumn(twin) ? heading : (this->*find)(twin);
                if (!other || textOf(*other) != textOf(*heading))
                    return isTitle(*heading, other) ? xqString() : textOf(*heading);
            }
        }
        return {};
    }

private:
    // Most labels are read before their fields.
    std::size_t findOwnWords() const
    {
        const std::optional<std::size_t> label = reading_.parts[own_].label;
        if (label && std::ranges::find(twins_, *label) != twins_.end())
            return *label;
        const auto turnOf = [&](std::size_t part) {
            return std::ranges::find(reading_.order, part) - reading_.order.begin();
        };
        const auto behind = std::ranges::find_if(
            twins_, [&](std::size_t twin) { return turnOf(twin) > turnOf(own_); });
        return behind == twins_.begin() ? *behind : behind[-1];
    }

    // Of the whole form, where its parts have lesser ones.
    bool isTitle(std::size_t heading, const std::optional<std::size_t>& other) const
    {
        return heading == reading_.order.front() && other && getWeight(heading) > getWeight(*other);
    }

    bool isHeadOfColumn(std::size_t words) const
    {
        return isText(words) && !reading_.parts[words].labelled;
    }

    // As "Monday" before "from" and "to", or "Tea" in "[ ] Tea  Number ___"
    std::optional<std::size_t> findBegin(std::size_t words) const
    {
        if (isHeadOfColumn(words))
            return {};
        for (const std::size_t i : findLineOf(words))
            if (i == words)
                break;
            else if (isText(i) && SaysWhat(textOf(i))
                && (!reading_.parts[i].labelled || isAnswer(i)))
                return i;
        return {};
    }

    // The last one that people have read before these words, and set off from them if any is.
    std::optional<std::size_t> findHeading(std::size_t words) const
    {
        const Parts& order = reading_.order;
        const auto own = std::ranges::find(order, words);
        std::optional<std::size_t> nearest;
        for (auto i = std::make_reverse_iterator(own); i != order.rend(); ++i) {
            if (!isHeading(*i) || areInLine(parts_[*i], parts_[words]))
                continue;
            if (isHeadOfColumn(words) || getWeight(*i) > getWeight(words))
                return *i;
            if (!nearest)
                nearest = *i;
        }
        return nearest;
    }

    // Headings may stand beside each other, above lines that go on from one column to the next.
    std::optional<std::size_t> findHeadingAbove(std::size_t words) const
    {
        const std::optional<std::size_t> last = findHeading(words);
        const auto distanceTo = [&](std::size_t i) {
            return std::max(
                parts_[i].left - parts_[words].right, parts_[words].left - parts_[i].right);
        };
        std::optional<std::size_t> nearest = last;
        for (const std::size_t i : reading_.order)
            if (last && areInLine(parts_[i], parts_[*last]) && isHeading(i)
                && distanceTo(i) < distanceTo(*nearest))
                nearest = i;
        return nearest;
    }

    bool isHeading(std::size_t i) const
    {
        const xqString& text = textOf(i);
        return !reading_.parts[i].labelled && SaysWhat(text) && !IsHint(text)
            && !text.view().ends_with('.') && !BeginsInSentence(text) && !isQuestion(i);
    }

    bool isQuestion(std::size_t text) const
    {
        const auto next = std::ranges::find(reading_.order, text) + 1;
        return next != reading_.order.end() && isAnswer(*next);
    }

    // As people see it: by its size, and whether it is bold.
    double getWeight(std::size_t part) const
    {
        XFANodeImpl* const caption
            = PeekXFAPath(parts_[part].node, {XFATag::caption, XFATag::font});
        XFANodeImpl* const font
            = caption ? caption : PeekXFAPath(parts_[part].node, {XFATag::font});
        constexpr double usual = 10;
        return font ? font->getMeasurement(XFATag::size).toUnits(MeasureUnit::point)
                + (font->getEnum<XFAWeight>(XFATag::weight) == XFAWeight::bold)
                    : usual;
    }

    const xqString& words_;
    Parts twins_; // all that say the same, and its own, as they are read
};

}

xqString GetHeadingOfTwin(XFANodeImpl& field, const xqString& words)
{
    Twins around(field, words);
    return around.isThere() ? around.getHeading() : xqString();
}
