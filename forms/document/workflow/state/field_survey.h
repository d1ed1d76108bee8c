#pragma once

#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

class FieldAdaptor;

// How a form's own buttons send it.
enum class SubmitKind : std::int16_t {
    none = 0,
    email = 1,
    url = 2,
    conflicting = 3, // to different places
    unknown = 4, // not examined yet
};

struct SubmitButton {
    FormString name; // full; null for a field without one
    CAS::Text target; // the e-mail address or the URL
};

// What walks over the fields of a form have found.
struct FieldSurvey {
    SubmitKind submitKind = SubmitKind::unknown;
    std::vector<SubmitButton> submitButtons; // the first counts; the others send to the same place
    bool submitRescan = true; // the note of the distribution is to be looked at first

    std::optional<bool> isFillable; // a form that people would want to fill in
    std::optional<bool> hasRequiredField; // one that can be filled in now

    std::uint32_t countedFields = 0; // on pages, without buttons
    std::uint32_t textFields = 0;
    std::uint32_t unsignedSignatureFields = 0;
};

// Every field that has widgets, or that an XFA form has, until the routine answers false. False
// when it did.
bool VisitDocumentFields(PDDoc document, const std::function<bool(const FieldAdaptor&)>& routine);
