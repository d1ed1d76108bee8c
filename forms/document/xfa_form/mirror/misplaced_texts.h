#pragma once

#include "forms/engine/base/xq_string.h"

#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class XFADataValueImpl;
class XFAFormModelImpl;
class XFANodeImpl;

// Where browsers and servers look for the data of a field: by names alone. Where the field's full
// name leads nowhere, they take the first that are called like it.
class XFADataPlaces {
public:
    explicit XFADataPlaces(XFAFormModelImpl& form);
    XFANodeImpl* find(std::string_view field) const; // null where no data are called so

private:
    struct Span {
        std::size_t first = 0, end = 0; // of the data in it, in the order of the file
    };

    void add(XFANodeImpl& data);
    XFANodeImpl* findIn(const Span& around, std::string_view step) const;

    std::size_t count_ = 0;
    std::unordered_map<const XFANodeImpl*, Span> spans_;
    std::unordered_map<std::string, std::vector<XFANodeImpl*>> byName_;
};

// What other programs have so put into the data of another field, or into the place of a whole
// group. There the fields keep what they say, also where somebody has corrected the text since in a
// program that leaves the data alone.
class XFAMisplacedTexts {
public:
    // What the document's field says that others would put there. `isTyped` where somebody has, and
    // not where it is empty as it was before.
    void note(XFANodeImpl& place, const std::string& field, const xqString& text, bool isTyped);
    void noteLostGroup(std::string expression) { lost_.insert(std::move(expression)); }
    void findLostGroups(XFAFormModelImpl& form); // once all are noted

    std::function<bool(XFANodeImpl&)> isAsStored; // nobody has changed the data of that field
    // Who has changed the data: a server that knows the place of each, or a browser, which doesn't.
    enum class Writer : char { server, unknown, browser };
    std::function<Writer()> findWriter;
    // What the field showed before a browser has written them; empty where nobody knows.
    std::function<xqString(XFANodeImpl&)> getTextBefore;

    // The data of that field may have what was meant for another one.
    bool isPlaceOfOther(XFANodeImpl& node) { return findTexts(node); }
    // What the data had for that field of the document may be gone with its group.
    bool isInLostGroup(const std::string& field) const;

    // The data of that field have what was typed in another one, which says so still. Where none
    // does, it may have been corrected since: that is `likely`, or `unlikely` where somebody knew
    // the places of data. Either way, people should hear of what gives way.
    enum class Finding : char { none, unlikely, likely, certain };
    Finding findTextOfOther(XFANodeImpl& node);
    // So what was typed in this field was found in the data of another.
    bool isFound(const std::string& field) const { return found_.contains(field); }

private:
    struct Text {
        std::string field;
        xqString text;
        bool isTyped;
    };

    bool hasAnyText(XFANodeImpl& data);
    const std::vector<Text>* findTexts(XFANodeImpl& node);
    bool findTyped(const std::vector<Text>& texts, const xqString* text);
    void findLostGroups(XFAFormModelImpl& form, XFANodeImpl& parent);
    void noteLost(XFAFormModelImpl& form, XFANodeImpl& data);

    std::unordered_map<const XFANodeImpl*, std::vector<Text>> byPlace_;
    std::unordered_map<const XFANodeImpl*, bool> hasText_;
    std::set<std::string> found_;
    std::set<std::string, std::less<>> lost_; // expressions of groups and fields
};
