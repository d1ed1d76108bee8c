#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// Entries 9 to 13 of the FormsPrivateHFT table: the last events of an XFA form, oldest first. They
// are recorded while the log is on. A document without such a form has none.

bool XFAIsMessageLogEnabled(PDDoc document);
void XFASetMessageLogEnabled(PDDoc document, bool isEnabled);
void XFAClearMessageLog(PDDoc document);
HostText XFAGetMessageLogEntry(
    PDDoc document, std::int32_t index); // the caller's; null past the end
std::int32_t XFAGetMessageLogCount(PDDoc document);
