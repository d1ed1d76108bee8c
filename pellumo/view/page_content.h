#pragma once

#include "pellumo/api/paper_pages.h"
#include "pellumo/graphics/port/port.h"

namespace pellumo::view {

void registerPageContentProvider(const PageContentProvider* provider);
void unregisterPageContentProvider(const PageContentProvider* provider);

// Null ends it.
void setPaperPages(const PaperPages* pages);
const PaperPages* findPaperPages(PDDoc document); // or null

// Whoever draws the page, which has no content of its own; or null.
const PageContentProvider* findPageContentProvider(PDPage page);

// Has a part of the page drawn, given in page space. The matrix leads from there to the port.
void drawPageContent(const PageContentProvider& provider, PDPage page, const FixedRect& part,
    const TOQMatrix& matrix, PageContentProvider::Flags flags, graphics::InkSink sink);

}
