#pragma once

#include "pellumo/api/table.h"

// PDF objects.
//
// An object belongs to its document and lives as long as that; nobody frees handles. An indirect
// object has one handle, however it is reached, and so have the dictionaries, arrays and strings
// that are written directly into another object. A reference reads as the object it names, and what
// is missing as the null object: an absent key, an item past the end, a destroyed object. A null
// handle is taken for the null object too.
//
// The typed getters raise errBadParameter for an object of another kind, except that getFixed takes
// integers. Dictionary entries work on the dictionary of a stream as well.
//
// Making or changing an object marks its document as modified; setDocDirty puts the mark back.
// An object of one document can't be stored in another: copyObject first.
//
// What a single entry does beyond its name stands above it in entries/Cos.def.

enum class CosKind : std::int32_t {
    null,
    integer,
    fixed, // every number with a fraction
    boolean,
    name,
    string,
    dictionary,
    array,
    stream,
};

// What openStreamData reads. Both stored forms are the bytes as the filters left them, decrypted.
enum class CosData : std::int32_t { stored = 0, storedWhole = 1, decoded = 2 };

// Called for each entry; false ends the walk. The key is a name object, or the null object when the
// container is an array.
using CosEntryVisitor = bool (*)(CosObj key, CosObj value, void* clientData);

struct CosOpenParams {
    std::uint64_t size = sizeof(CosOpenParams);
    std::uint32_t repair = 1;
    FileSystem fileSystem = nullptr;
    Path path = nullptr;
    const char* header = nullptr; // what the file begins with; null for a PDF
};
static_assert(sizeof(CosOpenParams) == 40);

#define PELU_TABLE Cos
#include "pellumo/api/declare_table.h"
