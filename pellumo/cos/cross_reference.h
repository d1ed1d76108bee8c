#pragma once

#include "pellumo/cos/document.h"
#include "pellumo/cos/lexer.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace pellumo::cos {

// False for numbers that no file of this size can have earned: they would only cost memory.
bool isObjectNumber(std::int64_t number, std::string_view file);

// The merged cross-reference sections of a file, newest first.
struct CrossReference {
    std::vector<FileEntry> entries; // by object number
    std::size_t start = 0; // of the newest section
    bool isStream = false; // the newest section is a stream, not a table
    bool hasStreams = false; // some section is
    std::vector<std::size_t>
        sections; // where each begins: what an update has changed stands before
};

// Where the data of a stream ends: after `length` bytes, when that is true, else at its end mark.
std::size_t findStreamEnd(
    std::string_view file, std::size_t data, std::optional<std::int64_t> length);

// The offset that the end of the file names; 0 when it names none. What follows that end is no part
// of the file, or an update that was cut off.
struct FileEnd {
    std::size_t crossReference = 0;
    std::size_t rest = 0;
};
FileEnd findFileEnd(std::string_view file);

// Follows the sections from `start` and fills the document's trailer. False when anything about
// them is damaged.
bool readCrossReference(
    CosDocRecord& document, std::string_view file, std::size_t start, CrossReference& result);

// What a dictionary says of itself directly. No node and no atom is made for it: a file may have
// more names than there are atoms.
struct Outline {
    std::string type;
    std::optional<std::int64_t> length;
};
// Nothing when no dictionary follows. Else the lexer is behind it afterwards.
std::optional<Outline> readOutline(Lexer& lexer);

// Calls `visit` with each number that the text refers to, or seems to.
void visitReferredNumbers(
    std::string_view text, const std::function<void(std::size_t number)>& visit);

// What stands in a file whose sections are useless, in the order of the file: a later object of the
// same number replaces an earlier one. Fills the document's trailer as far as there is one.
struct FoundObject {
    std::uint32_t number;
    std::uint16_t generation;
    std::size_t position;
    bool isObjectStream;
};
std::vector<FoundObject> findObjects(CosDocRecord& document, std::string_view file);

}
