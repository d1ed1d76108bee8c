#pragma once

#include "forms/xfa/dom/script/object.h"

// What a script of an XFA form reads and changes as `$event`.
struct XFAEventInfo {
    xqString prevText, prevContentType;
    xqString change;
    xqString newText, newContentType;
    xqString fullText;
    std::int32_t commitKey = 0; // 0 none, 1 pointer, 2 Enter, 3 Tab
    bool keyDown = false;
    bool modifier = false;
    XFAActivityCode name = XFAActivityCode::none;
    std::int32_t selEnd = 0, selStart = 0;
    bool shift = false;
    XFAObject target; // a node, or a pseudo model
    xqString soapFaultCode, soapFaultString;
    bool reenter = false;

    friend bool operator==(const XFAEventInfo&, const XFAEventInfo&) = default;
};
