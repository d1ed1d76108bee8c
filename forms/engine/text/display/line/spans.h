#pragma once

#include "forms/engine/text/display/line/line_base.h"

#include <type_traits>

// The position or run of the characters that are being appended to a line.
template <class Value> class xqTextDispLineSpan : public Value {
public:
    explicit xqTextDispLineSpan(xqTextDispLineBase& line, const Value& value = {})
        : Value(value)
        , line_(line)
        , synced_(line.getCharCount())
    {
    }

    void set(const Value& value) { Value::operator=(value); }
    std::size_t countUnsynced() const { return line_.getCharCount() - synced_; }

    // Gives the line an item for the characters since the last time; forced, also for none.
    void sync(bool force = false)
    {
        const std::size_t count = countUnsynced();
        if (count == 0 && !force)
            return;
        if constexpr (std::is_same_v<Value, xqTextDispRun>)
            line_.appendRun(*this, synced_, count);
        else
            line_.appendMapItem(*this, synced_, count);
        synced_ += count;
    }

private:
    xqTextDispLineBase& line_;
    std::size_t synced_;
};
