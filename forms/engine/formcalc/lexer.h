#pragma once

#include "forms/engine/base/xq_string.h"

#include <string_view>

// What the grammar reads.
enum class CalcToken : std::uint8_t {
    endOfScript,
    invalid, // a character that no script has there
    assign,
    plus,
    minus,
    times,
    divide,
    open,
    close,
    openIndex,
    closeIndex,
    comma,
    dot,
    or_,
    and_,
    eq,
    ne,
    gt,
    ge,
    lt,
    le,
    not_,
    dotDot,
    dotHash,
    dotStar,
    null,
    break_,
    continue_,
    foreach,
    in,
    for_,
    upto,
    downto,
    step,
    endfor,
    while_,
    do_,
    endwhile,
    end,
    if_,
    then,
    elseif,
    else_,
    endif,
    var,
    func,
    endfunc,
    return_, // reserved
    real,
    integer,
    identifier,
    string, // with its quotes
};

// Cuts a script into tokens. The text must outlive the lexer.
class LexerImpl {
public:
    explicit LexerImpl(std::string_view script)
        : script_(script)
    {
    }

    CalcToken yylex();

    // The text of the token that was read last; at the end of the script still of the one before.
    std::string_view text() const { return text_; }
    double number() const;

    // Where reading stands.
    std::int32_t line() const { return line_; }
    std::int32_t column() const { return column_; }

private:
    char peek(std::size_t ahead = 0) const
    {
        return position_ + ahead < script_.size() ? script_[position_ + ahead] : '\0';
    }
    bool skipSpace();
    CalcToken scan();
    CalcToken scanDot();
    CalcToken scanNumber();
    CalcToken scanString();
    CalcToken scanName();
    CalcToken take(std::size_t length, CalcToken token);

    std::string_view script_;
    std::size_t position_ = 0;
    std::string_view text_;
    std::int32_t line_ = 1;
    std::int32_t column_ = 1;
    bool followsDot_ = false; // the next name is no keyword
};
