#pragma once

#include <string>
#include <string_view>

// The samples of a symbol, for the filter FlateDecode. They are mostly lines that repeat the one
// above, and blank margins. Only these are looked for: even zlib's quickest search takes several
// times as long as making the symbol does.
std::string DeflateSymbolImage(std::string_view samples, std::size_t lineBytes);
