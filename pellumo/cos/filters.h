#pragma once

#include "pellumo/api/types.h"

#include <functional>
#include <string>
#include <string_view>

namespace pellumo::cos {

bool hasFilter(CosObj streamDictionary);

// The data of a stream as its Filter and DecodeParms say. Damaged data gives as much as can be
// decoded. False when a filter isn't known. Raises errDecodesTooLarge beyond maxDecodedBytes.
bool decodeStreamData(CosObj streamDictionary, std::string& data);

// The same for streams that share a limit: what the filters give is taken from `room`. `isSound`
// becomes false for deflated data that are damaged, and is left alone otherwise.
bool decodeStreamData(
    CosObj streamDictionary, std::string& data, std::size_t& room, bool* isSound = nullptr);

// Has `take` see one row after the other of a picture whose data are too large to be decoded as a
// whole, as far as they go. False for filters other than FlateDecode, and for rows that are longer
// than maxRowBytes. Raises errDecodesTooLarge when it takes too long.
bool decodeRows(CosObj streamDictionary, const std::string& data, std::size_t rowLength,
    const std::function<void(std::string_view row)>& take);

// The same the other way. FlateDecode without a predictor is the filter that is known.
bool encodeStreamData(CosObj streamDictionary, std::string& data);

std::string deflateBytes(const std::string& data);

}
