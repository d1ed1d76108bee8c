/*
 * Reads and writes the settings that fields of any type share, such as name, tooltip, visibility
 * and rotation, and finds the widgets they apply to. Loading several widgets keeps the values of
 * the first and notes where the others differ, while the field types are gathered one by one. Some
 * values live in the field and others in the widget's annotation, so a write can reach further
 * than the widget it is given. Rotation is stored in degrees but handled as quarter turns relative
 * to the page.
 */
#include "forms/tools/authoring/properties/general_values.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_memory.h"
#include "forms/tools/authoring/fieldspanel/fields_panel.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// A widget that is on no page has a negative index and counts as lying on an unrotated one.
int pageRotationUnder(const CWidget& widget)
{
    const int index = widget.getPageIndex();
    return index < 0 ? 0
                     : PDModel.getPageRotate(
                         HeldPage::own(PDModel.acquirePage(widget.getDocument(), index)).get());
}

// The order of the tests matters: hidden outweighs the other flags, and a missing print flag
// outweighs no-view. A widget with no-view but without print is therefore reported as not
// printing.
DisplayMode visibilityOf(std::uint32_t flags)
{
    if (flags & annotHidden)
        return displayHidden;
    if (!(flags & annotPrint))
        return displayNoPrint;
    return flags & annotNoView ? displayNoView : displayVisible;
}

// Sets the flag on the field, so other widgets of the same field change with it.
void writeFlag(CWidget& widget, FieldFlag flag, bool on)
{
    widget.getField()->setFlags(on ? CPDField::addFlags : CPDField::clearFlags, flag);
}

}

Atom CPropUtilsBasic::readWidget(ViewDoc view, PDAnnot annotation, GeneralValues& values)
{
    CWidget* widget = GetWidgetFromAnnot(annotation, PeluView.getPDFDocument(view));
    if (!widget)
        return Atom::none;
    CPDField& field = *widget->getField();
    values.requiredAllowed = field.supportsRequired();
    values.visibility = visibilityOf(widget->getAnnotFlags());
    values.readOnly = field.getFlags() & flagReadOnly;
    values.required = field.getFlags() & flagRequired;
    values.displayName = values.name = field.getFullName().toText();
    values.tooltip = field.getTooltip(FormString::pdfText).toText();
    values.orientation = OrientationIndexFromRotation(*widget, widget->getRotation());
    return field.getType();
}

bool CPropUtilsBasic::loadFromWidgets(ViewDoc view, std::span<const PDAnnot> widgets)
{
    fieldTypes.clear();
    // Cleared before the check for widgets, so a call without them leaves no types or
    // disagreements from an earlier load.
    agreed = {};
    return !widgets.empty() && !tryHost([&] {
        fieldTypes.push_back(readWidget(view, widgets.front(), *this));
        for (const PDAnnot annotation : widgets.subspan(1)) {
            GeneralValues other = *this;
            // An annotation without a field adds Atom::none, which keeps the types in step with
            // the widgets. Its values remain a copy of the first's and agree.
            fieldTypes.push_back(readWidget(view, annotation, other));
            agreed.visibility &= other.visibility == visibility;
            agreed.orientation &= other.orientation == orientation;
            agreed.readOnly &= other.readOnly == readOnly;
            agreed.required &= other.required == required;
            agreed.name &= other.name.compare(name) == 0;
            agreed.tooltip &= other.tooltip.compare(tooltip) == 0;
            // Gathered and not compared: one field that can be required is enough.
            requiredAllowed |= other.requiredAllowed;
        }
    });
}

void CPropUtilsBasic::writeRotation(CWidget& widget, int orientation)
{
    widget.setRotation(RotationFromOrientationIndex(widget, orientation));
    widget.regenerateAppearance();
}

void CPropUtilsBasic::writeVisibility(CWidget& widget, DisplayMode visibility)
{
    const AnnotFlagsChange change = DisplayToAnnotFlags(visibility);
    // Some modes may have no flags to set, and then only the clearing is done.
    if (change.set)
        widget.setAnnotFlags(change.set, CWidget::addAnnotFlags);
    widget.setAnnotFlags(change.cleared, CWidget::clearAnnotFlags);
}

void CPropUtilsBasic::writeReadOnly(CWidget& widget, bool readOnly)
{
    writeFlag(widget, flagReadOnly, readOnly);
}

void CPropUtilsBasic::writeRequired(CWidget& widget, bool required)
{
    // For a field that can't be required, the flag is cleared even when true is asked for.
    writeFlag(widget, flagRequired, required && widget.getField()->supportsRequired());
}

void CPropUtilsBasic::redrawWidget(CWidget& widget, PageView pageView)
{
    int page = widget.getPageIndex();
    // Nothing needs repainting when the widget isn't visible in the page view.
    if (IsAnnotVisible(pageView, widget.getAnnot(), page))
        InvalidateAnnotOnPage(pageView, widget.getAnnot(), page);
}

int OrientationIndexFromRotation(const CWidget& widget, int degrees)
{
    // The remainder of a negative number is negative in C++, hence the second one. A widget at 0
    // degrees on a page turned by 90 gives -90, then 270, so index 3; at 45 degrees on an unturned
    // page the result is -1.
    const int turn = ((degrees - pageRotationUnder(widget)) % 360 + 360) % 360;
    return turn % 90 == 0 ? turn / 90 : -1;
}

int RotationFromOrientationIndex(const CWidget& widget, int index)
{
    // Reverses the calculation above: index 3 on a page turned by 90 gives 720, which comes down
    // to 0 degrees.
    return (index * 90 + pageRotationUnder(widget) + 360) % 360;
}

std::vector<PDAnnot> GetSelectedWidgets(ViewDoc view)
{
    if (PeluView.getSelectionType(view) != "Authoring"_atom)
        return CollectSelectedWidgetAnnots(view);
    PDAnnot* selected = nullptr;
    const std::int32_t count = PeluViewUserInterface.getSelectedAuthoringWidgets(view, &selected);
    // Takes over the array from the host and frees it on return; the vector below holds its own
    // copy of the handles.
    const HostMemory<PDAnnot> owned{selected};
    std::vector<PDAnnot> widgets{selected, selected + count};
    // The authoring selection can hold other annotations, which have no field to read or write.
    std::erase_if(
        widgets, [](PDAnnot each) { return PDModel.getAnnotType(each) != "Widget"_atom; });
    return widgets;
}
