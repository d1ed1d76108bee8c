/*
 * Hands out one shared object for all models that compare equal, and counts its users. A get looks
 * for the model first, then lets the driver make an attribute and looks again for what was made;
 * only then does it add an entry. Each get or successful addRefTextAttr needs one release, and the
 * last one destroys the attribute.
 */
#include "forms/engine/graphics/attr_pool.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/graphics/env.h"
#include "forms/engine/graphics/graphics_error_ids.h"

#include <algorithm>

namespace {

template <class Subpool, class Attr> auto findEntry(Subpool& subpool, const Attr* attribute)
{
    return std::ranges::find_if(
        subpool, [&](const auto& entry) { return entry.attribute.get() == attribute; });
}

}

// The very object comes before one that equals it.
template <class Attr> const Attr* xqGfxAttrPool::find(Subpool<Attr>& subpool, const Attr& model)
{
    auto found = findEntry(subpool, &model);
    if (found == subpool.end())
        found = std::ranges::find_if(
            subpool, [&](const Shared<Attr>& entry) { return *entry.attribute == model; });
    if (found == subpool.end())
        return nullptr;
    // A find that succeeds is already a use, which the caller has to release.
    ++found->uses;
    return found->attribute.get();
}

template <class Attr>
const Attr* xqGfxAttrPool::get(Subpool<Attr>& subpool, const Attr& model,
    std::unique_ptr<Attr> (xqGfxDriver::*create)(const Attr&) const)
{
    if (const Attr* shared = find(subpool, model))
        return shared;
    std::unique_ptr<Attr> made;
    if (env_) {
        made = (xqGfxDrawing(*env_).driver().*create)(model);
        // What the driver makes may differ from the model and equal an entry that the model
        // didn't; `made` is then dropped.
        if (const Attr* shared = made ? find(subpool, *made) : nullptr)
            return shared;
    }
    if (!made)
        made = std::make_unique<Attr>(model);
    // Entries move when the vector grows, but the attribute behind the unique_ptr keeps its
    // address.
    return subpool.emplace_back(Shared<Attr>{std::move(made), 1}).attribute.get();
}

template <class Attr> void xqGfxAttrPool::release(Subpool<Attr>& subpool, const Attr* attribute)
{
    // Compares addresses only, so the attribute itself isn't read.
    const auto found = findEntry(subpool, attribute);
    if (found == subpool.end())
        ThrowEngineError(GraphicsError::notInPool);
    if (--found->uses == 0)
        subpool.erase(found);
}

const xqGfxLineAttr* xqGfxAttrPool::getLineAttr(const xqGfxLineAttr& model)
{
    return get(lineAttrs_, model, &xqGfxDriver::createLineAttr);
}

const xqGfxTextAttr* xqGfxAttrPool::getTextAttr(const xqGfxTextAttr& model)
{
    return get(textAttrs_, model, &xqGfxDriver::createTextAttr);
}

bool xqGfxAttrPool::addRefTextAttr(const xqGfxTextAttr* attribute)
{
    const auto found = findEntry(textAttrs_, attribute);
    if (found == textAttrs_.end())
        return false;
    ++found->uses;
    return true;
}

// The inline release functions of the header need these in other translation units, as the
// template's body is only here.
template void xqGfxAttrPool::release(Subpool<xqGfxLineAttr>&, const xqGfxLineAttr*);
template void xqGfxAttrPool::release(Subpool<xqGfxTextAttr>&, const xqGfxTextAttr*);
