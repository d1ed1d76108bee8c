/*
 * Builds a row of text formatting controls inside a host view and keeps them in step with the text
 * being edited. Constant tables describe the buttons, their drop-down menus and the menu choices,
 * and the constructor turns them into host views, buttons before menus because each menu is
 * attached to a button. update() remembers the view and pushes the selection's attributes into the
 * controls. User actions come back through static callbacks, which look the editing context up
 * again through that remembered view and write attributes to it. Without a rich text context
 * there, the callbacks change no text.
 */
#include "forms/fields/textedit/commands/format_toolbar.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/above/xfa_template.h"
#include "forms/fields/textedit/commands/list_type_dialog.h"
#include "forms/fields/textedit/commands/property_handler.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/menu_items.h"

namespace {

using Id = TextAttributeId;
using Value = TextAttributeValue;

// This is only a key into the button map and must not reach the attribute calls, so
// onButtonClicked handles it before its switch.
constexpr auto linkButton = static_cast<Id>(-1); // which stands for no attribute
// Shares the value column of choiceRows with list format codes, so it must differ from every
// numbering format offered there. onChoice tests for it before casting the value to ListFormat.
constexpr std::int8_t moreNumbering = 35;
constexpr char32_t arabicZero = 0x0660, persianZero = 0x06F0;

// Names an image in one of two places: the host's own icons or this program's resources. A default
// Icon has no name and stands for "no image of its own".
struct Icon {
    const char* name = nullptr;
    bool isTheHosts = false;

    HostImage load() const
    {
        return !name     ? nullptr
            : isTheHosts ? PeluViewUserInterface.getIconByName(name)
                         : GetResourceImage(name);
    }
};
constexpr Icon underlineIcon{"QV_TextUnderline_Sm_N.png", true};

// The look a button starts with. For attributes that also have choiceRows, showChoice may later
// replace the icon and tooltip.
struct ButtonRow {
    Id attribute;
    ItemId id;
    Icon icon;
    UIStringId label;
    UIStringId tooltip;
};
// Buttons are created in this order. Each attribute may appear once only: buttons_ is keyed by it,
// so a second row would overwrite the first button's entry and its view would no longer be
// released.
constexpr ButtonRow buttonRows[] = {
    {Id::bold, "tbld"_id, {"QV_TextBold_Sm_N.png", true}, IDS_BOLD, IDS_BOLD_TOOLTIP},
    {Id::italic, "titl"_id, {"QV_TextItalic_Sm_N.png", true}, IDS_ITALIC, IDS_ITALIC_TOOLTIP},
    {Id::underline, "tuln"_id, underlineIcon, IDS_UNDERLINE, IDS_UNDERLINE_TOOLTIP},
    {Id::lineThrough, "tstt"_id, {"QV_TextStrikeout_Sm_N.png", true}, IDS_STRIKETHROUGH,
        IDS_STRIKETHROUGH_TOOLTIP},
    {Id::superscript, "tsps"_id, {"QV_TextSuperscript_Sm_N.png", true}, IDS_SUPERSCRIPT,
        IDS_SUPERSCRIPT_TOOLTIP},
    {Id::subscript, "tsbs"_id, {"QV_TextSubscript_Sm_N.png", true}, IDS_SUBSCRIPT,
        IDS_SUBSCRIPT_TOOLTIP},
    {Id::paragraphDirection, "tprg"_id, {"QV_LRParagraph_Lg_N.png"}, IDS_LEFTTORIGHTPARADIRECTION,
        IDS_LEFTTORIGHTPARADIRECTION_TOOLTIP},
    {Id::runDirection, "ttlr"_id, {"QV_LRTextDirect_Lg_N.png"}, IDS_LEFTTORIGHTTEXTDIRECTION,
        IDS_LEFTTORIGHTTEXTDIRECTION_TOOLTIP},
    {Id::digits, "tarb"_id, {"C_ArabicIndic_Lg_N.png"}, IDS_ARABICINDICDIGITS,
        IDS_ARABICINDICDIGITS_TOOLTIP},
    {linkButton, "hlnk"_id, {"QV_Link_Lg_N.png"}, IDS_LINK, IDS_LINK_TOOLTIP},
    {Id::bulletedList, "unli"_id, {"QV_InsertBulletedList_Md_N.png"}, IDS_UNORDERED_LIST,
        IDS_UNORDERED_LIST_TOOLTIP},
    {Id::numberedList, "orli"_id, {"QV_InsertNumberedList_Md_N.png"}, IDS_ORDERED_LIST,
        IDS_ORDERED_LIST_TOOLTIP},
    {Id::decreaseIndent, "dein"_id, {"QV_IndentDecrease_Lg_N.png"}, IDS_DECREASE_INDENT,
        IDS_DECREASE_INDENT_TOOLTIP},
    {Id::increaseIndent, "inin"_id, {"QV_IndentIncrease_Lg_N.png"}, IDS_INCREASE_INDENT,
        IDS_INCREASE_INDENT_TOOLTIP},
};

// An attribute listed here gets a drop-down menu on its button, so it needs a row in buttonRows as
// well, and rows in choiceRows to fill the menu.
constexpr std::pair<Id, const char*> menuTitles[] = {{Id::underline, "Underline"},
    {Id::paragraphDirection, "Text Direction"}, {Id::runDirection, "Text Direction"},
    {Id::bulletedList, "UnorderedList"}, {Id::numberedList, "OrderedList"}};

// One menu item, and also the button face that goes with it. The value is an attribute code,
// except for the two list attributes, where it is a list style or moreNumbering.
struct ChoiceRow {
    Id attribute;
    std::int8_t value;
    const char* name;
    UIStringId title;
    Icon icon; // also the button's, while the selection has the value
    std::optional<UIStringId> tooltip; // the same
};
// Narrows a list format to the one-byte type that ChoiceRow stores, so that list styles and
// attribute codes fit the same column.
constexpr std::int8_t code(ListFormat format)
{
    return static_cast<std::int8_t>(format);
}
// Items are added to their menu in table order. A row without an icon or tooltip leaves that part
// of the button as it was: choosing the neutral run direction changes the tooltip but keeps the
// arrow already shown.
constexpr ChoiceRow choiceRows[] = {
    {Id::underline, Value::noLine, "PeluForm:No Underline", IDS_TEXTPANEL_NOUNDER},
    {Id::underline, Value::singleLine, "PeluForm:Underline", IDS_TEXTPANEL_UNDER, underlineIcon},
    {Id::underline, Value::doubleLine, "PeluForm:Double Underline", IDS_TEXTPANEL_DOUBLEUNDER,
        {"C_TextUnderDouble_Md_N.png"}},
    {Id::underline, Value::singleWords, "PeluForm:Word Underline", IDS_TEXTPANEL_WORDUNDER,
        {"C_TextUnderWord_Md_N.png"}},
    {Id::underline, Value::doubleWords, "PeluForm:Word Double Underline", IDS_TEXTPANEL_WORDDBUNDER,
        {"C_TextUnderDWord_Md_N.png"}},
    {Id::paragraphDirection, Value::leftToRight, "PeluForm:Left to right paragraphs",
        IDS_LEFTTORIGHTPARADIRECTION, {"QV_LRParagraph_Lg_N.png"},
        IDS_LEFTTORIGHTPARADIRECTION_TOOLTIP},
    {Id::paragraphDirection, Value::rightToLeft, "PeluForm:Right to left paragraphs",
        IDS_RIGHTTOLEFTPARADIRECTION, {"QV_RLParagraph_Lg_N.png"},
        IDS_RIGHTTOLEFTPARADIRECTION_TOOLTIP},
    {Id::runDirection, Value::neutral, "PeluForm:Auto", IDS_AUTOTEXTDIRECTION, {},
        IDS_AUTOTEXTDIRECTION_TOOLTIP},
    {Id::runDirection, Value::leftToRight, "PeluForm:Left to right text",
        IDS_LEFTTORIGHTTEXTDIRECTION, {"QV_LRTextDirect_Lg_N.png"},
        IDS_LEFTTORIGHTTEXTDIRECTION_TOOLTIP},
    {Id::runDirection, Value::rightToLeft, "PeluForm:Right to left text",
        IDS_RIGHTTOLEFTTEXTDIRECTION, {"QV_RLTextDirect_Lg_N.png"},
        IDS_RIGHTTOLEFTTEXTDIRECTION_TOOLTIP},
    {Id::bulletedList, code(ListFormat::disc), "PeluForm:", IDS_TEXTPANEL_DISC},
    {Id::bulletedList, code(ListFormat::circle), "PeluForm:", IDS_TEXTPANEL_CIRCLE},
    {Id::bulletedList, code(ListFormat::square), "PeluForm:", IDS_TEXTPANEL_SQUARE},
    {Id::numberedList, code(ListFormat::decimal), "PeluForm:Number", IDS_TEXTPANEL_NUMBER},
    {Id::numberedList, code(ListFormat::lowerRoman), "PeluForm:", IDS_TEXTPANEL_ROMAN_LOWER},
    {Id::numberedList, code(ListFormat::upperRoman), "PeluForm:", IDS_TEXTPANEL_ROMAN_UPPER},
    {Id::numberedList, code(ListFormat::lowerAlpha), "PeluForm:", IDS_TEXTPANEL_ALPHABET_LOWER},
    {Id::numberedList, code(ListFormat::upperAlpha), "PeluForm:", IDS_TEXTPANEL_ALPHABET_UPPER},
    {Id::numberedList, moreNumbering, "PeluForm:", IDS_TEXTPANEL_MORE},
};

// Returns an owned string, so a caller may pass c_str() straight to a host call, but must not keep
// that pointer beyond the statement.
std::string uiBytes(UIStringId id)
{
    return MakeUIStringText(id).getBytesCopy(CAS::TextFormat::userInterface);
}

// An attribute that cannot be read gives the same result as one holding the default value. Code
// that must tell the two apart calls ReadAttribute itself.
Value readOrZeros(PLTSInteractiveContext& context, Id attribute)
{
    return ReadAttribute(context, attribute).value_or(Value{});
}

bool hasArabicDigits(PLTSInteractiveContext& context)
{
    return context.allowsNativeDigits()
        && (context.getNativeDigitZero() == arabicZero
            || context.getNativeDigitZero() == persianZero);
}

// Host callback without data of its own, so it asks about the active view and not the one the
// toolbar last saw. A missing context counts as unavailable.
bool arabicDigitsAvailable(void*)
{
    PLTSInteractiveContext* context = FindActiveTextContext(PeluView.getActiveViewDoc());
    return context && hasArabicDigits(*context);
}

bool directionAvailable(void*)
{
    PLTSInteractiveContext* context = FindActiveTextContext(PeluView.getActiveViewDoc());
    return context && context->allowsTextDirection();
}

}

// The address of this object goes to the host as callback data here and in the functions called,
// so the toolbar must stay at one address for its whole life.
TextFormatToolbar::TextFormatToolbar(HostView root)
    : textColour_(CAVColorSelectView::create(root, 3, "tcsl"_id))
    , alignment_(CAVTextAlignSelectView::create(root, "ttal"_id))
    , fontName_(root, typefaceListFlags, nullptr, onFontChosen, this, "fnpp"_id)
    , fontSize_(root, "fste"_id, "fspb"_id, true)
{
    constexpr std::int32_t ofText = 3;
    textColour_.setColorKind(ofText);
    textColour_.setChangeProc(onColourChanged, this);
    textColour_.setVisible(true);
    alignment_.setChangeProc(onAlignmentChanged, this);
    for (const UIStringId size : offeredFontSizes)
        AddComboPreset(fontSize_, MakeUIStringText(size).handle());
    SetComboChangeProc(fontSize_, onSizeEntered, this);
    addButtons(root);
    addMenus();
}

TextFormatToolbar::~TextFormatToolbar()
{
    // A refresh may still be queued by onFontChosen with this object as its data. It has to be
    // cancelled before the object goes, or it would run on a destroyed toolbar.
    PeluViewUserInterface.cancelDeferredCall(hostCallback<refreshLater>(), this);
    textColour_.release();
    alignment_.release();
    for (auto& [attribute, each] : buttons_)
        each.view.release();
}

void TextFormatToolbar::addButtons(HostView root)
{
    for (const ButtonRow& row : buttonRows) {
        // The reference into buttons_ becomes the click callback's data below, so the map's
        // entries must not move when later buttons are added.
        Button& added = buttons_[row.attribute] = {this, row.attribute,
            CAVPropertyButtonView{CAVPropertyButtonView::create(root, row.id)}};
        added.view.setIcon(row.icon.load());
        added.view.setClickProc(onButtonClicked, &added);
        added.view.setLabel(uiBytes(row.label).c_str());
        added.view.setTooltip(uiBytes(row.tooltip).c_str());
        added.view.show(true);
    }
    button(Id::digits).setNotifyProc(arabicDigitsAvailable, nullptr);
    button(Id::paragraphDirection).setNotifyProc(directionAvailable, nullptr);
    button(Id::runDirection).setNotifyProc(directionAvailable, nullptr);
}

void TextFormatToolbar::addMenus()
{
    constexpr std::int32_t atTheEnd = 9999;
    for (const auto& [attribute, title] : menuTitles) {
        const Menu menu = PeluView.newMenu(CAS::Text::fromBytes(title).handle(),
            (std::string{"PeluForm:"} + title).c_str(), extensionID);
        // Gives up this function's hold on the menu at the end of each pass, which is after
        // setMenu has handed it to the button.
        const AtEnd release([&] { PeluView.releaseMenu(menu); });
        for (const ChoiceRow& row : choiceRows) {
            if (row.attribute != attribute)
                continue;
            // The item keeps the address of its element in choices_, which onChoice and
            // isChoiceMarked read later. That container must therefore not move its elements as it
            // grows, and they must outlive the menu items.
            AddMenuItemFromDescription(menu,
                {.titleId = row.title,
                    .name = row.name,
                    .icon = row.icon.load(),
                    .position = atTheEnd,
                    .clientData
                    = &choices_.emplace_back(ToolbarMenuChoice{this, attribute, row.value}),
                    .execute = onChoice,
                    .marked = isChoiceMarked});
        }
        button(attribute).setMenu(menu);
    }
}

// Stricter than the availability callbacks above: a context that does not allow rich text is
// treated as none. It looks in the view given to the latest update().
PLTSInteractiveContext* TextFormatToolbar::findContext() const
{
    PLTSInteractiveContext* context = FindActiveTextContext(view_);
    return context && context->allowsRichText() ? context : nullptr;
}

void TextFormatToolbar::onButtonClicked(void* data)
{
    TextFormatToolbar& toolbar = *static_cast<Button*>(data)->toolbar;
    const Id attribute = static_cast<Button*>(data)->attribute;
    PLTSInteractiveContext* context = toolbar.findContext();
    if (!context)
        return;
    if (attribute == linkButton)
        return ShowLinkPage(toolbar.view_);
    switch (attribute) {
    // A click on the button itself writes left to right, whatever face it shows. The other
    // directions are reached through the menu.
    case Id::paragraphDirection:
    case Id::runDirection:
        return context->setAttribute(attribute, {.code = Value::leftToRight});
    // Switches between the native digits and the European ones. With a native zero of U+0660, a
    // selection already using U+0660 goes to '0'; one using '0', or with no readable value, goes
    // to U+0660.
    case Id::digits: {
        const char32_t native = context->getNativeDigitZero();
        const bool isNative = readOrZeros(*context, attribute).digitZero == native;
        return context->setAttribute(attribute, {.digitZero = isNative ? U'0' : native});
    }
    case Id::bulletedList:
        return toolbar.setBulletStyle(ListFormat::disc, true);
    case Id::numberedList:
        return toolbar.setOrderedListStyle(ListFormat::decimal, 1, false, false, true);
    // An indent change is written with the selection's bulleted list value, or a default value if
    // there is none, under the indent attribute.
    case Id::decreaseIndent:
    case Id::increaseIndent:
        return context->setAttribute(attribute, readOrZeros(*context, Id::bulletedList));
    default:
        return ToggleAttribute(*context, attribute);
    }
}

// The three fields are copied out of the menu item's data. Picking a list style passes false for
// keepCurrentStyle, so the choice replaces the style in the text, while a click on the list button
// keeps it.
void TextFormatToolbar::onChoice(void* data)
{
    const auto [toolbar, attribute, value] = *static_cast<ToolbarMenuChoice*>(data);
    PLTSInteractiveContext* context = toolbar->findContext();
    if (!context)
        return;
    if (attribute == Id::bulletedList)
        return toolbar->setBulletStyle(static_cast<ListFormat>(value), false);
    // Must come before the general numbering case, which would write 35 into the text as a list
    // style.
    if (attribute == Id::numberedList && value == moreNumbering)
        return toolbar->runListTypeDialog();
    if (attribute == Id::numberedList)
        return toolbar->setOrderedListStyle(static_cast<ListFormat>(value), 1, false, false, false);
    context->setAttribute(attribute, {.code = value});
    // Changes the button's face at once, without waiting for the next update().
    toolbar->showChoice(attribute, value);
}

bool TextFormatToolbar::isChoiceMarked(void* data)
{
    const auto [toolbar, attribute, value] = *static_cast<ToolbarMenuChoice*>(data);
    PLTSInteractiveContext* context = toolbar->findContext();
    // Everything but the lists is settled here: no context means unmarked, other attributes
    // compare their code. Lists go on, because their choice is held in the style field.
    if (!context || (attribute != Id::bulletedList && attribute != Id::numberedList))
        return context && HasAttributeCode(*context, attribute, value);
    const auto list = ReadAttribute(*context, attribute);
    return list && list->list.style == static_cast<std::uint32_t>(value);
}

// Needs a rich text context and does not test for one; both callers have just found it.
void TextFormatToolbar::setBulletStyle(ListFormat style, bool keepCurrentStyle)
{
    PLTSInteractiveContext& context = *findContext();
    Value value;
    // The read comes first in the condition because it must happen even when the style is to be
    // replaced: the list's other fields then go back unchanged. With circle in the text, a button
    // click writes circle again, while choosing square replaces only the style.
    if (!context.getAttribute(Id::bulletedList, value) || !keepCurrentStyle)
        value.list.style = static_cast<std::uint32_t>(style);
    context.setAttribute(Id::bulletedList, value);
}

void TextFormatToolbar::setOrderedListStyle(
    ListFormat style, std::int32_t start, bool continues, bool force, bool keepCurrentStyle)
{
    PLTSInteractiveContext* context = findContext();
    if (!context)
        return;
    Value value;
    // Unlike the bullet case, this replaces the whole list value, so the continues argument counts
    // only here. Start and force are taken from the arguments either way: a button click on an
    // upperRoman list starting at 4 writes upperRoman starting at 1.
    if (!context->getAttribute(Id::numberedList, value) || !keepCurrentStyle)
        value.list = {.style = static_cast<std::uint32_t>(style), .continues = continues};
    value.list.start = start;
    value.list.force = force;
    context->setAttribute(Id::numberedList, value);
}

void TextFormatToolbar::runListTypeDialog()
{
    // What the dialog opens with when the selection has no readable numbered list: lower-case
    // letters from 1. The caller has already made sure of the context dereferenced below.
    const Value usual{.list = {.style = code(ListFormat::lowerAlpha), .start = 1}};
    const Value::List list = ReadAttribute(*findContext(), Id::numberedList).value_or(usual).list;
    RunListTypeSelectionDialog(
        *this, static_cast<ListFormat>(list.style), list.start, list.continues);
}

void TextFormatToolbar::onColourChanged(const HostColor& color, void* toolbar)
{
    if (PLTSInteractiveContext* context = static_cast<TextFormatToolbar*>(toolbar)->findContext())
        WriteTextColor(*context, color);
}

void TextFormatToolbar::onAlignmentChanged(std::int32_t alignment, void* toolbar)
{
    PLTSInteractiveContext* context = static_cast<TextFormatToolbar*>(toolbar)->findContext();
    // Values outside the range from left to justify are dropped, so a control state that means no
    // alignment is not written to the text.
    if (context && alignment >= Value::left && alignment <= Value::justify)
        context->setAttribute(Id::alignment, {.measured = {static_cast<std::int8_t>(alignment)}});
}

void TextFormatToolbar::onFontChosen(void* data, std::int32_t entry)
{
    auto& toolbar = *static_cast<TextFormatToolbar*>(data);
    if (PLTSInteractiveContext* context = toolbar.findContext())
        WriteTypeface(*context, toolbar.fontName_.getEntryKey(entry));
    // Cancelling first keeps at most one refresh queued however often a font is picked. It is
    // queued even when nothing was written, so that the font box returns to what the text really
    // has. The destructor cancels with the same callback and data.
    PeluViewUserInterface.cancelDeferredCall(hostCallback<refreshLater>(), data);
    PeluViewUserInterface.scheduleCallback(hostCallback<refreshLater>(), data, 0);
}

void TextFormatToolbar::onSizeEntered(void* data, HostText text)
{
    auto& toolbar = *static_cast<TextFormatToolbar*>(data);
    PLTSInteractiveContext* context = toolbar.findContext();
    if (!context)
        return;
    // Zero marks an entry that gives no usable size, and the last known size is put back in the
    // box. Otherwise the text is written only on a change: with 12 shown, entering 12 does
    // nothing, while 14 is remembered and set.
    const double size = ParseFontSize(CAS::Text::fromTextHandle(text));
    if (size == 0)
        SetComboText(toolbar.fontSize_, FormatFontSize(toolbar.fontSizeShown_).handle());
    else if (size != std::exchange(toolbar.fontSizeShown_, size))
        context->setAttribute(Id::size, {.size = size});
}

// The edit may have ended or changed since the call was queued, so the context is looked up again
// and the refresh is skipped if there is none.
void TextFormatToolbar::refreshLater(void* data)
{
    auto& toolbar = *static_cast<TextFormatToolbar*>(data);
    if (PLTSInteractiveContext* context = toolbar.findContext())
        toolbar.update(toolbar.view_, *context);
}

void TextFormatToolbar::update(ViewDoc view, PLTSInteractiveContext& context)
{
    // Set before the rest, because updateLists reads view_ for the document, and later callbacks
    // find their context through it.
    view_ = view;
    updateFont(context);
    updateStyles(context);
    updateWritingSystem(context);
    button(linkButton)
        .setEnabled(context.allowsLinks()
            && context.getContentKind() == PLTSInteractiveContext::richContent);
    updateLists(context);
}

void TextFormatToolbar::updateFont(PLTSInteractiveContext& context)
{
    // The font list is built on the first update and not in the constructor, with the host told
    // that a long operation is running. The flag is set before the work, so the list is not
    // rebuilt here again.
    if (!std::exchange(isFontListFilled_, true)) {
        PeluView.setLongOperation(true, 0);
        const AtEnd done([] { PeluView.setLongOperation(false, 0); });
        fontName_.rebuild();
    }
    // Swaps in the new document while comparing with the old one, so the font list is refreshed
    // only when the edit moves to another document.
    if (const CosDoc document = context.getCosDocument();
        document != std::exchange(fontDocument_, document))
        fontName_.setDocumentAndRefresh(document);
    // Without a typeface to show, the box is cleared instead of keeping the previous selection's
    // font. One typeface is looked up in the list under a different name from the one the text
    // gives.
    if (const Atom typeface = ReadTypeface(context); typeface == Atom::none)
        fontName_.clearSelection();
    else
        fontName_.selectFont(typeface == "ITC Zapf Dingbats"_atom ? "ZapfDingbats"_atom : typeface);

    // onSizeEntered compares against this and restores it after an unusable entry, so it must
    // follow the selection even when the box's text needs no change.
    fontSizeShown_ = ReadFontSize(context);
    const CAS::Text size = FormatFontSize(fontSizeShown_), shown;
    GetComboText(fontSize_, shown.handle());
    // The box is rewritten only when its text differs, so an update that finds the same size
    // leaves it alone.
    if (size.compare(shown) != 0)
        SetComboText(fontSize_, size.handle());
}

void TextFormatToolbar::updateStyles(PLTSInteractiveContext& context)
{
    for (const Id style : {Id::bold, Id::italic, Id::underline, Id::superscript, Id::subscript})
        button(style).setValue(IsAttributeOn(context, style));
    button(Id::lineThrough).setValue(HasAttributeCode(context, Id::lineThrough, 1));
    // With no underline the button shows the single line face. Moving from double-underlined to
    // plain text gives code 0, and without this substitution the double underline icon would stay,
    // as no row for that state has an icon.
    const std::int8_t underline = readOrZeros(context, Id::underline).code;
    showChoice(Id::underline, underline ? underline : std::int8_t{Value::singleLine});

    const std::optional<HostColor> color = ReadTextColor(context);
    // A null pointer tells the control that there is no colour to show. Otherwise it points to a
    // local value that lasts only until this function returns.
    textColour_.setColour(color ? &*color : nullptr);

    constexpr std::int32_t noAlignment = 4;
    const auto alignment = ReadAttribute(context, Id::alignment);
    alignment_.setEnabled(context.getContentKind() != PLTSInteractiveContext::unalignedContent);
    // An unreadable alignment, or a code beyond justify, becomes 4, which stands for no alignment
    // in the control.
    alignment_.setValue(
        alignment && alignment->code <= Value::justify ? alignment->code : noAlignment);
}

void TextFormatToolbar::updateWritingSystem(PLTSInteractiveContext& context)
{
    for (const Id attribute : {Id::runDirection, Id::paragraphDirection}) {
        const std::int8_t direction = readOrZeros(context, attribute).code;
        button(attribute).setEnabled(context.allowsTextDirection());
        // Pressed means that a direction is set, either one; the icon tells which. Neutral text
        // leaves the button up with the left to right face.
        button(attribute).setValue(context.allowsTextDirection() && direction != Value::neutral);
        showChoice(
            attribute, direction == Value::rightToLeft ? Value::rightToLeft : Value::leftToRight);
    }
    button(Id::digits).setEnabled(hasArabicDigits(context));
    button(Id::digits).setValue(readOrZeros(context, Id::digits).digitZero == arabicZero);
}

void TextFormatToolbar::updateLists(PLTSInteractiveContext& context)
{
    constexpr int lastVersionWithoutLists = 32;
    XFATemplateModelImpl* model = GetXFATemplateModel(PeluView.getPDFDocument(view_));
    // Lists need a form template with a version of 33 or more. Without a template model, or with
    // version 32, the four buttons are disabled and shown as off.
    const bool hasLists = model && static_cast<int>(model->getVersion()) > lastVersionWithoutLists;
    for (const Id attribute :
        {Id::bulletedList, Id::numberedList, Id::decreaseIndent, Id::increaseIndent}) {
        // The attribute is not even read when lists are unsupported. A list value whose style is
        // none counts as off, just like a missing one.
        const auto list = hasLists ? ReadAttribute(context, attribute) : std::nullopt;
        button(attribute).setEnabled(hasLists);
        button(attribute).setValue(
            list && static_cast<ListFormat>(list->list.style) != ListFormat::none);
    }
}

// Gives a button the face of one choice. A pair with no row changes nothing, and icon and tooltip
// are applied separately, so a row may supply just one of them.
void TextFormatToolbar::showChoice(Id attribute, std::int8_t value)
{
    for (const ChoiceRow& row : choiceRows) {
        if (row.attribute != attribute || row.value != value)
            continue;
        if (row.icon.name)
            button(attribute).setIcon(row.icon.load());
        if (row.tooltip)
            button(attribute).setTooltip(uiBytes(*row.tooltip).c_str());
    }
}
