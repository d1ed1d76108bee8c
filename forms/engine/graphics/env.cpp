/*
 * Ties an environment to the driver it draws on, gathers the areas to be drawn again and passes
 * caret calls on to the device. The link runs both ways, lastDriver_ here and env_ in the driver,
 * and whichever side ends or changes partner clears the other's pointer. Queries about the device
 * open a short drawing of their own, which simply nests if one is already under way.
 */
#include "forms/engine/graphics/env.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/graphics/graphics_error_ids.h"
#include "forms/engine/graphics/scrolling.h"

xqGfxEnv::~xqGfxEnv()
{
    if (lastDriver_)
        lastDriver_->env_ = nullptr;
}

xqGfxDriver& xqGfxEnv::requireDriver()
{
    xqGfxDriver* driver = getDriver();
    if (!driver)
        ThrowEngineError(GraphicsError::noDevice);
    return *driver;
}

xqGfxDriver& xqGfxEnv::beginDraw()
{
    xqGfxDriver& driver = requireDriver();
    if (drawings_ == 0) {
        // Both former partners are released before the new link is made, so that neither keeps a
        // pointer to a side that has moved on.
        if (lastDriver_ && lastDriver_ != &driver)
            lastDriver_->env_ = nullptr;
        if (driver.env_ && driver.env_ != this)
            driver.env_->lastDriver_ = nullptr;
        driver.env_ = this;
        lastDriver_ = &driver;
        driver.resetAttributes(keepsState_);
    }
    // Counted only after the driver is prepared: if that raises, no drawing is left open.
    ++drawings_;
    return driver;
}

void xqGfxEnv::endDraw()
{
    if (drawings_ == 0)
        ThrowEngineError(GraphicsError::drawingNotBegun);
    // The count drops before the driver is asked for, so it is right even when requireDriver
    // raises.
    if (--drawings_ == 0)
        requireDriver().resetState(keepsState_);
}

xqGfxDrawing::~xqGfxDrawing()
{
    // An exception leaving a destructor would end the program.
    try {
        env_.endDraw();
    } catch (...) {
        // The driver is gone, and its state with it.
    }
}

void xqGfxEnv::invalidateRect(const xqMeasureRect& rect, bool flag)
{
    if (rect.isEmpty())
        return;
    InvalidRect added{rect, flag};
    for (std::size_t i = 0; i < invalidRects_.size();) {
        InvalidRect& known = invalidRects_[i];
        // Already covered, so only the flag can change. Boxes merged into the new one so far are
        // covered too.
        if (known.rect.containsRect(added.rect)) {
            known.flag = known.flag || added.flag;
            return;
        }
        const bool isInside = added.rect.containsRect(known.rect);
        if (!isInside && !known.rect.intersects(added.rect)) {
            ++i;
            continue;
        }
        // The flag and box are read before the erase, which invalidates the reference. Overlapping
        // boxes 0 to 10 and 5 to 20 become 0 to 20.
        added.flag = added.flag || known.flag;
        added.rect.unionWith(known.rect);
        invalidRects_.erase(invalidRects_.begin() + static_cast<std::ptrdiff_t>(i));
        i = isInside ? i : 0; // the larger box may touch those before
    }
    invalidRects_.push_back(added);
}

void xqGfxEnv::invalidateAndUpdate(const xqMeasureRect& rect)
{
    invalidateRect(rect, true);
    updateViewExtent();
}

xqMeasureRect xqGfxEnv::getDeviceRect()
{
    // The temporary drawing lasts until the result has been worked out, and only then ends.
    return xqGfxDrawing(*this)->getDeviceRect();
}

xqGfxDevInfo xqGfxEnv::getDevInfo()
{
    return devInfoOverride_ ? *devInfoOverride_ : xqGfxDrawing(*this)->getDevInfo();
}

void xqGfxEnv::updateViewExtent()
{
    const xqMeasureRect rect = getDeviceRect();
    // The new view is stored before the content is told. A shrinking view is recorded silently, so
    // growing back from 80 to 100 is reported.
    const xqMeasureRect old = std::exchange(viewRect_, rect);
    if (!old.containsRect(rect) && verticalScroller && verticalScroller->getRecord())
        verticalScroller->getRecord()->getObject().viewExtentChanged(*this, old, rect);
}

bool xqGfxEnv::isCaretCapable()
{
    // Asked once and then remembered, also for a later driver; setCaretCapable can settle it
    // beforehand.
    if (!caretCapable_)
        caretCapable_ = xqGfxDrawing(*this)->isInteractive();
    return *caretCapable_;
}

void xqGfxEnv::showCaret()
{
    if (!isCaretCapable())
        return;
    requireDriver().showCaret();
    // Noted after the device has been called, so an error leaves the wish unchanged for
    // refreshCaret.
    isCaretWanted_ = true;
}

void xqGfxEnv::hideCaret()
{
    if (!isCaretCapable())
        return;
    requireDriver().hideCaret();
    isCaretWanted_ = false;
}

bool xqGfxEnv::isCaretShown()
{
    return isCaretCapable() && requireDriver().isCaretShown();
}

void xqGfxEnv::refreshCaret()
{
    if (isCaretWanted_)
        showCaret();
    else
        hideCaret();
}

void xqGfxEnv::setCaret(
    const xqMeasurePoint& position, const xqMeasurement& width, const xqMeasurement& height)
{
    setCaretSize(width, height);
    setCaretPos(position);
}

void xqGfxEnv::setCaretPos(const xqMeasurePoint& position)
{
    if (isCaretCapable())
        requireDriver().setCaretPos(position);
}

void xqGfxEnv::setCaretSize(const xqMeasurement& width, const xqMeasurement& height)
{
    if (isCaretCapable())
        requireDriver().setCaretSize(width, height);
}
