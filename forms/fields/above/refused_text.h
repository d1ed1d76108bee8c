#pragma once

#include "pellumo/api/types.h"

namespace CAS {
class Text;
}

// Tells the person that the field doesn't take a number of that length, or one with decimals, and
// leads him back to it. forms/document/pageview/ answers.
void RefuseLongNumber(ViewDoc view, PDAnnot annotation, const CAS::Text& text);
void RefuseFraction(ViewDoc view, PDAnnot annotation, const CAS::Text& text);
