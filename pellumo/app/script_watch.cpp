/*
 * Keeps book of what scripts do to fields and of scripts that had to be stopped. A ScriptWatch
 * puts itself in the place of the one field event observer and hands events on to the one it
 * replaced, so watches must end in the reverse order of their making. Stopped scripts may leave a
 * reason in state shared by the file, which requireScriptsWentWell throws later.
 */
#include "pellumo/app/script_watch.h"

#include "pellumo/app/answers.h"
#include "pellumo/app/refusal.h"
#include "pellumo/model/attached_files.h"
#include "pellumo/script/console.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/view/opening.h"

namespace pellumo {
namespace {

std::string waitingRefusal;
PDDoc ownDocument = nullptr;
bool isSaving = false;
bool hasTakenAllMemory = false;

}

ScriptWatch::ScriptWatch(std::string field)
    : ScriptWatch()
{
    field_ = std::move(field);
}

ScriptWatch::ScriptWatch()
    : outer_{std::move(script::fieldEventObserver())}
{
    // The observer holds the address of this object, which is why a watch can't be copied and must
    // take itself out when it ends.
    script::fieldEventObserver() = [this](const script::FieldEventEnd& event) {
        if (outer_)
            outer_(event);
        note(event);
    };
}

void ScriptWatch::note(const script::FieldEventEnd& event)
{
    if (field_ && event.field != *field_)
        return;
    // From its first calculation on, a field's refusals no longer count in this watch, since the
    // value wasn't typed.
    if (!field_ && event.name == "Calculate")
        calculated_.insert(event.field);
    const bool isCheck = event.name == "Keystroke" || event.name == "Validate";
    const bool isRefusal = isCheck && !event.isAccepted && !calculated_.contains(event.field);
    hasRefused |= isRefusal;
    hasRefusedEntry |= isRefusal && event.isAtCommit;
    hasRewritten |= (isCheck || event.name == "Calculate") && event.isModified;
    if (event.name == "Format")
        formatted = event.value;
}

ScriptWatch::~ScriptWatch()
{
    script::fieldEventObserver() = std::move(outer_);
}

void refuseAfterScript(std::string reason)
{
    waitingRefusal = std::move(reason);
}

bool hasFilledMemory()
{
    return hasTakenAllMemory;
}

void noteStoppedScript(PDDoc document, const std::string& reason)
{
    hasTakenAllMemory |= reason.find("memory") != reason.npos;
    const bool isOpening = !ownDocument && !model::getParentFile(document);
    if ((!document || isOpening) && !isSaving) {
        // The first stopped script gives the reason; later ones don't replace it here.
        if (waitingRefusal.empty())
            refuseAfterScript(reason + (isOpening ? howToOpenWithoutScripts : ""));
        return;
    }
    ui::tellPerson((document ? view::describeFile(document) + ": " : "") + reason
        + ". What it does is missing"
        + (document == ownDocument ? ", and the form calculates nothing any more." : "."));
    wasWarned() = true;
}

SavingWatch::SavingWatch()
{
    isSaving = true;
}

SavingWatch::~SavingWatch()
{
    isSaving = false;
}

void setOwnDocument(PDDoc document)
{
    ownDocument = document;
}

bool isOwnDocumentOpening()
{
    return !ownDocument;
}

void requireScriptsWentWell()
{
    if (!waitingRefusal.empty())
        throw Refusal{waitingRefusal};
}

}
