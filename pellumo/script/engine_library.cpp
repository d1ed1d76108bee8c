#include "pellumo/script/engine_library.h"

#include "pellumo/core/errors.h"

#include <dlfcn.h>

namespace pellumo::script {
namespace {

bool loaded = false;

EngineLibrary load()
{
    void* library = dlopen("libjavascriptcoregtk-4.1.so.0", RTLD_NOW | RTLD_LOCAL);
    if (!library)
        pellumo::raiseError(errMissingLibrary, dlerror());
    EngineLibrary functions{};
#define FUNCTION(name)                                                                             \
    functions.name = reinterpret_cast<decltype(functions.name)>(dlsym(library, #name));            \
    if (!functions.name)                                                                           \
        pellumo::raiseError(errMissingLibrary, dlerror());
    ENGINE_FUNCTIONS(FUNCTION)
#undef FUNCTION
    loaded = true;
    return functions;
}

}

const EngineLibrary& js()
{
    static const EngineLibrary functions = load();
    return functions;
}

bool isEngineLoaded()
{
    return loaded;
}

}
