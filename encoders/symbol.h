#pragma once

#include "encoders/request.h"

#include <string_view>

// The symbol with its quiet zone. Its bits are the caller's to `delete[]`. Throws a PMPCode.
PMPResultRec DrawSymbol(const Request& request, std::string_view data);
