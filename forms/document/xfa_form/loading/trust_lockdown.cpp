/*
 * Tells whether a policy flag or a list of certificates in either preference section limits trust
 * to certified documents.
 */
#include "forms/document/xfa_form/document_context.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

bool hasTrustedCertificates(const char* section)
{
    const CAS::Cab names
        = CAS::Cab::own(PeluView.getPrefTable(section, "TrustCertifiedDocumentsByOIDs"));
    return names.numKeys() > 0;
}

}

bool IsTrustLockdownActive()
{
    constexpr std::uint32_t trustsCertifiedAlone = 8;
    // Worked out on the first call and kept, so later changes of the preferences have no effect
    // until a restart.
    static const bool isActive = PeluViewUserInterface.getPolicyFlags() & trustsCertifiedAlone
        || hasTrustedCertificates("FeatureLockdown") || hasTrustedCertificates("TrustManager");
    return isActive;
}
