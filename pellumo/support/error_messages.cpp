/*
 * Keeps one table from error code to message and answers from it in the forms that callers need.
 * Built-in messages are there from the first use; registerErrorString adds others under new codes.
 * The table holds UTF-8 throughout, so text is converted once on its way in and again on its way
 * out: to the platform's encoding for getErrorString, to UTF-16 units for getErrorText.
 * messageOfError gives it as it stands.
 */
#include "pellumo/support/error_messages.h"

#include "pellumo/api/layout_time.h"
#include "pellumo/api/workflow_procs.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/changed_file.h"
#include "pellumo/cos/limits.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/support.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text_record.h"

#include <cstring>
#include <map>
#include <string>

namespace pellumo {
namespace {

// In UTF-8.
std::map<std::int32_t, std::string>& messages()
{
    // Made with new and not deleted, so messages can still be looked up while static objects are
    // destroyed at exit.
    static auto& table = *new std::map<std::int32_t, std::string>{
        {errGeneral, "An internal error occurred."},
        {errOutOfMemory, "Out of memory."},
        {errParentLoop, "The form's fields are not in a proper order."},
        {errBadParameter, "Bad parameter."},
        {errBadForm, "The form's fields are not in a proper order."},
        {errMissingLibrary, "A library that is needed is missing."},
        {errNotSupported, "This operation is not supported."},
        {errNotPermitted, "The security of the document does not allow this."},
        {errUnreadableDoc, "The file is damaged, or it is no PDF document."},
        {errTakesTooLong, "The form takes too long to be laid out."},
        {errDecodesTooLarge,
            "The file holds texts that are too long, or packed data that is too large to unpack."},
        {cos::errFileChanged, "The file has been changed since it was opened"},
        {cos::errFileOfOpenDoc, "Another document that is open is in this file"},
        {errFileHasAnswers,
            "This is a response file, and its answers would be lost. Choose another name, or move "
            "it away first."},
        {errFileProtected,
            "The file or its folder is write-protected. Allow changes to it first, or save under "
            "another name."},
        {errFileDamaged,
            "This file is damaged, and what cannot be read of it would be lost. Save under another "
            "name."},
        {errFile, "The file cannot be made or used."},
        {errFileRead, "The file cannot be read."},
        {errFileWrite, "The file cannot be written."},
        {errFilePosition, "The file ends before this position."},
        {errFileExists, "There is a file or folder of this name already."},
        {errFileName, "The name is too long."},
        {errFileDiskFull, "The disk is full."},
        {errFileIsFolder, "This is a folder, not a file."},
        {errFileInUse,
            "Somebody else is using the file. Try again later, or save under another name."},
        {errFolderNotEmpty, "The folder is not empty."},
        {errFileNotFound, "The file was not found."},
        {errFileOpen, "The file cannot be opened."},
        {errFileTooLarge, "The file is too large."},
        {errBadHeader, "The file does not begin with '%PDF-'."},
        {errNoTemplate, "A template page or its file cannot be found."},
        {errCannotClose, "The document cannot be closed from here."},
    };
    return table;
}

// The count of registered messages is added to this, and the severity goes into the four bits
// above.
constexpr std::int32_t firstRegistered = 0x0FF00001; // below the severity

}

namespace support {

// In the platform's encoding or, for names that this doesn't have, in UTF-8 behind its mark.
std::int32_t registerErrorString(std::int32_t severity, const char* message)
{
    // Keyed by severity and text: registering the same pair again gives the same code, while
    // another severity gets one of its own.
    static std::map<std::pair<std::int32_t, std::string>, std::int32_t> registered;
    // The size is read before the insertion, so a first message of severity 1 gets 0x1FF00001, and
    // a second one of severity 3 gets 0x3FF00002. For a pair that is known already, this number
    // goes unused.
    const auto next = static_cast<std::int32_t>(
        (static_cast<std::uint32_t>(severity) << 28) | (firstRegistered + registered.size()));
    const auto [known, isNew] = registered.emplace(std::pair{severity, message}, next);
    constexpr std::string_view utf8Mark = "\xEF\xBB\xBF";
    // Only a new pair is written to the table. The mark tells UTF-8 from the platform's encoding
    // and isn't stored, or it would turn up in the message shown.
    if (const std::string_view text{message}; isNew)
        messages()[next] = text.starts_with(utf8Mark)
            ? std::string{text.substr(utf8Mark.size())}
            : encodeUnicode(decodeText(text, platformEncoding), 2);
    return known->second;
}

// Null when the code has no message or there is no room even for the terminating null; the buffer
// is then untouched.
char* getErrorString(std::int32_t error, char* buffer, std::int32_t size)
{
    const auto message = messages().find(error);
    if (message == messages().end() || size < 1)
        return nullptr;
    const std::string text = encodeText(decodeUnicode(message->second, 2), platformEncoding).bytes;
    // Copies at most size - 1 bytes and ends them with a null: of `Out of memory.` a size of 4
    // keeps `Out`.
    buffer[text.copy(buffer, static_cast<std::size_t>(size) - 1)] = '\0';
    return buffer;
}

// Leaves the text as it was when the code has no message.
bool getErrorText(std::int32_t error, HostText text)
{
    const auto message = messages().find(error);
    if (message == messages().end())
        return false;
    setUnits(text, decodeUnicode(message->second, 2));
    return true;
}

}

std::string messageOfError(std::int32_t error)
{
    const auto message = messages().find(error);
    return message == messages().end() ? std::string{} : message->second;
}

}
