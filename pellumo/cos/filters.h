#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::cos {

// The data of a stream as its Filter and DecodeParms say. Damaged data gives as much as can be
// decoded. False when a filter isn't known. Raises errDecodesTooLarge beyond maxDecodedBytes.
bool decodeStreamData(CosObj streamDictionary, std::string& data);

// The same for streams that share a limit: what the filters give is taken from `room`.
bool decodeStreamData(CosObj streamDictionary, std::string& data, std::size_t& room);

// The same the other way. FlateDecode without a predictor is the filter that is known.
bool encodeStreamData(CosObj streamDictionary, std::string& data);

std::string deflateBytes(const std::string& data);

}
