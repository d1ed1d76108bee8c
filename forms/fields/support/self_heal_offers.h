#pragma once

#include "pellumo/api/types.h"

namespace CAS {
class Text;
}

// A host that lacks the fonts or the input method of a language can install them. A document asks
// for each at most once while it is open.

// Whether a host error stands for a missing language. The code then becomes the kind that the
// offers take.
bool DecodeSelfHealError(std::int32_t& code);

// "%sPACKAGE%" in the message becomes the name of what is missing.
void OfferSelfHealLanguageSupport(ViewDoc view, std::int32_t kind, const CAS::Text& message);
void OfferSelfHealDataEntry(ViewDoc view, std::int32_t kind);
