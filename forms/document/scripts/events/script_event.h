#pragma once

#include "forms/host/script_engine/brackets.h"
#include "forms/util/strings/form_string.h"

#include <vector>

class CAgg;
class CPDField;

// One event of a document's scripts, whose context is entered while this lives. Scripts write into
// the very texts and spans that it is lent, which must outlive it; a script that keeps the event
// finds them gone afterwards.
class ScriptEvent {
public:
    ScriptEvent(PDDoc document, Atom type, Atom name);
    ~ScriptEvent();

    void setTarget(CPDField* field); // may be null
    // Also tells the field's name and the action. Scripts may run in here already.
    void setTarget(CPDField& field, PDAction action);

    void lend(const char* key, FormString& text);
    void lend(const char* key, CAgg* spans);
    void setSource(ScriptObject source); // may be null
    void putBool(const char* key, bool value);
    void putInt(const char* key, std::int32_t value);

    // False when the script threw, or scripts are off.
    bool run(const FormString& script);
    // For whatever runs scripts from now on.
    void makeCurrent();

    bool isAccepted() const;
    bool isModified() const;
    std::int32_t getInt(const char* key, std::int32_t otherwise) const;

private:
    void lendPointer(const char* key, const char* type, void* pointer);

    PDDoc document_;
    StScriptContext context_;
    ScriptObject event_;
    HostCab cabinet_;
    PDAction action_ = nullptr;
    std::vector<const char*> lentKeys_;
    bool isCurrent_ = false;
};

// The script that a field has for one of its own triggers.
struct FieldScript {
    FieldScript(CPDField& field, Atom trigger);
    explicit operator bool() const { return !text.isEmpty(); }

    PDAction action;
    FormString text;
};
