/*
 * Recognizes answers a data set has had before, and tells which answer of a person is the latest.
 * What is known of an answer is a line of words, kept in a cell of its row or, once the row is
 * archived, in the list of removed words; readWords and wordsOf turn such a line into a
 * KnownAnswer and back. KnownAnswers loads both kinds into entries_ and finds them through index_,
 * which maps a digest or a sender's address to positions in entries_, so the two must change
 * together. The second half looks at the same answers as the table shows them, and groups them by
 * person and form to mark outdated ones or to tell an archive of later ones.
 */
#include "forms/document/workflow/datasets/known_answers.h"

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/workflow/datasets/removed_responses.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/taken_files.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/host_time.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <sstream>

namespace {

// Marks that begin the words of a line. Words are parted by spaces, so no value may contain one. A
// word whose mark readWords does not take apart, such as one with "file:" or "bytes:", stays whole
// among the digests and is compared with its mark.
constexpr std::string_view senderWord
    = "by:",
    nameWord = "named:", fileWord = "file:", firstWord = "at:", lastWord = "again:",
    endWord = "until:", idWord = "was:", exportWord = "exported:", sentWord = "sent:",
    tableWord = "table:", bytesWord = "bytes:", savedWord = "saved:", collectionWord = "for:";

std::int32_t answerTimeNow()
{
    CAS::Time now;
    now.setToNow();
    return ToAnswerTime(now.getRecord());
}

// Turns a count of seconds since the start of 2020 back into a date. Rounding down to the day
// keeps earlier times right: -1 is 31 December 2019, 23:59:59, and 86461 is 2 January 2020,
// 00:01:01.
HostTimeRec fromAnswerTime(std::int32_t time)
{
    using namespace std::chrono;
    const sys_seconds moment = sys_days{2020y / January / 1} + seconds{time};
    const auto day = floor<days>(moment);
    const year_month_day date{day};
    const hh_mm_ss clock{moment - day};
    const auto toField = [](auto number) { return static_cast<std::int16_t>(number); };
    return {.year = toField(static_cast<int>(date.year())),
        .month = toField(static_cast<unsigned>(date.month())),
        .day = toField(static_cast<unsigned>(date.day())),
        .hour = toField(clock.hours().count()),
        .minute = toField(clock.minutes().count()),
        .second = toField(clock.seconds().count()),
        .dayOfWeek = toField(weekday{day}.c_encoding())};
}

// Words that tell of values, bytes or copies do not count here, for they have lookups of their
// own. A shared "file:" word does count, as does a digest without a mark. With either list empty
// nothing is shared.
bool sharesDigest(const std::vector<std::string>& some, const std::vector<std::string>& others)
{
    return std::ranges::any_of(some, [&](const std::string& digest) {
        return !digest.starts_with(exportWord) && !digest.starts_with(sentWord)
            && !digest.starts_with(bytesWord) && !digest.starts_with(savedWord)
            && !digest.starts_with(copyWord) && std::ranges::find(others, digest) != others.end();
    });
}

// How the digests of an answer mark its values; empty for a file that may be anybody's.
std::string_view markOfValues(const Answer& answer)
{
    const bool isSent = answer.sender.isKnown();
    // Exported and of no known sender gives "exported:", sent by somebody known and not exported
    // gives "sent:". An export that names its sender falls through and gets no mark.
    if (answer.isExport != isSent)
        return isSent ? sentWord : exportWord;
    return !isSent && answer.hasTexts ? savedWord : std::string_view{};
}

// Digests alone, in the files of older versions.
KnownAnswer readWords(const std::string& words)
{
    KnownAnswer entry;
    std::istringstream cell{words};
    for (std::string word; cell >> word;) {
        // True as soon as the mark fits, even if no number follows; the number then keeps the
        // value it had, and the word is not taken for a digest.
        const auto readNumber = [&](std::string_view mark, std::int32_t& number) {
            if (!word.starts_with(mark))
                return false;
            std::from_chars(word.data() + mark.size(), word.data() + word.size(), number);
            return true;
        };
        // "ab12 by:cd34 at:100 again:250" gives the digest ab12, the address cd34, first 100 and
        // last 250. "at:" sets both times, so "again:" has to come after it, as wordsOf writes it.
        // A "table:" word is passed over here and left to readArchived.
        if (word.starts_with(senderWord))
            entry.sender.address = word.substr(senderWord.size());
        else if (word.starts_with(nameWord))
            entry.sender.name = word.substr(nameWord.size());
        else if (word.starts_with(idWord))
            entry.id = word.substr(idWord.size());
        else if (word.starts_with(collectionWord))
            entry.collection = word.substr(collectionWord.size());
        else if (readNumber(firstWord, entry.first))
            entry.last = entry.first;
        else if (!readNumber(lastWord, entry.last) && !readNumber(endWord, entry.end)
            && !word.starts_with(tableWord))
            entry.digests.push_back(word);
    }
    return entry;
}

// Reads a row that is still in the table. What its cell does not say is filled in from the table's
// own columns, so that rows without words can be compared too.
KnownAnswer readRow(PDFileSpec row, const CAS::Text& name = {})
{
    const std::string words = GetTextCell(row, answerColumn).utf8();
    KnownAnswer entry = readWords(words);
    entry.row = row;
    entry.end = KnownAnswer::never; // older versions have noted there when it was corrected
    entry.id = IdOfResponse(name);
    if (!entry.sender.isKnown())
        entry.sender = AnswerSender::of({}, GetTextCell(row, respondentEmailColumn));
    // A cell without "at:" would leave the times at their defaults, so the received date stands
    // for both, if the row has one.
    if (HostTimeRec date{}; words.find(firstWord) == words.npos
        && Portfolio.getCollectionItemDate(row, Core.atomFromString(receivedDateColumn), &date))
        entry.first = entry.last = ToAnswerTime(date);
    return entry;
}

// The reverse of readWords. It leaves out what reading restores by itself: a last time equal to
// the first, and an end that never came.
std::string wordsOf(const KnownAnswer& entry)
{
    std::string words;
    for (const std::string& digest : entry.digests)
        words += digest + " ";
    for (const auto& [word, digest] : {std::pair{senderWord, &entry.sender.address},
             {nameWord, &entry.sender.name}, {collectionWord, &entry.collection}})
        if (!digest->empty())
            words.append(word).append(*digest).append(" ");
    words.append(firstWord).append(std::to_string(entry.first));
    if (entry.last != entry.first)
        words.append(" ").append(lastWord).append(std::to_string(entry.last));
    if (entry.end != KnownAnswer::never)
        words.append(" ").append(endWord).append(std::to_string(entry.end));
    // A row's id follows from its name, so the id is written just for an entry without a row.
    // Archiving has to clear the row first, or the id would be lost.
    if (!entry.row && !entry.id.empty())
        words.append(" ").append(idWord).append(entry.id);
    return words;
}

// When the person who keeps the table has it, unless it was said again later.
std::int32_t lastTimeOf(PDFileSpec row)
{
    const KnownAnswer answer = readRow(row);
    HostTimeRec received{};
    if (!Portfolio.getCollectionItemDate(row, Core.atomFromString(receivedDateColumn), &received))
        return answer.last;
    const std::int32_t time = ToAnswerTime(received);
    // An answer said once has the date in the table, even an earlier one: with 100 in the words
    // and 80 in the table it is 80. Said at 100 and again at 300, it is 300.
    return answer.last == answer.first ? time : std::max(time, answer.last);
}

std::vector<CAS::Text> listColumns(PDFileSpec row) // of the answer's fields
{
    std::vector<CAS::Text> columns;
    // The cells of a row are the entries of its collection item dictionary. Columns for which no
    // data name comes back are left out, and a row without the dictionary gives an empty list.
    const CosObj cells = Cos.getDictEntry(PDModel.getEmbeddedFileCosObj(row), "CI"_atom);
    if (IsDict(cells))
        Cos.enumerateEntries(cells, hostCallback<[](CosObj key, CosObj, void* names) {
            if (const CAS::Text name = GetDataNameOfColumn(Cos.getNameAtom(key)); !name.isEmpty())
                static_cast<std::vector<CAS::Text>*>(names)->push_back(name);
            return true;
        }>(),
            &columns);
    return columns;
}

// Without their indices, the repeated rows of a form fall together into one field, so a longer or
// shorter list does not make it another form.
std::set<std::u16string> listFields(PDFileSpec row)
{
    std::set<std::u16string> fields;
    for (const CAS::Text& column : listColumns(row))
        fields.insert(WithoutIndices(column.units()));
    return fields;
}

// Or of two versions of one. Who has sent his order and then his registration has answered both.
bool areOfOneForm(const std::set<std::u16string>& fields, const std::set<std::u16string>& others)
{
    // Half of the smaller set is enough: of 4 fields and 10, two in common will do and one will
    // not. An empty set goes with any other, since 0 >= 0.
    const std::size_t common = std::ranges::count_if(
        fields, [&](const std::u16string& field) { return others.contains(field); });
    return 2 * common >= std::min(fields.size(), others.size());
}

}

// The word depends on the text of the path alone, so the same file under another path gets another
// word.
std::string ToAnswerFile(const CAS::Path& path)
{
    const std::string place = path.getNameAsText(CAS::PathName::text).utf8();
    return std::string{fileWord} + BytesToHexText(ComputeMD5(place)).utf8();
}

// The scale of all times in the words, counted from the start of 2020. A change of the start would
// shift the times already stored, and fromAnswerTime has to keep the same one.
std::int32_t ToAnswerTime(const HostTimeRec& time)
{
    static const CAS::Time start{{2020, 1, 1, 0, 0, 0, 0, 3, 0}};
    return CAS::TimeSpan::between(CAS::Time{time}, start).getValue();
}

// Name and address are normalized before hashing, so that spellings which normalize alike give
// equal digests. An empty text gives an empty digest, which means unknown rather than a value to
// compare.
AnswerSender AnswerSender::of(const CAS::Text& name, const CAS::Text& email)
{
    const auto digest = [](const CAS::Text& text) {
        return text.isEmpty() ? std::string{}
                              : BytesToHexText(ComputeMD5(RespondentKey(text))).utf8();
    };
    return {digest(FoldName(name)), digest(email)};
}

// Where both names are known they decide, and the addresses are not looked at: one name with two
// addresses is not another person. Otherwise two known, unequal addresses are needed. What is
// unknown never makes a difference, so two unknown senders are not told apart.
bool AnswerSender::isAnother(const AnswerSender& other) const
{
    const auto differ = [](const std::string& one, const std::string& two) {
        return !one.empty() && !two.empty() && one != two;
    };
    const bool haveNames = !name.empty() && !other.name.empty();
    return haveNames ? name != other.name : differ(address, other.address);
}

KnownAnswers::KnownAnswers(PDDoc dataSet)
    : dataSet_{dataSet}
{
    // Archived entries go in first and rows follow by arrival number. The position in entries_
    // therefore tells which came later, and findRepeated uses it to decide between equal times.
    // Rows with the same number keep the order in which they were listed.
    for (const std::string& words : ListRemovedWords(dataSet))
        addEntry(readWords(words));
    std::multimap<double, KnownAnswer> rows;
    for (const CAS::Text& name : ListResponses(dataSet)) {
        const PDFileSpec row = FindResponse(dataSet, name);
        double number = 0;
        Portfolio.getCollectionItemNumber(row, Core.atomFromString(arrivalColumn), &number);
        rows.emplace(number, readRow(row, name));
    }
    for (auto& [number, entry] : rows)
        addEntry(std::move(entry));
}

// The position is the size before the entry is appended, so indexing has to come first. The
// sender's address is indexed beside the digests; the name is not, so nothing is found by name
// alone.
void KnownAnswers::addEntry(KnownAnswer entry)
{
    for (const std::string& digest : entry.digests)
        index_[digest].push_back(entries_.size());
    if (!entry.sender.address.empty())
        index_[entry.sender.address].push_back(entries_.size());
    entries_.push_back(std::move(entry));
}

// Finds a row with the same values that came another way, for instance as exported data when this
// one was sent. Archived entries are passed over, since there is no row to return. Values are
// tried first, then otherTwin, and last the bytes of the file.
PDFileSpec KnownAnswers::findTwin(const Answer& answer) const
{
    // Exported data may be from a copy that names no collection.
    const auto findRow = [&](const std::string& word) -> PDFileSpec {
        const bool isAnywhere = answer.isExport || word.starts_with(exportWord);
        if (const auto twins = index_.find(word); twins != index_.end())
            for (const std::size_t i : twins->second)
                if (entries_[i].row && (isAnywhere || entries_[i].collection == answer.collection))
                    return entries_[i].row;
        return nullptr;
    };
    const std::string_view own = markOfValues(answer);
    for (const std::string_view mark : {sentWord, exportWord, savedWord}) {
        // Between an exported and a sent answer equal values are enough. Two exported ones, or a
        // pair with a saved one, need texts among the values as well. Two sent ones are not
        // matched by values at all, and an answer without a mark skips the whole loop.
        const bool saysOneAlone = own != mark && own != savedWord && mark != savedWord;
        const bool sayBoth = own == sentWord && mark == sentWord;
        if (own.empty() || sayBoth || (!saysOneAlone && !answer.hasTexts))
            continue;
        if (const PDFileSpec twin = findRow(std::string{mark} + answer.values))
            return twin;
    }
    if (own == savedWord && !answer.otherTwin.empty())
        if (const PDFileSpec twin = findRow(answer.otherTwin))
            return twin;
    const bool isByHand = !answer.file.empty(); // then the person has been asked
    const KnownAnswer* const equal = isByHand ? nullptr : findEqualFile(answer);
    return equal ? equal->row : nullptr;
}

// Just one of the two may name its file: an answer without one is matched with a row that has a
// "file:" word, and an answer with one is matched with a row that has none.
const KnownAnswer* KnownAnswers::findEqualFile(const Answer& answer) const
{
    const auto equal
        = answer.bytes.empty() ? index_.end() : index_.find(std::string{bytesWord} + answer.bytes);
    if (equal != index_.end())
        for (const std::size_t i : equal->second)
            if (entries_[i].row
                && answer.file.empty()
                    == std::ranges::any_of(entries_[i].digests,
                        [](const std::string& word) { return word.starts_with(fileWord); }))
                return &entries_[i];
    return nullptr;
}

// Expects the row to exist under this name already. An answer that does not tell its time gets the
// time it was received.
void KnownAnswers::add(const CAS::Text& name, const Answer& answer, std::int32_t received)
{
    const PDFileSpec row = FindResponse(dataSet_, name);
    const std::int32_t time = answer.time.value_or(received);
    KnownAnswer entry{.row = row,
        .id = IdOfResponse(name),
        .digests = answer.identities,
        .sender = answer.sender,
        .collection = answer.collection,
        .first = time,
        .last = time};
    // A digest may be among the identities and the contents alike; adding it twice would put the
    // entry twice under one word in index_.
    for (const std::string& digest : answer.contents)
        if (std::ranges::find(entry.digests, digest) == entry.digests.end())
            entry.digests.push_back(digest);
    std::ranges::copy(answer.copies, std::back_inserter(entry.digests));
    if (!answer.file.empty())
        entry.digests.push_back(answer.file);
    if (const std::string_view mark = markOfValues(answer); !mark.empty())
        entry.digests.push_back(std::string{mark} + answer.values);
    if (!answer.bytes.empty())
        entry.digests.push_back(std::string{bytesWord} + answer.bytes);
    // The words have to be written before addEntry, which takes the entry over by move.
    SetTextCell(row, answerColumn, CAS::Text::fromUTF8(wordsOf(entry)));
    addEntry(std::move(entry));
}

// One that was archived may have been added again since: then it is there.
std::optional<std::size_t> KnownAnswers::findSame(const Answer& answer) const
{
    std::optional<std::size_t> found;
    const auto look = [&](const std::string& identity) {
        // The first match that still has a row is kept. Until there is one, each further match
        // replaces the last, so an archived entry is returned just when no row fits. Entries that
        // this answer replaces, and those of somebody else, are not matches.
        if (const auto same = index_.find(identity); same != index_.end())
            for (const std::size_t i : same->second)
                if (!answer.replaced.contains(entries_[i].id)
                    && !entries_[i].sender.isAnother(answer.sender)
                    && (!found || !entries_[*found].row))
                    found = i;
    };
    std::ranges::for_each(answer.identities, look);
    if (!answer.otherCopy.empty())
        look(answer.otherCopy);
    return found;
}

const std::set<std::u16string>& KnownAnswers::fieldsOf(PDFileSpec row) const
{
    // Equal sets of fields are stored once in fields_, and rows of one form point to the same set.
    // The pointers are kept, so elements of fields_ must not move. A row is read once; columns it
    // gets later are not noticed here.
    const std::set<std::u16string>*& fields = fieldsOfRows_[row];
    if (!fields)
        fields = &*fields_.insert(listFields(row)).first;
    return *fields;
}

// What this person has said before and after it; the last of all where nobody knows when he has
// said this.
std::optional<std::size_t> KnownAnswers::findRepeated(const Answer& answer) const
{
    // Compares the answer with its neighbours in time, not with everything said before. Say A came
    // at 100 and B at 200: A at 150 has A before it and is a repetition. A at 300 has B before it
    // and nothing after it, so it is new: the person has gone back to A. A at 50 has just the A
    // after it and is a repetition again.
    std::optional<std::size_t> before, after;
    std::int32_t timeBefore = 0, timeAfter = 0;
    // The verdict for each distinct set of fields, by its address. That works because fieldsOf
    // returns the same object for equal sets, and it spares comparing the fields again for each
    // row.
    std::unordered_map<const std::set<std::u16string>*, bool> forms;
    const auto isOfItsForm = [&](PDFileSpec row) {
        const std::set<std::u16string>& fields = fieldsOf(row);
        const auto [known, isNew] = forms.try_emplace(&fields);
        if (isNew)
            known->second = areOfOneForm(fields, answer.fields);
        return known->second;
    };
    const auto look = [&](const std::string& word) {
        const auto found = index_.find(word);
        if (word.empty() || found == index_.end())
            return;
        for (const std::size_t i : found->second) {
            // An archived entry has no row to read fields from, so its form is not checked.
            if (entries_[i].sender.isAnother(answer.sender)
                || entries_[i].collection != answer.collection
                || (entries_[i].row && !isOfItsForm(entries_[i].row)))
                continue;
            // An entry counts at its first and at its last time. Without a time of its own the
            // answer has all entries before it, so the latest remains.
            for (const std::int32_t time : {entries_[i].first, entries_[i].last}) {
                if (answer.time && time > *answer.time) {
                    if (!after || time < timeAfter) {
                        after = i;
                        timeAfter = time;
                    }
                } else if (!before || time > timeBefore || (time == timeBefore && i > *before)) {
                    before = i;
                    timeBefore = time;
                }
            }
        }
    };
    look(answer.sender.address);
    for (const std::string& digest : answer.contents)
        look(digest);
    const auto isSame = [&](const std::optional<std::size_t>& i) {
        return i && sharesDigest(entries_[*i].digests, answer.contents);
    };
    if (isSame(before)) {
        const KnownAnswer& entry = entries_[*before];
        // An entry that was archived covers what was said before its end. The same answer sent
        // after that is a new one, unless the entry after it matches.
        if (!answer.time || *answer.time < entry.end)
            return before;
    }
    return isSame(after) ? after : std::nullopt;
}

// An identity decides first; what the person has said before is looked at when no identity fits.
// The pointer leads into entries_ and may dangle once add has appended another entry.
const KnownAnswer* KnownAnswers::find(const Answer& answer, bool remembersFiles)
{
    std::optional<std::size_t> found = findSame(answer);
    if (!found)
        found = findRepeated(answer);
    if (!found)
        return nullptr;
    // An archived entry is returned but not updated, because note writes into the cell of a row.
    if (entries_[*found].row && (answer.time || remembersFiles))
        note(*found, answer);
    return &entries_[*found];
}

// Treats a row as if it were arriving now, with the first time it was said. A row whose sender is
// unknown counts as not answered, though its digests may be found.
bool KnownAnswers::hasAnswerOf(PDFileSpec row) const
{
    const KnownAnswer entry = readRow(row);
    const Answer answer{.contents = entry.digests,
        .sender = entry.sender,
        .time = entry.first,
        .fields = listFields(row),
        .collection = entry.collection};
    return entry.sender.isKnown() && findRepeated(answer);
}

// In the files of older versions, no row tells of which file it is.
bool KnownAnswers::isOfOtherFile(const Answer& answer) const
{
    bool haveFiles = false;
    for (const std::string& identity : answer.identities)
        if (const auto same = index_.find(identity); same != index_.end())
            for (const std::size_t i : same->second)
                for (const std::string& digest : entries_[i].digests) {
                    // One entry that names this very file settles it, even if others with the same
                    // identity name different ones.
                    if (digest == answer.file)
                        return false;
                    haveFiles = haveFiles || digest.starts_with(fileWord);
                }
    return haveFiles && !answer.file.empty();
}

void KnownAnswers::note(std::size_t index, const Answer& answer)
{
    KnownAnswer& entry = entries_[index];
    // The words from before are compared with those afterwards, so that a cell is written, and the
    // rows marked as changed, just when something new was learned.
    const std::string before = wordsOf(entry);
    addDigests(index, answer.identities);
    // Has to run before the times are updated: noteSender takes an answer for a correction if it
    // is later than entry.last, which would no longer hold.
    noteSender(index, answer);
    if (answer.time) {
        entry.first = std::min(entry.first, *answer.time);
        entry.last = std::max(entry.last, *answer.time);
    }
    const std::string words = wordsOf(entry);
    if (words == before)
        return;
    SetTextCell(entry.row, answerColumn, CAS::Text::fromUTF8(words));
    haveRowsChanged_ = true;
}

void KnownAnswers::addDigests(std::size_t index, const std::vector<std::string>& digests)
{
    // A digest goes into the entry and into index_ together; one without the other would not be
    // found, or would be lost from the row's words. One that is there already is skipped.
    KnownAnswer& entry = entries_[index];
    for (const std::string& digest : digests)
        if (std::ranges::find(entry.digests, digest) == entry.digests.end()) {
            entry.digests.push_back(digest);
            index_[digest].push_back(index);
        }
}

// Who has put his form into the folder says with a later one whose it is, or where his address was
// wrong. What the table's keeper has put there himself stays.
void KnownAnswers::noteSender(std::size_t index, const Answer& answer)
{
    KnownAnswer& entry = entries_[index];
    // An answer without a time compares as not later, so it cannot correct a known address. It can
    // still supply a sender where none was known.
    const bool isCorrected = answer.time > entry.last && !answer.sender.address.empty()
        && answer.sender.address != entry.sender.address;
    if (!answer.sender.isKnown() || (entry.sender.isKnown() && !isCorrected))
        return;
    const CAS::Text address = GetTextCell(entry.row, respondentEmailColumn);
    // The cells are changed just while the address shown is still the one the entry knows. After
    // the keeper has edited it the digests differ, and both cells stay.
    if (AnswerSender::of({}, address).address == entry.sender.address) {
        // The name is replaced where it merely repeats the address or says anonymous. If the
        // answer has no name, its address stands in the name's place.
        const CAS::Text name = GetTextCell(entry.row, respondentNameColumn);
        if (name.compare(address) == 0
            || name.compare(MakeUIStringText(IDS_SHAREDWF_ANONYMOUS_USER)) == 0)
            SetTextCell(entry.row, respondentNameColumn,
                answer.name.isEmpty() ? answer.email : answer.name);
        SetTextCell(entry.row, respondentEmailColumn, answer.email);
    }
    entry.sender = answer.sender;
    addDigests(index, answer.contents);
    // The earlier address stays in index_ as well, so the entry is still reached through it;
    // whoever looks it up compares the senders again.
    index_[entry.sender.address].push_back(index);
}

bool IsOfWhollyOtherForm(PDDoc dataSet, PDFileSpec row)
{
    CPDFieldTree* const own = HasOtherFields(row) ? GetAllFields(dataSet, true) : nullptr;
    if (!own || !own->getTerminalField(0)) // a live form has none
        return false;
    const std::vector<CAS::Text> columns = listColumns(row);
    const auto common = std::ranges::count_if(columns, [&](const CAS::Text& column) {
        return FindFieldByName(own, FormString::fromText(InFirstRows(column).handle()));
    });
    // True when fewer than half of the row's columns are fields of this form: of 5 columns, 2
    // found make it another form and 3 do not. A row without such columns is not of another form.
    return 2 * common < std::ssize(columns);
}

bool IsForCollectionOf(PDFileSpec row, const Answer& answer)
{
    return readRow(row).collection == answer.collection;
}

// In the files of older versions, nothing tells them apart.
bool AreOfDifferentAnswers(PDFileSpec row, PDFileSpec other)
{
    // Says yes just when both rows have digests and none is shared. Words for values or bytes are
    // ignored by sharesDigest, so rows alike in those alone still count as different.
    const KnownAnswer one = readRow(row), two = readRow(other);
    return !one.digests.empty() && !two.digests.empty() && !sharesDigest(one.digests, two.digests);
}

std::map<std::string, std::int32_t> ListRemovalTimes(PDDoc dataSet)
{
    std::map<std::string, std::int32_t> times;
    // Words without an id are skipped, such as those that RememberLaterAnswers adds, which tell of
    // an answer but not of a removed row.
    for (const std::string& words : ListRemovedWords(dataSet))
        if (const KnownAnswer entry = readWords(words); !entry.id.empty())
            times[entry.id] = entry.end;
    return times;
}

namespace {

// Whose an answer is and when he has sent it, as the keeper of the table has that.
struct AnswerInTable {
    PDFileSpec row = nullptr; // null for one that was archived
    AnswerSender sender;
    // Compared as a pair: the time decides, and the arrival number just between equal times.
    std::pair<std::int32_t, double> place; // its time, and its row's among those of one time
    bool hasOtherFields = false; // than the table's own form
    mutable std::optional<std::set<std::u16string>> fields; // once somebody has asked for them

    // Reads the row when first asked, so the row must not be null. areOfOneForm makes sure of that
    // before it calls this.
    const std::set<std::u16string>& getFields() const
    {
        if (!fields)
            fields = listFields(row);
        return *fields;
    }
};

constexpr std::string_view ofOtherForm = "other";

bool areOfOneForm(const AnswerInTable& one, const AnswerInTable& other)
{
    // Two answers to the table's own form belong together without reading any fields. So do two to
    // other forms if one is archived, since its fields can no longer be compared. If just one has
    // other fields, an archived one among them makes them different; with both rows there, the
    // fields decide.
    if (one.hasOtherFields == other.hasOtherFields
        && (!one.hasOtherFields || !one.row || !other.row))
        return true;
    if (!one.row || !other.row)
        return false;
    return areOfOneForm(one.getFields(), other.getFields());
}

AnswerInTable readTable(PDFileSpec row)
{
    CAS::Text name = GetTextCell(row, respondentNameColumn);
    // A name with an @ is an address shown in the name's place, and the text for anonymous users
    // is no name either. Taken as names, they would make separate people of one.
    if (name.utf8().find('@') != std::string::npos
        || name.compare(MakeUIStringText(IDS_SHAREDWF_ANONYMOUS_USER)) == 0)
        name = {};
    double number = 0;
    Portfolio.getCollectionItemNumber(row, Core.atomFromString(arrivalColumn), &number);
    return {row, AnswerSender::of(name, GetTextCell(row, respondentEmailColumn)),
        {lastTimeOf(row), number}, HasOtherFields(row)};
}

// One word without spaces, so that it can stand in a line among the others:
// "table:300,ab,cd,other" is time 300, address ab, name cd, and an answer to another form. The
// commas remain where address or name is empty.
std::string wordOf(const AnswerInTable& answer)
{
    std::string word = std::string{tableWord} + std::to_string(answer.place.first) + ","
        + answer.sender.address + "," + answer.sender.name;
    if (answer.hasOtherFields)
        word.append(",").append(ofOtherForm);
    return word;
}

// Nobody has corrected in the table what has no such word.
AnswerInTable readArchived(const std::string& words)
{
    constexpr double beforeRows = -1; // the same answer may be there again
    const std::size_t start = words.find(tableWord);
    if (start == words.npos) {
        const KnownAnswer entry = readWords(words);
        return {.sender = entry.sender, .place = {entry.last, beforeRows}};
    }
    std::istringstream word{words.substr(start + tableWord.size())};
    AnswerInTable answer{.place = {0, beforeRows}};
    char comma = 0;
    word >> answer.place.first >> comma;
    // Reading up to the comma keeps an empty address empty; the name then runs to the next space.
    std::getline(word, answer.sender.address, ',');
    word >> answer.sender.name;
    // Anything after a further comma in the word means another form, and it is cut off the name.
    if (const std::size_t end = answer.sender.name.find(','); end != std::string::npos) {
        answer.hasOtherFields = true;
        answer.sender.name.resize(end);
    }
    return answer;
}

std::vector<AnswerInTable> listAnswers(PDDoc dataSet)
{
    std::vector<AnswerInTable> answers;
    for (const std::string& words : ListRemovedWords(dataSet))
        answers.push_back(readArchived(words));
    for (const CAS::Text& name : ListResponses(dataSet))
        answers.push_back(readTable(FindResponse(dataSet, name)));
    return answers;
}

template <class Answers> auto findOfOneForm(Answers& answers, const AnswerInTable& answer)
{
    // The answer itself is recognized by its address in memory, which spares reading its fields.
    return std::ranges::find_if(answers,
        [&](const AnswerInTable* each) { return each == &answer || areOfOneForm(*each, answer); });
}

// The last answer of each person to each form. People who share an address are told apart by their
// names; an answer of which the address alone is known is of the one person who has it, and so with
// names.
class LatestAnswers {
public:
    // Keeps pointers to the elements of the list, which therefore has to outlive this object and
    // must not grow or be moved meanwhile. The first pass has to be complete before the second,
    // because personOf needs all names and addresses to tell whether one is unique.
    explicit LatestAnswers(const std::vector<AnswerInTable>& answers)
    {
        for (const AnswerInTable& answer : answers)
            if (const AnswerSender& sender = answer.sender;
                !sender.name.empty() && !sender.address.empty()) {
                names_[sender.address].insert(sender.name);
                addresses_[sender.name].insert(sender.address);
            }
        for (const AnswerInTable& answer : answers) {
            const std::string person = personOf(answer.sender);
            if (person.empty())
                continue;
            std::vector<const AnswerInTable*>& latest = latest_[person];
            const auto same = findOfOneForm(latest, answer);
            if (same == latest.end())
                latest.push_back(&answer);
            else if (answer.place >= (*same)->place)
                *same = &answer;
        }
    }

    // Null when nobody knows who has sent it.
    const AnswerInTable* find(const AnswerInTable& answer) const
    {
        const auto latest = latest_.find(personOf(answer.sender));
        if (latest == latest_.end())
            return nullptr;
        const auto same = findOfOneForm(latest->second, answer);
        return same == latest->second.end() ? nullptr : *same;
    }

private:
    // Gives the key of a person, completed where that is unambiguous. If address A occurs with the
    // name N alone, an answer with just A and one with both get the same key. If A also occurs
    // with M, an answer with just A gets a key of its own. The key is empty when nothing is known
    // of the sender.
    std::string personOf(AnswerSender sender) const
    {
        if (sender.address.empty()) {
            const auto known = addresses_.find(sender.name);
            if (known == addresses_.end() || known->second.size() != 1)
                return sender.name;
            sender.address = *known->second.begin();
        }
        if (const auto known = names_.find(sender.address);
            sender.name.empty() && known != names_.end() && known->second.size() == 1)
            sender.name = *known->second.begin();
        return sender.address + " " + sender.name;
    }

    std::map<std::string, std::set<std::string>> names_; // by address
    std::map<std::string, std::set<std::string>> addresses_; // by name
    std::map<std::string, std::vector<const AnswerInTable*>> latest_;
};

}

// Has to be called while the row is still there, since both the words and what the table shows are
// read from it.
void RememberRemovedAnswer(PDDoc dataSet, const CAS::Text& name)
{
    const PDFileSpec row = FindResponse(dataSet, name);
    KnownAnswer entry = readRow(row, name);
    entry.row = nullptr;
    entry.end = answerTimeNow();
    std::string words = wordsOf(entry);
    const AnswerInTable shown = readTable(row);
    // What the table shows is added just where it differs from the words, because readArchived
    // falls back to them. It assumes the table's own form then, so other fields always need the
    // extra word.
    if (shown.sender.address != entry.sender.address || shown.sender.name != entry.sender.name
        || shown.place.first != entry.last || shown.hasOtherFields)
        words.append(" ").append(wordOf(shown));
    RememberRemovedWords(dataSet, CAS::Text::fromUTF8(words));
}

std::map<std::string, ArchivedAnswer> ListArchivedAnswers(PDDoc dataSet)
{
    std::map<std::string, ArchivedAnswer> answers;
    for (const std::string& words : ListRemovedWords(dataSet)) {
        const KnownAnswer entry = readWords(words);
        if (entry.id.empty())
            continue;
        // Another one may have come under the same name since.
        ArchivedAnswer& last = answers[entry.id];
        // Of several entries with one id, the one removed last is kept.
        if (entry.end < last.end)
            continue;
        const AnswerInTable shown = readArchived(words);
        last = {shown.sender, fromAnswerTime(shown.place.first), entry.end};
    }
    return answers;
}

// Adds to the archive a word for the latest answer in the data set of each person who has a row in
// the archive, if it is later. Since listAnswers reads these words too, MarkLatestAnswers can then
// see in the archive that its row is outdated.
void RememberLaterAnswers(PDDoc archive, PDDoc dataSet)
{
    const std::vector<AnswerInTable> answers = listAnswers(dataSet);
    const LatestAnswers latest{answers};
    std::set<std::string> known = ListRemovedWords(archive);
    for (const AnswerInTable& own : listAnswers(archive)) {
        const AnswerInTable* const last = own.row ? latest.find(own) : nullptr;
        // Just the times are compared, as arrival numbers come from two different tables. The set
        // of known words keeps the same one from being added twice, also when called again.
        if (last && last->place.first > own.place.first && known.insert(wordOf(*last)).second)
            RememberRemovedWords(archive, CAS::Text::fromUTF8(wordOf(*last)));
    }
}

void MarkLatestAnswers(PDDoc dataSet)
{
    const std::vector<AnswerInTable> answers = listAnswers(dataSet);
    const LatestAnswers latest{answers};
    const auto isOutdated = [&](const AnswerInTable& answer) {
        // find returns a pointer into this same list, so comparing addresses tells whether the
        // answer is its person's latest. With an unknown sender there is nothing later to find,
        // and the row is marked as the latest.
        const AnswerInTable* const last = answer.row ? latest.find(answer) : nullptr;
        return last && last != &answer;
    };
    const Atom column = Core.atomFromString(latestColumn);
    // The column is added once some answer is outdated. If it is there already, it is brought up
    // to date even when none is outdated any more.
    if (!GetColumnSubtypes(dataSet).contains(column)) {
        if (std::ranges::none_of(answers, isOutdated))
            return;
        constexpr std::int32_t behindAllFields = 1'000'000;
        AddColumn(dataSet,
            {column, MakeUIStringTextByKey("$$$/Dialogs/ResponseTable/Latest"), "S"_atom,
                behindAllFields});
    }
    // Cells that already say the right thing are not written again, and archived answers have no
    // cell to write.
    for (const AnswerInTable& answer : answers) {
        const CAS::Text text = MakeUIStringText(isOutdated(answer) ? IDS_NO : IDS_YES);
        if (answer.row && GetTextCell(answer.row, latestColumn).compare(text) != 0)
            SetTextCell(answer.row, latestColumn, text);
    }
}
