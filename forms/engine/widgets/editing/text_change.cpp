/*
 * Carries out the operations on a pending change and converts between two ways of counting:
 * streams count elements, while limits and selections count characters, which leave out fields and
 * objects. countChars turns elements into characters and CharPositionAt goes the other way;
 * cutting and selecting build on them. The guard at the end switches a region's overflow check off
 * for a while.
 */
#include "forms/engine/widgets/editing/text_change.h"

#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/items.h"

namespace {

// Each is one element.
bool isNoChar(const xqTextStrItem& leaf)
{
    return !leaf.is(TextItemKind::text) && !leaf.is(TextItemKind::paragraph);
}

// The text ab, a field and the text c make 4 elements but 3 characters.
std::size_t countChars(const xqTextStream& stream, std::size_t from, std::size_t to)
{
    std::size_t count = to - from;
    ForEachLeaf(stream, from, to, [&](const xqTextStrItem& leaf) { count -= isNoChar(leaf); });
    return count;
}

}

bool ChangeKindTest(TextChangeKind kind)
{
    const auto code = static_cast<std::uint32_t>(kind);
    return code <= 1 || (code >= 13 && code <= 17) || code == 20 || (code >= 25 && code <= 29);
}

// The other members keep their values; prepareChange relies on hasFailed outlasting this.
void xqWidgetTextChange::assign(const xqWidgetTextChange& other)
{
    kind = other.kind;
    attributes = other.attributes;
    range = other.range;
    copyTextFrom(other.text);
    isListChange = other.isListChange;
}

void xqWidgetTextChange::setSelectionChars(std::size_t focus, std::size_t anchor)
{
    range = CharRange(range.getStream(), anchor, focus);
}

std::pair<std::size_t, std::size_t> xqWidgetTextChange::getSelectionChars() const
{
    return {CountCharsBefore(range.getStart()), CountCharsBefore(range.getEnd())};
}

void xqWidgetTextChange::copyTextFrom(const xqTextStream& source)
{
    // Clearing the text below would lose the source if both were one.
    if (&source == &text)
        return;
    text.clear();
    TakeTextSettings(text, source);
    text.assign(source);
}

void xqWidgetTextChange::truncateChars(std::size_t count)
{
    if (kind == TextChangeKind::text)
        xqTextRange(&text, CharPositionAt(&text, count).getIndex()).deleteText();
}

void xqWidgetTextChange::clearText()
{
    kind = TextChangeKind::text;
    xqTextRange(&text).deleteText();
}

xqTextPosnBase CharPositionAt(xqTextStream* stream, std::size_t count)
{
    if (!stream)
        return {};
    std::size_t index = std::min(count, stream->getCharCount());
    std::size_t passed = 0;
    ForEachLeaf(*stream, 0, textEnd, [&](const xqTextStrItem& leaf) {
        // A field before the position pushes it on, while one right at it stays behind it. In a,
        // field, b, c, a count of 2 gives index 3 and a count of 1 gives index 1.
        index += passed < index && isNoChar(leaf);
        passed += leaf.getCount();
    });
    return xqTextPosnBase(stream, index);
}

xqTextRange CharRange(xqTextStream* stream, std::size_t anchor, std::size_t focus)
{
    return xqTextRange(stream, CharPositionAt(stream, anchor).getIndex(),
        CharPositionAt(stream, focus).getIndex());
}

std::size_t CountCharsBefore(const xqTextPosnBase& position)
{
    return position ? countChars(*position.getStream(), 0, position.getIndex()) : 0;
}

std::size_t CountChars(const xqTextRange& range)
{
    return range.getStream()
        ? countChars(*range.getStream(), range.getStart().getIndex(), range.getEnd().getIndex())
        : 0;
}

std::size_t CountTextChars(const xqTextStream& stream)
{
    return countChars(stream, 0, stream.getCharCount());
}

void TakeTextSettings(xqTextStream& target, const xqTextStream& source)
{
    target.setServices(source.getServices());
    target.setLegacy(source.getLegacy());
}

xqTextRegionDisplayGuard::xqTextRegionDisplayGuard(xqTextRegion* region)
{
    // A region whose check is already off isn't taken up, so of guards within each other only the
    // outermost turns it on again.
    if (!region || !region->getOverflowCheck())
        return;
    inRegion_.attach(region);
    region->setOverflowCheck(false);
}

xqTextRegionDisplayGuard::~xqTextRegionDisplayGuard()
{
    // The position is unattached once the region has gone, so nothing is touched then.
    if (inRegion_)
        static_cast<xqTextRegion*>(inRegion_.getStream())->setOverflowCheck(true);
}
