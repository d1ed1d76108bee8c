/*
 * Computes the MD5 of a file in pieces of 16 KB, so that a large file need not fit into memory.
 */
#include "forms/util/files/file_digest.h"

#include "forms/host/files/file.h"
#include "pellumo/api/pelu_support.h"

MD5Digest DigestFile(const CAS::Path& path)
{
    CAS::File file;
    file.open(path, fileOpenRead);
    MD5 digest;
    char piece[16384];
    while (const std::uint32_t count = file.read(piece, sizeof piece))
        digest.add({piece, count});
    return digest.finish();
}
