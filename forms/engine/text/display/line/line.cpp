/*
 * Ties a line to a frame, empties it for reuse, and answers for its height, its place and the
 * stream text behind it. initForFrame comes first, since setOrigin, setLayoutId and the legacy
 * bits all go through the frame or its display. reset lets go of the objects and the shaping log
 * before it leaves the frame, and the destructor can run it again on a line that has left already.
 */
#include "forms/engine/text/display/line/line.h"

#include "forms/engine/shaping/glue/driver.h"
#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/frame.h"

// The base is constructed before ownContent_, so it may store the address but not use the content
// yet.
xqTextDispLine::xqTextDispLine()
    : xqTextDispLineBase(ownContent_)
{
}

xqTextDispLine::~xqTextDispLine()
{
    reset();
}

void xqTextDispLine::initForFrame(xqTextFrame& frame, const xqTextLineParams& params)
{
    init(frame);
    params_ = params;
    layoutValue = -1;
    metrics_.legacy = getLegacy();
}

void xqTextDispLine::reset()
{
    for (const auto& object : ownContent_.objects)
        object->detachFromLine(*this);
    ownContent_.clear();
    // Releasing the log needs the context, so this precedes leaveFrame, and also the end of
    // extras_, which holds the log. The test spares a line without a log from making extras or
    // reaching for a null context.
    if (getLayoutId())
        setLayoutId(nullptr);
    extras_.reset();
    paragraphAttr_ = nullptr;
    left_ = right_ = rightWithTrailing_ = visibleWidth_ = fullWidth_ = 0;
    top_ = inkTop_ = inkBottom_ = neededWidth_ = 0;
    origin_ = {};
    metrics_ = {};
    clearCaretCache();
    leaveFrame();
}

xqTextDispLineExtras& xqTextDispLine::ensureExtras() const
{
    if (!extras_)
        extras_ = std::make_unique<xqTextDispLineExtras>();
    return *extras_;
}

void xqTextDispLine::setLayoutId(shaping::EditLog* log)
{
    shaping::EditLog* before = std::exchange(ensureExtras().layoutId, log);
    if (before && before != log)
        getContext().getWritingSystemResource().releaseEditLog(before);
}

void xqTextDispLine::setOrigin(const xqMeasurePoint& origin)
{
    origin_ = origin;
    top_ = FromFramePoint(getFrame()->getOrigin(), flags.isRotated, origin)
               .y.getValueIn(MeasureUnit::point);
}

xqMeasurement xqTextDispLine::getHeight() const
{
    const xqTextLegacy& legacy = metrics_.legacy;
    // A line that ends the text, or a piece, gives up its leading unless its height is fixed or
    // prescribed: of a totalHeight of 14000 with a leading of 2000, 12000 remain.
    const bool keepsLeading = !(flags.endsText || flags.isPiece) || metrics_.isFixedHeight()
        || (metrics_.explicitLineHeight > 0 && !legacy.has(LineLegacy::lastLineDropsLeading));
    return FromMillipoints(metrics_.totalHeight - (keepsLeading ? 0 : metrics_.leading));
}

xqMeasurement xqTextDispLine::getBaseline(bool relative) const
{
    return FromMillipoints(metrics_.getBaseline() + (relative ? 0 : top_));
}

xqMeasurePoint xqTextDispLine::toFrame(const xqMeasurePoint& point) const
{
    return ToFramePoint(origin_, flags.isRotated, point);
}

xqMeasureRect xqTextDispLine::toFrame(const xqMeasureRect& rect) const
{
    return ToFrameRect(origin_, flags.isRotated, rect);
}

const xqTextDispPosn* xqTextDispLine::getStartPosition() const
{
    if (!getMapItems().empty())
        return &getMapItems().front();
    return extras_ && extras_->emptyLinePosition ? &*extras_->emptyLinePosition : nullptr;
}

std::u32string_view xqTextDispLine::getSourceText() const
{
    if (!flags.hasUnevenMap)
        return ownContent_.characters;
    std::u32string& text = ensureExtras().sourceText;
    if (!text.empty())
        return text;
    for (const xqTextDispPosnItem& item : getMapItems()) {
        if (GetMapKind(item) == xqTextMapKind::plain) {
            text.append(ownContent_.characters, item.start, item.count);
            continue;
        }
        xqTextPosnBase position(item.getStream(), item.getIndex());
        // Steps through the stream itself, so an item that shows three stream characters as one
        // adds three here.
        for (std::size_t left = CountStreamChars(item); left > 0; --left) {
            char32_t character = 0;
            position.next(TextStep::stopAtFrames, &character);
            text.push_back(character ? character : objectCharacter);
        }
    }
    return text;
}
