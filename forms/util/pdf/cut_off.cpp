/*
 * Reads the last bytes of a file and judges from them whether it was written to its end. A file
 * that can't be read does not count as cut off.
 */
#include "forms/util/pdf/cut_off.h"

#include "forms/host/files/file.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <optional>
#include <string>

namespace {

std::optional<std::string> readEnd(const CAS::Path& path)
{
    constexpr std::uint32_t longestEnd = 1024;
    std::string end(longestEnd, '\0');
    const std::int32_t error = tryHost([&] {
        CAS::File file;
        file.open(path, fileOpenRead);
        // A file of 5000 bytes is read from 3976, one of 300 from 0; taking the larger number
        // first keeps the unsigned difference from wrapping.
        file.seek(std::max(file.size(), longestEnd) - longestEnd);
        end.resize(file.read(end.data(), longestEnd));
    });
    return error ? std::nullopt : std::optional{end};
}

}

bool IsCutOff(const CAS::Path& path)
{
    const std::optional<std::string> end = readEnd(path);
    if (!end)
        return false;
    // An update that was saved behind the file has an end of its own.
    const std::size_t found = end->rfind("%%EOF");
    // An object behind the last mark belongs to an update whose own end is missing.
    return found == end->npos || end->find(" obj", found) != end->npos;
}

bool IsDataCutOff(const CAS::Path& path)
{
    const std::optional<std::string> end = readEnd(path);
    if (!end)
        return false;
    const std::size_t last = end->find_last_not_of(std::string_view{" \t\r\n\0", 5});
    return last == end->npos || (*end)[last] != '>';
}
