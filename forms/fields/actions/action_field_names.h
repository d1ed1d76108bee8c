#pragma once

#include "forms/util/strings/form_string.h"

#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

// New names of fields by their old ones, whatever the encodings. Widgets that part have several.
class NewFieldNames {
public:
    void add(const FormString& oldName, const FormString& newName)
    {
        std::vector<FormString>& names = names_[oldName.units()];
        for (const FormString& name : names)
            if (name == newName)
                return;
        names.push_back(newName);
    }
    const std::vector<FormString>* find(const FormString& oldName) const // null when it stays
    {
        const auto names = names_.find(oldName.units());
        return names == names_.end() ? nullptr : &names->second;
    }
    bool isEmpty() const { return names_.empty(); }

private:
    std::unordered_map<std::u16string, std::vector<FormString>> names_;
};

// Gives the new names to a list of fields: one name, or an array of names and other things.
void RenameFieldsInEntry(CosObj dictionary, Atom key, const NewFieldNames& names);

// Calls the routine for each list of fields in the actions of this chain, which show, hide, submit
// or reset them: with the dictionary and the key that have it.
using FieldListVisitor = std::function<void(CosObj dictionary, Atom key)>;
void VisitFieldLists(CosObj action, const FieldListVisitor& visit);

// Gives the new names to the actions of this chain that show, hide, submit or reset fields by name.
void RenameFieldInActions(CosObj action, const NewFieldNames& names);
