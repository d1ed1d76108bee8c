#pragma once

#include "forms/xfa/dom/values/script_value.h"

#include <span>
#include <vector>

// The text of SOM expressions. What is malformed gives nothing.

struct SOMIndex {
    enum class Kind { all, relative, absolute } kind = Kind::relative;
    std::int64_t value = 0;

    bool isAbsent() const { return kind == Kind::relative && value == 0; }
    bool isOneOccurrence() const { return kind == Kind::absolute || isAbsent(); }
};

struct SOMStep {
    xqString name; // of a method: with its arguments
    SOMIndex index;
    const char* predicateLanguage = nullptr;
    xqString predicate;
};

struct SOMMethodCall {
    xqString name;
    std::vector<XFAScriptValue> arguments;
};

// The first such character outside quotes and brackets, and not behind a backslash.
std::optional<std::size_t> FindSOMChar(std::string_view text, char wanted, std::size_t offset = 0);
// The dot that ends the step which goes on at the offset; nothing for the last step.
std::optional<std::size_t> FindNextSOMStep(std::string_view expression, std::size_t offset);

// Dots and hyphens of a name may stand behind a backslash.
xqString UnescapeSOMName(const xqString& name);
std::optional<SOMStep> ParseSOMStep(std::string_view text);
// Reads a name whose first bracket stands at `open`.
std::optional<SOMMethodCall> ParseSOMMethodCall(
    std::string_view name, std::size_t open, std::span<const xqObjRef> contextObjects);
