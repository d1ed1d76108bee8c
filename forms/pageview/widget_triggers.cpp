#include "forms/pageview/widget_triggers.h"

#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/text.h"
#include "forms/pageview/view_doc_state.h"
#include "forms/scripts/event_object.h"
#include "forms/scripts/objects/field/field_object.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <memory>

namespace {

constexpr std::int32_t errCannotClose = 0x40060008;

bool closesDocument(PDAction action)
{
    if (PDModel.getActionType(action) != "Named"_atom)
        return false;
    const CosObj name = Cos.getDictEntry(PDModel.getActionCosObj(action), "N"_atom);
    return Cos.getObjectType(name) == CosKind::name && Cos.getNameAtom(name) == "Close"_atom;
}

// The scripts of a document run with this event while it lives.
class FieldEvent {
public:
    explicit FieldEvent(PDDoc document)
        : context_(ESHFT.getObjectContext(ESHFT.getDocObject(document)))
    {
        ESHFT.enterContext(context_);
    }
    ~FieldEvent()
    {
        if (hasBegun_)
            ESHFT.clearPendingException();
        ESHFT.exitContext(context_);
    }
    FieldEvent(const FieldEvent&) = delete;
    FieldEvent& operator=(const FieldEvent&) = delete;

    void begin(CPDField* field, Atom name, bool withValue)
    {
        const ScriptObject event = CreateEventObject(context_);
        if (const ScriptObject target = GetFieldObject(context_, field))
            ESHFT.setContextEvent(event, target);
        const auto cabinet = static_cast<HostCab>(ESHFT.getPrivateData(event, "Event"));
        ASExtra.putCabAtom(cabinet, "asType", "Field"_atom);
        ASExtra.putCabAtom(cabinet, "asName", name);
        ASExtra.putCabInt(cabinet, "flags", PeluView.getModifierKeys());
        SetEventTargetName(event, field->getFullName());
        ESHFT.setPropertyFlag(event, "targetName", true);
        if (withValue)
            putValue(cabinet, field->getValueKey(FormString::utf16));
        ESHFT.releaseScopeObject(event);
        hasBegun_ = true;
    }

private:
    // It goes with the cabinet: a script may keep the event for longer than it lasts.
    static void putValue(HostCab cabinet, FormString value)
    {
        auto kept = std::make_unique<FormString>(std::move(value));
        ASExtra.putCabPointer(
            cabinet, "esValue", "EStr", kept.release(), hostCallback<destroyValue>());
    }
    static void destroyValue(void* value) { delete static_cast<FormString*>(value); }

    ScriptContext context_;
    bool hasBegun_ = false;
};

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
            return true;
        }
        FieldEvent event{PeluView.getPDFDocument(view)};
        event.begin(widget->getField(), eventName, withValue);
        tryHost([&] { PeluView.performAction(view, action); });
    }
    return isSameWidget && FindLiveWidget(view, annotation) == widget;
}

CWidget* FindLiveWidget(ViewDoc view, PDAnnot annotation)
{
    if (!IsViewDocAlive(view) || !PDModel.isAnnotValid(annotation))
        return nullptr;
    const PDDoc document = PeluView.getPDFDocument(view);
    CPDFieldTree* tree = GetAllFields(document, false);
    if (!tree)
        return nullptr;
    CWidget* widget = nullptr;
    // That a field no longer has the widget would pass for damage of the form.
    if (tryHost([&] { widget = GetWidgetFromAnnot(annotation, document); }))
        tree->rearmErrorReport();
    return widget;
}

void ShowHostErrorMessage(ViewDoc view, std::int32_t error)
{
    if (CAS::Text message; PeluSupport.getErrorText(error, message.handle()))
        ShowAlertText(view, message);
}
