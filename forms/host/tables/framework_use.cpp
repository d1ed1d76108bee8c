/*
 * Tests the host's table before calling through it. A negative answer about the workflow service
 * is kept too.
 */
#include "forms/host/tables/framework_use.h"

#include "pellumo/api/core_tool.h"

bool NEFStart()
{
    return CoreTool && CoreTool.getFrameworkProc();
}

bool IsWorkflowServiceAvailable()
{
    static const bool available = NEFStart() && CoreTool.queryServiceSupport();
    return available;
}
