/*
 * Performs the action a widget has for a trigger and tells whether the widget is still there
 * afterwards. An action may run scripts that delete the widget, its field or the document, so the
 * annotation and a guard are taken beforehand and FindLiveWidget looks everything up anew at the
 * end.
 */
#include "forms/document/pageview/widget_triggers.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

namespace {

bool closesDocument(PDAction action)
{
    if (PDModel.getActionType(action) != "Named"_atom)
        return false;
    const CosObj name = Cos.getDictEntry(PDModel.getActionCosObj(action), "N"_atom);
    // The kind is tested first, so that only a name is read as one.
    return Cos.getObjectType(name) == CosKind::name && Cos.getNameAtom(name) == "Close"_atom;
}

}

bool RunWidgetTriggerAction(
    ViewDoc view, CWidget* widget, Atom trigger, Atom eventName, bool withValue)
{
    if (!widget)
        return false;
    const PDAnnot annotation = widget->getAnnot();
    const WidgetGuard isSameWidget{*widget};
    const PDAction action = GetAnnotTriggerAction(annotation, trigger);
    if (PDModel.isActionValid(action)) {
        // The button is still down, or the focus on its way: too early to close.
        if (trigger != "U"_atom && closesDocument(action)) {
            ShowHostErrorMessage(view, errCannotClose);
            // Nothing has run, so the widget is as alive as before.
            return true;
        }
        PerformWidgetAction(view, *widget, action, eventName, withValue);
    }
    // The guard notices that this widget was deleted; the lookup notices a closed view, an invalid
    // annotation or another widget in its place.
    return isSameWidget && FindLiveWidget(view, annotation) == widget;
}

CWidget* FindLiveWidget(ViewDoc view, PDAnnot annotation)
{
    // Must come before the document is asked for, as the view may be closed by now.
    if (!IsViewDocAlive(view) || !PDModel.isAnnotValid(annotation))
        return nullptr;
    const PDDoc document = PeluView.getPDFDocument(view);
    CPDFieldTree* tree = GetAllFields(document, false);
    if (!tree)
        return nullptr;
    CWidget* widget = nullptr;
    // When a field no longer has the widget, that would pass for damage of the form.
    if (tryHost([&] { widget = GetWidgetFromAnnot(annotation, document); }))
        tree->rearmErrorReport();
    return widget;
}

void ShowHostErrorMessage(ViewDoc view, std::int32_t error)
{
    if (CAS::Text message; PeluSupport.getErrorText(error, message.handle()))
        ShowAlertText(view, message);
}
