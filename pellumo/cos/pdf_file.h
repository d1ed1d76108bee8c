#pragma once

#include "pellumo/cos/cross_reference.h"
#include "pellumo/cos/encryption.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/object_text.h"
#include "pellumo/cos/shared_bytes.h"

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace pellumo::cos {

// The file that a document was opened from, and its reader. libqpdf needs two seconds to list the
// values of 10,000 fields, and gives up on most files that were cut short; this one needs
// hundredths of a second, because it makes nothing but the nodes that are asked for. Only what is
// behind a password is worked out by qpdf.
class PdfFile {
public:
    // `mark` is what its header begins with.
    explicit PdfFile(SharedBytes bytes, std::string_view mark = pdfMark);

    // Fills the document's trailer and its list of objects.
    OpenResult open(CosDocRecord& document, const AskPassword& ask);

    // The object, not yet known by its number. Null when there is none.
    Value read(CosDocRecord& document, std::uint32_t number);

    // The data of a stream that isInFile, as its filters left them.
    SharedBytes streamBytes(CosObj stream) const;

    // The object as it stands in the file; its text is empty when it must be read to be written.
    ObjectText objectText(CosDocRecord& document, std::uint32_t number);

    // Tells the document which numbers it can use again, and makes the next new one free, too:
    // nothing in the file refers to them, since a reference to an object that isn't there must stay
    // null.
    void findFreeNumbers(CosDocRecord& document);

    // Whether something is lost of the objects that are packed together. Unpacks them all.
    bool lacksPackedObjects(CosDocRecord& document);
    // Whether that has found some that are too large to be unpacked.
    bool hasVastObjects() const { return hasVastObjects_; }

    // Whether something stands in the file under this number, read or not.
    bool hasObject(std::uint32_t number) const;

    // Whether an update has brought the one after what has brought the other.
    bool isNewer(std::uint32_t number, std::uint32_t than) const;

    // How the data of a stream are encrypted, and the object whose strings are not.
    Encryption::Method encryptionOf(CosObj stream) const;
    std::uint32_t encryptNumber() const { return encryptNumber_; }

    const SharedBytes& bytes() const { return bytes_; }
    bool holdsSignature() const;
    std::size_t headerOffset() const { return bytes_.size() - body_.size(); }
    PdfVersion version() const { return version_; }
    const CrossReference& crossReference() const { return crossReference_; }
    const Encryption* encryption() const { return encryption_.get(); }
    bool isRepaired() const { return isRepaired_; }
    bool isIncomplete() const { return isIncomplete_; } // its end was cut off

private:
    struct ObjectStream {
        bool readMembers(std::int64_t count, std::int64_t first, std::string_view file);
        std::optional<std::size_t> find(std::uint32_t number, std::size_t index) const;

        std::string text;
        std::vector<std::pair<std::uint32_t, std::size_t>> members; // numbers and offsets
    };

    bool readHeader();
    bool hasRoot(CosDocRecord& document);
    void findRoot(CosDocRecord& document);
    void findEncryption(CosDocRecord& document, const std::vector<FoundObject>& found);
    bool seemsEncrypted(const std::vector<FoundObject>& found) const;
    bool seemsCatalog(
        CosDocRecord& document, std::uint32_t number, const std::vector<std::size_t>& starts);
    void takeEntries(CosDocRecord& document);
    OpenResult decrypt(CosDocRecord& document, const AskPassword& ask);
    OpenResult repair(CosDocRecord& document, const AskPassword& ask);
    bool readPlain(CosDocRecord& document, std::uint32_t number, Value& result);
    void takeCutOffUpdate(CosDocRecord& document, std::size_t start);
    bool lacksParts(CosObj object, std::size_t firstNew) const;
    void makeStream(CosObj node, std::size_t data);
    const ObjectStream& objectStream(CosDocRecord& document, std::size_t number);
    void requireEnd() const;
    bool isReusable(std::size_t number) const;
    std::set<std::size_t> objectStreamNumbers() const;
    std::vector<std::size_t> findDanglingNumbers(CosDocRecord& document);

    SharedBytes bytes_;
    mutable std::optional<bool> holdsSignature_;
    std::string mark_;
    std::string_view body_; // from the header on: every offset counts from there
    PdfVersion version_;
    CrossReference crossReference_;
    std::unordered_map<std::size_t, ObjectStream> objectStreams_;
    std::size_t objectStreamRoom_;
    std::size_t bytesRead_ = 0; // of objects, one after the other
    std::unordered_set<std::uint32_t> copied_;
    std::optional<std::vector<std::size_t>> danglingNumbers_; // sorted; found when first needed
    std::unique_ptr<Encryption> encryption_;
    std::uint32_t encryptNumber_ = 0; // of the Encrypt dictionary, the one that isn't encrypted
    bool encryptsMetadata_ = true;
    bool isRepaired_ = false;
    bool isIncomplete_ = false;
    bool lacksPackedObjects_ = false;
    bool hasVastObjects_ = false;
};

}
