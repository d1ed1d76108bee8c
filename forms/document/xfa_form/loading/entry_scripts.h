#pragma once

#include "forms/xfa/dom/node/node.h"

#include <array>
#include <set>
#include <span>
#include <string>
#include <string_view>

class XFAFormModelImpl;
class XFAFormNodes;

// What a form's scripts do once something is entered, as far as their texts tell.

// What somebody has clicked or typed into: of radio buttons the chosen one. Null for what takes no
// entries, and for radio buttons of which none is chosen.
XFANode FindXFAEntered(XFANodeImpl& field);
// Nobody can write there, and nothing is calculated.
bool IsXFAFieldForScripts(XFANodeImpl& field);
// The fields in which nobody can write, and that the scripts of entries name.
std::set<const XFANodeImpl*> ListXFAFieldsForEntries(XFAFormModelImpl& form);

using XFAScriptWords = std::set<std::string, std::less<>>;
// A blank or a dot in a name parts it: then each part counts.
XFAScriptWords XFAWordsOf(std::string_view text);

// Which entries have scripts that set something, fill lists or make rows. Those that ask, send or
// print are left out: nobody has entered anything just now who could answer.
class XFAEntryEffects {
public:
    XFAEntryEffects(XFAFormModelImpl& form, const XFAFormNodes& nodes, XFAScriptWords ofValues);

    bool hasAny(XFANodeImpl& field, XFANodeImpl& entered) const;
    bool hasAnyWhenLeft(XFANodeImpl& subform) const;
    bool fillsEmptyLists(XFANodeImpl& field, XFANodeImpl& entered) const;
    bool fillsItself(XFANodeImpl& list) const; // as it is opened

private:
    // What scripts may change, and by which calls, where that is known.
    struct Targets {
        std::span<const std::string_view> calls;
        XFAScriptWords names;
        // With functions that do so, or do it to any part that they are given.
        XFAScriptWords objects, callers;

        bool areCalledBy(std::string_view script) const;
        bool areMeantBy(std::string_view script) const;
        void findObjects(XFANodeImpl& parent);
    };
    friend std::set<const XFANodeImpl*> ListXFAFieldsForEntries(XFAFormModelImpl& form);

    bool areMeantBy(const std::string& script) const;

    static constexpr std::array<std::string_view, 3> fillingLists{
        "addItem", "setItems", "clearItems"};
    static constexpr std::array<std::string_view, 4> makingRows{
        "setInstances", "addInstance", "insertInstance", "removeInstance"};
    Targets values_{}, lists_{fillingLists}, emptyLists_{fillingLists}, rows_{makingRows};
};
