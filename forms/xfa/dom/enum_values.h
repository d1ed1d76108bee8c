#pragma once

#include "forms/xfa/dom/node.h"

// Values of XFA's enumerated attributes.

namespace XFAAccess {
inline constexpr XFAEnumValue isProtected = 0x10000;
inline constexpr XFAEnumValue open = 0x10001;
inline constexpr XFAEnumValue readOnly = 0x10002;
inline constexpr XFAEnumValue nonInteractive = 0x10003;
}

namespace XFAPresence {
inline constexpr XFAEnumValue visible = 0x2A0000;
inline constexpr XFAEnumValue hidden = 0x2A0002;
}

namespace XFABindMatch {
inline constexpr XFAEnumValue none = 0x1F0000;
}

namespace XFANullTest {
inline constexpr XFAEnumValue error = 0x380002;
}
