/*
 * Lets a page view draw and operate radio buttons. Drawing, focus, clicks and activation come from
 * shared check box and push button functions; only the arrow keys are handled here. An arrow key
 * gathers the annotations of the shown pages, looks there for the next button of the same field,
 * moves the focus to it and then activates it. So the order of the buttons is that of the pages'
 * annotations, not that of the field's widgets.
 */
#include "forms/fields/access/widget_access.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/field_edit_handlers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/push_button/button_edit_handler.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/held_page.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace {

// The annotations of the pages that are shown, page by page.
std::vector<PDAnnot> collectPageViewAnnots(PageView pageView)
{
    std::vector<PDAnnot> annotations;
    const PDDoc document = PeluView.getPDFDocument(PeluView.getPageViewDoc(pageView));
    const std::int32_t last = PeluView.getLastShownPage(pageView);
    // A negative first page ends the loop at once, and the list stays empty.
    for (std::int32_t i = PeluView.getFirstShownPage(pageView); i >= 0 && i <= last; ++i) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i));
        for (std::int32_t k = 0; k < PDModel.getPageAnnotCount(page.get()); ++k)
            annotations.push_back(PDModel.getPageAnnot(page.get(), k));
    }
    return annotations;
}

// The next button of the same field, in the order of the page; null behind the last one. Those that
// people can't use are passed, unless the whole field is read-only.
PDAnnot findNextButton(PageView pageView, CPDField* field, PDAnnot annotation, bool backwards)
{
    std::vector<PDAnnot> annotations = collectPageViewAnnots(pageView);
    // Turning the list round lets one forward search serve both directions: from B in A B C, the
    // reversed list C B A gives A.
    if (backwards)
        std::reverse(annotations.begin(), annotations.end());
    const auto here = std::find_if(annotations.begin(), annotations.end(),
        [&](PDAnnot other) { return PDModel.annotsEqual(other, annotation); });
    // The button itself may lie on a page that is not shown, and then it has no neighbours here.
    if (here == annotations.end())
        return nullptr;
    const bool isReadOnly = field->getFlags() & flagReadOnly;
    // The search begins behind the current button and does not wrap round.
    const auto next = std::find_if(std::next(here), annotations.end(), [&](PDAnnot other) {
        return PDModel.getAnnotType(other) == "Widget"_atom && GetFieldFromAnnot(other) == field
            && (isReadOnly || IsWidgetInteractive(field->getDocument(), field, other));
    });
    return next == annotations.end() ? nullptr : *next;
}

bool radioButtonKeyDown(
    PDAnnot annotation, PageView pageView, std::uint16_t key, std::int16_t /*modifiers*/)
{
    auto* field = dynamic_cast<CChkBxBasedField*>(GetFieldFromAnnot(annotation));
    // The range test needs the arrow keys to have adjacent codes, leftKey being the lowest and
    // downKey the highest.
    if (!field || key < leftKey || key > downKey)
        return false;
    const PDAnnot next
        = findNextButton(pageView, field, annotation, key == leftKey || key == upKey);
    // At the end of the group the arrow key still counts as handled.
    if (!next || !field->findWidget(next))
        return true;
    // Read before the focus moves; from then on the field is not touched again.
    const bool isReadOnly = field->getFlags() & flagReadOnly;
    PeluView.scrollAnnotIntoView(pageView, next);
    PeluView.setFocusAnnot(pageView, next, nullptr);
    // The focus may not have arrived, so it is checked before activating. In a read-only field the
    // focus moves but no button is turned on.
    if (!isReadOnly && PeluView.isFocusAnnot(pageView, next))
        PeluView.activateFocusAnnot(pageView, ViewAnnotHandler::activate);
    return true;
}

}

void RegisterRadioButtonEditHandler()
{
    static constexpr FieldEditHandler handler{
        .tracksPress = true,
        .getType = [] { return Atom{"RadioButton"_atom}; },
        .draw = DrawCheckBoxWidget,
        .keyDown = radioButtonKeyDown,
        .focusChanged = CheckBoxFocusChanged,
        .mouseDown = ClickCheckBoxWidget,
        .adjustCursor = SetHandCursor,
        .activate = ToggleCheckBoxWidget,
    };
    RegisterFieldEditHandler(handler);
}
