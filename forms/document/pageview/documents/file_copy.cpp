/*
 * Opens the file of a document once more, as a document of its own. The result owns it and closes
 * it through CloseFileCopy; when opening yields nothing it stays empty, and neither the locks are
 * touched nor the closer called.
 */
#include "forms/document/pageview/documents/file_copy.h"

#include "forms/fields/access/signature_locks.h"
#include "forms/host/files/path.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

void CloseFileCopy::operator()(PDDoc document) const
{
    PDModel.closeDoc(document);
}

FileCopy OpenFileCopy(PDDoc document)
{
    const CAS::Path path = GetPathOfDocument(document);
    const auto authorize
        = hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>();
    FileCopy copy{PDModel.openDoc(path.handle(), path.fileSystem(), authorize, true)};
    if (copy)
        LiftSignatureLocks(copy.get()); // a locked total may be too low all the same
    return copy;
}
