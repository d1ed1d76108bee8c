/*
 * Remembers in a data set which files of a folder have been taken in, and tells of a file found
 * there whether it is new, in the table or removed from it. NoteTakenFile adds a line of text for
 * a file, and the constructor of TakenFiles reads these lines into maps, beside the present
 * responses and the times of removals. The lookups use only what was read then, so a file noted
 * later is known only to a TakenFiles built after that.
 */
#include "forms/document/workflow/datasets/taken_files.h"

#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/datasets/removed_responses.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_digest.h"
#include "forms/util/strings/identifiers.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <optional>
#include <sstream>
#include <strings.h>

namespace {

const Atom& takenFilesKey()
{
    static const Atom key = "ZRVK_TakenFiles"_atom;
    return key;
}

// Of one file under each name, that is enough.
std::string shortened(const MD5Digest& digest)
{
    // The first 8 of the 16 bytes, as hex digits. The remembered lines hold digests of this
    // length, so with another one the files taken in so far would no longer be recognized.
    constexpr std::size_t length = 16;
    return BytesToHexText(digest).utf8().substr(0, length);
}

}

bool IsReturnedForm(const CAS::Text& name)
{
    const std::string whole = name.utf8();
    // The length is checked first, so that the pointer can't fall before the start of the name.
    // Case doesn't matter: "A.PDF" counts.
    return whole.size() >= 4 && strcasecmp(whole.c_str() + whole.size() - 4, ".pdf") == 0;
}

std::string DigestFolderFile(const CAS::Path& path)
{
    return shortened(DigestReturnedFile(path));
}

MD5Digest DigestReturnedFile(const CAS::Path& path)
{
    constexpr std::uint32_t largestForm = 1u << 30;
    // A file of exactly 1 GiB still passes. If its size can't be found out, the check is skipped
    // and DigestFile has to deal with the file.
    if (FileInfo file; path.getItemInfo(file) && file.fileSize > largestForm)
        raiseHostError(errFileTooLarge);
    return DigestFile(path);
}

std::string IdOfResponse(const CAS::Text& name)
{
    return shortened(ComputeMD5(name.utf8()));
}

TakenFiles::TakenFiles(PDDoc dataSet)
    : removalTimes_{ListRemovalTimes(dataSet)}
{
    for (const CAS::Text& name : ListResponses(dataSet))
        present_.insert(IdOfResponse(name));
    // A line has four words: name, digest, time and response. One that can't be read to the end is
    // skipped. The entry is moved last, since the lines before still use its digest and response.
    for (const std::string& line : ListRememberedTexts(dataSet, takenFilesKey())) {
        std::istringstream words{line};
        std::string name;
        if (Entry entry; words >> name >> entry.digest >> entry.seen >> entry.response) {
            names_[entry.digest].push_back(name);
            responses_.insert(entry.response);
            entries_[name].push_back(std::move(entry));
        }
    }
}

// The clocks of those who gather may differ, and a copy may have waited while others have taken in
// what lay there later.
TakenFiles::State TakenFiles::find(const FolderFile& file) const
{
    if (const auto found = entries_.find(IdOfResponse(file.name)); found != entries_.end()) {
        const std::vector<Entry>& entries = found->second;
        const Entry *before = nullptr, *after = nullptr;
        // Finds the last entry seen up to the time of the file and the first one after it. With
        // entries at 10, 20 and 30 and a file seen at 25, these are 20 and 30.
        for (const Entry& entry : entries)
            if (entry.seen > file.seen)
                after = after && after->seen <= entry.seen ? after : &entry;
            else if (!before || entry.seen >= before->seen)
                before = &entry;
        for (const Entry* each : {before, after, &entries.back()}) {
            if (!each || each->digest != file.digest)
                continue;
            if (present_.contains(each->response))
                return State::isInTable;
            // The response is gone from the table. If the file was seen before the removal or has
            // stayed where it was, it left with the response; otherwise somebody may have put it
            // there again, and it can count as new.
            const auto removal = removalTimes_.find(each->response);
            const bool wasThere = removal != removalTimes_.end() && file.seen < removal->second;
            if (file.hasStayed || wasThere)
                return State::hasLeft;
        }
    }
    return State::isNew;
}

std::string TakenFiles::findRenamed(
    const FolderFile& file, const CAS::Path& folder, const PresentFiles& present) const
{
    const auto names = names_.find(file.digest);
    if (names == names_.end())
        return {};
    std::optional<std::int32_t> saved;
    for (const std::string& name : names->second) {
        // If the old name still lies there with the same content, the file is a second copy and
        // not a renamed one.
        if (present.contains({file.digest, name}))
            continue;
        // The time is read once, for the first name that needs it. A file that has vanished
        // meanwhile gives no answer, while other errors are raised.
        if (!saved) {
            CAS::Path path = folder;
            path.fromFolderAndName(file.name.handle());
            FileInfo info;
            const std::int32_t error
                = PeluSupport.getFileInfo(path.fileSystem(), path.handle(), &info);
            if (error && error != errFileNotFound)
                raiseHostError(error);
            if (!info.exists)
                return {};
            saved = ToAnswerTime(info.modificationTime);
        }
        // A file saved after the entry was seen can't be the one that was taken in then. The name
        // is sure to be in entries_, as the constructor fills both maps together.
        for (const Entry& entry : entries_.at(name))
            if (entry.digest == file.digest && *saved <= entry.seen
                && present_.contains(entry.response))
                return entry.response;
    }
    return {};
}

std::set<std::string> TakenFiles::responsesOf(const CAS::Text& name) const
{
    std::set<std::string> responses;
    if (const auto found = entries_.find(IdOfResponse(name)); found != entries_.end())
        for (const Entry& entry : found->second)
            responses.insert(entry.response);
    // Can contain "-", which stands for a file noted without a response.
    return responses;
}

void NoteTakenFile(PDDoc dataSet, const FolderFile& file, const std::string& response)
{
    std::ostringstream line;
    // The "-" holds the place of an empty response: without a fourth word, the constructor would
    // skip the line.
    line << IdOfResponse(file.name) << ' ' << file.digest << ' ' << file.seen << ' '
         << (response.empty() ? "-" : response);
    RememberText(dataSet, takenFilesKey(), CAS::Text::fromUTF8(line.str()));
}

void CopyTakenFiles(PDDoc dataSet, PDDoc source)
{
    // What was remembered before is dropped, not merged. The two must be different documents, or
    // the lines would be gone before they are read.
    ForgetTakenFiles(dataSet);
    for (const std::string& line : ListRememberedTexts(source, takenFilesKey()))
        RememberText(dataSet, takenFilesKey(), CAS::Text::fromUTF8(line));
}

void ForgetTakenFiles(PDDoc dataSet)
{
    Cos.removeDictEntry(PDModel.getCollection(dataSet), takenFilesKey());
}
