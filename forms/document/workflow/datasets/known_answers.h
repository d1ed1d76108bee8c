#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// An answer is the same as another when the same person says the same. Equal answers of different
// people all count, also where one has filled in the form for all. Where only one of two equal
// answers from the same file says who has sent it, both are his.
//
// Who says the same in another year's collection has answered both.
// Who says again what he has said last is counted once, whatever others have corrected in his row.
// Who has said something else since has changed his mind back, and so has he whose answer was
// archived meanwhile: that is news. When answers were sent decides it, not when they come in.
// docs/collecting.md has the whole picture.

inline constexpr std::string_view copyWord = "copy:"; // with which those of a copy begin
inline constexpr const char* latestColumn = "@@Latest@@"; // where somebody has answered twice

// As digests; empty where nobody knows.
struct AnswerSender {
    static AnswerSender of(const CAS::Text& name, const CAS::Text& email);

    bool isKnown() const { return !name.empty() || !address.empty(); }
    // People who share an address are told apart by their names. Who sends the same file again
    // under his name, with another address, has corrected that.
    bool isAnother(const AnswerSender& other) const;

    std::string name, address;
};

// What a returned form says, as digests of its values, each with what makes them somebody's own: in
// a survey, many say the same.
struct Answer {
    std::vector<std::string> identities; // of this file, or of what was sent with one click
    std::vector<std::string> contents; // the same whenever this person says the same
    AnswerSender sender;
    CAS::Text name, email; // of him, as he writes them
    std::optional<std::int32_t> time; // of the sending, as ToAnswerTime has it; not for saved files
    std::string file; // tells it from others of the same bytes, where nothing else may do so
    std::string bytes; // of a file that doesn't say whose it is
    std::string values; // alone, whoever says them
    bool isExport = false; // data that somebody has put there: they don't say whose they are
    bool hasTexts = false; // several that people write, and hardly two the same, as in a poll
    std::vector<std::string> copies; // words by which later versions of the file find it
    // Of these, the one of a copy that has lost its XFA part, or still has it.
    std::string otherCopy;
    std::string otherTwin; // the same of a file under any name
    std::set<std::string> replaced; // ids of the responses in whose place its file has been put
    std::set<std::u16string> fields; // without places in rows: they tell what form it is of
    std::string collection; // for which it was sent; empty for that of the data set, and for none
};
std::int32_t ToAnswerTime(const HostTimeRec& time);
std::string ToAnswerFile(const CAS::Path& path); // by its place

// As the table remembers one, also when its row has gone.
struct KnownAnswer {
    static constexpr std::int32_t never = std::numeric_limits<std::int32_t>::max();

    PDFileSpec row = nullptr; // null for one that was removed
    std::string id; // as IdOfResponse has it; older files don't know it of those that were removed
    std::vector<std::string> digests;
    AnswerSender sender;
    std::string collection; // as an answer has it
    std::int32_t first = 0, last = 0; // when it was said
    std::int32_t end = never; // when it was removed
};

// All answers that have ever been in a data set.
class KnownAnswers {
public:
    explicit KnownAnswers(PDDoc dataSet);

    // The one that this is again; null for a new one, and lent until there is another one. It is
    // remembered with that, and known for ever. A file that doesn't say when it was sent may yet be
    // news, where others wait for the person's leave.
    const KnownAnswer* find(const Answer& answer, bool remembersFiles = true);
    // Whether it has come in before, and not only another that says the same.
    bool knowsFileOf(const Answer& answer) const { return findSame(answer).has_value(); }
    // Whether it has that of a row of another copy already, from the same person.
    bool hasAnswerOf(PDFileSpec row) const;
    // Whether an equal answer has come in another file, as from somebody else in a poll.
    bool isOfOtherFile(const Answer& answer) const;
    // One with the same values, where only one of the two says who has sent it, and the other is
    // an export: who puts that there and also submits his form has two rows. So it is with saved
    // files if they have texts. Null without any.
    PDFileSpec findTwin(const Answer& answer) const;
    // One whose file has the same bytes, where one of the two has come by hand and the other has
    // lain in the folder: in a poll, many put equal files there. Null without any, and lent until
    // there is another one.
    const KnownAnswer* findEqualFile(const Answer& answer) const;
    void add(const CAS::Text& name, const Answer& answer, std::int32_t received);
    bool haveRowsChanged() const { return haveRowsChanged_; } // by what is remembered

private:
    void addEntry(KnownAnswer entry);
    std::optional<std::size_t> findSame(const Answer& answer) const;
    std::optional<std::size_t> findRepeated(const Answer& answer) const;
    const std::set<std::u16string>& fieldsOf(PDFileSpec row) const;
    void note(std::size_t index, const Answer& answer);
    void noteSender(std::size_t index, const Answer& answer);
    void addDigests(std::size_t index, const std::vector<std::string>& digests);

    const PDDoc dataSet_;
    std::vector<KnownAnswer> entries_; // in the order in which they have come in
    std::unordered_map<std::string, std::vector<std::size_t>> index_; // by digests and senders
    // Read once for each row, and kept once for all that have the same: one person may have sent
    // thousands.
    mutable std::unordered_map<PDFileSpec, const std::set<std::u16string>*> fieldsOfRows_;
    mutable std::set<std::set<std::u16string>> fields_;
    bool haveRowsChanged_ = false;
};

// Whether the row's answer shares little with the data set's own form: the person wants to have
// both in one table.
bool IsOfWhollyOtherForm(PDDoc dataSet, PDFileSpec row);
// Else neither corrects the other.
bool IsForCollectionOf(PDFileSpec row, const Answer& answer);
// Under one name in two copies of a data set: many pass a filled form on, and others change it.
bool AreOfDifferentAnswers(PDFileSpec row, PDFileSpec other);
// To be called before the response goes into an archive.
void RememberRemovedAnswer(PDDoc dataSet, const CAS::Text& name);
// Has the archive know which of its people have a later answer in the data set, or in another
// archive of it.
void RememberLaterAnswers(PDDoc archive, PDDoc dataSet);
// Of those that were archived, by their ids.
std::map<std::string, std::int32_t> ListRemovalTimes(PDDoc dataSet);
// Whose each of them is, as the table had that last, and when it was said. By their ids, too.
struct ArchivedAnswer {
    AnswerSender sender;
    HostTimeRec time;
    std::int32_t end = 0; // when it was removed
};
std::map<std::string, ArchivedAnswer> ListArchivedAnswers(PDDoc dataSet);
// Has a column of the table say which answers have newer ones of the same person, also where those
// are archived. There is none while everybody has answered once.
void MarkLatestAnswers(PDDoc dataSet);
