/*
 * Swaps the host's resource context and restores the former one. The host holds the address of
 * own_, so nested objects must end in reverse order.
 */
#include "forms/host/resources/resource_context.h"

#include "forms/host/resources/plugin_bundle.h"
#include "pellumo/api/uitcore.h"

StKWTResourceContext::StKWTResourceContext()
    : StKWTResourceContext(ResourceContext{GetPluginResourceMap(), &PluginBundle()})
{
}

StKWTResourceContext::StKWTResourceContext(const ResourceContext& context)
    : saved_(UITCORE.getResourceContext())
    , own_(context)
{
    UITCORE.setResourceContext(&own_);
}

StKWTResourceContext::~StKWTResourceContext()
{
    UITCORE.setResourceContext(saved_);
}
