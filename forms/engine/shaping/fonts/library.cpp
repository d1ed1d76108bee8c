#include "forms/engine/shaping/fonts/library.h"

#include "forms/engine/shaping/fonts/font_database.h"
#include "forms/engine/shaping/fonts/keyboard_manager.h"

#include <cstdlib>
#include <cstring>

namespace shaping {

namespace {

constinit struct {
    WRAllocatorRecord allocator{[](std::size_t size, void*) { return std::malloc(size); },
        [](void* block, void*) { std::free(block); }, nullptr};
    bool hasAllocator = false;
    int starts = 0;
    WRStartParameters parameters;
    IWRFontContext* context = nullptr;
    IWRFontAccess* fontAccess = nullptr;
    IWRLockProvider* lockProvider = nullptr;
} library;

}

LibraryResult WRSetAllocator(const WRAllocatorRecord* record)
{
    if (library.hasAllocator && record && *record != library.allocator)
        return LibraryResult::otherAllocator;
    if (record)
        library.allocator = *record;
    library.hasAllocator = true;
    return LibraryResult::success;
}

const WRAllocatorRecord& WRGetAllocator()
{
    return library.allocator;
}

void* WRAlloc(std::size_t size)
{
    return library.allocator.allocateProc(size, library.allocator.clientData);
}

void WRFree(void* block)
{
    library.allocator.releaseProc(block, library.allocator.clientData);
}

void* WRRealloc(void* block, std::size_t newSize, std::size_t oldSize)
{
    void* moved = WRAlloc(newSize);
    if (block && moved) {
        std::memcpy(moved, block, std::min(newSize, oldSize));
        WRFree(block);
    }
    return moved;
}

LibraryResult WRStartUp(
    const WRWideString* mainPath, const WRWideString* secondPath, WRStartParameters parameters)
{
    if (!library.hasAllocator)
        return LibraryResult::noAllocator;
    if (library.starts > 0 && parameters != library.parameters)
        return LibraryResult::otherParameters;
    if (library.starts++ > 0)
        return LibraryResult::alreadyStarted;
    library.parameters = parameters;
    WRGetFontDatabase().setDatabasePaths(mainPath, secondPath);
    WRGetKeyboardMgr();
    return LibraryResult::success;
}

LibraryResult WRShutDown()
{
    if (library.starts == 0)
        return LibraryResult::notStarted;
    if (--library.starts > 0)
        return LibraryResult::stillRunning;
    WRDestroyFontDatabase();
    WRDestroyKeyboardMgr();
    return LibraryResult::success;
}

WRStartParameters WRGetStartParameters()
{
    return library.parameters;
}

void WRSetFontContext(IWRFontContext* context)
{
    library.context = context;
    if (!context || !library.fontAccess)
        library.fontAccess = context ? context->getFontAccess() : nullptr;
    if (!context || !library.lockProvider)
        library.lockProvider = context ? context->getLockProvider() : nullptr;
}

IWRFontContext* WRGetFontContext()
{
    return library.context;
}

IWRFontAccess* WRGetFontAccess()
{
    return library.fontAccess;
}

IWRLockProvider* WRGetLockProvider()
{
    return library.lockProvider;
}

IWRFontInfo* WRGetFontInfo()
{
    return library.context ? library.context->getFontInfo() : nullptr;
}

}
