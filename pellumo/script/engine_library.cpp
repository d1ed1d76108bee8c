#include "pellumo/script/engine_library.h"

#include "pellumo/core/errors.h"
#include "system/engine_promises.h"

#include <cstdlib>
#include <dlfcn.h>
#include <semaphore>
#include <sys/mman.h>
#include <system_error>
#include <thread>
#include <vector>

namespace pellumo::script {
namespace {

bool loaded = false;

// The engine sets both aside when it starts, and aborts the process where it doesn't get them.
void requireRoom()
{
    constexpr std::size_t addressSpace = std::size_t{5632} << 20;
    void* const room = mmap(nullptr, addressSpace, PROT_READ | PROT_WRITE,
        MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (room == MAP_FAILED)
        pellumo::raiseError(errOutOfMemory, "scripts need 6 GB of address space");
    munmap(room, addressSpace);

    constexpr std::ptrdiff_t threadCount = 6;
    std::counting_semaphore<threadCount> end{0};
    std::vector<std::jthread> threads;
    try {
        while (threads.size() < threadCount)
            threads.emplace_back([&end] { end.acquire(); });
    } catch (const std::system_error&) {
    }
    end.release(static_cast<std::ptrdiff_t>(threads.size()));
    if (threads.size() < threadCount)
        pellumo::raiseError(errOutOfMemory, "scripts need 7 threads");
}

EngineLibrary load()
{
    requireRoom();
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
    os::EnginePromises::enqueue = dlsym(library, os::EnginePromises::nameOfEnqueue);
    // The engine reads its options when it is first used. A function that ended with a call would
    // leave no trace of having made it, and so pass for its own caller: see isCalledByConsole().
    setenv("JSC_useTailCalls", "false", 1);
    functions.JSStringRelease(functions.JSStringCreateWithCharacters(nullptr, 0));
    unsetenv("JSC_useTailCalls");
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
