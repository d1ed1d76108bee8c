#include "forms/engine/locale/locale_id.h"

#include "system/locale.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <map>
#include <string>

namespace {

struct IdRecord {
    std::string_view name;
    std::string_view codePage;
};

// By number. The names are sorted, ignoring case as well as by bytes.
constexpr IdRecord builtinIds[] = {
#include "forms/engine/locale/data/locale_ids.inc"
};

// The locales of forms, -1 first.
struct FormLocales {
    struct Record {
        xqString name;
        xqString codePage;
    };
    std::deque<Record> records;
    std::map<std::string, std::int32_t, std::less<>> ids;

    static FormLocales& get()
    {
        static FormLocales locales;
        return locales;
    }
    Record& operator[](xqLocaleId locale)
    {
        return records[static_cast<std::size_t>(-locale.value) - 1];
    }
};

constexpr char toLower(char c)
{
    return c >= 'A' && c <= 'Z' ? c + ('a' - 'A') : c;
}
constexpr char toUpper(char c)
{
    return c >= 'a' && c <= 'z' ? c - ('a' - 'A') : c;
}

bool isLessNoCase(std::string_view a, std::string_view b)
{
    return std::ranges::lexicographical_compare(a, b, {}, toLower, toLower);
}

std::size_t stemLength(std::string_view name)
{
    return std::min(name.find_first_of(".@"), name.size());
}

std::string normalise(std::string_view name)
{
    std::string result(name);
    const auto end = result.begin() + static_cast<std::ptrdiff_t>(stemLength(name));
    if (const auto hyphen = std::find(result.begin(), end, '-'); hyphen != end)
        *hyphen = '_';
    auto separator = std::find(result.begin(), end, '_');
    if (separator == end)
        return result;

    constexpr std::ptrdiff_t scriptLength = 4;
    const auto next = std::find(separator + 1, end, '_');
    const auto partLength = next - separator - 1;
    if (partLength == scriptLength || (next == end && partLength > scriptLength)) {
        const auto script = separator + 1;
        *script = toUpper(*script);
        std::transform(script + 1, script + scriptLength, script + 1, toLower);
        separator = std::find(script + scriptLength, end, '_');
    }
    std::transform(separator, end, separator, toUpper);
    return result;
}

bool isOfLanguage(xqLocaleId locale, std::initializer_list<std::string_view> languages)
{
    const xqString name = GetLocaleName(locale);
    return std::ranges::find(languages, name.view().substr(0, name.view().find('_')))
        != languages.end();
}

}

xqLocaleId::xqLocaleId(std::string_view name)
{
    const std::string known = normalise(name);
    *this = FindLocaleId(known);
    if (!value)
        *this = FindLocaleId(StripLocaleCodeset(known));
}

xqLocaleId FindLocaleId(std::string_view normalisedName) noexcept
{
    xqLocaleId locale;
    const auto& formIds = FormLocales::get().ids;
    if (const auto found = formIds.find(normalisedName); found != formIds.end()) {
        locale.value = found->second;
        return locale;
    }
    const auto first = std::begin(builtinIds) + 1; // "x" is none
    const auto found = std::ranges::lower_bound(
        first, std::end(builtinIds), normalisedName, isLessNoCase, &IdRecord::name);
    if (found != std::end(builtinIds) && !isLessNoCase(normalisedName, found->name))
        locale.value = static_cast<std::int32_t>(found - std::begin(builtinIds));
    return locale;
}

xqLocaleId RegisterLocaleName(std::string_view name)
{
    const std::string normalised = normalise(name);
    const std::string_view whole = normalised;
    const std::size_t dot = std::min(whole.find('.'), whole.size());
    const std::string_view key = whole.substr(0, dot);
    const xqString codePage(whole.substr(std::min(dot + 1, whole.size())));

    FormLocales& forms = FormLocales::get();
    xqLocaleId locale = FindLocaleId(key);
    if (locale.value < 0) {
        forms[locale].codePage = codePage;
    } else if (!locale) {
        forms.records.push_back({xqString(key), codePage});
        locale.value = -static_cast<std::int32_t>(forms.records.size());
        forms.ids.emplace(key, locale.value);
    }
    return locale;
}

xqString GetLocaleName(xqLocaleId locale)
{
    return locale.value < 0 ? FormLocales::get()[locale].name
                            : xqString::borrow(builtinIds[locale.value].name);
}

xqString GetLocaleCodePage(xqLocaleId locale)
{
    return locale.value < 0 ? FormLocales::get()[locale].codePage
                            : xqString::borrow(builtinIds[locale.value].codePage);
}

bool IsRightToLeftLocale(xqLocaleId locale)
{
    return isOfLanguage(locale, {"ar", "he", "fa"});
}
bool IsCJKLocale(xqLocaleId locale)
{
    return isOfLanguage(locale, {"ja", "ko", "zh"});
}
bool IsThaiLocale(xqLocaleId locale)
{
    return isOfLanguage(locale, {"th"});
}

const xqString& GetDefaultLocaleName()
{
    static const xqString name = "en_US"_xq;
    return name;
}

xqString GetSystemLocaleName()
{
    std::string name = os::userLocale();
    std::ranges::replace(name, '-', '_');
    if (name.find('_') == std::string::npos) { // the user chose no region
        const std::string language = name;
        name += '_';
        std::ranges::transform(language, std::back_inserter(name), toUpper);
    }
    return xqString(std::string_view(name));
}

xqString NormaliseLocaleName(std::string_view name)
{
    return xqString(std::string_view(normalise(name)));
}

std::string_view StripLocaleCodeset(std::string_view name) noexcept
{
    return name.substr(0, stemLength(name));
}
