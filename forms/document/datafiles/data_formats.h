#pragma once

#include "forms/host/files/path.h"

#include <cstdint>
#include <string_view>

// What kind of data a file or an answer holds. Names are not trusted: the first bytes decide.

// One bit each, so that dialogs can offer several.
enum DataFormat : std::uint32_t {
    formatUnknown = 0,
    formatPDF = 0x1,
    formatFDF = 0x2,
    formatXFDF = 0x4,
    formatTabText = 0x8,
    formatXDP = 0x10,
    formatXFD = 0x20,
    formatXML = 0x40,
    formatPackage = 0x80,
    formatFormDesign = 0x100, // a package that holds the design of a form
};

// How much of its start tells what data is.
inline constexpr std::size_t sniffedBytes = 499;

// Tab-delimited text and XFD are never recognised.
DataFormat SniffDataKind(std::string_view bytes);
// Unknown, too, for what can't be read and for files that are not on this machine.
DataFormat SniffDataFile(const CAS::Path& path);

// By what the host calls it, in letters of any case.
bool IsFileOfKind(const CAS::Path& path, const char* kind);

// http:, https:, ftp: or file:, in small letters.
bool IsFetchableURL(std::string_view text);
