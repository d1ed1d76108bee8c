/*
 * Gives scripts their `event` object, whose members read and write the event's cabinet, found as
 * private data of the object they are called on. Most getters fall back to a default where an
 * entry is missing; setters write in the events that allow it and then mark the cabinet as
 * modified. CreateEventObject puts the members on the prototype and attaches no cabinet itself;
 * until one is attached, the members find no entries.
 */
#include "forms/document/scripts/events/event_object.h"

#include "forms/document/scripts/objects/script_aggregates.h"
#include "forms/document/scripts/objects/script_call.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/as_extra.h"

// The members of `event` are a window on its cabinet. Setters convert their value first: that runs
// scripts, and the cabinet's pointers are good only while the event lasts.

namespace {

// One bit of a mask is enough: with flags 0x8, `modifier` is true because 0x8 & 0xA is 8, and
// `shift` is false.
enum KeyState : std::int32_t { shiftBit = 0x1, modifierBits = 0xA, keyDownBit = 0x10000000 };

// The cabinet of the event that a member is called on. Other objects have none, and no entries.
class Entries {
public:
    explicit Entries(const ScriptCall& call)
        : cabinet_(static_cast<HostCab>(ESHFT.getPrivateData(call.object(), "Event")))
    {
    }

    bool has(const char* key) const { return cabinet_ && ASExtra.cabHasKey(cabinet_, key); }
    bool isSet(const char* key) const
    {
        return has(key) && ASExtra.getCabBool(cabinet_, key, false);
    }
    std::int32_t number(const char* key, std::int32_t otherwise) const
    {
        return has(key) ? ASExtra.getCabInt(cabinet_, key, otherwise) : otherwise;
    }
    FormString* text(const char* key) const { return pointer<FormString>(key, "EStr"); }
    CAgg* spans(const char* key) const { return pointer<CAgg>(key, "CAgg_P"); }

    bool isKeystroke() const { return name() == "Keystroke"_atom; }
    bool takesValue() const
    {
        // In other events an assignment to `value` is ignored. A Keystroke event takes it when
        // bWillCommit is set, and not while the user is still typing.
        const Atom event = name();
        return event == "Calculate"_atom || event == "Format"_atom || event == "Validate"_atom
            || event == "Exec"_atom || isSet("bWillCommit");
    }

    void putNumber(const char* key, std::int32_t value) const
    {
        // Needs a cabinet. setSelection asks isKeystroke first, which is false without one.
        ASExtra.putCabInt(cabinet_, key, value);
        markModified();
    }
    template <class Value> void replace(Value* stored, Value value) const
    {
        // A missing entry is not created, and the cabinet is not marked for it.
        if (!stored)
            return;
        *stored = std::move(value);
        markModified();
    }

private:
    Atom name() const
    {
        return has("asName") ? ASExtra.getCabAtom(cabinet_, "asName", Atom::none) : Atom::none;
    }
    template <class Type> Type* pointer(const char* key, const char* type) const
    {
        // The cast is unchecked, so the type name must fit the C++ type: "EStr" goes with
        // FormString, "CAgg_P" with CAgg.
        return has(key) ? static_cast<Type*>(ASExtra.getCabPointer(cabinet_, key, type)) : nullptr;
    }
    void markModified() const { ASExtra.putCabBool(cabinet_, "bModified", true); }

    HostCab cabinet_;
};

template <detail::AtomName key> void getText(ScriptCall& call)
{
    const FormString* text = Entries{call}.text(key.text);
    if (text && *text)
        call.answer(*text);
    else
        call.answer("");
}

template <detail::AtomName key> void getTruth(ScriptCall& call)
{
    call.answer(Entries{call}.isSet(key.text));
}

template <KeyState bits> void getKeyState(ScriptCall& call)
{
    call.answer((Entries{call}.number("flags", 0) & bits) != 0);
}

void getCommitKey(ScriptCall& call)
{
    call.answer(Entries{call}.number("nCommitKey", 0));
}

template <detail::AtomName key> void getSelection(ScriptCall& call)
{
    const Entries entries{call};
    // Without esChange there is no text being changed, and the answer is -1 even if the cabinet
    // holds the number.
    call.answer(entries.has("esChange") ? entries.number(key.text, -1) : -1);
}

template <detail::AtomName key> void setSelection(ScriptCall& call)
{
    if (const Entries entries{call}; entries.isKeystroke())
        entries.putNumber(key.text, call.toInt());
}

void setChange(ScriptCall& call)
{
    const Entries entries{call};
    if (!entries.isKeystroke())
        return;
    // Converted into a local first, so that the pointer to the entry is fetched after any script
    // that the conversion runs.
    const FormString text = call.toText();
    entries.replace(entries.text("esChange"), text);
}

void setValue(ScriptCall& call)
{
    const Entries entries{call};
    // Strings and numbers convert without running scripts, unlike objects, so the pointer and the
    // text can be fetched in one call below, in either order.
    const bool isTextOrNumber
        = call.type() == ScriptType::string || call.type() == ScriptType::number;
    if (!isTextOrNumber || !entries.has("esValue") || !entries.has("asName"))
        call.fail();
    if (entries.takesValue())
        entries.replace(entries.text("esValue"), call.toText());
}

template <detail::AtomName key> void getSpans(ScriptCall& call)
{
    const Entries entries{call};
    if (!entries.has(key.text))
        call.fail();
    // An entry that exists but holds no pointer leaves the answer as it is, while a missing one
    // fails.
    if (const CAgg* spans = entries.spans(key.text))
        CAggToScriptValue(call.value(), CAgg{*spans});
}

void replaceSpans(ScriptCall& call, const char* key, bool isAllowed)
{
    const Entries entries{call};
    // Checked before `isAllowed`: a value that is no object fails in whatever event, whereas an
    // object in an event that does not take it is ignored.
    if (call.type() != ScriptType::object || !entries.has(key))
        call.fail();
    if (!isAllowed)
        return;
    CAgg spans;
    ScriptValueToCAgg(spans, call.value());
    spans.makeSelfContained(); // streams would run scripts later, inside the field's code
    entries.replace(entries.spans(key), std::move(spans));
}

void setRichChange(ScriptCall& call)
{
    replaceSpans(call, "richChange", Entries{call}.isKeystroke());
}

void setRichValue(ScriptCall& call)
{
    if (!Entries{call}.has("asName"))
        call.fail();
    replaceSpans(call, "richValue", Entries{call}.takesValue());
}

// The strings in angle brackets are cabinet keys. A misspelt one compiles, and its getter then
// gives the default or, for spans, fails.
constexpr ScriptMember members[] = {
    Property<getText<"esChange">, setChange>("change"),
    ReadOnly<getCommitKey>("commitKey"),
    ReadOnly<getKeyState<modifierBits>>("modifier"),
    Property<getSelection<"nSelEnd">, setSelection<"nSelEnd">>("selEnd"),
    Property<getSelection<"nSelStart">, setSelection<"nSelStart">>("selStart"),
    ReadOnly<getKeyState<shiftBit>>("shift"),
    Property<getText<"esValue">, setValue>("value"),
    ReadOnly<getTruth<"bWillCommit">>("willCommit"),
    ReadOnly<getTruth<"bSilenceErrors">>("silenceErrors"),
    ReadOnly<getText<"esChangeEx">>("changeEx"),
    ReadOnly<getKeyState<keyDownBit>>("keyDown"),
    ReadOnly<getTruth<"bFieldIsFull">>("fieldFull"),
    Property<getSpans<"richChange">, setRichChange>("richChange"),
    ReadOnly<getSpans<"richChangeEx">>("richChangeEx"),
    Property<getSpans<"richValue">, setRichValue>("richValue"),
};

}

ScriptObject CreateEventObject(ScriptContext context)
{
    // Once for all events: a large form has thousands of them at each commit.
    const ScriptObject prototype = ESHFT.getEventPrototype(context);
    // The mark is kept on the prototype itself, so a context with another prototype gets the
    // members too. Its value matters just as non-null.
    if (!ESHFT.getPrivateData(prototype, "FormMembers")) {
        DefineScriptMembers(prototype, members);
        ESHFT.setPrivateData(prototype, "FormMembers", prototype);
    }
    return ESHFT.newScopeObject(context, 0);
}

void SetEventTargetName(ScriptObject event, const FormString& fullName)
{
    // targetName is a property of this object and not a window on the cabinet, so setting it does
    // not mark the event as modified.
    const ScriptContext context = ESHFT.getObjectContext(event);
    const ScriptValue name = ESHFT.newUndefinedValue(context, true);
    ESHFT.setStringResult(name, fullName.as(FormString::utf16).data());
    ESHFT.setProperty(event, ESHFT.newStringValue(context, true, "targetName"), name);
    ESHFT.setPropertyFlag(event, "targetName", true);
}
