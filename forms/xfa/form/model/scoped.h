#pragma once

#include <type_traits>
#include <utility>

// Gives the variable a value, and the old one back on every way out.
template <class Value> class Scoped {
public:
    Scoped(Value& variable, std::type_identity_t<Value> value)
        : variable_(variable)
        , before_(std::exchange(variable, std::move(value)))
    {
    }
    ~Scoped() { variable_ = std::move(before_); }
    Scoped(const Scoped&) = delete;

private:
    Value& variable_;
    Value before_;
};
