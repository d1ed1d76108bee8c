#pragma once

#include "pellumo/view/accessibility.h"

namespace pellumo {

// A form that describes itself tells its parts by their upper edges. A caption that is a text of
// its own may then come behind its field, or with those of others: here each goes to its field.
void placeCaptions(view::AccessibleItem& document);

}
