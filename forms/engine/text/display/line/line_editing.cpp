/*
 * Deletes a range from a scratch line and inserts another line into it, keeping the parallel lists
 * in step: characters, map, runs, objects, glyphs, clusters, advances and levels. Lines without
 * clusters take a short way, where glyph i belongs to character i; with clusters, glyph and
 * character indexes are renumbered separately. Both edits compare the optional lists with the
 * character count from before the edit, and bring glyph positions, width_ and visibleEnd_ up to
 * date.
 */
#include "forms/engine/text/display/line/line_base.h"

#include "forms/engine/shaping/glue/driver.h"
#include "forms/engine/text/display/text_context.h"

// How hyphenation rewrites a scratch line.

namespace {

template <class Values> void eraseValues(Values& values, std::size_t start, std::size_t count)
{
    values.erase(values.begin() + start, values.begin() + start + count);
}

template <class Values> void insertValues(Values& values, std::size_t index, const Values& added)
{
    values.insert(values.begin() + index, added.begin(), added.end());
}

// Takes the marked values out, and gives the new index of each of the others.
template <class Values>
std::vector<std::size_t> removeMarked(Values& values, const std::vector<bool>& marks)
{
    std::vector<std::size_t> places(values.size(), noLineIndex);
    std::size_t kept = 0;
    for (std::size_t i = 0; i < values.size(); ++i) {
        if (marks[i])
            continue;
        // Kept values move forward in their old order and the marked ones drift to the tail, which
        // resize cuts off. With the second of four marked, the places are 0, noLineIndex, 1 and 2.
        std::swap(values[kept], values[i]);
        places[i] = kept++;
    }
    values.resize(kept);
    return places;
}

template <class NewIndex> void renumber(xqGfxIndexSet& set, NewIndex newIndex)
{
    // Built as a new set, since moving {3, 4} by 1 in place would run 3 into the 4 that is still
    // there.
    xqGfxIndexSet renumbered;
    set.forEach([&](std::size_t index) { renumbered.add(newIndex(index)); });
    set = std::move(renumbered);
}

void moveIndexes(xqGfxIndexSet& set, std::size_t from, std::size_t by)
{
    renumber(set, [&](std::size_t index) { return index >= from ? index + by : index; });
}

void shiftGlyphs(std::span<xqTextDispGlyph> glyphs, float by)
{
    for (xqTextDispGlyph& glyph : glyphs) {
        glyph.x0 += by;
        glyph.x1 += by;
    }
}

void advancePosition(xqTextDispPosn& position, std::size_t count)
{
    // An object mark stands for no characters of the stream, so its index stays put.
    if (!position.objectMark)
        position.setIndex(position.getIndex() + count);
}

}

void xqTextDispLineBase::deleteRange(std::size_t start, std::size_t count)
{
    if (count == 0)
        return;
    xqTextDispLineData& content = *content_;
    // Taken before anything is erased: a list of this size has an entry per character and must be
    // edited too, while another size means that the list is not in use.
    const std::size_t oldCount = getCharCount();
    width_
        -= content.clusters.empty() ? removeGlyphs(start, count) : removeClustersOf(start, count);
    eraseValues(content.characters, start, count);
    eraseValues(content.classWords, start, count);
    content.objects.removeSpan(start, count);
    content.mapItems.removeSpan(start, count, advancePosition);
    content.runs.removeSpan(start, count);
    if (content.advances.size() == oldCount) {
        eraseValues(content.advances, start, count);
        eraseValues(content.extraSpacings, start, count);
    }
    if (content.levels.size() == oldCount)
        eraseValues(content.levels, start, count);
    // Only the deleted characters in front of the visible end count. With the end at 8, deleting 4
    // from 6 takes off 2; deleting from 10 takes off none.
    visibleEnd_ -= std::min(count, visibleEnd_ - std::min(start, visibleEnd_));
}

// These two give the advance that is gone.
float xqTextDispLineBase::removeGlyphs(std::size_t first, std::size_t count)
{
    std::vector<xqTextDispGlyph>& glyphs = content_->glyphs;
    // Needs a count of at least 1, which deleteRange sees to.
    const float removed = glyphs[first + count - 1].x1 - glyphs[first].x0;
    eraseValues(glyphs, first, count);
    shiftGlyphs(std::span(glyphs).subspan(first), -removed);
    return removed;
}

float xqTextDispLineBase::removeClustersOf(std::size_t start, std::size_t count)
{
    xqTextDispLineData& content = *content_;
    const std::size_t end = start + count;
    std::vector<bool> clusterMarks(content.clusters.size());
    for (std::size_t i = 0; i < clusterMarks.size(); ++i)
        content.clusters[i].chars.forEach([&](std::size_t index) {
            // One deleted character is enough to take the whole cluster with all its glyphs, even
            // if the cluster has other characters outside the range.
            if (index >= start && index < end)
                clusterMarks[i] = true;
        });

    std::vector<bool> glyphMarks;
    float removed = 0;
    for (xqTextDispGlyph& glyph : content.glyphs) {
        // Relies on each glyph having a cluster, as noLineIndex would read past the marks.
        glyphMarks.push_back(clusterMarks[glyph.clusterIndex]);
        if (glyphMarks.back())
            removed += glyph.getAdvance();
        else
            shiftGlyphs({&glyph, 1}, -removed);
    }

    const std::vector<std::size_t> newGlyphs = removeMarked(content.glyphs, glyphMarks);
    const std::vector<std::size_t> newClusters = removeMarked(content.clusters, clusterMarks);
    for (xqGfxCluster& cluster : content.clusters) {
        // The remaining clusters have no character in the range, so only those from its end on
        // move. Negating the unsigned count wraps around, and so does the addition, which comes to
        // a subtraction.
        moveIndexes(cluster.chars, end, -count);
        renumber(cluster.glyphs, [&](std::size_t glyph) { return newGlyphs[glyph]; });
    }
    for (xqTextDispGlyph& glyph : content.glyphs)
        glyph.clusterIndex = newClusters[glyph.clusterIndex];
    eraseValues(content.charClusters, start, count);
    // Characters outside the range that lost their cluster get noLineIndex here. Those that had
    // none are skipped, since their value can't be used as an index.
    for (std::size_t& cluster : content.charClusters)
        cluster = cluster == noLineIndex ? cluster : newClusters[cluster];
    return removed;
}

void xqTextDispLineBase::insertContent(const xqTextDispLineBase& source, std::size_t index)
{
    const std::size_t count = source.getCharCount();
    if (count == 0)
        return;
    xqTextDispLineData& content = *content_;
    const xqTextDispLineData& added = *source.content_;
    const std::size_t oldCount = getCharCount();

    std::size_t firstGlyph = std::min(index, getGlyphCount());
    if (!content.clusters.empty()) {
        firstGlyph = 0;
        // Glyphs needn't match characters one to one here, so the place is found by the first
        // glyph that starts at or after the index.
        while (firstGlyph < getGlyphCount() && getFirstCharOfGlyph(firstGlyph) < index)
            ++firstGlyph;
    }
    const bool hasClusters = !content.clusters.empty() || !added.clusters.empty();
    // Has to come before the insertion, while glyph i is still that of character i.
    if (hasClusters && content.clusters.empty())
        completeClusters(getGlyphCount());

    insertValues(content.characters, index, added.characters);
    insertValues(content.classWords, index, added.classWords);
    content.objects.insertSpans(index, added.objects, count);
    content.mapItems.insertSpans(index, added.mapItems, count, advancePosition);
    content.runs.insertSpans(index, added.runs, count);
    flags.hasUnevenMap = flags.hasUnevenMap || source.flags.hasUnevenMap;

    // Read before the glyphs shift. With a width of 50, a source 15 wide inserted at x = 20 moves
    // the rest to 35, starts at 20 itself, and the width becomes 65.
    const float x = firstGlyph < getGlyphCount() ? getGlyph(firstGlyph).x0 : width_;
    shiftGlyphs(std::span(content.glyphs).subspan(firstGlyph), source.width_);
    insertValues(content.glyphs, firstGlyph, added.glyphs);
    // Taken after the insertion, which may have moved the glyphs in memory.
    const std::span<xqTextDispGlyph> inserted(
        content.glyphs.data() + firstGlyph, added.glyphs.size());
    shiftGlyphs(inserted, x);
    for (xqTextDispGlyph& glyph : inserted) {
        // Uses the count from before the source's placements are appended: with 3 there already,
        // the source's placement 0 becomes 3.
        if (glyph.placementIndex != noLineIndex)
            glyph.placementIndex += content.placements.size();
    }
    insertValues(content.placements, content.placements.size(), added.placements);
    if (hasClusters)
        insertClusters(source, index, firstGlyph);

    // Simple text has advances and no levels. Joined by other text, it gets levels for its old
    // characters first, so that the source's can be inserted among them below.
    if (isSimple_ && !source.isSimple_) {
        content.advances.clear();
        content.extraSpacings.clear();
        content.levels.resize(oldCount);
        context_->getWritingSystemResource().fillLevels(
            oldCount, flags.isRightToLeft, content.levels);
    } else if (isSimple_ && content.advances.size() == oldCount) {
        insertValues(content.advances, index, added.advances);
        insertValues(content.extraSpacings, index, added.extraSpacings);
    }
    if (content.levels.size() == oldCount && (oldCount > 0 || !source.isSimple_)) {
        std::vector<std::uint8_t> levels = added.levels;
        // A simple source brings no levels, so its characters get 1 in right-to-left text and 0
        // otherwise.
        levels.resize(count, flags.isRightToLeft);
        insertValues(content.levels, index, levels);
    }
    width_ += source.width_;
    visibleEnd_ += count;
}

// The source's characters and glyphs are there already.
void xqTextDispLineBase::insertClusters(
    const xqTextDispLineBase& source, std::size_t index, std::size_t firstGlyph)
{
    xqTextDispLineData& content = *content_;
    for (xqGfxCluster& cluster : content.clusters) {
        // A cluster that spans the place stays one cluster: characters {4, 5} become {4, 7} when
        // two are inserted at 5.
        moveIndexes(cluster.chars, index, source.getCharCount());
        moveIndexes(cluster.glyphs, firstGlyph, source.getGlyphCount());
    }
    // Brought to the old character count first, so that the place of insertion is sure to exist.
    content.charClusters.resize(getCharCount() - source.getCharCount(), noLineIndex);
    content.charClusters.insert(
        content.charClusters.begin() + index, source.getCharCount(), noLineIndex);
    const xqGfxClusterList& added = source.content_->clusters;
    // A source without clusters counts as having one for each glyph.
    for (std::size_t i = 0; i < (added.empty() ? source.getGlyphCount() : added.size()); ++i) {
        xqGfxCluster cluster = source.getCluster(i);
        moveIndexes(cluster.chars, 0, index);
        moveIndexes(cluster.glyphs, 0, firstGlyph);
        addCluster(cluster);
    }
}

void xqTextDispLineBase::shiftObjectsFrom(std::size_t index, std::ptrdiff_t by)
{
    // Only objects move; characters, runs and map keep their indexes.
    content_->objects.shiftNonEmptyFrom(index, by);
}
