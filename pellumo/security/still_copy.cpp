/*
 * Opens a second copy of a document from its file and keeps its handle in one variable, by which
 * isStillCopy knows it until CloseStillCopy resets it.
 */
#include "pellumo/security/still_copy.h"

#include "pellumo/api/xfa.h"
#include "pellumo/core/errors.h"
#include "pellumo/model/model.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/view/call_out.h"

namespace pellumo::security {
namespace {

PDDoc stillCopy = nullptr;

}

void CloseStillCopy::operator()(PDDoc document) const
{
    // The variable is reset after closing, so that code running meanwhile still finds the copy
    // marked.
    catchError([&] { model::closeDoc(document); });
    stillCopy = nullptr;
}

StillCopy openStillCopy(PDDoc document)
{
    const HostFile file = model::getDocFile(document);
    if (!file)
        return nullptr;
    const std::unique_ptr<PathRecord> path{support::getFilePath(file)};
    // Whoever has the document open has told its password.
    const auto asksNobody = [](PDDoc) { return false; };
    StillCopy copy{model::openDoc(path.get(), support::getFileFileSystem(file), asksNobody, true)};
    // Set before the conversion below, during which isStillCopy must already hold.
    stillCopy = copy.get();
    constexpr std::int32_t asForAWindow = 1;
    if (copy && XFA)
        view::callOut([&] { XFA.convertDocumentForm(copy.get(), asForAWindow); });
    return copy;
}

bool isStillCopy(PDDoc document)
{
    return document && document == stillCopy;
}

}
