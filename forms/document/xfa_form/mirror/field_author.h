#pragma once

#include "forms/document/xfa_form/document_context.h"
#include "forms/engine/base/geometry.h"
#include "forms/xfa/form/model/form_model.h"

#include <optional>
#include <string_view>

class XFALayoutNodeImpl;
class XFATemplateModelImpl;

// Changes the XFA form of a document from the side of its pages: others who work on the document
// add signature fields, submit buttons and whole pages, and take fields away. A form that is laid
// out anew gets them in its template, where what is placed by hand needs a container whose content
// stands at fixed places, on the screen and in print, and only once. In any other form, fields
// stand on the pages alone.
//
// Rectangles are on the page, in its own coordinates. It lives for one request, which may lay the
// form out anew.
class piXFAFieldAuthor {
public:
    explicit piXFAFieldAuthor(piDocumentContext& form);
    ~piXFAFieldAuthor();
    piXFAFieldAuthor(const piXFAFieldAuthor&) = delete;

    // The kinds are "signature" and "submitButton"; nothing else is made. Without a place, all of
    // the rectangle being 0, it is one that nobody sees. The name is the field's in the document,
    // or the expression of one that the layout makes. False, and no field, where no container is.
    bool addFieldForWidget(std::int32_t page, const FixedRect& rect, std::string_view kind,
        xqString& name, const char* submitTarget = nullptr);
    // Takes it out of the form, which is merged anew, or off the pages. False for no field.
    bool removeFieldNode(CPDField& field);

    // Where something can be placed.

    struct Place {
        xqString expression; // from the form
        FixedRect rect;
        std::int32_t page;
    };
    bool hasEditableContainer() const; // true where none is needed
    // The outermost one at the left top corner. `rect` is untouched where none is needed.
    bool getContainerRectAt(std::int32_t page, const FixedRect& at, FixedRect& rect) const;
    // The first container on that page, a later one, or else an earlier one.
    std::optional<Place> findFirstContainer(std::int32_t page) const;

    // An empty subform of that size, or as wide as the form's pages let it be. Nothing where no
    // page takes it.
    enum class At : std::int32_t { start = 1, end = 2 };
    std::optional<Place> addPageContent(Fixed width, Fixed height, At at);
    // Makes that subform as high as its field; without one, it goes, and `isRemoved` is set. False
    // when there is none.
    bool fitWrapperToField(const xqString& expression, bool& isRemoved);

private:
    struct Container {
        XFANode node; // of the form; null for none
        xqMeasurePoint point; // inside it
        xqMeasureRect rect; // on the page
    };
    bool showsInAllViews(XFANodeImpl& node) const; // on the screen as well as in print
    bool isEditableContainer(XFANodeImpl& node) const; // the template's as well as the form's
    bool containsEditableContainer(XFANodeImpl& design) const;
    XFALayoutNodeImpl* findContainerInLayout(XFALayoutNodeImpl& node) const; // or null
    Container findContainerAt(std::int32_t page, const xqMeasurePoint& point) const;
    FixedRect toPageRect(std::int32_t page, const xqMeasureRect& rect) const;
    xqMeasureRect fromPageRect(std::int32_t page, const FixedRect& rect) const;
    Place placeOf(XFALayoutNodeImpl& node, std::int32_t page) const;
    XFANode getRootSubform() const; // of the form; may be null

    XFANode addTemplateField(
        XFATag widget, const xqMeasureRect& rect, XFANodeImpl& container, const char* submitTarget);
    xqString nameTemplateField(XFATag widget, XFANodeImpl& container) const;
    xqString nameStaticSignatureField() const;
    XFANode addPageSubform(const xqMeasurement& width, const xqMeasurement& height, At at);
    XFANode addToForm(XFANodeImpl& design, XFANodeImpl& parent, bool asFirst = false);
    void layOutAnew(bool writes);

    piDocumentContext& form_;
    const bool isDynamic_;
    xqRef<XFAFormModelImpl> model_; // may be null, as the template
    xqRef<XFATemplateModelImpl> template_;
};
