#pragma once

#include "forms/engine/base/xq_string.h"

#include <set>

class piDocumentContext;

// What a form wants to have happen before the viewer saves, prints or sends it.
class XFAHostChecks {
public:
    explicit XFAHostChecks(piDocumentContext& form)
        : form_(form)
    {
    }

    // Reads from the configuration before what the form is to be tested: "preSubmit", "prePrint",
    // "preSave" and "preExecute".
    void scanValidationTriggers();
    bool isTrigger(const char* name) const { return triggers_.contains(name); }

    // With `storesPackets`, the packets are written into the document. What fails raises an error.
    void preSave(bool storesPackets);
    bool prePrint(); // false: it is not to be printed
    // False when a script or a test calls the submission off. Older forms hear of those alone that
    // they begin themselves, unless it is forced.
    bool preSubmit(bool isForced);
    bool testBeforeSubmit(); // without its scripts
    void postSubmit(bool isForced);

private:
    piDocumentContext& form_;
    std::set<std::string, std::less<>> triggers_;
};
