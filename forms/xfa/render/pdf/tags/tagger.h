#pragma once

#include "forms/appearance/fonts/system_fonts.h"
#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/pds_write.h"

#include <memory>
#include <optional>
#include <vector>

class PDFRDriverBase;

// An element of the tree of tags that waits for its place.
struct StructElemRecord {
    XFALayoutNode node;
    CosObj element = nullptr;
};

struct MarkedContentReleaser {
    void operator()(MarkedContentRef reference) const { PDSWrite.freeMarkedContentRef(reference); }
};
using HeldMarkedContent
    = std::unique_ptr<std::remove_pointer_t<MarkedContentRef>, MarkedContentReleaser>;

// Writes how a form is to be read: an element for each page, container, field and draw, in the
// order in which people go through them, and in those the pieces of content that belong to them.
//
// It does nothing while it is off, and it goes off by itself where a document takes no tags.
// Elements that don't exist are null.
class PDFTagger {
public:
    explicit PDFTagger(PDFRDriverBase& driver);
    ~PDFTagger();
    PDFTagger(const PDFTagger&) = delete;

    bool isOn = false; // also: taggingOn
    // Nobody fills the form in: the looks of its fields are read as their values.
    bool hasStaticFields = false; // also: staticFieldsMode
    bool isCustom
        = false; // captions aren't tagged unless somebody needs them; also: customTaggingMode
    bool hasPageNames = true; // also: suppressPageNames

    // The tree

    CosObj documentElement = nullptr, pageElement = nullptr;
    CosObj currentElement = nullptr; // of the object that is written now

    void forget(); // whatever a pass has left open; also: clearHeaderRows
    void beginStructTree(); // takes the tree that is there, or makes one
    void createStructTreeRoot(); // raises 12584 where the document takes none
    void beginPageStructElement(XFALayoutNodeImpl& page, std::size_t number);
    void endPage(); // of PDF 1.5; also: assemblePageStructure
    void beginContainerStructElement(XFALayoutNodeImpl& container);
    void dropTableHeaderRows(XFANodeImpl& formNode); // of a table that ends

    // A page or container that is open, with what has been found in it.
    struct Level {
        std::shared_ptr<StructElemRecord> record; // the level around it has it, too
        std::vector<std::shared_ptr<StructElemRecord>> children;
    };
    std::vector<Level> levels; // also: openContainers, childLists
    void openLevel(XFALayoutNodeImpl* node, CosObj element);
    void addToLevel(XFALayoutNodeImpl& node, CosObj element);
    void closePageStructure();
    void
    closeContainerStructure(); // the topmost level's children go into its element, in their order
    void popStructureContainer();

    // An object: `isDrawn` says that its content is written by this driver.

    void beginDraw(XFALayoutNodeImpl& node, bool isDrawn);
    void beginField(XFALayoutNodeImpl& node, bool isDrawn);
    void finishObject(
        XFALayoutNodeImpl& node); // its content is complete; also: finishObjectStructure
    void endObject(XFALayoutNodeImpl& node); // and stands where it belongs
    void clearObject(); // at each end, also of objects that weren't drawn
    bool isObjectTagged() const { return isObjectTagged_; } // also: drawTagged
    // The fields of a form that people fill in are annotations.
    void tagWidgetAnnotation(CosObj annotation);

    // Its content, which becomes marked content when it is flushed.

    void appendToStructContent(ContentElement element, const char* type); // also: contentStructType
    void appendCaptionContent(ContentElement element);
    void flushObjectContent();
    void addLink(CosObj annotation); // whose text comes next
    // Once the object's content has become that form.
    void attachFormMarkedContent(CosObj form, PageContent content, XFALayoutNodeImpl& node);
    std::int32_t nextNumber = 0; // of marked content; also: nextMCID

private:
    PDFRDriverBase& driver_;
    bool isObjectTagged_ = false;
};

// Whether the object has a text, a number, a date or a picture, and not only a line or a frame.
bool IsXFAContentDraw(XFALayoutNodeImpl& node); // also: isContentDraw
