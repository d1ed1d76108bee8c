#pragma once

#include <string>
#include <string_view>

// Makes an XDP package name another PDF. One that names none stays as it is.
void SetXDPFormAddress(std::string& package, std::string_view address);
