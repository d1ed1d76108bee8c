#pragma once

#include "pellumo/api/types.h"

#include <cstddef>
#include <functional>
#include <string>

struct OpaqueJSContextGroup;

// Scripts are untrusted. An outermost run, with all that it sets off, is stopped when it has had
// more processor time than the preference "TimeLimit" (milliseconds) of section "JSPrefs" allows,
// or the process has grown by more than "MemoryLimit" (megabytes). Many runs that each keep to that
// are stopped when they have had 11 times as much time since the person has last done something, or
// 5 times as much when all that he has done is to open a file. What all runs of a document keep may
// be twice the memory of one.

namespace pellumo::script {

// Why the last script that had to be stopped was; empty when none was.
const std::string& stopReason();
// Hears of each run that has to be stopped, with the document whose script has begun it: null for
// the program's own. Not while the answer of a stranger is read, whose reader asks for that.
std::function<void(PDDoc document, const std::string& reason)>& stopObserver(); // may be empty

// While it stands, runs have no limit: for the program's own, which set off none of a form's.
class WithoutLimits {
public:
    WithoutLimits();
    ~WithoutLimits();
    WithoutLimits(const WithoutLimits&) = delete;
};

void countRunsAnew(); // the person does the next thing
void countRunsOfOpening();
// Before a document is opened without a window, such as one of many answers: it has all that time
// for itself, or none when those before it have taken too much. None is cut off halfway by others.
void countRunsOfNextDocument();

// Whether a form may still tell something of this length: without end, it would hide all else that
// stands on the terminal. What is too much since the person has last done something, is left out.
bool mayTell(std::size_t length);

// Some scripts can't be interrupted. When one goes on far beyond a limit, this is called on another
// thread with the reason, and the process then ends with status 1.
std::function<void(const std::string& reason)>& lastGuard();

// For the engine.
void watchScripts(const OpaqueJSContextGroup* group);
bool beginWatch(PDDoc document); // they nest; true for the outermost
void endWatch();
bool isOverLimit();
bool isAnyRunning();

}
