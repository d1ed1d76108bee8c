#pragma once

#include "pellumo/api/types.h"

namespace pellumo::content {

// The routines behind the entries of the same names.
PageContent acquirePageContent(PDPage page);
void releasePageContent(PDPage page);
void setContentFilters(PDPage page, Atom filter);
void setPageContent(PDPage page);

// Whoever acquires the page's content next gets what the page has.
void forgetPageContent(PDDoc document, CosObj page);

}
