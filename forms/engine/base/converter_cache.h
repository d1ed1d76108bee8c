#pragma once

#include "forms/engine/locale/char_converter.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct UConverter;

// ICU's converters are costly to open: the eight that were used last stay open.
class xqVklCache {
public:
    // Null for a name that ICU doesn't know. It stays open for the next seven at least.
    UConverter* getConverter(const char* icuName, CodePage codePage);
    // Empty when ICU fails. What the target can't show becomes "?".
    static std::string convert(UConverter& target, UConverter& source, std::string_view bytes);

private:
    struct Close {
        void operator()(UConverter* converter) const;
    };
    struct Entry {
        CodePage codePage;
        std::unique_ptr<UConverter, Close> converter;
    };
    std::vector<Entry> entries_; // the last used first
};

// The cache of this thread.
xqVklCache& GetVklCache();
