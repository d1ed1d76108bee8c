#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/access.h"

#include <compare>
#include <optional>
#include <unordered_map>

// What an object of the host stands for: a laid-out node, or something of it.
enum class XFAAccessiblePart : std::uint32_t {
    whole,
    page, // by its number
    cell, // around a cell of a table
    caption,
    textRun, // of a draw with several, by its number
    link, // by its place in the text
    list, // of a combo box, or one in a text
    textEntry,
    item, // of a list, by its index
};

class XFALayoutNodeImpl;

// Nodes come and go with each layout, but the form's own stay, and the number of a piece of theirs.
struct XFAAccessibleKey {
    explicit XFAAccessibleKey(const XFALayoutNodeImpl& node,
        XFAAccessiblePart part = XFAAccessiblePart::whole, std::size_t index = 0);

    XFANode formNode; // null for a page, whose area is made anew, too
    std::size_t piece = 0;
    XFAAccessiblePart part;
    std::size_t index;

    friend bool operator==(const XFAAccessibleKey&, const XFAAccessibleKey&) = default;
    struct Hash {
        std::size_t operator()(const XFAAccessibleKey& key) const
        {
            constexpr std::size_t mixing = 0x9E3779B97F4A7C15;
            std::size_t hash = std::hash<const void*>()(key.formNode.get());
            for (const std::size_t more : {key.piece, std::size_t(key.part), key.index})
                hash = (hash ^ more) * mixing;
            return hash;
        }
    };
};

struct XFAAccessibleDescription {
    AccessibleObject parent = nullptr;
    std::uint32_t role = AccessibleObjectDesc::noRole;
    std::uint32_t state = 0;
    xqString text, name, value, language;
    std::optional<DeviceRect> location;
    // Its value and states stay as they are, once it exists.
    bool isEdited = false;
};

// The host's objects for a form. Each lives as long as the builds of the tree go on to describe it.
class XFAAccessibleObjects {
public:
    XFAAccessibleObjects() = default;
    ~XFAAccessibleObjects() { clear(); }
    XFAAccessibleObjects(const XFAAccessibleObjects&) = delete;

    void beginBuild() { ++build_; }
    // Makes the object, or describes it anew, behind the other children of its parent.
    AccessibleObject put(XFALayoutNodeImpl& node, const XFAAccessibleDescription& description,
        XFAAccessiblePart part = XFAAccessiblePart::whole, std::size_t index = 0);
    // What this build hasn't described, and those before it have left.
    void dropStale();
    void clear();

    AccessibleObject find(const XFAAccessibleKey& key) const; // or null
    std::optional<std::uint32_t> findNodeId(AccessibleObject object) const;

private:
    struct Entry {
        AccessibleObject object = nullptr;
        std::uint64_t build = 0;
    };

    std::unordered_map<XFAAccessibleKey, Entry, XFAAccessibleKey::Hash> entries_;
    std::unordered_map<AccessibleObject, std::uint32_t> nodeIds_;
    std::uint64_t build_ = 0;
};

// As the host takes it. Paragraphs become lines.
std::string ToHostAccessText(const xqString& text);
