/*
 * Shows runs of text with their colour, clip and rotation, and holds the conversions from the
 * layout's measures to the port's coordinates that the shapes use too. drawHyperlink makes a text
 * object of the run, has tellMeaning attach the characters when the target is print, and paints
 * it. clipText limits the painting by way of turnWithText and clipTo, and ClipScope uses clipTo
 * for a clip that lasts as long as the scope.
 */
#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/engine/base/unicode.h"
#include "forms/engine/fonts/font_item.h"
#include "forms/fields/appearance/text/glyph_texts.h"
#include "pellumo/api/text_meaning.h"

#include <algorithm>
#include <cmath>

using Category = XFADeviceUnits::Category;

auto TOQDriver::at(const xqMeasurePoint& point) const -> PathPoint
{
    return {static_cast<float>(units_.toHorizontal(point.x, Category::general)),
        static_cast<float>(units_.toVertical(point.y, Category::general))};
}

// The horizontal conversion serves for lengths in both directions, heights and line widths
// included.
float TOQDriver::lengthOf(const xqMeasurement& length, Category category) const
{
    return static_cast<float>(units_.toHorizontal(length, category));
}

void TOQDriver::setColour(XFARGB colour, bool isLine)
{
    TOQColour own{static_cast<float>(colour.red) / 255, static_cast<float>(colour.green) / 255,
        static_cast<float>(colour.blue) / 255};
    if (!isLine || accessibleColours.changesLines)
        applyAccessibilityColour(own.red, own.green, own.blue);
    // The temporary reference holds the server until the call has returned and then releases it.
    Toq().port.SetColorServer(
        port_, TOQRef<TOQPaintRecord>(Toq().paint.NewConstantServer(own)).get());
}

// Texts

// So that what is printed can be searched. The first glyph of a cluster says all of it.
void TOQDriver::tellMeaning(
    TpxText letters, const XFATextRun& run, const xqGfxClusterList* clusters) const
{
    static const auto* const meanings = static_cast<const TpxTextMeaningInterface*>(
        FindHostInterface(TpxTextMeaningInterface::name));
    const std::size_t count = Tpx().newText.GetContents(letters)->count;
    std::u32string characters = UTF8ToUCS4(run.text.view());
    // ends[i] is the index after the last character of glyph i. With text in the run there must be
    // one glyph for each character; when the counts differ, nothing is attached.
    std::vector<std::size_t> ends;
    if (!characters.empty()) {
        if (characters.size() != count)
            return;
        for (std::size_t i = 0; i < count; ++i)
            ends.push_back(i + 1);
    }
    std::vector<const xqGfxCluster*> clusterOf(count);
    if (clusters)
        for (const xqGfxCluster& cluster : *clusters)
            cluster.glyphs.forEach([&](std::size_t glyph) {
                if (glyph < clusterOf.size())
                    clusterOf[glyph] = &cluster;
            });
    // Does nothing when the text has filled ends already. Otherwise, if glyph 0 is the cluster
    // "ffi" and glyphs 1 and 2 share the cluster "e", ends becomes 3, 4, 4.
    for (std::size_t i = ends.size(); i < count; ++i) {
        const xqGfxCluster* const cluster = clusterOf[i];
        const bool goesOn = cluster && i > 0 && cluster == clusterOf[i - 1];
        const std::size_t start = characters.size();
        if (cluster && !goesOn)
            cluster->chars.forEach([&](std::size_t index) {
                // Indexes beyond the line and control characters below the space are passed over.
                // If a cluster is left with no characters, its first glyph gets asFontSays.
                if (index < line_.size() && line_[index] >= U' ')
                    characters += line_[index];
            });
        // Readers turn whole words round, in which it runs from left to right.
        if (RunsRightToLeft(std::u32string_view(characters).substr(start)))
            std::reverse(characters.begin() + static_cast<std::ptrdiff_t>(start), characters.end());
        const bool isSaid = goesOn || characters.size() > start;
        ends.push_back(isSaid ? characters.size() : TpxTextMeaning::asFontSays);
    }
    const TpxTextMeaning meaning{characters.data(), ends.data()};
    if (meanings && count > 0)
        meanings->SetMeaning(letters, &meaning);
}

bool TOQDriver::drawHyperlink(const XFATextRun& run, bool isUntransformed)
{
    // Taken before the first return, so that clusters meant for this run can't be used for the
    // next one.
    const xqGfxClusterList* const clusters = std::exchange(clusters_, nullptr);
    if (run.text.isEmpty() && run.glyphs.empty())
        return true;
    DeviceDriver::drawHyperlink(run, isUntransformed);
    xqFontItem* const font = run.font.getFontInfo();
    if (!font)
        return true;
    const std::vector<TpxGlyphID> glyphs(run.glyphs.begin(), run.glyphs.end());
    const TpxRef<TpxText> letters = font->makeTextObject(run.text, TextObjectMode::horizontal,
        glyphs, units_.toHorizontal(run.font.getSize(), Category::fontSize),
        run.font.getHorizontalScale(), run.font.getVerticalScale());
    if (!letters)
        return true;
    if (target == TOQTarget::print)
        tellMeaning(letters, run, clusters);
    paint(TOQContent::text, [&](const TOQPortInterface& port) {
        setColour(XFARGB::of(run.look.colour), false);
        // The clip is given in page coordinates, so it has to be set before the axes move to the
        // text's origin and turn.
        clipText();
        const PathPoint origin = at(getTextPlace().origin);
        port.Translate(port_, origin.x, origin.y);
        if (getRotation() != 0)
            port.Rotate(port_, static_cast<float>(-getRotation()));
        port.Show(port_, letters);
    });
    return true;
}

void TOQDriver::clipText()
{
    if (textClip_ == xqMeasureRect() || getRotation() % 90 != 0) // clips have upright sides
        return;
    clipTo(turnWithText(textClip_));
}

xqMeasureRect TOQDriver::turnWithText(xqMeasureRect rect) const
{
    if (getRotation() == 0 || !getNode() || !getNode()->getBoxModel())
        return rect;
    // The rectangle is to turn about the content's corner, so that corner is moved to zero first.
    // On the way back, the box model's content origin is taken off as well.
    const xqMeasurePoint corner = getContentRect().getTopLeft();
    rect.offsetBack(corner);
    rect.rotate({}, xqAngle(getRotation()));
    rect.offset(corner - getNode()->getBoxModel()->getContentOrigin());
    return rect;
}

void TOQDriver::clipTo(const xqMeasureRect& rect)
{
    const PathPoint from = at(rect.getTopLeft()), to = at({rect.x1(), rect.y1()});
    const TOQPortInterface& port = Toq().port;
    port.NewPath(port_);
    port.Rect(port_, from.x, from.y, to.x, to.y);
    port.Clip(port_);
    // Leaves an empty path, so that the clip rectangle can't become part of what is drawn next.
    port.NewPath(port_);
}

TOQDriver::ClipScope::ClipScope(TOQDriver& driver, const xqMeasureRect& rect)
{
    if (!driver.port_)
        return;
    // Saved before clipping, so the state that comes back at the end of the scope is the unclipped
    // one, even if clipTo throws.
    guard_.emplace(driver.port_);
    PaintWithToq([&] { driver.clipTo(rect); });
}
