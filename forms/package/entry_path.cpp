/*
 * Turns paths and references inside a package into entry names by text alone, without looking at
 * any package. References are first made into a path from the root, on the base of the referring
 * file, and then go through the same normalisation as other paths. A fragment is split off before
 * the segments are read, so dots and separators in it have no effect.
 */
#include "forms/package/entry_path.h"

#include "forms/package/package_exception.h"

#include <algorithm>
#include <vector>

namespace pkg {

std::string NormalizeEntryPath(std::string_view path, bool keepLeadingSeparator)
{
    if (path.empty())
        throw PackageException(PackageError::badArgument);
    // Without a "#", find gives npos; the minimum turns that into the end, so the fragment is
    // empty and substr doesn't throw.
    const std::string_view fragment = path.substr(std::min(path.find('#'), path.size()));
    std::string_view rest = path.substr(0, path.size() - fragment.size());

    std::vector<std::string_view> segments; // each with its separator, if it has one
    while (!rest.empty()) {
        const std::string_view segment = rest.substr(0, rest.find('/'));
        // The separator counts as part of the segment, except behind the last one. Thus "a/b/.."
        // drops "b/" and leaves "a/", still marked as a directory.
        const std::size_t length = std::min(segment.size() + 1, rest.size());
        if (segment == "..") {
            if (!segments.empty())
                segments.pop_back();
        } else if (!segment.empty() && segment != ".") {
            segments.push_back(rest.substr(0, length));
        }
        rest.remove_prefix(length);
    }

    std::string result;
    result.reserve(path.size());
    if (keepLeadingSeparator && path.starts_with('/'))
        result = "/";
    for (const std::string_view segment : segments)
        result += segment;
    result += fragment;
    return segments.empty() && fragment.empty() ? "/" : result;
}

std::string JoinEntryPath(std::string_view path, std::string_view baseDirectory)
{
    if (path.starts_with('/') || baseDirectory.empty())
        return std::string(path);
    std::string joined(baseDirectory);
    if (!joined.ends_with('/'))
        joined += '/';
    return joined += path;
}

std::string ResolveEntryReference(std::string_view reference, std::string_view fileName)
{
    // A missing character counts as npos, the largest value: "mailto:x" compares 6 with npos and
    // has a scheme, "a/b:c" compares 3 with 1 and has none.
    const bool hasScheme = reference.find(':') < reference.find('/');
    if (hasScheme || reference.starts_with("//"))
        return std::string(reference);
    std::string path(reference);
    if (reference.starts_with('#'))
        path.insert(0, fileName).insert(0, "/");
    else if (!reference.starts_with('/'))
        path.insert(0, fileName.substr(0, fileName.rfind('/') + 1)).insert(0, "/");
    // The separator put in front keeps an empty reference from being a bad argument here. If
    // fileName starts with one too, the empty segment between them is dropped.
    return NormalizeEntryPath(path, true);
}

}
