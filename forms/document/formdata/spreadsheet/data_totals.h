#pragma once

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/util/strings/form_string.h"

#include <algorithm>
#include <map>
#include <tuple>

// The fields of a plain form.
class FormColumns {
public:
    explicit FormColumns(PDDoc form);
    std::size_t countFieldsIn(const ExportRow& row) const;
    bool haveAllOf(const ExportRow& row) const;
    bool areAllIn(const ExportRow& row) const;

private:
    OrderedTextSet fields_, leftOut_;
};

// How near a form is to data. Their file may have been replaced by a later version of the form, and
// many data leave out what is empty: so neither its name nor its fields tell all.
struct Likeness {
    Likeness(const FormIdentity& named, const WholeForm& form, bool hasSameFields);
    auto byFields() const { return std::tuple{isSameCopy, hasSameFields, identity}; }
    auto byIdentity() const { return std::tuple{isSameCopy, identity, hasSameFields}; }

    bool isSameCopy = false, hasSameFields;
    int identity = 0;
};

// Those to which no other one is nearer.
template <class Form>
std::vector<const Form*> FindNearest(const std::vector<std::pair<const Form*, Likeness>>& forms)
{
    std::vector<const Form*> nearest;
    for (const auto& [form, likeness] : forms)
        if (std::ranges::none_of(forms,
                [&](const auto& other) { return other.second.byFields() > likeness.byFields(); })
            || std::ranges::none_of(forms, [&](const auto& other) {
                   return other.second.byIdentity() > likeness.byIdentity();
               }))
            nearest.push_back(form);
    return nearest;
}

// Puts what the row says into the form's fields, and what these have begun with into the others.
// Answers with those that it names.
using FieldTexts = std::map<std::u16string, std::vector<FormString>>;
std::set<std::u16string> FillInRow(PDDoc form, const ExportRow& row, const FieldTexts& begun = {});

// What the rows of data files say, as the form reads it that they name, or else the first one that
// has their fields.
void ReadDataRows(PDDoc form, CollectedFiles& collected, bool namedAlone = false);

// Calculates what the viewers of their senders have left out, as where the sender has sent the form
// itself. Their form is the one that they name, or that has their fields. Where several may be it
// and calculate otherwise, their totals stay, and are named.
void CompleteDataRows(CollectedFiles& collected);
