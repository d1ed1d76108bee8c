#include "pellumo/graphics/painting_library.h"

#include "pellumo/core/errors.h"
#include "pellumo/support/apart.h"
#include "pellumo/support/support.h"

#include <dlfcn.h>
#include <utility>

namespace pellumo::graphics {

const PaintingLibrary& paintingLibrary()
{
    static const PaintingLibrary loaded = [] {
        // It brings Cairo along.
        void* library = dlopen("libpoppler-glib.so.8", RTLD_NOW | RTLD_LOCAL);
        if (!library)
            raiseError(errMissingLibrary, dlerror());
        PaintingLibrary functions{};
#define FUNCTION(name)                                                                             \
    functions.name = reinterpret_cast<decltype(functions.name)>(dlsym(library, #name));            \
    if (!functions.name)                                                                           \
        raiseError(errMissingLibrary, dlerror());
        PAINTING_FUNCTIONS(FUNCTION)
#undef FUNCTION
        return functions;
    }();
    return loaded;
}

std::string paintApart(const std::function<std::string()>& paint)
{
    std::optional<std::string> painted = support::runApart(timeForAPage, paint);
    if (!painted)
        raiseError(support::registerErrorString(4, "A page takes too long to be drawn."));
    return std::move(*painted);
}

}
