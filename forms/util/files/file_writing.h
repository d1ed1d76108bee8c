#pragma once

#include "forms/host/files/file.h"
#include "pellumo/api/errors.h"

#include <string_view>

// Raises a host error unless every byte went.
void WriteAllBytes(CAS::File& file, std::string_view bytes);
void WriteAllBytes(HostFile file, std::string_view bytes);
// Makes the file anew, with these bytes.
void WriteWholeFile(const CAS::Path& path, std::string_view bytes);
