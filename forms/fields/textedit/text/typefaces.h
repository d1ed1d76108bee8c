#pragma once

#include "forms/engine/base/xq_string.h"

class xqFontService;

// Of families with commas between them, the first that there is a font of; the very first when
// there is none, or no service to ask.
xqString ChooseTypeface(const xqString& families, xqFontService* service);
