#pragma once

#include "forms/engine/base/atoms.h"
#include "forms/engine/base/objects.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/dom/values/attribute.h"

#include <optional>
#include <unordered_map>
#include <vector>

// How the configuration wants the elements of data to be loaded, by their names.
class XFADataTransformations final : public xqObjImpl {
public:
    XFA_CLASS_ID(29193, xqObjImpl)

    // Elements of those names are gathered, one for each mention, in a new group.
    struct Gathering {
        std::vector<xqAtom> members;
        std::vector<xqAtom> groups; // the outermost first
    };
    // What all rules for a name say together. No atom is none.
    struct Effect {
        std::optional<XFADataPresence> presence;
        std::optional<XFAWhitespace> whitespace;
        std::optional<XFAIfEmpty> ifEmpty;
        xqAtom rename;
        xqAtom nameAttr;
        xqString picture;
        std::vector<Gathering> gatherings;
    };

    // `ref='a b' presence='dissolve'`. A value without both quotes raises
    // XFAError::malformedOptions, and adds nothing.
    void addRules(const xqString& text);
    std::size_t getRuleCount() const { return rules_.size(); }
    // Valid until rules are added.
    const Effect& getEffect(xqAtom name);

private:
    struct Rule {
        std::vector<xqAtom> names; // none: all
        Effect effect;
        xqString groupParent;

        void setProperty(const xqString& name, const xqString& value);
        bool mentions(xqAtom name) const;
    };
    static Rule parseRule(const xqString& text);
    std::vector<xqAtom> getGroupPath(std::size_t index) const;

    std::vector<Rule> rules_;
    std::unordered_map<xqAtom, Effect> effects_;
};
