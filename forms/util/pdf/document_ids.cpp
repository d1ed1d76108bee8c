/*
 * Gets a document's identifiers from the host, checks whether the changing one may come from the
 * second of saving alone, and finds an open document by its permanent one.
 */
#include "forms/util/pdf/document_ids.h"

#include "forms/host/files/file.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <string_view>

std::string GetDocIdBytes(PDDoc document, DocIdPart part)
{
    const auto number = static_cast<std::int32_t>(part);
    // A call without a buffer gives the length, and the second fills a string of that size.
    const std::int32_t length = PDModel.getDocId(document, number, nullptr, 0);
    std::string id(static_cast<std::size_t>(length), '\0');
    PDModel.getDocId(document, number, id.data(), length);
    return id;
}

bool HasDocIdOfItsSecond(PDDoc document)
{
    constexpr std::string_view mark = "\n%\xBF\xF7\xA2\xFE"; // of qpdf, behind "%PDF-1.7"
    constexpr std::size_t longestHeader = 32;
    std::string header(longestHeader, '\0');
    // When the file can't be opened the header stays all zero bytes, so the mark is not found and
    // the answer is no.
    tryHost([&] {
        CAS::File file;
        file.open(GetPathOfDocument(document), fileOpenRead);
        header.resize(file.read(header.data(), longestHeader));
    });
    if (header.find(mark) == header.npos)
        return false;
    const std::string former = GetDocIdBytes(document, DocIdPart::ofFormerRevision);
    return former.empty() || former == GetDocIdBytes(document, DocIdPart::changing);
}

bool MatchDocByPermanentId(ViewDoc view, void* query)
{
    auto& [wanted, found] = *static_cast<DocIdQuery*>(query);
    const PDDoc document = PeluView.getPDFDocument(view);
    const HostFile file = document ? PDModel.getDocFile(document) : nullptr;
    // True goes on to the next document, false ends the search. A document without a file is
    // passed over, as it has no path to give.
    if (!file || GetDocIdBytes(document, DocIdPart::permanent) != wanted)
        return true;
    found.fromFile(file);
    return false;
}
