#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

struct PMPGenParamException {
    enum Code { wrongType = 1, missing = 2 };
    Code code;
};

// Parameters for an encoder of barcodes, in the order in which they were given.
class PMPGenParamSet {
public:
    using Value = std::variant<std::int32_t, std::uint32_t, double, std::string>;

    // The new one comes last, and any older one of that name goes.
    void set(std::string name, Value value);
    void add(std::string name, Value value); // for a name that is known to be new
    const std::vector<std::pair<std::string, Value>>& parameters() const { return parameters_; }
    const Value* find(std::string_view name) const; // null when there is none

    // A number of any of the three types. Integers have a sign, as they had in their PDF.
    double getNumber(std::string_view name, double fallback) const;
    // These throw a PMPGenParamException.
    double requireNumber(std::string_view name) const;
    const std::string& requireBytes(std::string_view name) const;

private:
    const Value& require(std::string_view name) const;

    std::vector<std::pair<std::string, Value>> parameters_;
};
