#include "forms/document/pageview/handler_slots.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/pages/tab_order.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/annot_views.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/traversal/traversal_service.h"
#include "pellumo/api/pd_model.h"

#include <optional>

namespace {

enum class Direction : std::int32_t { first = 0, last = 1, next = 2, previous = 3 };

bool isBackwards(Direction direction)
{
    return direction == Direction::last || direction == Direction::previous;
}

bool isRelative(Direction direction)
{
    return direction == Direction::next || direction == Direction::previous;
}

// Without an annotation, the focus leaves the document.
using Stop = std::optional<TabOrderEntry>;

// Where the field can be reached; nothing for one that can't be, or whose radio group has a better
// button. `here` is the field that the way starts from.
Stop stopAtField(piDocumentContext& form, const XFANode& node, const CPDField* here)
{
    CWidget* widget = form.fields().findWidgetForFormNode(node);
    if (!widget || !CanWidgetTakeFocus(widget->getAnnot())
        || !PDModel.isAnnotVisible(widget->getAnnot(), PDModel.getOCContext(widget->getDocument())))
        return {};
    if (widget->getField()->getType() == "RadioButton"_atom) {
        const CWidget* checked = GetCheckedRadioWidget(widget->getAnnot());
        if (widget->getField() == here || (checked && checked != widget))
            return {};
    }
    return TabOrderEntry{widget->getAnnot(), widget->getPageIndex()};
}

Stop stopAtDraw(piDocumentContext& form, const XFANode& node)
{
    CosObj annotation = nullptr;
    std::int32_t page = -1;
    if (!form.rendering().findDrawAnnot(*node, annotation, page) || !IsDict(annotation) || page < 0)
        return {};
    return TabOrderEntry{PDModel.annotFromCosObj(annotation), page};
}

// What comes after the last field: the document's first annotation that is no widget.
Stop stopBehindFields(PDDoc document)
{
    for (std::int32_t index = 0; index < PDModel.getPageCount(document); ++index) {
        PDAnnot found = nullptr;
        tryHost([&] {
            const HeldPage page = HeldPage::own(PDModel.acquirePage(document, index));
            for (std::int32_t i = 0; !found && i < PDModel.getPageAnnotCount(page.get()); ++i)
                if (const PDAnnot annotation = PDModel.getPageAnnot(page.get(), i);
                    PDModel.getAnnotType(annotation) != "Widget"_atom)
                    found = annotation;
        });
        if (found)
            return TabOrderEntry{found, index};
    }
    return {};
}

// Follows the order of an XFA form.
Stop findXFAStop(piDocumentContext& form, PDDoc document, PDAnnot annotation, Direction direction)
{
    XFALayoutNodeList order;
    XFATraversalService(form.getLayout())
        .computeTraversalOrder(order, XFATraversalService::allPages, false);
    const XFANode anchor
        = isRelative(direction) ? FindXFANodeForAnnot(&form, annotation) : XFANode();
    const CPDField* here
        = isRelative(direction) ? GetFieldFromAnnot(annotation, document) : nullptr;
    XFANode node = anchor;
    for (int ends = 0; ends < 2;) {
        node = isBackwards(direction) ? XFATraversalService::getPreviousField(node, order, true)
                                      : XFATraversalService::getNextField(node, order, true);
        if (!node) {
            if (Stop stop = stopBehindFields(document))
                return stop;
            if (PeluView.isViewDocExternal(PeluView.findViewDoc(document)))
                return TabOrderEntry{};
            if (!anchor)
                return {};
            ++ends; // goes on from the other end
            continue;
        }
        if (node == anchor)
            return {};
        const Stop stop = IsXFAKindOf(node, classFormField) ? stopAtField(form, node, here)
            : IsXFAKindOf(node, classDraw)                  ? stopAtDraw(form, node)
                                                            : std::nullopt;
        if (stop)
            return stop;
    }
    return {};
}

// Follows the host's order on the pages that are shown.
class TabWalk {
public:
    TabWalk(PageView pageView, PDAnnot annotation, Direction direction)
        : pageView_(pageView)
        , direction_(direction)
        , order_(CollectTabOrderAnnots(pageView))
        , step_(isBackwards(direction) ? -1 : 1)
        , current_(annotation)
        , page_(GetAnnotPageIndex(annotation))
    {
    }

    Stop find()
    {
        if (!GetFieldFromAnnot(current_))
            return {};
        int index = step_ > 0 ? 0 : count() - 1;
        bool found = false;
        if (!isRelative(direction_)) { // the place of the annotation itself counts
            while (isInside(index) && !isCurrent(index))
                index += step_;
            found = isInside(index);
        }
        if (const auto group = FindRadioGroupEntries(order_, current_))
            current_ = at(group->first).annotation;
        for (; isInside(index); index += step_) {
            if (!found) {
                found = isCurrent(index);
                continue;
            }
            CPDField* field = GetFieldFromAnnot(at(index).annotation);
            if (!field)
                return {};
            if (field->getType() != "RadioButton"_atom)
                return at(index);
            const auto group = FindRadioGroupEntries(order_, at(index).annotation);
            if (group && group->first == index)
                return at(group->checked < 0 ? index : group->checked);
        }
        stayOnPage();
        return {};
    }

private:
    int count() const { return static_cast<int>(order_.size()); }
    bool isInside(int index) const { return index >= 0 && index < count(); }
    const TabOrderEntry& at(int index) const { return order_[static_cast<std::size_t>(index)]; }
    bool isCurrent(int index) const { return PDModel.annotsEqual(at(index).annotation, current_); }

    // At the end of what is shown the focus stays on the last widget of the page, or where it is
    // when that is another button of the same group.
    void stayOnPage()
    {
        if (!isRelative(direction_))
            return;
        for (int index = direction_ == Direction::next ? count() - 1 : 0; isInside(index);
             index -= step_)
            if (CPDField* field = GetFieldFromAnnot(at(index).annotation);
                field && at(index).page == page_) {
                if (field != GetFieldFromAnnot(current_))
                    PeluView.setFocusAnnot(pageView_, at(index).annotation, nullptr);
                return;
            }
    }

    PageView pageView_;
    Direction direction_;
    std::vector<TabOrderEntry> order_;
    int step_;
    PDAnnot current_; // of a radio group, its first button
    int page_;
};

}

bool WidgetHandlerNextTabAnnot(ViewAnnotHandler*, PDAnnot annotation, PageView pageView,
    std::int32_t direction, PDAnnot* outAnnotation, std::int32_t* outPage)
{
    if (direction < 0 || direction > 3)
        return false;
    const auto way = static_cast<Direction>(direction);
    const PDDoc document = PeluView.getPDFDocument(PeluView.getPageViewDoc(pageView));
    Stop stop;
    if (piDocumentContext* form = FindDocumentContext(document, true))
        stop = findXFAStop(*form, document, annotation, way);
    if (!stop) {
        PeluView.scrollAnnotIntoView(pageView, annotation);
        stop = TabWalk(pageView, annotation, way).find();
    }
    if (!stop)
        return false;
    if (stop->annotation) {
        *outAnnotation = stop->annotation;
        *outPage = stop->page;
    }
    return true;
}
