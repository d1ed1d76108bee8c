#pragma once

#include "pellumo/security/script_effects.h"
#include "pellumo/security/shown_look.h"
#include "pellumo/security/xfa_design.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace pellumo::security {

// What a revision of a file shows, found by names and object numbers, which later ones keep.
class RevisionForm {
public:
    RevisionForm(CosDoc document, ShownLooks::Fonts fonts);

    CosObj findField(const std::string& name) const; // null for none
    // Several fields may share a name, and the later ones are "name_2", "name_3" and so on here.
    // Has them found by the names that they have in an earlier revision: since then, each may have
    // got one of its own.
    void nameAsIn(const RevisionForm& earlier);
    std::string namesakeOf(const std::string& name) const; // the first of them, for a later one
    bool isXFA() const;
    bool isDrawnByXFA(); // its pages say something else, or nothing
    std::map<std::string, std::size_t> xfaImages() const; // that its texts name, with a hash
    bool needsAppearances() const; // viewers are to draw all fields, whatever looks they have
    bool may(Effect effect, const std::string& name); // some script or action to that field
    // As `ScriptEffects` has them.
    std::optional<std::set<std::string>> fieldsFilling(const std::string& name);
    FormActions actionsOfField(const std::string& name) const; // and of its widgets
    FormActions actionsOfDocument() const;
    // The sign before decimals in what people have typed there, by the field's own format or else
    // by what the whole form tells; 0 where nobody knows.
    char decimalSignOf(const std::string& name);
    const XFADesign& xfaDesign();
    const std::string& xfaLetters(); // the whole XML without blanks
    // Also where another program has lost it in the form's order of calculation.
    bool isCalculated(const std::string& name) const;
    // Whether nobody may fill in the field, neither people nor scripts, so that its value stays as
    // the texts of the pages do.
    bool isFixed(const std::string& name);
    bool isImageField(const std::string& name); // of an XFA form, for people to fill in
    // Whether a page says what a template says, of which everybody may make pages.
    bool isMadeFromTemplate(CosObj page, ShownLooks& looksOfPage);
    // By the numbers of their objects, with whether the catalog lists them: most readers show one
    // that it doesn't.
    std::map<std::int32_t, bool> hiddenLayers() const;
    std::string layerRules() const; // which others are hidden on paper, or on the screen
    std::map<std::string, std::size_t>
    attachments() const; // by name, with a hash of what they hold
    std::string bookmarks() const; // what they say and do
    // The items of a list, as text to be compared. Hundreds of fields may share them.
    const std::string& describeItems(CosObj field);

    std::vector<std::string> names; // in the order of the form
    std::unordered_map<std::string, CosObj> fields;
    std::vector<CosObj> pages;
    ShownLooks looks;
    ShownLooks exactLooks; // with all of their fonts

private:
    CosObj catalog_;
    struct Namesake {
        std::string name; // of the first
        std::int32_t number; // of its own object
    };
    std::map<std::string, Namesake> namesakes_;
    std::unordered_set<std::string> calculated_; // in the form's order of calculation
    std::optional<char> decimalSign_; // of fields without a format, once somebody has asked
    std::optional<ScriptEffects> scripts_; // once they are asked for
    std::optional<XFADesign> xfaDesign_;
    std::optional<std::string> xfaLetters_;
    std::unordered_map<std::int32_t, std::string> items_; // by the numbers of their objects
};

}
