/*
 * Defines the reasons for which the package library fails and the exceptions that carry them.
 * Callers can catch PackageException for all of them and tell them apart with getCode(), or catch
 * PackageIOException for trouble with files alone.
 */
#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>

namespace pkg {

// Why a call of the package library failed.
enum class PackageError : std::uint32_t {
    // The numbers are positions in the message table of package_exception.cpp. The gaps, such as
    // 17, have a text there, so they can't be closed up.
    shortHeader = 2,
    badDirectoryHeader = 3,
    shortName = 4,
    shortExtraField = 5,
    shortComment = 6,
    fileTooBig = 7,
    badLocalHeader = 8,
    tooManyEntries = 9,
    shortEndRecord = 10,
    noEndRecord = 11,
    shortZip64Locator = 12,
    badZip64Locator = 13,
    shortZip64EndRecord = 14,
    badZip64EndRecord = 15,
    splitPackage = 16,
    badLocalSizes = 18,
    notImplemented = 19,
    notAPackage = 20,
    entryNotFound = 21,
    badArgument = 22,
    unsupported = 23,
    illegalState = 24,
    directoryExists = 25,
    writeOnly = 26,
    deflateFailed = 27,
    notInUpdate = 28, // of properties that only an update may set
    writeFailed = 29,
    closingFailed = 30,
    inflateFailed = 31,
    compressionFailed = 32,
    updateInProgress = 35,
    updateNeedsWriting = 36,
    noUpdate = 37,
    conformanceViolation = 45,
    invalidMimeType = 46,
    missingMimeType = 47,
    noTempFile = 48,
    // Has to stay the highest, as the table's length is checked against it.
    systemError = 50,
};

// What the package library throws.
class PackageException : public std::runtime_error {
public:
    explicit PackageException(PackageError code);

    PackageError getCode() const { return code_; }

protected:
    // Protected, so that only derived classes can pair a code with a text of their own.
    PackageException(PackageError code, const std::string& message)
        : std::runtime_error(message)
        , code_(code)
    {
    }

private:
    PackageError code_;
};

// Reading or writing the package's file or a temporary one failed.
class PackageIOException : public PackageException {
public:
    using PackageException::PackageException;
    explicit PackageIOException(const std::string& message)
        : PackageException(PackageError::systemError, message)
    {
    }
};

}
