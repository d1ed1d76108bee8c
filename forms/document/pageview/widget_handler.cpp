#include "forms/document/pageview/widget_handler.h"

#include "forms/document/pageview/handler_slots.h"
#include "forms/document/pageview/view_events.h"
#include "forms/document/pageview/widget_press.h"
#include "forms/document/pageview/widget_target.h"
#include "forms/document/pageview/widget_texts.h"
#include "forms/document/pageview/widget_triggers.h"
#include "forms/fields/access/active_tools.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/page_view_watcher.h"
#include "pellumo/api/pelu_spider.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

ViewAnnotHandler record;

Atom getType(ViewAnnotHandler*)
{
    return "Widget"_atom;
}

Fixed getLayer(ViewAnnotHandler*, PDAnnot)
{
    return fixedOne; // above annotations that are part of the page
}

std::int32_t decline(ViewAnnotHandler*)
{
    return 0;
}

// Keys that the page view turns into something else: activation, the way to the next field.
bool isPageViewKey(std::uint16_t key, Atom type)
{
    switch (key) {
    case 3: // Enter
    case 13:
        return type != "ComboBox"_atom && type != "Tx"_atom;
    case ' ':
        return type == "CheckBox"_atom || type == "RadioButton"_atom;
    case 2:
    case 9: // Tab
        return true;
    case 27:
        return PeluView.isEscapeReserved();
    default:
        return false;
    }
}

bool keyDownInView(ViewAnnotHandler*, PDAnnot annotation, PageView pageView, std::uint16_t key,
    std::int16_t modifiers)
{
    if (!pageView)
        return false;
    const WidgetTarget target = FindHandledWidgetTarget(pageView, annotation);
    return target.handler && IsWidgetInteractive(target.document, target.field, annotation)
        && !isPageViewKey(key, target.type) && target.handler->keyDown
        && target.handler->keyDown(annotation, pageView, key, modifiers);
}

bool keyDown(
    ViewAnnotHandler* handler, PDAnnot annotation, std::uint16_t key, std::int16_t modifiers)
{
    return keyDownInView(handler, annotation, GetCurrentPageView(), key, modifiers);
}

bool isSelectToolActive()
{
    return PeluView.getToolType(PeluView.getActiveTool()) == "Select"_atom;
}

bool canTakeFocus(PDAnnot annotation, PageView pageView, const FocusRecord* focus)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    if (IsViewDocClosing(view))
        return false;
    const WidgetTarget target = FindWidgetTarget(pageView, annotation);
    if (target.field && IsFormsToolActive(view, target.type))
        return false;
    if (!focus || focus->origin != FocusRecord::pointer)
        return CanWidgetTakeFocus(annotation);
    bool selectable = false;
    return IsWidgetInteractive(target.document, target.field, annotation, &selectable)
        || (selectable && isSelectToolActive());
}

bool canPerformOp(ViewAnnotHandler*, PDAnnot annotation, PageView pageView, std::uint16_t operation,
    const FocusRecord* focus)
{
    using Handler = ViewAnnotHandler;
    return operation == Handler::takeFocus
        ? canTakeFocus(annotation, pageView, focus)
        : operation <= Handler::startTextControl || operation == Handler::endEditing;
}

bool click(ViewAnnotHandler* handler, PDAnnot annotation, PageView pageView, std::int32_t x,
    std::int32_t y, std::int16_t modifiers, std::int16_t clickCount)
{
    return HandleWidgetPress(handler, annotation, pageView, x, y, modifiers, clickCount, true);
}

bool adjustCursor(ViewAnnotHandler* handler, PDAnnot annotation, PageView pageView, std::int32_t x,
    std::int32_t y)
{
    if (PeluSpider
        && PeluSpider.adjustWidgetCursor(handler, annotation, pageView,
            static_cast<std::int16_t>(x), static_cast<std::int16_t>(y)))
        return true;
    const WidgetTarget target = FindHandledWidgetTarget(pageView, annotation);
    if (!target.field || !IsSelectOrHandToolActive())
        return false;
    bool selectable = false;
    if (!IsWidgetInteractive(target.document, target.field, annotation, &selectable)
        && !(selectable && IsAnnotInActiveEdit(target.view, annotation)))
        return false;
    if (!target.handler)
        return true;
    return target.handler->adjustCursor && target.handler->adjustCursor(annotation, pageView, x, y);
}

bool getInfoText(ViewAnnotHandler*, PDAnnot annotation, void*, std::int32_t kind, HostText text)
{
    return GetWidgetInfoText(annotation, static_cast<WidgetInfo>(kind & 0xFF), text);
}

}

bool WidgetHandlerEditClick(ViewAnnotHandler*, PDAnnot annotation, PageView pageView,
    std::int32_t x, std::int32_t y, std::int16_t modifiers, std::int16_t clickCount)
{
    const WidgetTarget target = FindHandledWidgetTarget(pageView, annotation);
    if (!target.field)
        return false;
    bool selectable = false;
    const bool takesPresses
        = IsWidgetInteractive(target.document, target.field, annotation, &selectable)
        && !PeluViewUserInterface.getToolFlag(PeluView.getViewDocActiveTool(target.view));
    if (!takesPresses && !(selectable && isSelectToolActive()))
        return false;
    const PageViewDestroyWatcher watcher{pageView};
    const FieldEditHandler* handler = target.handler;
    if (!IsWidgetFocused(handler, annotation, pageView)) {
        const FocusRecord focus{.x = x, .y = y, .origin = FocusRecord::pointer};
        PeluView.setFocusAnnot(pageView, annotation, &focus);
        if (!pageView || !FindLiveWidget(target.view, annotation))
            return true;
    }
    if (handler && handler->rightClick)
        handler->rightClick(annotation, pageView, x, y, modifiers, clickCount);
    return true;
}

void RegisterWidgetAnnotHandler()
{
    record.getType = hostCallback<getType>();
    record.keyDown = hostCallback<keyDown>();
    record.getLayer = hostCallback<getLayer>();
    record.pointerEnter = hostCallback<WidgetHandlerPointerEnter>();
    record.pointerExit = hostCallback<WidgetHandlerPointerExit>();
    record.canPerformOp = hostCallback<canPerformOp>();
    record.performOp = hostCallback<WidgetHandlerPerformOp>();
    record.keyDownInView = hostCallback<keyDownInView>();
    record.click = hostCallback<click>();
    record.adjustCursor = hostCallback<adjustCursor>();
    record.contextClick = hostCallback<WidgetHandlerEditClick>();
    record.draw = hostCallback<WidgetHandlerDraw>();
    record.slot30 = hostCallback<decline>();
    record.getInfoText = hostCallback<getInfoText>();
    record.nextTabAnnot = hostCallback<WidgetHandlerNextTabAnnot>();
    PeluView.registerAnnotHandler(&record);
    FollowViewEvents();
}

void UnregisterWidgetHandler()
{
    PeluView.unregisterAnnotHandler(&record);
    TermAutoFill();
}
