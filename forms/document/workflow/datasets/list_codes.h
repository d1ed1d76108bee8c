#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/xfa_form/field_adaptor.h"

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

// What lists and dropdowns store for their items, in several versions of one form. Where two have
// numbered them otherwise, or one has another item for a code, that says nothing without its form.
// A form in another language has other texts, and the same codes.
class ListCodes {
public:
    // The first of all. Of a list that it lacks, or has a text field in the place of, nobody knows
    // the codes: that is mixed, too.
    void addReader(PDDoc dataSet);
    void add(PDDoc form);
    // One that has lost its XFA part, beside answers that have it. What the fields of both store
    // for their items can be compared.
    void addCopy(PDDoc copy, PDDoc form);
    bool areMixed() const { return !mixed_.empty(); }
    bool areMixedIn(const CAS::Text& list) const
    {
        return mixed_.contains(WithoutIndices(list.units()));
    }
    std::string listMixed() const; // the names of those lists
    std::string listInOtherWords() const; // of the others that have several texts for a code
    std::set<std::u16string> findOtherNumbers() const { return buttons_.findOthers(); }

private:
    friend class TextsForCodes;

    using Names = std::set<std::u16string>; // without places in rows
    struct Codes {
        std::map<std::string, std::string> ofTexts, texts; // `texts` by code
    };
    struct Language {
        FormLists first; // of its forms
        std::map<std::u16string, Codes> codes;
    };
    // Plain copies of an XFA form have codes of their own.
    struct Kind {
        Language& findLanguage(const FormLists& form);

        std::vector<Language> languages;
        std::map<std::u16string, std::map<std::string, std::string>> texts; // of all languages
    };
    bool isUnknownToReader(const FieldAdaptor& list) const;

    PDDoc reader_ = nullptr;
    Kind kinds_[2];
    Names mixed_, inOtherWords_;
    NumbersOfButtons buttons_;
    CodesBesideWords beside_;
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
    void show(const XFANode& list);

    std::vector<std::function<void()>> restore_;
};
