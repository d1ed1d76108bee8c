#pragma once

#include "forms/fields/above/submit_request.h"

// What the arguments of `submitForm` say of the format.
struct SubmitChoices {
    const char* format = nullptr; // "PDF", "XFDF", "HTML", "XDP", "XML", "XFD" or "URLENCODED"
    bool asFDF = true; // else as an HTML form
    bool asXFDF = false;
    bool asPDF = false;
    bool byGet = false;
    bool appendSaves = false;
    bool embedForm = false;
    bool withoutFileName = false;
    bool emptyFields = false;
    bool canonical = false;
    bool annotations = false;
    bool ownAnnotationsOnly = false;
    bool annotationNames = false;

    std::uint32_t flags() const; // of SubmitFlag
};
