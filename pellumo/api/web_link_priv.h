#pragma once

#include "pellumo/api/web_link.h"

// Submission of forms over links.

#define PELU_TABLE WebLinkPriv
#include "pellumo/api/declare_table.h"
