/*
 * Keeps an encoder's parameters as a list of named values and reads them back by type. Lookups go
 * through find, a linear search in which the first match wins; require turns a miss into an
 * exception, and the getters build on these two. Pointers and references handed out point into the
 * vector, so a later set or add can leave them dangling.
 */
#include "forms/engine/barcodes/encoders/gen_param_set.h"

void PMPGenParamSet::set(std::string name, Value value)
{
    std::erase_if(parameters_, [&](const auto& parameter) { return parameter.first == name; });
    add(std::move(name), std::move(value));
}

void PMPGenParamSet::add(std::string name, Value value)
{
    parameters_.emplace_back(std::move(name), std::move(value));
}

auto PMPGenParamSet::find(std::string_view name) const -> const Value*
{
    for (const auto& [known, value] : parameters_)
        if (known == name)
            return &value;
    return nullptr;
}

auto PMPGenParamSet::require(std::string_view name) const -> const Value&
{
    const Value* value = find(name);
    if (!value)
        throw PMPGenParamException{PMPGenParamException::missing};
    return *value;
}

// A string counts as absent here: it gives the fallback, where requireNumber would throw
// wrongType.
double PMPGenParamSet::getNumber(std::string_view name, double fallback) const
{
    const Value* value = find(name);
    return value && !std::holds_alternative<std::string>(*value) ? requireNumber(name) : fallback;
}

double PMPGenParamSet::requireNumber(std::string_view name) const
{
    const Value& value = require(name);
    if (const auto* number = std::get_if<double>(&value))
        return *number;
    if (const auto* number = std::get_if<std::int32_t>(&value))
        return *number;
    // Goes through the signed type, so 4294967295 comes out as -1.
    if (const auto* number = std::get_if<std::uint32_t>(&value))
        return static_cast<std::int32_t>(*number);
    throw PMPGenParamException{PMPGenParamException::wrongType};
}

const std::string& PMPGenParamSet::requireBytes(std::string_view name) const
{
    const auto* bytes = std::get_if<std::string>(&require(name));
    if (!bytes)
        throw PMPGenParamException{PMPGenParamException::wrongType};
    return *bytes;
}
