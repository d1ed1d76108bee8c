#pragma once

#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/document/xfa_output/base/shapes/paths.h"
#include "forms/document/xfa_output/toq/paint/picture.h"
#include "forms/document/xfa_output/toq/paint/port.h"
#include "forms/engine/fonts/font_engine.h"
#include "forms/engine/graphics/clusters.h"

#include <functional>

class XFALayoutEnv;
class xqTextDisplay;
class xqWidget;

enum class TOQTarget { none, print, screen };

// Paints laid-out pages on a port of the host's graphics manager: the document has one such driver
// to be shown, and one to be printed. It has a port only while somebody lends it one, and draws
// nothing without.
//
// What an object shows stays inside its box, and a field that is being edited shows its editor's
// text.
class TOQDriver final : public DeviceDriver {
public:
    TOQDriver(const RenderOptions& options, XFAAppModelImpl* appModel, XFALogMessenger messenger,
        XFATemplateResolver resolver);
    ~TOQDriver() override;

    class PortScope {
    public:
        PortScope(TOQDriver& driver, TOQPort port)
            : driver_(driver)
            , before_(std::exchange(driver.port_, port))
        {
        }
        ~PortScope() { driver_.port_ = before_; }
        PortScope(const PortScope&) = delete;

    private:
        TOQDriver& driver_;
        TOQPort before_;
    };

    // These are the owner's to decide.

    // What is only for the other one isn't drawn. With none, everything is.
    TOQTarget target = TOQTarget::none;
    bool showsOverflow = true; // where there is more text than one sees
    // A form that nobody may fill in looks as on paper. Empty: it may be.
    std::function<bool()> mayFillIn;
    // Cleared while somebody else draws the values of fields.
    bool drawsValues = true;

    void setFieldHighlight(bool isOn) override;
    void setRequiredHighlight(bool isOn) override;

    // Draws of one page what touches that rectangle of it; nothing for an empty one.
    void renderPageRect(XFALayout& layout, const xqMeasureRect& updateRect, std::size_t pageIndex);

    // For editors of fields.

    // The field whose value its editor draws, in place of the page.
    XFALayoutNode editedNode;
    // Buttons that look pressed or touched, each with the look that it has then.
    std::vector<std::pair<XFALayoutNode, XFALayoutNode>> buttonLooks;
    // What one field shows while its widget is at work, with the widget's border if it is wanted.
    // The text is that of the display, if there is one.
    struct Live {
        xqWidget& widget;
        xqTextDisplay* text = nullptr;
        XFALayoutEnv* env = nullptr; // through which it is drawn; null for the form's own
        bool drawsBorder = false;
    };
    void renderLiveNode(
        XFALayout& layout, XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const Live& live);
    // The texts of a turned object are laid out upright: where that part of them is drawn.
    xqMeasureRect turnWithText(xqMeasureRect rect) const;

    bool isNodeRendered(XFANodeImpl& node) override;
    bool drawHyperlink(const XFATextRun& run, bool isUntransformed) override;
    void rectangleHook(const xqMeasureRect& rect) override { textClip_ = rect; }
    void textHook(std::u32string_view text) override { line_ = text; }
    void clusterHook(const xqGfxClusterList& clusters) override { clusters_ = &clusters; }
    bool drawImage() override;

private:
    void renderLeafNode(XFALayoutNodeImpl& node) override;
    void drawLeafNode(XFALayoutNodeImpl& node, const xqMeasurePoint& origin,
        const xqMeasurePoint& parentOrigin) override;
    void drawNodeBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void drawWidgetBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void drawStaticText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawCheckButton(
        XFALayoutNodeImpl& node, const xqMeasurePoint& origin, bool isPressed) override;
    bool drawChoiceList(XFALayoutNodeImpl& node, const xqMeasurePoint& origin,
        const xqMeasurement& xOffset) override;
    bool drawPasswordEdit(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawTextEdit(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawGraphic(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawBoxValue(XFALayoutNodeImpl& node, const xqMeasurePoint& origin,
        XFALayoutHandler& handler, const xqMeasurePoint& position, bool isLimited = false,
        const xqMeasureRect& clip = {}) override;
    XFARGB getPressedColour(XFARGB) const override { return {192, 192, 192}; }
    bool isContentOverflowing(XFALayoutNodeImpl& node) override;
    void drawOverflowIndicator(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;

    bool strokeLine(const XFALineShape& line) override;
    bool fillArc(const XFAArcShape& arc, const XFAFillShape& fill) override;
    bool strokeArc(const XFAArcShape& arc) override;
    bool fillPolygon(std::span<const xqMeasurePoint> points, const XFAEdge& edge) override;
    bool fillRectangle(const XFAOutline& outline, const XFAFillShape& fill) override;
    bool strokeSimpleRectangle(const XFAOutline& outline) override;
    bool strokeRectangle(const XFAOutline& outline) override;
    bool canFillPolygons() const override { return true; }
    bool usesLineBevels() const override { return false; }

    class LiveScope;

    // Of the glyphs that come next, by their clusters.
    void tellMeaning(
        TpxText letters, const XFATextRun& run, const xqGfxClusterList* clusters) const;
    std::u32string line_;
    const xqGfxClusterList* clusters_ = nullptr;

    bool isLive(const XFALayoutNodeImpl& node) const { return live_ && liveNode_ == &node; }
    bool isTextWidget() const; // a field that people type into, or choose from
    // Drawn as on a screen, where people can use it; else as on paper.
    bool isScreenOutput(XFALayoutNodeImpl& node) const;
    void drawLiveText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin, bool hasComb);
    void drawLiveDisplay(XFALayoutNodeImpl& node, XFALayoutHandler& handler);

    // Lists

    void drawListBoxValue(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    void drawLiveList(XFALayoutNodeImpl& node);
    void drawListHighlights(std::span<const xqMeasureRect> rects);
    void drawDropDownButton(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    XFALayoutNode layoutBesideButton(XFALayoutNodeImpl& node);

    // Paint

    struct PathPoint {
        float x, y;
    };
    PathPoint at(const xqMeasurePoint& point) const;
    float lengthOf(const xqMeasurement& length, XFADeviceUnits::Category category) const;
    void setColour(XFARGB colour, bool isLine);
    void setPen(const XFAEdge& edge);
    void setDash(XFAStroke stroke, float width);
    // The paint for a rectangle on the page; the radius is that of a round gradient.
    void setFillPaint(const XFADrawingBox& area, const XFAFillShape& fill, float radius);
    void trace(const XFAPath& path);
    void traceArc(const XFAArcShape& arc);
    void clipText();
    void clipTo(const xqMeasureRect& rect);
    // Nothing is painted outside a rectangle of the page, as long as it lives.
    class ClipScope {
    public:
        ClipScope(TOQDriver& driver, const xqMeasureRect& rect);

    private:
        std::optional<TOQGSaveGuard> guard_;
    };
    // Around whatever paints: nothing happens without a port.
    template <class Paint> void paint(TOQContent kind, Paint draw)
    {
        if (port_)
            PaintWithToq([&] {
                const TOQGSaveGuard guard(port_);
                Toq().port.SetOptions(port_, kind);
                Toq().port.SetAlpha(port_, getOpacity());
                draw(Toq().port);
            });
    }

    XFADeviceUnits units_;
    TOQPort port_ = nullptr; // lent
    xqMeasureRect textClip_; // all 0 for none
    XFAPictureCache<TOQPicture> images_{128 << 20};

    XFALayoutNode liveNode_;
    const Live* live_ = nullptr;
    bool wasInteractive_ = false; // as the leaf that is drawn began
    bool isClippedAtContent_ = false;
};

// The width of a drop-down list's button, beside its value.
inline constexpr xqMeasurement DropDownButtonWidth(MeasureUnit::point, 8500);
