#pragma once

#include "pellumo/api/types.h"

class piDocumentContext;
class xqString;

// Adds a button that submits to the template of a document's XFA form.
class XFAFieldCreator {
public:
    struct Submit {
        const char* format;
        const char* target;
    };

    explicit XFAFieldCreator(piDocumentContext& form);

    // The rectangle is on the page as it is shown. False when no field was made.
    bool createField(std::int32_t pageIndex, const FixedRect& rect, const char* baseName,
        xqString& fullName, const Submit& submit);
};
