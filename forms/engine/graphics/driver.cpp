/*
 * Keeps the drawing state that devices share and turns lengths into device units and back.
 * Origins, rotation centres and clips are stacked in absolute coordinates; the relative drawing
 * calls add the top origin to their points and hand them to the device's abs methods. Attributes
 * are only lent, so an object lists the drivers that use it, and select, updateLink and
 * forgetDeviceObject keep that list in step with the current attributes and the kept resources. A
 * resolution must be set before the first conversion, and asking for the device rectangle is one
 * too.
 */
#include "forms/engine/graphics/driver.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/fonts/font_service.h"
#include "forms/engine/graphics/env.h"
#include "forms/engine/graphics/graphics_error_ids.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

namespace {

// Lengths are counted in steps of 1/72000 inch, so at 96 units per inch one device unit is 750
// steps.
constexpr std::int64_t stepsPerInch = 72000;

// Rounded half away from zero. Products of lengths and resolutions need more than 64 bits.
std::int64_t multiplyDivide(std::int64_t value, std::int64_t factor, std::int64_t divisor)
{
    // Doubling the product keeps half a divisor a whole number. 375 steps at 96 units per inch
    // give (72000 + 72000) / 144000 = 1, and -375 steps give -1. The divisor must be positive,
    // because the sign of the correction comes from the product alone.
    const __int128 product = static_cast<__int128>(value) * factor * 2;
    return static_cast<std::int64_t>(
        (product + (product < 0 ? -divisor : divisor)) / (divisor * __int128{2}));
}

std::int64_t stepsOf(const xqMeasurement& length)
{
    return length.getValueIn(MeasureUnit::inch);
}

template <class Stack> void pop(Stack& stack, std::uint16_t error)
{
    // Calling pop_back on an empty vector is undefined, so the check comes first; the caller
    // chooses the error that names its stack.
    if (stack.empty())
        ThrowEngineError(error);
    stack.pop_back();
}

}

// Whoever is linked to this driver must not call it any more.
xqGfxDriver::~xqGfxDriver()
{
    for (const Resource& resource : resources_)
        std::erase(resource.object->drivers_, this);
    // A current object may be one of the driver's own defaults, which are destroyed after this
    // body; it is unlinked here while the driver is still whole.
    for (const xqGfxDevObj* current :
        std::initializer_list<const xqGfxDevObj*>{lineAttr_, fillAttr_, textAttr_, font_}) {
        if (current)
            std::erase(current->drivers_, this);
    }
    if (env_)
        env_->lastDriver_ = nullptr;
}

template <class Object> void xqGfxDriver::select(const Object*& current, const Object* object)
{
    // The slot changes first because updateLink reads the slots to decide. The old object stays
    // linked if a resource is still kept for it.
    const xqGfxDevObj* old = std::exchange(current, object);
    if (old)
        updateLink(*old);
    if (object)
        updateLink(*object);
}

// An object tells of its end who uses it then.
void xqGfxDriver::updateLink(const xqGfxDevObj& object)
{
    // Erasing before adding leaves at most one entry per driver, however often the object is
    // selected.
    std::erase(object.drivers_, this);
    if (lineAttr_ == &object || fillAttr_ == &object || textAttr_ == &object || font_ == &object
        || findDeviceResource(object))
        object.drivers_.push_back(this);
}

void xqGfxDriver::setLineAttr(const xqGfxLineAttr* attribute)
{
    // The default is built when first needed and then stays in the driver, so its address holds
    // for later selections.
    if (!attribute && !defaultLineAttr_)
        defaultLineAttr_.emplace();
    select(lineAttr_, attribute ? attribute : &*defaultLineAttr_);
}

void xqGfxDriver::setFillAttr(const xqGfxFillAttr* attribute)
{
    // The default fill is not a member as the other defaults are; it comes from
    // GetDefaultFillAttr.
    select(fillAttr_, attribute ? attribute : &GetDefaultFillAttr());
}

void xqGfxDriver::setTextAttr(const xqGfxTextAttr* attribute)
{
    if (!attribute && !defaultTextAttr_)
        defaultTextAttr_.emplace();
    select(textAttr_, attribute ? attribute : &*defaultTextAttr_);
}

void xqGfxDriver::setFont(const xqGfxFont* font)
{
    if (!font && !defaultFont_) {
        const auto typeface = std::make_shared<xqGfxTypeface>();
        defaultFont_.emplace(xqGfxDevInfo(), typeface, typeface->size);
    }
    select(font_, font ? font : &*defaultFont_);
}

xqFontInstance xqGfxDriver::getFontInstance()
{
    // Fetched on first use. The result can still be null when there is no environment or it has no
    // font service.
    if (!fontInstance_)
        setFontInstance(nullptr);
    return fontInstance_;
}

void xqGfxDriver::setFontInstance(xqFontInstance instance)
{
    // Without a font service a null argument leaves the earlier instance in place.
    if (instance)
        fontInstance_ = std::move(instance);
    else if (env_ && env_->fontService)
        fontInstance_ = env_->fontService->getDefaultFontInstance();
}

void xqGfxDriver::pushOrigin(bool isRelative, const xqMeasurePoint& origin)
{
    // Stored as an absolute sum, so a pop needs no arithmetic. After an origin at 10, a relative 5
    // is kept as 15.
    origins_.push_back(isRelative ? topOrigin() + origin : origin);
}

void xqGfxDriver::popOrigin()
{
    pop(origins_, GraphicsError::noEarlierOrigin);
}

xqMeasurePoint xqGfxDriver::getOrigin(bool toParent) const
{
    // The step from the parent is the difference of the top two: 15 over 10 gives 5. A single
    // origin has no parent and is returned whole.
    return toParent && origins_.size() > 1 ? origins_.back() - origins_[origins_.size() - 2]
                                           : topOrigin();
}

void xqGfxDriver::pushRotation(
    bool isRelative, xqAngle angle, bool isCentreFromOrigin, const xqMeasurePoint& centre)
{
    // The angle adds up like an origin: 30 degrees and a relative 15 are kept as 45. The centre is
    // fixed with the origin of this moment, so later origins do not move it.
    rotations_.push_back(
        {isRelative && !rotations_.empty() ? rotations_.back().angle + angle : angle,
            isCentreFromOrigin ? centre + topOrigin() : centre});
}

void xqGfxDriver::popRotation()
{
    pop(rotations_, GraphicsError::noEarlierRotation);
}

xqAngle xqGfxDriver::getRotation(bool toParent) const
{
    if (rotations_.empty())
        return {};
    const xqAngle angle = rotations_.back().angle;
    return toParent && rotations_.size() > 1 ? angle - rotations_[rotations_.size() - 2].angle
                                             : angle;
}

xqMeasurePoint xqGfxDriver::getRotationCentre(bool fromOrigin) const
{
    if (rotations_.empty())
        return {};
    return fromOrigin ? rotations_.back().centre - topOrigin() : rotations_.back().centre;
}

xqMeasurePoint xqGfxDriver::rotatePoint(const xqMeasurePoint& point) const
{
    xqMeasurePoint rotated = RotatePoint(point, getRotationCentre(), getRotation());
    rotated.x.convertTo(MeasureUnit::inch);
    rotated.y.convertTo(MeasureUnit::inch);
    return rotated;
}

void xqGfxDriver::pushClipRect(bool isRelative, xqMeasureRect rect)
{
    // The shift must come before the intersection, since the stacked clips are absolute.
    if (isRelative)
        rect.offset(topOrigin());
    // An absolute clip is cut by the one below as well, so a nested clip never reaches outside its
    // parent.
    if (!clips_.empty())
        rect.intersect(clips_.back());
    clips_.push_back(rect);
    applyClip(getClipRect());
}

void xqGfxDriver::popClipRect()
{
    pop(clips_, GraphicsError::noEarlierClip);
    // Once the last clip is popped, getClipRect answers the device rectangle, and the device is
    // opened up again.
    applyClip(getClipRect());
}

xqMeasureRect xqGfxDriver::getClipRect(bool fromOrigin) const
{
    if (clips_.empty())
        return getDeviceRect();
    return fromOrigin ? OffsetRectBack(clips_.back(), topOrigin()) : clips_.back();
}

void xqGfxDriver::lineTo(const xqMeasurePoint& point, std::uint32_t flags)
{
    absLineTo(point + topOrigin(), flags);
}

void xqGfxDriver::drawLine(
    const xqMeasurePoint& from, const xqMeasurePoint& to, std::uint32_t flags)
{
    absDrawLine(from + topOrigin(), to + topOrigin(), flags);
}

void xqGfxDriver::drawRect(const xqMeasureRect& rect, std::uint32_t flags)
{
    absDrawRect(OffsetRect(rect, topOrigin()), flags);
}

void xqGfxDriver::absDrawLine(
    const xqMeasurePoint& from, const xqMeasurePoint& to, std::uint32_t flags)
{
    // A copy, not a reference: getAbsCurrentPoint refers to the member that the next calls change.
    // Drawing a line this way leaves the current point where it was.
    const xqMeasurePoint saved = getAbsCurrentPoint();
    setAbsCurrentPoint(from);
    absLineTo(to, flags);
    setAbsCurrentPoint(saved);
}

bool xqGfxDriver::scrollContent(const xqMeasurement&, const xqMeasurement&, const xqMeasureRect&)
{
    return false;
}

std::unique_ptr<xqGfxLineAttr> xqGfxDriver::createLineAttr(const xqGfxLineAttr& model) const
{
    return std::make_unique<xqGfxLineAttr>(model);
}

std::unique_ptr<xqGfxTextAttr> xqGfxDriver::createTextAttr(const xqGfxTextAttr& model) const
{
    return std::make_unique<xqGfxTextAttr>(model);
}

void xqGfxDriver::setResolution(std::int64_t x, std::int64_t y)
{
    resolutionX_ = x;
    resolutionY_ = y;
}

std::int64_t xqGfxDriver::getResolutionX() const
{
    // Both axes are checked although only one is returned, because toDevice and fromDevice call
    // this just for the check.
    if (resolutionX_ < 1 || resolutionY_ < 1)
        ThrowEngineError(GraphicsError::unknownResolution);
    return resolutionX_;
}

void xqGfxDriver::setDeviceOrigin(
    std::int64_t x, std::int64_t y, const xqMeasurePoint& logicalOrigin)
{
    deviceOriginX_ = x;
    deviceOriginY_ = y;
    logicalOrigin_ = logicalOrigin;
}

std::int64_t xqGfxDriver::toDevice(const xqMeasurement& length, std::int64_t resolution) const
{
    getResolutionX();
    const std::int64_t steps = stepsOf(length);
    // A whole scale is calculated in integers, without floating-point error: one inch at 96 units
    // per inch and scale 2 gives 72000 * 192 / 72000 = 192. Other scales go through double;
    // llround also rounds halves away from zero.
    if (scale_ == std::trunc(scale_))
        return multiplyDivide(steps, resolution * static_cast<std::int64_t>(scale_), stepsPerInch);
    return std::llround(
        static_cast<double>(steps) * (static_cast<double>(resolution) * scale_ / stepsPerInch));
}

xqMeasurement xqGfxDriver::fromDevice(std::int64_t length, std::int64_t resolution) const
{
    getResolutionX();
    // Scale 0 would divide by zero, so it is kept out here and answered with length 0 below.
    if (scale_ == std::trunc(scale_) && scale_ != 0)
        return {MeasureUnit::inch,
            multiplyDivide(length, stepsPerInch, resolution * static_cast<std::int64_t>(scale_))};
    return {MeasureUnit::inch,
        scale_ == 0 ? 0
                    : std::llround(static_cast<double>(length)
                        * (stepsPerInch / (static_cast<double>(resolution) * scale_)))};
}

std::int64_t xqGfxDriver::toDeviceHeight(const xqMeasurement& length) const
{
    return toDevice(length, resolutionY_);
}

std::int64_t xqGfxDriver::toDeviceWidth(const xqMeasurement& length) const
{
    return toDevice(length, resolutionX_);
}

xqMeasurement xqGfxDriver::fromDeviceHeight(std::int64_t length) const
{
    return fromDevice(length, resolutionY_);
}

xqMeasurement xqGfxDriver::fromDeviceWidth(std::int64_t length) const
{
    return fromDevice(length, resolutionX_);
}

xqMeasurePoint xqGfxDriver::fromDevicePoint(std::int64_t x, std::int64_t y) const
{
    // The device origin is taken off in device units before converting, and the logical origin is
    // added as a length. With a device origin of 48 at 96 units per inch and scale 1, x = 144 lies
    // one inch from the logical origin.
    return xqMeasurePoint{fromDeviceWidth(x - deviceOriginX_), fromDeviceHeight(y - deviceOriginY_)}
    + logicalOrigin_;
}

xqMeasureRect xqGfxDriver::getDeviceRect() const
{
    return {fromDevicePoint(0, 0), fromDevicePoint(getDeviceWidth(), getDeviceHeight())};
}

void xqGfxDriver::resetAttributes(bool keeps)
{
    if (keeps)
        return;
    setLineAttr(nullptr);
    setFillAttr(nullptr);
    setTextAttr(nullptr);
    setFont(nullptr);
}

void xqGfxDriver::resetState(bool keeps)
{
    // Goes to select directly, since the setters would turn null into a default. The casts are
    // needed because the template cannot deduce its type from a bare nullptr.
    select(lineAttr_, static_cast<const xqGfxLineAttr*>(nullptr));
    select(fillAttr_, static_cast<const xqGfxFillAttr*>(nullptr));
    select(textAttr_, static_cast<const xqGfxTextAttr*>(nullptr));
    select(font_, static_cast<const xqGfxFont*>(nullptr));
    clearStacks();
    if (!keeps)
        applyClip(getDeviceRect());
}

void xqGfxDriver::clearStacks()
{
    origins_.clear();
    rotations_.clear();
    clips_.clear();
}

xqObj* xqGfxDriver::findDeviceResource(const xqGfxDevObj& object) const
{
    const auto found = std::ranges::find(resources_, &object, &Resource::object);
    return found == resources_.end() ? nullptr : found->resource.get();
}

void xqGfxDriver::keepDeviceResource(const xqGfxDevObj& object, std::unique_ptr<xqObj> resource)
{
    // The entry must be in the list before updateLink looks for it. A null resource would not
    // count as kept, and releaseDeviceObjects would drop its entry.
    resources_.push_back({&object, std::move(resource)});
    updateLink(object);
}

void xqGfxDriver::forgetDeviceObject(const xqGfxDevObj& object)
{
    // The resources go first; otherwise the setters below would find one and link the object
    // again.
    std::erase_if(resources_, [&](const Resource& entry) { return entry.object == &object; });
    if (lineAttr_ == &object)
        setLineAttr(nullptr);
    else if (fillAttr_ == &object)
        setFillAttr(nullptr);
    else if (textAttr_ == &object)
        setTextAttr(nullptr);
    else if (font_ == &object)
        setFont(nullptr);
    std::erase(object.drivers_, this);
}

void xqGfxDriver::releaseDeviceObjects(xqClassId classId)
{
    // Holds the released resources until the method returns, so they are destroyed only after the
    // attributes have been selected anew.
    std::vector<Resource> released;
    for (Resource& entry : resources_) {
        if (entry.object->getClassId() != classId)
            released.push_back(std::move(entry));
    }
    // Moving an entry out left its pointer null, which marks it for removal here.
    std::erase_if(resources_, [](const Resource& entry) { return !entry.resource; });
    for (const Resource& entry : released)
        updateLink(*entry.object);
    // With attributes selected, the defaults replace them, so the caller must set its own again.
    if (lineAttr_) {
        resetAttributes(false);
        setFontInstance(nullptr);
    }
}
