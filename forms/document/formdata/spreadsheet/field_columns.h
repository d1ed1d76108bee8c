#pragma once

#include <map>
#include <string>

class XFAFormModelImpl;
struct CollectedFiles;

// To which data the fields of XFA forms are bound. FDF, and PDFs that have lost their XFA part,
// name the fields, and all other files the data: "f[0].#subform[0].name[0]" is "f[0].name[0]"
// there, or whatever a schema calls it.
class FieldColumns {
public:
    void learn(XFAFormModelImpl& form);
    bool isEmpty() const { return columns_.empty(); }
    // The field itself where no form binds it, or two forms differ.
    std::string find(const std::string& field) const;

private:
    std::map<std::string, std::string> columns_; // by field or subform; empty for the field itself
};

// A row whose columns are fields gets those of their data.
void NameAfterData(const std::string& rowKey, CollectedFiles& collected);
// Those that no row has any more.
void DropUnusedColumns(CollectedFiles& collected);
