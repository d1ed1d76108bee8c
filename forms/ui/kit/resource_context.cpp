/*
 * Puts a resource context of its own in place at the host while an object lives and then restores
 * the earlier one, so nested objects must end in reverse order.
 */
#include "forms/ui/kit/resource_context.h"

#include "forms/host/plugin_bundle.h"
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
