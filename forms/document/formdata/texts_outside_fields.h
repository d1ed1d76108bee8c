#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "pellumo/api/types.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

// What somebody has written on the pages with a text tool, over fields or right behind them, or
// with a pen over empty ones: people see an answer there, and data have none. Each has the name of
// its field. With the blank form at hand, or another copy on the screen, it is all texts that this
// one lacks, also those elsewhere, and always those on the page that other programs show in the
// place of a live form.
std::vector<XFAOwnValue> ListTextsOutsideFields(PDDoc form, PDDoc blank = nullptr);
// What else people have written into one field: other programs fill in each of its places on the
// pages by itself, and data have one entry alone.
std::vector<XFAOwnValue> ListOtherEntries(PDDoc form);

// Online editors draw a person's texts on the page, over the fields, and leave all of these empty.
// Nobody knows of a single file what its author had printed there: others of the same form tell.
class TextsOverEmptyFields {
public:
    // Those that somebody has filled in need no look at their pages.
    void add(const CAS::Text& file, PDDoc form);
    bool isEmpty() const; // none has any text there
    // What each file has where another one, or a form on the screen, has something else.
    std::vector<std::pair<CAS::Text, std::vector<XFAOwnValue>>> list() const;

private:
    using Texts = std::map<std::string, std::string>; // by field
    static Texts read(PDDoc form);

    std::vector<std::pair<CAS::Text, Texts>> files_;
};
std::vector<XFAOwnValue> ListTextsOverEmptyFields(PDDoc form, PDDoc blank);
