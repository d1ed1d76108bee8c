#pragma once

#include "pellumo/api/types.h"

// The language of the user interface.
bool IsUILanguageJapanese();
bool IsUILanguageCJK(); // Chinese, Japanese or Korean
Fixed GetDefaultTextSizeForUILanguage(); // of field text, in points
