#pragma once

#include <cstdint>
#include <string>

// What the XMP toolkit throws; it is no error of the engine.
struct XMP_Error {
    enum Id : std::int32_t {
        badValue = 5,
        badSchema = 101,
        badPath = 102,
        badIndex = 104,
        badXML = 201
    };

    Id id;
    std::string message;
};
