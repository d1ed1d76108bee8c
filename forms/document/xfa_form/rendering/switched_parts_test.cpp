/*
 * Checks which names XFASwitchedParts finds in short scripts that use a shared library of
 * functions, each row pairing a script with the names expected from it.
 */
#include "forms/document/xfa_form/rendering/switched_parts.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Joins the names found, in the fixed order of the list, so that one string shows both missing and
// surplus ones.
std::string switchedBy(std::vector<std::string> scripts)
{
    const XFASwitchedParts parts(std::move(scripts));
    std::string found;
    for (const char* name : {"a", "b", "c1", "own"})
        if (parts.contains(name))
            found += name;
    return found;
}

}

TEST(XFASwitchedParts, AreFoundThroughVariablesAndFunctions)
{
    // The word "own" stands in a comment and as a parameter that isn't switched, and must not be
    // reported for that. The apostrophe in the comment must not open a string.
    const std::string library
        = "var on = 'visible'; // don't show own\n"
          "function show(part, own) { if (own) { part.presence = on } else part.presence = "
          "'hidden' }"
          "function showAll(parts) { for (var i = 0; i < parts.length; i++) show(parts[i], true); }"
          "var byName = function (form, name) { var p = xfa.resolveNode('f.' + name); p.presence = "
          "on };"
          "function fill(part, value) { part.rawValue = value; }";
    // The library is a separate script, so calls have to be followed across scripts. The last two
    // rows have unmatched brackets and an open quote, where reading must still come to an end.
    for (const auto& [script, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"this.parent.a.presence = own.rawValue", "a"},
            {"xfa.resolveNode('f.b[0].a[1]').presence = 'visible'", "a"},
            {"a['presence'] = 'visible'; b.setAttribute('visible', 'presence')", "ab"},
            {"var p; if (own.rawValue) p = a; else p = f.b\n own.rawValue = 1; p.presence = ''",
                "ab"},
            {"var all = [a, 'f.b'], other = own; for (var i in all) f[all[i]].presence = ''", "ab"},
            {"lib.show(f.a, own.rawValue == 1); lib.fill(own, 2)", "a"},
            {"lib.showAll([a, b]); own.a.rawValue = 1", "ab"},
            {"lib.byName(own, \"b\")", "b"},
            {"for (i = 1; i < 3; i++) xfa.resolveNode('f.c' + i).presence = ''", "c1"},
            {"lib.fill(a, 'b')", ""},
            {"func see(own, part) do part.presence = \"visible\" endfunc see(own, a)", "a"},
            {"a.presence = ((", "a"},
            {"))]['presence'] = 'a", ""},
        })
        EXPECT_EQ(switchedBy({library, script}), expected) << script;
}
