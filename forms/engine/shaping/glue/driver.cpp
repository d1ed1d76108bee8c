/*
 * Shapes lines through one engine per text context and carries the results over into the lines.
 * The engine, its font context and its font access are made together at the first shaping and kept
 * in a shared state. Shaping feeds the engine the format, text, levels, styles and tabs, and takes
 * back only the two widths; the glyphs stay in the engine until measuring or placing fetches them
 * for that same line. The state also watches the wrappers of object runs, because the font context
 * knows their fonts by address.
 */
#include "forms/engine/shaping/glue/driver.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fonts/font_cache.h"
#include "forms/engine/shaping/glue/control.h"
#include "forms/engine/shaping/glue/engine_font_access.h"
#include "forms/engine/shaping/glue/glyph_placement.h"
#include "forms/engine/shaping/glue/line_levels.h"
#include "forms/engine/shaping/glue/run_control.h"
#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/frame.h"

#include <unordered_set>

using namespace shaping;

namespace {

constexpr std::uint32_t plainFormat = paragraphFormats::hangTrailing;
// The shift binds tighter than the or, so only the alignment moves up and the method keeps the low
// bits.
constexpr std::uint32_t justifiedFormat = plainFormat
    | static_cast<int>(LineAlignment::justified) << paragraphFormats::alignmentShift
    | static_cast<int>(JustificationMethod::kashidasInEachWord);

// Spaces alone don't justify right-to-left text or Thai well.
bool wantsJustification(const xqTextDispLineBase& line, const xqTextAttr& attr)
{
    using enum xqTextAttr::HorizontalAlign;
    // Plain `justify` leaves a line alone whose end ranks at or above a line feed, while
    // `justifyAll` stretches it as well.
    const auto align = attr.getHorizontalAlign();
    if (align != justifyAll
        && (align != justify || line.flags.paragraphEnd >= xqTextParagraphEnd::lineFeed))
        return false;
    return line.getDisplay().isThai(&attr)
        || std::ranges::any_of(line.getContent().runs, &xqTextDispRun::isRightToLeft);
}

float widthBetweenIndents(
    const xqTextDispLineBase& line, const xqTextAttr& attr, const xqMeasurement& column)
{
    const auto points = [&](xqTextAttr::MeasureId id) { return GetLengthInPoints(&attr, id); };
    // A negative indent of the first line is one of all the others.
    const float first = points(xqTextAttr::TextIndent);
    // With a column of 110 points and no margins, an indent of 10 leaves 100 to the first line and
    // 110 to the others; an indent of -10 leaves 110 to the first and 100 to the others.
    const float indent = std::max(line.flags.startsParagraph ? first : -first, 0.0f);
    const float margins = points(xqTextAttr::MarginLeft) + points(xqTextAttr::MarginRight);
    return std::max(MeasurementToPoints(column) - margins - indent, 0.0f);
}

// The width that the engine is to fill, if any.
std::optional<float> settleJustification(xqTextDispLineBase& line, const xqMeasurement* given)
{
    const auto& runs = line.getContent().runs;
    const xqTextAttr* attr = runs.empty() ? nullptr : runs.front().getAttr();
    if (!attr)
        return std::nullopt;
    std::optional<xqMeasurement> column = given ? std::optional(*given) : std::nullopt;
    if (wantsJustification(line, *attr)) {
        // Without that legacy bit the flag may be the whole result: no width was given yet, and
        // the caller comes back with one. With it, the frame's width replaces a given one, and a
        // negative width sets no flag.
        if (!line.getLegacy().has(LineLegacy::shapingKnowsWidth)) {
            line.flags.isJustifiedByShaping = true;
        } else if (const xqMeasurement width = line.getFrame()->getMinWidth();
                   width.getValue() >= 0) {
            line.flags.isJustifiedByShaping = true;
            column = width;
        }
    }
    if (!line.flags.isJustifiedByShaping || !column)
        return std::nullopt;
    return widthBetweenIndents(line, *attr, *column);
}

}

// The fonts of tabs and objects die with their lines, and others may come to their addresses.
struct OMRAWRS::State final : xqTextDispWrapper::Watcher {
    State(OMRAWRSControl& control, xqTextDispFontCache& fontTable)
        : fontAccess(control, fontTable)
    {
        // The lock provider comes from the control's own font context, so the control must be
        // started by now.
        fontContext.init(
            &fontAccess, nullptr, nullptr, nullptr, control.getFontContext()->getLockProvider());
        engine = fontContext.getFenlixPool()->acquireEngine();
        engine->setFontContext(&fontContext);
        engine->setClientControl(&OMRAClientControl::shared());
    }
    // The pool belongs to `fontContext`, so the engine goes back before the members are destroyed.
    ~State() { fontContext.getFenlixPool()->releaseEngine(std::move(engine)); }

    void wrapperDestroyed(const xqTextDispWrapper& wrapper) override
    {
        // A new wrapper at this address must count as unseen, or it would get no watcher.
        watched.erase(&wrapper);
        fontContext.dropFont(FontIDOf(&wrapper));
    }

    OMRAFontAccess fontAccess;
    WRFontContextImpl fontContext;
    std::unique_ptr<FenlixImpl> engine;
    std::unordered_set<const xqTextDispWrapper*> watched;
};

OMRAWRS::OMRAWRS(OMRAWRSControl& control, xqTextDispFontCache& fontTable)
    : control_(control)
    , fontTable_(fontTable)
{
}

OMRAWRS::~OMRAWRS() = default;

OMRAWRS::State& OMRAWRS::getState()
{
    if (!state_)
        state_ = std::make_shared<State>(control_, fontTable_);
    return *state_;
}

xqTextDispWrapper* OMRAWRS::getRunFont(const xqTextDispRun& run) const
{
    return run.getWrapper();
}

void OMRAWRS::shapeLine(xqTextDispLineBase& line, std::span<std::uint8_t> levels,
    bool isOfParagraph, const xqMeasurement* justificationWidth)
{
    FenlixImpl& engine = *getState().engine;
    // Only a line of a paragraph is justified. Without a measure the plain format is set, with a
    // width of 0.
    const std::optional<float> measure
        = isOfParagraph ? settleJustification(line, justificationWidth) : std::nullopt;
    engine.setParagraphFormat(measure ? justifiedFormat : plainFormat, {}, measure.value_or(0));
    if (engine.setText32(line.getContent().characters) != Result::success)
        throw xqExMemory();

    // The span may be longer than the text, but not shorter.
    levels = levels.first(line.getCharCount());
    isOfParagraph ? MarkParagraphLevels(line, levels) : ResolveLineLevels(line, levels);
    engine.setLevels(line.flags.isRightToLeft, levels);
    for (const auto& run : line.getContent().runs) {
        // The insertion succeeds at first sight only, so a wrapper whose line is shaped again gets
        // no second watcher.
        if (run.isObjectRun() && state_->watched.insert(run.getWrapper()).second)
            run.getWrapper()->addWatcher(state_);
        engine.setCharStyle(StyleOf(run), static_cast<int>(run.start), static_cast<int>(run.count));
    }
    engine.setTabs(100, 100);
    engine.shapeText(isOfParagraph ? unsigned{withMarkPass} : 0);
    line.setWidth(engine.getWidth());
    line.setTrailingWidth(engine.getTrailing());
}

void OMRAWRS::measureLine(xqTextDispLineBase& line)
{
    PlaceInLogicalOrder(*getState().engine, line);
}

void OMRAWRS::placeLine(xqTextDispLine& line)
{
    FenlixImpl& engine = *getState().engine;
    PlaceInVisualOrder(engine, line);
    // A line that is placed again keeps its log object and gets new contents. The log is the
    // line's own, so it outlasts the engine's next text.
    if (!line.getLayoutId())
        line.setLayoutId(new EditLog);
    *line.getLayoutId() = engine.getEditLog();
}

void OMRAWRS::resolveLevels(xqTextDispLineBase& line) const
{
    std::vector<std::uint8_t>& levels = line.getContent().levels;
    levels.assign(line.getCharCount(), line.flags.isRightToLeft);
    ResolveLineLevels(line, levels);
}

void OMRAWRS::fillLevels(std::size_t count, bool rightToLeft, std::span<std::uint8_t> levels) const
{
    std::ranges::fill(levels.first(count), rightToLeft);
}

void OMRAWRS::releaseEditLog(EditLog* log) const
{
    delete log;
}
