#pragma once

#include "pellumo/api/types.h"

#include <functional>
#include <optional>
#include <set>
#include <string>

namespace pellumo {

namespace script {
struct FieldEventEnd;
}

// What the scripts of one field do while this lives. Watches nest.
class ScriptWatch {
public:
    explicit ScriptWatch(std::string field);
    // Watches the scripts of all fields. What they make of a calculated value is no answer to the
    // person.
    ScriptWatch();
    ~ScriptWatch();
    ScriptWatch(const ScriptWatch&) = delete;
    ScriptWatch& operator=(const ScriptWatch&) = delete;

    bool hasRefused = false; // a key or a value
    bool hasRefusedEntry = false; // as the person left the field with it
    bool hasRewritten = false;
    std::optional<std::string> formatted;

private:
    void note(const script::FieldEventEnd& event);

    std::function<void(const script::FieldEventEnd&)> outer_;
    std::optional<std::string> field_;
    std::set<std::string> calculated_;
};

// For what goes wrong below a script, which could catch an exception.
void refuseAfterScript(std::string reason);
// A script had to be stopped. That is refused, too, while the person's own document opens, or if
// the script is the program's. Later it is told, and costs nobody his work.
void noteStoppedScript(PDDoc document, const std::string& reason);
bool hasFilledMemory(); // some script, until it was stopped
void setOwnDocument(PDDoc document); // what the person has opened first; null while it opens
bool isOwnDocumentOpening();
// Throws that Refusal.
void requireScriptsWentWell();

// While one exists, no script that is stopped ends the program: what was typed is being saved.
class SavingWatch {
public:
    SavingWatch();
    ~SavingWatch();
    SavingWatch(const SavingWatch&) = delete;
};

}
