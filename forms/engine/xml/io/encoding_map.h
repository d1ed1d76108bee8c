#pragma once

#include <expat.h>

// For Expat: reads the character sets that it doesn't know with the engine's converters. False for
// those that nobody knows.
bool MapUnknownEncoding(const char* name, XML_Encoding& encoding);
