#pragma once

#include "pellumo/api/types.h"

class CAgg;

// Scripts move bytes as hexadecimal text, through the methods `read` and `write` of any object.

// An object of class "Stream". One that owns its stream closes it in the end; and then the file in
// its private data "ASFile", which is deleted if it also has "ASFileDELETE".
ScriptObject NewStreamObject(ScriptContext context, bool temporary, ByteStream stream, bool owned);
// A temporary one that shares the stream of the aggregate.
ScriptObject NewSharedStreamObject(ScriptContext context, const CAgg& stream);

// Reads from a Stream or through an object's `read`, and holds the object until the caller closes
// it. A `read` that throws or answers no string raises errGeneral.
ByteStream GetObjectReadStream(ScriptObject object);
