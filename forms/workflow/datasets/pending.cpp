#include "forms/host/tables/host_calls.h"
#include "forms/workflow/data_sets.h"
#include "forms/workflow/envelopes.h"
#include "forms/workflow/workflow_manager.h"
#include "pellumo/api/errors.h"

// No file is a data set or an archive yet.

PDDoc BuildDataSetFile(DocFormState&, CAS::Cab&)
{
    return nullptr;
}
bool HasFilledFields(DocFormState&)
{
    return false;
}
void AddReturnedFormToDataSet(DocFormState&) { }
void TrackOpenDataSet(DocFormState&) { }
void AddReturnedFormsToDataSet(PDDoc, const std::vector<CAS::Path>&, const CAS::Text&)
{
    raiseHostError(errNotSupported);
}
CAS::Cab GetArchiveHistory(DocFormState&)
{
    return {};
}
bool ValidateArchiveFile(const CAS::Path&, PDDoc*)
{
    return false;
}

// No document is an envelope.
PDDoc OpenEnvelopeForm(PDDoc)
{
    return nullptr;
}
