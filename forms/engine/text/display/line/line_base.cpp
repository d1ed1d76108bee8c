/*
 * Holds a line's characters, map items, runs, objects and glyphs, and translates between them. The
 * content belongs either to the derived class or to the context's pool, and init must have set the
 * context before the pool can be asked. Filling appends to lists that refer to each other by
 * index, and tests characters and runs as they come in, for whether the line is still simple.
 * Look-ups lead from a stream position through the map items to a displayed character, and from
 * there through clusters to glyphs and their placements.
 */
#include "forms/engine/text/display/line/line_base.h"

#include "forms/engine/text/display/line/stream_places.h"
#include "forms/engine/text/display/line/tab.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/frame.h"

xqTextDispLineBase::xqTextDispLineBase(xqTextDispLineData& content)
    : content_(&content)
{
}

xqTextDispLineBase::xqTextDispLineBase(xqTextFrame& frame)
{
    init(frame);
    content_ = context_->acquireLineContent();
    isContentPooled_ = true;
}

// Pooled content goes back through context_, so a line that borrowed it must not have called
// leaveFrame before.
xqTextDispLineBase::~xqTextDispLineBase()
{
    if (isContentPooled_)
        context_->releaseLineContent(content_);
}

// Each pointer is taken from the one before, so their order matters. The flags are replaced as a
// whole: what was set earlier is lost. complexFrom_ may keep an old value, because isComplexBefore
// reads it only once the line is no longer simple.
void xqTextDispLineBase::init(xqTextFrame& frame)
{
    frame_ = &frame;
    display_ = &frame.getDisplay();
    context_ = &display_->getContext();
    flags = {.isRightToLeft = display_->isRightToLeft()};
    isSimple_ = true;
    hasComplexRuns_ = false;
    width_ = trailingWidth_ = wrapperValue_ = 0;
    visibleEnd_ = 0;
}

void xqTextDispLineBase::leaveFrame()
{
    frame_ = nullptr;
    display_ = nullptr;
    context_ = nullptr;
}

void xqTextDispLineBase::setFrame(xqTextFrame& frame)
{
    if (std::exchange(frame_, &frame) == &frame)
        return;
    // Each run keeps its own pointer to the frame and would go on using the old one. The display
    // and context are not looked up again, which is why the new frame must be of the same stream.
    for (xqTextDispRun& run : content_->runs)
        run.setFrame(&frame);
}

const xqTextLegacy& xqTextDispLineBase::getLegacy() const
{
    return display_->getLegacy();
}

char32_t xqTextDispLineBase::getLastCharacter() const
{
    return content_->characters.empty() ? 0 : content_->characters.back();
}

void xqTextDispLineBase::reserveCharacters(std::size_t count, bool keep)
{
    if (!keep) {
        content_->characters.clear();
        content_->classWords.clear();
    }
    content_->characters.reserve(count);
    content_->classWords.reserve(count);
}

void xqTextDispLineBase::appendCharacter(char32_t character, xqCharProps classWord)
{
    content_->characters.push_back(character);
    content_->classWords.push_back(classWord);
    // Counts white space as visible too; whoever fills the line sets the visible end back
    // afterwards if it ends in spaces.
    visibleEnd_ = getCharCount();
    testCharacter(character, classWord);
}

void xqTextDispLineBase::setCharacter(std::size_t index, char32_t character, xqCharProps classWord)
{
    // Stored before the class word, because setClassWord reads the character back to test it.
    content_->characters[index] = character;
    setClassWord(index, classWord);
}

void xqTextDispLineBase::setClassWord(std::size_t index, xqCharProps classWord)
{
    content_->classWords[index] = classWord;
    testCharacter(getCharacter(index), classWord);
}

void xqTextDispLineBase::appendMapItem(
    const xqTextDispPosn& position, std::size_t start, std::size_t count)
{
    content_->mapItems.emplace_back(position, start, count);
    // Only ever raised here. A single uneven item is enough to stop the displayed characters from
    // serving as the source text.
    if (GetMapKind(content_->mapItems.back()) != xqTextMapKind::plain)
        flags.hasUnevenMap = true;
}

void xqTextDispLineBase::appendRun(const xqTextDispRun& run, std::size_t start, std::size_t count)
{
    content_->runs.emplace_back(run, start, count);
    xqTextDispRun& added = content_->runs.back();
    // The copied run may come from a line of another frame, so it gets this line's frame before it
    // is tested.
    added.setFrame(frame_);
    if (hasComplexRuns_)
        added.setFontWanted(true);
    testRun(added, start);
}

void xqTextDispLineBase::appendObject(xqTextDispObjWrapper& object, std::size_t index)
{
    content_->objects.emplace_back(&object, index, 1);
}

void xqTextDispLineBase::addCluster(const xqGfxCluster& cluster)
{
    const std::size_t added = content_->clusters.size();
    // Characters that no cluster covers keep noLineIndex, and getClusterOfChar then looks further
    // back. The glyphs, in contrast, must exist already, since their records are written to below.
    content_->charClusters.resize(getCharCount(), noLineIndex);
    cluster.chars.forEach([&](std::size_t index) { content_->charClusters[index] = added; });
    cluster.glyphs.forEach(
        [&](std::size_t glyph) { content_->glyphs[glyph].clusterIndex = added; });
    content_->clusters.push_back(cluster);
}

void xqTextDispLineBase::completeClusters(std::size_t end)
{
    const xqGfxClusterList& clusters = content_->clusters;
    // The count of clusters serves as the number of the next glyph, which holds while each earlier
    // cluster has one glyph. With four such clusters ending at character 3 and an end of 6,
    // character 4 gets glyph 4 and character 5 gets glyph 5. The list is a reference, so its size
    // grows with each round.
    for (std::size_t index = clusters.empty() ? 0 : clusters.back().chars.last() + 1; index < end;
         ++index)
        addCluster({{index, 1}, {clusters.size(), 1}});
}

void xqTextDispLineBase::clearGlyphs()
{
    content_->glyphs.clear();
    content_->placements.clear();
    content_->clusters.clear();
    content_->charClusters.clear();
}

const xqTextDispPosnItem* xqTextDispLineBase::getMapItemAt(std::size_t index) const
{
    const auto& items = content_->mapItems;
    std::size_t found = items.findAt(index);
    while (found + 1 < items.size() && items[found].objectMark)
        ++found;
    return found < items.size() ? &items[found] : nullptr;
}

std::size_t xqTextDispLineBase::getStreamIndex(
    const xqTextDispPosnItem& item, std::size_t index, std::size_t extra)
{
    // An item that shows one stream character, at index 10, as displayed characters 4 to 6 gives
    // 10 for all three, and 11 from its end at 7. Testing for covered > 0 keeps covered - 1 from
    // wrapping round.
    const std::size_t covered = CountStreamChars(item);
    std::size_t offset = 0;
    if (index >= item.end())
        offset = covered;
    else if (index > item.start && covered > 0)
        offset = std::min(index - item.start, covered - 1);
    return item.getIndex() + offset + extra;
}

xqTextDispLineBase::StreamRange xqTextDispLineBase::getStreamRange(std::size_t index) const
{
    const xqTextDispPosnItem* item = getMapItemAt(index);
    return item ? StreamRange{getStreamIndex(*item, index), CountSubPositions(*item)}
                : StreamRange{};
}

std::size_t xqTextDispLineBase::getDisplayIndex(const xqTextDispPosnItem& item, std::size_t offset)
{
    // Also keeps count - 1 from wrapping for an item that displays nothing. Otherwise offsets
    // beyond the displayed characters stay on the last one: with start 4, count 1 and three stream
    // characters, offsets 0 to 2 give 4, and offset 3 gives 5.
    if (item.count == 0 || offset >= CountStreamChars(item))
        return item.end();
    return item.start + std::min(offset, item.count - 1);
}

xqTextLinePlace xqTextDispLineBase::findPosition(const xqTextPosnBase& position) const
{
    const StreamPlace wanted = StreamPlace(position).lifted();
    const auto& items = content_->mapItems;
    xqTextLinePlace place;
    for (std::size_t i = 0; i < items.size(); ++i) {
        const xqTextDispPosnItem& item = items[i];
        const StreamPlace start = StreamPlace(item).lifted();
        if (item.objectMark || start.stream != wanted.stream || wanted.index < start.index)
            continue;
        const std::size_t offset = wanted.index - start.index;
        const std::size_t covered = CountStreamChars(item);
        if (offset < covered) {
            // getDisplayIndex loses the offset within a character that stands for several, so it
            // is passed on as subPosition.
            const bool isDivided = GetMapKind(item) == xqTextMapKind::manyToOne;
            return {
                xqTextLineStatus::inside, i, getDisplayIndex(item, offset), isDivided ? offset : 0};
        }
        // In an empty list item the caret stands behind the marker, not in front.
        const bool followsMarker = i > 0 && items[i - 1].objectMark;
        // The end of an item is only a candidate: the loop goes on, as a later item may hold the
        // position itself. The first end found stays, except that one behind a marker replaces it.
        if (offset == covered && (place.status == xqTextLineStatus::outside || followsMarker)) {
            // Only an end that is also the line's end can belong to the next line.
            const bool isKept = item.end() < getCharCount() || keepsEnd(position.isLineEndSide());
            place = {isKept ? xqTextLineStatus::inside : xqTextLineStatus::atUnkeptEnd, i,
                item.end(), 0};
        }
    }
    return place;
}

bool xqTextDispLineBase::keepsEnd(bool lineEndSide) const
{
    if (flags.endsText)
        return true;
    // Relies on the order of the enumerators: only none and forcedByTab come before lineFeed. A
    // wrapped line of three characters whose last is a hidden space has its visible end at 2, so
    // its end isn't kept.
    return lineEndSide && flags.paragraphEnd < xqTextParagraphEnd::lineFeed
        && (visibleEnd_ == getCharCount() || flags.showsTrailingSpace);
}

const xqTextDispMapItem<xqTextDispRun>& xqTextDispLineBase::getRunAt(std::size_t index) const
{
    const auto& runs = content_->runs;
    return runs[std::min(runs.findHolding(index), runs.size() - 1)];
}

// Without stored clusters, a character, its cluster and its glyph all have the same number, and
// the look-ups below return their argument.
xqGfxCluster xqTextDispLineBase::getCluster(std::size_t cluster) const
{
    return content_->clusters.empty() ? xqGfxCluster::single(cluster) : content_->clusters[cluster];
}

std::size_t xqTextDispLineBase::getClusterOfGlyph(std::size_t glyph) const
{
    return content_->clusters.empty() ? glyph : getGlyph(glyph).clusterIndex;
}

std::size_t xqTextDispLineBase::getClusterOfChar(std::size_t index) const
{
    if (content_->clusters.empty())
        return index;
    // A character whose glyph shaping has deleted goes with the one before it.
    const std::vector<std::size_t>& clusters = content_->charClusters;
    while (index > 0 && clusters[index] == noLineIndex)
        --index;
    // The walk can reach the front without finding a cluster; such leading characters go with the
    // first one.
    return clusters[index] == noLineIndex ? 0 : clusters[index];
}

std::size_t xqTextDispLineBase::getFirstCharOfGlyph(std::size_t glyph) const
{
    const xqGfxClusterList& clusters = content_->clusters;
    return clusters.empty() ? glyph : clusters[getGlyph(glyph).clusterIndex].chars.first();
}

std::size_t xqTextDispLineBase::getFirstGlyphOfChar(std::size_t index) const
{
    const xqGfxClusterList& clusters = content_->clusters;
    return clusters.empty() ? index : clusters[getClusterOfChar(index)].glyphs.first();
}

// The pointer leads into the list of placements, which ensurePlacement may enlarge, so don't hold
// it across that call.
const xqTextDispGlyphPlacement* xqTextDispLineBase::getPlacement(std::size_t glyph) const
{
    const std::size_t placement = getGlyph(glyph).placementIndex;
    return placement == noLineIndex ? nullptr : &content_->placements[placement];
}

xqTextDispGlyphPlacement& xqTextDispLineBase::ensurePlacement(std::size_t glyph)
{
    xqTextDispGlyph& record = content_->glyphs[glyph];
    if (record.placementIndex == noLineIndex) {
        content_->placements.emplace_back();
        record.placementIndex = content_->placements.size() - 1;
    }
    xqTextDispGlyphPlacement& placement = content_->placements[record.placementIndex];
    // Done for an existing placement too: an earlier adjusted width gives way to the glyph's
    // present advance, while its offsets and natural width stay.
    placement.adjustedWidth = record.getAdvance();
    return placement;
}

float xqTextDispLineBase::getGlyphOriginX(std::size_t glyph) const
{
    const xqTextDispGlyph& record = getGlyph(glyph);
    const xqTextDispGlyphPlacement* placement = getPlacement(glyph);
    if (!placement)
        return record.isRightToLeft ? record.x1 : record.x0;
    // Added width lies to the left of a right-to-left glyph and to the right of any other. With x0
    // at 10, a natural width of 6 and an adjusted one of 8, the origin is at 12 or 10, before the
    // offset.
    const float slack = placement->adjustedWidth - placement->naturalWidth;
    return record.x0 + (record.isRightToLeft ? slack : 0) + placement->xOffset;
}

float xqTextDispLineBase::getGlyphEndX(std::size_t glyph) const
{
    const xqTextDispGlyphPlacement* placement = getPlacement(glyph);
    return getGlyph(glyph).x1 + (placement ? placement->xOffset : 0);
}

float xqTextDispLineBase::getGlyphOffsetY(std::size_t glyph) const
{
    const xqTextDispGlyphPlacement* placement = getPlacement(glyph);
    return placement ? placement->yOffset : 0;
}

xqTextEmbed* xqTextDispLineBase::getObjectAt(std::size_t index) const
{
    const auto& objects = content_->objects;
    const std::size_t found = objects.findHolding(index);
    return found < objects.size() ? &objects[found]->getObject() : nullptr;
}

xqTextDispFiller* xqTextDispLineBase::getFillerAt(std::size_t index) const
{
    xqTextEmbed* object = getObjectAt(index);
    return object && object->isKindOf(xqTextDispFiller::classId)
        ? static_cast<xqTextDispFiller*>(object)
        : nullptr;
}

xqTextDispFiller* xqTextDispLineBase::getTabOrAlignAt(std::size_t index) const
{
    xqTextDispFiller* filler = getFillerAt(index);
    // Other fillers give null, since getTabAt looks the object up again and accepts tabs only.
    return filler && filler->isKindOf(xqTextDispAlign::classId) ? filler : getTabAt(index);
}

xqTextDispTab* xqTextDispLineBase::getTabAt(std::size_t index) const
{
    xqTextEmbed* object = getObjectAt(index);
    return object && object->isKindOf(xqTextDispTab::classId) ? static_cast<xqTextDispTab*>(object)
                                                              : nullptr;
}
