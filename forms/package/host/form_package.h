#pragma once

#include "forms/host/files/path.h"
#include "forms/package/package.h"

#include <memory>
#include <string_view>

// Forms that are a PDF document and a package at once: the package holds the design.

// Opens the package for reading. Null when there is none or it is damaged.
std::shared_ptr<pkg::zip::ZipPackage> OpenHostPackage(const CAS::Path& path);

// A new temporary file with all that the entry holds, for the caller to remove. No path when there
// is no such file in the package or it can't be had whole. Raises errDecodesTooLarge.
CAS::Path ExtractPackageEntryToTempFile(pkg::zip::ZipPackage& package, std::string_view entryPath);
