#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

class ImportMisfits;

// FDF may bring more than values: scripts, which are saved with the form, and lists in which the
// same words stand for something else. Made before an import, this knows what came with it.
class FormBeforeImport {
public:
    explicit FormBeforeImport(PDDoc document);
    void noteChanges(ImportMisfits& misfits) const;

private:
    struct OfField {
        FormString name;
        std::vector<std::u16string> scripts;
        std::vector<std::pair<std::u16string, std::u16string>> items;
    };
    static std::map<std::u16string, OfField> readFields(PDDoc document);

    PDDoc document_;
    std::map<std::u16string, OfField> fields_;
    std::map<std::u16string, std::u16string> ofDocument_;
};
