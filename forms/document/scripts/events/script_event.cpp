/*
 * Carries one script event from its making to its end. A cabinet behind the event object holds its
 * type, name and flags and pointers to the caller's texts, which scripts read and change in place.
 * A caller lends what the event needs, sets the target, then runs a script itself or makes the
 * event current for scripts started elsewhere, and can read the verdict from the cabinet. The
 * destructor takes the pointers back, because the event object may live longer than what they
 * point to.
 */
#include "forms/document/scripts/events/script_event.h"

#include "forms/document/scripts/events/entry_trial.h"
#include "forms/document/scripts/events/event_object.h"
#include "forms/document/scripts/events/field_guards.h"
#include "forms/document/scripts/objects/field/field_object.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/tree/empty_trial.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"

ScriptEvent::ScriptEvent(PDDoc document, Atom type, Atom name)
    : document_(document)
    , context_(document)
    , event_(CreateEventObject(context_.get()))
    , cabinet_(static_cast<HostCab>(ESHFT.getPrivateData(event_, "Event")))
{
    ASExtra.putCabAtom(cabinet_, "asType", type);
    ASExtra.putCabAtom(cabinet_, "asName", name);
    // The event counts as accepted until a script says otherwise, so one without a script passes.
    putBool("bRetCode", true);
    putBool(setOffByDocument, RunsByItself());
    putBool("bTried", EntryTrial::getCurrent());
}

ScriptEvent::~ScriptEvent()
{
    // Scripts of a current event are started by others and not by run, so an exception of theirs
    // may be left over here.
    if (isCurrent_)
        ESHFT.clearPendingException();
    for (const char* key : lentKeys_)
        ASExtra.removeCabKey(cabinet_, key);
    // This pointer leads to a member of this object, which ends now.
    ESHFT.setPrivateData(event_, "pdac", nullptr);
}

void ScriptEvent::setTarget(CPDField* field)
{
    if (const ScriptObject target = GetFieldObject(context_.get(), field))
        ESHFT.setContextEvent(event_, target);
}

void ScriptEvent::setTarget(CPDField& field, PDAction action)
{
    setTarget(&field);
    action_ = action;
    // The address of the member is stored and not the action, so the event must stay where it was
    // made.
    ESHFT.setPrivateData(event_, "pdac", &action_);
    SetEventTargetName(event_, field.getFullName());
}

void ScriptEvent::lendPointer(const char* key, const char* type, void* pointer)
{
    // Only the pointer to the key is kept until the destructor, so the key should be a literal.
    lentKeys_.push_back(key);
    ASExtra.putCabPointer(cabinet_, key, type, pointer, nullptr);
}

void ScriptEvent::lend(const char* key, FormString& text)
{
    lendPointer(key, "EStr", &text);
}

void ScriptEvent::lend(const char* key, CAgg* spans)
{
    lendPointer(key, "CAgg_P", spans);
}

void ScriptEvent::setSource(ScriptObject source)
{
    if (source)
        lendPointer("esoSource", "ESObject", source);
}

void ScriptEvent::putBool(const char* key, bool value)
{
    ASExtra.putCabBool(cabinet_, key, value);
}

void ScriptEvent::putInt(const char* key, std::int32_t value)
{
    ASExtra.putCabInt(cabinet_, key, value);
}

bool ScriptEvent::run(const FormString& script)
{
    const FormString units = script.as(FormString::utf16);
    return ESHFT.runScript(document_, nullptr, units ? units.data() : "", event_, nullptr,
        !EmptyTrial::isRunning() && !EntryTrial::getCurrent(), true);
}

void ScriptEvent::makeCurrent()
{
    ESHFT.releaseScopeObject(event_);
    isCurrent_ = true;
}

bool ScriptEvent::isAccepted() const
{
    // The constructor has put true there, so false stands in only when the key is missing.
    return ASExtra.getCabBool(cabinet_, "bRetCode", false);
}

bool ScriptEvent::isModified() const
{
    return ASExtra.getCabBool(cabinet_, "bModified", false);
}

std::int32_t ScriptEvent::getInt(const char* key, std::int32_t otherwise) const
{
    return ASExtra.getCabInt(cabinet_, key, otherwise);
}

FieldScript::FieldScript(CPDField& field, Atom trigger)
    : action(GetTriggerAction(field.getDict(), trigger, true))
{
    // Without a valid action the text stays empty, and the object then tests as false.
    if (PDModel.isActionValid(action))
        text = FormString::fromText(GetJavaScriptText(action).handle());
}
