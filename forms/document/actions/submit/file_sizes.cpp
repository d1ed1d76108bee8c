#include "forms/document/actions/submit/file_sizes.h"

#include "forms/document/actions/form_actions.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <map>

namespace {

std::map<PDDoc, std::int64_t> sizes;

}

void TrackDocumentFileSize(PDDoc document, const SaveParams& params)
{
    if (params.flags & SaveParams::copy) // its own file stays as it is
        return;
    if (params.flags & SaveParams::full)
        sizes.erase(document);
    else if (const HostFile file = PDModel.getDocFile(document))
        sizes.emplace(document, PeluSupport.getFileSize64(file));
}

std::optional<std::int64_t> GetOriginalFileSize(PDDoc document)
{
    const auto found = sizes.find(document);
    return found == sizes.end() ? std::nullopt : std::optional{found->second};
}

void ForgetDocumentFileSize(PDDoc document)
{
    sizes.erase(document);
}
