#pragma once

#include "pellumo/api/font_engine.h"

#include <utility>

// The interfaces of the host's font engine: `Tpx().fontDict.GetFontName(font)`.
struct TpxInterfaces {
    const TpxBaseInterface& base;
    const TpxFontDictInterface& fontDict;
    const TpxEncodingInterface& encoding;
    const TpxFontInstanceInterface& instance;
    const TpxTranslatorInterface& translator;
    const TpxFontSetInterface& fontSet;
    const TpxNewTextInterface& newText;
    const TpxLayoutInterface& layout;
};

// Null when the host hasn't it.
const void* FindHostInterface(const char* name);

bool HasFontEngine();
// For whoever has a handle of the engine, or has asked HasFontEngine.
const TpxInterfaces& Tpx();

// Holds one reference of an object of the font engine, and stands for its handle.
template <class Handle> class TpxRef {
public:
    TpxRef() = default;
    // Takes over the reference that came with the handle.
    static TpxRef adopt(Handle handle)
    {
        TpxRef held;
        held.handle_ = handle;
        return held;
    }
    // A reference of its own to a handle that is lent.
    static TpxRef share(Handle handle)
    {
        if (handle)
            Tpx().base.AddRef(handle);
        return adopt(handle);
    }
    TpxRef(const TpxRef& other)
        : TpxRef(share(other.handle_))
    {
    }
    TpxRef(TpxRef&& other) noexcept
        : handle_(std::exchange(other.handle_, nullptr))
    {
    }
    TpxRef& operator=(TpxRef other) noexcept
    {
        std::swap(handle_, other.handle_);
        return *this;
    }
    ~TpxRef()
    {
        if (handle_)
            Tpx().base.Release(handle_);
    }

    Handle get() const noexcept { return handle_; }
    operator Handle() const noexcept { return handle_; }

private:
    Handle handle_ = nullptr;
};

template <class Handle> TpxRef<Handle> AdoptTpx(Handle handle)
{
    return TpxRef<Handle>::adopt(handle);
}
