#pragma once

#include <expat.h>

// For Expat: reads the character sets that it doesn't know with the engine's converters.
int MapUnknownEncoding(void*, const char* name, XML_Encoding* encoding);
