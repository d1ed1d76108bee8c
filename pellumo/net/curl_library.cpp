#include "pellumo/net/curl_library.h"

#include "pellumo/core/errors.h"

#include <dlfcn.h>

namespace pellumo::net {
namespace {

CurlLibrary load()
{
    void* library = dlopen("libcurl.so.4", RTLD_NOW | RTLD_LOCAL);
    if (!library)
        raiseError(errMissingLibrary, dlerror());
    CurlLibrary functions{};
#define FUNCTION(name)                                                                             \
    functions.name = reinterpret_cast<decltype(functions.name)>(dlsym(library, "curl_" #name));    \
    if (!functions.name)                                                                           \
        raiseError(errMissingLibrary, dlerror());
    CURL_FUNCTIONS(FUNCTION)
#undef FUNCTION
    return functions;
}

}

const CurlLibrary& curl()
{
    static const CurlLibrary functions = load();
    return functions;
}

}
