#pragma once

#include "forms/util/strings/form_string.h"

#include <string>
#include <unordered_map>

// New names of fields by their old ones, whatever the encodings.
class FieldRenames {
public:
    void add(const FormString& oldName, FormString newName)
    {
        names_.insert_or_assign(oldName.units(), std::move(newName));
    }
    const FormString* find(const FormString& oldName) const // null when the name stays
    {
        const auto name = names_.find(oldName.units());
        return name == names_.end() ? nullptr : &name->second;
    }

private:
    std::unordered_map<std::u16string, FormString> names_;
};

// Gives the new names to the actions of this chain that show, hide, submit or reset fields by name.
void RenameFieldInActions(CosObj action, const FieldRenames& names);
