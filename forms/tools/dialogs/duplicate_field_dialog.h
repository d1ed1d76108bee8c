#pragma once

#include "pellumo/api/types.h"

// Asks on which pages fields are to be duplicated, from 0. False when the person cancelled.
bool RunDupFieldDialog(PageView pageView, std::int32_t& first, std::int32_t& last);
