#pragma once

#include "pellumo/api/pdf_edit_write.h"
#include "pellumo/content/geometry.h"
#include "pellumo/core/atoms.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Page contents as a list of elements, each of which draws something.

namespace pellumo::content {

struct Container;
class ContentWriter;
struct StateOperator;

struct Element : ContentElementRecord {
    // Whatever the graphics state is when it begins.
    virtual void draw(ContentWriter& writer) const = 0;
    // What it is drawn in: null is what the page starts with. None where it draws nothing.
    virtual std::optional<const StateOperator*> startingState() const { return nullptr; }
    virtual Box box() const = 0;
    virtual ElementKind kind() const { return ElementKind::other; }
    // The PDF object of an image, a form, a pattern or a shading; else null.
    virtual CosObj object() const { return nullptr; }
    // The resources of the content that it was read from, which serve a form that has none.
    virtual CosObj outerResources() const;
    // The codes that it shows as text.
    virtual std::string textCodes() const { return {}; }

    class Content* owner = nullptr; // into which it was put last; null once that is gone
};

bool isForm(CosObj xObject);

class Content final : public PageContentRecord {
public:
    Content() = default;
    // The elements of a content stream or an array of them, marked content as containers. Raises
    // nothing: damaged operators are passed over.
    Content(CosObj contents, CosObj resources);
    Content(const Content&) = delete;
    ~Content() override;

    std::span<Element* const> elements() const { return elements_; }
    void append(Element* element); // and takes over the caller's hold
    void insert(std::int32_t after, Element* element);
    void remove(std::int32_t index);
    // What all elements cover; inside out when there is none.
    Box box() const;

    void draw(ContentWriter& writer) const;
    // A new stream, and the resources it needs.
    CosObj write(CosDoc document, Atom filter, CosObj* resources) const;

    // Notes that the element, or what it is part of, is no longer as it was read.
    void noteChange();

    CosObj resources = nullptr; // that the operators which were read refer to
    Container* holder = nullptr; // whose content it is
    bool isChanged = false;
    // Where its marked content will stand; null when nobody has said that yet.
    CosObj page = nullptr, form = nullptr;

private:
    std::vector<Element*> elements_;
};

// The routines behind PDFEditRead and PDFEditWrite.
PageContent newContent();
PageContent newContentFromCos(CosObj contents, CosObj resources);
ContentElement getContentElement(PageContent content, std::int32_t index);
void addContentElement(PageContent content, std::int32_t after, ContentElement element);
void removeContentElement(PageContent content, std::int32_t index);
CosObj contentToCosStream(
    PageContent content, CosDoc document, bool isCompressed, CosObj* resources);
void setContentPage(PageContent content, CosObj page);
void setContentForm(PageContent content, CosObj form);
FixedRect getElementBBox(ContentElement element);
CosObj getElementCosObj(ContentElement element);
void getTextBytes(ContentElement text, std::uint8_t* bytes);
std::int32_t getTextSize(ContentElement text);

// An indirect stream of these bytes; Atom::none leaves them plain.
CosObj newStreamOf(CosDoc document, std::string_view bytes, Atom filter = "FlateDecode"_atom);
// From the space of a form XObject to that in which it is drawn.
Matrix formMatrix(CosObj form);
// What a form XObject covers, in the space in which it is drawn.
Box formBox(CosObj form);

// The contents of a stream or of an array of streams, decoded.
std::string readContents(CosObj contents);

}
