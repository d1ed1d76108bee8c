#pragma once

#include "forms/engine/text/attr/text_attr.h"

class xqTextContext;

// The width of the text unwrapped, however the attributes align it. The last three are those of the
// environment in which the form is laid out.
xqMeasurement MeasureTextWidth(const xqString& text, xqTextAttr attr, xqTextContext& context,
    const xqTextServicePair& services, xqTextLegacy legacy);
