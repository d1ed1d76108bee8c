#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/access.h"

#include <memory>
#include <optional>

class XFAFormLayout;
class piDocumentContext;

// The page views that show the form. Who shows it implements this.
class XFAAccessibleView {
public:
    // Where the window shows the object's widget; nothing when it doesn't.
    virtual std::optional<DeviceRect> getWidgetDeviceRect(XFALayoutNodeImpl& node) = 0;
    // Whoever is editing a field tells of its value and states himself.
    virtual bool isEdited(const XFALayoutNodeImpl& node) = 0;

protected:
    ~XFAAccessibleView() = default;
};

// What people who can't see the pages of a laid-out form learn of it: an object of the host for the
// document and each page, and below that for whatever can be read or filled in, in the order of the
// Tab key. An object that is there still after a change stays the same one, with its focus and
// selection.
//
// Where the host has no assistive technology, nothing happens, and all answers are null.
class piXFAAccessibilityTagger {
public:
    // Both must outlive it.
    piXFAAccessibilityTagger(XFAFormLayout& layout, piDocumentContext& form);
    ~piXFAAccessibilityTagger(); // with all its objects
    piXFAAccessibilityTagger(const piXFAAccessibilityTagger&) = delete;
    piXFAAccessibilityTagger& operator=(const piXFAAccessibilityTagger&) = delete;

    // Without one, the objects are nowhere on the screen.
    void setView(XFAAccessibleView* view) { view_ = view; }
    XFAAccessibleView* getView() const { return view_; }

    // Nothing is built before that.
    void attachDocument(PDDoc document);
    // A host that wants the whole document gets it built once, and again by force. What an object
    // of the form fails with is thrown; the next time starts over.
    void rebuild(bool isForced);
    // For hosts that want one page at a time.
    void setPage(std::int32_t page) { page_ = page; }
    // The actions that are registered next are for this document.
    void announceDocument();

    // A combo box has an object for each of its parts, and its entries are those of the list.
    enum class Part { list, textEntry };
    AccessibleObject findObjectForNode(const XFALayoutNodeImpl* node) const;
    AccessibleObject findPart(const XFALayoutNodeImpl* node, Part part) const;
    AccessibleObject findObjectForItem(std::uint32_t nodeId, std::size_t index) const;
    // By its place in the draw's text.
    AccessibleObject findObjectForLink(std::uint32_t nodeId, std::size_t position) const;
    // The id of the field or draw to which the object belongs, also as a part or an entry; nothing
    // for objects of others.
    std::optional<std::uint32_t> getNodeIdOfObject(AccessibleObject object) const;

    // After a click on the signature field that the annotation shows.
    void updateSignatureObject(PDAnnot annotation, AccessibleObject object) const;

private:
    struct State;

    XFAFormLayout& layout_;
    piDocumentContext& form_;
    XFAAccessibleView* view_ = nullptr;
    std::int32_t page_ = 0;
    std::unique_ptr<State> state_;
};
