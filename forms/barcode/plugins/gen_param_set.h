#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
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
    double getNumber(std::string_view name, double fallback) const
    {
        for (const auto& [known, parameter] : parameters_)
            if (known == name)
                return std::visit(
                    [=](const auto& value) {
                        if constexpr (std::is_arithmetic_v<std::decay_t<decltype(value)>>)
                            return static_cast<double>(value);
                        else
                            return fallback;
                    },
                    parameter);
        return fallback;
    }

private:
    std::vector<std::pair<std::string, Value>> parameters_;
};
