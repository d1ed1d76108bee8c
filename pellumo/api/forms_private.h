#pragma once

#include "pellumo/api/table.h"

// What the forms plug-in offers to the host's own plug-ins. Asked for at version 0x10000.

PELU_HANDLE(HostView);

class CPDField;
struct BorderStyle;
struct UnicodeTextParams;

#define PELU_TABLE FormsPrivateHFT
#include "pellumo/api/declare_table.h"

inline constexpr auto& FormsPrivate = FormsPrivateHFT;
