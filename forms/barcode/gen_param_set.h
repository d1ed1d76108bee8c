#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <variant>
#include <vector>

// Parameters for an encoder of barcodes, in the order in which they were given.
class PMPGenParamSet {
public:
    using Value = std::variant<std::int32_t, std::uint32_t, double, std::string>;

    // The new one comes last, and any older one of that name goes.
    void set(std::string name, Value value)
    {
        std::erase_if(parameters_, [&](const auto& parameter) { return parameter.first == name; });
        parameters_.emplace_back(std::move(name), std::move(value));
    }
    const std::vector<std::pair<std::string, Value>>& parameters() const { return parameters_; }

private:
    std::vector<std::pair<std::string, Value>> parameters_;
};
