#pragma once

#include "pellumo/api/page_text.h"

// Tells the host what stands on a page that is drawn live: captions and values, a run for each
// piece of a line in one font. False, and nothing is told, for any other page.
bool ProvideXFAPageText(PDPage page, TextFinder finder, PageTextCallback callback);
