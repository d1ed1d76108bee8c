#pragma once

#include "pellumo/api/cryptography.h"
#include "pellumo/api/table.h"

// Certificates, digests and encryption. Certificates are in DER. Bytes that come out are host
// memory, for the caller to free; an entry that answers false gives none.

PELU_HANDLE(HostCertificate);

#define PELU_TABLE DoravizurUrovar
#include "pellumo/api/declare_table.h"
