#pragma once

#include <string>

// By this name the online service knows who asks.
extern std::string ServiceApplicationName;
