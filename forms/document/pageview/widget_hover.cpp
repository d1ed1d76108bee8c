#include "forms/document/pageview/handler_slots.h"
#include "forms/document/pageview/pointer_tracking.h"
#include "forms/document/pageview/widget_target.h"
#include "forms/document/pageview/widget_texts.h"
#include "forms/document/pageview/widget_triggers.h"
#include "forms/document/pageview/xfa_events.h"
#include "forms/fields/above/page_view.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/base/button_widget_base.h"
#include "forms/fields/base/field.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/annot_views.h"
#include "forms/xfa/dom/queries/node_paths.h"

#include <optional>
#include <utility>

namespace {

// Shows the look that a widget has for a pointer over it, if it has one, or its normal one again.
void drawHoverLook(PageView pageView, CWidget* widget, bool entered)
{
    auto* button = dynamic_cast<CButtonBasedWidget*>(widget);
    const Atom state = button ? button->getAppearanceState() : Atom::none;
    if (!widget->hasAppearance("R"_atom, state))
        return;
    const PDAnnot annotation = widget->getAnnot();
    ColorSpec background;
    widget->getBackgroundColor(background);
    if (!background.isSpace(ColorSpec::transparent)) {
        DrawWidgetAppearance(pageView, annotation, entered ? "R"_atom : "N"_atom, state, true);
        return;
    }
    // The page shows through, so it is drawn anew, and the widget with it.
    std::optional<PointerTracking> tracking;
    if (entered)
        tracking.emplace();
    InvalidateAnnot(pageView, annotation);
    PeluView.drawNow(pageView);
}

void followPointer(PDAnnot annotation, PageView pageView, bool entered)
{
    const WidgetTarget target = FindWidgetTarget(pageView, annotation);
    CWidget* widget = target.field ? target.field->findWidget(annotation) : nullptr;
    if (!widget || !IsWidgetInteractive(target.document, target.field, annotation))
        return;
    UpdateWidgetTooltip(pageView, annotation, entered);
    drawHoverLook(pageView, widget, entered);
    DrawWidgetRuntimeHighlight(pageView, annotation, true, entered);

    if (piDocumentContext* form = FindInteractiveXFAForm(target.view))
        FireXFAEvent(*form, entered ? XFAActivityCode::mouseEnter : XFAActivityCode::mouseExit,
            FindXFANodeForAnnot(form, annotation));
    else // drawing may have run scripts
        RunWidgetTriggerAction(target.view, FindLiveWidget(target.view, annotation),
            entered ? "E"_atom : "X"_atom, entered ? "Mouse Enter"_atom : "Mouse Exit"_atom, false);
}

}

void WidgetHandlerPointerEnter(ViewAnnotHandler*, PDAnnot annotation, PageView pageView)
{
    followPointer(annotation, pageView, true);
}

// What a script does when the pointer leaves, a dialog for one, can make the host say so again.
void WidgetHandlerPointerExit(ViewAnnotHandler*, PDAnnot annotation, PageView pageView)
{
    static bool isLeaving = false;
    struct Leaving {
        Leaving() { isLeaving = true; }
        ~Leaving() { isLeaving = false; }
    };
    if (isLeaving)
        return;
    const Leaving leaving;
    followPointer(annotation, pageView, false);
}
