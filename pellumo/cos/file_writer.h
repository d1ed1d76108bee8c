#pragma once

#include "pellumo/cos/cross_reference.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/shared_bytes.h"

#include <string>
#include <string_view>
#include <vector>

namespace pellumo::cos {

// Writes objects one after the other, and at the end the cross-reference section that lists them.
class FileWriter {
public:
    // `position` is where the output begins in the file, counted from its header.
    FileWriter(CosDocRecord& document, std::size_t position);

    void writeHeader(const char* line); // of a whole file; null is that of a PDF
    void startUpdate(); // of one that is there, which may end in the middle of a line
    void writeObject(CosObj node);
    void copyObject(std::uint32_t number, const SharedBytes& text);
    void markFree(std::uint32_t number);
    void writeNull(std::uint32_t number);
    // What stands in the file already, unless the section lists the number by now.
    void listKept(const std::vector<FileEntry>& entries);

    // Members of object streams, which writeMembers writes once all of them are known.
    void addMember(CosObj node);
    void addMember(std::uint32_t number, std::string_view text);
    void writeMembers();

    // `previous` is the file that this section is appended to; null for a whole file.
    void writeCrossReference(bool asStream, const SavedFile* previous);

    FilePieces takePieces() { return std::move(out_); }
    std::size_t crossReferencePosition() const { return crossReference_; }
    const std::vector<FileEntry>& entries() const { return entries_; } // of the section, by number

private:
    struct Member {
        std::uint32_t number;
        std::string text;
    };

    void add(std::uint32_t number, const FileEntry& entry);
    void startObject(std::uint32_t number, std::uint16_t generation);
    void writeStream(const std::string& dictionary, const SharedBytes& data);
    std::string trailerEntries(const SavedFile* previous);
    void endFreeList(const SavedFile& previous);
    void listGaps(const SavedFile* previous);
    std::size_t position() const { return start_ + out_.size(); }

    CosDocRecord& document_;
    std::size_t start_;
    FilePieces out_;
    std::vector<FileEntry> entries_;
    std::vector<Member> members_;
    std::size_t crossReference_ = 0;
};

}
