/*
 * Hands out one shared converter for each of six encodings, made when its function is first
 * called. The initialisation of a local static runs once even when threads arrive together, and
 * later calls return the same object, so callers may keep the reference.
 */
#include "forms/engine/base/char_sets.h"

// None of these is ever destroyed: text is converted until the process ends.

const xqCharConverter& GetLatin1Converter()
{
    static const auto& converter = *new xqCharConverter("ISO-8859-1");
    return converter;
}

const xqCharConverter& GetUTF8Converter()
{
    static const auto& converter = *new xqCharConverter("UTF8");
    return converter;
}

const xqCharConverter& GetUTF16LEConverter()
{
    static const auto& converter = *new xqCharConverter("UTF16LE");
    return converter;
}

const xqCharConverter& GetUTF16BEConverter()
{
    static const auto& converter = *new xqCharConverter("UTF16BE");
    return converter;
}

const xqCharConverter& GetUTF32LEConverter()
{
    static const auto& converter = *new xqCharConverter("UTF32LE");
    return converter;
}

const xqCharConverter& GetUTF32BEConverter()
{
    static const auto& converter = *new xqCharConverter("UTF32BE");
    return converter;
}
