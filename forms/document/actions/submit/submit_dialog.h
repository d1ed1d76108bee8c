#pragma once

#include "pellumo/api/types.h"

#include <string>

// Lets the author of a submit-form action say what is sent where, and how.
class CPropsSubmitDialog {
public:
    // `fields` is an array of full names, or the null object for all. False when he cancelled.
    static bool run(ViewDoc view, std::string& url, std::uint32_t& flags, CosObj& fields);
};
