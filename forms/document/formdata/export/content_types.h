#pragma once

#include <string>
#include <string_view>

// What kinds of files there are, by their extensions and by the codes that some file systems keep.

struct ContentTypeEntry {
    std::string_view extension;
    std::string_view type; // four characters, as the creator
    std::string_view mimeType;
    std::string_view creator = "????";
};

// By what follows the last period, or by the whole name. Null when none has it in any case.
const ContentTypeEntry* FindContentTypeByFileName(std::string_view name);

struct ContentTypeMatch {
    const ContentTypeEntry* entry = nullptr;
    bool hasType = false; // some entry has the type
    bool isPartly = false; // some has the type or the creator
};
// "????" is any. The last entry that has both, else the type, else the creator.
ContentTypeMatch FindContentTypeByTypeCreator(std::string_view type, std::string_view creator);

// What the system knows beyond that; empty when nothing.
std::string LookUpMIMETypeForFileName(std::string_view name);
