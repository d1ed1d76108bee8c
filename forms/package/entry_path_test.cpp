/*
 * Checks the path functions with tables of inputs and expected results; no package is opened.
 */
#include "forms/package/entry_path.h"
#include "forms/package/package_exception.h"

#include <gtest/gtest.h>

TEST(EntryPath, IsNormalized)
{
    // Each row holds the path, the result without a leading separator and the result when it may
    // be kept. The last two differ only for paths that start with one and still have something
    // left.
    for (auto [path, expected, fromRoot] :
        std::initializer_list<std::tuple<const char*, const char*, const char*>>{
            {"/a/./b/../c.xml", "a/c.xml", "/a/c.xml"},
            {"a//b", "a/b", "a/b"},
            {"a/b/..", "a/", "a/"},
            {"a/b/.", "a/b/", "a/b/"},
            {"../a", "a", "a"},
            {"/./", "/", "/"},
            {"..", "/", "/"},
            {".hidden/..x/...", ".hidden/..x/...", ".hidden/..x/..."},
            {"a/b#c/../d", "a/b#c/../d", "a/b#c/../d"},
            {"/a/..#x", "#x", "/#x"},
        }) {
        // "..x" and "..." are ordinary names, since only a whole segment of one or two dots has a
        // meaning.
        EXPECT_EQ(pkg::NormalizeEntryPath(path), expected) << path;
        EXPECT_EQ(pkg::NormalizeEntryPath(path, true), fromRoot) << path;
    }
    EXPECT_THROW(pkg::NormalizeEntryPath(""), pkg::PackageException);
}

TEST(EntryPath, ResolvesReferences)
{
    // All are resolved against doc/text/ch1.xml: "../img/p.png" becomes /doc/text/../img/p.png and
    // then /doc/img/p.png, while the empty reference gives the directory of the file.
    for (auto [reference, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"ch2.xml", "/doc/text/ch2.xml"},
             {"../img/p.png", "/doc/img/p.png"},
             {"#note", "/doc/text/ch1.xml#note"},
             {"/x.css", "/x.css"},
             {"mailto:x", "mailto:x"},
             {"//server/x", "//server/x"},
             {"a/b:c", "/doc/text/a/b:c"},
             {"", "/doc/text/"},
         })
        EXPECT_EQ(pkg::ResolveEntryReference(reference, "doc/text/ch1.xml"), expected) << reference;
}
