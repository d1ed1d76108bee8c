#pragma once

#include "pellumo/api/types.h"

#include <functional>
#include <string>

// Where the person runs scripts, and reads what those of a form have to say.

namespace pellumo::script {

struct Outcome {
    bool hasThrown = false;
    bool isUndefined = false;
    std::string text; // of the result, or of what was thrown
};

// Runs a script in an event of its own, which has no target. The document may be null.
Outcome runInEvent(PDDoc document, const std::string& script, const char* type, const char* name);

// For the person, and for what the program itself wants to know: runs also where scripts are off,
// and none of the document's with it. Only what the script calls itself has the console's rights,
// and not what functions of the document do for it.
Outcome runInConsole(PDDoc document, const std::string& script);
// For what the program itself has to know: also of a form whose scripts were stopped.
Outcome askForm(PDDoc document, const std::string& question);
std::string literalOf(const std::string& text); // in such a script; whatever it holds, it ends none
std::string consoleScript(); // the one that runs; else empty

// Gets what scripts print and the errors that they leave uncaught, a line a call. Standard error,
// unless it is replaced.
std::function<void(const std::string& line)>& consoleOutput();
bool& isFormPrinting(); // what it gets now, and no error

// Hears of those errors alone, as they were thrown, and says whether it tells the person itself, in
// better words. May be empty.
std::function<bool(const std::string& error)>& uncaughtErrorObserver();

// What a script made of an event of a field.
struct FieldEventEnd {
    std::string field; // its full name
    std::string name; // "Keystroke", "Validate" and so on
    std::string value; // as it was left
    bool isAccepted = true;
    bool isModified = false;
    bool isAtCommit = false; // and not at a key, or a choice that isn't final
};
std::function<void(const FieldEventEnd&)>& fieldEventObserver(); // may be empty

// Whether a script runs that checks, formats or calculates with an entry, which may not be stored
// yet.
bool isAskedOfEntry();

}
