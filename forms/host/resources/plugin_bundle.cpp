/*
 * Finds the bundle by the address of a function inside it and opens its resource map, each once.
 */
#include "forms/host/resources/plugin_bundle.h"

#include "system/bundle.h"

const os::Bundle& PluginBundle()
{
    static const os::Bundle& bundle = os::bundleOf(reinterpret_cast<const void*>(&PluginBundle));
    return bundle;
}

std::uint32_t GetPluginResourceMap()
{
    static const std::uint32_t map = os::openResourceMap(PluginBundle());
    return map;
}
