/*
 * Draws push buttons and check boxes on the page, shows which one has the focus and toggles check
 * boxes. Two tables of callbacks, one for each registered type, lead here. Both draw through
 * DrawCheckBoxWidget, which lets the pointer decide on the appearance; a push button then adds a
 * dashed rectangle within its border while it is focused, whereas a check box gets a frame
 * annotation on the page view. Both a click and an activation of a check box end in
 * ToggleCheckBoxWidget.
 */
#include "forms/fields/kinds/push_button/button_edit_handler.h"

#include "forms/fields/above/page_view.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/field_edit_handlers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/pages/focus_frame.h"
#include "forms/fields/support/forms_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/resources/cursors.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

Atom GetLookUnderPointer(PageView pageView, CWidget& widget, Atom state)
{
    const auto [x, y] = PeluView.getMousePosition(pageView);
    if (!formsState->pointerTracking
        || !PointInIntRectInclusive(PeluView.getAnnotRect(pageView, widget.getAnnot()), x, y))
        return "N"_atom;
    // Being pressed goes before being entered. A held button without "D" falls through to "R", and
    // without that to "N".
    if (widget.hasAppearance("D"_atom, state) && PeluView.isMouseButtonDown())
        return "D"_atom;
    return widget.hasAppearance("R"_atom, state) ? "R"_atom : "N"_atom;
}

DeviceRect GetRectInsideBorder(PageView pageView, CWidget& widget)
{
    BorderStyle border;
    widget.getBorderStyle(border);
    // The border is measured in the page's units, the result in the device's: an inset of 2 at a
    // scale of 1.5 takes 3 off each side. The two directions are scaled on their own.
    const float inset = PeluSupport.fixedToFloat(BorderInset(border));
    float horizontal = 1, vertical = 1;
    PeluView.getDeviceScale(pageView, &horizontal, &vertical);
    return InsetIntRect(PeluView.getAnnotRect(pageView, widget.getAnnot()),
        RoundToInt(inset * horizontal), RoundToInt(inset * vertical));
}

bool DrawCheckBoxWidget(PDAnnot annotation, PageView pageView, bool focused, const DeviceRect*)
{
    // For an annotation without a button widget nothing is drawn, and false tells the caller so.
    auto* widget = dynamic_cast<CButtonBasedWidget*>(GetWidgetFromAnnot(annotation));
    if (!widget)
        return false;
    const Atom state = widget->getAppearanceState();
    const Atom look = GetLookUnderPointer(pageView, *widget, state);
    DrawWidgetAppearance(pageView, annotation, look, state, !focused);
    return true;
}

// Anything may have happened to the widget when this returns.
void ToggleCheckBoxWidget(PDAnnot annotation, PageView pageView)
{
    // Whatever is turned away here and below returns before an edit is recorded, so undo gets no
    // step that changes nothing.
    auto* field = dynamic_cast<CChkBxBasedField*>(GetFieldFromAnnot(annotation));
    if (!field || (field->getFlags() & flagReadOnly))
        return;
    auto* widget = dynamic_cast<CChkBxBasedWidget*>(field->findWidget(annotation));
    // A radio button that is chosen stays so, and leaves nothing to undo.
    if (!widget || (field->getType() == "RadioButton"_atom && IsWidgetStateCurrentValue(*widget)))
        return;
    // Has to come before toggle, while the widget still has its former state.
    RecordFieldEdit(FieldEdit::valueChange, widget, {}, PeluView.getPageViewDoc(pageView));
    widget->toggle();
    // Neither field nor widget may be used after toggle, as they may be gone. The annotation is
    // checked before its area is invalidated.
    if (PDModel.isAnnotValid(annotation))
        InvalidateAnnot(pageView, annotation);
}

void ClickCheckBoxWidget(
    PDAnnot annotation, PageView pageView, std::int32_t, std::int32_t, std::int16_t, std::int16_t)
{
    ToggleCheckBoxWidget(annotation, pageView);
}

bool CheckBoxFocusChanged(PDAnnot annotation, PageView pageView, bool gained)
{
    // Adding names the annotation, removing only the page view. The area is invalidated either
    // way, so that the frame appears or goes with the next drawing.
    if (gained)
        AddFrameAnnot(pageView, annotation);
    else
        RemoveFrameAnnot(pageView);
    InvalidateAnnotFrame(pageView, annotation);
    return true;
}

bool SetHandCursor(PDAnnot, PageView, std::int32_t, std::int32_t)
{
    constexpr std::uint32_t hand = 4;
    PeluView.setCursor(GetCursorByIndex(hand));
    return true;
}

namespace {

// The frame of the focus lies within the border.
void drawWidgetFocusRect(PDAnnot annotation, PageView pageView, bool shown)
{
    CWidget* widget = GetWidgetFromAnnot(annotation);
    if (!widget || !GetFormsBoolPreference(FormsPreference::FocusRect))
        return;
    const DeviceRect rect = GetRectInsideBorder(pageView, *widget);
    // Hiding draws nothing: it invalidates the outline, and drawing the page again without the
    // focus removes it.
    if (!shown)
        return InvalidateRectFrame(pageView, rect, 1);
    // The colour belongs to the page view and outlasts this call, so the former one is put back
    // for whoever draws next.
    const HostColor former = PeluView.getDrawingColor(pageView);
    constexpr HostColor black;
    constexpr Fixed dash = fixedOne;
    PeluView.setDrawingColor(pageView, black);
    PeluView.drawRectOutline(pageView, rect, 1, &dash, 1);
    PeluView.setDrawingColor(pageView, former);
}

bool drawButtonWidget(PDAnnot annotation, PageView pageView, bool focused, const DeviceRect* update)
{
    const bool isDrawn = DrawCheckBoxWidget(annotation, pageView, focused, update);
    // The rectangle has to follow the appearance, which would otherwise cover it.
    if (isDrawn && focused)
        drawWidgetFocusRect(annotation, pageView, true);
    return isDrawn;
}

bool buttonFocusChanged(PDAnnot annotation, PageView pageView, bool gained)
{
    // Gaining the focus draws the rectangle at once, without waiting for the widget to be drawn
    // again; losing it only invalidates.
    drawWidgetFocusRect(annotation, pageView, gained);
    return true;
}

void buttonReactivate(PDAnnot annotation, PageView pageView, const FocusRecord*)
{
    drawWidgetFocusRect(annotation, pageView, true);
}

void checkBoxReactivate(PDAnnot annotation, PageView pageView, const FocusRecord*)
{
    InvalidateAnnotFrame(pageView, annotation);
}

}

void RegisterButtonEditHandler()
{
    // Static, so that the table outlives this call. Unlike the one for check boxes, it has no
    // mouseDown and no activate.
    static constexpr FieldEditHandler handler{
        .tracksPress = true,
        .getType = [] { return Atom{"Button"_atom}; },
        .draw = drawButtonWidget,
        .focusChanged = buttonFocusChanged,
        .adjustCursor = SetHandCursor,
        .reactivate = buttonReactivate,
    };
    RegisterFieldEditHandler(handler);
}

void RegisterCheckBoxEditHandler()
{
    static constexpr FieldEditHandler handler{
        .tracksPress = true,
        .getType = [] { return Atom{"CheckBox"_atom}; },
        .draw = DrawCheckBoxWidget,
        .focusChanged = CheckBoxFocusChanged,
        .mouseDown = ClickCheckBoxWidget,
        .adjustCursor = SetHandCursor,
        .activate = ToggleCheckBoxWidget,
        .reactivate = checkBoxReactivate,
    };
    RegisterFieldEditHandler(handler);
}
