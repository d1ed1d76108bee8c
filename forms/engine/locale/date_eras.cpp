/*
 * Holds the eras by which some Asian locales count years, and the rules that link them to the runs
 * of a date picture. A caller takes the table for its locale name, finds the era of a day in it,
 * and asks which name or numeral form a run of a given length selects. The tables are constants,
 * so the spans and references handed out stay valid throughout the program.
 */
#include "forms/engine/locale/date_eras.h"

#include <algorithm>

namespace {

// Until Reiwa was known here, its days were written as ones of Heisei, so that they are still read.
constexpr Era japanese[] = {
    {1, 4594, 33, 2, {"M", "Ｍ", "明", "明治", "㍾"}},
    {4594, 9855, 1, 2, {"T", "Ｔ", "大", "大正", "㍽"}},
    {9855, 32515, 1, 2, {"S", "Ｓ", "昭", "昭和", "㍼"}},
    {32515, 0, 1, 2, {"H", "Ｈ", "平", "平成", "㍻"}},
    {43585, 0, 1, 2, {"R", "Ｒ", "令", "令和", "㋿"}},
};
constexpr Era korean[] = {{1, 0, 4233, 4, {"단기", "檀紀"}}};
constexpr Era taiwanese[] = {
    {1, 3288, 26, 2, {"光緒"}},
    {3288, 4383, 1, 2, {"宣統"}},
    {4383, 0, 1, 3, {"民國"}},
};
constexpr Era hongKong[] = {
    {1, 3288, 26, 2, {"光緒"}},
    {3288, 4383, 1, 2, {"宣統"}},
    {4383, 18171, 1, 2, {"民國"}},
    {18171, 0, 1949, 4},
};
constexpr Era chinese[] = {
    {1, 3288, 26, 2, {"光绪"}},
    {3288, 4383, 1, 2, {"宣统"}},
    {4383, 18171, 1, 2, {"民国"}},
    {18171, 0, 1949, 4},
};
constexpr Era thai[] = {{1, 0, 2442, 2, {"B.E.", "พ.ศ.", "พุทธศักราช"}}};

}

std::span<const Era> GetEraTable(std::string_view locale) noexcept
{
    if (locale.starts_with("ja"))
        return japanese;
    if (locale.starts_with("ko"))
        return korean;
    if (locale.starts_with("th"))
        return thai;
    if (locale == "zh_TW")
        return taiwanese;
    if (locale == "zh_HK")
        return hongKong;
    if (locale.starts_with("zh"))
        return chinese;
    return {};
}

// Takes the last era that starts on or before the day: for day 40000 in the Japanese table,
// upper_bound stops at the entry from 43585, and one step back is the one from 32515. The table
// must not be empty nor the day less than 1, or the step back would leave the table.
const Era& FindEra(std::span<const Era> eras, std::int32_t dayNumber) noexcept
{
    return *std::prev(std::ranges::upper_bound(eras, dayNumber, {}, &Era::firstDay));
}

std::optional<std::size_t> FindEraNameIndex(
    std::string_view locale, std::size_t count, bool isFullWidth) noexcept
{
    // The count must be at least 1, since one less than it serves as an index below.
    if (count > 3)
        return std::nullopt;
    if (locale.starts_with("ja")) {
        constexpr std::size_t plain[] = {0, 2, 3};
        constexpr std::size_t fullWidth[] = {1, 4, 3};
        return (isFullWidth ? fullWidth : plain)[count - 1];
    }
    if (locale.starts_with("th"))
        return count - 1;
    return locale == "ko_KR_HANI" ? 1 : 0;
}

IdeographicForm GetYearNumeralForm(
    std::string_view locale, std::size_t count, const Era* era) noexcept
{
    if (locale.starts_with("ko"))
        return IdeographicForm::brief;
    if (locale.starts_with("ja"))
        return count == 5 ? IdeographicForm::brief : IdeographicForm::digits;
    return era && era->isNamed() ? IdeographicForm::full : IdeographicForm::digits;
}
