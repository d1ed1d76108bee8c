#pragma once

#include "pellumo/api/types.h"

namespace CAS {
class Text;
}

// The button with which a form that is sent out comes back as a whole. It is hidden, and submits to
// this address until the distribution puts the real one in its place.
inline constexpr char submitButtonPlaceholderURL[] = "mailto:responses@example.invalid";

// Near the top right corner, as the first page has it. The name, which may be null, gets that of
// the new field. False when no button could be made.
bool AddDistributionSubmitButton(PDDoc document, std::int32_t pageIndex, CAS::Text* name);
