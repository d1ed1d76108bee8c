#pragma once

#include "forms/engine/shaping/types.h"

#include <cstddef>

namespace shaping {

class FenlixFont;
class IWRFontAccess;
class IWRFontCache;
class IWRFontInfo;
class IWRLockProvider;
class WRExtensions;

// Whoever a font context works for, asked for settings and extensions.
class IWRClient {
public:
    // Leaves the data alone when it has nothing to say.
    virtual void query(Tag domain, Tag key, void* data, std::size_t size) = 0;

protected:
    ~IWRClient() = default;
};

// The hub through which shaping reaches fonts. Lock provider and client may be null.
class IWRFontContext {
public:
    virtual ~IWRFontContext() = default;

    virtual IWRFontAccess* getFontAccess() = 0;
    virtual IWRFontInfo* getFontInfo() = 0;
    virtual IWRFontCache* getFontCache() = 0;
    virtual IWRLockProvider* getLockProvider() = 0;
    virtual IWRClient* getClient() = 0;
    virtual WRExtensions& getExtensions() = 0;
};

// Null until the library is started.
IWRFontContext* WRGetFontContext();

class WRFontContextComponent {
public:
    virtual ~WRFontContextComponent() = default;

    IWRFontContext* getFontContext() const { return context_; }
    void setFontContext(IWRFontContext* context) { context_ = context; }
    IWRClient* getClient() const { return context_ ? context_->getClient() : nullptr; }

private:
    IWRFontContext* context_ = nullptr;
};

class IWRLockProvider : public WRFontContextComponent {
public:
    using Handle = std::uint64_t;

    // The label says who waits.
    virtual Handle createLock() = 0;
    virtual void destroyLock(Handle) = 0;
    virtual void lock(Handle, const char* label) = 0;
    virtual void unlock(Handle) = 0;
    virtual Handle createSharedLock() = 0;
    virtual void destroySharedLock(Handle) = 0;
    virtual void lockShared(Handle, const char* label) = 0;
    virtual void unlockShared(Handle) = 0;
    virtual void lockExclusive(Handle, const char* label) = 0;
    virtual void unlockExclusive(Handle) = 0;
};

// What is known of a font beyond its glyphs. What finds a font gives null for none.
class IWRFontInfo : public WRFontContextComponent {
public:
    virtual ScriptCode getScript(FontID) = 0;
    virtual int getCodePage(FontID) = 0;
    virtual FontID findFontForScript(ScriptCode) = 0;
    virtual FontID findFontForCodePage(int codePage) = 0;
    virtual FontID getDefaultFontForScript(ScriptCode) = 0;
    // Such a font gets its word spaces like any other character.
    virtual bool getExtensionFlag2(FontID) { return false; }
    virtual bool fontSupportsScript(FenlixFont&, ScriptCode) = 0;
};

class IWRFontCache : public WRFontContextComponent {
public:
    // Null for a font that isn't known. The font lives at least until `unlockFonts`.
    virtual FenlixFont* GetFont(FontID) = 0;
    virtual void lockFonts() = 0;
    virtual void unlockFonts() = 0;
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

}
