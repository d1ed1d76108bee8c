#pragma once

#include "forms/host/files/file.h"

#include <memory>
#include <string_view>

// A file of form data, shared by all who still need it. A temporary one goes with the last of them.
using DataFile = std::shared_ptr<const CAS::Path>;

DataFile ShareLastingFile(CAS::Path path); // one that is somebody else's
DataFile ShareTempFile(CAS::Path path); // at a path of PeluSupport.getTempPath
DataFile ShareScratchFile(CAS::Path path); // of MakeScratchFile or MakeTempDataFilePath
DataFile NewTempFile(); // a place for one; raises errCannotOpenFile

// Keeps the file until the plug-in is unloaded, which calls the second.
void DeferTempFileDeletion(DataFile file);
void DeleteDeferredTempFiles();

// Raises a host error unless every byte went.
void WriteAllBytes(CAS::File& file, std::string_view bytes);
void WriteAllBytes(HostFile file, std::string_view bytes);
// Makes the file anew, with these bytes.
void WriteWholeFile(const CAS::Path& path, std::string_view bytes);

// 0, or the host's error, of which the person has been told.
std::int32_t CopyFileWithAlert(const CAS::Path& source, const CAS::Path& target);
