/*
 * Draws the live state of a form in two passes. For the page's content, drawPage lends the screen
 * driver the edited node and the changed looks of buttons, just for one rendering. On the page
 * view, drawWidgets then adds the rollover border and, if the focus is on that page, what the
 * active editor shows: its live parts first, then bars, marks, caret, highlight and frame. Both
 * take focus and editor from the client manager; drawPage does without one, drawWidgets needs it.
 * Rectangles become device pixels through the display just before they are painted.
 */
#include "forms/document/xfa_form/drawers/widget_drawer.h"

#include "forms/document/xfa_form/display/page_space.h"
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/layout_driver.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/widgets/list_widget.h"
#include "forms/fields/textedit/control/spelling_line.h"
#include "forms/host/preferences/common_prefs.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/values/geometry.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

void piTOQWidgetDrawer::drawPage(std::size_t page, const xqMeasureRect& update)
{
    TOQDriver& driver = display_.getScreenDriver();
    // The driver outlives this call, so what is lent to it must go even if rendering throws;
    // otherwise a later rendering would still find this edit and these looks.
    const AtEnd end([&] {
        driver.editedNode = nullptr;
        driver.buttonLooks.clear();
    });
    if (const XFAClientManager* const manager = display_.getClientManager()) {
        XFAClientEditor* const editor = manager->getActiveEditor();
        // Only an editor with live parts claims the node. This is the same condition under which
        // drawLiveParts paints, so the two passes agree on who shows the field.
        if (editor && !editor->getLiveParts().empty())
            driver.editedNode = manager->getFocusLayoutNode();
        // The focus and the pointer may be on different buttons, and each can have a look of its
        // own. A node that is no longer live isn't asked for one, and a null look adds no entry.
        for (const XFALayoutNode& node :
            {manager->getFocusLayoutNode(), manager->getHoverLayoutNode()}) {
            XFAClientEditor* const buttonEditor
                = IsLayoutNodeLive(node) ? manager->findEditorForNode(node) : nullptr;
            if (const XFALayoutNode look
                = buttonEditor ? buttonEditor->buildStateNode(node) : nullptr)
                driver.buttonLooks.emplace_back(node, look);
        }
    }
    driver.renderPageRect(display_.getLayout(), update, page);
}

void piTOQWidgetDrawer::drawWidgets(PageView pageView, const DeviceRect& update)
{
    const XFAClientManager& manager = *display_.getClientManager();
    const std::size_t page = display_.getFormPage(PeluView.getCurrentPageNum(pageView));
    // Apart from the focus: the highlighted field gets its border even when nothing is being
    // edited.
    if (GetLayoutNodePageIndex(display_.getLayout(), manager.getHighlightedNode()) == page)
        drawRolloverBorder(pageView);
    XFAClientEditor* const editor = manager.getActiveEditor();
    if (!editor || !IsLayoutNodeLive(manager.getFocusLayoutNode())
        || manager.getFocusPageIndex() != page)
        return;
    // The order matters. The live parts paint the field's content, so they would cover whatever
    // came before them; the caret and the pressed highlight invert the pixels they find, and need
    // the finished content underneath.
    drawLiveParts(pageView, update, *editor);
    drawScrollBars(pageView, *editor);
    drawSpellingMarks(pageView, *editor);
    drawCaret(pageView, update);
    drawPressedHighlight(pageView, *editor);
    drawFocusFrame(pageView, *editor);
    editor->drawMarks(pageView);
}

void piTOQWidgetDrawer::drawLiveParts(
    PageView pageView, const DeviceRect& update, XFAClientEditor& editor)
{
    const std::vector<XFAClientEditor::LivePart> parts = editor.getLiveParts();
    if (parts.empty())
        return;
    const DrawContext context = PeluViewUserInterface.acquirePageViewContext(pageView);
    const AtEnd release([&] { PeluViewUserInterface.releasePageViewContext(pageView, context); });
    const TOQPort port = Toq().port.FromDrawContext(context);

    // The port starts at the corner of what the page view shows.
    const DeviceRect shown = PeluView.getAperture(pageView);
    // The view's matrix counts from the view's origin, the port from the corner of the visible
    // part, hence the subtraction: an offset of 120 with the visible part starting at 20 becomes
    // 100.
    const FixedMatrix page = PeluView.getPageViewMatrix(pageView);
    const auto number = [](Fixed value) { return PeluSupport.fixedToFloat(value); };
    const XFAPageSpace space(PeluView.getPageViewPage(pageView));
    Toq().port.SetMatrix(port,
        space.toPort({number(page.a), number(page.b), number(page.c), number(page.d),
            number(page.h) - static_cast<float>(shown.left),
            number(page.v) - static_cast<float>(shown.top)}));

    TOQDriver& driver = display_.getScreenDriver();
    // Guards run in reverse order: the clip is reset, the driver gets its own port back, and only
    // then is the context released on which the lent port was made. Keep these declarations in
    // this order.
    const TOQDriver::PortScope lent(driver, port);
    const AtEnd end([&] { driver.clipRect = {}; });
    driver.clipRect = display_.deviceRectToXFA(pageView, update);
    for (const XFAClientEditor::LivePart& part : parts)
        driver.renderLiveNode(display_.getLayout(), *part.node, part.origin,
            {.widget = *part.widget,
                .text = part.text,
                .env = part.env,
                .drawsBorder = part.drawsBorder});
}

void piTOQWidgetDrawer::drawSpellingMarks(PageView pageView, const XFAClientEditor& editor)
{
    const piTextWidget* const text = FindTextBox(editor.getWidget());
    const auto marks = text ? text->getSpellingMarks()
                            : std::vector<std::pair<xqMeasurePoint, xqMeasurePoint>>();
    if (marks.empty())
        return;
    const DrawContext context = PeluViewUserInterface.acquirePageViewContext(pageView);
    const AtEnd release([&] { PeluViewUserInterface.releasePageViewContext(pageView, context); });
    const HostColor colour = ToHostColor(CommonPrefs().getSpellColor());
    PeluViewUserInterface.setDrawColors(context, colour, colour);
    // `text` can't be null here, since without a text box the marks are empty and the function has
    // returned.
    const DeviceRect box
        = display_.xfaRectToDevice(pageView, editor.widgetToPageRect(text->getContentRect()));
    const auto onDevice = [&](const xqMeasurePoint& inWidget) {
        return display_.xfaPointToDevice(pageView, editor.widgetToPagePoint(inWidget));
    };
    const std::int32_t degrees
        = editor.getDisplayRotation(editor.getManager().getFocusLayoutNode()).getDegrees();
    for (const auto& [from, to] : marks)
        DrawSpellingLine(context, box, onDevice(from), onDevice(to), degrees);
}

void piTOQWidgetDrawer::drawCaret(PageView pageView, const DeviceRect& update)
{
    xqGfxDriver& driver = display_.getLayout().getLayoutEnv().requireDriver();
    // The caret is known only to the client's own layout driver. With another driver, or while it
    // reports no caret, nothing is drawn.
    const auto* const text = dynamic_cast<const XFAClientLayoutDriver*>(&driver);
    const std::optional<xqMeasureRect> caret = text ? text->getCaretRect() : std::nullopt;
    if (!caret)
        return;
    DeviceRect rect = display_.xfaRectToDevice(pageView, *caret);
    // Rounding can leave a thin caret without width or height: from 40 to 40 it becomes 40 to 41,
    // so that one pixel is still inverted.
    rect.right = std::max(rect.right, rect.left + 1);
    rect.bottom = std::max(rect.bottom, rect.top + 1);
    // Inverting a second time would wipe the caret out. With a caret from 100 to 120 and an update
    // that starts at 110, only 110 to 120 is inverted.
    if (IntersectIntRects(rect, update, &rect)) // what is drawn already keeps its part
        PeluView.invertRect(pageView, rect, true);
}

namespace {

// In a colour of its own; the page view's comes back.
void drawOutline(PageView pageView, const DeviceRect& rect, const HostColor& colour,
    std::int16_t width, bool isDotted)
{
    const HostColor before = PeluView.getDrawingColor(pageView);
    const AtEnd end([&] { PeluView.setDrawingColor(pageView, before); });
    PeluView.setDrawingColor(pageView, colour);
    constexpr Fixed dot = fixedOne;
    PeluView.drawRectOutline(pageView, rect, width, isDotted ? &dot : nullptr, isDotted);
}

}

void piTOQWidgetDrawer::drawFocusFrame(PageView pageView, const XFAClientEditor& editor)
{
    const xqWidget& widget = *editor.getWidget();
    // No inset means that this widget shows no frame. The value is applied in device pixels, after
    // the conversion, so it doesn't grow with the zoom.
    const std::optional<std::int32_t> inset = GetFocusFrameInset(widget);
    if (!inset)
        return;
    std::vector<xqMeasureRect> rects{widget.getRect()};
    if (const auto* const list = dynamic_cast<const xqListWidget*>(&widget);
        list && list->isMultiple) {
        // In a list with multiple choice the frame marks the entry that has the focus, not the
        // list; once that entry is scrolled out of view there is no frame at all. Other lists keep
        // the frame around the whole widget.
        rects = {list->getEntryRect(list->getFocus(), true)};
        if (!rects[0].intersects(widget.getExtent()))
            return;
    } else if (const auto* const link = dynamic_cast<const xqLinkWidget*>(&widget)) {
        // A link may have several rectangles, and each gets a frame.
        rects = link->getLinkRects();
    }
    for (const xqMeasureRect& rect : rects)
        drawOutline(pageView,
            InsetIntRect(
                display_.xfaRectToDevice(pageView, editor.widgetToPageRect(rect)), *inset, *inset),
            {1}, 1, true);
}

void piTOQWidgetDrawer::drawRolloverBorder(PageView pageView)
{
    const FixedMatrix matrix = PeluView.getPageViewMatrix(pageView);
    // On a page turned by quarter turns one of the two numbers is 0 and the other is the scale
    // with a sign, so the sum gives the zoom: 0 and -1.5 make 1.5.
    const double zoom
        = std::abs(PeluSupport.fixedToFloat(matrix.a) + PeluSupport.fixedToFloat(matrix.b));
    // The fraction is cut off: a zoom of 3.2 gives a width of 3. Below 1 this yields 0, which is
    // replaced by 2 when drawing.
    const auto width = static_cast<std::int16_t>(zoom);
    const XFALayoutNode node = display_.getClientManager()->getHighlightedNode();
    drawOutline(pageView,
        display_.xfaRectToDevice(
            pageView, OffsetRect(node->getWidgetExtent(), node->getAbsolutePosition())),
        ToHostColor(GetFormsColorPreference(FormsColorPreference::RuntimeBorderRolloverColor)),
        width == 0 ? std::int16_t{2} : width, false);
}

namespace {

struct Edges {
    xqMeasurement top, right, bottom, left;
};

// Moves each side inwards by so many halves of its edge's thickness; a negative number moves it
// outwards. With a left edge of 4, `halves` of 1 moves that side in by 2, 2 by 4, and -1 out by 2.
xqMeasureRect shrunk(const xqMeasureRect& rect, const Edges& by, std::int64_t halves)
{
    const auto part = [&](const xqMeasurement& width) { return width * halves / 2; };
    return {rect.x0() + part(by.left), rect.y0() + part(by.top), rect.x1() - part(by.right),
        rect.y1() - part(by.bottom)};
}

}

// The inside of a pressed button is inverted, or its border. How far that reaches into the button
// is for the border's hand to say.
void piTOQWidgetDrawer::drawPressedHighlight(PageView pageView, const XFAClientEditor& editor)
{
    const auto* const button = dynamic_cast<const xqButtonWidget*>(editor.getWidget());
    if (!button || button->getType() != xqWidget::Type::button
        || button->getState() != xqButtonWidget::State::pressed)
        return;
    const XFALayoutNode& node = editor.getManager().getFocusLayoutNode();
    const XFABorderThicknesses border = GetBorderEdgeThicknesses(node->getFormNode());
    const Edges edges{border.edges[0], border.edges[1], border.edges[2], border.edges[3]};
    XFANodeImpl* const element = PeekXFAPath(node->getFormNode(), {XFATag::border});
    // The border's own hand counts only if it isn't 3D: a 3D border is taken as right, and a
    // button without a border element as even.
    const XFAHand hand = !border.is3D && element ? element->getEnum<XFAHand>(XFATag::hand)
        : border.is3D                            ? XFAHand::right
                                                 : XFAHand::even;
    // Halves of the edge that lie within the widget: all of it for right, half for even, none for
    // the remaining hand.
    const std::int64_t inside = hand == XFAHand::right ? 2 : hand == XFAHand::even ? 1 : 0;
    const xqMeasureRect widget
        = OffsetRect(node->getWidgetExtent(), editor.getManager().getFocusPosition());
    const xqMeasureRect inner = shrunk(widget, edges, inside);
    const auto invert = [&](const xqMeasureRect& rect) {
        PeluView.invertRect(pageView, display_.xfaRectToDevice(pageView, rect), true);
    };
    if (button->highlight == xqButtonWidget::Highlight::inverted) {
        invert(inner);
    } else if (button->highlight == xqButtonWidget::Highlight::outline) {
        // Two halves further out than `inner`, so the ring between them is exactly as thick as the
        // edges. For an even edge of 4, `inner` lies 2 inside the widget and `outer` 2 outside.
        const xqMeasureRect outer = shrunk(widget, edges, inside - 2);
        // The left and right strips take the full height, the top and bottom ones only the width
        // between them. No corner is covered twice, which would turn it back to its former
        // colours.
        invert({outer.x0(), outer.y0(), inner.x0(), outer.y1()});
        invert({inner.x1(), outer.y0(), outer.x1(), outer.y1()});
        invert({inner.x0(), outer.y0(), inner.x1(), inner.y0()});
        invert({inner.x0(), inner.y1(), inner.x1(), outer.y1()});
    }
}
