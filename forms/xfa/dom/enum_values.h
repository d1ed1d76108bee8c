/*
 * Names the numbers of some XFA attribute keywords, with a namespace for each group so that equal
 * names can stand apart: single is 0x120001 for XFAUnderline but 0xC0001 for XFALineThrough.
 * Within a namespace the upper 16 bits are the same and the lower 16 tell the keywords apart, as
 * in 0x160000 to 0x160005 for XFAHAlign.
 */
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
// The lower parts needn't be consecutive: this one is 2, right after 0.
inline constexpr XFAEnumValue hidden = 0x2A0002;
}

namespace XFABindMatch {
inline constexpr XFAEnumValue none = 0x1F0000;
}

namespace XFANullTest {
inline constexpr XFAEnumValue error = 0x380002;
}

namespace XFAFlag {
inline constexpr XFAEnumValue on = 0x40001;
}

namespace XFAHAlign {
inline constexpr XFAEnumValue left = 0x160000;
inline constexpr XFAEnumValue center = 0x160001;
inline constexpr XFAEnumValue right = 0x160002;
inline constexpr XFAEnumValue justify = 0x160003;
inline constexpr XFAEnumValue justifyAll = 0x160004;
inline constexpr XFAEnumValue radix = 0x160005;
}

namespace XFAVAlign {
inline constexpr XFAEnumValue top = 0x3E0000;
inline constexpr XFAEnumValue middle = 0x3E0001;
inline constexpr XFAEnumValue bottom = 0x3E0002;
}

// Fonts

namespace XFAWeight {
inline constexpr XFAEnumValue bold = 0x140001;
}

namespace XFAPosture {
inline constexpr XFAEnumValue italic = 0x110000;
}

namespace XFAUnderline {
inline constexpr XFAEnumValue single = 0x120001;
// The underscore is needed because double is a reserved word in C++.
inline constexpr XFAEnumValue double_ = 0x120002;
}

namespace XFAUnderlinePeriod {
inline constexpr XFAEnumValue word = 0x130001;
}

namespace XFALineThrough {
inline constexpr XFAEnumValue single = 0xC0001;
inline constexpr XFAEnumValue double_ = 0xC0002;
}

namespace XFAKerning {
inline constexpr XFAEnumValue pair = 0x850001;
}
