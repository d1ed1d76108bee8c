/*
 * Looks up the host's graphics manager by interface name: HasGraphicsManager asks for the base
 * interface alone, while Toq fetches all four on its first call and keeps the references.
 */
#include "forms/document/xfa_output/toq/paint/port.h"

#include "forms/engine/fonts/font_engine.h"

namespace {

template <class Interface> const Interface* findInterface()
{
    return static_cast<const Interface*>(FindHostInterface(Interface::name));
}

}

bool HasGraphicsManager()
{
    return findInterface<TOQBaseInterface>();
}

const TOQInterfaces& Toq()
{
    static const TOQInterfaces interfaces{*findInterface<TOQBaseInterface>(),
        *findInterface<TOQPortInterface>(), *findInterface<TOQPaintInterface>(),
        *findInterface<TOQImageInterface>()};
    return interfaces;
}
