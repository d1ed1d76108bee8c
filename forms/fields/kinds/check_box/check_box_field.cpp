/*
 * Adds to the shared button code what is special to check boxes, above all the neutral state of
 * XFA forms. No state name in the file stands for neutral: "V" is removed and the widget's state
 * is "Off", as when an XFA box is clicked off. Only the form's item value tells the two apart. The
 * widget finds this out in getTriState and keeps it in triState_, which setState clears and a
 * click sets anew. The neutral look is drawn when first needed and belongs to the widget.
 */
#include "forms/fields/kinds/check_box/check_box_field.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_types.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/pd_model.h"

#include <string_view>

namespace {

// Gives nothing for a node that is no field, just as for a field without a neutral value.
std::optional<xqString> neutralValueOf(const XFANode& node)
{
    XFAFieldImpl* field = AsXFAField(node);
    return field ? field->getNeutralValue() : std::nullopt;
}

}

std::unique_ptr<CPDField> NewCheckBoxField(
    CPDFieldTree& tree, CosObj dictionary, const FormString& fullName)
{
    return std::make_unique<CChkBxField>(tree, dictionary, fullName);
}

Atom CChkBxField::getType() const
{
    return "CheckBox"_atom;
}

FormString CChkBxField::getScriptTypeName() const
{
    return FormString::plain("checkbox");
}

void CChkBxField::createWidget(PDAnnot annotation, std::uint32_t index)
{
    widgets_[index] = std::make_unique<CChkBxWidget>(*this, annotation, index);
}

CosObj CChkBxField::getEntry(Atom key)
{
    // Another program may have ticked the box in the document alone.
    const CosObj own = readEntry("V"_atom);
    // Neutral is considered only while "V" is missing or off. If the form's neutral value is "2",
    // its item is "2" and the box allows neutral, the entry reads "2"; a "V" that names an on
    // state goes to the base class instead.
    if (const auto neutral
        = IsNull(own) || IsOffState(own) ? neutralValueOf(getXFANode(true)) : std::nullopt)
        if (CChkBxBasedWidget* first = getButton(0);
            first && first->getTriState() == CChkBxBasedWidget::TriState::neutral)
            return newReadText(NewFormStringFromXQString(*neutral));
    return CChkBxBasedField::getEntry(key);
}

bool CChkBxField::setState(const FormString& value, bool notify)
{
    // The kept states were derived from the old value, so they go before anything else happens.
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i)
        if (CWidget* widget = getWidget(i))
            static_cast<CChkBxWidget*>(widget)->forgetTriState();

    const auto neutral = neutralValueOf(getXFANode(true));
    if (!neutral || NewFormStringFromXQString(*neutral).compareChars(value) != 0)
        return CChkBxBasedField::setState(value, notify);
    if (CChkBxBasedWidget* first = getButton(0))
        first->setAppearanceState("Off"_atom);
    // Neutral is stored as no value at all, and the call reports a change even if there was none
    // to remove.
    Cos.removeDictEntry(getDict(), "V"_atom);
    return true;
}

// Widgets

CChkBxWidget::CChkBxWidget(CChkBxField& field, PDAnnot annotation, std::uint32_t index)
    : CChkBxBasedWidget(annotation, index)
    , field_(field)
{
    onState_ = findOnState();
    // A widget without any state still needs a name for being on, since its looks are filed under
    // it.
    if (onState_ == Atom::none)
        onState_ = StateFromText(FormString::fromResource(IDS_ON));
}

CChkBxWidget::~CChkBxWidget()
{
    forgetNeutralAppearance();
}

char CChkBxWidget::getStyleChar()
{
    const char style = CChkBxBasedWidget::getStyleChar();
    // Without a style of its own the box shows a check, so drawMark always has a glyph.
    return style ? style : '4';
}

void CChkBxWidget::drawMark(WidgetAppearanceContext& appearance, const StateLook& look)
{
    BorderStyle border;
    getBorderStyle(border);
    // The mark moves with the pressed bevel: a border 1 wide shifts it by 1 to the right and 1
    // down. The shift isn't undone here, which is fine as drawState draws the mark last.
    if (look.pressed && border.style == BorderStyle::beveled)
        appearance.concatMatrix({.h = BorderLineWidth(border), .v = -BorderLineWidth(border)});
    CChkBxBasedWidget::drawMark(appearance, look);
}

void CChkBxWidget::buildAppearance(const FormString& value, bool keepExisting)
{
    // A deferred appearance isn't redrawn by the base class either, so the neutral look stays as
    // well.
    if (!field_.isAppearanceDeferred() && IsDict(getMK()))
        forgetNeutralAppearance();
    CChkBxBasedWidget::buildAppearance(value, keepExisting);
}

CosObj CChkBxWidget::getAppearanceEntry(Atom key, Atom state)
{
    // While the box is neutral, its normal look is the same for every state that is asked for.
    if (key != "N"_atom || getTriState() != TriState::neutral)
        return CChkBxBasedWidget::getAppearanceEntry(key, state);
    if (!neutralAppearance_) {
        const DocFlagsGuard showingIsNoChange{getDocument()};
        // Who draws it asks what the file's own appearance says of the widget.
        const AtEnd end([this] { triState_ = TriState::neutral; });
        // If the state stayed neutral, a question from the drawing code would come back here
        // before neutralAppearance_ is set, and start the drawing again. The guard above restores
        // it however this block is left.
        triState_ = TriState::off;
        neutralAppearance_ = drawState(Cos.getObjectDoc(getAnnotDict()), {.neutral = true});
    }
    return neutralAppearance_;
}

CosObj CChkBxWidget::getStateAppearance(std::uint16_t mode)
{
    constexpr std::uint16_t normalMode = 1;
    return mode == normalMode && getTriState() == TriState::neutral
        ? getAppearanceEntry("N"_atom, Atom::none)
        : CChkBxBasedWidget::getStateAppearance(mode);
}

void CChkBxWidget::forgetNeutralAppearance()
{
    if (neutralAppearance_)
        Cos.destroyObject(neutralAppearance_);
    // Cleared so that the next request draws it anew and the destructor doesn't destroy it twice.
    neutralAppearance_ = nullptr;
}

// The third state of XFA forms

bool CChkBxWidget::allowsNeutral()
{
    const XFANode node = field_.getXFANode(true);
    const XFANode button = PeekXFAChoice(node, XFATag::ui);
    // The last test is whether a neutral value exists; an empty one counts too.
    return GetXFATag(button) == XFATag::checkButton && button->getFlag(XFATag::allowNeutral)
        && neutralValueOf(node);
}

CChkBxBasedWidget::TriState CChkBxWidget::getTriState()
{
    const XFANode node = field_.getXFANode(true);
    if (!node)
        return CChkBxBasedWidget::getTriState();
    // With an XFA node the answer is kept until forgetTriState or a click, so whatever changes the
    // item must see to one of them. Without a node, the base class is asked each time.
    if (!triState_) {
        const auto neutral = allowsNeutral() ? neutralValueOf(node) : std::nullopt;
        const bool isNeutral = neutral && *neutral == AsXFAField(node)->getItemValue();
        triState_ = isNeutral ? TriState::neutral : CChkBxBasedWidget::getTriState();
    }
    return *triState_;
}

void CChkBxWidget::toggle()
{
    if (const XFANode node = field_.getXFANode(true))
        toggleXFA(node);
    else
        CChkBxBasedWidget::toggle();
}

// A box that allows neutral goes from unanswered to on, then off, neutral and on again. One that
// doesn't just changes between on and off.
void CChkBxWidget::toggleXFA(const XFANode& node)
{
    const TriState present = getTriState();
    // Listeners to the change may delete the widget, so the guard is asked before any member is
    // touched again.
    const WidgetGuard guard{*this};
    // A box that nobody has answered is checked first.
    XFAFieldImpl* const formField = AsXFAField(node);
    // Where the form has no off value, an empty item counts as answered off.
    const bool isAnsweredOff = formField
        && formField->getItemValue() == formField->getOffValue().value_or(xqString::getEmpty());
    if (present == TriState::neutral
        || (present == TriState::off && !(isAnsweredOff && allowsNeutral()))) {
        // The form knows its item, and not how the file calls the state.
        const bool isChanged
            = field_.changeValue(getExportValue(), [&, state = field_.newState(onState_)] {
                  StoreFieldValue(field_.getDict(), "V"_atom, state);
              });
        // Its own script may have turned it off again.
        if (isChanged && guard && IsWidgetStateCurrentValue(*this)) {
            triState_ = TriState::on;
            setAppearanceState(onState_);
        }
        return;
    }
    // Only two cases are left: an answered off box becomes neutral, and an on box becomes off.
    const TriState next = present == TriState::off ? TriState::neutral : TriState::off;
    xqString value;
    if (formField)
        value
            = (next == TriState::neutral ? formField->getNeutralValue() : formField->getOffValue())
                  .value_or(value);
    // Both cases leave the same traces in the file, and triState_ keeps them apart. It is set
    // inside the callback, so a refused change leaves it alone.
    field_.changeValue(NewFormStringFromXQString(value), [&] {
        triState_ = next;
        setAppearanceState("Off"_atom);
        Cos.removeDictEntry(field_.getDict(), "V"_atom);
    });
}
