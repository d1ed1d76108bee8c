#pragma once

#include "forms/util/strings/form_string.h"

#include <cstdint>
#include <vector>

class CPDField;
class CPDFieldTree;

// The order in which a document's fields are calculated. It holds their full names, which may name
// a field twice, or none any more. Files keep it as the form's CO array.
class CalcOrderList {
public:
    std::int32_t count() const { return static_cast<std::int32_t>(names_.size()); }
    std::int32_t indexOfName(const FormString& fullName) const; // the first; -1 when it isn't there
    CPDField* fieldAt(
        CPDFieldTree* tree, std::int32_t index) const; // null when no field has the name

    // Past the end it appends; nothing for a null field or a negative position.
    void insertField(std::int32_t position, const CPDField* field);
    void removeAt(std::int32_t index);

    static constexpr std::int32_t atEnd = 0x7FFFFFFF;

private:
    std::vector<FormString> names_; // in the kinds that their characters call for
};

// The order that the document holds, as far as it can be read.
CalcOrderList ReadCalcOrder(PDDoc document);

// Names without a field are left out. An empty list removes the array.
void WriteCalcOrder(PDDoc document, const CalcOrderList& list);
