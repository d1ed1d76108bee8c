#pragma once

#include "forms/engine/base/xq_string.h"

#include <string>

std::string DecodeBase64(const xqString& text);
