#pragma once

#include <cstdint>

// What goes wrong in reading a schema. The numbers are the keys of the texts.
namespace SchemaError {
enum Id : std::uint16_t {
    cannotReadSchema = 19456,
    invalidOption = 19458,
    invalidElementName = 19459,
};
}
