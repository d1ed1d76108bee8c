#pragma once

#include "pellumo/cos/encryption.h"
#include "pellumo/cos/pdf_version.h"
#include "pellumo/cos/shared_bytes.h"
#include "pellumo/cos/value.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <queue>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

namespace pellumo::cos {

class PdfFile;

// In the order of the file or of insertion. Keys stand apart from the values: a search runs over
// sixteen bits an entry, so that even a dictionary of thousands needs no index.
struct Dictionary {
    std::vector<Atom> keys;
    std::vector<Value> values;

    Value find(Atom key) const;
    void put(Atom key, Value value);
    void remove(Atom key);
};

using Array = std::vector<Value>;

struct Stream {
    Dictionary dictionary;
    SharedBytes bytes; // the data as its filters left them, unless isInFile
    // Not empty until somebody asks for the data, which are then made; the filters are applied to
    // them.
    std::function<std::string()> make;
    bool isInFile = false;
    Encryption::Method fileEncryption = Encryption::Method::none;
    std::size_t fileOffset = 0;
    std::size_t fileLength = 0;
};

// A scalar is here when it is an indirect object or needs more room than a Value has. What was
// destroyed holds the null value.
using Content = std::variant<Value, std::int64_t, double, std::string, Array, Dictionary,
    std::unique_ptr<Stream>>;

// An indirect object of the document. It is read from the file when it is first asked for.
struct IndirectObject {
    enum class State : std::uint8_t { unread, reading, read, missing, destroyed };

    CosObj node = nullptr; // null unless read
    std::uint16_t generation = 0;
    State state = State::missing;
    bool isSaved = false; // the document's file lists it, if only as it was before a change
};

// Where a file keeps an object.
struct FileEntry {
    enum class Kind : std::uint8_t { absent, free, plain, compressed };

    Kind kind = Kind::absent;
    std::uint16_t generation = 0;
    std::uint32_t index = 0; // in the object stream
    std::size_t position = 0; // an offset, or the number of the object stream
};

// The document's file as it was last opened or written, for the next save to append to.
struct SavedFile {
    bool startsWithOriginal = false; // with the bytes of the PdfFile
    FilePieces rest; // what follows those
    bool isRestSigned = false; // it holds a signature
    std::size_t objectCount = 0; // one more than the highest number that is listed
    std::size_t crossReference = 0; // its newest section; 0 when that is damaged, or none is there
    bool isStream = false; // that section is a stream, not a table
    std::vector<FileEntry> updated; // what was written since it was opened, by number
};

}

// A node: one object for its life.
struct alignas(16) CosObjRecord {
    CosDoc document;
    std::uint32_t number; // 0 for a direct object
    std::uint32_t id; // no two nodes of the process share one
    // The document's revision when this was last changed; 0 as long as it is what the file holds.
    std::uint32_t revision;
    bool isHex = false; // a string to be written in hexadecimal
    // How often a direct object stands in others; those that were read from a file don't know.
    static constexpr std::uint8_t unknownHolders = 255;
    std::uint8_t holders = unknownHolders;
    bool isLoose = false; // it was released, and nothing is known to refer to it
    pellumo::cos::Content content;
};

struct CosDocRecord {
    using Value = pellumo::cos::Value;

    CosDocRecord();
    ~CosDocRecord();
    CosDocRecord(const CosDocRecord&) = delete;

    // A direct object.
    CosObj makeNode(pellumo::cos::Content content, std::uint32_t revision);
    // Gives a direct object the next free number.
    void makeIndirect(CosObj node);
    std::uint32_t takeFreeNumber(); // of generation 0
    // As it was opened. What nobody has read of it yet may refer to that.
    bool isOfOpenedFile(std::uint32_t number) const;

    // The object that a value stands for: what a reference names, and null for what is missing.
    Value resolve(Value value);

    const std::uint32_t serial;
    std::deque<CosObjRecord> nodes; // as long as the document: no handle dangles
    // Nodes of appearances and copies that were destroyed, in that order. They become others once
    // so many have followed them that nobody can still have them in hand.
    std::deque<CosObj> formerNodes;
    // What nobody is to use any more, in that order, with the ids of the nodes. It goes once so
    // many have followed that nobody can still have it in hand; indirect objects, once nothing
    // names them.
    std::deque<std::pair<CosObj, std::uint32_t>> released;
    std::vector<std::pair<CosObj, std::uint32_t>> releasedIndirect;
    std::vector<pellumo::cos::IndirectObject> objects; // by number
    CosObj trailer;
    std::uint32_t revision = 1; // counts the saves
    bool isDirty = false;
    bool hasLostSignatures = false; // all that its file has, as of the last save
    std::unordered_map<CosObj, std::vector<Atom>> keysLeftOut; // of files, by dictionary
    std::unique_ptr<pellumo::cos::PdfFile> file; // null for a document that wasn't opened from one
    pellumo::cos::SavedFile saved;
    std::string idOfCopy; // as DocumentId has it
    std::vector<std::string> formerIds; // the same
    pellumo::cos::PdfVersion headerVersion;
    // That its file doesn't use, the lowest first.
    std::priority_queue<std::uint32_t, std::vector<std::uint32_t>, std::greater<>> reusableNumbers;
    // Of objects that were destroyed before its file had them. Others may still refer to them, and
    // must find nothing there.
    std::vector<std::uint32_t> droppedNumbers;
    std::size_t droppedNumbersInUse = 0; // of them and of the above, when they were last looked at
    std::size_t newNames = 0; // that its file has brought
    int enumerations = 0; // under way; what they go through may be in no node any more

private:
    void dropUnnamed();
    Value read(std::uint32_t number);
};

namespace pellumo::cos {

// The open document with this serial number, or null.
CosDoc findDocument(std::uint32_t serial);

// The dictionary of a dictionary or stream; null for anything else.
Dictionary* dictionaryOf(CosObj node);
Array* arrayOf(CosObj node);
Stream* streamOf(CosObj node);

// A container has taken a direct object, or let go of it.
void countHolder(Value value);
void discountHolder(Value value);

// Gives back an object, and the direct ones that nothing but it holds.
void giveBackWithParts(CosObj object);

// Whether files get this entry.
bool isWritten(CosObj dictionary, Atom key);
// Whether a damaged file has lost what the value names. Some programs draw nothing at all when an
// entry leads nowhere, and do well without it.
bool isLost(const CosDocRecord& document, Value value);

// Calls `visit` with each value that stands directly in the node, and in the direct objects inside
// it, however deep; `asWritten` leaves out what files don't get.
template <class Visit> void visitDirectValues(CosObj node, Visit visit, bool asWritten = false)
{
    std::vector<CosObj> waiting{node};
    const auto take = [&](Value value) {
        visit(value);
        if (value.node())
            waiting.push_back(value.node());
    };
    while (!waiting.empty()) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        if (const auto* array = arrayOf(next)) {
            for (const Value item : *array)
                take(item);
        } else if (const auto* dictionary = dictionaryOf(next)) {
            const bool isWhole = !asWritten || next->document->keysLeftOut.empty();
            for (std::size_t i = 0; i < dictionary->values.size(); ++i)
                if (isWhole || isWritten(next, dictionary->keys[i]))
                    take(dictionary->values[i]);
        }
    }
}

}
