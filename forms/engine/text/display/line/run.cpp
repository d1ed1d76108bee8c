/*
 * Keeps the attribute, font wrapper and shaping state of a run in step. A new attribute is first
 * resolved against the frame's legacy settings; then, if a font is wanted, the wrapper is fetched
 * from the context's font cache. The writing system is looked up when first asked for, and
 * forgotten when the font wrapper is renewed.
 */
#include "forms/engine/text/display/line/run.h"

#include "forms/engine/fonts/font_item.h"
#include "forms/engine/shaping/glue/driver.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/frame.h"

xqTextDispRun::xqTextDispRun(xqTextFrame* frame, const xqTextAttr* attr)
    : frame_(frame)
{
    setAttribute(attr);
}

xqTextDispRun xqTextDispRun::withAttr(const xqTextAttr* attr) const
{
    xqTextDispRun run = *this;
    // These must be cleared before setAttribute(): without a font it sets no wrapper, and the copy
    // would keep the old one.
    run.fontWrapper_ = run.writingSystem_ = nullptr;
    run.object_ = nullptr;
    run.shapingData_ = 0;
    run.setAttribute(attr);
    return run;
}

xqTextDispRun xqTextDispRun::withCode(xqTextOrientation orientation) const
{
    xqTextDispRun run = *this;
    run.orientation_ = orientation;
    return run;
}

void xqTextDispRun::setAttribute(const xqTextAttr* attr)
{
    const xqTextAttrRef resolved = attr
        ? attr->makeResolvedCopy(frame_ ? &frame_->getDisplay().getLegacy() : nullptr)
        : nullptr;
    attr_ = resolved ? resolved.get() : attr;
    if (isFontWanted_)
        updateFontWrapper();
}

const xqFontInstance& xqTextDispRun::getFontInstance() const
{
    static const xqFontInstance none;
    return attr_ ? attr_->getFontInstance() : none;
}

bool xqTextDispRun::isRightToLeft() const
{
    return frame_->getDisplay().isRightToLeft(attr_.get());
}

void xqTextDispRun::setFontWanted(bool wanted)
{
    isFontWanted_ = wanted;
    if (wanted)
        updateFontWrapper();
}

void xqTextDispRun::useUnicodeFont()
{
    // Just the first call can renew the wrapper. The flag stays set even when nothing is renewed
    // now, so a later updateFontWrapper() heeds it.
    if (!std::exchange(usesUnicodeFont_, true) && isFontWanted_ && !object_)
        updateFontWrapper();
}

void xqTextDispRun::updateFontWrapper()
{
    // Without an attribute there is no font instance either, so past this point attr_ isn't null.
    if (!getFontInstance())
        return;
    xqFontItem* font = getFontInstance().getFontInfo();
    if (xqFontItem* unicode = font && usesUnicodeFont_ ? font->getFallbackItem() : nullptr)
        font = unicode;
    const auto scale
        = [&](xqTextAttr::Axis axis) { return attr_->hasScale(axis) ? attr_->getScale(axis) : 1; };
    fontWrapper_ = &frame_->getDisplay().getContext().getFontCache().getWrapper(
        font, scale(xqTextAttr::horizontal), scale(xqTextAttr::vertical));
    // It was chosen for the former font, so getWritingSystem() has to look it up again.
    writingSystem_ = nullptr;
    if (object_)
        object_->setDelegate(fontWrapper_);
}

xqTextDispWrapper* xqTextDispRun::getWritingSystem() const
{
    if (!writingSystem_)
        writingSystem_
            = frame_->getDisplay().getContext().getWritingSystemResource().getRunFont(*this);
    return writingSystem_;
}

xqMeasurement GetLength(const xqTextAttr* attr, xqTextAttr::MeasureId id)
{
    if (!attr || !attr->hasMeasure(id))
        return {};
    return FromMillipoints(ToMillipoints(attr->resolveMeasure(attr->getMeasure(id))));
}
