#include "forms/actions/submit/mailto.h"
#include "forms/host/tables/host_calls.h"
#include "forms/workflow/workflow_manager.h"
#include "pellumo/api/errors.h"

// No form can be distributed yet, so none can be returned.

bool DocFormState::checkEmailSubmit(const SubmitRequest&)
{
    return false;
}
MailFields DocFormState::getMailFields() const
{
    return {};
}
void DocFormState::recordSubmission(const SubmitRequest&) { }
void DocFormState::submitToCollection(CAS::File&, const CAS::Text&, const CAS::Text&)
{
    raiseHostError(errNotSupported);
}
bool DocFormState::describeSubmitButton(CPDField*, CAS::Text&) const
{
    return false;
}
void DistributeFormCommand(void*) { }
bool DistributeFormEnabled(void*)
{
    return false;
}
