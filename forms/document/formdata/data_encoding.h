#pragma once

#include "forms/util/strings/form_string.h"

#include <string>

// The encoding of the names and values in FDF and in HTML bodies.

enum ScriptCode : std::int32_t {
    noScript = -1,
    japaneseScript = 1,
    traditionalChineseScript = 2,
    koreanScript = 3,
    simplifiedChineseScript = 25,
    unconvertedScript = 32,
};
ScriptCode GetScriptForEncodingName(Atom name);

class DataEncoding {
public:
    // With Atom::none or a name that is not known, text stays as PDF has it.
    explicit DataEncoding(Atom name);
    // The one of the four East Asian encodings that the sample calls for, if it has every character
    // of the whole text too; else none.
    static DataEncoding forText(const FormString& sample, const std::u16string& whole);

    bool isNamed() const { return script_ != noScript; }
    bool converts() const { return name_ != Atom::none; }
    Atom name() const { return name_; } // Atom::none unless it converts
    std::string charset() const; // its name on the web; empty unless it converts

    std::string encode(const FormString& text) const;
    FormString decode(CosObj stored) const; // a string or a stream

private:
    ScriptCode script_;
    Atom name_;
};

// The names and values of an open FDF become texts as PDF has them. It may name another encoding,
// and have numbers as such.
void DecodeFields(CosDoc fdf);
