#pragma once

#include "forms/document/xfa_output/pdf/tags/placed_pieces.h"
#include "forms/document/xfa_output/pdf/tags/struct_elements.h"
#include "forms/document/xfa_output/pdf/tags/table_headers.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/xfa/layout/traversal/traversal_service.h"

#include <memory>

class PDFRDriverBase;
class xqGfxStyle;

// An element of the tree of tags that waits for its place.
struct StructElemRecord {
    XFALayoutNode node;
    CosObj element = nullptr;
    std::vector<std::shared_ptr<StructElemRecord>> buttons = {}; // of a group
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

    bool isOn = false;
    // Nobody fills the form in: the looks of its fields are read as their values.
    bool hasStaticFields = false;
    bool isCustom = false; // captions aren't tagged unless somebody needs them
    bool hasPageNames = true;

    // The tree

    CosObj documentElement = nullptr, pageElement = nullptr;
    CosObj currentElement = nullptr; // of the object that is written now

    void forget(); // whatever a pass has left open
    void beginStructTree(); // takes the tree that is there, or makes one
    // Raises OutputError::cannotCreateStructure where the document takes none.
    CosObj createStructTreeRoot();
    void beginPageStructElement(XFALayoutNodeImpl& page, std::size_t number);
    void endPage(); // of PDF 1.5
    void beginContainerStructElement(XFALayoutNodeImpl& container);
    void endTableHeaders(XFALayoutNodeImpl& node); // of a table

    // A page or container that is open, with what has been found in it.
    struct Level {
        std::shared_ptr<StructElemRecord> record; // the level around it has it, too
        std::vector<std::shared_ptr<StructElemRecord>> children;
        HeldMarkedContent caption; // of a group, which its form isn't made for yet
    };
    std::vector<Level> levels;
    void openLevel(XFALayoutNodeImpl* node, CosObj element);
    void addToLevel(XFALayoutNodeImpl& node, CosObj element);
    // The topmost level's children go into its element, in their order, and a page's element
    // becomes the last of the document.
    void closePageStructure();
    void closeContainerStructure();
    void popStructureContainer();

    // An object

    void beginDraw(XFALayoutNodeImpl& node);
    void beginField(XFALayoutNodeImpl& node);
    void finishObject(XFALayoutNodeImpl& node); // its content is complete
    void endObject(XFALayoutNodeImpl& node); // and stands where it belongs
    void clearObject(); // at each end, also of objects that weren't drawn
    // The fields of a form that people fill in are annotations.
    void tagWidgetAnnotation(CosObj annotation);

    // Its content, which becomes marked content when it is flushed. What belongs to no tagged
    // object goes right into the page.

    void appendToStructContent(ContentElement element, const char* type);
    void appendCaptionContent(ContentElement element);
    bool isShape() const { return object_.isShape; } // whose lines are its content
    void finishGroupCaption(XFALayoutNodeImpl& group); // that has been drawn just now
    void flushObjectContent();
    void beginParagraph(); // in the object's text
    void beginLine(std::u32string_view text); // likewise
    bool isLineFromRight() const { return object_.isLineFromRight; } // in a text with links
    void beginRun(std::optional<std::size_t> start); // in its line; none for a mark
    // Around what stands in a link, a list or an item of one.
    void beginStyle(const xqGfxStyle& style);
    void endStyle();
    // Whether the text that comes next is the mark of an item, if it stands in one.
    void setItemMark(bool isMark);
    void addLink(CosObj annotation); // whose text is in the content that is flushed next
    // Once the object's content has become that form.
    void attachFormMarkedContent(CosObj form, PageContent content, XFALayoutNodeImpl& node);
    std::int32_t nextNumber = 0; // of marked content

private:
    // The lists and items around a text, from the outermost list to the innermost item.
    using ListPath = std::vector<const xqGfxStyle*>;
    // A piece of the object's content, with the links whose text it is.
    struct Piece {
        std::vector<CosObj> links;
        HeldMarkedContent content; // none when the links have no text
        ListPath lists;
        bool isItemMark = false;
        std::size_t paragraph = 0;
        std::pair<std::size_t, std::size_t> start; // its line, and where its text begins there
    };
    // The element of a list or an item, and where its content goes: null for an item without any.
    struct OpenList {
        const xqGfxStyle* style;
        CosObj element, body;
        CosObj text = nullptr; // of the item's last paragraph
        std::size_t paragraph = 0;
    };
    struct ObjectTags {
        bool isTagged = false;
        bool isRepeated = false; // on a further page, where it is no part of what is read
        xqString alternateText;
        bool isAltSpoken = false; // in content of its own
        bool isAltExpansion = false;
        bool isShape = false; // that has an alternate text
        bool isCaptionTagged = false;
        bool isValueTagged = false; // as that of a field
        Atom type = Atom::none; // of the pieces
        Atom headingType = Atom::none; // which they have in a heading

        HeldContent<PageContent> content, caption; // not flushed yet
        std::vector<CosObj> links; // in the content that isn't flushed
        std::vector<const xqGfxStyle*> styles; // around it
        bool isItemMark = false;
        std::size_t paragraph = 0; // its number
        bool hasLinks = false; // in its rich text
        bool isLineFromRight = false; // which is drawn now
        std::size_t line = 0, run = 0; // where the text begins that comes next
        std::pair<std::size_t, std::size_t> start; // of the content, as a piece has it
        std::vector<Piece> pieces;
        std::vector<OpenList> lists; // of the last piece that has its element
        HeldMarkedContent captionPiece, speakText, emptyValue;
    };

    bool isReadOnEarlierPage(XFALayoutNodeImpl& draw) const;
    void beginObject(XFALayoutNodeImpl& node);
    void chooseAlternateText(XFALayoutNodeImpl& node);
    void addBarcodeText(XFALayoutNodeImpl& node);

    void append(HeldContent<PageContent>& content, ContentElement element);
    void setContentType(const char* type); // of all that the object has
    HeldMarkedContent placeMarkedContent(Atom tag, HeldContent<PageContent> content,
        bool isNumbered = true, CosObj properties = nullptr);
    void placeArtifact(HeldContent<PageContent> content);
    HeldMarkedContent placeEmptyContent(Atom tag);
    void flushCaptionContent();
    void emitSpeakText(XFALayoutNodeImpl& node);
    void attachMarkedContent();
    void attachPiece(Piece piece, CosObj parent);
    ListPath findLists() const;
    CosObj openListPart(const Piece& piece, CosObj parent);
    void attachCaption(CosObj element, HeldMarkedContent caption);
    void writePrintFieldAttributes(CosObj element, const xqString& description);

    void applyContainerRole(XFALayoutNodeImpl& node);
    void applyCellRole(CosObj cell, XFALayoutNodeImpl& node);

    enum class ReadingOrder { byPlace, byTraversal };
    void attachChildElements(const Level& level, CosObj element, ReadingOrder order);
    void attachChild(CosObj element, CosObj child);
    bool isInRowElement() const;

    PDFRDriverBase& driver_;
    PDFStructElements elements_;
    PDFTableHeaders headers_;
    ObjectTags object_;
    XFALayoutNode page_;
    std::int64_t lettersFromRight_ = 0; // on the page, less those that are read from the left
    std::vector<StructElemRecord> pageObjects_; // of PDF 1.5
};

// Whether the object has a text, a number, a date or a picture, and not only a line or a frame that
// nobody has described.
bool IsXFAContentDraw(XFALayoutNodeImpl& node);

// Puts those that stand at places of their own in the order in which people read them. Where the
// form itself leads from field to field, only the texts move.
XFAMixedGroups ReadXFAPieces(XFALayoutNodeList& pieces, bool isFromRight, bool isOnWay);
// Whether the form itself says what comes behind it, or first in it.
bool HasXFAWay(const XFALayoutNode& node);
