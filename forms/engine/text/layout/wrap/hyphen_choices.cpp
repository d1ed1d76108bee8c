/*
 * Turns the spellings of a word into a tree of ways to cut it, which grows level by level as
 * children are asked for. The ways of a node are sorted, so going from sibling to sibling tries
 * worse and worse cuts, while a child goes on behind the piece that its parent's way took.
 */
#include "forms/engine/text/layout/wrap/hyphen_choices.h"

#include <algorithm>
#include <span>
#include <tuple>

void xqTextHyphenSpelling::addPoint(const Point& point)
{
    const auto place = std::ranges::lower_bound(points_, point.position, {}, &Point::position);
    if (place != points_.end() && place->position == point.position)
        place->value = std::min(place->value, point.value);
    else
        points_.insert(place, point);
}

xqTextHyphenSpelling xqTextHyphenSpelling::splitAt(std::size_t index, std::u32string& prefix) const
{
    // "Wertstellung" with points at 4 and 8, split at the first, gives "Wert" and "stellung",
    // whose point is at 8 - 4 = 4.
    const std::size_t position = points_[index].position;
    prefix = word_.substr(0, position);
    xqTextHyphenSpelling rest(word_.substr(prefix.size()));
    for (Point point : std::span(points_).subspan(index + 1)) {
        point.position -= position;
        rest.points_.push_back(point);
    }
    return rest;
}

void xqTextHyphenNode::insert(Entry entry)
{
    // Among equally good points the longer piece comes first.
    const auto rank = [](const Entry& other) {
        // The complement turns the order of positions round, so that 8 comes before 4.
        return std::tuple(other.point.isSuppressed, other.point.value, ~other.point.position);
    };
    auto place = std::ranges::lower_bound(entries_, rank(entry), {}, rank);
    if (place != entries_.end() && rank(*place) == rank(entry))
        ++place;
    entries_.insert(place, std::move(entry));
}

void xqTextHyphenNode::addSpelling(const xqTextHyphenSpelling& spelling)
{
    // Taking the whole rest has the largest position there is, so it leads the points of value 1.
    // A root lacks this way, as it would leave the word uncut.
    if (parent_)
        insert({{false, 1, std::u32string::npos}, spelling.getWord()});
    for (std::size_t i = spelling.getPoints().size(); i-- > 0;) {
        std::u32string prefix;
        xqTextHyphenSpelling rest = spelling.splitAt(i, prefix);
        if (const auto entry = std::ranges::find(entries_, prefix, &Entry::prefix);
            entry != entries_.end())
            entry->remainders.insert(entry->remainders.begin(), std::move(rest));
        else
            insert({spelling.getPoints()[i], std::move(prefix), {std::move(rest)}});
    }
}

xqRef<xqTextHyphenNode> xqTextHyphenNode::makeChild(std::size_t index, bool force)
{
    if (index >= entries_.size() || (entries_[index].point.isSuppressed && !force))
        return nullptr;
    const auto child = makeRef<xqTextHyphenNode>();
    // Set before spellings are added, since addSpelling looks at it.
    child->parent_ = this;
    child->text_ = entries_[index].prefix;
    for (const xqTextHyphenSpelling& rest : entries_[index].remainders)
        child->addSpelling(rest);
    return child;
}

xqRef<xqTextHyphenNode> xqTextHyphenNode::makeNextSibling(
    const xqTextHyphenNode& current, bool force)
{
    // The last of its text: two spellings may leave the same rest, and the first would never end.
    const auto entry
        = std::ranges::find(entries_.rbegin(), entries_.rend(), current.text_, &Entry::prefix);
    // Counted from the back, the distance is the index plus one, and so the index of the next way.
    return entry == entries_.rend() ? nullptr : makeChild(entries_.rend() - entry, force);
}
