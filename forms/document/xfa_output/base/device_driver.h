#pragma once

#include "forms/document/xfa_output/base/content/image_cache.h"
#include "forms/document/xfa_output/base/device_options.h"
#include "forms/document/xfa_output/base/render_options.h"
#include "forms/document/xfa_output/base/shapes/outline.h"
#include "forms/engine/fonts/font_instance.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/xfa/dom/model/log_messages.h"
#include "forms/xfa/layout/environment/layout_handler.h"
#include "forms/xfa/layout/layout.h"
#include "forms/xfa/template/model/color_table.h"
#include "forms/xfa/template/queries/display_state.h"

#include <map>
#include <span>

class xqCharConverter;
class xqGfxClusterList;
class xqGfxStyle;

// A page as a device is told of it.
struct XFARenderedPage {
    XFALayoutNode node; // never null
    XFANode pageArea;
    xqMeasurement width, height;
    XFAOrientation orientation = XFAOrientation::portrait;
    std::size_t number = 1; // from 1
    std::size_t count = 1;
};

// Where the shape or the run that comes next stands on the page. Lines have negative extents.
struct XFADrawingBox {
    xqMeasurement x, y, width, height;

    xqMeasurePoint getOrigin() const { return {x, y}; }
    static XFADrawingBox of(const xqMeasureRect& rect)
    {
        return {rect.x0(), rect.y0(), rect.getWidth(), rect.getHeight()};
    }
};

// A run of text in one font: its characters, or the numbers of its glyphs.
struct XFATextRun {
    xqString text;
    std::span<const std::uint32_t> glyphs;
    const xqFontInstance& font;
    const XFAFontAppearance& look;
};

// For people who can't tell the form's own colours.
struct XFAAccessibleColours {
    bool isOn = false; // anything changes at all
    bool onlyBlack = false;
    bool changesLines = false; // and not only text
    XFARGB colour; // in place of the form's
};

// What all output devices have in common. It walks over a laid-out form, page by page and from the
// outer objects to the inner ones, and knows which are drawn, in which order their parts come, and
// what a field shows. A device overrides the primitives, which paint, and some of the rest.
//
// The point that goes with a layout node is always that node's own origin on the page. Drawing only
// reads: nothing is made in the form, not even a default.
//
// Whoever owns a device calls openDocument before and closeDocument after. An exception leaves
// nothing behind: the next pass begins as the first did.
class DeviceDriver {
public:
    DeviceDriver(const RenderOptions& options, XFAAppModelImpl* appModel, XFALogMessenger messenger,
        XFATemplateResolver resolver);
    virtual ~DeviceDriver();
    DeviceDriver(const DeviceDriver&) = delete;
    DeviceDriver& operator=(const DeviceDriver&) = delete;

    virtual void openDocument();
    virtual void closeDocument() { }
    void resetState(); // as before the first object; also at each start of a document

    // All pages, as one pass; answers what endRenderPass does.
    virtual bool render(XFALayout& layout);
    // One page alone, without a pass around it. Number and count are those of the layout unless
    // they are given. Nothing for an index past the last page.
    void renderPage(
        XFALayout& layout, std::size_t index, std::size_t number = 0, std::size_t count = 0);

    XFALayout* getLayout() const { return layout_; } // null before the first page
    const XFALogMessenger& getMessenger() const { return messenger_; } // may be null

    // What its owner decides.

    const RenderOptions& getOptions() const { return options_; }
    const XFADeviceOptions& getDeviceOptions() const { return deviceOptions_; }
    const XFALineStyles& getLineStyles() const { return lineStyles_; }
    XFAAppModelImpl* getAppModel() const { return appModel_.get(); }
    bool isInteractive = false; // fields are live; cleared while one is drawn as a draw
    // Whether there is output at all, and with it objects' own looks.
    void setAppearanceFlags(bool hasOutput, bool drawsLooks)
    {
        hasOutput_ = hasOutput;
        drawsLooks_ = hasOutput && drawsLooks;
    }
    bool wantsSpeakText() const { return hasOutput_; }
    bool wantsAppearance() const { return drawsLooks_; }
    XFAAccessibleColours accessibleColours;
    // 0 to 1 each.
    void applyAccessibilityColour(float& red, float& green, float& blue) const;

    virtual void setFieldHighlight(bool isOn) { highlightsFields_ = isOn; }
    virtual void setRequiredHighlight(bool isOn) { highlightsRequired_ = isOn; }
    bool isFieldHighlightOn() const { return highlightsFields_; }
    bool isRequiredHighlightOn() const { return highlightsRequired_; }
    XFARGB fieldHighlightColour, requiredHighlightColour;

    struct OutputContext {
        void* handle = nullptr;
        std::uint32_t value = 0;
        double scale = 1;
    };
    void setOutputContext(const OutputContext& context) { outputContext_ = context; }
    const OutputContext& getOutputContext() const { return outputContext_; }
    std::int32_t outputMode = 0;
    xqMeasureRect clipRect; // all 0 for none

    struct Counts {
        std::size_t pages = 0, subforms = 0, fields = 0, draws = 0, exclGroups = 0;
    };
    const Counts& getCounts() const { return counts_; } // since the document was opened

    // The object that is drawn now.

    XFALayoutNodeImpl* getNode() const { return node_.get(); } // null between objects
    XFANodeImpl* getFormNode() const { return node_ ? node_->getFormNode().get() : nullptr; }
    // `ui` and `value` may say nothing; then this is a prototype's or the grammar's, or null.
    const XFANode& getWidget() const { return widget_; }
    const XFANode& getValue() const { return value_; }
    const xqString& getSpeakText() const { return speakText_; } // as of the last one that has one
    bool isField() const { return isField_; }
    xqString getNodeName() const; // empty without one
    std::int32_t getRotation() const { return rotation_; } // whole degrees, cut off
    void setRotation(std::int32_t degrees) { rotation_ = degrees; }

    const XFADrawingBox& getBox() const { return box_; }
    void setBox(const XFADrawingBox& box) { box_ = box; }
    const xqMeasureRect& getContentRect() const { return contentRect_; }
    const xqMeasurePoint& getNodeOrigin() const { return nodeOrigin_; } // on the page
    float getOpacity() const { return opacity_; }
    void setOpacity(float opacity); // from 0 to 1, into which it is brought

    xqMeasurePoint getPageOffset(); // by which it moves each page; read once
    xqMeasureRect getPageRect() const; // empty between pages

    // Presence. Layout nodes are never asked for: a form node, a caption or a border is.

    virtual bool isNodeRendered(XFANodeImpl& node);
    std::optional<XFAPresence> getInheritedPresence() const; // none outside all containers
    std::optional<XFAAccess> getInheritedAccess() const;
    std::optional<XFAPresence> getEffectivePresence(XFANodeImpl& node) const;
    XFAPrintRelevance getRelevance(); // of the object that is drawn now

    // Its texts

    // What assistive technology calls it. The driver knows where a caption comes from.
    xqString makeSpeakText(XFALayoutNodeImpl& node);
    std::optional<xqString> getCaptionText(XFALayoutNodeImpl& node, bool forSpeech);

    // Pictures

    std::unique_ptr<xqGfxImageData> loadImage(XFANodeImpl& node); // null where there is none
    std::int64_t getImageResolution() const { return deviceOptions_.resolution; }
    XFAAspect getImageAspect();

    // Null for an encoding that no converter has. Each is opened once.
    const xqCharConverter* getCharConverter(XFACharEncoding encoding);

    // Text pieces and shapes. Each stands in the current box, which the caller has set. 0 from a
    // stroke means that the outline is still to be drawn, by the device that called the base; a
    // rectangle's fill has been painted by then, an arc's is the device's too.

    virtual bool drawImage() { return false; } // of the current value or widget
    // Every run of text. False from the base, which only prepares it: the font, and the place with
    // its turn. Untransformed, the place is the box's.
    virtual bool drawHyperlink(const XFATextRun& run, bool isUntransformed);
    bool drawTransformedHyperlink(const XFATextRun& run); // the same for fields' values
    virtual bool takesLetterSpacing() const { return false; } // see XFALayoutHandler
    bool drawLine(XFANodeImpl& line, bool adjustForRotation, bool useObjectOffset);
    bool drawLine(const XFAEdge& edge, XFAHand hand, bool isRising, bool adjustForRotation,
        bool useObjectOffset);
    bool drawArc(XFANodeImpl& arc);
    bool drawArc(const XFAEdge& edge, const std::optional<XFAFillShape>& fill, XFAHand hand,
        double startAngle = 0, double sweepAngle = 360, bool isCircular = true);
    bool drawRectangle(const XFABorderLook& look);
    bool drawRectangle(XFANodeImpl& node) { return drawRectangle(ReadXFABorderLook(node)); }

    // In bands of lines and circles, for devices that know no gradients. False for an empty box.
    bool fillLinearGradient(XFARGB first, XFARGB second, XFALinearType direction);
    bool fillRadialGradient(XFARGB first, XFARGB second, XFARadialType type);

    // What the next runs belong to.

    virtual void setLabelText(const xqGfxStyle& link); // a link begins
    virtual void clearLabelText() { linkTarget_ = {}; }
    const xqString& getLinkTarget() const { return linkTarget_; }
    virtual void paragraphHook() { } // a new paragraph, behind the text's first
    virtual void textHook(std::u32string_view) { } // their text
    // Which glyphs of the next run are which characters of that text.
    virtual void clusterHook(const xqGfxClusterList&) { }
    virtual void rectangleHook(const xqMeasureRect&) { } // their clip, until the next one

protected:
    // The primitives. What a device leaves out is not drawn.

    virtual bool strokeLine(const XFALineShape&) { return false; }
    virtual bool fillArc(const XFAArcShape&, const XFAFillShape&) { return true; }
    virtual bool strokeArc(const XFAArcShape&) { return false; }
    // With the edge's colour. Fewer than three points are nothing.
    virtual bool fillPolygon(std::span<const xqMeasurePoint>, const XFAEdge&) { return false; }
    virtual bool fillSimpleRectangle(const XFAOutline& outline, const XFAFillShape& fill)
    {
        return fillRectangle(outline, fill);
    }
    virtual bool fillRectangle(const XFAOutline&, const XFAFillShape&) { return true; }
    virtual bool strokeSimpleRectangle(const XFAOutline& outline)
    {
        return strokeRectangle(outline);
    }
    virtual bool strokeRoundRectangle(const XFAOutline& outline)
    {
        return strokeRectangle(outline);
    }
    virtual bool strokeRectangle(const XFAOutline&) { return false; }
    // Bevels are filled polygons where the first answers true and the second false, else lines.
    virtual bool canFillPolygons() const { return false; }
    virtual bool usesLineBevels() const { return true; }

    // The walk. Raises OutputError::cannotBeDrawn for what is no container, field or draw; `extras`
    // draw nothing. A container that has left its model is passed over.
    virtual void renderPageContent(XFALayoutNodeImpl& page) { renderChildren(page); }
    virtual void renderChildren(XFALayoutNodeImpl& parent);
    virtual void renderContainerNode(XFALayoutNodeImpl& node);
    virtual void renderLeafNode(XFALayoutNodeImpl& node);
    // Whether the device hears of containers, and not only of what is in them.
    virtual bool wantsContainers() const { return true; }
    xqMeasurePoint getCurrentOrigin() const; // of what is drawn now; 0,0 between pages

    // What the walk tells, in its order.

    virtual void beginRenderPass() { }
    virtual bool endRenderPass() { return true; }
    virtual void beginPage(const XFARenderedPage& page);
    virtual void endPage(const XFARenderedPage& page);
    void pushState(XFANodeImpl& container); // also around each leaf
    void popState();
    virtual void beginSubform(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual void endSubform(XFALayoutNodeImpl&, const xqMeasurePoint&) { }
    virtual void beginContentArea(XFALayoutNodeImpl&, const xqMeasurePoint&) { }
    virtual void endContentArea(XFALayoutNodeImpl&, const xqMeasurePoint&) { }
    virtual void beginArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual void endArea(XFALayoutNodeImpl&, const xqMeasurePoint&) { }
    virtual void beginExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual void endExclGroup(XFALayoutNodeImpl&, const xqMeasurePoint&) { }
    // A field or a draw. Its parts come in the order in which these stand here.
    virtual void drawLeafNode(
        XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurePoint& parentOrigin);

    virtual void beginField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual void beginDraw(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual bool wantsNodeBorder(XFALayoutNodeImpl&) { return true; }
    virtual void drawNodeBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual bool wantsWidgetBorder(XFALayoutNodeImpl&) { return true; } // and the value
    virtual void drawWidgetBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual bool wantsCaption(XFALayoutNodeImpl&) { return true; }
    virtual void drawStaticText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual bool drawField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual bool drawDrawNode(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual void endField(XFALayoutNodeImpl&, const xqMeasurePoint&) { }
    virtual void endDraw(XFALayoutNodeImpl&, const xqMeasurePoint&) { }
    virtual void drawOverflowIndicator(XFALayoutNodeImpl&, const xqMeasurePoint&) { }

    // What drawField draws, by the field's widget.

    virtual bool drawCheckButton(
        XFALayoutNodeImpl& node, const xqMeasurePoint& origin, bool isPressed);
    virtual bool drawChoiceList(
        XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurement& xOffset);
    virtual bool drawPasswordEdit(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    virtual bool drawTextEdit(
        XFALayoutNodeImpl& node, const xqMeasurePoint& origin); // numbers, too
    virtual bool drawGraphic(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);

    // Through the node's box, which hands the pieces to the handler.
    virtual bool drawBoxValue(XFALayoutNodeImpl& node, const xqMeasurePoint& origin,
        XFALayoutHandler& handler, const xqMeasurePoint& position, bool isLimited = false,
        const xqMeasureRect& clip = {});
    bool drawBoxCaption(
        XFALayoutNodeImpl& node, XFALayoutHandler& handler, const xqMeasurePoint& position);
    // Whole, as one run in that format.
    enum class BoxText { value, caption };
    bool drawBoxText(const xqString& format, XFALayoutNodeImpl& node, BoxText which, bool isField);

    // The form's field can't be a live one: what it shows depends on where it stands.
    virtual bool isLayoutDependent();
    virtual bool isContentOverflowing(XFALayoutNodeImpl& node);
    void setCurrentFont(const xqFontInstance& font, XFARGB colour);
    virtual XFARGB getPressedColour(XFARGB fill) const; // of a check button

    void drawCombDividers(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    void drawRoundBorder(const XFABorderLook& look);
    void drawRenderAs(BoxText which);
    void drawSymbolPlaceholder(); // a gray box

    // 1 on, 2 off, 3 neutral, n + 1 for item n of a longer list.
    std::int32_t getCheckButtonState(XFALayoutNodeImpl& node);

    // A rectangle of a node's own space, where the device wants it: on the page, in the parent or
    // in the object.
    xqMeasureRect place(xqMeasureRect extent, const xqMeasurePoint& origin) const;
    bool isRelative = false;
    bool isLocal = false;

    // `ui` and `value` as they hold for the object, without making anything.
    XFANode findWidget(XFANodeImpl& formNode);
    XFANode findValue(XFANodeImpl& formNode);

    // The place of the run that drawHyperlink has prepared, and the turn of its letters.
    struct TextPlace {
        xqMeasurePoint origin;
        double sine = 0, cosine = 1;
    };
    const TextPlace& getTextPlace() const { return textPlace_; }
    bool isFontChanged() const { return isFontChanged_; }

    // OutputError::fieldWithLayoutScript, cornerTooThick and the like, once for a driver and
    // what the template calls for, not at each redrawing or in each row. `about` may be null.
    void logOnce(const xqMessage& message, std::int32_t severity, const XFANode& about);
    // The person, too, has to hear why a place stays empty.
    void logLostPicture(const xqExFull& error);

    XFALayout* layout_ = nullptr;

private:
    class OriginScope;
    class CurrentNodeScope;

    struct ContainerRecord {
        XFANode container;
        XFAPresence presence;
    };

    void renderNode(XFALayoutNodeImpl& node);
    // A container's own look, before what is in it.
    void drawContainerNode(
        XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurePoint& parentOrigin);
    bool drawBevel(const XFABorderLook& look, bool isOpenAbove, bool isOpenBelow);
    void clampCornerThickness(XFAOutlineCorner& corner, std::size_t number, XFAHand hand);
    bool drawBevelLines(const XFABorderLook& look, bool isOpenAbove, bool isOpenBelow);
    void drawFieldText(
        XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurement& xOffset);
    void drawCheckButtonShade(XFARGB colour);
    XFARGB getMarkColour() const;
    void drawDot();
    void drawCross();
    void drawCachedPieces(XFANodeImpl& formNode);
    void drawOwnText(const xqMeasurePoint& position, const XFATextRun& run);
    void drawOwnLine(const xqMeasurePoint& from, const xqMeasurePoint& to, XFARGB colour,
        const xqMeasurement& thickness);

    XFALogMessenger messenger_;
    std::map<std::pair<std::uint16_t, const XFANodeImpl*>, XFANode>
        logged_; // held: no other gets its address
    RenderOptions options_;
    xqRef<XFAAppModelImpl> appModel_;
    XFATemplateResolver resolver_;
    XFADeviceOptions deviceOptions_;
    XFALineStyles lineStyles_;

    bool hasOutput_ = true, drawsLooks_ = true;
    bool highlightsFields_ = false, highlightsRequired_ = false;
    OutputContext outputContext_;
    Counts counts_;
    std::optional<xqMeasurePoint> pageOffset_;
    xqMeasurement pageWidth_, pageHeight_;
    std::vector<ContainerRecord> containers_;
    std::vector<xqMeasurePoint> origins_; // of containers and their contents, on the page

    XFALayoutNode node_;
    XFANode widget_, value_;
    std::optional<XFAPrintRelevance> relevance_;
    xqString speakText_, linkTarget_;
    bool isField_ = false;
    std::int32_t rotation_ = 0;
    xqMeasurePoint nodeOrigin_, nodeOffset_; // on the page, and in the parent
    xqMeasurePoint rotationReference_; // of what is drawn: the content's, or the caption's
    XFADrawingBox box_;
    xqMeasureRect contentRect_;
    float opacity_ = 1;

    TextPlace textPlace_;
    xqString fontKey_;
    xqMeasurement fontSize_;
    bool isFontChanged_ = false;
    std::map<XFACharEncoding, std::unique_ptr<xqCharConverter>> converters_;
    static constexpr std::size_t mostBytesOfPictures = 64 << 20;
    XFAPictureCache<xqGfxImageData> images_{mostBytesOfPictures};
    std::map<XFATag, XFANode> defaults_; // widgets that nobody states, made once, outside the form
};
