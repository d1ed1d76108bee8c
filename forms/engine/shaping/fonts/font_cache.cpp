/*
 * Keeps one shaping font per client font, and a stock of idle engines. A lookup searches under a
 * shared lock first, and makes a missing font under the exclusive one. A second lock tells whether
 * fonts are in use: users hold it shared from lockFonts to unlockFonts, and whoever removes fonts
 * takes it exclusively. The engines have a lock of their own, and change owners between pool and
 * user.
 */
#include "forms/engine/shaping/fonts/font_cache.h"

#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fenlix/fonts/opentype_font.h"
#include "forms/engine/shaping/fenlix/fonts/platform_fonts.h"
#include "forms/engine/shaping/fonts/containers/wide_string.h"
#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/fonts/font_info.h"

#include <mutex>
#include <shared_mutex>

namespace shaping {

namespace {

bool isWindowsTrueType(IWRFontAccess& access, FontID id)
{
    if (access.getFontTechnology(id) != trueTypeTechnology
        || access.getFontFileKind(id) != fontInFile)
        return false;
    const WRWideString path(access.getFontFilePath(id));
    return path.endsWith(U".TTF") || path.endsWith(U".ttf");
}

}

WRFontCacheImpl::WRFontCacheImpl(IWRLockProvider* locks)
    : listLock_(locks, "WRFontCacheImpl::GetFont")
    , useLock_(locks, "WRFontCacheImpl Invalidate")
{
}

WRFontCacheImpl::~WRFontCacheImpl() = default;

FenlixFont* WRFontCacheImpl::GetFont(FontID id)
{
    if (!id)
        return nullptr;
    {
        const std::shared_lock reading(listLock_);
        if (const auto known = fonts_.find(id); known != fonts_.end())
            return known->second.get();
    }
    const std::unique_lock writing(listLock_);
    // Another thread may have added the font between the two locks, so it is looked up again.
    auto font = fonts_.find(id);
    if (font == fonts_.end()) {
        std::unique_ptr<FenlixFont> made = makeFont(id);
        // The metrics are read before the font is stored, so that it is complete when others find
        // it.
        made->readMetrics(id);
        font = fonts_.emplace(id, std::move(made)).first;
    }
    return font->second.get();
}

std::unique_ptr<FenlixFont> WRFontCacheImpl::makeFont(FontID id) const
{
    IWRFontContext& context = *getFontContext();
    switch (getFontInfo()->getEncodingVariant(id)) {
    case EncodingVariant::cursiveCodes:
        if (isWindowsTrueType(*getFontAccess(), id))
            return std::make_unique<FenlixFontOMtWin>(context, singleByteCMapID);
        return std::make_unique<FenlixFontOMtMac>(context, singleByteCMapID);
    case EncodingVariant::codePage:
        return std::make_unique<FenlixFontMacCodePage>(context, getFontInfo()->getCodePage(id));
    default:
        return std::make_unique<FenlixFontOT>(context);
    }
}

void WRFontCacheImpl::Invalidate()
{
    // A thread that has called lockFonts must call unlockFonts before this, or it waits for
    // itself.
    const std::unique_lock alone(useLock_);
    fonts_.clear();
    for (const WRExtension& extension : getExtensions()) {
        InvalidatedMessage message;
        extension.send(message);
    }
}

void WRFontCacheImpl::dropFont(FontID id)
{
    const std::unique_lock alone(useLock_);
    // The locks are taken in the same order as by a user who calls GetFont after lockFonts; the
    // reverse could deadlock.
    const std::unique_lock writing(listLock_);
    fonts_.erase(id);
}

WRFenlixPoolImpl::WRFenlixPoolImpl(IWRLockProvider* locks)
    : lock_(locks, nullptr)
{
}

WRFenlixPoolImpl::~WRFenlixPoolImpl() = default;

std::unique_ptr<FenlixImpl> WRFenlixPoolImpl::acquireEngine()
{
    const std::lock_guard guard(lock_);
    // The engine released last goes out first. An empty pool makes a new one, so no caller waits
    // for an engine to come back.
    if (engines_.empty())
        return std::make_unique<FenlixImpl>();
    std::unique_ptr<FenlixImpl> engine = std::move(engines_.back());
    engines_.pop_back();
    return engine;
}

void WRFenlixPoolImpl::releaseEngine(std::unique_ptr<FenlixImpl> engine)
{
    const std::lock_guard guard(lock_);
    engines_.push_back(std::move(engine));
}

void WRFenlixPoolImpl::flush()
{
    const std::lock_guard guard(lock_);
    engines_.clear();
}

}
