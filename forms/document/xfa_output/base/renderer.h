#pragma once

#include "forms/xfa/dom/model/log_messages.h"
#include "forms/xfa/layout/layout.h"

#include <map>

// A page as a device is told of it.
struct XFARenderedPage {
    XFALayoutNode node; // never null
    XFANode pageArea;
    xqMeasurement width, height;
    XFAOrientation orientation = XFAOrientation::portrait;
    std::size_t number = 1; // from 1
    std::size_t count = 1;
};

// Walks a laid-out form, page by page and from the outer objects to the inner ones, and tells a
// device what stands where. There is one such walk, and every device derives from it.
//
// The point that goes with a layout node is always that node's own origin on the page.
//
// Whoever owns a device calls openDocument before and closeDocument after. An exception leaves
// nothing behind: the next pass begins as the first did.
class Renderer {
public:
    explicit Renderer(XFALogMessenger messenger); // may be null
    virtual ~Renderer();
    Renderer(const Renderer&) = delete;
    Renderer& operator=(const Renderer&) = delete;

    virtual void openDocument() = 0;
    virtual void closeDocument() = 0;

    // All pages, as one pass; answers what endRenderPass does.
    virtual bool render(XFALayout& layout);
    // One page alone, without a pass around it. Number and count are those of the layout unless
    // they are given. Nothing for an index past the last page.
    virtual void renderPage(
        XFALayout& layout, std::size_t index, std::size_t number = 0, std::size_t count = 0);

    XFALayout* getLayout() const { return layout_; } // null before the first page
    const XFALogMessenger& getMessenger() const { return messenger_; }

protected:
    // What the walk tells, in its order.

    virtual void beginRenderPass() = 0;
    virtual bool endRenderPass() = 0;
    virtual void beginPage(const XFARenderedPage& page) = 0;
    virtual void endPage(const XFARenderedPage& page) = 0;
    virtual void pushState(XFANodeImpl& container) = 0; // also around each leaf
    virtual void popState() = 0;
    virtual void beginSubform(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) = 0;
    virtual void endSubform(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) = 0;
    virtual void beginContentArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) = 0;
    virtual void endContentArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) = 0;
    virtual void beginArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) = 0;
    virtual void endArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) = 0;
    virtual void beginExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) = 0;
    virtual void endExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) = 0;
    // A container's own look, before what is in it.
    virtual void drawContainerNode(
        XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurePoint& parentOrigin)
        = 0;
    // A field or a draw.
    virtual void drawLeafNode(
        XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurePoint& parentOrigin)
        = 0;
    virtual xqMeasurePoint getPageOffset() = 0; // by which the device moves each page

    // The walk. Raises OutputError::cannotBeDrawn for what is no container, field or draw; `extras`
    // draw nothing. A container that has left its model is passed over.
    virtual void renderPageContent(XFALayoutNodeImpl& page) { renderChildren(page); }
    virtual void renderChildren(XFALayoutNodeImpl& parent);
    void renderNode(XFALayoutNodeImpl& node);
    virtual void renderContainerNode(XFALayoutNodeImpl& node);
    virtual void renderLeafNode(XFALayoutNodeImpl& node);
    // Whether the device hears of containers, and not only of what is in them.
    virtual bool wantsContainers() const { return true; }

    // Where what is drawn now stands on the page. The stack begins anew with each page.
    void pushOrigin(const xqMeasurePoint& position); // in what is on top
    xqMeasurePoint popOrigin(); // 0,0 when there is none, and so the next
    xqMeasurePoint getCurrentOrigin() const;

    // OutputError::fieldWithLayoutScript, cornerTooThick and the like, once for an object and
    // driver, not at each redrawing. `about` may be null.
    void logOnce(const xqMessage& message, std::int32_t severity, const XFANode& about);

    XFALayout* layout_ = nullptr;

private:
    class Scope;

    XFALogMessenger messenger_;
    std::vector<xqMeasurePoint> origins_;
    std::map<std::pair<std::uint16_t, const XFANodeImpl*>, XFANode>
        logged_; // held: no other gets its address
};
