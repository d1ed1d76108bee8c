/*
 * Turns the engine's lines and clips into PDF page content and hands that content out as text or
 * as a form XObject. Points go through mapPoint, which flips the y axis and adds the vertical
 * offset, and then to the shared content writer. Setting a font triggers the calculation of the
 * offset, so the adjustment has to be set before the font. Lines and clips first close an open
 * text object, which also writes the glyph runs that still wait.
 */
#include "forms/fields/textedit/gfx/driver.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/colours.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

// State, lines and clips. Text stands in driver_text.cpp.

namespace {

constexpr std::int64_t unitsPerInch = 1200;

// No page is that large, and the way from any such number to another still is a Fixed.
Fixed toCoordinate(const xqMeasurement& length)
{
    constexpr Fixed furthest = fixedFromInt(16000);
    return std::clamp(MeasurementToFixed(length), -furthest, furthest);
}

template <class Attr> std::unique_ptr<Attr> solidCopyOf(const Attr& model)
{
    auto copy = std::make_unique<Attr>(model);
    copy->setPattern(xqGfxAttr::solidPattern);
    return copy;
}

}

// The alignment test relies on the comb values standing last in their enumeration, and the style's
// multiline number has to match the order of Mode: 0 for a single line, 1 for several and 2 for a
// list row.
PeluGfxDriver::VerticalAdjust::VerticalAdjust(const TextEditAttrs& style)
    : boxHeight(style.boxHeight)
    , inset(style.hAlign >= TextEditAttrs::combLeft ? 0 : style.borderInset) // combs have no margin
    , fontHeight(style.fontHeight)
    , fontDescent(style.fontDescent)
    , mode(static_cast<Mode>(style.multiline))
{
}

PeluGfxDriver::PeluGfxDriver(PeluFontService& fontService)
    : fontService_(fontService)
{
    setResolution(unitsPerInch, unitsPerInch);
    startContent();
}

PeluGfxDriver::~PeluGfxDriver()
{
    if (formEntries_)
        Cos.releaseObject(formEntries_);
}

void PeluGfxDriver::setDeviceSize(const xqMeasurement& width, const xqMeasurement& height)
{
    deviceWidth_ = width;
    deviceHeight_ = height;
}

void PeluGfxDriver::setOrigin(const xqMeasurement& x, const xqMeasurement& y)
{
    origin_ = {x, y};
}

xqGfxDevInfo PeluGfxDriver::getDevInfo() const
{
    return {getClassId(), getResolutionX(), xqGfxDevInfo::Snap::nearestUnlessExact};
}

// The engine's y grows downwards and that of user space upwards. With the origin at (0, 20) and an
// offset of -0.5, the point (5, 12) becomes (5, 7.5).
FixedPoint PeluGfxDriver::mapPoint(const xqMeasurePoint& point) const
{
    return {toCoordinate(origin_.x + point.x),
        toCoordinate(origin_.y - point.y + MeasurementFromFixed(verticalOffset_.value_or(0)))};
}

// The vertical offset

void PeluGfxDriver::setVerticalAdjust(const VerticalAdjust& adjust, bool recompute)
{
    // Nothing is computed here: the next setFontInstance does that. Without `recompute` an offset
    // that is already stored stays, so clearVerticalAdjust has to come first if a new one is
    // wanted.
    adjust_ = adjust;
    recomputesOffset_ = recompute;
}

void PeluGfxDriver::clearVerticalAdjust()
{
    adjust_.reset();
    verticalOffset_.reset();
    forgetOffsetFont();
}

xqMeasurement PeluGfxDriver::computeVerticalOffset(const xqFontInstance& font, bool store)
{
    if (!adjust_ || !font)
        return {};
    const auto points
        = [](const xqMeasurement& length) { return length.toUnits(MeasureUnit::point); };
    const auto number = [](Fixed value) { return value / double{fixedOne}; };
    const double size = points(font.getSize());
    const double height = number(adjust_->boxHeight), inset = number(adjust_->inset);
    const double line = size * number(adjust_->fontHeight);
    const double descent = size * number(adjust_->fontDescent); // negative below the baseline
    const double capitals = size * number(capitalHeight);
    // The engine's line is the size and the gap high, with the gap above the ascent.
    const double gap = points(font.getLineGap());
    const double engineDepth = gap + points(font.getFontAscent());

    // The baseline above the box's lower edge, with the descenders above the margin as far as the
    // capitals leave room for them.
    const auto lifted = [&](double margin) {
        return std::min(
            margin - descent, std::max(height - margin - capitals, (height - capitals) / 2));
    };

    // Both depths are those of the baseline below the top of the engine's line.
    double wantedDepth = line + descent;
    if (adjust_->mode == VerticalAdjust::singleLine) {
        const double baseline = std::max((height - line) / 2 - descent, lifted(inset));
        const double spare = std::max(height - 2 * inset - (size + gap), 0.0);
        wantedDepth = height - inset - spare / 2 - baseline;
    } else if (adjust_->mode == VerticalAdjust::multiline) {
        // In a box too low for the line and four insets, the baseline is found from the lower
        // edge. Otherwise it lies one line height below the top of the engine's line.
        const bool isTooLow = height - 4 * inset < line;
        wantedDepth = isTooLow ? height - 2 * inset - lifted(2 * inset) : line;
    }
    const xqMeasurement offset = xqMeasurement::of(engineDepth - wantedDepth, MeasureUnit::point);
    if (store)
        verticalOffset_ = toCoordinate(offset);
    return offset;
}

void PeluGfxDriver::updateVerticalOffset(const xqFontInstance& font)
{
    if (!adjust_ || !font || (verticalOffset_ && !recomputesOffset_))
        return;
    // The first font becomes the reference. Font items are compared, not sizes, so with
    // recomputing the same font in another size moves the offset, while a different font within
    // the text leaves it alone.
    if (!offsetFont_)
        offsetFont_ = font.getFontInfo();
    else if (recomputesOffset_ && font.getFontInfo() != offsetFont_)
        return;
    const std::optional<Fixed> before = verticalOffset_;
    recomputeVerticalOffset(font);
    if (verticalOffset_ != before)
        verticalOffsetChanged();
}

// Attributes

void PeluGfxDriver::setLineAttr(const xqGfxLineAttr* attribute)
{
    flushGlyphRuns();
    xqGfxDriver::setLineAttr(attribute);
}

void PeluGfxDriver::setTextAttr(const xqGfxTextAttr* attribute)
{
    // selectFont changes the colour without flushing, so runs that still wait have to be written
    // while the old colour is set.
    flushGlyphRuns();
    xqGfxDriver::setTextAttr(attribute);
}

std::unique_ptr<xqGfxLineAttr> PeluGfxDriver::createLineAttr(const xqGfxLineAttr& model) const
{
    return solidCopyOf(model);
}

std::unique_ptr<xqGfxTextAttr> PeluGfxDriver::createTextAttr(const xqGfxTextAttr& model) const
{
    return solidCopyOf(model);
}

// Lines and clips

void PeluGfxDriver::absLineTo(const xqMeasurePoint& point, std::uint32_t flags)
{
    absDrawLine(getAbsCurrentPoint(), point, flags);
}

void PeluGfxDriver::absDrawLine(const xqMeasurePoint& from, const xqMeasurePoint& to, std::uint32_t)
{
    const FixedPoint start = mapPoint(from), end = mapPoint(to);
    // Path operators may not stand inside a text object.
    closeText();
    if (const xqGfxLineAttr* line = getLineAttr()) {
        writer_.setStrokeColor(ToColorSpec(line->getColour()));
        if (const Fixed width = toCoordinate(line->width); width > 0)
            writer_.setLineWidth(width);
    }
    writer_.moveTo(start.x, start.y);
    writer_.lineTo(end.x, end.y);
    writer_.stroke();
    setAbsCurrentPoint(to);
}

void PeluGfxDriver::applyClip(const xqMeasureRect& clip)
{
    // A PDF clip can only be narrowed, so the old one is removed by restoring the state that was
    // saved before it.
    if (std::exchange(isClipped_, false)) {
        closeText();
        writer_.restoreState();
    }
    const xqMeasureRect device = getDeviceRect();
    // An empty clip, as closeContent passes, or one of the device's size means no clip. Only the
    // sizes are compared, not the positions.
    if (clip.isEmpty()
        || (clip.getWidth() == device.getWidth() && clip.getHeight() == device.getHeight()))
        return;
    closeText();
    const FixedPoint first = mapPoint(clip.getTopLeft()), second = mapPoint(clip.getBottomRight());
    writer_.saveState();
    writer_.rectangle({first.x, first.y, second.x, second.y});
    writer_.clip();
    // The clip takes effect with the operator that ends the path, and this one paints nothing.
    writer_.endPath();
    isClipped_ = true;
}

// Content

// Nobody knows which colours and which font are set where it will stand.
void PeluGfxDriver::startContent()
{
    writer_.setContent({});
    writer_.appendForeign({});
}

// The next content may then rely on the usual spacing and line width.
void PeluGfxDriver::closeContent()
{
    applyClip({});
    closeText();
    // These come after applyClip, since restoring the state would undo them.
    writer_.setCharSpacing(0);
    writer_.setLineWidth(fixedOne);
}

CAS::Text PeluGfxDriver::takeContent()
{
    closeContent();
    const std::string& content = writer_.getContent();
    CAS::Text text = CAS::Text::own(
        ASExtra.newTextFromPlainStringN(content.data(), static_cast<std::int32_t>(content.size())));
    // `content` refers to the writer's own string, so the text has to be made before this empties
    // it.
    startContent();
    return text;
}

std::vector<ContentResource> PeluGfxDriver::endContent(bool finishesFonts)
{
    glyphRuns_.clear();
    if (finishesFonts && collectsGlyphRuns_)
        finishFonts();
    std::vector<ContentResource> resources = writer_.takeResources();
    writer_.reset();
    isClipped_ = false;
    startContent();
    return resources;
}

// An edit makes a form for each key, and a document keeps all objects that were ever made in it:
// the forms share what their dictionaries hold. A name stands for one font as long as the driver
// lives.
CosObj PeluGfxDriver::finish(CosDoc document)
{
    closeContent();
    const std::string content = writer_.getContent();
    const std::vector<ContentResource> resources = endContent(true);
    if (content.empty())
        return Cos.getNullObject();
    // Box and matrix are made once, from the device size and origin at that time. Later changes of
    // these don't reach the forms.
    if (!formEntries_) {
        const FixedPoint corner = mapPoint({deviceWidth_, {}});
        formEntries_ = Cos.newDictionary(document, false, 6);
        MakeFormXObject(formEntries_, {0, corner.y, corner.x, 0}, {});
    }
    for (const ContentResource& resource : resources) {
        const CosObj category = GetOrCreateDictEntry(
            GetOrCreateDictEntry(formEntries_, "Resources"_atom), resource.category);
        const Atom key
            = GetWrittenName(resource.alias != Atom::none ? resource.alias : resource.name);
        // A key entered by an earlier form stays as it is. An object of another document has to be
        // copied, since references hold only within one document.
        if (!IsNull(resource.object) && !Cos.dictHasKey(category, key))
            Cos.putDictEntry(category, key,
                Cos.getObjectDoc(resource.object) == document
                    ? resource.object
                    : Cos.copyObject(resource.object, document, true));
    }
    const auto length = static_cast<std::uint32_t>(content.size());
    const ByteStream source = PeluSupport.openMemoryReadStream(content.data(), length);
    // Declared after `content`, so the stream is closed before the memory that it reads goes away.
    const AtEnd close{[&] { PeluSupport.closeStream(source); }};
    return Cos.newStream(
        document, true, source, 0, false, formEntries_, Cos.getNullObject(), length);
}
