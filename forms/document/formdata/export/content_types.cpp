/*
 * Finds the kind of a file in a fixed table, either by the extension of its name or by its type
 * and creator codes, and can ask the system about an extension instead. Both searches run through
 * the same entries, and their order decides between entries that fit equally well: the first wins
 * for an extension in the same case, the last in the other searches. What they return points into
 * the table, which lives as long as the program.
 */
#include "forms/document/formdata/export/content_types.h"

#include "system/media_types.h"

#include <strings.h>

namespace {

constexpr std::string_view any = "????";

// The order matters: XLS stands here twice, so "XLS" finds XLS3, the first, and "xls" finds XLS4,
// the last that differs in case alone.
constexpr ContentTypeEntry entries[] = {
    {"AIFF", "AIFF", "audio/x-aiff"},
    {"au", "ULAW", "audio/basic"},
    {"AVI", "Vfw ", "video/x-msvideo"},
    {"BIN", "BINA", "application/x-macbinary"},
    {"bmp", "BMPf", "image/bmp"},
    {"CLASS", "Clss", "application/octet-stream"},
    {"doc", "WDBN", "application/msword"},
    {"DOC", "WDBN", "application/msword"},
    {"EPS", "EPSF", "application/postscript"},
    {"EXE", "PFCA", "application/octet-stream"},
    {"fdf", "FDF ", "application/vnd.fdf", "PLMO"},
    {"GIF", "GIFf", "image/gif"},
    {"gif", "GIFf", "image/gif"},
    {"GZ", "Gzip", "application/x-gzip"},
    {"html", "TEXT", "text/html"},
    {"HTML", "TEXT", "text/html"},
    {"HQX", "TEXT", "application/mac-binhex40"},
    {"JPG", "JPEG", "image/jpeg"},
    {"JPEG", "JPEG", "image/jpeg"},
    {"JS", "TEXT", "application/x-javascript"},
    {"MOV", "MooV", "video/quicktime"},
    {"MOOV", "MooV", "video/quicktime"},
    {"MP3", "MPEG", "audio/mpeg"},
    {"MPEG", "MPEG", "video/mpeg"},
    {"MPG", "MPEG", "video/mpeg"},
    {"pct", "PICT", "image/pict"},
    {"PDF", "PDF ", "application/pdf", "PLMO"},
    {"png", "PNGf", "image/x-png"},
    {"PICT", "PICT", "image/pict"},
    {"PPT", "SLD3", "application/mspowerpoint"},
    {"PS", "TEXT", "application/postscript"},
    {"QT", "MOOV", "video/quicktime"},
    {"QTVR", "MOOV", "video/quicktime"},
    {"RTF", "RTFf", "text/richtext"},
    {"script", "TEXT", "text/html"},
    {"SIT", "SITD", "application/x-stuffit"},
    {"TAR", "TARF", "application/x-tar"},
    {"TIF", "TIFF", "image/tiff"},
    {"text", "TEXT", "text/plain"},
    {"TEXT", "TEXT", "text/plain"},
    {"TXT", "TEXT", "text/plain"},
    {"WAV", "WAVE", "audio/x-wav"},
    {"WRL", "TEXT", "x-world/x-vrml"},
    {"XBM", "XBMm", "image/x-xbm"},
    {"XL", "XLS3", "application/excel"},
    {"XLS", "XLS3", "application/excel"},
    {"XLS", "XLS4", "application/excel"},
    {"XML", "TEXT", "text/xml"},
    {"Z", "ZIVU", "application/x-compress"},
    {"ZIP", "pZIP", "application/zip"},
};

std::string_view extensionOf(std::string_view name)
{
    // Without a period rfind gives npos, and npos + 1 is 0, so the whole name is left; "a." leaves
    // an empty text.
    return name.substr(name.rfind('.') + 1);
}

}

const ContentTypeEntry* FindContentTypeByFileName(std::string_view name)
{
    const std::string_view extension = extensionOf(name);
    const ContentTypeEntry* inOtherCase = nullptr;
    for (const ContentTypeEntry& entry : entries) {
        if (entry.extension == extension)
            return &entry;
        // The lengths are compared first, because strncasecmp looks at that many characters and no
        // more, and "xl" would fit XLS too.
        if (entry.extension.size() == extension.size()
            && strncasecmp(entry.extension.data(), extension.data(), extension.size()) == 0)
            inOtherCase = &entry;
    }
    return inOtherCase;
}

ContentTypeMatch FindContentTypeByTypeCreator(std::string_view type, std::string_view creator)
{
    const ContentTypeEntry *byBoth = nullptr, *byType = nullptr, *byCreator = nullptr;
    for (const ContentTypeEntry& entry : entries) {
        const bool hasType = type == any || entry.type == type;
        if (hasType)
            byType = &entry;
        if (hasType && (creator == any || entry.creator == creator))
            byBoth = &entry;
        // The wildcard is kept out here, or it would match the entries that have no creator of
        // their own.
        if (creator != any && entry.creator == creator)
            byCreator = &entry;
    }
    return {byBoth ? byBoth : byType ? byType : byCreator, byType != nullptr, byType || byCreator};
}

std::string LookUpMIMETypeForFileName(std::string_view name)
{
    return os::mediaTypeOfExtension(extensionOf(name));
}
