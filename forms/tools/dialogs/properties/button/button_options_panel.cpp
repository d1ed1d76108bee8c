/*
 * Shows and edits the highlight, layout, captions and icons of the selected push buttons. Loading
 * takes the first widget's options as the ones to show and compares the others with them, and what
 * differs is shown blank or without a choice. Each edit goes through editButtons to all selected
 * buttons, after which onItemChanged loads everything again, so the items show what the widgets
 * really hold. Caption and icon belong to currentState_, which the state list sets. The preview
 * draws later, when the toolkit asks, and finds its widget again by id.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/toolkit_items.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/dialogs/properties/button/icon_place_dialog.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <array>

namespace {

// The values are indexes into the key tables, the captions and the icons, and positions in the
// state list. The order must stay the same in all of them.
enum State { normal, down, rollover, stateCount };
CachedAtom captionKeys[stateCount] = {{"CA"}, {"AC"}, {"RC"}};
CachedAtom iconKeys[stateCount] = {{"I"}, {"IX"}, {"RI"}};

// Positions in the highlight and layout lists that initItems fills. They must change together with
// the entries there.
constexpr std::uint32_t pushHighlight = 1, invertHighlight = 3;
constexpr std::uint32_t captionOnly = 0, iconOnly = 1;

// The initial values also stand for a selected widget that is no push button.
struct ButtonOptions {
    std::uint32_t highlightIndex = invertHighlight;
    std::uint32_t layout = captionOnly;
    std::array<FormString, stateCount> captions;
    std::array<CosObj, stateCount> icons{}; // null for none
    IconFit iconFit;
};

ButtonOptions readWidgetOptions(CWidget* widget)
{
    ButtonOptions options;
    auto* button = dynamic_cast<CButtonWidget*>(widget);
    if (!button)
        return options;
    options.highlightIndex = ButtonHighlightIndex(button->getHighlightMode());
    options.layout = button->getCaptionPosition();
    for (const State state : {normal, down, rollover}) {
        options.captions[state] = button->getMKString(captionKeys[state], FormString::pdfText);
        // A null object in the document becomes a null handle here, so that showState can test an
        // icon for its presence directly.
        if (CosObj icon = button->getIcon(iconKeys[state]); !IsNull(icon))
            options.icons[state] = icon;
    }
    options.iconFit = button->getIconFit();
    return options;
}

// Shows an icon of a widget. It asks for that when it draws: the document may have closed by then.
class CIconPreview : public BaseKWTItem {
public:
    explicit CIconPreview(DialogItem item)
        : BaseKWTItem(item, nullptr)
    {
        const CUITPicturePushButton picture{item};
        const KWTRect bounds = UITCORE.getItemBounds(item);
        UITCORE.setPictureFormat(
            picture, 1, bounds.right - bounds.left + 1, bounds.bottom - bounds.top + 1, 24);
        // The toolkit keeps this pointer for its callbacks, so the preview must live as long as
        // the item.
        UITCORE.setDrawProc(picture, hostCallback<drawProc>(), this);
    }

    void show(const CWidget* widget, Atom iconKey) // null for no icon
    {
        // Draws nothing yet. It only notes what to show, and the invalidated item leads to
        // drawProc later.
        widgetId_ = widget ? std::optional{widget->getWidgetId()} : std::nullopt;
        iconKey_ = iconKey;
        UITCORE.invalidateItem(item());
    }

private:
    static void drawProc(ItemEvent event)
    {
        const auto& preview = *static_cast<CIconPreview*>(UITCORE.getEventClientData(event));
        // The widget may be gone since show was called. An unknown id gives null, and the item
        // then stays empty.
        auto* button = dynamic_cast<CButtonWidget*>(
            preview.widgetId_ ? FindWidgetById(*preview.widgetId_) : nullptr);
        const DrawContext context = UITCORE.getEventPort(event);
        if (!button || !context)
            return;
        // An icon that cannot be read or drawn ends here and does not carry its error into the
        // toolkit's event loop.
        StopErrors([&] {
            if (CosObj icon = button->getIcon(preview.iconKey_); !IsNull(icon))
                PeluViewUserInterface.drawFormXObject(
                    context, icon, fit(icon, UITCORE.getEventRect(event)), 0, 0);
        });
    }

    // Right only in a square item.
    static DeviceRect fit(CosObj icon, KWTRect bounds)
    {
        DeviceRect rect{2, 2, bounds.right - bounds.left - 2, bounds.bottom - bounds.top - 2};
        const FixedRect box = GetFormXObjectBounds(icon);
        // An icon without area has no aspect. It gets the whole rectangle, which avoids a division
        // by zero.
        if (widthOf(box) == 0 || heightOf(box) == 0)
            return rect;
        const double aspect = static_cast<double>(widthOf(box)) / heightOf(box);
        const double width = rect.right - rect.left, height = rect.bottom - rect.top;
        // In an item of 100 by 100 the rectangle runs from 2 to 98, so it is 96 wide and high. An
        // icon of 200 by 100 has aspect 2 and counts as wide: dy = (96 - 48) / 2 = 24, and it is
        // drawn from 26 to 74 at full width.
        const bool isWide = aspect * height >= width;
        const auto dx = static_cast<std::int32_t>(isWide ? 0 : (width - aspect * width) / 2);
        const auto dy = static_cast<std::int32_t>(isWide ? (height - height / aspect) / 2 : 0);
        return {rect.left + dx, rect.top + dy, rect.right - dx, rect.bottom - dy};
    }

    std::optional<std::uint32_t> widgetId_;
    Atom iconKey_ = Atom::none;
};

class CPropsOptionsButton final : public CFieldPropertyPanel {
public:
    CPropsOptionsButton()
        : CFieldPropertyPanel({"PPOptionsButton", IDS_TAB_BUTTON, 7040, "PI_Forms_OptionsButton"})
    {
    }

private:
    // True where all selected widgets have the same value as the first. False means that no single
    // value can be shown.
    struct Agreement {
        bool highlight = true;
        bool layout = true;
        std::array<bool, stateCount> caption{true, true, true};
        std::array<bool, stateCount> icon{true, true, true};
    };

    void initItems() override;
    void loadFromWidgets() override;
    void onItemChanged(ItemId id) override;

    bool readOptionsFromWidgets();
    void showStateList();
    void showState();
    void editButtons(const std::function<void(CButtonWidget&)>& edit);
    void setHighlight(std::uint32_t index);
    void commitCaption();
    void chooseIcon();
    void setIcon(CosObj icon);
    void placeIcon();

    CIconPreview* iconPreview_ = nullptr; // goes with its item
    ButtonOptions options_; // of the first widget
    Agreement agreed_;
    // The state whose caption and icon are shown and edited. It outlasts a reload as long as the
    // buttons have more than the normal state.
    State currentState_ = normal;
};

void CPropsOptionsButton::initItems()
{
    // The positions are the values of highlightIndex and layout themselves, so entries cannot be
    // reordered or inserted freely.
    addListEntries("high"_id,
        {IDS_HIGHLIGHT_NONE, IDS_HIGHLIGHT_PUSH, IDS_HIGHLIGHT_OUTLINE, IDS_HIGHLIGHT_INVERT});
    addListEntries("layo"_id,
        {IDS_TEXT_ONLY, IDS_ICON_ONLY, IDS_ICON_OVER_TEXT, IDS_TEXT_OVER_ICON, IDS_ICON_THEN_TEXT,
            IDS_TEXT_THEN_ICON, IDS_TEXT_ON_ICON});
    const DialogItem sample = getItem("samp"_id), frame = getItem("clus"_id);
    UITCORE.setItemStyle(frame, 0);
    // The sample lies inside the frame with 2 units free on each side. It gets its final bounds
    // before the preview is made, because the preview sizes its picture by them.
    KWTRect bounds = UITCORE.getItemBounds(frame);
    bounds.top += 2;
    bounds.left += 2;
    bounds.bottom -= 2;
    bounds.right -= 2;
    UITCORE.setItemBounds(sample, bounds);
    iconPreview_ = new CIconPreview{sample};
    UITCORE.setItemEnabled(sample, false);
    trackItems({"high"_id, "shig"_id, "layo"_id, "slay"_id, "ilcl"_id, "stat"_id, "text"_id,
        "icon"_id, "clar"_id, "advn"_id});
}

bool CPropsOptionsButton::readOptionsFromWidgets()
{
    // Starts from full agreement, and each further widget can only take some away. A single widget
    // therefore agrees with itself in everything.
    agreed_ = {};
    return !tryHost([&] {
        options_ = readWidgetOptions(GetWidgetFromAnnot(widgets.front(), getDocument()));
        // Needs at least one widget. The icon fit is not compared: placeIcon settles differences
        // there member by member.
        for (const PDAnnot annotation : std::span{widgets}.subspan(1)) {
            const ButtonOptions other
                = readWidgetOptions(GetWidgetFromAnnot(annotation, getDocument()));
            agreed_.highlight &= other.highlightIndex == options_.highlightIndex;
            agreed_.layout &= other.layout == options_.layout;
            for (const State state : {normal, down, rollover}) {
                agreed_.caption[state] &= other.captions[state] == options_.captions[state];
                agreed_.icon[state] &= other.icons[state] == options_.icons[state];
            }
        }
    });
}

void CPropsOptionsButton::loadFromWidgets()
{
    if (!readOptionsFromWidgets())
        return;
    selectListEntry(
        "high"_id, static_cast<std::int32_t>(options_.highlightIndex), agreed_.highlight);
    selectListEntry("layo"_id, static_cast<std::int32_t>(options_.layout), agreed_.layout);
    // Comes before showState, since it may set currentState_ back to normal and showState reads
    // it.
    showStateList();
    showState();
}

// Only a button that is pushed in has other looks.
void CPropsOptionsButton::showStateList()
{
    // Buttons that differ in highlight offer only the normal state, even if the first one is
    // pushed in.
    const bool hasStates = agreed_.highlight && options_.highlightIndex == pushHighlight;
    // Built anew each time, as the list has one entry or three depending on the highlight.
    ClearListItem(getItem("stat"_id));
    addListEntries("stat"_id, {IDS_FACE_NORMAL});
    if (hasStates)
        addListEntries("stat"_id, {IDS_FACE_DOWN, IDS_FACE_ROLLOVER});
    else
        currentState_ = normal;
    selectListEntry("stat"_id, currentState_);
    enableItem("stat"_id, hasStates);
}

void CPropsOptionsButton::showState()
{
    // Something is hidden only if all buttons agree on a layout without it. If layouts differ,
    // nothing counts as hidden, but the items for editing caption and icon are disabled all the
    // same.
    const bool hidesCaption = agreed_.layout && options_.layout == iconOnly;
    const bool hidesIcon = agreed_.layout && options_.layout == captionOnly;
    enableItem("text"_id, agreed_.layout && !hidesCaption);
    enableItems({"icon"_id, "advn"_id}, agreed_.layout && !hidesIcon);
    // Clearing stays possible with differing layouts. It is enabled if the first button has an
    // icon in this state or if the icons differ, since then some button has one.
    enableItem(
        "clar"_id, !hidesIcon && (options_.icons[currentState_] || !agreed_.icon[currentState_]));

    const bool showsCaption = !hidesCaption && agreed_.caption[currentState_];
    setItemText("text"_id, showsCaption ? options_.captions[currentState_].toText() : CAS::Text{});
    UITCORE.selectItemText(getItem("text"_id));
    // Null empties the preview when the layout has no icon or the buttons have different ones.
    iconPreview_->show(!hidesIcon && agreed_.icon[currentState_]
            ? GetWidgetFromAnnot(widgets.front(), getDocument())
            : nullptr,
        iconKeys[currentState_]);
}

void CPropsOptionsButton::onItemChanged(ItemId id)
{
    switch (id) {
    case "high"_id:
        if (const auto index = takeListChoice(id))
            setHighlight(static_cast<std::uint32_t>(*index));
        break;
    case "layo"_id:
        // Acts on a new layout, or on the same one when the buttons differ, as the others then
        // still have to follow the first.
        if (const std::optional<std::uint32_t> layout = takeListChoice(id);
            layout && (!agreed_.layout || *layout != options_.layout))
            editButtons([&](CButtonWidget& button) { button.setCaptionPosition(*layout); });
        break;
    case "stat"_id:
        // A list without a choice gives a negative index. The state then stays, and the list is
        // set back to it.
        if (const std::int32_t state = getSelectedListIndex(id); state >= 0)
            currentState_ = static_cast<State>(state);
        selectListEntry(id, currentState_);
        // Returns without a reload, because choosing a state changes no widget.
        return showState();
    case "text"_id:
        commitCaption();
        break;
    case "icon"_id:
        chooseIcon();
        break;
    case "clar"_id:
        setIcon(Cos.getNullObject());
        break;
    case "advn"_id:
        placeIcon();
        break;
    default:
        return;
    }
    // Runs after cancelled dialogs and refused edits too, which puts the items back to what the
    // widgets have.
    loadFromWidgets();
}

void CPropsOptionsButton::editButtons(const std::function<void(CButtonWidget&)>& edit)
{
    // Skips widgets that are no push buttons and draws each button anew right after its edit.
    applyToWidgets([&](CPDField&, CWidget& widget) {
        if (auto* button = dynamic_cast<CButtonWidget*>(&widget)) {
            edit(*button);
            button->regenerateAppearance();
        }
    });
}

void CPropsOptionsButton::setHighlight(std::uint32_t index)
{
    if (agreed_.highlight && index == options_.highlightIndex)
        return;
    editButtons([&](CButtonWidget& button) {
        button.setHighlightMode(ButtonHighlightAtom(index));
        // Without the push highlight the tab offers no way to reach the down and rollover looks,
        // so they are removed here. Going back to push later starts with these two empty.
        if (index != pushHighlight)
            for (const State state : {down, rollover}) {
                button.setIcon(Cos.getNullObject(), iconKeys[state]);
                button.setMKString(captionKeys[state], {});
            }
    });
}

void CPropsOptionsButton::commitCaption()
{
    FormString caption = FormString::fromText(getItemText("text"_id).handle());
    caption.replace(FormString::plain("\\r"), FormString::plain(""));
    // Where captions differ the item was blank, so any text that is committed, even an empty one,
    // is written to all buttons.
    if (!agreed_.caption[currentState_] || caption != options_.captions[currentState_])
        editButtons([&](CButtonWidget& button) {
            button.setMKString(captionKeys[currentState_], caption);
        });
}

void CPropsOptionsButton::chooseIcon()
{
    // Picks from the same document that the buttons belong to. A cancelled dialog changes nothing.
    if (CosObj icon = nullptr; RunSelectAppearanceDialog(PDModel.getCosDoc(getDocument()), icon))
        setIcon(icon);
}

void CPropsOptionsButton::setIcon(CosObj icon)
{
    editButtons([&](CButtonWidget& button) { button.setIcon(icon, iconKeys[currentState_]); });
}

// Where the buttons differ, each keeps what the person has not touched.
void CPropsOptionsButton::placeIcon()
{
    // The first button's fit from before the dialog is the measure of what was touched. If only
    // the vertical position changes, each button gets the new one and keeps its own horizontal
    // position and scaling.
    const IconFit before = options_.iconFit;
    IconFit after = before;
    if (!RunIconPlaceDialog(after) || after == before)
        return;
    editButtons([&](CButtonWidget& button) {
        IconFit fit = button.getIconFit();
        // Takes a pointer to a member, so one comparison serves members of different types.
        const auto take = [&](auto member) {
            if (after.*member != before.*member)
                fit.*member = after.*member;
        };
        take(&IconFit::scaleWhen);
        take(&IconFit::scaleHow);
        take(&IconFit::horizontal);
        take(&IconFit::vertical);
        take(&IconFit::ignoresBorder);
        fit.members = IconFit{}.members;
        button.setIconFit(fit);
    });
}

}

std::unique_ptr<CFieldPropertyPanel> NewButtonOptionsPanel()
{
    return std::make_unique<CPropsOptionsButton>();
}
