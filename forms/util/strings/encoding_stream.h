#pragma once

#include "pellumo/api/types.h"

enum class StreamEncoding { base64 = 0, hexadecimal = 1 };

// A stream that gives the bytes of another one as text, in one line. Closing it also closes a
// source that it owns.
ByteStream NewEncodingStream(ByteStream source, StreamEncoding encoding, bool ownsSource);
