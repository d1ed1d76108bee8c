#pragma once

#include "pellumo/api/table.h"

// E-mail.

#define PELU_TABLE SendMail
#include "pellumo/api/declare_table.h"
