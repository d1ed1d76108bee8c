/*
 * Keeps the old content of a changed span, so that the change can be taken back and made again.
 * The constructor copies the whole stream; after the change, narrow compares that copy with the
 * stream from both ends and keeps the middle; swapWith trades it for what stands there now. narrow
 * has to run once and before the first swap, since it takes items_ for the entire old content.
 */
#include "forms/engine/text/edit/patch.h"

#include "forms/engine/text/styles/lists.h"

#include <algorithm>

namespace {

// Also true when the first stream isn't of this style at all, so the class ids have to be compared
// before. Otherwise both must be of it and give equal values.
template <class Style, class... Getters>
bool agreeIn(const xqTextStream& a, const xqTextStream& b, Getters... getters)
{
    const Style* first = castStream<Style>(&a);
    const Style* second = castStream<Style>(&b);
    return !first || (second && (((first->*getters)() == (second->*getters)()) && ...));
}

bool haveSameAttrs(const xqTextStrItem& a, const xqTextStrItem& b)
{
    return a.is(b.getItemKind()) && AttrsEqual(a.getStoredAttr(), b.getStoredAttr());
}

std::u32string_view textOf(const xqTextStrItem& item)
{
    return static_cast<const xqTextStrText&>(item).getText();
}

// Streams and items compare each other in turn, down through nested streams.
bool areSame(const xqTextStrItem& a, const xqTextStrItem& b);

bool areSame(const xqTextStream& a, const xqTextStream& b)
{
    if (a.getClassId() != b.getClassId() || !agreeIn<xqStyle>(a, b, &xqStyle::getKind)
        || !agreeIn<xqStyleAnchor>(a, b, &xqStyleAnchor::getHref, &xqStyleAnchor::getName)
        || !agreeIn<xqStyleListBase>(a, b, &xqStyleListBase::getNumberingMode)
        || !agreeIn<xqStyleList>(a, b, &xqStyleList::getFormat, &xqStyleList::getStart)
        || !agreeIn<xqStyleListItem>(a, b, &xqStyleListItem::getExplicitNumber))
        return false;
    // Where one has fewer items, its end meets an item of another kind.
    for (const xqTextStrItem *x = &a.getFirstItem(), *y = &b.getFirstItem(); x;
         x = x->getNextItem(), y = y->getNextItem()) {
        if (!areSame(*x, *y))
            return false;
    }
    return true;
}

bool areSame(const xqTextStrItem& a, const xqTextStrItem& b)
{
    if (!haveSameAttrs(a, b))
        return false;
    if (a.is(TextItemKind::text))
        return textOf(a) == textOf(b);
    if (a.getHeldStream())
        return AttrsEqual(a.getAttr(), b.getAttr())
            && areSame(*a.getHeldStream(), *b.getHeldStream());
    return a.isEqual(b);
}

// How many elements two runs of items have in common at one end, up to the most. Only texts count
// in part.
template <class Iterator>
std::size_t countCommon(
    Iterator old, Iterator end, const xqTextStrItem* item, bool fromStart, std::size_t most)
{
    std::size_t common = 0;
    for (; old != end && item && haveSameAttrs(**old, *item); ++old) {
        if (item->getCount() <= most - common && areSame(**old, *item)) {
            common += item->getCount();
            item = fromStart ? item->getNextItem() : item->getPreviousItem();
            continue;
        }
        // The run ends inside this text: from the start, "abc" and "abd" still have 2 in common.
        if (item->is(TextItemKind::text)) {
            const std::u32string_view a = textOf(**old), b = textOf(*item);
            common += fromStart
                ? std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin()
                : std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first - a.rbegin();
        }
        break;
    }
    return std::min(common, most);
}

}

xqTextPatch::xqTextPatch(const xqTextStream& stream)
    : items_(TextEdit::cloneSpan(stream, 0, textEnd))
    , typing_(TextEdit::saveTyping(stream))
{
}

bool xqTextPatch::narrow(const xqTextStream& stream)
{
    std::size_t count = 0;
    for (const auto& item : items_)
        count += item->getCount();
    const std::size_t shorter = std::min(count, stream.getCharCount());
    std::size_t end = textEnd;
    // The tail may only take what the head leaves. From "aa" to "aaa" the head is 2 of the shorter
    // 2, so the tail is 0; without the limit it would claim the same two characters again.
    head_ = countCommon(items_.begin(), items_.end(), &stream.getFirstItem(), true, shorter);
    tail_ = countCommon(items_.rbegin(), items_.rend(), stream.findItem(end).getPreviousItem(),
        false, shorter - head_);

    TextItems kept;
    std::size_t start = 0;
    for (const auto& item : items_) {
        const std::size_t from = std::max(start, head_);
        const std::size_t to = std::min(start + item->getCount(), count - tail_);
        // For "one two" changed to "one six" the head is 4 and the tail 0, so a single item of 7
        // is cut to its part from 4 to 7, "two".
        if (from < to)
            kept.push_back(
                to - from == item->getCount() ? item : item->cloneRange(from - start, to - from));
        start += item->getCount();
    }
    items_ = std::move(kept);
    // A pure insertion leaves no old items, and only the length tells it from no change.
    return !items_.empty() || count != stream.getCharCount();
}

xqTextRange xqTextPatch::getSpan(xqTextStream& stream) const
{
    const std::size_t count = stream.getCharCount();
    return xqTextRange(&stream, head_, std::max(head_, count - std::min(tail_, count)));
}

// A second call reverses the first, because the tail is counted from the end. For "ab" changed to
// "aXXb", head and tail are 1: the span from 1 to 3 gives up XX and shrinks to nothing at 1, where
// XX goes back in next time.
void xqTextPatch::swapWith(xqTextStream& stream)
{
    const xqTextRange span = getSpan(stream);
    const std::size_t from = span.getStart().getIndex(), to = span.getEnd().getIndex();
    const TextItems items = std::exchange(items_, TextEdit::cloneSpan(stream, from, to));
    const TextEdit::Typing typing = std::exchange(typing_, TextEdit::saveTyping(stream));
    TextEdit::run(stream, [&] {
        TextEdit::remove(stream, from, to, 0);
        if (!items.empty())
            TextEdit::putIn(stream, from, items, 0);
        TextEdit::restoreTyping(stream, typing);
    });
}
