#pragma once

#include "pellumo/cos/files.h"

namespace pellumo::model {

// The flag of a save that does all but the writing: what is being signed waits for its signature.
inline constexpr std::uint16_t withoutFile = 0x800;

// Saves the document to a path, null for its own file, signed as cos::saveSigned does it. The
// callbacks of saves choose what goes into the file, as always, but nobody else is told: what
// listeners would change then comes too late.
bool saveSigned(
    PDDoc document, Path path, CosObj signature, std::size_t room, const cos::SignBytes& sign);

// An earlier revision, from the bytes with which the document's file begins: its objects alone, for
// the caller to close. Null when it can't be read.
CosDoc openRevision(PDDoc document, std::string bytes);

}
