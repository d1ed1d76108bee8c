/*
 * Builds the text of an exception by using its error code as an index into a table of messages.
 * The table therefore has to follow the numbers of PackageError, with a text for each number from
 * 0 on, also where the enumeration has no name for it.
 */
#include "forms/package/package_exception.h"

#include <array>

namespace pkg {
namespace {

// The position is the code: notAPackage is 20 and finds "Not a Valid Package file".
constexpr std::array messages{
    "NONE",
    "Out of Memory",
    "Couldn't read all bytes of CDH",
    "Bad CDH signature",
    "Could not read file name",
    "Could not read extra field",
    "Could not read file comment",
    "file size too big",
    "Bad LFH signature",
    "Too many CD entries",
    "Could not read ECD",
    "Could not find ECD",
    "Could not read Zip64 ECDL",
    "Bad Zip64 ECDL signature",
    "Could not read Zip64 ECD",
    "Bad Zip64 ECD signature",
    "Detected a Split Zip file",
    "Package already open",
    "Bad LFH size value",
    "NOT Implemented",
    "Not a Valid Package file",
    "Package Entry not found",
    "Client Error Bad Argument",
    "Client Error Unsupported Operation",
    "Package in Illegal State",
    "Directory Already Exists",
    "Package Open Write-Only",
    "Write DEFLATE Operation FAILED",
    "Package not in update",
    "Error Writing File",
    "Error Closing Package File",
    "Error Decompressing File",
    "Error Compressing File",
    "Open mode is input only",
    "Open mode is invalid",
    "Update already in progress",
    "Update requires write",
    "Update not in progress",
    "Error Opening File",
    "Error Opening Temp File",
    "Error Reading File",
    "Error Seeking",
    "Error Telling",
    "Error Flushing",
    "Error Truncating",
    "Conformance Violation",
    "Invalid mimetype file",
    "Missing mimetype file",
    "Error Creating Temp File",
    "Error Deleting Temp File",
    "UNKNOWN Error Code",
};
// This compares only the count, 51 texts for the codes 0 to 50. Two texts in the wrong order would
// still compile.
static_assert(messages.size() == static_cast<std::size_t>(PackageError::systemError) + 1);

}

// The index isn't checked, so the code has to be within the table.
PackageException::PackageException(PackageError code)
    : PackageException(code,
        std::string("PKGLIB SAMPLE ERROR MESSAGE: ") + messages[static_cast<std::size_t>(code)])
{
}

}
