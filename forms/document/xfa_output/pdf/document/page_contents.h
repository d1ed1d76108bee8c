#pragma once

#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/xfa/layout/nodes/layout_node.h"

#include <vector>

class PDFRDriverBase;

// Where what is drawn goes: the contents that are open, the page's first. Where objects are forms,
// each is a form XObject of its own, inside that of its parent. The page then has the tree of the
// form, and a changed object can be written without the others.
//
// Elements stay the caller's.
class PDFPageContents {
public:
    explicit PDFPageContents(PDFRDriverBase& driver)
        : driver_(driver)
    {
    }

    void forget() { open_.clear(); }
    void openPage(PageContent content) { open_.push_back({.content = content}); } // may be null
    PageContent getOpen() const // null where nothing is written
    {
        return open_.empty() ? nullptr : open_.back().content;
    }

    // A finished piece of the object that is drawn now: into its tagged content, into a layer or
    // right into the page.
    void place(ContentElement element, bool isLine = false);
    // At the end of the content that is open.
    void append(ContentElement element);
    // The same, inside the layer of an object that only paper or only the screen shows.
    void appendInLayer(ContentElement element, bool allowsLayer = true);
    // What shines through is mixed with the page as a whole, unless the page says otherwise.
    void addTransparencyGroup();

    // Objects as forms

    struct ObjectForm {
        CosObj stream = nullptr, resources = nullptr;
    };
    void openForm(XFALayoutNodeImpl& node);
    ObjectForm makeForm(XFALayoutNodeImpl& node); // of the open content, which ends
    HeldContent<PageContent> takeFormContent(); // the same without a form
    // Where it stands in its parent's, as its matrix says.
    void placeForm(CosObj stream, XFALayoutNodeImpl& node);
    void writeFormBox(CosObj stream, const xqMeasureRect& extent);
    // What the parent's content has of it, at its end.
    void appendForm(XFALayoutNodeImpl& node, const ObjectForm& form);
    HeldContent<ContentElement> newFormContainer(XFALayoutNodeImpl& node, const ObjectForm& form);
    // The open form, if there is one, shows this part of the node, too.
    void growOpenForm(XFALayoutNodeImpl& node, xqMeasureRect extent);

private:
    struct Origin {
        double x = 0, y = 0; // in points, upwards, where the parent's form counts from
    };
    Origin findOrigin(XFALayoutNodeImpl& node) const;

    struct Open {
        PageContent content = nullptr;
        HeldContent<PageContent> own; // the same, for an object's form
        xqMeasureRect extent; // of that form, in its own coordinates
    };
    PDFRDriverBase& driver_;
    std::vector<Open> open_;
};
