#pragma once

#include "forms/host/files/file.h"
#include "pellumo/api/errors.h"

#include <string_view>

inline constexpr std::int32_t errWriteFailed = errFile | 0x08;

// Raises a host error unless every byte went.
void WriteAllBytes(CAS::File& file, std::string_view bytes);
void WriteAllBytes(HostFile file, std::string_view bytes);
// Makes the file anew, with these bytes.
void WriteWholeFile(const CAS::Path& path, std::string_view bytes);
