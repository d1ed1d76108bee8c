#pragma once

#include "forms/host/files/path.h"
#include "pellumo/api/uitcore.h"

// Who returns a form that was distributed.

class CEVE2AskUserIdentityDlg {
public:
    explicit CEVE2AskUserIdentityDlg(ViewDoc form);
    ItemId run(); // okItemId when he has answered

    CAS::Text name;
    CAS::Text email;
    bool staysAnonymous = false;
};

CAS::Text BuildFormsMetadataBlock(PDDoc document, const CAS::Text& respondentName,
    const CAS::Text& respondent, const CAS::Text& identityId, const CAS::Text& submissionId);
