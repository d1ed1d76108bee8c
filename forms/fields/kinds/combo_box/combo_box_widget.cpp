/*
 * Draws the text of a combo box, for the file and for the time it is edited. Both ways end in
 * drawContent, which lays out one line and notes whether it was cut off. The edit appearance is a
 * scratch object owned by the widget and kept with the width and colours it was made for; a
 * request for others, new properties or a new regular appearance destroys it. Reading the shown
 * text runs scripts that may delete the widget, so a guard is checked before any member is used
 * again.
 */
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/kinds/choice/choice_widget.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/util/values/cagg.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/cos.h"

#include <utility>

namespace {

const ColorSpec* orNone(const ColorSpec& color)
{
    // Null makes the drawing take the widget's own colour. The pointer refers to the argument,
    // which must outlive its use.
    return color.isSpace(ColorSpec::transparent) ? nullptr : &color;
}

}

CComboWidget::CComboWidget(CComboField& field, PDAnnot annotation, std::uint32_t index)
    : CChoiceBasedWidget(annotation, index)
    , field_(field)
{
}

CComboWidget::~CComboWidget()
{
    forgetEditAppearance();
}

void CComboWidget::getProperties(CAgg& properties, std::uint64_t forSubclasses)
{
    CWidget::getProperties(properties, forSubclasses);
    // Alignment 0 is left out, which setProperties reads back as 0. In an XFA form neither of them
    // handles the alignment.
    if (const std::uint32_t alignment = getAlignment(); alignment && !HasXFAForm(getDocument()))
        properties.getEntry("Q"_atom) = static_cast<std::int32_t>(alignment);
}

void CComboWidget::setProperties(const CAgg& properties)
{
    forgetEditAppearance();
    // Setting the properties may delete the widget; the guard then keeps the code below from
    // touching it.
    const WidgetGuard guard{*this};
    CWidget::setProperties(properties);
    if (!guard || HasXFAForm(getDocument()))
        return;
    const CAgg* alignment = properties.find("Q"_atom);
    setAlignment(alignment ? CAgg{*alignment}.asInt() : 0);
}

void CComboWidget::buildAppearance(const FormString& value, bool keepExisting)
{
    // While the field defers its appearance, the one for editing stays in use.
    if (!field_.isAppearanceDeferred())
        forgetEditAppearance();
    CChoiceBasedWidget::buildAppearance(value, keepExisting);
}

void CComboWidget::drawContent(
    WidgetAppearanceContext& appearance, const FormString& given, const Look& look)
{
    FormString text = GetXFAInlineCaption(field_.getXFANode(true));
    text.append(given ? given : field_.getDisplayText(FormString::pdfText));
    // Nothing is written for an empty text, not even an empty variable text section.
    if (text.isEmpty())
        return;
    BorderStyle border;
    getBorderStyle(border);
    const Fixed inset = BorderInset(border);
    // The sides get twice the border's inset: an inset of 2 gives margins of 4 left and right, 2
    // above and below.
    FixedRect margins{.left = 2 * inset, .top = inset, .right = 2 * inset, .bottom = inset};
    const FixedRect& box = appearance.getBox();

    TextEditAttrs attrs;
    GetFieldTextAttrs(*this, attrs);
    const XFANode node = field_.getXFANode(true);
    if (node)
        GetXFAFieldTextAttrs(getDocument(), node, attrs, false);
    if (attrs.hasLineMetrics) {
        attrs.boxHeight = box.top;
        attrs.borderInset = inset;
    } else if (node) { // the text begins where that of other fields does
        GetXFAWidgetInsets(*this, node, margins);
    }

    appearance.beginVariableText();
    const bool isFramed = appearance.hasCharacteristics() || node;
    if (isFramed) {
        // A text that begins above the border's inset keeps the marks over its capitals.
        const FixedRect insets{margins.left, std::min(inset, margins.top), margins.right,
            std::min(inset, margins.bottom)};
        // The clip is set before the reserved width is added, so that width narrows the line but
        // not the clip. The state saved here is restored after the text.
        appearance.clipToRect(GetLineClip(box, insets, attrs.fontSize));
        (isRightToLeft() ? margins.left : margins.right) += look.reservedWidth;
    } else if (attrs.fontSize) {
        appearance.writeDefaultAppearance(getDAEntry());
    } else {
        TextAttributes attributes;
        getTextAttributes(attributes);
        appearance.writeDefaultAppearanceAutoSize(getDAEntry(), attributes, text, inset, false);
    }
    FixedRect extent;
    appearance.drawSingleLineText(margins, attrs, text, &extent);
    constexpr Fixed tolerance = fixedOne / 2;
    // In a box 80 wide with margins of 2, a text may reach 76.5: one ending at 76.4 counts as
    // whole, one at 76.6 as cut. Drawings with a reserved width leave the flag alone, as they say
    // nothing about the page.
    if (!look.reservedWidth) // which paper doesn't have
        wasCut_ = extent.right > widthOf(box) - margins.left - margins.right + tolerance;
    if (isFramed)
        appearance.restoreState();
    appearance.endVariableText();
}

bool CComboWidget::isTextCut()
{
    const DocFlagsGuard measuringDoesNotCount{getDocument()};
    const WidgetGuard guard{*this};
    const FormString text = getShownText();
    if (!guard || text.isEmpty())
        return false;
    // Drawn only for its side effect on wasCut_, which works because no width is reserved.
    Cos.destroyObject(drawAppearance(text, {.scratch = true}));
    return wasCut_;
}

// The appearance while the combo box is edited

CosObj CComboWidget::getEditAppearance(
    Fixed reservedWidth, const ColorSpec& border, const ColorSpec& background)
{
    if (editAppearance_.appearance && editAppearance_.reservedWidth == reservedWidth
        && editAppearance_.border == border && editAppearance_.background == background)
        return editAppearance_.appearance;
    // A mismatch also frees the old appearance, so pointers handed out earlier are no longer
    // valid.
    forgetEditAppearance();
    return Cos.getNullObject();
}

CosObj CComboWidget::buildEditAppearance(
    Fixed reservedWidth, const ColorSpec& border, const ColorSpec& background)
{
    const WidgetGuard guard{*this};
    const FormString text = getShownText();
    if (!guard)
        return Cos.getNullObject();
    // Only now is the widget known to have survived the scripts. The old object must be freed
    // before the assignment overwrites its only record.
    forgetEditAppearance();
    editAppearance_ = {reservedWidth, border, background,
        drawAppearance(text,
            {.scratch = true,
                .border = orNone(border),
                .background = orNone(background),
                .reservedWidth = reservedWidth})};
    // The widget remains the owner; callers must not destroy the object.
    return editAppearance_.appearance;
}

void CComboWidget::forgetEditAppearance()
{
    // The record is emptied before the object is destroyed, so a second call finds nothing to
    // free.
    if (CosObj appearance = std::exchange(editAppearance_, {}).appearance)
        Cos.destroyObject(appearance);
}
