#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

class CPDField;
class ImportMisfits;

// FDF may bring more than values: actions, lists in which the same words stand for something else,
// flags that hide a field. Whoever fills in the form afterwards takes it for what it was.

// All of a field but its value.
class FieldDesign {
public:
    explicit FieldDesign(CPDField& field);
    // Tells the misfits what has become of the field since.
    void noteChanges(CPDField& field, ImportMisfits& misfits) const;

private:
    std::string actions_, look_;
    std::vector<std::pair<std::u16string, std::u16string>> items_; // what is shown, what it means
};

// Scripts of the data can change any field, add some, and stay in the form. Made before they run.
class FormBeforeImport {
public:
    explicit FormBeforeImport(PDDoc document);
    void noteChanges(ImportMisfits& misfits) const;

private:
    struct OfField {
        FormString name;
        FieldDesign design;
    };

    PDDoc document_;
    std::map<std::u16string, OfField> fields_;
    std::map<std::u16string, std::u16string> ofDocument_;
};
