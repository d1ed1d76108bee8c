#include "forms/document/workflow/datasets/form_file.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/xfa.h"

#include <utility>

FormFile::FormFile(const CAS::Path& path)
{
    ViewOfDocFile shown{.path = path};
    FindViewForDocFile(shown);
    document_ = shown.document;
    view_ = shown.view;
    if (document_)
        return;
    const auto authorize
        = hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>();
    document_ = PDModel.openDoc(path.handle(), path.fileSystem(), authorize, true);
}

FormFile::FormFile(PDDoc document)
    : document_{document}
    , view_{document ? PeluView.findViewDoc(document) : nullptr}
{
}

FormFile::~FormFile()
{
    if (document_ && !view_)
        tryHost([&] { PDModel.closeDoc(document_); });
}

PDDoc FormFile::release()
{
    return std::exchange(document_, nullptr);
}

void LoadFormWithoutWindow(PDDoc document)
{
    constexpr std::int32_t asForAWindow = 1;
    if (!PeluView.findViewDoc(document) && XFA.isXFADocument(document))
        XFA.convertDocumentForm(document, asForAWindow);
}

bool HasUnsavedChanges(PDDoc document)
{
    constexpr std::uint32_t needsSaving = 2;
    return PDModel.getDocFlags(document) & (docModified | needsSaving);
}
