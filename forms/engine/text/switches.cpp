/*
 * Reads each switch from CoreTool at its first call and keeps the answer in a function-local
 * static, even one given while CoreTool is unset.
 */
#include "forms/engine/text/switches.h"

#include "pellumo/api/core_tool.h"

namespace {

bool readSwitch(const char* key)
{
    return !CoreTool || CoreTool.isBehaviorSwitchOn(key, true);
}

}

bool ListCompatibilitySwitch()
{
    static const bool isOn = readSwitch("3563962");
    return isOn;
}

bool TabCarrySwitch()
{
    static const bool isOn = readSwitch("3679438");
    return isOn;
}

bool HyphenationExceptionSwitch()
{
    static const bool isOn = readSwitch("4010081");
    return isOn;
}
