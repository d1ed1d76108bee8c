#pragma once

#include "forms/document/xfa_form/accessibility/accessibility_tagger.h"
#include "forms/document/xfa_output/base/render_options.h"
#include "forms/xfa/dom/model/log_messages.h"
#include "forms/xfa/template/model/color_table.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_view.h"

#include <memory>
#include <vector>

class ReconDriver;
class TOQDriver;
class XFAClientManager;
class piDocumentContext;
class piTOQWidgetDrawer;

// Shows a form whose pages the document doesn't have: they are drawn from their layout, in the page
// views and on paper, and what people do there goes to the editors of the form's fields.
//
// A script that runs in one of its handlers may close the document. The display then lives until
// that handler has returned, and does nothing more.
class piXFADisplay final : public std::enable_shared_from_this<piXFADisplay>,
                           private XFAAccessibleView {
public:
    // The services of the layout live as long as the display.
    static std::shared_ptr<piXFADisplay> create(piDocumentContext& form,
        const RenderOptions& options, std::shared_ptr<XFAFormLayout> layout,
        XFATemplateResolver resolver, std::vector<std::shared_ptr<void>> services);
    ~piXFADisplay();
    void detach(); // from the host and the form, before either goes

    // While it isn't, it takes no events, and the pages are what the document has for them.
    void setEnabled(bool isOn);
    bool isEnabled() const { return isEnabled_; }

    piDocumentContext& getForm() const { return form_; }
    XFAFormLayout& getLayout() const { return *layout_; }
    XFAClientManager* getClientManager() const { return manager_.get(); } // or null
    TOQDriver& getScreenDriver() const { return *screenDriver_; } // takes the display's options
    piXFAAccessibilityTagger* getAccessibilityTagger() const { return tagger_.get(); } // or null

    // Page views. Null when the document is in no window.

    PageView getPageView() const;
    PageView focusPageView = nullptr; // that of the field with the focus
    PageView getDrawingPageView() const { return drawingPageView_; } // the one that is drawn now
    PageView getEventPageView() const { return eventPageView_; } // whose event is handled now
    bool ownsPageView(PageView pageView) const;
    void setViewDocument(ViewDoc document);
    void registerWindowEvents(); // on the one with the focus
    void unregisterWindowEvents();
    void killFocus(); // with a commit
    void followLayout(); // brings the edited field into the new one, when scripts have made it
    void onPageChanged(std::int32_t page);

    // The page of the document that shows one of the form; others may have put some in front.
    std::int32_t getDocumentPage(std::size_t formPage) const;
    // Past the form's last one for the pages of others.
    std::size_t getFormPage(std::int32_t documentPage) const;

    // Between the device units of a page view and the page that it refers to, or the page numbered
    // so. Without such a page, all are 0.

    xqMeasurePoint devicePointToXFA(PageView pageView, DevicePoint point) const;
    DevicePoint xfaPointToDevice(PageView pageView, const xqMeasurePoint& point) const;
    DeviceRect xfaRectToDevice(PageView pageView, const xqMeasureRect& rect) const;
    xqMeasureRect deviceRectToXFA(PageView pageView, const DeviceRect& rect) const;
    // The place of the node's widget, or of all of it.
    DeviceRect getNodeDeviceRect(XFALayoutNodeImpl& node, bool isWidget) const;

    // What the document has of the form: its pages, signature fields and media.

    void renderDynamicPages(); // after the form was laid out anew; those who want to know are told
    void renderIntoZazoForm();
    // The pages show the form in any viewer, until they are emptied again.
    bool refreshZazoForm();
    bool rerenderZazoForm();

    // For assistive technology.

    void ensureAccessibilityTagger();
    void registerFieldActions();

private:
    piXFADisplay(piDocumentContext& form, std::shared_ptr<XFAFormLayout> layout,
        std::vector<std::shared_ptr<void>> services);
    void attachToPageViews(const RenderOptions& options, XFATemplateResolver resolver);
    void registerHandlers(bool isOn);

    // Routines of the host, whose client data is the display.

    template <class Result, class Handle>
    static Result handle(void* self, PageView pageView, Handle handler);
    std::optional<std::size_t> findFormPage(PageView pageView) const; // that it refers to
    bool click(PageView pageView, DevicePoint point, int clickCount);
    static bool onClick(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount, void* self);
    static bool onRightClick(PageView pageView, std::int32_t x, std::int32_t y,
        std::int16_t modifiers, std::int16_t clickCount, void* self);
    static bool onAdjustCursor(PageView pageView, std::int32_t x, std::int32_t y, void* self);
    static bool onKeyDown(PageView pageView, std::uint16_t key, std::int16_t modifiers, void* self);
    static void onDraw(PageView pageView, const DeviceRect* update, void* self);
    static void onViewChanged(PageView pageView, std::uint16_t changes, void* self);
    static void onPageViewActivated(
        ViewDoc document, PageView activated, PageView before, void* self);
    static void onPageViewDrawBegin(PageView pageView, void* self);
    static void onPageViewDrawEnd(PageView pageView, void* self);
    static void onWindowBack(PageView pageView, void* self);
    static void onCaretStarts(PageView pageView, void* self);
    static void onCaretStops(PageView pageView, void* self);
    static void drawPageContent(
        PDPage page, TOQPortRecord* port, const FixedRect* part, std::uint16_t flags, void* self);
    static void enumeratePageFonts(
        PDPage page, PageContentProvider::FontProc callback, void* callbackData, void* self);

    void changeCaret(bool isAllowed);
    template <class Change> void forWindowEvents(Change change);
    template <class Follow> void trackPress(PageView pageView, Follow follow);
    void renderPage(std::size_t page, const xqMeasureRect& update, bool isForPaper);
    void takeViewerColours();
    void announceChangedPages(); // to the page views
    void runPass(int kind);
    void refindFocus();
    std::optional<DeviceRect> getWidgetDeviceRect(XFALayoutNodeImpl& node) override;
    bool isEdited(const XFALayoutNodeImpl& node) override;

    piDocumentContext& form_;
    std::vector<std::shared_ptr<void>> services_;
    std::shared_ptr<XFAFormLayout> layout_;
    std::unique_ptr<TOQDriver> screenDriver_, printDriver_;
    std::unique_ptr<ReconDriver> reconDriver_;
    std::unique_ptr<XFAClientManager> manager_;
    std::unique_ptr<piTOQWidgetDrawer> drawer_;
    std::unique_ptr<piXFAAccessibilityTagger> tagger_;
    PageContentProvider provider_{};

    ViewDoc viewDocument_ = nullptr;
    PageView activePageView_ = nullptr;
    PageView drawingPageView_ = nullptr;
    PageView eventPageView_ = nullptr;
    PageView windowEventsOf_ = nullptr;

    // The last query of the pointer's shape, and its answer: the host asks again and again.
    struct CursorQuery {
        PageView pageView = nullptr;
        std::int32_t page = -1, x = 0, y = 0, modifiers = 0;
        friend bool operator==(const CursorQuery&, const CursorQuery&) = default;
    };
    CursorQuery cursorQuery_;
    bool cursorAnswer_ = false;

    bool isEnabled_ = true;
    bool isAttached_ = false;
    bool isChangingPage_ = false;
    bool isRendering_ = false;
    bool isInPass_ = false; // the document's pages come and go
    bool wasRendered_ = false;
};
