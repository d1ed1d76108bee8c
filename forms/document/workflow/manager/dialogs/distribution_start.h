#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

// Which way a form is to go.
struct DistributionStart {
    enum Choice {
        cancelled = 0,
        onlineService = 1, // through its desktop application
        email = 2,
        server = 3,
        webPage = 4, // that of the online service
        documentCentre = 5,
    };
    Choice choice = cancelled;
    CAS::Text serverName; // both empty for the internal server
    CAS::Text serverURL;
};
DistributionStart RunDistributionStartDialog(ViewDoc view);
