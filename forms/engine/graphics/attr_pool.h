#pragma once

#include "forms/engine/graphics/attributes.h"

#include <cstddef>
#include <memory>
#include <vector>

class xqGfxEnv;

// Shares equal attributes among all who draw in an environment. It owns them; whoever gets one
// releases it. Releasing what isn't here raises GraphicsError::notInPool.
class xqGfxAttrPool {
public:
    // The driver of the environment makes the attributes. Null for plain ones.
    void setEnv(xqGfxEnv* env) { env_ = env; }

    const xqGfxLineAttr* getLineAttr(const xqGfxLineAttr& model);
    const xqGfxTextAttr* getTextAttr(const xqGfxTextAttr& model);
    bool addRefTextAttr(const xqGfxTextAttr* attribute); // false for one that isn't here
    void releaseLineAttr(const xqGfxLineAttr* attribute) { release(lineAttrs_, attribute); }
    void releaseTextAttr(const xqGfxTextAttr* attribute) { release(textAttrs_, attribute); }

private:
    template <class Attr> struct Shared {
        std::unique_ptr<Attr> attribute;
        std::size_t uses;
    };
    template <class Attr> using Subpool = std::vector<Shared<Attr>>;

    template <class Attr>
    const Attr* get(Subpool<Attr>& subpool, const Attr& model,
        std::unique_ptr<Attr> (xqGfxDriver::*create)(const Attr&) const);
    template <class Attr> static const Attr* find(Subpool<Attr>& subpool, const Attr& model);
    template <class Attr> static void release(Subpool<Attr>& subpool, const Attr* attribute);

    xqGfxEnv* env_ = nullptr;
    Subpool<xqGfxLineAttr> lineAttrs_;
    Subpool<xqGfxTextAttr> textAttrs_;
};
