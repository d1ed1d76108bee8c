#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"
#include "forms/util/values/md5.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <limits>
#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

// Which files of its collection's folder a response file has taken in; docs/collecting.md tells
// why.
//
// People put files there with any program, replace them, and several use one name. So an answer is
// what lies under a name since it was changed last: the same bytes are that answer again, and other
// ones are another answer, also where somebody puts back what he had there before. With an answer
// goes its file: one that is there again was put there by somebody, and is a new answer, too.

bool IsReturnedForm(const CAS::Text& name); // others are data without their form
// By which files of one name are told apart.
std::string DigestFolderFile(const CAS::Path& path);
// Of all that it holds. Raises errFileTooLarge above 1 GB.
MD5Digest DigestReturnedFile(const CAS::Path& path);
// In a workflow's record: the errors of files that are not to be read again, by the id of the name,
// a dash and what tells the file from others of that name.
inline constexpr const char* refusedFilesInRecord = "refusedFiles";
// Stands for the response of that name where names would be too long.
std::string IdOfResponse(const CAS::Text& name);

struct FolderFile {
    static constexpr std::int32_t now = std::numeric_limits<std::int32_t>::max();

    CAS::Text name;
    std::string digest;
    std::int32_t seen = now; // when it lay there, as ToAnswerTime has it
    bool hasStayed = false; // since it was taken in
};

// The digests and the ids of the names of all files that lie in the folder.
using PresentFiles = std::set<std::pair<std::string, std::string>>;

class TakenFiles {
public:
    explicit TakenFiles(PDDoc dataSet);

    enum class State {
        isNew,
        isInTable,
        hasLeft, // with its response, for an archive or for good
    };
    State find(const FolderFile& file) const;
    // The id of the response in the table whose file somebody has given another name; else empty.
    // An equal file that lies beside the former one, or was saved later, may be another answer.
    // Raises an error where the server doesn't tell when it was saved.
    std::string findRenamed(
        const FolderFile& file, const CAS::Path& folder, const PresentFiles& present) const;
    // The ids of all responses that files of this name are, or have been.
    std::set<std::string> responsesOf(const CAS::Text& name) const;
    // Whether the response of that id is a file of the folder.
    bool hasFileOf(const std::string& response) const { return responses_.contains(response); }

private:
    struct Entry {
        std::string digest;
        std::int32_t seen = 0;
        std::string response;
    };
    std::unordered_map<std::string, std::vector<Entry>> entries_; // as they have come, by name
    std::unordered_map<std::string, std::vector<std::string>> names_; // by digest
    std::set<std::string> responses_; // the ids in these
    std::set<std::string> present_; // ids of the responses that are in the table
    std::map<std::string, std::int32_t> removalTimes_; // of those that have left, by their ids
};

// It is the response of that id.
void NoteTakenFile(PDDoc dataSet, const FolderFile& file, const std::string& response);
// Whoever takes over another state of the response file knows what that has taken in, and no more.
void CopyTakenFiles(PDDoc dataSet, PDDoc source);
void ForgetTakenFiles(PDDoc dataSet);
