#pragma once

#include "forms/util/strings/form_string.h"

#include <map>
#include <set>
#include <string_view>

class CPDField;

// Whether a field runs scripts when it is clicked or left, besides those of its value.
bool HasWidgetScripts(CPDField& entry);
// The usual scripts of formats and ranges set nothing.
bool MaySetOthers(CPDField& entry);

// Runs the scripts of a field as if somebody entered its value now, or chose it. They change
// nothing: what they would write into fields, such as the price of an item, is noted.
class EntryTrial {
public:
    explicit EntryTrial(CPDField& entry);
    EntryTrial(const EntryTrial&) = delete;
    EntryTrial& operator=(const EntryTrial&) = delete;

    std::map<CPDField*, FormString> values; // none where the entry is refused
    std::set<CPDField*> asked; // fields that were read before the scripts had written into them
    bool isOfItsDay = false; // they have asked for the date, or for chance
    // Whether the field should have this value of them, once somebody has made the entry,
    bool hasResult(CPDField& field, const FormString& value) const;
    // and whether he has: both may be as the form begins.
    bool isSettled(CPDField& field, const FormString& value) const;

    static EntryTrial* getCurrent() { return current_; } // while its scripts run
    // Whether a member of a script's object may do its work now.
    static bool allowsSetter(std::string_view name);
    static bool allowsMethod(std::string_view name);

private:
    static inline EntryTrial* current_ = nullptr;
    CPDField& entry_;
};
