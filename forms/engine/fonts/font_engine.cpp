/*
 * Looks up the host's font interfaces by name through the core tool's framework procedure, and
 * binds them once into the table that Tpx() hands out.
 */
#include "forms/engine/fonts/font_engine.h"

#include "pellumo/api/core_tool.h"

namespace {

template <class Interface> const Interface* findInterface()
{
    return static_cast<const Interface*>(FindHostInterface(Interface::name));
}

}

const void* FindHostInterface(const char* name)
{
    const FrameworkLookup lookUp = CoreTool ? CoreTool.getFrameworkProc() : nullptr;
    return lookUp ? lookUp(name) : nullptr;
}

bool HasFontEngine()
{
    return findInterface<TpxBaseInterface>();
}

const TpxInterfaces& Tpx()
{
    // The references are bound at the first call and kept from then on, so CoreTool must be set
    // before it.
    static const TpxInterfaces interfaces{*findInterface<TpxBaseInterface>(),
        *findInterface<TpxFontDictInterface>(), *findInterface<TpxEncodingInterface>(),
        *findInterface<TpxFontInstanceInterface>(), *findInterface<TpxTranslatorInterface>(),
        *findInterface<TpxFontSetInterface>(), *findInterface<TpxNewTextInterface>(),
        *findInterface<TpxLayoutInterface>()};
    return interfaces;
}
