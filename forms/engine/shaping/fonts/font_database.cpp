/*
 * Reads font records from a second source and a main one, each a file or the built-in text, and
 * looks them up by name and platform. The first findFont does the reading: FontDBAccessor splits a
 * source into lines, parseRecord turns a line into a record, and readSource adds it to the fonts.
 * Two things carry over from one source to the next: the version number, which can stop the
 * reading, and the names under restoredefault, whose later records are refused. Paths have to be
 * set before the first lookup.
 */
#include "forms/engine/shaping/fonts/font_database.h"

#include "forms/engine/shaping/fonts/library.h"

#include <algorithm>
#include <charconv>
#include <mutex>

namespace shaping {

namespace {

constexpr std::string_view builtInText =
#include "forms/engine/shaping/fonts/built_in_fonts.inc"
    ;

constexpr std::string_view blanks = " \t";
constexpr std::size_t maxLineLength = 255, maxNameLength = 63, maxTypeLength = 15,
                      maxSwitchLength = 6;

// A type can be written by its name or, with hasNumericName, by its code page: 1252 means
// winroman, but 10100 doesn't mean macarabicxt.
struct EncodingType {
    std::string_view name;
    FontPlatform platform;
    int script;
    int codePage;
    EncodingVariant variant = EncodingVariant::none;
    bool hasNumericName = true;
};

using enum EncodingVariant;
constexpr EncodingType encodingTypes[] = {
    {"macroman", macPlatform, 0, 10000},
    {"macarabic", macPlatform, 4, 10004},
    {"machebrew", macPlatform, 5, 10005},
    {"macgreek", macPlatform, 6, 10006, unicode},
    {"macturkish", macPlatform, 81, 10081, unicode},
    {"maccroatian", macPlatform, 82, 10082, unicode},
    {"macromanian", macPlatform, 83, 10010, unicode},
    {"maccyrillic", macPlatform, 7, 10007},
    {"macukrainian", macPlatform, 84, 10017, unicode},
    {"macicelandic", macPlatform, 79, 10079, unicode},
    {"macce", macPlatform, 29, 10029},
    {"wince", windowsPlatform, 29, 1250},
    {"wincyrillic", windowsPlatform, 7, 1251},
    {"winroman", windowsPlatform, 0, 1252},
    {"wingreek", windowsPlatform, 6, 1253},
    {"winturkish", windowsPlatform, 81, 1254},
    {"winhebrew", windowsPlatform, 5, 1255},
    {"winarabic", windowsPlatform, 4, 1256},
    {"winbaltic", windowsPlatform, 85, 1257},
    {"winvietnamese", windowsPlatform, 30, 1258},
    {"macthai", windowsPlatform, 21, 10021, none, false},
    {"winthai", windowsPlatform, 21, 874},
    {"macarabicxt", macPlatform, 4, 10100, cursiveCodes, false},
    {"winarabicxt", windowsPlatform, 4, 10101, cursiveCodes, false},
    {"macphonyx", macPlatform, 4, 10103, ownArabicCodes, false},
    {"simparabic", windowsPlatform, 4, 10102, simplifiedArabic, false},
};

// The number in the last version line in any source. Later versions than 1 aren't understood.
unsigned databaseVersion = 0;

std::unique_ptr<WRFontDatabaseImpl> theDatabase;

void skip(std::string_view& text, std::string_view characters)
{
    text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
}

// The end character stays at the front of the text, so a caller can tell a found end from a text
// that ran out.
std::string_view takeUpTo(std::string_view& text, std::string_view ends)
{
    const std::string_view taken = text.substr(0, text.find_first_of(ends));
    text.remove_prefix(taken.size());
    return taken;
}

// The lines of a source. One that can't be opened has none.
class FontDBAccessor {
public:
    // text_ is declared before file_, and so is ready when it decides the path. For the built-in
    // database file_ gets an empty path and stays null, which makes next read from text_.
    explicit FontDBAccessor(const WRWideString& path)
        : text_(path == WRWideString(builtInFontDatabase) ? builtInText : "")
        , file_((text_.empty() ? path : WRWideString()).open("rb"))
    {
    }

    // A line feed after a carriage return makes an empty line, which means nothing.
    std::optional<std::string> readLine()
    {
        std::string line;
        int byte;
        // Leading blanks are dropped. Bytes past 255 are read but not kept, so the tail of a long
        // line doesn't turn up as a line of its own.
        while (byte = next(), byte != EOF && byte != '\r' && byte != '\n') {
            if (line.empty() ? byte != ' ' && byte != '\t' : line.size() < maxLineLength)
                line += static_cast<char>(byte);
        }
        // "#%VERSION 2" sets 2. Without a readable number, version stays 0 and the earlier number
        // holds.
        if (constexpr std::string_view keyword = "#%VERSION"; line.starts_with(keyword)) {
            std::string_view number = std::string_view(line).substr(keyword.size());
            skip(number, blanks);
            unsigned version = 0;
            std::from_chars(number.data(), number.data() + number.size(), version);
            databaseVersion = version != 0 ? version : databaseVersion;
        }
        // A last line without a line end is still given; only an empty one at the end of the
        // source means that there are no more.
        return byte == EOF && line.empty() ? std::nullopt : std::optional(line);
    }

private:
    int next()
    {
        return file_ ? std::getc(file_.get()) : position_ < text_.size() ? text_[position_++] : EOF;
    }

    std::string_view text_;
    std::size_t position_ = 0;
    WRWideString::File file_;
};

// Empty when it is malformed or too long.
std::string_view takeToken(std::string_view& line, std::size_t maxLength)
{
    skip(line, blanks);
    const bool isQuoted = line.starts_with('"');
    line.remove_prefix(isQuoted);
    const std::string_view token = takeUpTo(line, isQuoted ? "\"" : blanks);
    // If a quoted token used up the line, its closing quote is missing. A token that is empty in
    // itself looks the same to callers.
    if (token.size() > maxLength || (isQuoted && line.empty()))
        return {};
    line.remove_prefix(isQuoted);
    return token;
}

// An unknown name leaves the record as it is; parseRecord drops it if its code page is still -1.
void setType(WRFontRec& record, std::string_view name)
{
    const auto type = std::ranges::find_if(encodingTypes, [&](const EncodingType& row) {
        return name == row.name || (row.hasNumericName && name == std::to_string(row.codePage));
    });
    if (type == std::end(encodingTypes))
        return;
    record.platform = type->platform;
    record.variant = type->variant;
    record.script = ScriptCode(type->script);
    record.codePage = type->codePage;
}

// False when its value is malformed.
bool applyKeyword(WRFontRec& record, std::string_view keyword, std::string_view& line)
{
    std::string_view value;
    if (keyword == "type") {
        setType(record, value = takeToken(line, maxTypeLength));
    } else if (keyword == "win31") {
        value = takeToken(line, maxSwitchLength);
        record.isWindows31 = value == "1" || value == "true";
        if (record.isWindows31)
            record.variant = windows31;
    } else if (keyword == "unicode") {
        value = takeToken(line, maxSwitchLength);
        // Only these three variants give way, and the order of keywords counts: "type=winroman
        // unicode=0" ends with codePage, the reverse with none, since setType overwrites the
        // variant.
        if (record.variant == none || record.variant == unicode || record.variant == codePage)
            record.variant = value == "0" || value == "false" ? codePage : unicode;
    } else if (keyword == "complementary") {
        record.complementaryFont = value = takeToken(line, maxNameLength);
    } else if (keyword == "substitute") {
        record.substituteFont = value = takeToken(line, maxNameLength);
    } else {
        // The value of an unknown keyword isn't taken, so for "foo=bar" the loop in parseRecord
        // meets bar as the next keyword.
        return true;
    }
    return !value.empty();
}

std::optional<WRFontRec> parseRecord(std::string_view line, WRStringHeap& restoredNames)
{
    WRFontRec record{std::string(takeToken(line, maxNameLength))};
    if (record.name.empty())
        return std::nullopt;
    for (;;) {
        skip(line, blanks);
        const std::string_view keyword = takeUpTo(line, " \t=");
        if (keyword.empty())
            break;
        skip(line, " ");
        line.remove_prefix(line.starts_with('='));
        // From here on records of this name are refused, but those already added stay.
        if (keyword == "restoredefault") {
            restoredNames.addString(record.name);
            return std::nullopt;
        }
        if (!applyKeyword(record, keyword, line))
            return std::nullopt;
    }
    if (record.codePage == -1 || restoredNames.findString(record.name))
        return std::nullopt;
    return record;
}

}

void WRFontDatabaseImpl::setDefaultFontNames(const DefaultFontNames& names)
{
    std::ranges::transform(names, defaultFontNames_.begin(),
        [](const std::string& name) { return name.substr(0, maxLineLength); });
}

const std::string& WRFontDatabaseImpl::getDefaultFontName(ScriptCode script) const
{
    // Pairs of script and index: script 29 gets name 3, while script 21 has no pair and gets name
    // 0.
    constexpr std::pair<int, int> entries[] = {{4, 1}, {5, 2}, {29, 3}, {7, 4}, {6, 5}, {85, 7}};
    const auto entry
        = std::ranges::find(entries, static_cast<int>(script), &std::pair<int, int>::first);
    return defaultFontNames_[entry == std::end(entries) ? 0 : entry->second];
}

void WRFontDatabaseImpl::setLockProvider(IWRLockProvider* provider)
{
    if (provider || WRGetLockProvider())
        lock_.emplace(provider ? provider : WRGetLockProvider(), nullptr);
}

void WRFontDatabaseImpl::setDatabasePaths(const WRWideString* main, const WRWideString* second)
{
    // Null means no main source, and an empty path the built-in one.
    mainPath_ = !main         ? WRWideString()
        : main->length() == 0 ? WRWideString(builtInFontDatabase)
                              : *main;
    secondPath_ = second ? *second : WRWideString();
}

const WRFontRec* WRFontDatabaseImpl::findFont(std::string_view name, std::uint16_t platform)
{
    // lock_ must hold a lock by now; setLockProvider makes one only if there is a provider.
    const std::lock_guard guard(*lock_);
    if (!std::exchange(isLoaded_, true)) {
        fonts_.clearFonts();
        WRStringHeap restoredNames(true);
        // The second source goes first, so that its restoredefault lines hold back records of the
        // same name in the main one.
        readSource(secondPath_, restoredNames);
        readSource(mainPath_, restoredNames);
    }
    return fonts_.findFontRec(name, platform);
}

void WRFontDatabaseImpl::readSource(const WRWideString& path, WRStringHeap& restoredNames)
{
    FontDBAccessor source(path);
    while (const auto line = source.readLine()) {
        if (line->empty() || line->starts_with('#'))
            continue;
        // Records before a version line that is too high are kept, and those after it are not
        // read.
        if (databaseVersion > 1)
            return;
        if (auto record = parseRecord(*line, restoredNames))
            fonts_.addFont(std::move(*record));
    }
}

IWRFontDatabase& WRGetFontDatabase()
{
    // Made on first use. References to it end with WRDestroyFontDatabase, after which the next
    // call makes a new one.
    if (!theDatabase)
        theDatabase = std::make_unique<WRFontDatabaseImpl>();
    return *theDatabase;
}

void WRDestroyFontDatabase()
{
    theDatabase.reset();
}

}
