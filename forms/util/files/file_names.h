#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <string>
#include <string_view>

struct FileInfo;

// As users see the path, from `base` on when that is in the same file system.
CAS::Text GetPathDisplayText(const CAS::Path& path, const CAS::Path& base = {});
// The path of the document's file, in UTF-8: in a browser, its address. Empty without a file.
std::string GetDocFileDisplayString(PDDoc document);
std::string GetPathSpecString(const CAS::Path& path, const CAS::Path& base = {});

// A device-independent path, which may start at `base`. Without a file system, that of the base or
// else one that can make a path of the text is taken.
CAS::Path MakeDIPath(
    const CAS::Text& text, const CAS::Path& base = {}, FileSystem fileSystem = nullptr);

CAS::Path GetPathOfDocument(PDDoc document); // no path for one without a file

// The last part of the path, with its extension.
CAS::Text GetFileName(const CAS::Path& path);
// A name or address for a message, where no mark in it may turn the text around it.
CAS::Text NameInMessage(const CAS::Text& name);
// "Quarterly....pdf": the name cut to that many UTF-16 units, with its extension.
CAS::Text ShortenFileNameForDisplay(const CAS::Path& path, std::size_t maxUnits);

// Whether the text has characters that file names should not have. They can be removed at once.
bool CheckFileNameChars(CAS::Text& text, bool strip);

// Letters and digits stay, every other byte becomes "_" and two hexadecimal digits.
std::string EncodeNameChars(std::string_view name, bool lowerCase = false);
std::string DecodeNameChars(std::string_view encoded);

bool IsDocInAttachmentFileSystem(PDDoc document);
bool GetDocFileInfo(PDDoc document, FileInfo& info);
