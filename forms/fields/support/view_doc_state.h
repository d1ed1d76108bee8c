#pragma once

#include "forms/fields/support/replaced_entries.h"
#include "pellumo/api/types.h"

#include <map>
#include <set>
#include <string>

// What the widget layer keeps of a document on screen, from its opening until it is closed.
struct ViewDocState {
    bool alive = false;
    bool closing = false; // nothing can stop it any more
    bool offeredLanguageSupport = false;
    bool offeredDataEntrySupport = false;
    bool waitsForFontCheck = false; // or did once
    bool checkedFonts = false;
    std::set<std::string> cutTexts; // the fields of which the person knows that pages cut theirs
    // What fields held when they became password fields: nobody has typed that as a password.
    std::map<std::string, std::string> madePasswords;
    std::set<std::string>
        copiedPasswords; // the fields of which the person knows that they have one
    ReplacedEntries replacedEntries;
};
ViewDocState& GetViewDocState(ViewDoc view);
void ForgetViewDocState(ViewDoc view);

// Both may be asked of a document that is gone.
bool IsViewDocAlive(ViewDoc view);
bool IsViewDocClosing(ViewDoc view);
