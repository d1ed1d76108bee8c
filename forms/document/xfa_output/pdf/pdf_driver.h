#pragma once

#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/document/xfa_output/pdf/document/page_contents.h"
#include "forms/document/xfa_output/pdf/drawing/layers.h"
#include "forms/document/xfa_output/pdf/drawing/painter.h"
#include "forms/document/xfa_output/pdf/entries/outline.h"
#include "forms/document/xfa_output/pdf/images/image_table.h"
#include "forms/document/xfa_output/pdf/tags/tagger.h"
#include "forms/document/xfa_output/pdf/text/font_table.h"
#include "forms/document/xfa_output/pdf/text/text_writer.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "pellumo/api/pelu_support.h"

// In the name of a link that the form draws, behind the object that has it and before its number.
inline constexpr std::string_view linkNamePart = ".#hyperlink[";

// A part of the page in points, from its left top corner down.
struct PDFExtent {
    double x = 0, y = 0, width = 0, height = 0;
};

// Writes a laid-out form as page content: a page of the PDF for each laid-out one, with its texts,
// shapes and pictures as elements, its links, layers and bookmarks, and the tags that tell how to
// read it aloud.
//
// It is made through the drivers that derive from it. Whoever writes a document of its own calls
// applyOutputOptions and newPdfDocument when it opens, and at its end the fonts' releaseFontCache
// and closePdfDocument.
//
// A pass that an exception ends leaves its page half written, but nothing open for the next.
class PDFRDriverBase : public DeviceDriver {
public:
    PDFRDriverBase(const RenderOptions& options, XFAAppModelImpl* appModel,
        XFALogMessenger messenger, XFATemplateResolver resolver);
    ~PDFRDriverBase() override;

    PDDoc getPdfDocument() const { return pdfDocument_; } // null before there is one
    CosDoc getCosDocument() const;
    PDPage getCurrentPage() const { return currentPage_; } // null between pages

    // What the file aims at, by the template's version: 150, 160, 165 or 170, and from there on
    // the level of the developers' extensions.
    std::int32_t getTargetVersion() const { return targetVersion_; }
    std::int32_t getExtensionLevel() const { return extensionLevel_; }
    // Each object is drawn into a form XObject of its own, where 0,0 is its left top corner.
    bool usesObjectForms() const { return usesObjectForms_; }
    bool isPDFA() const { return getOptions().isPDFA; }

    struct Compression {
        bool isOn = false;
        Atom filter = Atom::none;
        std::int32_t level = 0;
    };
    const Compression& getCompression() const { return compression_; }

    // The object that is written now. Its hooks set this and clear it again.
    struct ObjectState {
        bool isField = false; // and no draw
        bool isBarcode = false;
        // Written as content, not as fields.
        bool isStaticButton = false, isRadioButton = false, isCheckBox = false;
        bool isCaption = false; // its text is drawn now
        bool startsParagraph = false; // the next run does
        bool isWhitespace = false; // likewise: it is
        bool isOutsideText = false; // likewise: a list's mark, or what leads to a tab
        std::size_t hyperlinkCount = 0; // links written for it
        // The last of them, as long as what is drawn next belongs to it.
        struct Link {
            PDAnnot annotation = nullptr;
            xqString target, text;
            FixedRect rect;
        } link;
    };
    ObjectState object;

    PDFPageContents contents;
    PDFTagger tags;
    PDFFontTable fonts;
    PDFTextWriter texts;
    PDFImageTable images;
    PDFOutline outline;
    PDFPainter painter;
    PDFLayers layers;

    // Lengths become points, and places go upwards: from the page's lower edge, or from the upper
    // one of the object's own form.

    double toPoints(const xqMeasurement& length) const
    {
        return length.toUnits(MeasureUnit::point);
    }
    double flipY(double y) const { return usesObjectForms_ ? 0 - y : pageHeight_ - y; }
    double getPageHeight() const { return pageHeight_; }
    void setCurrentExtent(const XFADrawingBox& box); // where the next annotation goes
    const PDFExtent& getCurrentExtent() const { return extent_; }

    static Fixed toFixed(double number) { return PeluSupport.floatToFixed(number); }

    void log(const xqMessage& message, std::int32_t severity);
    [[noreturn]] void raise(const xqMessage& message); // which is logged, too

    // What the tree of tags and the annotations call an object: its place in the form, behind its
    // page's number where the pages are static.
    xqString buildElementId(XFANodeImpl& formNode) const;

    // Annotations of the current page that no page lists yet; null when none was to be made.

    virtual PDAnnot addWidgetAnnot(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual PDAnnot addLinkAnnot(XFALayoutNodeImpl& node, const FixedRect& rect);

    // A font for page content, or null where its encoding has none. Raises what the texts say of
    // fonts that can't be had.
    virtual HeldContent<ContentFont> createFont(const PDFFontRequest& request);

    // Hooks for drivers that write into a document that is there already.

    virtual void newPdfDocument();
    virtual void closePdfDocument();
    virtual void onStructElementCreated(XFALayoutNodeImpl&, CosObj /* element */) { }
    virtual void tagUndrawnContainer(XFALayoutNodeImpl&) { }
    virtual void tagUndrawnObject(XFALayoutNodeImpl&) { }

    // Whether the form itself is to be written, too: never into an old document without fields.
    bool shouldWriteXFA() const;

    // Presence and looks

    bool isNodeRendered(XFANodeImpl& node) override;
    // Whether the widget of the live field draws the border of the field or of its `ui`, and not
    // the page.
    bool hasBorderInWidget(XFANodeImpl& owner);

    // Pieces and shapes

    bool drawImage() override;
    bool drawHyperlink(const XFATextRun& run, bool isUntransformed) override;
    bool takesLetterSpacing() const override { return true; }
    void setLabelText(const xqGfxStyle& style) override;
    void clearLabelText() override;
    void paragraphHook() override { object.startsParagraph = true; }
    void textHook(std::u32string_view text) override;
    void clusterHook(const xqGfxClusterList& clusters) override;

protected:
    void applyOutputOptions(); // once for each document
    virtual void selectCompression();
    void writeExtensionLevel();
    // Puts the driver back as it was before the first pass. Drivers with a beginRenderPass of their
    // own begin with it.
    void forgetOpenObjects();

    void beginRenderPass() override;
    bool endRenderPass() override;
    void beginPage(const XFARenderedPage& page) override;
    void endPage(const XFARenderedPage& page) override;

    void beginSubform(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void endSubform(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void beginContentArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void endContentArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void beginArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void endArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void beginExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void endExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void beginDraw(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void endDraw(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void beginField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void endField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;

    void drawNodeBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void drawWidgetBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void drawStaticText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool isLayoutDependent() override;

    bool strokeLine(const XFALineShape& line) override;
    bool fillArc(const XFAArcShape& arc, const XFAFillShape& fill) override;
    bool strokeArc(const XFAArcShape& arc) override;
    bool fillPolygon(std::span<const xqMeasurePoint> points, const XFAEdge& edge) override;
    bool fillSimpleRectangle(const XFAOutline& outline, const XFAFillShape& fill) override;
    bool fillRectangle(const XFAOutline& outline, const XFAFillShape& fill) override;
    bool strokeSimpleRectangle(const XFAOutline& outline) override;
    bool strokeRoundRectangle(const XFAOutline& outline) override;
    bool strokeRectangle(const XFAOutline& outline) override;
    bool canFillPolygons() const override { return true; }
    bool usesLineBevels() const override;

    // Pages. `isNew` says whether the page gets an element of its own in the tree of tags.

    virtual PDPage createPage(const XFARenderedPage& page, const FixedRect& mediaBox, bool& isNew);
    virtual void releaseCurrentPage();
    virtual PageContent acquirePageContent(); // null: nothing is written on this page
    virtual void releasePageContent();
    virtual void commitPageContent();

    // The tree of tags

    virtual void beginStructTree();
    virtual void beginPageStructure(); // marked content is counted anew
    virtual void closePageStructure();
    virtual void closeContainerElement();
    virtual void finishExclGroup(XFALayoutNodeImpl&) { }

    // Around the content of each object, which is a form of its own with usesObjectForms().
    virtual void beginObjectForm(XFALayoutNodeImpl& node);
    virtual void endObjectForm(XFALayoutNodeImpl& node);

    void setPdfDocument(PDDoc document);
    void setCurrentPage(PDPage page) { currentPage_ = page; }
    Compression& compression() { return compression_; }

private:
    void chooseTargetVersion();
    const PDFImageTable::Picture* findPicture();
    void fillInBox(const PDFPath& path, const XFAFillShape& fill);
    void placeText(ContentElement element, bool endsContent);
    void linkText(const FixedRect& box, const xqString& text);
    void endObject(XFALayoutNodeImpl& node);
    void beginContainerElement(XFALayoutNodeImpl& node);
    void markStaticButton(XFANodeImpl& formNode);

    std::int32_t targetVersion_ = 170;
    std::int32_t extensionLevel_ = 0;
    bool usesObjectForms_ = false;
    Compression compression_;

    PDDoc pdfDocument_{};
    PDPage currentPage_{};
    double pageWidth_ = 612, pageHeight_ = 792;
    std::size_t pagesBegun_ = 0;
    PDFExtent extent_;
};
