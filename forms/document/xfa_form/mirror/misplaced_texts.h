#pragma once

#include "forms/engine/base/xq_string.h"

#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <utility>

class XFAFormModelImpl;
class XFANodeImpl;

// What browsers have put into the wrong place of a form's data. They look for the data of a field
// by names alone, and what somebody has typed may stand in those of another field that are called
// so, or in the place of a whole group.
class XFAMisplacedTexts {
public:
    // What the document's field says since somebody has typed it; `node` is null where the form has
    // no such row.
    void noteTyped(const std::string& field, const xqString& text, XFANodeImpl* node);
    void findLostGroups(XFAFormModelImpl& form); // once all are noted
    std::function<bool(XFANodeImpl&)> isOfOthers; // no browser has written the data of that field
    // What the field showed before a browser has written them; empty where nobody knows.
    std::function<xqString(XFANodeImpl&)> getTextBefore;

    // What the data had for that field of the document may be gone with its group.
    bool isInLostGroup(const std::string& field) const;
    // The data of that field have what was typed in another one.
    bool hasTextOfOther(XFANodeImpl& node);
    // So it was found in those of another.
    bool isFound(const std::string& field, const xqString& text) const;

private:
    using Text = std::pair<std::string, std::string>; // below the last name of its field

    void findLostGroups(XFAFormModelImpl& form, XFANodeImpl& parent);
    void noteLost(XFAFormModelImpl& form, XFANodeImpl& data);

    std::set<Text> typed_, found_;
    std::set<std::string, std::less<>> lost_; // expressions of groups and fields
};
