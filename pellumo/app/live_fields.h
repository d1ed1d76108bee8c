#pragma once

#include "pellumo/api/types.h"
#include "pellumo/app/form_fields.h"

#include <optional>
#include <string>
#include <vector>

// The fields of a form that is laid out anew while people fill it in. The document has none for
// them, so they are read as its scripts read them. All of these throw a Refusal when no script may
// run.

namespace pellumo {

struct LiveField {
    std::string name; // without that of the form's packet
    FieldType type = FieldType::unknown;
    std::string value; // as the form's data have it
    std::string shown; // as the page has it
    bool isPassword = false;
    bool isReadOnly = false;
    bool takesSeveral = false; // a list with several choices
    bool isNumber = false;
    std::vector<Option> options; // of a list; the values that a check box or radio buttons can have
};

std::vector<LiveField> listLiveFields(ViewDoc document); // without their options
// Radio buttons have one field together. Nothing when there is none of that name, or the document
// has one of its own.
std::optional<LiveField> findLiveField(ViewDoc document, const std::string& name);

// Whether it is read-only since a signature locks it.
bool isLiveFieldLocked(ViewDoc document, const LiveField& field);

// What the data of an XFA form has for a field, and what an edit of that begins with. Its pages may
// be the document's own. Nothing when there is no such field.
std::vector<std::string> readFormValue(ViewDoc document, const std::string& name);

// Where a field is to be clicked, once it is on the screen. Of radio buttons, the one of that
// index. A field that nobody can see is a Refusal.
struct LivePlace {
    std::int32_t page;
    DeviceRect rect;
};
LivePlace showLiveField(ViewDoc document, const LiveField& field, std::size_t button = 0);
// Whether the person is at another one. Forms of old versions can't tell.
bool isAtOtherLiveField(ViewDoc document, const LiveField& field);
// Without a click, which could change something.
void focusLiveField(ViewDoc document, const LiveField& field);

}
