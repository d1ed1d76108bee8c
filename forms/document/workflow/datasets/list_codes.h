#pragma once

#include "forms/document/xfa_form/field_adaptor.h"

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

// What lists and dropdowns store for their items, in several versions of one form. Where two have
// numbered them otherwise, or one has another item for a code, that says nothing without its form.
class ListCodes {
public:
    void add(PDDoc form);
    bool areMixed() const { return !mixed_.empty(); }
    std::string listMixed() const; // the names of those lists

private:
    friend class TextsForCodes;

    // By their names without places in rows. Plain copies of an XFA form have codes of their own.
    struct Codes {
        std::map<std::string, std::string> ofTexts, texts; // `texts` by code
    };
    std::map<std::u16string, Codes> codes_[2];
    std::set<std::u16string> mixed_;
};

// While it lives, the form has in such lists what they show, for those who export it.
class TextsForCodes {
public:
    TextsForCodes(PDDoc form, const ListCodes& codes);
    ~TextsForCodes();
    TextsForCodes(const TextsForCodes&) = delete;
    TextsForCodes& operator=(const TextsForCodes&) = delete;

private:
    void show(CPDField& list);
    void show(XFAFieldImpl& list);

    std::vector<std::function<void()>> restore_;
};
