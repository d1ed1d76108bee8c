#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/graphics/port/port.h"

namespace pellumo::view {

void registerPageContentProvider(const PageContentProvider* provider);
void unregisterPageContentProvider(const PageContentProvider* provider);

// Whoever draws the pages of the document in place of what the file has for them; or null.
const PageContentProvider* findPageContentProvider(PDDoc document);

// Has a part of the page drawn, given in page space. The matrix leads from there to the port.
void drawPageContent(const PageContentProvider& provider, PDPage page, const FixedRect& part,
    const TOQMatrix& matrix, PageContentProvider::Flags flags, graphics::InkSink sink);

}
