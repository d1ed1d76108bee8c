#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

class CPDField;

namespace pellumo {

enum class FieldType { text, checkBox, radioButtons, button, list, dropDown, signature, unknown };

// Full names are in UTF-8 here. Null when no field has the name.
CPDField* findField(PDDoc document, const std::string& fullName);
std::string fullNameOf(CPDField* field);
// What people know it by: its tool tip, or else its full name.
std::string labelOf(CPDField* field);

// What the dictionaries of a field say of it.
FieldType typeOf(CPDField* field);
const char* nameOf(FieldType type);
bool isReadOnly(CPDField* field);
bool takesSeveral(CPDField* field); // a list with several choices
bool isPassword(CPDField* field);

// The field's value in UTF-8; several choices are separated by commas.
std::string valueOf(CPDField* field);

std::vector<PDAnnot> widgetsOf(CPDField* field);
// Also those of dictionaries that share no more than the field's name.
std::vector<PDAnnot> allWidgetsOf(CPDField* field);

// The state that a check box or radio button has when it is on, and the one it has now.
std::string onState(PDAnnot widget);
std::string state(PDAnnot widget);
// What the field has as its value then: the widget's item of Opt, or else its on-state.
std::string exportValue(CPDField* field, PDAnnot widget);
// What such a name means to people: LaTeX writes the octal codes of a text string into it, and
// "\376\377\000S" is an S.
std::string readableState(const std::string& name);

struct Option {
    std::string value;
    std::string shown;
};
std::vector<Option> optionsOf(CPDField* field);

}
