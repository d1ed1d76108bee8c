#pragma once

#include "forms/host/files/file.h"

#include <memory>

// A file of form data, shared by all who still need it. A temporary one goes with the last of them.
using DataFile = std::shared_ptr<const CAS::Path>;

DataFile ShareLastingFile(CAS::Path path); // one that is somebody else's
DataFile ShareTempFile(CAS::Path path); // at a path of PeluSupport.getTempPath
DataFile ShareScratchFile(CAS::Path path); // of MakeScratchFile or MakeTempDataFilePath
DataFile NewTempFile(); // a place for one; raises errFileOpen

// Keeps the file until the plug-in is unloaded, which calls the second.
void DeferTempFileDeletion(DataFile file);
void DeleteDeferredTempFiles();

// 0, or the host's error, of which the person has been told.
std::int32_t CopyFileWithAlert(const CAS::Path& source, const CAS::Path& target);
