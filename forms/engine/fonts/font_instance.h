#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/engine/base/objects.h"

// A font of the engine at a size.
class xqFontInstanceImpl : public xqObjImpl { };
using xqFontInstance = xqRef<xqFontInstanceImpl>;

// Finds the fonts of a document.
class xqFontService;

// What text is drawn in that names no font; null when the service has none.
xqFontInstance DefaultFontInstance(const xqFontService& service, const xqMeasurement& size);
