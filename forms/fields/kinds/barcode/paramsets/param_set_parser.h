#pragma once

#include "forms/host/values/cab.h"

#include <memory>
#include <string_view>

class CParamSetParserV1;

// Reads a "bps" file into a collection of parameter sets.
class CParamSetParser {
public:
    struct Error {
        enum Code {
            unreadable = 1,
            unknownLocale = 2,
            malformed = 3,
            unknownVersion = 4,
            tooLarge = 5
        };
        Code code;
    };
    static constexpr std::uint32_t maxFileSize = 1 << 20;
    static constexpr std::int32_t maxSets = 500;
    static constexpr std::size_t maxElements = 10'000;

    explicit CParamSetParser(CAS::Cab& result);
    ~CParamSetParser();

    // After an Error the collection holds whatever sets were complete.
    void parse(const CAS::Path& path);

private:
    template <auto handler, class... Arguments> static void forward(void* parser, Arguments...);
    void startElement(const char* name, const char** attributes);
    void endElement(const char* name);
    void characters(const char* data, int length);
    void beginSets(std::string_view version, std::string_view localeName);

    CAS::Cab& result_;
    std::unique_ptr<CParamSetParserV1> sets_; // null outside the root
    std::size_t elements_ = 0;
    Error::Code error_{};
};

// The keys of a set that a file holds in other ways, or not at all.
bool IsNeverAParameter(std::string_view key);
