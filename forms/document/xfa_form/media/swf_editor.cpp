/*
 * Lets a form field play SWF content by passing the presses on it to the viewer's active tool and
 * moving the form's focus when the player starts by itself. A press goes from the widget through
 * page and device coordinates to the tool. In the other direction, the player's event leads from
 * the annotation to its handler, the field and its place in the layout. The editor registers
 * itself for these events and takes itself off again when it is destroyed.
 */
#include "forms/document/xfa_form/media/swf_editor.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/field_editors.h"
#include "forms/document/xfa_form/media/swf_handler.h"
#include "forms/engine/widgets/buttons.h"
#include "forms/host/tables/host_callback.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// Hands what is pressed on it to the viewer's tool.
class piSWFWidget final : public xqButtonWidget {
public:
    explicit piSWFWidget(const piXFASWFEditor& editor)
        : xqButtonWidget(Type::swf)
        , editor_(editor)
    {
    }

    bool onRightMouseDown(const xqMeasurePoint& point, WidgetModifiers) override
    {
        // The press counts only while the widget is active and the point lies on it. Otherwise the
        // answer is false and no tool hears of it.
        return isActive() && hitTest(point) && press(PeluViewUserInterface.toolRightPress, point);
    }

private:
    void click(const xqMeasurePoint& point) override
    {
        press(PeluViewUserInterface.toolClick, point);
    }

    // Gives false without a page view or an active tool. Both entries take the same arguments, but
    // only the result of toolRightPress is passed on; after a click the answer is simply true.
    template <class Entry> bool press(const Entry& entry, const xqMeasurePoint& point) const
    {
        const piXFADisplay& display = editor_.getManager().getDisplay();
        const PageView pageView = display.getPageView();
        const Tool tool
            = pageView ? PeluView.getViewDocActiveTool(PeluView.getPageViewDoc(pageView)) : nullptr;
        if (!tool)
            return false;
        // Takes two steps: from the widget to the page, then from the page to the device, which
        // depends on the page view.
        const DevicePoint at = display.xfaPointToDevice(pageView, editor_.widgetToPagePoint(point));
        if constexpr (std::is_same_v<Entry, decltype(PeluViewUserInterface.toolRightPress)>)
            return entry(pageView, PeluView.getToolType(tool), at.x, at.y, 0, 1);
        else
            entry(pageView, PeluView.getToolType(tool), at.x, at.y, 0, 1);
        return true;
    }

    // Only a reference, so the editor has to outlive the widgets it creates.
    const piXFASWFEditor& editor_;
};

}

piXFASWFEditor::piXFASWFEditor(XFAClientManager& manager)
    : XFAClientEditor(manager)
{
    // The table is null where the host has no 3D support, and then no events come. The editor
    // itself is passed along, since the callback is static.
    if (PD3D)
        PD3D.addEventCallback(hostCallback<onPlayerEvent>(), this);
}

piXFASWFEditor::~piXFASWFEditor()
{
    // Needs the same callback and the same pointer as in the constructor. Left registered, the
    // callback would get a pointer to an editor that is gone.
    if (PD3D)
        PD3D.removeEventCallback(hostCallback<onPlayerEvent>(), this);
}

bool piXFASWFEditor::handlesNode(const XFALayoutNode& node) const
{
    XFANodeImpl* const widget = GetUIWidget(node);
    if (GetXFATag(widget) != XFATag::exObject)
        return false;
    // An exObject can hold other things too, so its class id decides. One without the attribute
    // isn't handled.
    const XFAAttribute player = widget->peekAttribute(XFATag::classId);
    return player && player->toString() == xfaSWFPlayerClassId;
}

std::unique_ptr<xqWidget> piXFASWFEditor::createWidget()
{
    return std::make_unique<piSWFWidget>(*this);
}

void piXFASWFEditor::setCursor()
{
    SetXFAEditCursor();
}

bool piXFASWFEditor::deactivate(const xqWidgetActivation& activation, bool commits)
{
    // The viewer keeps a focus of its own for annotations, which is taken away before the form's
    // editor is deactivated.
    if (const PageView pageView = getManager().getDisplay().getPageView())
        PeluView.clearFocusAnnot(pageView);
    return XFAClientEditor::deactivate(activation, commits);
}

// Content that starts to play has the person's attention.
void piXFASWFEditor::onPlayerEvent(std::uint32_t kind, const MediaEvent* event, void* self)
{
    // The order matters: the event is checked for null before its type is read, and its data is
    // used only once the type says that it is about an annotation.
    if (kind != MediaEvent::activated || !event || event->type != MediaEvent::ofAnnotation
        || !event->data || !event->data->flags || !PDModel.isAnnotValid(event->data->annotation))
        return;
    const auto& editor = *static_cast<piXFASWFEditor*>(self);
    const PDAnnot annotation = event->data->annotation;
    // Scripts may close the document.
    const auto display = editor.getManager().getDisplay().shared_from_this();
    // The event may be about content in another open document, which must not move the focus in
    // this one.
    if (PDModel.docFromCosDoc(Cos.getObjectDoc(PDModel.getAnnotCosObj(annotation)))
        != display->getForm().getDocument())
        return;
    // An annotation that no handler knows, or whose handler has no field, leaves the focus where
    // it is.
    const auto handler = piSWFHandler::findByAnnotation(annotation);
    const XFANode field = handler ? XFANode(handler->getField()) : nullptr;
    if (!field)
        return;
    // The field may have no place in the present layout, and then there is nothing to focus.
    if (const XFALayoutNode place = FindLayoutNode(display->getForm().getLayout(), field))
        editor.getManager().setFocus(place, activationByProgram);
}
