/*
 * Shows a field's full name as a tooltip while the pointer is over a widget that is too small for
 * it. create() listens for tool changes, and each change hooks or unhooks the pointer callback
 * according to whether a forms tool is active. The pointer callback remembers the widget whose tip
 * is up, so that moving within it doesn't measure and show again. destroy() undoes both
 * registrations.
 */
#include "forms/tools/authoring/editmode/field_name_tip.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/access/active_tools.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/text.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <optional>

namespace {

bool isHooked = false;
PDAnnot currentAnnot = nullptr; // only to compare with: its document may have closed

// Nothing when the name fits.
std::optional<CAS::Text> buildText(PageView pageView, PDAnnot widget)
{
    const PDDoc document = PeluView.getPDFDocument(PeluView.getPageViewDoc(pageView));
    // Without a field tree for the document the lookup is skipped, and there is no tip.
    const CPDField* field
        = GetAllFields(document, false) ? GetFieldFromAnnot(widget, document) : nullptr;
    if (!field)
        return std::nullopt;
    const CurrentPage page{pageView, GetAnnotPageIndex(widget)};
    // A margin of 2 on each side: a widget of 100 by 20 leaves 96 by 16, so a name 97 wide gets a
    // tip.
    const DeviceRect room = InsetIntRect(PeluView.getAnnotRect(pageView, widget), 2, 2);
    CAS::Text name = field->getFullName().toText();
    const DrawContext context = PeluViewUserInterface.acquirePageViewContext(pageView);
    // Gives the context back on each way out, also when measuring fails.
    const AtEnd release{[&] { PeluViewUserInterface.releasePageViewContext(pageView, context); }};
    std::int32_t width = 0, height = 0;
    PeluViewUserInterface.measureText(
        context, name.handle(), PeluViewUserInterface.getUIFont(-11, 0), &width, &height);
    if (width <= room.right - room.left && height <= room.bottom - room.top)
        return std::nullopt;
    return name;
}

void hide(PageView pageView)
{
    // Clears the mark and hides in one step, and does nothing when no tip of this code is up.
    if (std::exchange(currentAnnot, nullptr))
        PeluViewUserInterface.hideTooltip(pageView, 0, true);
}

bool onPointer(PageView pageView, std::int32_t x, std::int32_t y, void*)
{
    tryHost([&] {
        const PDAnnot annotation = PeluView.getAnnotAtPoint(pageView, x, y);
        if (!annotation || PDModel.getAnnotType(annotation) != "Widget"_atom)
            return hide(pageView);
        if (annotation == currentAnnot)
            return;
        if (const std::optional<CAS::Text> text = buildText(pageView, annotation)) {
            hide(pageView);
            PeluViewUserInterface.showTooltip(pageView, text->handle(), 0);
            currentAnnot = annotation;
        }
    });
    return false;
}

void setHooked(bool hooked)
{
    // Keeps registration and removal in pairs: switching between two forms tools doesn't register
    // the callback twice.
    if (std::exchange(isHooked, hooked) == hooked)
        return;
    if (hooked)
        PeluView.registerCursorProc(hostCallback<onPointer>(), nullptr);
    else
        PeluView.unregisterCursorProc(hostCallback<onPointer>(), nullptr);
}

void onToolChange(ViewDoc view, Tool, Tool, void*)
{
    setHooked(IsFormsToolActive(view));
    // With the callback gone, no pointer movement would take the tip away, so it is hidden here.
    if (!isHooked)
        hide(PeluView.getPageView(view));
}

}

void FieldNameTip::create()
{
    PeluView.registerNotification(
        HostNotification::didChangeTool, extensionID, hostCallback<onToolChange>(), nullptr);
}

void FieldNameTip::destroy()
{
    PeluView.unregisterNotification(
        HostNotification::didChangeTool, extensionID, hostCallback<onToolChange>(), nullptr);
    // Does nothing if no forms tool was active at the end.
    setHooked(false);
}
