/*
 * Builds a row of colour, border and font controls, shows in them what the selected widgets or a
 * tool type's defaults hold, and writes the user's changes back. setSelection stores the subject
 * and runs refresh, which loads values_ and passes each value to its view. In the other direction
 * a view's change procedure leads to a change method, which stores a type default if no widgets
 * are selected and then hands the widgets to edit. Nothing is shown before the first setSelection,
 * because the constructor doesn't keep the document it is given.
 */
#include "forms/tools/authoring/properties/property_bar.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/tools/dialogs/properties/field_property_panel.h"
#include "forms/util/screen/page_drawing.h"
#include "pellumo/api/pd_model.h"

#include <array>

namespace {

using Values = CPropUtilsAppearance;

// In the order of BorderStyle::Style. The host keeps pointers to them.
const std::array<LineStyleRecord, 5>& lineStyles()
{
    static const std::array<LineStyleRecord, 5> styles{
        {{"S"_atom}, {"D"_atom, 1, {fixedFromInt(3)}}, {"B"_atom}, {"I"_atom}, {"U"_atom}}};
    return styles;
}

// Holds only for procedures registered with the bar's own this pointer. The views keep that
// address, so the bar must stay where it was built.
FormsPropertyBar& barOf(void* self)
{
    return *static_cast<FormsPropertyBar*>(self);
}

CosDoc objectsOf(ViewDoc view)
{
    return view ? PDModel.getCosDoc(PeluView.getPDFDocument(view)) : nullptr;
}

// A null colour stands for widgets that differ in it.
void showColor(CAVColorSelectView& view, const ColorSpec& color, bool agreed)
{
    const HostColor shown = ToHostColor(color);
    view.setColour(agreed ? &shown : nullptr);
}

}

// The container comes first among the views, here and in the class, because the others are created
// inside its view.
FormsPropertyBar::FormsPropertyBar(ViewDoc view, HostView parent)
    : container_(CAVTableContainerView::create(parent, nullptr, 0))
    , fillColorView_(CAVColorSelectView::create(container_.view(), 1, "wfcs"_id))
    , borderColorView_(CAVColorSelectView::create(container_.view(), 2, "wbcs"_id))
    , textColorView_(CAVColorSelectView::create(container_.view(), 3, "wtcs"_id))
    , lineStyleView_(CAVLineStyleSelectView::create(container_.view(), "wlss"_id))
    , lineWidthView_(CAVLineWeightSelectView::create(container_.view(), "wlws"_id))
    , fontView_(
          container_.view(), 0x33000000, objectsOf(view),
          [](void* self, std::int32_t entry) { barOf(self).changeFont(entry); }, this, "fnpp"_id)
    , sizeView_(container_.view(), "fste"_id, "fspb"_id, true)
{
    fillColorView_.setChangeProc(
        [](const HostColor& color, void* self) {
            barOf(self).changeColor("BkgndColor", Values::writeFillColor, color);
        },
        this);
    borderColorView_.setChangeProc(
        [](const HostColor& color, void* self) {
            barOf(self).changeColor("BorderColor", Values::writeBorderColor, color);
        },
        this);
    textColorView_.setChangeProc(
        [](const HostColor& color, void* self) {
            barOf(self).changeColor("TextColor", Values::writeTextColor, color);
        },
        this);
    for (const ItemId separator : {"wsbb"_id, "wsfb"_id})
        CAVPropertyButtonView{CAVPropertyButtonView::create(container_.view(), separator)}
            .setSeparator(true, 5);

    // Emptied first, so that the view offers the five records of lineStyles and no others.
    lineStyleView_.removeAllStyles();
    lineStyleView_.setChangeProc(
        [](const LineStyleRecord* style, void* self) { barOf(self).changeStyle(style); }, this);
    for (const LineStyleRecord& style : lineStyles())
        lineStyleView_.addStyle(&style);
    lineWidthView_.setChangeProc(
        [](Fixed width, void* self) {
            // Rounds to whole units by counting halves: 1.5 is 3 halves and gives (3 + 1) / 2 = 2,
            // while 1.4 has 2 full halves and gives 3 / 2 = 1. keepStyle leaves each widget its
            // own line style.
            barOf(self).changeBorder({BorderStyle::keepStyle, (width / (fixedOne / 2) + 1) / 2});
        },
        this);
    lineWidthView_.setStyleView(lineStyleView_);
    borderColorView_.setStyleView(lineStyleView_);

    fontView_.rebuild();
    for (const std::int32_t size : Values::sizeList)
        if (size != IDS_TENANDHALF || IsUILanguageJapanese())
            AddComboPreset(sizeView_, MakeUIStringText(size).handle());
    SetComboChangeProc(
        sizeView_,
        [](void* self, HostText text) { barOf(self).changeSize(CAS::Text::fromTextHandle(text)); },
        this);
}

FormsPropertyBar::~FormsPropertyBar()
{
    // This runs before the members are destroyed, so the view wrappers still exist when the
    // container is released.
    container_.release();
}

void FormsPropertyBar::setSelection(ViewDoc view, std::vector<PDAnnot> widgets, Atom toolType)
{
    viewDocument_ = view;
    widgets_ = std::move(widgets);
    toolType_ = toolType;
    refresh();
}

bool FormsPropertyBar::hasSubject() const
{
    return !widgets_.empty() || IsFieldType(toolType_);
}

void FormsPropertyBar::refresh()
{
    // Widgets take precedence over the tool type. Without a document or subject, or when loading
    // fails, the views keep what they showed before.
    if (!viewDocument_ || !hasSubject()
        || !(widgets_.empty() ? values_.loadTypeDefaults(toolType_)
                              : values_.loadFromWidgets(viewDocument_, widgets_)))
        return;
    const Values::Agreement& agreed = values_.agreed;
    showColor(fillColorView_, values_.fillColor, agreed.fillColor);
    showColor(borderColorView_, values_.borderColor, agreed.borderColor);
    showColor(textColorView_, values_.text.fillColor, agreed.textColor);

    const bool hasBorder = values_.hasBorder();
    // The last argument is true where the widgets differ. Differing widths count only if all of
    // them have a border: two borderless widgets of widths 1 and 3 are shown as an agreed 0.
    lineWidthView_.setWeight(hasBorder ? fixedFromInt(values_.border.width) : 0,
        !agreed.hasBorder || (hasBorder && !agreed.borderWidth));
    // A style number beyond the table becomes null instead of an index past its end.
    lineStyleView_.setStyle(hasBorder && values_.border.style < lineStyles().size()
            ? &lineStyles()[values_.border.style]
            : nullptr,
        !agreed.hasBorder || (hasBorder && !agreed.borderStyle));

    // Both texts are const, yet they are filled through their handles: size is replaced if the
    // widgets differ, and shown receives what the combo holds now. The combo is written only if
    // the two are unequal.
    const CAS::Text size = Values::getSizeText(values_.text.fontSize), shown;
    if (!agreed.size)
        PeluViewUserInterface.getStringById(0, size.handle());
    GetComboText(sizeView_, shown.handle());
    if (shown.compare(size) != 0)
        SetComboText(sizeView_, size.handle());

    // The document goes first, so that the font is selected in the list that belongs to it.
    fontView_.setDocumentAndRefresh(objectsOf(viewDocument_));
    if (agreed.font)
        fontView_.selectFont(values_.text.font);
    else
        fontView_.selectBlankEntry();
    enableFontViews();
}

// A mark has no font to choose, and a signature no size. The first such field decides.
void FormsPropertyBar::enableFontViews()
{
    const auto hasMark
        = [](Atom type) { return type == "CheckBox"_atom || type == "RadioButton"_atom; };
    Atom type = widgets_.empty() ? toolType_ : Atom::none;
    // Without a mark or signature the loop runs to its end and both controls stay enabled. For a
    // text field, a signature and a check box it stops at the signature: the font can be chosen,
    // the size can't.
    for (const PDAnnot annotation : widgets_) {
        const CPDField* field
            = GetFieldFromAnnot(annotation, PeluView.getPDFDocument(viewDocument_));
        type = field ? field->getType() : Atom::none;
        if (hasMark(type) || type == "Sig"_atom)
            break;
    }
    fontView_.popup.setEnabled(!hasMark(type));
    SetComboState(sizeView_, type != "Sig"_atom);
}

// The bar and the tabs show the result when the host next asks for it.
void FormsPropertyBar::edit(
    std::span<const PDAnnot> widgets, const std::function<void(CWidget&)>& write)
{
    // Sent even when there are no widgets to write, so a changed tool default is announced as
    // well.
    PeluViewUserInterface.notifySelectionChanged(viewDocument_, "Authoring"_atom);
    RunWidgetEdits(
        viewDocument_, widgets, [&](PDAnnot, CPDField&, CWidget& widget) { write(widget); });
}

// defaultKey matters only without widgets and write only with them, so each caller must pass a
// pair that means the same property.
void FormsPropertyBar::changeColor(
    const char* defaultKey, ColorWriter write, const HostColor& picked)
{
    const ColorSpec color = FromHostColor(picked);
    if (widgets_.empty())
        StoreColorDefault(toolType_, defaultKey, color);
    edit(widgets_, [&](CWidget& widget) { write(widget, color); });
}

void FormsPropertyBar::changeBorder(const BorderStyle& border)
{
    if (widgets_.empty())
        StoreBorderDefault(toolType_, border);
    // Collects the widgets whose border can't be seen yet. They need a colour as well, or the new
    // width or style would have no visible effect.
    std::vector<PDAnnot> unseen = widgets_;
    std::erase_if(unseen, [&](PDAnnot annotation) {
        WidgetStyle style;
        ReadWidgetStyle(viewDocument_, annotation, style);
        return style.hasBorder();
    });
    // Black goes only to the borderless ones. With a bare widget and a red-framed one, the first
    // turns black and the second stays red, and both then get the new width or style.
    edit(unseen, [](CWidget& widget) { Values::writeBorderColor(widget, {ColorSpec::rgb}); });
    edit(widgets_, [&](CWidget& widget) { Values::writeBorderStyle(widget, border); });
}

void FormsPropertyBar::changeStyle(const LineStyleRecord* style)
{
    // A null style is the choice of no line. It removes the border by writing a colour without a
    // colour space, and leaves style and width alone.
    if (style)
        changeBorder({BorderStyleFromName(style->name), BorderStyle::keepWidth});
    else
        changeColor("BorderColor", Values::writeBorderColor, {noColorSpace});
}

void FormsPropertyBar::changeFont(std::int32_t entry)
{
    // Nothing is stored or written for an unlisted entry or one that can't be committed. The key
    // is read only after the commit has succeeded.
    if (fontView_.isUnlistedEntry(entry)
        || fontView_.commitEntry(entry, objectsOf(viewDocument_)) == Atom::none)
        return;
    const Atom font = fontView_.getEntryKey(entry);
    if (widgets_.empty())
        StoreTextFontDefault(toolType_, font);
    edit(widgets_, [&](CWidget& widget) { Values::writeFont(widget, font); });
}

void FormsPropertyBar::changeSize(const CAS::Text& typed)
{
    // The word for automatic size isn't numeric, so it is compared first. For other unusable text
    // refresh puts the current size back: "big" over a size of 300 becomes 300 again. Numbers
    // outside the range, such as 400, aren't refused here.
    if (typed.compare(MakeUIStringText(IDS_SIZE_AUTO)) != 0
        && (typed.isEmpty() || !CFieldPropertyPanel::isNumericText(typed)))
        return refresh();
    const Fixed size = Values::parseSizeText(typed);
    if (widgets_.empty())
        StoreTextSizeDefault(toolType_, size);
    edit(widgets_, [&](CWidget& widget) { Values::writeTextSize(widget, size); });
}
