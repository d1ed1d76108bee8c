/*
 * Lists the annotations of the shown pages in tab order and answers where a widget or a radio
 * group stands. CollectTabOrderAnnots asks the host for the order page by page, and
 * FindRadioGroupEntries looks up the buttons of a group in such a list. GetWidgetTabNumber doesn't
 * use that list: it counts through the page's own annotations, where a group takes a single
 * number.
 */
#include "forms/fields/pages/tab_order.h"

#include "forms/fields/base/field.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_memory.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <map>

namespace {

// The radio field of a button; null for anything else.
CPDField* radioFieldOf(PDAnnot annotation)
{
    CPDField* field = GetFieldFromAnnot(annotation);
    return field && field->getType() == "RadioButton"_atom ? field : nullptr;
}

int indexOf(const std::vector<TabOrderEntry>& order, PDAnnot annotation)
{
    const auto found = std::find_if(order.begin(), order.end(), [&](const TabOrderEntry& entry) {
        return PDModel.annotsEqual(entry.annotation, annotation);
    });
    return found == order.end() ? -1 : static_cast<int>(found - order.begin());
}

}

std::vector<TabOrderEntry> CollectTabOrderAnnots(PageView pageView)
{
    std::vector<TabOrderEntry> order;
    const int last = PeluView.getLastShownPage(pageView);
    for (int page = PeluView.getFirstShownPage(pageView); page <= last; ++page) {
        PDAnnot* annotations = nullptr;
        const std::int32_t count
            = PeluViewUserInterface.getTabOrderAnnots(pageView, page, &annotations);
        // The host allocates the array and leaves it to the caller; the holder frees it at the end
        // of each round.
        const HostMemory<PDAnnot> list(annotations);
        for (std::int32_t i = 0; i < count; ++i)
            order.push_back({annotations[i], page});
    }
    return order;
}

std::optional<RadioGroupEntries> FindRadioGroupEntries(
    const std::vector<TabOrderEntry>& order, PDAnnot annotation)
{
    CPDField* field = radioFieldOf(annotation);
    if (!field)
        return std::nullopt;
    const int page = GetAnnotPageIndex(annotation);
    // This button may lie on another page. The loop then passes over it and `checked` stays at -1.
    const CWidget* checked = GetCheckedRadioWidget(annotation);
    RadioGroupEntries entries;
    for (std::uint32_t i = 0; i < field->getWidgetCount(); ++i) {
        const CWidget* widget = field->getWidget(i);
        const int index = widget ? indexOf(order, widget->getAnnot()) : -1;
        // The negative index has to be ruled out before it is used to look into the list.
        if (index < 0 || order[static_cast<std::size_t>(index)].page != page)
            continue;
        if (widget == checked)
            entries.checked = index;
        // A field's widgets needn't be in tab order, so the smallest index is sought: 7, 3 and 5
        // give 3.
        if (entries.first < 0 || index < entries.first)
            entries.first = index;
    }
    return entries.first < 0 ? std::nullopt : std::optional{entries};
}

CChkBxBasedWidget* GetCheckedRadioWidget(PDAnnot annotation)
{
    CPDField* field = radioFieldOf(annotation);
    for (std::uint32_t i = 0; field && i < field->getWidgetCount(); ++i)
        if (auto* button = dynamic_cast<CChkBxBasedWidget*>(field->getWidget(i));
            button && IsWidgetStateCurrentValue(*button))
            return button;
    return nullptr;
}

int GetWidgetTabNumber(PDPage page, PDAnnot annotation)
{
    int number = -1;
    tryHost([&] {
        int next = 0;
        std::map<const CPDField*, int> radioGroups;
        for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page); ++i) {
            const PDAnnot other = PDModel.getPageAnnot(page, i);
            // Links, comments and widgets without a field take no number.
            if (PDModel.getAnnotType(other) != "Widget"_atom || !GetFieldFromAnnot(other))
                continue;
            const CPDField* group = radioFieldOf(other);
            // The first button gives its group the next number, and try_emplace keeps it for the
            // later ones. With a text field, button A, a text field, button A and a text field,
            // the numbers are 0, 1, 2, 1 and 3.
            const int place = group ? radioGroups.try_emplace(group, next).first->second : next;
            // Numbers given earlier are below `next`, so equality means that this one is new.
            if (place == next)
                ++next;
            if (PDModel.annotsEqual(other, annotation)) {
                number = place;
                // Leaves only the lambda; the number is handed out through the captured variable.
                return;
            }
        }
    });
    return number;
}
