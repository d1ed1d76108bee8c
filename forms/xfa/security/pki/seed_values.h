#pragma once

#include "forms/host/values/cab.h"
#include "forms/xfa/security/base/certificate_filter.h"

// What the form asks of a signer, as the host's signature service reads it.
CAS::Cab MakeSeedValueCabinet(const SignatureSeedValue& seed);
// The same for the recipients and the cipher that it may choose.
CAS::Cab BuildCertificateSpec(const EncryptionFilterInfo& filter);
