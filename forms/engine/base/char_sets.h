/*
 * Declares the shared converters and picks the little-endian ones for the platform's own UTF-16
 * and UTF-32, so those two inline functions fit only little-endian machines.
 */
#pragma once

#include "forms/engine/locale/char_converter.h"

#include <memory>

// The shared converters.
const xqCharConverter& GetLatin1Converter();
const xqCharConverter& GetUTF8Converter();
const xqCharConverter& GetUTF16LEConverter();
const xqCharConverter& GetUTF16BEConverter();
const xqCharConverter& GetUTF32LEConverter();
const xqCharConverter& GetUTF32BEConverter();
// In the byte order of this machine.
inline const xqCharConverter& GetPlatformUTF16Converter()
{
    return GetUTF16LEConverter();
}
inline const xqCharConverter& GetPlatformUTF32Converter()
{
    return GetUTF32LEConverter();
}
