/*
 * Keeps note of who draws pages in place of their own content, on screen or for paper, and has
 * them draw. The records are held by pointer and not copied, so they must live until they are
 * unregistered or replaced.
 */
#include "pellumo/view/page_content.h"

#include "pellumo/cos/objects.h"
#include "pellumo/fonts/counted.h"
#include "pellumo/model/model.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace pellumo::view {
namespace {

std::vector<const PageContentProvider*> providers;
const PaperPages* paperPages = nullptr;

}

void registerPageContentProvider(const PageContentProvider* provider)
{
    providers.push_back(provider);
}

void unregisterPageContentProvider(const PageContentProvider* provider)
{
    std::erase(providers, provider);
}

// There is room for one record; setting another replaces it.
void setPaperPages(const PaperPages* pages)
{
    paperPages = pages;
}

const PaperPages* findPaperPages(PDDoc document)
{
    return paperPages && paperPages->document == document ? paperPages : nullptr;
}

const PageContentProvider* findPageContentProvider(PDPage page)
{
    // A page with content of its own is not given to a provider, even if one is registered for its
    // document.
    if (cos::dictHasKey(model::getPageCosObj(page), "Contents"_atom))
        return nullptr;
    // Of several providers for one document, the one registered first is found.
    const auto found
        = std::ranges::find(providers, model::getPageDoc(page), &PageContentProvider::document);
    return found == providers.end() ? nullptr : *found;
}

void drawPageContent(const PageContentProvider& provider, PDPage page, const FixedRect& part,
    const TOQMatrix& matrix, PageContentProvider::Flags flags, graphics::InkSink sink)
{
    const fonts::Counted<graphics::PortRecord> port{
        new graphics::PortRecord{std::move(sink), matrix}};
    callOut([&] { provider.draw(page, port.get(), &part, flags, provider.clientData); });
}

}
