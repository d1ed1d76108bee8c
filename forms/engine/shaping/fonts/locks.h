#pragma once

#include "forms/engine/shaping/fonts/font_context.h"

// The locks of a provider, for the standard guards. Without a provider they do nothing.
namespace shaping {

class WRLock {
public:
    WRLock(IWRLockProvider* provider, const char* label)
        : provider_(provider)
        , handle_(provider ? provider->createLock() : 0)
        , label_(label)
    {
    }
    WRLock(const WRLock&) = delete;
    ~WRLock() { provider_ ? provider_->destroyLock(handle_) : void(); }

    void lock() { provider_ ? provider_->lock(handle_, label_) : void(); }
    void unlock() { provider_ ? provider_->unlock(handle_) : void(); }

private:
    IWRLockProvider* provider_;
    IWRLockProvider::Handle handle_;
    const char* label_;
};

class WRSharedLock {
public:
    WRSharedLock(IWRLockProvider* provider, const char* label)
        : provider_(provider)
        , handle_(provider ? provider->createSharedLock() : 0)
        , label_(label)
    {
    }
    WRSharedLock(const WRSharedLock&) = delete;
    ~WRSharedLock() { provider_ ? provider_->destroySharedLock(handle_) : void(); }

    bool isReal() const { return provider_; }
    void lock() { provider_ ? provider_->lockExclusive(handle_, label_) : void(); }
    void unlock() { provider_ ? provider_->unlockExclusive(handle_) : void(); }
    void lock_shared() { provider_ ? provider_->lockShared(handle_, label_) : void(); }
    void unlock_shared() { provider_ ? provider_->unlockShared(handle_) : void(); }

private:
    IWRLockProvider* provider_;
    IWRLockProvider::Handle handle_;
    const char* label_;
};

}
