/*
 * Paints one variation as a framed tile and passes clicks and keys on to its handlers. The glyph
 * is rendered through a callback into an offscreen, made at the first draw, and later draws copy
 * that and add the frame, selection and focus ring. A handler may destroy the tile, so the input
 * methods touch no member once it has run.
 */
#include "forms/tools/authoring/variations/variation_tile.h"

#include "forms/document/xfa_output/toq/paint/port.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/keys.h"

namespace {

constexpr std::int32_t selectionColor = 0, frameColor = 5, backgroundColor = 12;

CAS::Text codePointsOf(std::u16string_view sequence)
{
    // Written as big-endian bytes behind a byte order mark, so that surrogate pairs are read as
    // one character: 845B DB40 DD00 gives "U+845B U+E0100". The loop ends at the first zero
    // character.
    const FormString text("\xFE\xFF" + toBigEndian(sequence), FormString::utf16);
    std::string names;
    char32_t character = 0;
    for (int i = 0; (character = text.charAt(i)); ++i)
        names += FormatString(i ? " U+%04X" : "U+%04X", static_cast<unsigned>(character));
    return CAS::Text::fromBytes(names.c_str());
}

void useColor(DrawContext context, std::int32_t index)
{
    PeluViewUserInterface.setDrawColor(context, PeluViewUserInterface.getUIColor(index));
}

}

// The glyph is looked up from the member, since the parameter has been moved from by then. This
// relies on the member being declared before glyph_, and glyph_ before measuredWidth_.
CVariationWidgetView::CVariationWidgetView(HostView parent, CVariation shown)
    : CAVCustomDrawView(parent, 0)
    , variation(std::move(shown))
    , glyph_(GetVariationGlyph(variation, glyphSize))
    , measuredWidth_(glyph_ ? glyph_->advance : glyphSize)
{
    setText(codePointsOf(variation.sequence).handle());
}

CVariationWidgetView::~CVariationWidgetView()
{
    if (offscreen_)
        PeluViewUserInterface.disposeOffscreen(offscreen_);
}

void CVariationWidgetView::setSelected(bool selected)
{
    selected_ = selected;
    invalidate();
}

bool CVariationWidgetView::draw(DrawContext context, const DeviceRect& rect)
{
    const auto& ui = PeluViewUserInterface;
    if (!offscreen_) {
        constexpr auto drawGlyph = [](DrawContext into, void* self) {
            static_cast<CVariationWidgetView*>(self)->drawGlyph(into);
        };
        // Keeps the width of the first draw; a later change of measuredWidth_ would not resize it.
        // The callback holds this pointer, so the offscreen must not outlive the tile.
        offscreen_ = ui.createOffscreen({0, 0, measuredWidth_, glyphSize});
        ui.setOffscreenDrawProc(offscreen_, hostCallback<drawGlyph>(), this);
    }
    useColor(context, backgroundColor);
    ui.pushClip(context, rect);
    // Half the frame width on each side, 2 of 4, centres the offscreen within the bounds.
    ui.copyOffscreen(offscreen_, context, {frameWidth / 2, frameWidth / 2});
    ui.popClip(context);

    const DeviceRect bounds{0, 0, measuredWidth_ + frameWidth, glyphSize + frameWidth};
    useColor(context, frameColor);
    ui.frameRect(context, bounds);
    if (selected_) {
        useColor(context, selectionColor);
        ui.frameRect(context, bounds);
        // A second frame, one unit further in, makes the border double. For a tile 60 wide the two
        // are 0, 0, 64, 64 and 1, 1, 63, 63.
        ui.frameRect(context, {1, 1, bounds.right - 1, bounds.bottom - 1});
    }
    if (hasFocus())
        ui.drawFocusRing(context, bounds);
    return true;
}

// In black, in the middle of the tile.
void CVariationWidgetView::drawGlyph(DrawContext context) const
{
    if (!glyph_ || !HasGraphicsManager())
        return;
    try {
        const auto& [text, advance, box] = *glyph_;
        const TOQPortInterface& toq = Toq().port;
        const TOQPort port = toq.FromDrawContext(context);
        const TOQGSaveGuard state(port);
        toq.NewPath(port);
        toq.Rect(port, 0, 0, static_cast<float>(measuredWidth_ + 1), glyphSize);
        toq.Clip(port);
        // Centres the glyph's box, not its advance. In a width of 60, a box from 10 to 40 moves by
        // (60 - 10 - 40) / 2 = 5 to stand from 15 to 45, with 15 free on both sides.
        toq.Translate(port, (static_cast<float>(measuredWidth_) - box.x0 - box.x1) / 2,
            (glyphSize - box.y0 - box.y1) / 2);
        toq.Show(port, text);
    } catch (const NEF_T_NMT::CNEFError&) {
        // A damaged font leaves the tile empty.
    }
}

void CVariationWidgetView::getPreferredSize(std::int32_t* width, std::int32_t* height)
{
    if (width)
        *width = getWidthForHeight(0);
    if (height)
        *height = getHeightForWidth(0);
}

bool CVariationWidgetView::onMouseDown(std::int32_t, std::int32_t, std::int32_t, std::int32_t)
{
    // Calls a copy, because the handler may destroy the tile and with it the member. The result is
    // read from the copy for the same reason.
    const auto handler = clickHandler;
    if (handler)
        handler();
    return handler != nullptr;
}

bool CVariationWidgetView::onContextClick(
    std::int32_t x, std::int32_t y, std::int32_t, std::int32_t)
{
    const auto handler = contextClickHandler;
    if (handler)
        handler(PeluViewUserInterface.viewToScreenPoint(view(), {x, y}));
    return handler != nullptr;
}

bool CVariationWidgetView::onKeyDown(char16_t key, std::int32_t)
{
    // Enter, Return and Space act as a click. Afterwards the tile may be gone, so nothing but a
    // constant is returned.
    if (key == enterKey || key == returnKey || key == spaceKey)
        onMouseDown(0, 0, 0, 1);
    return false;
}

bool CVariationWidgetView::onPointerEnter()
{
    invalidate();
    return false;
}
