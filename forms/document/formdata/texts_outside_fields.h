#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "pellumo/api/types.h"

#include <vector>

// What somebody has written on the pages with a text tool or a pen, as comments over empty fields:
// people see an answer there, and data have none. Each has the name of its field. With the blank
// form at hand, it is all texts that this one lacks, also those beside the fields, and always those
// on the page that other programs show in the place of a live form.
std::vector<XFAOwnValue> ListTextsOutsideFields(PDDoc form, PDDoc blank = nullptr);
