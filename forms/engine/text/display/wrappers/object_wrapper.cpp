/*
 * Lets an embedded object take part in line layout as if it were a glyph, with the object's size
 * as its advance, bounds and height. The wrapper joins the object's owners when it is made and
 * leaves them when it dies. attachToLine() records where the object stands, and refreshSize()
 * later uses that place to have it drawn again, or tells the display that the text has changed
 * there.
 */
#include "forms/engine/text/display/wrappers/object_wrapper.h"

#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/styles/embed.h"

using Status = xqTextDispWrapper::Status;

// The size at this moment is kept for refreshSize() to compare with. Without a size in `attr`, an
// em is 12000 millipoints, or 12 points.
xqTextDispObjWrapper::xqTextDispObjWrapper(
    xqTextDispWrapper* delegate, xqTextEmbed& object, const xqTextAttr* attr)
    : xqTextDispWrapper(delegate)
    , object_(&object)
    , width_(object.getWidth())
    , height_(object.getHeight())
    , referenceSize_(attr && attr->hasSize() ? attr->getSize() : FromMillipoints(12000))
{
    object.addOwner(*this);
}

xqTextDispObjWrapper::~xqTextDispObjWrapper()
{
    // Watchers hear of the end while the object is still held; those already gone are skipped.
    for (const std::weak_ptr<Watcher>& entry : watchers_) {
        if (const std::shared_ptr<Watcher> watcher = entry.lock())
            watcher->wrapperDestroyed(*this);
    }
    object_->removeOwner(*this);
}

void xqTextDispObjWrapper::attachToLine(const xqTextDispLine& line, const xqMeasurePoint& place)
{
    line_ = &line;
    place_ = place;
}

void xqTextDispObjWrapper::detachFromLine(const xqTextDispLine& line)
{
    // The object may stand on a newer line by now, which a late call from the old one mustn't
    // undo.
    if (line_ == &line)
        line_ = nullptr;
}

void xqTextDispObjWrapper::refreshSize(bool flag)
{
    // Compared before the stored sizes are overwritten, or a change would never show.
    const bool isSame = width_ == object_->getWidth() && height_ == object_->getHeight();
    width_ = object_->getWidth();
    height_ = object_->getHeight();
    // Off a line there is nothing to draw again, but the new size has been stored.
    if (!line_)
        return;
    if (isSame)
        return line_->invalidateInLine({place_, place_ + xqMeasurePoint{width_, height_}}, flag);
    // This is the last step, as the line goes and this wrapper with it.
    if (const xqTextPosnBase position = object_->getPosition())
        line_->getDisplay().spanChanged(*position.getStream(), position.getIndex(), 1);
}

void xqTextDispObjWrapper::addWatcher(const std::weak_ptr<Watcher>& watcher)
{
    watchers_.push_back(watcher);
}

xqTextDispWrapper* xqTextDispObjWrapper::createInstance(const TpxMatrix&)
{
    return new xqTextDispObjInstWrapper(*this);
}

// A tab learns its width after its wrapper is made, so these ask the object itself.
float xqTextDispObjWrapper::getGlyphAdvance(TpxGlyphID) const
{
    // 36 points of width against a reference size of 12 make 3 ems.
    return toEms(object_->getWidth());
}

TpxBox xqTextDispObjWrapper::getGlyphBounds(TpxGlyphID) const
{
    // The box stands on the baseline and reaches up into negative values: 24 points of height at a
    // reference size of 12 give -2.
    return {0, -toEms(object_->getHeight()), toEms(object_->getWidth()), 0};
}

float xqTextDispObjWrapper::getObjectWidth(TpxGlyphID) const
{
    // In points, unlike the advance, which is in ems.
    return MeasurementToPoints(object_->getWidth());
}

TpxHorizontalMetrics xqTextDispObjWrapper::getHorizontalMetrics() const
{
    return {-MeasurementToPoints(object_->getHeight()), 0, 0};
}

Status xqTextDispObjWrapper::positionGlyphs(
    std::span<TpxRunGlyph> glyphs, const TpxLayoutRequest&, TpxLayoutCallbacks&)
{
    for (TpxRunGlyph& glyph : glyphs)
        glyph.x = glyph.y = 0;
    return Status::done;
}

Status xqTextDispObjWrapper::mapChar(char32_t character, TpxGlyphID& glyph) const
{
    // Zero stands for no glyph, so the status can be read off the glyph itself.
    glyph = character == objectCharacter ? 1 : character == U' ' ? 2 : 0;
    return glyph ? Status::done : Status::noGlyph;
}

Status xqTextDispObjWrapper::mapText(
    std::u16string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count) const
{
    count = text.size();
    if (count > glyphs.size())
        return Status::outputTooSmall;
    Status status = Status::done;
    // Goes on after a miss, so that the remaining units still get their glyphs. Each unit is
    // looked up alone, so a surrogate pair makes two misses.
    for (std::size_t i = 0; i < count; ++i) {
        glyphs[i] = {};
        if (mapChar(text[i], glyphs[i].glyph) != Status::done)
            status = Status::noGlyph;
    }
    return status;
}

Status xqTextDispObjWrapper::mapTextUnscaled(
    std::u16string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count)
{
    return mapText(text, glyphs, count);
}

Status xqTextDispObjWrapper::getFeatures(
    OpenTypeTag, std::span<OpenTypeTag>, std::size_t& count, OpenTypeTag, OpenTypeTag) const
{
    // An object has no features, whichever one is asked for, and that isn't an error.
    count = 0;
    return Status::done;
}

float xqTextDispObjWrapper::toEms(const xqMeasurement& length) const
{
    // A reference size of zero can't be divided by, so the length in points serves instead.
    return referenceSize_.getValue() != 0
        ? static_cast<float>(MeasurementRatio(length, referenceSize_))
        : MeasurementToPoints(length);
}
