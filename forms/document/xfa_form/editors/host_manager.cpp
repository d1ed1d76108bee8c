#include "forms/document/xfa_form/editors/host_manager.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editing/client_editor.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/events/validation_messages.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/graphics/colour.h"
#include "forms/engine/widgets/combo_widget.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/textedit/text/link_style.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/geometry.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/pass/live_form_layout.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

std::optional<XFAActivity> activityOf(XFAActivityCode name)
{
    using enum XFAActivityCode;
    switch (name) {
    case enter:
        return XFAActivity::enter;
    case exit:
        return XFAActivity::exit;
    case mouseEnter:
        return XFAActivity::mouseEnter;
    case mouseExit:
        return XFAActivity::mouseExit;
    case change:
        return XFAActivity::change;
    case click:
        return XFAActivity::click;
    case full:
        return XFAActivity::full;
    case mouseUp:
        return XFAActivity::mouseUp;
    case mouseDown:
        return XFAActivity::mouseDown;
    case preOpen:
        return XFAActivity::preOpen;
    case postOpen:
        return XFAActivity::postOpen;
    default:
        return std::nullopt;
    }
}

xqGfxColour toEngineColour(const HostColor& colour)
{
    xqGfxColour result(0, 0, 0, 255);
    result.setRed(PeluSupport.fixedToFloat(colour.components[0]));
    result.setGreen(PeluSupport.fixedToFloat(colour.components[1]));
    result.setBlue(PeluSupport.fixedToFloat(colour.components[2]));
    return result;
}

// Brings a rectangle of a page into view: in the middle, or near the corner when it is large.
void scrollToRect(PageView pageView, std::int32_t page, const std::function<DeviceRect()>& find)
{
    if (page < PeluView.getFirstShownPage(pageView) || page > PeluView.getLastShownPage(pageView))
        PeluView.goToPage(pageView, page);
    const DeviceRect rect = find();
    const DeviceRect visible = PeluView.getAperture(pageView);
    DeviceRect common;
    const bool overlaps = IntersectIntRects(rect, visible, &common);
    if (common == rect)
        return;
    const auto place = [](std::int32_t start, std::int32_t size, std::int32_t room) {
        constexpr std::int32_t margin = 10;
        return size < room ? start - (room - size) / 2 : start - margin;
    };
    PeluView.scrollTo(pageView,
        place(rect.left, rect.right - rect.left, visible.right - visible.left),
        overlaps ? visible.top
                 : place(rect.top, rect.bottom - rect.top, visible.bottom - visible.top));
}

}

piXFAClientManager::piXFAClientManager(piXFADisplay& display)
    : XFAClientManager(display.getLayout())
    , display_(display)
{
}

piXFAClientManager::~piXFAClientManager()
{
    endForGood();
    PeluView.unregisterIdleProc(hostCallback<applyPendingFocus>(), this);
    PeluView.unregisterIdleProc(hostCallback<releaseFocus>(), this);
}

bool piXFAClientManager::requestFocus(const XFANode& node, bool opensList)
{
    if (!node)
        return false;
    const XFALayoutNode place = FindLayoutNode(getLayout(), node);
    if (!pendingFocus_ && IsLayoutNodeLive(place) && !place->isDirty(false)
        && !XFAClientManager::getFocusLayoutNode() && !isDeactivating()) {
        xqWidgetActivation request = activationByRequest;
        request.opensList = opensList;
        setFocusToFormNode(node, request);
        return true;
    }
    const bool isScheduled = pendingFocus_ != nullptr;
    pendingFocus_ = node; // the last wish counts
    opensPendingList_ = opensList;
    if (!isScheduled)
        PeluView.registerIdleProc(hostCallback<applyPendingFocus>(), this, 1);
    return true;
}

void piXFAClientManager::applyPendingFocus(void* self)
{
    auto& manager = *static_cast<piXFAClientManager*>(self);
    const std::shared_ptr<piXFADisplay> held = manager.display_.shared_from_this();
    PeluView.unregisterIdleProc(hostCallback<applyPendingFocus>(), self);
    xqWidgetActivation request = activationByRequest;
    request.opensList = manager.opensPendingList_;
    const XFAClientEditor* const editor = manager.getActiveEditor();
    if (editor && !editor->isIdle(request, true)) {
        PeluView.registerIdleProc(hostCallback<applyPendingFocus>(), self, 2);
        return;
    }
    if (const XFANode node = std::exchange(manager.pendingFocus_, nullptr))
        tryHost([&] {
            try {
                manager.setFocusToFormNode(node, request);
            } catch (const xqException&) {
            }
        });
}

void piXFAClientManager::scheduleDeactivation()
{
    PeluView.registerIdleProc(hostCallback<releaseFocus>(), this, 0);
}

void piXFAClientManager::releaseFocus(void* self)
{
    auto& manager = *static_cast<piXFAClientManager*>(self);
    const std::shared_ptr<piXFADisplay> held = manager.display_.shared_from_this();
    PeluView.unregisterIdleProc(hostCallback<releaseFocus>(), self);
    manager.forceDeactivate();
}

XFAFormModelImpl* piXFAClientManager::getFormModel() const
{
    return GetXFAFormModel(display_.getForm().getAppModel());
}

bool piXFAClientManager::keyDown(WidgetKey key, WidgetModifiers modifiers)
{
    display_.followLayout();
    return !(key == WidgetKeys::escape && PeluView.isEscapeReserved())
        && XFAClientManager::keyDown(key, modifiers);
}

void piXFAClientManager::invalidateArea(const xqMeasureRect& onFocusPage, const xqWidget* widget)
{
    redraw(onFocusPage, getFocusPageIndex(), widget);
}

void piXFAClientManager::invalidateNode(const XFALayoutNode& node)
{
    if (const auto page = GetLayoutNodePageIndex(getLayout(), node))
        redraw(OffsetRect(node->getNominalExtent(), node->getAbsolutePosition()), *page, nullptr);
}

// The form may have fewer pages by now than when somebody began to edit a field.
PageView piXFAClientManager::getPageViewFor(std::size_t page) const
{
    const PDDoc document = display_.getForm().getDocument();
    return document && std::cmp_less(page, PDModel.getPageCount(document)) ? display_.getPageView()
                                                                           : nullptr;
}

void piXFAClientManager::redraw(const xqMeasureRect& rect, std::size_t page, const xqWidget* widget)
{
    const PageView pageView = getPageViewFor(page);
    if (!pageView)
        return;
    const CurrentPage current(pageView, static_cast<int>(page));
    DeviceRect area = display_.xfaRectToDevice(pageView, rect);
    constexpr int frameWidth = 1;
    const int outside = widget ? -GetFocusFrameInset(*widget).value_or(0) : 0;
    area = InsetIntRect(
        area, -std::max(outside, 0) - frameWidth, -std::max(outside, 0) - frameWidth);
    PeluView.invalidateRect(pageView, &area);
}

void piXFAClientManager::onPageChange(std::int32_t page)
{
    display_.onPageChanged(page);
}

bool piXFAClientManager::canFillIn() const
{
    const PDDoc document = display_.getForm().getDocument();
    return document && CanFillInForm(document, PeluView.findViewDoc(document));
}

bool piXFAClientManager::scrollIntoView(const XFALayoutNode& node)
{
    const PageView pageView = display_.getPageView();
    const std::optional<std::size_t> page = GetLayoutNodePageIndex(getLayout(), node);
    if (!pageView || !page)
        return false;
    const AtEnd end([this] { isScrolling_ = false; });
    isScrolling_ = true;
    scrollToRect(pageView, static_cast<std::int32_t>(*page),
        [&] { return display_.getNodeDeviceRect(*node, true); });
    return true;
}

xqMeasureRect piXFAClientManager::getVisibleArea() const
{
    const std::size_t page = getFocusPageIndex();
    const xqMeasureRect whole(
        {}, {}, getLayout().getPageWidth(page), getLayout().getPageHeight(page));
    const PageView pageView = getPageViewFor(page);
    if (!pageView)
        return whole;
    const CurrentPage current(pageView, static_cast<int>(page));
    return IntersectRects(
        whole, display_.deviceRectToXFA(pageView, PeluView.getAperture(pageView)));
}

void piXFAClientManager::scrollToArea(const xqMeasureRect& onFocusPage)
{
    const PageView pageView = getPageViewFor(getFocusPageIndex());
    if (!pageView)
        return;
    const CurrentPage current(pageView, static_cast<int>(getFocusPageIndex()));
    const DeviceRect area = display_.xfaRectToDevice(pageView, onFocusPage);
    const DeviceRect visible = PeluView.getAperture(pageView);
    const auto shift
        = [](std::int32_t from, std::int32_t to, std::int32_t first, std::int32_t last) {
              constexpr std::int32_t margin = 2;
              return from < first ? from - margin - first : to > last ? to + margin - last : 0;
          };
    const std::int32_t across = shift(area.left, area.right, visible.left, visible.right);
    const std::int32_t down = shift(area.top, area.bottom, visible.top, visible.bottom);
    if (across == 0 && down == 0)
        return;
    const AtEnd end([this, was = isScrolling_] { isScrolling_ = was; });
    isScrolling_ = true;
    PeluView.scrollTo(pageView, visible.left + across, visible.top + down);
}

bool piXFAClientManager::isActionCancelled(xqAtom action) const
{
    return display_.getForm().events().isActionCancelled(action);
}

xqAngle piXFAClientManager::getPageRotation() const
{
    const PageView pageView = display_.getPageView();
    const PDPage page = pageView ? PeluView.getPageViewPage(pageView) : nullptr;
    const std::int32_t clockwise = page ? PDModel.getPageRotate(page) : 0;
    return clockwise % 90 == 0 && clockwise > 0 && clockwise < 360 ? xqAngle(360 - clockwise)
                                                                   : xqAngle();
}

void piXFAClientManager::getHighlightColours(xqGfxColour& text, xqGfxColour& background) const
{
    constexpr std::int32_t selectedText = 11, selection = 0;
    text = toEngineColour(PeluViewUserInterface.getUIColor(selectedText));
    background = toEngineColour(PeluViewUserInterface.getUIColor(selection));
}

bool piXFAClientManager::isEventInFocusView() const
{
    return display_.getEventPageView() == display_.getPageView();
}

void piXFAClientManager::showToolTip(const xqString& text)
{
    const PageView pageView = display_.getPageView();
    if (!pageView)
        return;
    xqString lines = text;
    lines.replaceAll("\u2028", "\r\n").replaceAll("\u2029", "\r\n");
    tryHost([&] {
        PeluViewUserInterface.showTooltip(pageView, NewASTextFromXQString(lines).handle(), 0);
    });
}

void piXFAClientManager::hideToolTip()
{
    if (const PageView pageView = display_.getPageView())
        tryHost([&] { PeluViewUserInterface.hideTooltip(pageView, 0, true); });
}

void piXFAClientManager::openLink(const xqString& url)
{
    OpenTextLink(display_.getForm().getDocument(), url);
}

std::uint64_t piXFAClientManager::getFocusWidgetHandle() const
{
    const piXFAAccessibilityTagger* const tagger = display_.getAccessibilityTagger();
    const XFALayoutNode& node = XFAClientManager::getFocusLayoutNode();
    return tagger && node ? reinterpret_cast<std::uint64_t>(tagger->findObjectForNode(node.get()))
                          : 0;
}

XFAEventInfo piXFAClientManager::dispatchEvent(const XFAEventInfo& event)
{
    piDocumentContext& form = display_.getForm();
    auto* const target = castObject<XFANodeImpl>(event.target.get());
    const std::optional<XFAActivity> activity = activityOf(event.name);
    if (!activity || !isFocusSettled() || !XFAFormModelImpl::of(target))
        return {};
    XFAEventInfo result;
    {
        const AtEnd end([this] { --dispatchDepth_; });
        ++dispatchDepth_;
        result = form.events().fireEvent(*activity, event.target, event);
    }
    if (!form.getDocument())
        return result;
    if (XFAFormModelImpl::of(target)) { // the scripts may have removed it
        XFAEventInfo report = result;
        ReportXFAFieldEvent(display_.getAccessibilityTagger(), *this, *activity, report);
        RecordXFAFieldAction(form.getDocument(), FindLayoutNode(getLayout(), target), event.name);
    }
    if (event.name != XFAActivityCode::change && dispatchDepth_ == 0)
        form.events().recalculate();
    return result;
}

void piXFAClientManager::commitValue()
{
    piDocumentContext& form = display_.getForm();
    if (!isFocusSettled())
        return;
    form.loading().keepsStoredData = false; // what was typed counts, also where a merge has failed
    {
        // The person has been asked already whether he may change the value.
        const AtEnd end(
            [&, was = form.fields().asksForOverride] { form.fields().asksForOverride = was; });
        form.fields().asksForOverride = false;
        const auto validation = NewXFAValidation(form);
        form.events().recalculate(validation.get());
    }
    if (form.getDocument())
        RecordXFAFieldAction(
            form.getDocument(), XFAClientManager::getFocusLayoutNode(), XFAActivityCode::calculate);
}

bool piXFAClientManager::canBeHighlighted(const XFALayoutNode& node) const
{
    const XFAClientEditor* const editor
        = IsLayoutNodeLive(node) && node != XFAClientManager::getFocusLayoutNode()
        ? findEditorForNode(node)
        : nullptr;
    return editor && IsFormFieldLayoutNode(node) && !IsButtonField(node->getFormNode())
        && editor->isInteractive(node, activationByProgram)
        && GetFormsBoolPreference(FormsPreference::RuntimeHighlight);
}

void piXFAClientManager::onHoverEnter(const XFALayoutNode& node)
{
    if (canBeHighlighted(node))
        highlighted_ = node;
    invalidateNode(highlighted_);
}

void piXFAClientManager::onHoverExit(const XFALayoutNode&)
{
    invalidateNode(highlighted_);
    highlighted_ = nullptr;
}

bool piXFAClientManager::canWrapTabOrder() const
{
    const ViewDoc view = PeluView.findViewDoc(display_.getForm().getDocument());
    return !view || !PeluView.isViewDocExternal(view);
}

void piXFAClientManager::setFocusNode(const XFALayoutNode& node)
{
    if (node && node == highlighted_) // what is edited needs no frame
        onHoverExit(node);
    XFAClientManager::setFocusNode(node);
    display_.focusPageView
        = XFAClientManager::getFocusLayoutNode() ? display_.getPageView() : nullptr;
}

void piXFAClientManager::onEditorActivated()
{
    display_.registerWindowEvents();
    if (const ViewDoc view = PeluView.findViewDoc(display_.getForm().getDocument()))
        NoteFieldFocus(view);
}

void piXFAClientManager::onEditorDeactivating()
{
    display_.unregisterWindowEvents();
}

void piXFAClientManager::onEditorDeactivated()
{
    if (!XFAClientManager::getFocusLayoutNode())
        display_.focusPageView = nullptr;
}

XFALayoutNode piXFAClientManager::getFocusLayoutNode() const
{
    return XFAClientManager::getFocusLayoutNode();
}

XFALayoutNode piXFAClientManager::findLastFocusNode()
{
    return getLastFocusLayoutNode();
}

const xqWidget* piXFAClientManager::findWidget(XFALayoutNodeImpl& node) const
{
    const XFAClientEditor* const editor = findEditorForNode(&node);
    return editor ? editor->getWidget() : nullptr;
}

bool piXFAClientManager::isNavigatingList() const
{
    const XFAClientEditor* const editor = getActiveEditor();
    return editor && editor->isNavigatingList();
}

std::optional<std::int32_t> GetFocusFrameInset(const xqWidget& widget)
{
    switch (widget.getType()) {
    case xqWidget::Type::list: {
        const auto& list = static_cast<const xqListWidget&>(widget);
        if (!list.isMultiple)
            return -2;
        return list.getFocus() != xqListWidget::noEntry ? std::optional(0) : std::nullopt;
    }
    case xqWidget::Type::button:
        return 2;
    case xqWidget::Type::radio:
    case xqWidget::Type::check:
        return -2;
    case xqWidget::Type::image:
    case xqWidget::Type::link:
        return 0;
    default:
        return std::nullopt;
    }
}
