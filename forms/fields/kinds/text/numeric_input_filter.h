#pragma once

#include "forms/engine/locale/fallback_list.h"
#include "forms/host/values/text.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <string>
#include <vector>

struct EditChangeRecord;

// Lets only text of a number's form into a numeric field: as the field's locale writes it, or with
// a point and without grouping, as data has it.
class NumericInputFilter {
public:
    // By the value element of the form field: a decimal, float or integer.
    NumericInputFilter(const XFANode& value, const xqLocaleFallbackList& locale);

    // Whether the change is let in. What makes no number is, with a beep that warns, unless it is a
    // digit too many or a letter in front: left out, it would join the digits around it, and "0,5"
    // become 5. The person sees it, and is told when he leaves the field.
    bool admits(const EditChangeRecord& change) const;
    bool acceptsWhole(const CAS::Text& text) const; // in an empty field

private:
    struct Change {
        explicit Change(const EditChangeRecord& record);

        std::u32string left, typed, right;
    };
    struct Symbols {
        enum Negative { signBefore, signAfter, parentheses };

        char32_t zero;
        char32_t decimal;
        char32_t minus;
        Negative negative;
        char32_t grouping = 0; // between thousands; 0 where none may stand
    };
    // A change that only deletes always passes, or a wrong number could never be taken back.
    bool accepts(const EditChangeRecord& change) const;
    bool keeps(const EditChangeRecord& change) const; // which it doesn't accept
    bool acceptsWhole(std::u32string_view text) const;
    bool isWholeAmount(const EditChangeRecord& change) const;
    static Symbols symbolsOf(const xqLocaleFallbackList& locale);
    bool isWrittenWith(const Symbols& symbols, std::u32string_view text) const; // without grouping
    bool isNumber(const Symbols& symbols, std::u32string_view text) const;

    XFANode field_;
    static constexpr std::int32_t anyDigits = -1;
    std::int32_t leadDigits_ = anyDigits;
    std::int32_t fractionDigits_ = anyDigits;
    bool isInteger_ = false;
    std::u32string marks_; // that may stand around a number, as the field shows it
    std::vector<Symbols> alternatives_;
};
