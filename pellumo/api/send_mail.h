/*
 * Declares the host's mail table and a callback type.
 */
#pragma once

#include "pellumo/api/table.h"

// E-mail.

using EmailProc = std::int32_t (*)(void* clientData);

// Must stand before the include, which reads it.
#define PELU_TABLE SendMail
#include "pellumo/api/declare_table.h"
