#pragma once

#include "forms/engine/shaping/types.h"

#include <cstddef>
#include <memory>

namespace shaping {

class FenlixFont;
class IWRFontAccess;
class IWRLockProvider;
class WRExtensions;
using IWRFontInfo = class WRDefaultFontInfoImpl;
using IWRFontCache = class WRFontCacheImpl;
using IWRFenlixPool = class WRFenlixPoolImpl;

// Whoever a font context works for, asked for settings and extensions.
class IWRClient {
public:
    // Leaves the data alone when it has nothing to say.
    virtual void query(Tag domain, Tag key, void* data, std::size_t size) = 0;

protected:
    ~IWRClient() = default;
};

// The hub through which shaping reaches fonts. Lock provider and client may be null.
class WRFontContextImpl {
public:
    WRFontContextImpl();
    WRFontContextImpl(const WRFontContextImpl&) = delete;
    ~WRFontContextImpl();

    // What is given stays the caller's. For null it takes the library's font access and lock
    // provider, and makes the other three.
    void init(IWRFontAccess* fontAccess, IWRFontInfo* fontInfo = nullptr,
        IWRFontCache* fontCache = nullptr, IWRFenlixPool* fenlixPool = nullptr,
        IWRLockProvider* lockProvider = nullptr);
    // Forgets all fonts and idle engines. With a rescan it learns of every font anew at once.
    void reset(bool rescanFonts);
    // Forgets one font, so that its id may mean another. The font access is asked nothing about it.
    void dropFont(FontID font);
    void terminate();

    IWRFontAccess* getFontAccess() const { return fontAccess_; }
    IWRFontInfo* getFontInfo() const { return fontInfo_; }
    IWRFontCache* getFontCache() const { return fontCache_; }
    IWRFenlixPool* getFenlixPool() const { return fenlixPool_; }
    IWRLockProvider* getLockProvider() const { return lockProvider_; }
    WRExtensions& getExtensions() const { return *extensions_; }
    IWRClient* getClient() const { return client_; }
    void setClient(IWRClient* client);

private:
    IWRFontAccess* fontAccess_ = nullptr;
    IWRFontInfo* fontInfo_ = nullptr;
    IWRFontCache* fontCache_ = nullptr;
    IWRFenlixPool* fenlixPool_ = nullptr;
    IWRLockProvider* lockProvider_ = nullptr;
    IWRClient* client_ = nullptr;
    std::unique_ptr<WRExtensions> extensions_;
    std::unique_ptr<IWRFontInfo> ownFontInfo_;
    std::unique_ptr<IWRFontCache> ownFontCache_;
    std::unique_ptr<IWRFenlixPool> ownFenlixPool_;
};

using IWRFontContext = WRFontContextImpl;

inline std::unique_ptr<IWRFontContext> WRCreateFontContext()
{
    return std::make_unique<WRFontContextImpl>();
}

// It reaches its siblings through its context, and may be asked for them once it has one.
class WRFontContextComponent {
public:
    virtual ~WRFontContextComponent() = default;

    IWRFontContext* getFontContext() const { return context_; }
    void setFontContext(IWRFontContext* context) { context_ = context; }

    IWRLockProvider* getLockProvider() const { return context_->getLockProvider(); }
    IWRFontAccess* getFontAccess() const { return context_->getFontAccess(); }
    IWRFontInfo* getFontInfo() const { return context_->getFontInfo(); }
    IWRFontCache* getFontCache() const { return context_->getFontCache(); }
    IWRFenlixPool* getFenlixPool() const { return context_->getFenlixPool(); }
    IWRClient* getClient() const { return context_->getClient(); }
    WRExtensions& getExtensions() const { return context_->getExtensions(); }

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

}
