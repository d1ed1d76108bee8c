#pragma once

#include "pellumo/api/table.h"

// SOAP requests.

#define PELU_TABLE SOAP
#include "pellumo/api/declare_table.h"
