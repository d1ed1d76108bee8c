#pragma once

#include "forms/util/pdf/pdf_objects.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

// The name that a field has in its own form, before a program has joined that with others: qpdf
// calls the fields of the second one "name+1", and pdftk "1.name".
std::u16string GetNameInOneForm(std::u16string name);

// Names for the fields of further copies of a form that are in one file: "name_2", "name_3", ...
class CopyNames {
public:
    // Gives the field the first of them for which `isTaken` is false, or the one that a field of
    // its former name has got on the same page, unless it is to stand alone.
    template <class IsTaken>
    void give(CosObj field, CosObj page, IsTaken isTaken, bool isAlone = false)
    {
        const FormString name = FormString::fromCosObj(Cos.getDictEntry(field, "T"_atom));
        auto& [own, copy] = byPage_[{name.units(), page}];
        if (isAlone)
            own = {};
        while (!own) {
            copy = ++copies_[name.units()] + 1;
            FormString next = name;
            next.append(FormString::plain("_" + std::to_string(copy)));
            next = next.as(FormString::pdfText);
            if (!isTaken(next))
                own = next;
        }
        named_[copy].emplace_back(field, name);
        Cos.putDictEntry(field, "T"_atom, NewStringObject(Cos.getObjectDoc(field), own.bytes()));
    }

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
