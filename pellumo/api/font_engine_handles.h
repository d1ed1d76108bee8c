/*
 * Gives each kind of engine object its own pointer type, so a font can't pass for an encoding, yet
 * all convert to TpxObject for counting.
 */
#pragma once

// The objects of the font engine, which TpxBaseInterface counts. Only the host looks inside.
struct TpxObjectRecord {
    // Lets a delete through a TpxObject destroy the whole derived record.
    virtual ~TpxObjectRecord() = default;
    // Starts with the maker's own reference, so a new object already needs one Release.
    int references = 1;
};
struct TpxFontRecord : TpxObjectRecord { };
struct TpxFontSetRecord : TpxObjectRecord { };
struct TpxEncodingRecord : TpxObjectRecord { };
struct TpxCMapRecord : TpxObjectRecord { };
struct TpxInstanceRecord : TpxObjectRecord { };
struct TpxTranslatorRecord : TpxObjectRecord { };
struct TpxTextRecord : TpxObjectRecord { };

using TpxObject = TpxObjectRecord*;
using TpxFont = TpxFontRecord*;
using TpxFontSet = TpxFontSetRecord*;
using TpxEncoding = TpxEncodingRecord*;
using TpxCMap = TpxCMapRecord*;
using TpxInstance = TpxInstanceRecord*;
using TpxTranslator = TpxTranslatorRecord*;
using TpxText = TpxTextRecord*;
