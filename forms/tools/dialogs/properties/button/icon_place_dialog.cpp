/*
 * Lets a person choose when and how an icon is scaled and where it sits in its button, with a
 * small preview. initItems fills the pop-ups and sliders from the caller's IconFit, notify keeps
 * the enabling and the preview in step with them, and validate alone writes back. The pop-ups are
 * tied to atoms by position in two tables. Sliders count in whole percents while IconFit holds
 * 16.16 fractions, so a value is converted back just when its slider has moved.
 */
#include "forms/tools/dialogs/properties/button/icon_place_dialog.h"

#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

namespace {

constexpr const char* prefsSection = "IconPlace";
// The size of the icon item, which placeIcon subtracts to keep the icon within the button.
constexpr std::int32_t iconWidth = 76, iconHeight = 75;

// In the order of their pop-ups.
CachedAtom scaleWhenNames[] = {{"A"}, {"N"}, {"B"}, {"S"}};
CachedAtom scaleHowNames[] = {{"P"}, {"A"}};
// Positions in the tables above, which have to change with them. The atom "A" stands in both
// tables, at 0 in the first and at 1 in the second.
constexpr std::int32_t always = 0, never = 1, anamorphic = 1;

// Needs as many titles as names, in the same order, since the loop counts the names and indexes
// the titles with the same number.
void fillPopup(DialogItem popup, std::span<CachedAtom> names,
    std::initializer_list<std::int32_t> titles, Atom chosen)
{
    // The first entry is added as selected whatever was chosen, so a name that isn't in the table
    // still leaves the pop-up with a choice.
    for (std::size_t i = 0; i < names.size(); ++i)
        AddListEntryFromResource(popup, titles.begin()[i], i == 0 || names[i] == chosen);
}

// The painters get the size of their picture.
using Painter = void (*)(DrawContext context, std::int32_t width, std::int32_t height);

// A frame with a second line just inside its right and bottom edges. paintIcon starts from the
// same drawing.
void paintButton(DrawContext context, std::int32_t width, std::int32_t height)
{
    PeluViewUserInterface.frameRect(context, {0, 0, width, height});
    PeluViewUserInterface.drawLine(context, width - 2, 0, width - 2, height - 2, 1);
    PeluViewUserInterface.drawLine(context, 0, height - 2, width - 2, height - 2, 1);
}

void paintIcon(DrawContext context, std::int32_t width, std::int32_t height)
{
    constexpr std::int32_t dialogFontSize = -13;
    paintButton(context, width, height);
    // The word is not measured: 12 and 8 are fixed distances left of and above the middle.
    const CAS::Text word = MakeUIStringTextByKey("$$$/Dialogs/IconPlace/Icon");
    PeluViewUserInterface.drawText(context, word.handle(),
        PeluViewUserInterface.getUIFont(dialogFontSize, 0), (width - 2) / 2 - 12,
        (height - 2) / 2 - 8);
}

void paintHorizontalTicks(DrawContext context, std::int32_t width, std::int32_t)
{
    // Eleven ticks for ten steps. The step is a whole number: a width of 104 gives steps of 10 and
    // the last tick at 100.
    for (std::int32_t k = 0; k <= 10; ++k)
        PeluViewUserInterface.drawLine(context, k * (width / 10), 0, k * (width / 10), 4, 1);
}

void paintVerticalTicks(DrawContext context, std::int32_t, std::int32_t height)
{
    for (std::int32_t k = 0; k <= 10; ++k)
        PeluViewUserInterface.drawLine(context, 0, k * (height / 10), 4, k * (height / 10), 1);
}

// The draw procedure is registered without data of its own, so each painter gets its own instance
// as callback.
template <Painter paint> void paintInBlack(ItemEvent event)
{
    const DrawContext context = UITCORE.getEventPort(event);
    if (!context)
        return;
    const HostColor black{1};
    const KWTRect picture = UITCORE.getEventRect(event);
    PeluViewUserInterface.setDrawColors(context, black, black);
    paint(context, picture.right - picture.left - 1, picture.bottom - picture.top - 1);
}

// The format is given in scaled pixels: bounds with right - left = 75 count as 76, and at a scale
// of 1.5 make a picture 114 wide.
template <Painter paint> void setUpPicture(DialogItem item)
{
    const KWTRect bounds = UITCORE.getItemBounds(item);
    const double scale = PeluViewUserInterface.getScaleFactor();
    UITCORE.setPictureFormat(item, 1,
        static_cast<std::int32_t>((bounds.right - bounds.left + 1) * scale),
        static_cast<std::int32_t>((bounds.bottom - bounds.top + 1) * scale), 24);
    UITCORE.setDrawProc(item, hostCallback<paintInBlack<paint>>(), nullptr);
    UITCORE.setPictureImage(item, nullptr);
    UITCORE.invalidateItem(item);
}

// Rounds to the nearest percent, as 0x8000 is half of a 16.16 unit: 32868 * 100 + 32768 = 3319568,
// shifted by 16 gives 50. Clamping first keeps the result within the slider's range and the
// product within 32 bits, at most 6553600 before rounding.
std::int32_t toPercent(Fixed fraction)
{
    return (std::clamp(fraction, 0, fixedOne) * 100 + 0x8000) >> 16;
}

// Shortens the slider by 4 at both ends of its direction. This starts from the current bounds, so
// a second call on the same item would shorten it again.
void setUpSlider(DialogItem slider, Fixed fraction, bool vertical)
{
    UITCORE.setItemMinIntValue(slider, 0);
    UITCORE.setItemMaxIntValue(slider, 100);
    UITCORE.setItemIntValue(slider, toPercent(fraction));
    KWTRect bounds = UITCORE.getItemBounds(slider);
    (vertical ? bounds.top : bounds.left) += 4;
    (vertical ? bounds.bottom : bounds.right) -= 4;
    UITCORE.setItemBounds(slider, bounds);
}

class CIconPlaceKWTDialog : public CPeluKWTDialog {
public:
    explicit CIconPlaceKWTDialog(IconFit& fit)
        : fit_(fit)
    {
    }

    void initItems() override;
    void notify(Notifier notifier) override;
    bool validate() override;
    void onDestroy() override { }
    KWTRect getSavedBounds() override { return LoadDialogPosition(prefsSection); }
    void saveBounds(KWTRect bounds) override { StoreDialogPosition(prefsSection, bounds); }

private:
    // No selection gives -1, which is raised to 0 because the result indexes the atom tables.
    std::int32_t choiceOf(ItemId popup) const
    {
        return std::max(GetSelectedListEntryIndex(item(popup)), 0);
    }
    std::int32_t percentOf(ItemId slider) const { return UITCORE.getItemIntValue(item(slider)); }
    void updateEnabling();
    void placeIcon();

    // Belongs to the caller and must outlive the dialog.
    IconFit& fit_;
};

void CIconPlaceKWTDialog::initItems()
{
    SetItemTextFromResource(item("txt1"_id), IDS_SELECT_ICON_MSG);
    fillPopup(item("wpop"_id), scaleWhenNames,
        {IDS_SCALEWHEN_ALWAYS, IDS_SCALEWHEN_NEVER, IDS_SCALEWHEN_TOOBIG, IDS_SCALEWHEN_TOOSMALL},
        fit_.scaleWhen);
    fillPopup(item("hpop"_id), scaleHowNames, {IDS_SCALING_PROPORTIONAL, IDS_SCALING_ANAMORPHIC},
        fit_.scaleHow);
    UITCORE.setItemBooleanValue(item("fitb"_id), fit_.ignoresBorder);
    setUpPicture<paintButton>(item("butt"_id));
    setUpPicture<paintIcon>(item("icon"_id));
    setUpSlider(item("widt"_id), fit_.horizontal, false);
    setUpSlider(item("heig"_id), fit_.vertical, true);
    setUpPicture<paintHorizontalTicks>(item("tckw"_id));
    setUpPicture<paintVerticalTicks>(item("tckh"_id));
    // These two read the pop-ups and sliders, so they come after those have been filled.
    updateEnabling();
    placeIcon();
}

void CIconPlaceKWTDialog::updateEnabling()
{
    UITCORE.setItemEnabled(item("hpop"_id), choiceOf("wpop"_id) != never);
    // An icon that is always stretched to the button leaves no room to place it in. With "never"
    // the second pop-up is greyed and its choice ignored here, so the placement stays available.
    const bool fillsButton = choiceOf("wpop"_id) == always && choiceOf("hpop"_id) == anamorphic;
    for (const ItemId id : {"text"_id, "widt"_id, "heig"_id, "fitb"_id})
        UITCORE.setItemEnabled(item(id), !fillsButton);
}

void CIconPlaceKWTDialog::placeIcon()
{
    const std::int32_t x = percentOf("widt"_id), y = percentOf("heig"_id);
    const KWTRect button = UITCORE.getItemBounds(item("butt"_id));
    // Shares out the room that the icon leaves. A button from 10 to 210 leaves 200 - 76 = 124, so
    // 50 percent puts the left edge at 10 + 62 = 72. The height is counted from below while the
    // dialog counts downwards, hence 100 - y: at 0 the icon stands at the bottom.
    UITCORE.moveItem(item("icon"_id),
        button.left + (button.right - iconWidth - button.left) * x / 100,
        button.top + (button.bottom - iconHeight - button.top) * (100 - y) / 100);
    UITCORE.invalidateItem(item("icon"_id));
    UITCORE.invalidateItem(item("butt"_id));
    SetItemTextFromText(
        item("text"_id), CAS::Text::fromBytes(FormatString("(%d, %d)", x, y).c_str()).handle());
}

// The sliders tell while they are dragged, too.
void CIconPlaceKWTDialog::notify(Notifier notifier)
{
    CPeluKWTDialog::notify(notifier);
    switch (UITCORE.getItemId(UITCORE.getNotifierItem(notifier))) {
    case "rese"_id:
        UITCORE.setItemIntValue(item("widt"_id), 50);
        UITCORE.setItemIntValue(item("heig"_id), 50);
        return placeIcon();
    case "wpop"_id:
    case "hpop"_id:
        updateEnabling();
        return placeIcon();
    case "widt"_id:
    case "heig"_id:
        return placeIcon();
    }
}

// Accepts whatever is set, as the items can't hold a wrong value; the choices map back by
// position.
bool CIconPlaceKWTDialog::validate()
{
    fit_.scaleWhen = scaleWhenNames[choiceOf("wpop"_id)];
    fit_.scaleHow = scaleHowNames[choiceOf("hpop"_id)];
    // A slider that stands where it stood leaves the finer value of the file.
    const auto take = [&](Fixed& fraction, ItemId slider) {
        // Compares in percents: 32868 under a slider still at 50 stays 32868. A fraction above one
        // shows as 100 and is likewise kept until the slider is moved.
        if (percentOf(slider) != toPercent(fraction))
            fraction = PeluSupport.floatToFixed(percentOf(slider) / 100.0);
    };
    take(fit_.horizontal, "widt"_id);
    take(fit_.vertical, "heig"_id);
    fit_.ignoresBorder = UITCORE.getItemBooleanValue(item("fitb"_id));
    return true;
}

}

bool RunIconPlaceDialog(IconFit& fit)
{
    constexpr std::uint32_t dialogId = 7170;
    PrepareHostForModalDialog();
    return CIconPlaceKWTDialog{fit}.runModal(dialogId) == okItemId;
}
