/*
 * Wires font access, font info, font cache, engine pool and lock provider together, so that each
 * can reach the others through the context. init takes what it is given and makes the info, cache
 * and pool it lacks; reset and dropFont forget fonts, and terminate takes everything apart. The
 * own pointers hold just what was made here.
 */
#include "forms/engine/shaping/fonts/font_context.h"

#include "forms/engine/shaping/fenlix/extensions.h"
#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/fonts/font_cache.h"
#include "forms/engine/shaping/fonts/font_info.h"
#include "forms/engine/shaping/fonts/library.h"

namespace shaping {

WRFontContextImpl::WRFontContextImpl()
    : extensions_(std::make_unique<WRExtensions>())
{
    extensions_->setFontContext(this);
}

WRFontContextImpl::~WRFontContextImpl()
{
    terminate();
}

void WRFontContextImpl::init(IWRFontAccess* fontAccess, IWRFontInfo* fontInfo,
    IWRFontCache* fontCache, IWRFenlixPool* fenlixPool, IWRLockProvider* lockProvider)
{
    fontAccess_ = fontAccess ? fontAccess : WRGetFontAccess();
    // This comes before the components, whose locks are made with it.
    lockProvider_ = lockProvider ? lockProvider : WRGetLockProvider();
    const auto givenOrMade
        = [&]<class Component>(Component* given, std::unique_ptr<Component>& own) {
              // A given component also ends an own one left from an earlier init.
              own = given ? nullptr : std::make_unique<Component>(lockProvider_);
              return given ? given : own.get();
          };
    fontInfo_ = givenOrMade(fontInfo, ownFontInfo_);
    fontCache_ = givenOrMade(fontCache, ownFontCache_);
    fenlixPool_ = givenOrMade(fenlixPool, ownFenlixPool_);
    for (WRFontContextComponent* component : std::initializer_list<WRFontContextComponent*>{
             fenlixPool_, fontAccess_, fontInfo_, fontCache_, lockProvider_}) {
        if (component)
            component->setFontContext(this);
    }
}

void WRFontContextImpl::setClient(IWRClient* client)
{
    // The extensions go back to the client that they came from.
    extensions_->unloadExtensions();
    client_ = client;
    extensions_->loadExtensions();
    if (fontInfo_)
        fontInfo_->fontsChanged();
}

void WRFontContextImpl::reset(bool rescanFonts)
{
    // The cache tells the extensions that its fonts are gone, so this comes before they are
    // unloaded.
    if (fontCache_)
        fontCache_->Invalidate();
    if (fenlixPool_)
        fenlixPool_->flush();
    extensions_->unloadExtensions();
    extensions_->loadExtensions();
    if (fontInfo_)
        rescanFonts ? fontInfo_->rescanFonts() : fontInfo_->fontsChanged();
}

void WRFontContextImpl::dropFont(FontID font)
{
    // Both pointers must be set, so this may be called only between init and terminate.
    fontCache_->dropFont(font);
    fontInfo_->dropFont(font);
}

// May run twice, as the destructor calls it too; the pointers cleared here make the second run
// skip the components.
void WRFontContextImpl::terminate()
{
    if (fenlixPool_)
        fenlixPool_->flush();
    ownFontInfo_.reset();
    fontInfo_ = nullptr;
    if (fontCache_)
        fontCache_->Invalidate();
    ownFontCache_.reset();
    fontCache_ = nullptr;
    ownFenlixPool_.reset();
    fenlixPool_ = nullptr;
    extensions_->unloadExtensions();
    fontAccess_ = nullptr;
    lockProvider_ = nullptr;
}

}
