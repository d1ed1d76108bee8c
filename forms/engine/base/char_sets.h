#pragma once

#include "forms/engine/locale/char_converter.h"

#include <memory>

// Makes converters by the name of a character set; itself it converts Latin-1.
const xqCharConverter& GetCharConverterService();
// Null brings the engine's own back.
void SetCharConverterService(const xqCharConverter* service);

// The shared converters.
const xqCharConverter& GetUTF8Converter();
const xqCharConverter& GetUTF16LEConverter();
const xqCharConverter& GetUTF16BEConverter();
const xqCharConverter& GetUTF32LEConverter();
const xqCharConverter& GetUTF32BEConverter();
// In the byte order of this machine.
inline const xqCharConverter& GetPlatformUTF16Converter() { return GetUTF16LEConverter(); }
inline const xqCharConverter& GetPlatformUTF32Converter() { return GetUTF32LEConverter(); }
