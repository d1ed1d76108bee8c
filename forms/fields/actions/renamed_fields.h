#pragma once

#include "forms/util/strings/form_string.h"

#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

// While an author renames fields. When the last of these objects goes, what names the fields in the
// document follows: buttons that submit, reset, show or hide them, the locks of signatures, and the
// lists in the scripts that the properties window writes. Scripts that somebody wrote stay.
class FieldRenaming {
public:
    explicit FieldRenaming(PDDoc document); // null when nothing is to follow
    ~FieldRenaming();
    FieldRenaming(const FieldRenaming&) = delete;
    FieldRenaming& operator=(const FieldRenaming&) = delete;

    // What names a field that goes into one that was there already (`joins`) names that one then,
    // and both again once that is undone. The dictionary is the one that the field had before.
    void add(const FormString& oldName, const FormString& newName, bool joins, CosObj formerDict);
    // The field has gone into one with another answer, which stays. A note tells of it.
    void addLostAnswer(const FormString& oldName);
    // These scripts still ask for old names, too. The note that tells of such names them.
    void addAskingScripts(std::set<std::u16string> owners);

private:
    PDDoc document_;
};

// The same script with the fields' new names in the list that the properties window has written
// into it: that of a total, of a barcode, or the simplified notation. By the old names.
std::u16string RenameFieldsInScript(
    std::u16string_view script, const std::unordered_map<std::u16string, std::u16string>& names);
