#pragma once

#include "pellumo/api/table.h"

#include <cstddef>

// Memory, files, paths, byte streams, fixed-point numbers and function tables.
//
// A null file system means the default one everywhere. The forms in which createPath takes a path
// are named by atoms:
//   "Cstring"                   a path as the platform writes it
//   "POSIXPath"                 the same, in UTF-8
//   "DIPath"                    a device-independent path: "/volume/folder/file"
//   "DIPathWithASText"          the same as a HostText
//   "FolderPathName"            value: the Path of a folder; extra: the name of an item in it
//   "FolderPathNameWithASText"  the same with the name as a HostText
//   "CFURLRef"                  a file URL
// Strings are const char*. In device-independent paths "\" counts as "/". Relative ones start at
// the Path that `extra` names, when there is one: inside a folder, beside a file.

// What there is to know of a file or folder. The caller sets `size`.
struct FileInfo {
    std::uint64_t size = 80;
    std::uint16_t exists = 0;
    std::uint16_t kind = 0; // 0 file, 1 folder
    std::uint16_t isHidden = 0;
    std::uint16_t isReadOnly = 0;
    std::uint16_t hasCreationTime = 0;
    HostTimeRec creationTime;
    std::uint16_t hasModificationTime = 0;
    HostTimeRec modificationTime;
    std::uint64_t fileSize = 0;
    std::uint64_t reserved[2] = {};
};
static_assert(sizeof(FileInfo) == 80 && offsetof(FileInfo, kind) == 10
    && offsetof(FileInfo, isReadOnly) == 14 && offsetof(FileInfo, creationTime) == 18
    && offsetof(FileInfo, modificationTime) == 38 && offsetof(FileInfo, fileSize) == 56);

// How openFile opens a file; the bits add up. `create` empties a file that is there already.
enum FileOpenMode : std::uint16_t {
    fileOpenRead = 1,
    fileOpenWrite = 2,
    fileOpenCreate = 4,
};

// What can be asked of a file system itself.
struct FileSystemRecord {
    std::uint64_t size = sizeof(FileSystemRecord);
    Atom name = Atom::none;
    // Whether two paths of this file system name the same item.
    bool (*isSameItem)(Path a, Path b) = nullptr;
    void* reserved[8] = {};
    // Moves the open file from one path to another. 0, or an error; an item at `target` stops it.
    std::int32_t (*moveFile)(MachineFile* file, Path source, Path target) = nullptr;
};
static_assert(offsetof(FileSystemRecord, moveFile) == 88);

// The routines behind a stream. Only `read` is required; all get the client data last.
struct StreamProcs {
    std::uint64_t size = sizeof(StreamProcs);
    std::uint32_t (*read)(void* buffer, std::uint32_t count, void* clientData) = nullptr;
    void (*destroy)(void* clientData) = nullptr;
    void (*setPosition)(std::uint32_t position, void* clientData) = nullptr;
    std::uint32_t (*getLength)(void* clientData) = nullptr;
    void* reserved = nullptr;
};
static_assert(sizeof(StreamProcs) == 48);

using StreamReadProc = std::uint32_t (*)(void* buffer, std::uint32_t count, void* clientData);
using StreamWriteProc = std::uint32_t (*)(const void* bytes, std::uint32_t count, void* clientData);

struct FunctionTableDescription {
    std::uint32_t size = 24;
    std::uint32_t entryCount = 0;
    std::uint32_t version = 0xFFFFFFFF; // that is, none
    const TableRoutine* routines = nullptr; // for entry 1 onwards; null leaves the entries empty
};
static_assert(sizeof(FunctionTableDescription) == 24);

// Answers whoever asks for a table at a version; null when it has only older ones.
using TableServer = HostTable (*)(ExtensionID extension, std::uint32_t version);

struct UniqueId {
    std::uint8_t bytes[16] = {};
};

#define PELU_TABLE PeluSupport
#include "pellumo/api/declare_table.h"
