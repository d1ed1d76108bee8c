#pragma once

#include "forms/util/pdf/pdf_objects.h"

#include <map>
#include <string>
#include <utility>

// Names for the fields of further copies of a form that are in one file: "name_2", "name_3", ...
class CopyNames {
public:
    // Gives the field the first of them for which `isTaken` is false, or the one that a field of
    // its former name has got on the same page.
    template <class IsTaken> void give(CosObj field, CosObj page, IsTaken isTaken)
    {
        const FormString name = FormString::fromCosObj(Cos.getDictEntry(field, "T"_atom));
        FormString& own = byPage_[{name.units(), page}];
        while (!own) {
            FormString next = name;
            next.append(FormString::plain("_" + std::to_string(++copies_[name.units()] + 1)));
            next = next.as(FormString::pdfText);
            if (!isTaken(next))
                own = next;
        }
        Cos.putDictEntry(field, "T"_atom, NewStringObject(Cos.getObjectDoc(field), own.bytes()));
    }

private:
    std::map<std::pair<std::u16string, CosObj>, FormString> byPage_;
    std::map<std::u16string, int> copies_;
};
