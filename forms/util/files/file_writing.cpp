/*
 * Writes bytes through the host and raises its write error when the host took fewer than it was
 * given.
 */
#include "forms/util/files/file_writing.h"

#include "forms/host/files/replacement.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pelu_support.h"

void WriteAllBytes(CAS::File& file, std::string_view bytes)
{
    WriteAllBytes(file.handle(), bytes);
}

void WriteAllBytes(HostFile file, std::string_view bytes)
{
    // An empty text counts as written without a call, so its data pointer, which may be null,
    // stays here.
    if (!bytes.empty()
        && PeluSupport.writeFile(file, bytes.data(), static_cast<std::uint32_t>(bytes.size()))
            != bytes.size())
        raiseHostError(CAS::GetWriteError());
}

void WriteWholeFile(const CAS::Path& path, std::string_view bytes)
{
    CAS::File file;
    file.open(path, fileOpenWrite | fileOpenCreate);
    WriteAllBytes(file, bytes);
}
