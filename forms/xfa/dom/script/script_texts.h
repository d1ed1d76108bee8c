#pragma once

#include "forms/xfa/dom/script/object.h"

class XFAAppModelImpl;

// A script makes a text of any length with one word. A letter may take some kilobytes to be laid
// out, and who runs out of memory there loses what he has entered. So the long texts that scripts
// put into one document have a limit together. Raises an engine error for one that goes beyond it.
void RequireRoomForScriptText(
    XFAObjectImpl& object, const xqString& member, const XFAScriptValue& value);
void ForgetScriptTexts(const XFAAppModelImpl& gone);
