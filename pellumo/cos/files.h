#pragma once

#include "pellumo/api/types.h"
#include "pellumo/cos/pdf_version.h"
#include "pellumo/cos/shared_bytes.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// PDF documents in files. What a document holds is read and changed through objects.h;
// newDocument and closeDocument stand there too.

namespace pellumo::cos {

inline constexpr std::string_view pdfMark = "%PDF-";
inline constexpr std::string_view signatureMark = "/ByteRange";

enum class OpenResult {
    opened,
    missing, // there is no such file
    unreadable, // it can't be read, or it is damaged beyond repair
    notPdf,
    wrongPassword, // encrypted, and every password that was offered is wrong
    needsCertificate, // encrypted, but not with a password
};

// Asked when the empty password fails, and again after each wrong answer; nothing gives up.
using AskPassword = std::function<std::optional<std::string>()>;

// `document` is set when the result is `opened`. The file may be renamed, replaced or removed while
// the document is open.
OpenResult openFile(const std::string& path, CosDoc& document, const AskPassword& ask = {});

// The same for what a file holds, whose header begins with `mark`: FDF has the syntax of PDF.
OpenResult openBytes(
    SharedBytes bytes, std::string_view mark, CosDoc& document, const AskPassword& ask = {});

// What the file held then; nothing for a document without one.
SharedBytes bytesOfFile(CosDoc document);

// The whole document takes the place of what the open file holds, under a first line of its own.
void saveCosDoc(CosDoc document, HostFile file, std::uint32_t flags, const char* header);

// Writes the document to `path`, which may be the file it came from: beside it first and then
// renamed, so that whatever stood there stays whole until the new file is. Objects that nothing
// refers to are left out. Handles and object numbers keep their meaning. The document counts as
// unmodified afterwards. Raises errFile, with the old file untouched, when it can't be written.
// A signed document is saved incrementally, here and by saveCopy.
void saveWhole(CosDoc document, const std::string& path);

// The same, but the document stays as it is, modified or not, and so does what a later incremental
// save begins with.
void saveCopy(CosDoc document, const std::string& path);

// Like saveWhole, but what the document's file holds comes first, byte for byte, and the changed
// objects follow: signatures over earlier revisions stay valid. A document without a file is saved
// whole.
void saveIncrementally(CosDoc document, const std::string& path);

// Whether its file holds a signature, so that saves only append to it. A signature that was
// taken out of the document counts until the next save, which leaves nothing of what was signed
// unless another one needs it.
bool isSigned(const CosDocRecord& document);

// Writes the bytes of a signed document as they are: what follows a signature counts as a change of
// what was signed. False, and nothing is written, for one that isn't signed.
bool saveUnchanged(CosDoc document, const std::string& path);

// Saves with a signature over the whole file but its own value: `signature` is an indirect
// dictionary, which gets its ByteRange and Contents. What nobody has signed before is written anew:
// what was cleared would stay under the signature for good. The value is what `sign` makes of the
// pieces of the file that it covers, in their order, and has at most `room` bytes. False when it
// makes none or a longer one; the file is then as it was, or has been saved without a signature.
using SignBytes = std::function<std::string(std::span<const std::string_view> covered)>;
bool saveSigned(CosDoc document, const std::string& path, CosObj signature, std::size_t room,
    const SignBytes& sign);

// Whether the end of its file is missing, so that it may be older than what was saved last.
bool isFileIncomplete(CosDoc document);

// Whether the file that was opened had got the one object by a later update than the other. False
// for direct ones, and where a program has written the whole file anew since.
bool isNewerInFile(CosObj object, CosObj than);

// Whether anything was made or changed since the document was opened or saved, or what
// setDocDirty said last.
bool isDocDirty(CosDoc document);

// The file's trailer: Root, Info, ID and, in an encrypted document, Encrypt. Info may be put there.
CosObj getTrailer(CosDoc document);

// The identifiers of the document, made when it has none: one for life, one new with each save.
// Empty for an encrypted document that has none, whose keys hang on that.
struct DocumentId {
    std::string permanent;
    std::string changing;
    std::string ofCopy; // the changing one of the last copy that was made here; empty before
    // The changing ones that the file has had before others have added to it, the last first.
    std::vector<std::string> former;
};
DocumentId getDocumentId(CosDoc document);
// But for the permanent one of an encrypted document, and that of the copy.
void setDocumentId(CosDoc document, DocumentId id);

// The catalog's version when it is above the header's.
PdfVersion getVersion(CosDoc document);
void setVersion(CosDoc document, PdfVersion version);

// Every save keeps the encryption as it is.
bool isEncrypted(CosDoc document);

// Whether the owner's password opened the document, which lifts every restriction; true for a
// document that isn't encrypted.
bool isOpenedAsOwner(CosDoc document);

}
