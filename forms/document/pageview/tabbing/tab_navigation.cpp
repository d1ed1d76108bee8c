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
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/layout/traversal/traversal_order.h"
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

// Whether Tab stops at this button of its group: at the one that is on or, when people can't use
// that, at the first that they can.
bool isStopOfGroup(CWidget& button)
{
    CPDField* group = button.getField();
    const auto isOpen = [&](CWidget* widget) {
        return widget && IsWidgetInteractive(widget->getDocument(), group, widget->getAnnot());
    };
    CWidget* checked = GetCheckedRadioWidget(button.getAnnot());
    if (isOpen(checked))
        return checked == &button;
    for (std::uint32_t i = 0; i < group->getWidgetCount(); ++i)
        if (isOpen(group->getWidget(i)))
            return isOpen(&button);
    return !checked || checked == &button;
}

bool isOnScreen(PDDoc document, PDAnnot annotation)
{
    return !(PDModel.getAnnotFlags(annotation) & (annotHidden | annotNoView))
        && PDModel.isAnnotVisible(annotation, PDModel.getOCContext(document));
}

// The way through an XFA form: its fields and the links in its texts, in the form's own order, and
// behind them what that order lacks: links that stand on their own, say.
class FormWalk {
public:
    FormWalk(piDocumentContext& form, XFATraversalOrder& order, PDDoc document)
        : form_(form)
        , order_(order)
        , document_(document)
    {
    }

    Stop find(PDAnnot annotation, Direction direction)
    {
        const bool backwards = isBackwards(direction);
        count_ = order_.getNodes().size();
        Start start{count_, 0};
        if (isRelative(direction) && !annotation) { // the field with the focus has gone
            if (!order_.hasLostNode())
                return {};
            start = findKeptStart();
        } else if (isRelative(direction) && !PDModel.isAnnotValid(annotation)) {
            start = findKeptStart();
        } else if (isRelative(direction)) {
            here_ = GetFieldFromAnnot(annotation, document_);
            const auto link = form_.rendering().findDrawOfLink(annotation);
            if (link.draw && (backwards ? link.index > 0 : true))
                if (const Stop stop
                    = stopAtLink(*link.draw, backwards ? link.index - 1 : link.index + 1))
                    return stop;
            start = findStart(annotation, link.draw);
        }
        return backwards ? walkBack(start) : walkOn(start);
    }

private:
    // How many places lie before the one where it begins, and which is the first behind it.
    struct Start {
        std::size_t before;
        std::size_t behind;
    };

    Start findStart(PDAnnot annotation, const XFANode& draw)
    {
        const XFANode node = draw ? draw : FindXFANodeForAnnot(&form_, annotation);
        if (const auto place = order_.find(node))
            return {*place, *place + 1};
        const std::vector<TabOrderEntry>& others = getOthers();
        for (std::size_t i = 0; i < others.size(); ++i)
            if (PDModel.annotsEqual(others[i].annotation, annotation))
                return {count_ + i, count_ + i + 1};
        return findKeptStart();
    }

    // Of the field with the focus. Its annotation may be another one since the pages were written
    // anew, and it may have gone from them: then the way goes on from the gap.
    Start findKeptStart()
    {
        const std::size_t behind = order_.findKeptPlace().value_or(0);
        return {behind > 0 && !order_.hasLostNode() ? behind - 1 : behind, behind};
    }

    // Once around. Where it began is given only when nothing else is left.
    Stop walkOn(const Start& start)
    {
        for (std::size_t i = start.behind; i < count_ || i - count_ < getOthers().size(); ++i)
            if (const Stop stop = stopAt(i, false))
                return stop;
        if (leavesDocument())
            return TabOrderEntry{};
        for (std::size_t i = 0; i < start.behind && i < count_ + getOthers().size(); ++i)
            if (const Stop stop = stopAt(i, false))
                return stop;
        return {};
    }

    Stop walkBack(const Start& start)
    {
        for (std::size_t i = start.before; i-- > 0;)
            if (const Stop stop = stopAt(i, true))
                return stop;
        if (leavesDocument())
            return TabOrderEntry{};
        for (std::size_t i = count_ + getOthers().size(); i-- > start.before;)
            if (const Stop stop = stopAt(i, true))
                return stop;
        return {};
    }

    bool leavesDocument() const
    {
        return PeluView.isViewDocExternal(PeluView.findViewDoc(document_));
    }

    Stop stopAt(std::size_t place, bool backwards)
    {
        if (place >= count_)
            return getOthers()[place - count_];
        const XFANode node = order_.getNodes()[place]->getFormNode();
        if (IsXFAKindOf(node, classFormField))
            return stopAtField(node);
        if (!IsXFAKindOf(node, classDraw))
            return {};
        Stop stop = stopAtLink(*node, 0);
        for (std::size_t i = 1; stop && backwards; ++i) {
            const Stop next = stopAtLink(*node, i);
            if (!next)
                break;
            stop = next;
        }
        return stop;
    }

    Stop stopAtField(const XFANode& node)
    {
        CWidget* widget = form_.fields().findWidgetForFormNode(node);
        if (!widget || !CanWidgetTakeFocus(widget->getAnnot())
            || !PDModel.isAnnotVisible(widget->getAnnot(), PDModel.getOCContext(document_)))
            return {};
        if (widget->getField()->getType() == "RadioButton"_atom
            && (widget->getField() == here_ || !isStopOfGroup(*widget)))
            return {};
        return TabOrderEntry{widget->getAnnot(), widget->getPageIndex()};
    }

    Stop stopAtLink(XFANodeImpl& draw, std::size_t index) const
    {
        CosObj annotation = nullptr;
        std::int32_t page = -1;
        if (!form_.rendering().findDrawAnnot(draw, annotation, page, index) || !IsDict(annotation)
            || page < 0)
            return {};
        return TabOrderEntry{PDModel.annotFromCosObj(annotation), page};
    }

    const std::vector<TabOrderEntry>& getOthers()
    {
        if (others_)
            return *others_;
        others_.emplace();
        for (std::int32_t index = 0; index < PDModel.getPageCount(document_); ++index)
            tryHost([&] { // a damaged page hides nothing of the others
                const HeldPage page = HeldPage::own(PDModel.acquirePage(document_, index));
                for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page.get()); ++i)
                    if (const PDAnnot annotation = PDModel.getPageAnnot(page.get(), i);
                        isOther(annotation))
                        others_->push_back({annotation, index});
            });
        return *others_;
    }

    bool isOther(PDAnnot annotation)
    {
        const Atom type = PDModel.getAnnotType(annotation);
        if (type == "Popup"_atom || !isOnScreen(document_, annotation))
            return false;
        if (type != "Widget"_atom)
            return !order_.find(form_.rendering().findDrawOfLink(annotation).draw);
        CPDField* field = GetFieldFromAnnot(annotation, document_);
        if (FindXFANodeForAnnot(&form_, annotation) || !CanWidgetTakeFocus(annotation))
            return false;
        CWidget* widget = field ? field->findWidget(annotation) : nullptr;
        return !widget || field->getType() != "RadioButton"_atom || isStopOfGroup(*widget);
    }

    piDocumentContext& form_;
    XFATraversalOrder& order_;
    const PDDoc document_;
    const CPDField* here_ = nullptr; // the field that the way starts from
    std::size_t count_ = 0;
    std::optional<std::vector<TabOrderEntry>> others_;
};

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
        if (found) // else it has been hidden, and the host knows where it was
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
    piDocumentContext* form = FindDocumentContext(document, true);
    // What scripts have just shown gets its place on the pages now: Tab may lead there. Later the
    // pages would be written anew under the next edit.
    const XFAFormLayout* const layout = form && isRelative(way) && !form->usesZazoFormLayout()
        ? form->rendering().getLayout()
        : nullptr;
    if (layout
        && (layout->haveContentsChanged || layout->hasDirtyNodes()
            || form->rendering().needsRegeneration())) {
        const xqRef held(form);
        ReportingEngineErrors([&] { form->rendering().regenerate(false); });
        if (!form->getDocument())
            return false;
    }
    XFATraversalOrder* order = form ? form->rendering().getTraversalOrder() : nullptr;
    if (order)
        stop = FormWalk(*form, *order, document).find(annotation, way);
    if (!stop && annotation && PDModel.isAnnotValid(annotation)) {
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
