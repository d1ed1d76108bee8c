#include "forms/fields/support/doc_flags_guard.h"

#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

DocFlagsGuard::DocFlagsGuard(PDDoc document)
    : document_(document)
    , flags_(document ? PDModel.getDocFlags(document) : 0)
{
}

DocFlagsGuard::DocFlagsGuard(ViewDoc view)
    : DocFlagsGuard(view ? PeluView.getPDFDocument(view) : nullptr)
{
}

DocFlagsGuard::~DocFlagsGuard()
{
    if (document_) {
        PDModel.clearDocFlags(document_, ~flags_);
        PDModel.setDocFlags(document_, flags_);
    }
}
