#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <functional>

// A copy in a temporary file, which stands in a folder of its own. The folder goes with the holder,
// and with it whatever was put there.
//
// The name is that of the file alone, "Untitled.pdf" when it is empty; one that could lead out of
// the folder is refused. All three return 0 or the host's error, and then the holder keeps what it
// has.
class TempFilePath {
public:
    TempFilePath() = default;
    TempFilePath(TempFilePath&& other) noexcept = default;
    TempFilePath& operator=(TempFilePath&& other) noexcept;
    ~TempFilePath();

    const CAS::Path& path() const { return file_; }

    std::int32_t saveDoc(PDDoc document, const CAS::Text& name);
    std::int32_t saveStream(ByteStream stream, const CAS::Text& name);
    std::int32_t createEmpty(const CAS::Text& name);

private:
    std::int32_t make(const CAS::Text& name, const std::function<void(const CAS::Path&)>& write);

    CAS::Path folder_;
    CAS::Path file_;
};

// A place for a file in a new folder; there is no file yet. The name is the part of the text behind
// its last slash. No path when there is no usable name or no folder can be made.
CAS::Path MakeScratchFile(const CAS::Text& nameText);
// Removes the file and its folder.
void RemoveScratchFile(const CAS::Path& path);

// Makes the file anew, with the rest of the stream. False unless all of it was written.
bool CopyStreamToFile(ByteStream stream, const CAS::Path& path);

// Removes a folder and all that is in it; of a link the link alone. False when the folder is still
// there.
bool RemoveFolderTree(const CAS::Path& folder);
