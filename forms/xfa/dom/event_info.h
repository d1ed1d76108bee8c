#pragma once

#include "forms/xfa/dom/node.h"

// Events of XFA forms that come from the pointer, by activity.
namespace XFAActivity {
inline constexpr XFAEnumValue mouseEnter = 0x4B0003;
inline constexpr XFAEnumValue mouseExit = 0x4B0004;
inline constexpr XFAEnumValue click = 0x4B0006;
inline constexpr XFAEnumValue mouseUp = 0x4B000E;
inline constexpr XFAEnumValue mouseDown = 0x4B000F;
}

// What a script of an XFA form reads and changes as `$event`.
struct XFAEventInfo {
    enum Name : std::uint32_t {
        none = 0,
        mouseEnter = 26,
        mouseExit = 27,
        click = 29,
        mouseUp = 31,
        mouseDown = 32,
    };

    xqString prevText, prevContentType;
    xqString change;
    xqString newText, newContentType;
    xqString fullText;
    std::uint32_t commitKey = 0; // 0 none, 1 pointer, 2 Enter, 3 Tab
    bool keyDown = false;
    bool modifier = false;
    Name name = none;
    std::int32_t selEnd = 0, selStart = 0;
    bool shift = false;
    XFANode target;
    xqString soapFaultCode, soapFaultString;
    bool reenter = false;
};
