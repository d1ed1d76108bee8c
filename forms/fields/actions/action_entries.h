#pragma once

#include "pellumo/api/types.h"

#include <optional>
#include <string>
#include <string_view>

// The entries of the actions that submit, reset and import. A list of fields is an array, or the
// null object; to exclude no list is to take all fields.

// The dictionaries of fields give way to their full names: in a new array, or in this one.
CosObj ConvertFieldListToNames(PDDoc document, CosObj fields, bool copy);

struct SubmitFormEntries {
    std::string url; // UTF-8
    std::uint32_t flags = 0; // of SubmitFlag
    CosObj fields = nullptr;
    std::optional<std::string> charset; // which writing leaves as it is
};
// Reading leaves names in the action's own list, too.
SubmitFormEntries ReadSubmitFormAction(PDAction action);
// Only the flags that the dialog offers are written.
void WriteSubmitFormAction(PDAction action, const SubmitFormEntries& entries);

struct ResetFormEntries {
    bool excludes = true;
    CosObj fields = nullptr;
};
ResetFormEntries ReadResetFormAction(PDAction action);
void WriteResetFormAction(PDAction action, const ResetFormEntries& entries);

CosObj GetActionFileSpec(PDAction action); // the null object when it has none
void SetActionFileSpec(PDAction action, CosObj fileSpecification);
