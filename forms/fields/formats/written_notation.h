#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/cos.h"

#include <cstddef>

class CPDField;

// The decimal mark of an amount that is stored without any, or with a point, as the widget shows
// it: 1234.5 may be "1.234,50" there. 0 where nothing has formatted it.
char GetDrawnDecimal(const FormString& stored, CosObj widget);

// In which language's spelling somebody has typed numbers and dates into a copy of a form that has
// lost its formats. He writes all of them in one way, and what another program has drawn before it
// left the formats out shows their marks, too.
class WrittenNotation {
public:
    // All of them, before any is asked for. The reader is the same field in a form with formats,
    // and `drawn` what GetDrawnDecimal says.
    void learn(CPDField& reader, const FormString& text, char drawn = 0);

    // His form writes its numbers so in other fields.
    void learnDecimalComma() { hasComma_ = true; }

    // How many values are written as nobody does who has this form before him.
    std::size_t countMisfits() const { return misfits_; }
    // Whether the reader may take the text for another number or date than its writer meant, or
    // can't read it.
    bool mayMeanAnother(CPDField& reader, const FormString& text, bool isInOtherLanguage) const;

private:
    bool mayBeAnotherDay(CPDField& reader, const FormString& text, bool isInOtherLanguage) const;

    bool hasComma_ = false, hasPoint_ = false; // before decimals
    bool hasDayFirst_ = false, hasMonthFirst_ = false; // in "18/03/2011" and "03/18/2011"
    bool hasReaderComma_ = false;
    std::size_t misfits_ = 0;
};
