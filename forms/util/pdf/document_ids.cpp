#include "forms/util/pdf/document_ids.h"

#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

std::string GetDocIdBytes(PDDoc document, DocIdPart part)
{
    const auto number = static_cast<std::int32_t>(part);
    const std::int32_t length = PDModel.getDocId(document, number, nullptr, 0);
    std::string id(static_cast<std::size_t>(length), '\0');
    PDModel.getDocId(document, number, id.data(), length);
    return id;
}

bool MatchDocByPermanentId(ViewDoc view, void* query)
{
    auto& [wanted, found] = *static_cast<DocIdQuery*>(query);
    const PDDoc document = PeluView.getPDFDocument(view);
    const HostFile file = document ? PDModel.getDocFile(document) : nullptr;
    if (!file || GetDocIdBytes(document, DocIdPart::permanent) != wanted)
        return true;
    found.fromFile(file);
    return false;
}
