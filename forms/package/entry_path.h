#pragma once

#include <string>
#include <string_view>

// Entries are named by paths: segments separated by "/", directories with one at their end. What
// follows a "#" belongs to no path and stays as it is.

namespace pkg {

// Without empty segments and ".", and with ".." resolved; climbing above the root stays there. The
// result starts with a separator only when it is asked for and the path has one, or when nothing is
// left: then it is "/". An empty path is a bad argument.
std::string NormalizeEntryPath(std::string_view path, bool keepLeadingSeparator = false);

// Not normalised. A path that starts with a separator counts from the root.
std::string JoinEntryPath(std::string_view path, std::string_view baseDirectory);

// The path, from the root, of what a file's content refers to. References that lead out of the
// package, with a scheme or a host, come back unchanged.
std::string ResolveEntryReference(std::string_view reference, std::string_view fileName);

}
