#pragma once

#include "forms/host/files/path.h"

#include <optional>
#include <string>
#include <string_view>

// Files and folders that others reach too, by their addresses.

// Where something of that address is: on a web server, or in the local folder of a share. No path
// when it can't be reached from here.
CAS::Path PathOfServerURL(const std::string& url);
// Empty for what lies on no server. That of a share's folder ends with a slash.
std::string ServerURLOfPath(const CAS::Path& path);

// What a web server answers to bytes that are put there, or to a request when the address ends with
// a slash. Nothing unless it has taken them.
std::optional<std::string> SendToServer(const CAS::Path& place, std::string_view bytes);
// All of it, also of a local file. Nothing for what can't be read, or is longer.
std::optional<std::string> ReadServerFile(const CAS::Path& place, std::size_t longest);

// False unless all of it was written, and the server has taken it.
bool CopyFileTo(
    const CAS::Path& source, const CAS::Path& target, std::int32_t* hostError = nullptr);
// False for a link on a share: others may let it lead to a file that only this person can read.
bool IsPlainServerFile(const CAS::Path& path);
// Lets those have a new file or folder on a share whom the folder around it is for.
void ShareServerItem(const CAS::Path& item);
void KeepServerItem(const CAS::Path& file); // as it is: on a share, nobody can write to it
// With a copy that nobody can write to either, at once. False when the former one stays, and on web
// servers: where an upload breaks off, they may keep half of it.
bool ReplaceServerFile(const CAS::Path& source, const std::string& url);
// At once, with all that is in it. False where the server can't do that, or something is there.
bool MoveServerFolder(const CAS::Path& folder, const CAS::Path& target);
// To be called before something is put there, maybe alone: once that has gone, the share would look
// as if it weren't mounted.
void PrepareShareFor(const CAS::Path& item);
// As one that isn't mounted looks. False for web servers.
bool IsServerShareEmpty(const std::string& url);
// From then on it looks as one that is mounted.
void MarkEmptyServerShare(const std::string& url);
// Whether the folder around it is there, without it. Of a share that isn't mounted nobody knows.
bool IsServerFolderGone(const std::string& url);
// Also when it isn't there.
bool RemoveServerFolder(const CAS::Path& folder);

// The HTTP status that says what the host's error on a server's file or folder says.
std::int32_t StatusOfServerError(std::int32_t hostError);
