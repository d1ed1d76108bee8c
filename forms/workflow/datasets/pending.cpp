#include "forms/workflow/data_sets.h"
#include "forms/workflow/envelopes.h"
#include "forms/workflow/workflow_manager.h"

// Nothing looks after a response or a data set while a window shows it.
void AddReturnedFormToDataSet(DocFormState&) { }
void TrackOpenDataSet(DocFormState&) { }

// No file is an archive yet.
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
