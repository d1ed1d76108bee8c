#pragma once

#include "pellumo/api/types.h"

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

// A few bytes of a damaged or hostile file can unfold to any length.
inline constexpr std::size_t maxStreamData = std::size_t{256} << 20;

// The decoded data of a PDF stream. Raises errOutOfMemory when there is more of it than `limit`.
std::string ReadStreamData(CosObj stream, std::size_t limit = maxStreamData);
// The same with the rest of a stream; nothing of a null one.
std::string ReadWholeStream(ByteStream stream, std::size_t limit = maxStreamData);

// Has `take` see the decoded data piece by piece, however much there is.
void ReadStreamInPieces(CosObj stream, const std::function<void(std::string_view piece)>& take);
