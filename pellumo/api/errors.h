#pragma once

#include <cstdint>

// The codes of host errors that callers know by their numbers.
enum HostError : std::int32_t {
    errGeneral = 1,
    errOutOfMemory = 2,
    errParentLoop = 4, // a field, or its page, that is its own parent
    errFailed = 0x40000001, // nobody says of what
    errBadParameter = 0x40000003,
    errBadForm = 0x40000004, // a loop or too deep a nesting in the form's field hierarchy
    errMissingLibrary = 0x40000007,
    errNotSupported = 0x40000009,
    errBadHeader = 0x20020001, // the file doesn't begin as PDF and FDF files do
    errNotPermitted = 0x20030028, // by the security of the document
    errNoTemplate = 0x20030038, // the page that is to be copied, or its file
    errUnreadableDoc = 0x4003000C,
    errCannotClose = 0x40060008, // the document, from where it was asked for

    // Language packages that are missing; the viewer offers them.
    errNoTraditionalChinese = 0x40030050,
    errNoSimplifiedChinese = 0x40030051,
    errNoKorean = 0x40030052,
    errNoJapanese = 0x40030053,
    errNoScriptSupport = 0x40030078, // of other complex scripts

    errFile = 0x400A0000, // with the file system's own code in its low 16 bits
};

enum FileError : std::int32_t {
    errFileRead = errFile | 0x07,
    errFileWrite = errFile | 0x08,
    errFilePosition = errFile | 0x09,
    errFileExists = errFile | 0x0A,
    errFileName = errFile | 0x0B,
    errFileDiskFull = errFile | 0x0C,
    errFileIsFolder = errFile | 0x0D,
    errFileInUse = errFile | 0x0E,
    errFolderNotEmpty = errFile | 0x0F,
    errFileNotFound = errFile | 0x11,
    errFileOpen = errFile | 0x12,
    errFileTooLarge = errFile | 0x19,
};
