#pragma once

#include "forms/util/pdf/pdf_objects.h"

#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

// The name that a field has in its own form, before a program has joined that with others: qpdf
// calls the fields of the second one "name+1", and pdftk "1.name".
std::u16string GetNameInOneForm(std::u16string name);

// Whether two fields of one name can be two fields. Buttons are places of one, but for boxes that
// are ticked in the same way.
bool CanStandAlone(CosObj one, CosObj other);

// Names for the fields of further copies of a form that are in one file: "name_2", "name_3", ...
class CopyNames {
public:
    // Gives the field the first of them for which `isTaken` is false, or the one that a field of
    // its former name has got on the same page, unless it is to stand alone.
    using IsTaken = std::function<bool(const FormString& name)>;
    void give(CosObj field, CosObj page, const IsTaken& isTaken, bool isAlone = false);

    // Other programs that join files have other names for the copies: "name+1", or "1.name".
    void recognize(CosObj form);

    // Once all have their names: where an action or script of a copy names fields, it means those
    // of the same copy. Its totals are calculated like those of the first one.
    void follow(CosObj form) const;

private:
    std::map<std::pair<std::u16string, CosObj>, std::pair<FormString, int>> byPage_;
    std::map<std::u16string, int> copies_;
    // With the former names; none for a group that was put around all of a copy.
    std::map<int, std::vector<std::pair<CosObj, FormString>>> named_;
};
