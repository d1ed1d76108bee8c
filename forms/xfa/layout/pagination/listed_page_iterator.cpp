/*
 * Keeps the flat list of page sets and page areas and finds in it what a break target names. A
 * target is turned into a name once, relative to the current page set, and then compared with the
 * entries in list order, so the first match wins. The questions about the current page compare
 * such a match with the place and content area index that the iterator stands at.
 */
#include "forms/xfa/layout/pagination/listed_page_iterator.h"

namespace {

// What a target names: a node, or all with an id.
class TargetName {
public:
    TargetName(const xqString& target, XFANodeImpl* pageSet)
    {
        std::string_view text = target.view();
        // This is tested before blanks are trimmed, so an id needs its # as the very first
        // character.
        if (text.starts_with('#')) {
            id_ = xqString(text.substr(1));
            return;
        }
        constexpr std::string_view space = " \t\r\n";
        // For text of nothing but blanks both searches find no position; min() and the wrap of
        // npos + 1 to 0 then leave an empty text, which matches no node.
        text.remove_prefix(std::min(text.find_first_not_of(space), text.size()));
        text = text.substr(0, text.find_last_not_of(space) + 1);
        // From "som(a.b)", 8 characters long, this takes 3 from position 4 and leaves "a.b".
        if (text.starts_with("som(") && text.ends_with(')'))
            text = text.substr(4, text.size() - 5);
        try {
            if (pageSet && !text.empty())
                node_ = castObject<XFANodeImpl>(pageSet->resolveNode(xqString(text)).get());
        } catch (const xqExFull&) {
            // An expression that is none, or isn't clear, leads nowhere. The form still has pages.
        }
    }
    bool matches(XFANodeImpl& node) const { return id_ ? node.getID() == *id_ : node_ == &node; }

private:
    std::optional<xqString> id_;
    XFANode node_;
};

std::optional<std::size_t> findContentAreaIn(XFAPageAreaImpl& pageArea, const TargetName& name)
{
    // Only content areas are counted, so other children before them don't shift the index.
    std::size_t index = 0;
    for (XFANodeImpl* child : pageArea.children()) {
        if (child->getTag() != XFATag::contentArea)
            continue;
        if (name.matches(*child))
            return index;
        ++index;
    }
    return std::nullopt;
}

}

std::size_t XFAListedPageIterator::append(XFANodeImpl& node, bool isOpening)
{
    entries_.push_back({&node, isOpening});
    return entries_.size() - 1;
}

void XFAListedPageIterator::close(std::size_t opening)
{
    const std::size_t closing = append(*entries_[opening].node);
    // Each end knows the other, so a scan of a set can stop at its partner.
    entries_[opening].partner = closing;
    entries_[closing].partner = opening;
}

auto XFAListedPageIterator::findPageArea(const xqString& target) const -> std::optional<Target>
{
    const TargetName name(target, getCurrentPageSet());
    for (std::size_t place = 0; place < entries_.size(); ++place)
        if (XFAPageAreaImpl* pageArea = entries_[place].getPageArea();
            pageArea && name.matches(*pageArea))
            return Target{place};
    return std::nullopt;
}

auto XFAListedPageIterator::findContentArea(const xqString& target) const -> std::optional<Target>
{
    const TargetName name(target, getCurrentPageSet());
    for (std::size_t place = 0; place < entries_.size(); ++place)
        if (XFAPageAreaImpl* pageArea = entries_[place].getPageArea())
            if (const auto index = findContentAreaIn(*pageArea, name))
                return Target{place, *index};
    return std::nullopt;
}

XFANodeImpl* XFAListedPageIterator::findTarget(const xqString& target)
{
    // Content areas are searched first, so one that shares an id with a page area is preferred.
    if (const auto found = findContentArea(target))
        return entries_[found->place].getPageArea()->getContentArea(
            static_cast<std::int64_t>(found->contentAreaIndex));
    const auto found = findPageArea(target);
    return found ? entries_[found->place].node.get() : nullptr;
}

bool XFAListedPageIterator::isCurrentPageArea(const xqString& target)
{
    const auto found = findPageArea(target);
    return found && found->place == getCurrentPlace();
}

bool XFAListedPageIterator::isCurrentContentArea(const xqString& target)
{
    const auto found = findContentArea(target);
    return found && found->place == getCurrentPlace()
        && found->contentAreaIndex == contentAreaIndex_;
}

std::optional<std::size_t> XFAListedPageIterator::findContentAreaOnCurrentPage(
    const xqString& target)
{
    const std::size_t place = getCurrentPlace();
    // Before the first page the current place may be a page set or lie outside an empty list, and
    // then nothing is found. Searching just this page area also finds a content area whose id
    // occurs earlier in the list.
    XFAPageAreaImpl* const pageArea
        = place < entries_.size() ? entries_[place].getPageArea() : nullptr;
    return pageArea ? findContentAreaIn(*pageArea, {target, getCurrentPageSet()}) : std::nullopt;
}
