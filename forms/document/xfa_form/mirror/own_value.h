#pragma once

#include "forms/host/values/text.h"

// What a field of a document says, where the data of its XFA form say something else.
struct XFAOwnValue {
    CAS::Text field, value;
    // No data say anything else, or only what the template begins with or the form has calculated.
    bool fillsGap = false;
    bool corrects = false; // what is calculated, where people may do so
    bool isSigned = false; // and locked, as the document's field shows it
    bool isAsSaved = false; // so that it is the data that another program has changed
    bool isRestored = false; // the form was saved with it, and a browser has lost it from the data
    // The data say something that may be meant for another field. Whichever gives way is named.
    bool isDisputed = false;
    CAS::Text path = {}; // where several fields may be called alike
};
