#pragma once

#include "forms/engine/shaping/fonts/font_context.h"

// What the shaping library has once in a process.
namespace shaping {

class WRWideString;

enum class LibraryResult {
    success = 0,
    otherAllocator = 15,
    noAllocator,
    otherParameters,
    alreadyStarted, // and counted
    notStarted,
    stillRunning, // for others
};

// What the library's own containers take their memory from.
struct WRAllocatorRecord {
    void* (*allocateProc)(std::size_t size, void* clientData);
    void (*releaseProc)(void* block, void* clientData);
    void* clientData;

    bool operator==(const WRAllocatorRecord&) const = default;
};

// The first one stays. Null is the standard allocator, or the one that is installed.
LibraryResult WRSetAllocator(const WRAllocatorRecord* record);
const WRAllocatorRecord& WRGetAllocator();
void* WRAlloc(std::size_t size); // null when it fails
void WRFree(void* block);
// When it fails the old block stays.
void* WRRealloc(void* block, std::size_t newSize, std::size_t oldSize);

struct WRStartParameters {
    std::uint16_t first = 0;
    std::uint16_t textFace = 0; // 1 prefers fonts without serifs

    bool operator==(const WRStartParameters&) const = default;
};

// Calls nest. The paths are those of the font database, and may be null.
LibraryResult WRStartUp(
    const WRWideString* mainPath, const WRWideString* secondPath, WRStartParameters parameters);
LibraryResult WRShutDown();
WRStartParameters WRGetStartParameters();

// The font access and lock provider of the first context serve all that have none of their own.
// Null takes all three back.
void WRSetFontContext(IWRFontContext* context);
// Null without.
IWRFontContext* WRGetFontContext();
IWRFontAccess* WRGetFontAccess();
IWRLockProvider* WRGetLockProvider();
IWRFontInfo* WRGetFontInfo();

}
