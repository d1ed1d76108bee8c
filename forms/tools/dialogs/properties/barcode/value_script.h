#pragma once

#include "forms/util/strings/form_string.h"

#include <span>
#include <string>
#include <vector>

// The Calculate scripts that put a form's data into a barcode. Other programs know them by their
// very characters.

enum class BarcodeEncoding : std::int32_t { xfdf = 0, values = 1, namesAndValues = 2, custom = 3 };

// The address only counts for XFDF. A custom script begins as the present one, which is no longer
// taken for a generated one then, or as a sample.
std::u16string BuildBarcodeValueScript(BarcodeEncoding encoding, std::span<const FormString> fields,
    std::u16string_view href, std::u16string_view present = {});

BarcodeEncoding DetectBarcodeValueMode(std::u16string_view script);
std::vector<FormString> ReadBarcodeScriptFields(std::u16string_view script); // none without a list
