#pragma once

#include "pellumo/api/notifications.h"

// What is being edited counts when the document is saved or printed, so the edit ends for that.
// Afterwards the person goes on typing where he was. Both carry the view document, and pauses may
// lie within each other.
inline constexpr HostNotification editPauses{130}, editGoesOn{131};
