#include "pellumo/cos/document_id.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/objects.h"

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

void store(CosDocRecord& document, const DocumentId& id, std::uint32_t revision)
{
    Array parts;
    for (const std::string& part : {id.permanent, id.changing}) {
        parts.emplace_back(document.makeNode(part, revision));
        parts.back().node()->isHex = true;
    }
    dictionaryOf(document.trailer)
        ->put(internAtom("ID"), Value{document.makeNode(std::move(parts), revision)});
}

}

DocumentId getDocumentId(CosDoc document)
{
    const CosObj parts = getDictEntry(document->trailer, internAtom("ID"));
    const auto part = [&](std::int32_t index) -> std::string {
        const CosObj string = getArrayItem(parts, index);
        return getObjectType(string) == CosKind::string ? std::get<std::string>(string->content)
                                                        : "";
    };
    if (getObjectType(parts) == CosKind::array && getArrayLength(parts) == 2)
        return {part(0), part(1)};
    // The keys of an encrypted document are made from its identifier, even from a missing one.
    if (isEncrypted(document))
        return {};
    const DocumentId id{newIdentifier(), newIdentifier()};
    store(*document, id, 0);
    return id;
}

void renewDocumentId(CosDoc document)
{
    const DocumentId id = getDocumentId(document);
    if (!id.permanent.empty())
        store(*document, {id.permanent, newIdentifier()}, document->revision);
}

}
