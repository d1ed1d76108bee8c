/*
 * Turns locale names into numbers and back over two stores: a constant sorted table whose indexes
 * are the positive numbers, and a list of the names that forms bring, counted down from -1. Names
 * are normalised before a lookup, which tries the form names first and then the table by binary
 * search. The script tests compare the language part of the stored name, so they work for form
 * locales too. The form store is shared by the whole process and nothing here removes from it, so
 * a number stays good once given.
 */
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
    // Number -1 is index 0 and -3 is index 2. The number must be negative and come from
    // RegisterLocaleName.
    Record& operator[](xqLocaleId locale)
    {
        return records[static_cast<std::size_t>(-locale.value) - 1];
    }
};

std::size_t stemLength(std::string_view name)
{
    // Without a separator the search gives npos, which min turns into the whole length.
    return std::min(name.find_first_of(".@"), name.size());
}

bool isOfLanguage(xqLocaleId locale, std::initializer_list<std::string_view> languages)
{
    // This copy must outlive the views taken from it below. A name without "_", such as "he", is
    // compared whole.
    const xqString name = GetLocaleName(locale);
    return std::ranges::find(languages, name.view().substr(0, name.view().find('_')))
        != languages.end();
}

}

xqLocaleId::xqLocaleId(std::string_view name)
{
    const xqString known = NormaliseLocaleName(name);
    *this = FindLocaleId(known);
    // Comes second because a form's name may have a modifier in its key: registration cuts at "."
    // alone.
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
    const auto compare = [=](const IdRecord& record) {
        return xqString::borrow(record.name).compareNoCase(normalisedName);
    };
    // The binary search needs sorted records. The index is still counted from the start of the
    // table, so it equals the number.
    const auto first = std::begin(builtinIds) + 1; // "x" is none
    const auto found = std::ranges::lower_bound(first, std::end(builtinIds), 0, {}, compare);
    if (found != std::end(builtinIds) && compare(*found) == 0)
        locale.value = static_cast<std::int32_t>(found - std::begin(builtinIds));
    return locale;
}

xqLocaleId RegisterLocaleName(std::string_view name)
{
    const xqString whole = NormaliseLocaleName(name);
    const std::size_t dot = whole.findChar('.').value_or(whole.length());
    const xqString key = whole.substring(0, dot);
    const xqString codePage = whole.substring(dot + 1);

    FormLocales& forms = FormLocales::get();
    // A known form locale takes the character set of this call, a built-in one is left as it is,
    // and a new name is appended: as the third record it gets -3.
    xqLocaleId locale = FindLocaleId(key);
    if (locale.value < 0) {
        forms[locale].codePage = codePage;
    } else if (!locale) {
        forms.records.push_back({key, codePage});
        locale.value = -static_cast<std::int32_t>(forms.records.size());
        forms.ids.emplace(key.view(), locale.value);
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
    const std::string user = os::userLocale();
    xqString name{std::string_view(user)};
    name.replaceAll("-", "_");
    // "de" grows to "de_de", and upper case from index 2 on makes it "de_DE".
    if (!name.containsChar('_')) // the user chose no region
        name.append("_").append(std::string_view(user)).toUpperRange(user.size());
    return name;
}

xqString NormaliseLocaleName(std::string_view name)
{
    xqString result(name);
    const std::size_t end = stemLength(name);
    const auto find = [&](char separator, std::size_t start) {
        return std::min(result.findChar(separator, start).value_or(end), end);
    };
    if (const std::size_t hyphen = find('-', 0); hyphen < end)
        result.setCharAt('_', hyphen);

    constexpr std::size_t scriptLength = 4;
    std::size_t separator = find('_', 0);
    const std::size_t next = find('_', separator + 1);
    // Without a separator the part is empty; min keeps the subtraction from wrapping.
    const std::size_t partLength = next - std::min(separator + 1, next);
    // In "sr_latn_cs" the part between the separators at 2 and 7 has 4 characters, so it is a
    // script, and upper case starts again at 7. In "sr-latn-cs" the second hyphen stays, so the
    // last part has 7 characters and its first 4 are the script.
    if (partLength == scriptLength || (next == end && partLength > scriptLength)) {
        result.toUpperRange(separator + 1, 1).toLowerRange(separator + 2, scriptLength - 1);
        separator = find('_', separator + 1 + scriptLength);
    }
    return result.toUpperRange(separator, end - separator);
}

std::string_view StripLocaleCodeset(std::string_view name) noexcept
{
    return name.substr(0, stemLength(name));
}
