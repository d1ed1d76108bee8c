/*
 * Keeps the two-part ID in a document's trailer sound and current. Readers go through
 * getDocumentId, which first mends a damaged ID and, where an unencrypted document has none, makes
 * and stores one, so that the next call finds it. What is stored gets revision 0, the mark of what
 * the file holds, except in renewDocumentId, which uses the document's current revision. A failing
 * random source or digest raises an error.
 */
#include "pellumo/cos/document_id.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/pdf_file.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

namespace pellumo::cos {
namespace {

std::string newIdentifier()
{
    std::string identifier(16, '\0');
    if (RAND_bytes(reinterpret_cast<unsigned char*>(identifier.data()), 16) != 1)
        raiseError(errGeneral, "no random bytes");
    return identifier;
}

// For a file that has none. Whoever reads it again knows it again; equal files of two people have
// the same one.
std::string identifierOfContent(const CosDocRecord& document)
{
    if (!document.file)
        return newIdentifier();
    const std::string_view bytes = document.file->bytes();
    unsigned char digest[EVP_MAX_MD_SIZE];
    if (EVP_Digest(bytes.data(), bytes.size(), digest, nullptr, EVP_sha256(), nullptr) != 1)
        raiseError(errGeneral, "no digest");
    // SHA-256 gives 32 bytes; the first 16 are kept, as many as newIdentifier makes.
    return {reinterpret_cast<const char*>(digest), 16};
}

void store(CosDocRecord& document, const DocumentId& id, std::uint32_t revision)
{
    Array parts;
    for (const std::string& part : {id.permanent, id.changing}) {
        // The parts may be any bytes, hence hexadecimal; the new array is the one holder of each.
        parts.emplace_back(document.makeNode(part, revision));
        parts.back().node()->isHex = true;
        parts.back().node()->holders = 1;
    }
    dictionaryOf(document.trailer)
        ->put(internAtom("ID"), Value{document.makeNode(std::move(parts), revision)});
}

// Nothing where no string stands.
std::optional<std::string> partOf(CosObj id, std::int32_t index)
{
    const CosObj part
        = getObjectType(id) == CosKind::array ? getArrayItem(id, index) : getNullObject();
    if (getObjectType(part) != CosKind::string)
        return std::nullopt;
    return std::get<std::string>(part->content);
}

}

void mendDocumentId(CosDoc document)
{
    if (dictionaryOf(document->trailer)->find(internAtom("ID")).isNull())
        return;
    const CosObj id = getDictEntry(document->trailer, internAtom("ID"));
    const std::optional<std::string> first = partOf(id, 0);
    // Only an array of exactly two strings is left alone; one string, or a string and a number, is
    // replaced.
    if (first && partOf(id, 1) && getArrayLength(id) == 2)
        return;
    // The keys of an encrypted document are made from its identifier, even from a missing one.
    store(*document,
        {first.value_or(isEncrypted(document) ? "" : newIdentifier()),
            identifierOfContent(*document)},
        0);
}

void noteFormerId(CosDocRecord& document, CosObj id)
{
    // A missing second part is noted as an empty string.
    document.formerIds.push_back(partOf(id, 1).value_or(std::string{}));
}

DocumentId getDocumentId(CosDoc document)
{
    mendDocumentId(document);
    // After the mending, a first string implies a second, so both can be dereferenced.
    if (const CosObj id = getDictEntry(document->trailer, internAtom("ID")); partOf(id, 0))
        return {*partOf(id, 0), *partOf(id, 1), document->idOfCopy, document->formerIds};
    if (isEncrypted(document))
        return {};
    // Two equal parts say that no program has given this copy an identifier of its own.
    const std::string content = identifierOfContent(*document);
    const DocumentId id{document->file ? content : newIdentifier(), content};
    store(*document, id, 0);
    return id;
}

void setDocumentId(CosDoc document, DocumentId id)
{
    // The keys depend on the first part, so the caller's is dropped here.
    if (isEncrypted(document))
        id.permanent = getDocumentId(document).permanent;
    store(*document, id, 0);
}

void renewDocumentId(CosDoc document)
{
    const DocumentId id = getDocumentId(document);
    // Empty when an encrypted document has no first part; its ID then stays as it is.
    if (!id.permanent.empty())
        store(*document, {id.permanent, newIdentifier()}, document->revision);
}

}
