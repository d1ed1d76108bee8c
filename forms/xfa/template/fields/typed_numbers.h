#pragma once

#include "forms/engine/base/xq_string.h"

class XFAFieldImpl;

// The canonical form of a number as the field's language writes it, with or without groups and a
// currency sign, whatever pictures the field has. Empty for another text, and for a field of
// another type.
xqString ReadXFATypedNumber(XFAFieldImpl& field, const xqString& text);
