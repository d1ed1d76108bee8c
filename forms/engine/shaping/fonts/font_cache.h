#pragma once

#include "forms/engine/shaping/fonts/locks.h"

#include <unordered_map>
#include <vector>

namespace shaping {

class FenlixImpl;

// Keeps the font that shaping works with for each font of the client.
class WRFontCacheImpl : public WRFontContextComponent {
public:
    explicit WRFontCacheImpl(IWRLockProvider* locks);
    ~WRFontCacheImpl() override;

    // Null for null. The font lives at least until `unlockFonts`.
    FenlixFont* GetFont(FontID id);
    void lockFonts() { useLock_.lock_shared(); }
    void unlockFonts() { useLock_.unlock_shared(); }
    // These wait until no font is in use.
    void Invalidate();
    void dropFont(FontID id);

private:
    std::unique_ptr<FenlixFont> makeFont(FontID id) const;

    WRSharedLock listLock_;
    WRSharedLock useLock_;
    std::unordered_map<FontID, std::unique_ptr<FenlixFont>> fonts_;
};

class FontsInUse {
public:
    explicit FontsInUse(IWRFontCache& cache)
        : cache_(cache)
    {
        cache_.lockFonts();
    }
    FontsInUse(const FontsInUse&) = delete;
    ~FontsInUse() { cache_.unlockFonts(); }

private:
    IWRFontCache& cache_;
};

// Keeps idle engines, as they were left.
class WRFenlixPoolImpl : public WRFontContextComponent {
public:
    explicit WRFenlixPoolImpl(IWRLockProvider* locks);
    ~WRFenlixPoolImpl() override;

    std::unique_ptr<FenlixImpl> acquireEngine();
    void releaseEngine(std::unique_ptr<FenlixImpl> engine);
    void flush();

private:
    WRLock lock_;
    std::vector<std::unique_ptr<FenlixImpl>> engines_;
};

}
