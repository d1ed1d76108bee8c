#pragma once

#include "pellumo/api/access.h"

#include <functional>
#include <string>
#include <vector>

// The assistive technology: what it knows of the documents on the screen, from plug-ins that
// describe them.

namespace pellumo::view {

void installAccessTable();

// It is off at first. From then on plug-ins describe the active document, and others as they come
// to the front.
void startAssistiveTechnology();

struct AccessibleItem {
    AccessibleObject object = nullptr;
    std::uint32_t role = AccessibleObjectDesc::noRole;
    std::uint32_t state = 0;
    std::string text, name, value, language;
    DeviceRect location;
    std::vector<AccessibleObject> selectedItems;
    std::uint32_t rowCount = 0; // of a table
    std::int32_t column = -1; // of a table's cell, with its headers
    std::vector<AccessibleObject> headers;
    std::vector<AccessibleItem> children;
};

// Null when it is unknown, or gone.
const AccessibleItem* findAccessible(AccessibleObject object);
// The one that a plug-in has made for something of its own; null for none.
const AccessibleItem* findAccessibleOf(const void* clientData);
// The document with all that is in it; no object when nobody has described it.
AccessibleItem readAccessibleDocument(PDDoc document);

// A press beside everything has left what had the focus, of which its plug-in raises no event.
void forgetAccessibleFocus();

// False when it has no such action, or the plug-in did nothing.
bool performAccessibleAction(AccessibleObject object, const std::string& action);
// The procedures of the text field that has the focus; may be null.
HostCab accessibleTextProcedures();

// Hears of every event that is raised. One at a time, null at first.
std::function<void(std::int32_t event, AccessibleObject object)>& accessibilityListener();

}
