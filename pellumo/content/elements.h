#pragma once

#include "pellumo/api/pdf_edit_write.h"
#include "pellumo/content/geometry.h"

#include <initializer_list>
#include <span>
#include <string>
#include <utility>
#include <vector>

// Page contents as a list of elements, each of which draws something.

namespace pellumo::content {

// Collects what the elements of a content refer to by name.
class Resources {
public:
    // Starts with what `existing` holds, copied into the document; it may be null.
    Resources(CosDoc document, CosObj existing);

    // The name under which a category, such as XObject, holds the object. Objects of other
    // documents are copied.
    std::string add(Atom category, CosObj object);
    CosObj dictionary() const { return dictionary_; }
    CosDoc document() const { return document_; }

private:
    CosDoc document_;
    CosObj dictionary_;
    std::vector<std::pair<CosObj, std::string>> added_;
};

// Either the name of a device space or an Indexed space over one.
struct ColorSpace final : ContentColorSpaceRecord {
    Atom family = Atom::none;
    Atom base = Atom::none; // for Indexed, with what follows
    std::int32_t highestIndex = 0;
    std::string lookup;

    CosObj toCos(CosDoc document) const;
};

struct Element : ContentElementRecord {
    // Operators that draw it and leave the graphics state as it was.
    virtual std::string draw(Resources& resources) const = 0;
    // What stays of its operators when it is taken out: they change the state for those behind it.
    virtual std::string remainder() const { return {}; }
    virtual Box box() const = 0;
    // Of an image or form; else null.
    virtual CosObj object() const { return nullptr; }
    bool isForm() const;
    // Those of the content that it was read from, which serve a form that has none.
    virtual CosObj outerResources() const;
};

enum class MarkedContent { passedOver, asContainers };

class Content final : public PageContentRecord {
public:
    struct Slot {
        std::string before; // operators that draw nothing
        Element* element; // held
        Matrix matrixAfter;
    };

    Content() = default;
    // The elements of a content stream or an array of them. Raises nothing: damaged operators are
    // passed over.
    Content(CosObj contents, CosObj resources, MarkedContent marked = MarkedContent::passedOver);
    Content(const Content&) = delete;
    ~Content() override;

    std::span<const Slot> slots() const { return slots_; }
    // Takes over the holds of the slots. For a content that is empty.
    void fill(std::vector<Slot> slots, std::string tail);
    void insert(std::int32_t after, Element* element);
    void remove(std::int32_t index);
    // What all elements cover; inside out when there is none.
    Box box() const;

    std::string draw(Resources& resources) const;
    std::string remainder() const; // of all elements, with what stands between them
    // A new stream, and the resources it needs.
    CosObj write(CosDoc document, bool isCompressed, CosObj* resources) const;

private:
    std::vector<Slot> slots_;
    std::string tail_;
    CosObj resources_ = nullptr;
};

// The routines behind PDFEditRead and PDFEditWrite.
PageContent newContent();
PageContent newContentFromCos(CosObj contents, CosObj resources);
ContentElement getContentElement(PageContent content, std::int32_t index);
void addContentElement(PageContent content, std::int32_t after, ContentElement element);
void removeContentElement(PageContent content, std::int32_t index);
CosObj contentToCosStream(
    PageContent content, CosDoc document, bool isCompressed, CosObj* resources);
FixedRect getElementBBox(ContentElement element);
CosObj getElementCosObj(ContentElement element);
void setElementGState(ContentElement element, const GraphicsState* state);

ContentElement newPath();
void addPathRect(ContentElement path, Fixed x, Fixed y, Fixed width, Fixed height);
void setPathPaintOp(ContentElement path, std::int32_t operation);

ContentColorSpace newColorSpace(Atom family);
ContentColorSpace newColorSpaceFromData(Atom family, const IndexedSpaceData* data);
ContentElement newImage(const ImageAttributes* attributes, const FixedMatrix* matrix,
    ContentColorSpace colorSpace, Atom filter, bool encoded, ByteStream data);
ContentElement newImageFromCosObj(CosObj image, const FixedMatrix* matrix);

// An indirect stream of these bytes.
CosObj newStreamOf(CosDoc document, std::string_view bytes, bool isCompressed = true);
// What a form XObject covers, in the space in which it is drawn.
Box formBox(CosObj form);

// An operand list with a blank behind each number.
std::string writeNumbers(std::initializer_list<double> values);

// The contents of a stream or of an array of streams, decoded.
std::string readContents(CosObj contents);

}
