/*
 * Writes a document's objects as the bytes of a PDF file, either whole or as an update that
 * follows an earlier file, and then the cross-reference by which readers find them. While objects
 * are written, entries_ collects their places by number; writeCrossReference turns it into a table
 * or a stream and so has to come last. Members are only gathered by addMember and reach the output
 * in writeMembers, which must therefore run before that. Strings and streams of an encrypted
 * document are encrypted on the way, each with the number of the object they go out under.
 */
#include "pellumo/cos/file_writer.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/object_writer.h"
#include "pellumo/cos/pdf_file.h"
#include "pellumo/cos/stream_data.h"

#include <algorithm>
#include <cstdio>

namespace pellumo::cos {
namespace {

constexpr std::size_t membersInStream = 100;

// Highest byte first; what doesn't fit the width is lost. 300 in two bytes is 01 2C.
void appendField(std::string& out, std::uint64_t value, int width)
{
    while (width-- > 0)
        out += static_cast<char>(value >> (8 * width));
}

// The runs of numbers that a section lists: first number and count.
std::vector<std::pair<std::size_t, std::size_t>> runsOf(const std::vector<FileEntry>& entries)
{
    std::vector<std::pair<std::size_t, std::size_t>> runs;
    for (std::size_t number = 0; number < entries.size(); ++number) {
        if (entries[number].kind == FileEntry::Kind::absent)
            continue;
        // An absent number ends a run: entries 0, 3, 4 and 7 give (0, 1), (3, 2) and (7, 1).
        if (runs.empty() || runs.back().first + runs.back().second != number)
            runs.emplace_back(number, 0);
        ++runs.back().second;
    }
    return runs;
}

}

FileWriter::FileWriter(CosDocRecord& document, std::size_t position)
    : document_{document}
    , start_{position}
{
}

void FileWriter::writeHeader(const char* line)
{
    const PdfVersion version = document_.headerVersion;
    out_.text() += line
        ? line
        : "%PDF-" + std::to_string(version.major) + '.' + std::to_string(version.minor);
    // The bytes above 127 make other programs treat the file as binary, not as text whose line
    // ends may be changed.
    out_.text() += "\n%\xE2\xE3\xCF\xD3\n";
    // Object 0 heads the list of free numbers.
    add(0, {FileEntry::Kind::free, 0xFFFF, 0, 0});
}

void FileWriter::startUpdate()
{
    // The earlier file may end without a line break, and the first new object must not run into
    // its last line.
    out_.text() += '\n';
}

void FileWriter::add(std::uint32_t number, const FileEntry& entry)
{
    if (number >= entries_.size())
        entries_.resize(number + 1);
    // A later entry for the same number replaces the earlier one; numbers skipped by the resize
    // stay absent.
    entries_[number] = entry;
}

void FileWriter::startObject(std::uint32_t number, std::uint16_t generation)
{
    // The position has to be taken before the text is added, as it must point at the object's
    // number.
    add(number, {FileEntry::Kind::plain, generation, 0, position()});
    out_.text() += std::to_string(number) + ' ' + std::to_string(generation) + " obj\n";
}

void FileWriter::writeObject(CosObj node)
{
    const std::uint32_t number = node->number;
    const std::uint16_t generation = document_.objects[number].generation;
    const Encryption* encryption = document_.file ? document_.file->encryption() : nullptr;
    EncryptString encryptString;
    // The strings of the Encrypt dictionary are needed to find the key, so they stay readable.
    if (encryption && number != document_.file->encryptNumber())
        encryptString = [=](std::string bytes) {
            return encryption->encrypt(
                encryption->stringMethod(), std::move(bytes), number, generation);
        };

    startObject(number, generation);
    if (!streamOf(node)) {
        writeValue(out_.text(), Value{node}, encryptString);
        out_.text() += "\nendobj\n";
        return;
    }
    SharedBytes data = sharedBytes(node); // making it may change the dictionary
    std::string dictionary;
    writeValue(dictionary, Value{node}, encryptString);
    // Only now, as the length is added after this and has to count the encrypted bytes, which AES
    // makes more.
    if (encryption)
        data = encryption->encrypt(
            document_.file->encryptionOf(node), std::string{data.view()}, number, generation);
    writeStream(dictionary, data);
}

// The dictionary has no Length yet.
void FileWriter::writeStream(const std::string& dictionary, const SharedBytes& data)
{
    // Takes off the closing >> to add the length: <</A 1>> becomes <</A 1/Length 5>>. The text
    // must end with those two characters.
    out_.text().append(dictionary, 0, dictionary.size() - 2);
    out_.text() += "/Length " + std::to_string(data.size()) + ">>\nstream\n";
    out_.append(data);
    out_.text() += "\nendstream\nendobj\n";
}

// The text goes out as it is, so it must be the whole object with its first line and endobj,
// already encrypted for this number where the document is encrypted.
void FileWriter::copyObject(std::uint32_t number, const SharedBytes& text)
{
    add(number, {FileEntry::Kind::plain, document_.objects[number].generation, 0, position()});
    out_.append(text);
    out_.text() += '\n';
}

void FileWriter::markFree(std::uint32_t number)
{
    // A generation that can't be reached keeps the number from being used again.
    add(number, {FileEntry::Kind::free, 0xFFFF, 0, 0});
}

void FileWriter::writeNull(std::uint32_t number)
{
    startObject(number, 0);
    out_.text() += "null\nendobj\n";
}

void FileWriter::listKept(const std::vector<FileEntry>& entries)
{
    entries_.resize(std::max(entries_.size(), entries.size()));
    // What this writer has written or freed goes before what the earlier entries say.
    for (std::size_t number = 0; number < entries.size(); ++number)
        if (entries_[number].kind == FileEntry::Kind::absent)
            entries_[number] = entries[number];
}

// The text is made at once, so later changes to the node don't reach it. An object stream can hold
// neither streams nor objects of a generation other than 0.
void FileWriter::addMember(CosObj node)
{
    std::string text;
    writeValue(text, Value{node}, {}); // the stream around it is encrypted, not its strings
    members_.push_back({node->number, std::move(text)});
}

void FileWriter::addMember(std::uint32_t number, std::string_view text)
{
    members_.push_back({number, std::string{text}});
}

void FileWriter::writeMembers()
{
    const Encryption* encryption = document_.file ? document_.file->encryption() : nullptr;
    // 250 members give streams of 100, 100 and 50, each under a number of its own.
    for (std::size_t start = 0; start < members_.size(); start += membersInStream) {
        const std::size_t end = std::min(start + membersInStream, members_.size());
        const std::uint32_t number = document_.takeFreeNumber();
        std::string index, text;
        for (std::size_t i = start; i < end; ++i) {
            // Offsets count from the first member, not from the start of the data. For 7 with <<>>
            // and 9 with null the index is "7 0 9 5 ", so First is 8.
            index += std::to_string(members_[i].number) + ' ' + std::to_string(text.size()) + ' ';
            text += members_[i].text + '\n';
            add(members_[i].number,
                {FileEntry::Kind::compressed, 0, static_cast<std::uint32_t>(i - start), number});
        }
        std::string data = deflateBytes(index + text);
        // Compression comes first: readers decrypt before they apply the filter, and encrypted
        // bytes would hardly shrink.
        if (encryption)
            data = encryption->encrypt(encryption->streamMethod(), std::move(data), number, 0);
        startObject(number, 0);
        writeStream("<</Type/ObjStm/Filter/FlateDecode/N " + std::to_string(end - start) + "/First "
                + std::to_string(index.size()) + ">>",
            data);
    }
    members_.clear();
}

std::string FileWriter::trailerEntries(const SavedFile* previous)
{
    // An update that reaches only number 11 after a file of 40 still has Size 40, or readers would
    // ignore the higher objects.
    const std::size_t size = std::max(entries_.size(), previous ? previous->objectCount : 0);
    std::string entries = "/Size " + std::to_string(size);
    if (previous)
        entries += "/Prev " + std::to_string(previous->crossReference);
    std::string trailer;
    writeValue(trailer, Value{document_.trailer}, {});
    // Without the << and >> around them, since the callers put the entries into a dictionary of
    // their own.
    return entries + trailer.substr(2, trailer.size() - 4);
}

// An update may have taken numbers from that list; its rest is given up.
void FileWriter::endFreeList(const SavedFile& previous)
{
    // A number below the old count that is written now but isn't saved may have been in the free
    // list. Entry 0 then links to itself, which ends the list; one such number is enough. Updates
    // that touch saved objects alone leave entry 0 as it was.
    for (std::size_t number = 1; number < std::min(entries_.size(), previous.objectCount); ++number)
        if (entries_[number].kind != FileEntry::Kind::absent && !document_.objects[number].isSaved)
            return add(0, {FileEntry::Kind::free, 0xFFFF, 0, 0});
}

// Some programs count the entries to number what they append, and would write over other objects.
// A few numbers may be spread over millions.
void FileWriter::listGaps(const SavedFile* previous)
{
    constexpr std::size_t mostGaps = 10'000;
    // Gaps below the old count are covered by earlier sections. After a file of 50, new objects 52
    // and 55 leave 50, 51, 53 and 54 to be marked free.
    const auto start = std::min(entries_.size(), previous ? previous->objectCount : 0);
    const auto isAbsent
        = [](const FileEntry& entry) { return entry.kind == FileEntry::Kind::absent; };
    if (std::count_if(
            entries_.begin() + static_cast<std::ptrdiff_t>(start), entries_.end(), isAbsent)
        > static_cast<std::ptrdiff_t>(mostGaps))
        return;
    for (std::size_t number = start; number < entries_.size(); ++number)
        if (isAbsent(entries_[number]))
            markFree(static_cast<std::uint32_t>(number));
}

void FileWriter::writeCrossReference(bool asStream, const SavedFile* previous)
{
    // A table has no way to list a compressed object, so a file with members needs the stream.
    if (!asStream) {
        if (previous)
            endFreeList(*previous);
        listGaps(previous);
        crossReference_ = position();
        out_.text() += "xref\n";
        // A first table has no gaps. The numbers in them form no list: some readers look for
        // objects where its links seem to lead.
        const FileEntry gap{FileEntry::Kind::free, 0xFFFF, 0, 0};
        for (const auto& [first, count] :
            previous ? runsOf(entries_) : std::vector{std::pair{std::size_t{0}, entries_.size()}}) {
            out_.text() += std::to_string(first) + ' ' + std::to_string(count) + '\n';
            for (std::size_t number = first; number < first + count; ++number) {
                const FileEntry& entry
                    = entries_[number].kind == FileEntry::Kind::absent ? gap : entries_[number];
                char line[32];
                // Readers compute where an entry stands, so each line must have exactly twenty
                // bytes, with the space before the line end.
                std::snprintf(line, sizeof line, "%010zu %05u %c \n", entry.position,
                    entry.generation, entry.kind == FileEntry::Kind::free ? 'f' : 'n');
                out_.text() += line;
            }
        }
        out_.text() += "trailer\n<<" + trailerEntries(previous) + ">>\n";
    } else {
        const std::uint32_t number = document_.takeFreeNumber();
        crossReference_ = position();
        // The stream lists itself too, so its entry must exist before the gaps and runs are looked
        // for.
        startObject(number, 0);
        listGaps(previous);
        std::string index, data;
        for (const auto& [first, count] : runsOf(entries_)) {
            index += std::to_string(first) + ' ' + std::to_string(count) + ' ';
            for (std::size_t i = first; i < first + count; ++i) {
                const FileEntry& entry = entries_[i];
                const bool isCompressed = entry.kind == FileEntry::Kind::compressed;
                // Eight bytes an entry, as W says. A plain object at offset 300 gives 01, 00 00 00
                // 01 2C, 00 00; member 3 of object stream 12 gives 02, 00 00 00 00 0C, 00 03.
                appendField(data,
                    entry.kind == FileEntry::Kind::free ? 0
                        : isCompressed                  ? 2
                                                        : 1,
                    1);
                appendField(data, entry.position, 5);
                appendField(data, isCompressed ? entry.index : entry.generation, 2);
            }
        }
        // Never encrypted, as readers need it before they can have the key. Its dictionary also
        // serves as the trailer.
        writeStream("<</Type/XRef/W[1 5 2]/Index[" + index + "]/Filter/FlateDecode"
                + trailerEntries(previous) + ">>",
            deflateBytes(data));
    }
    out_.text() += "startxref\n" + std::to_string(crossReference_) + "\n%%EOF\n";
}

}
