#pragma once

#include "pellumo/api/table.h"

// Certificates, digests and encryption.

#define PELU_TABLE DoravizurUrovar
#include "pellumo/api/declare_table.h"
