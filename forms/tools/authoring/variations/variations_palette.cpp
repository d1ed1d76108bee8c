/*
 * Runs the floating palettes that offer variations of the character at the caret, one palette per
 * document view. Host and form notifications ask for a refresh, which is deferred and merged, and
 * then reads the caret anew, rebuilds the tiles and fits the window. Clicking a tile replaces the
 * character in the edit; its context menu adds or removes a favourite, kept in the preferences for
 * all documents. Tiles and menus carry the view and the variation instead of a palette pointer,
 * because a palette goes away when its document closes.
 */
#include "forms/fields/above/palette_commands.h"

#include "forms/fields/textedit/services/interactive_context.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/dialogkit/views/container_views.h"
#include "forms/host/dialogkit/views/dialog_view.h"
#include "forms/host/dialogkit/views/input_views.h"
#include "forms/host/dialogkit/views/static_views.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/notifications.h"
#include "forms/host/values/cab.h"
#include "forms/tools/authoring/variations/variation_tile.h"
#include "forms/util/screen/menu_items.h"
#include "pellumo/api/notifications.h"

#include <algorithm>
#include <map>

namespace {

// The last is the height of the collapsed window, which refresh() also uses to tell a collapsed
// window from an open one.
constexpr std::int32_t paletteWidth = 300, paletteHeight = 330, heightWithoutSelection = 40;
// Must match the order in which build() fills the popup.
constexpr std::int32_t favouritesIndex = 1;

using CVariationCategory = std::map<std::u16string, CVariation>; // by key

CAS::Text textOf(std::u16string_view units)
{
    CAS::Text text;
    text.setFromUnicode(units);
    return text;
}

// The palettes of all documents share them, so each reads them anew before it uses them.
CVariationCategory loadFavourites()
{
    constexpr std::int32_t mostFavourites = 199;
    const CAS::Cab stored
        = CAS::Cab::own(PeluView.getPrefTable("FormsPrefs", "FavoriteVariations"));
    CVariationCategory favourites;
    // Reads slots 1 to 199. An empty slot is passed over and does not end the list.
    for (std::int32_t i = 1; i <= mostFavourites; ++i)
        if (const CAS::Text key = stored.getText(i); !key.isEmpty()) {
            const CVariation variation = CVariation::fromKey(key.units());
            // Filed under the key of the parsed variation, so two stored texts that parse to the
            // same key become one favourite.
            favourites.emplace(variation.getKey(), variation);
        }
    return favourites;
}

// Reads the stored list, changes it and writes all of it back. Adding a favourite that is there,
// or removing one that is not, leaves the set as it was.
void setFavourite(const CVariation& variation, bool favourite)
{
    CVariationCategory favourites = loadFavourites();
    if (favourite)
        favourites.emplace(variation.getKey(), variation);
    else
        favourites.erase(variation.getKey());
    CAS::Cab stored = CAS::Cab::create();
    std::int32_t number = 0;
    // Numbers the entries from 1 in key order, so a removal leaves no gap.
    for (const auto& entry : favourites)
        stored.putText(++number, textOf(entry.first));
    PeluViewUserInterface.setPrefTable("FormsPrefs", "FavoriteVariations", stored.release());
}

// Null unless the view's current selection is of the text type, even if a text context could be
// found.
PLTSInteractiveContext* editUnderWay(ViewDoc view)
{
    return PeluView.getSelectionType(view) == GetTextSelectionType() ? FindActiveTextContext(view)
                                                                     : nullptr;
}

// What the caret of a document's edit stands before; empty without an edit.
struct TextState {
    TextState() = default;
    explicit TextState(ViewDoc view)
    {
        if (PLTSInteractiveContext* edit = editUnderWay(view)) {
            const CharAtCaret atCaret = edit->getCharAtCaret();
            base = atCaret.character;
            current = {std::u16string{edit->getSelectionFontName().units()},
                MakeVariationSequence(base, atCaret.variationSelector)};
            // Looked up by the name at the caret, so the font can be known while base is 0, as
            // with the caret at the end of the text.
            font = FindVariationFont(current.fontName);
        }
    }

    // Zero without an edit or without a character at the caret.
    char32_t base = 0;
    CVariation current;
    TpxRef<TpxFont> font;
};

class CVariationsPalette final : public CAVDialogView {
public:
    explicit CVariationsPalette(ViewDoc view);
    ~CVariationsPalette() override;

    static CVariationsPalette* find(ViewDoc view);
    static CVariationsPalette& findOrCreate(ViewDoc view);
    void open();

private:
    void build(ViewDoc, void*) override;
    // Ends just the showing. The palette stays in palettes(), so open() finds it again with its
    // category, and refresh() does nothing in the meantime.
    void onEndModal(std::int32_t) override { shown_ = false; }
    void handleEvent(std::int32_t, HostView view) override;

    static void listenToHost(bool listening);
    // From the event loop: a tile whose handler is running must stay until that has returned.
    static void scheduleRefresh(ViewDoc view, void* = nullptr);
    static void refreshLater(void* self);
    void refresh();
    bool showsFavourites() const { return categories_.getSelectedIndex() == favouritesIndex; }
    bool hasSelection() const;
    void populate();
    CVariationWidgetView& addTile(const CAVBaseView& container, const CVariation& variation);
    void layOutColumns();

    // Names its target by view, so a handler that outlives its tile or palette holds no pointer to
    // either.
    struct Choice {
        ViewDoc view;
        CVariation variation;
    };
    static void applyVariation(const Choice& choice);
    static void showVariationContextMenu(Choice choice, bool isFavourite, DevicePoint point);

    static std::map<ViewDoc, std::unique_ptr<CVariationsPalette>>& palettes();

    const ViewDoc view_;
    std::map<FormsNotification, std::uint32_t> listeners_;
    // True from open() until the window is closed.
    bool shown_ = false;
    // True while a deferred refreshLater() is pending for this palette.
    bool refreshIsDue_ = false;
    // The caret as the last refresh() saw it; it may be out of date between refreshes.
    TextState state_;

    CAVTableContainerView root_, list_, base_;
    CAVStaticTextView fontName_, warning_;
    CAVPopupButtonView categories_;
    CAVScrollView scroll_;
    // Holds the tiles of both base_ and list_. Declared after the containers, so the tiles are
    // destroyed before them.
    std::vector<std::unique_ptr<CVariationWidgetView>> tiles_;
    // The common width of all tiles, without the frame, from which the columns are counted.
    std::int32_t tileWidth_ = CVariationWidgetView::glyphSize;
    // The height to go back to when a collapsed window opens up again.
    std::int32_t fullHeight_ = paletteHeight;
};

std::map<ViewDoc, std::unique_ptr<CVariationsPalette>>& CVariationsPalette::palettes()
{
    // Never deleted, so no palette is destroyed during static destruction, when its destructor
    // would still call the host. The notifications in listenToHost() empty it.
    static auto& all = *new std::map<ViewDoc, std::unique_ptr<CVariationsPalette>>;
    return all;
}

CVariationsPalette::CVariationsPalette(ViewDoc view)
    : view_(view)
{
    // The client data is the view, not the palette. A record for another document is dropped here,
    // and scheduleRefresh() looks the palette up afresh.
    constexpr auto changed = [](FormsNotificationRecord* record, void* own) {
        if (PeluView.findViewDoc(record->document) == own)
            scheduleRefresh(static_cast<ViewDoc>(own));
    };
    for (const FormsNotification each : {FormsNotification::TextFieldSelectionDidChange,
             FormsNotification::ContextSelectionDidChange})
        listeners_[each]
            = AddFormsNotificationListener(each, hostCallback<changed>(), nullptr, view);
}

CVariationsPalette::~CVariationsPalette()
{
    for (const auto& listener : listeners_)
        tryHost([&] { RemoveFormsNotificationListener(listener.first, listener.second); });
    // A pending call holds a bare pointer to this palette and would otherwise run on a destroyed
    // object.
    PeluViewUserInterface.cancelDeferredCall(hostCallback<refreshLater>(), this);
}

CVariationsPalette* CVariationsPalette::find(ViewDoc view)
{
    const auto found = palettes().find(view);
    return found == palettes().end() ? nullptr : found->second.get();
}

CVariationsPalette& CVariationsPalette::findOrCreate(ViewDoc view)
{
    // Tested before the entry is added, so the host routines are registered once, when the first
    // palette is made.
    if (palettes().empty())
        listenToHost(true);
    auto& palette = palettes()[view];
    if (!palette)
        palette = std::make_unique<CVariationsPalette>(view);
    return *palette;
}

// For as long as there is any palette.
void CVariationsPalette::listenToHost(bool listening)
{
    constexpr auto quitting = [](void*) {
        palettes().clear();
        listenToHost(false);
    };
    constexpr auto closing = [](ViewDoc view, void*) {
        // Erasing runs the palette's destructor. The host routines go when this has removed the
        // last palette; closing a view that had none changes nothing.
        if (palettes().erase(view) && palettes().empty())
            listenToHost(false);
    };
    // One list serves both directions, so what is registered for the first palette is exactly what
    // is unregistered after the last.
    const auto listen = [&](HostNotification number, auto routine) {
        if (listening)
            PeluView.registerNotification(number, extensionID, routine, nullptr);
        else
            PeluView.unregisterNotification(number, extensionID, routine, nullptr);
    };
    listen(HostNotification::willUnloadPlugins, hostCallback<quitting>());
    listen(HostNotification::willCloseViewDoc, hostCallback<closing>());
    // scheduleRefresh() is itself the host routine here, which is why it takes a second argument
    // it does not use.
    listen(HostNotification::viewDocCameFront, hostCallback<scheduleRefresh>());
    for (const HostNotification number : selectionNotifications)
        listen(number, hostCallback<scheduleRefresh>());
}

void CVariationsPalette::scheduleRefresh(ViewDoc view, void*)
{
    // The exchange sets the flag and tests its old value in one go, so a burst of notifications
    // leads to one deferred call. A view without a palette is ignored.
    if (CVariationsPalette* palette = find(view);
        palette && !std::exchange(palette->refreshIsDue_, true))
        PeluViewUserInterface.deferCall(hostCallback<refreshLater>(), palette);
}

void CVariationsPalette::refreshLater(void* self)
{
    auto& palette = *static_cast<CVariationsPalette*>(self);
    // Cleared before the refresh, so a change reported while it runs can schedule another.
    palette.refreshIsDue_ = false;
    palette.refresh();
}

void CVariationsPalette::open()
{
    // Set first, since refresh() returns at once while it is false; show() has to come before
    // refresh() too, which needs the window.
    shown_ = true;
    show(view_, nullptr);
    refresh();
}

void CVariationsPalette::build(ViewDoc, void*)
{
    // The window and its controls are built once and used again at later openings.
    if (window())
        return;
    setWindow(PeluViewUserInterface.createFloatingWindow(view_));
    constexpr auto moved = [](std::int32_t, Window, void* self) {
        static_cast<CVariationsPalette*>(self)->layOutColumns();
    };
    PeluViewUserInterface.addWindowObserver(window(), windowMoved, hostCallback<moved>(), this);
    const DeviceRect screen = PeluView.getScreenArea();
    // One eighth of the way in from the left and up from the bottom. On a screen of 1600 by 800
    // from 0, 0, left is 200 and bottom 700, so the frame is 200, 370, 500, 700.
    const std::int32_t left = (7 * screen.left + screen.right) / 8;
    const std::int32_t bottom = (7 * screen.bottom + screen.top) / 8;
    PeluView.setWindowFrame(window(), {left, bottom - paletteHeight, left + paletteWidth, bottom});
    PeluView.setWindowTitle(window(), MakeUIStringText(IDS_VARIATIONS_PALETTE).handle());

    root_.setView(CAVTableContainerView::createRoot(window(), "root"_id));
    root_.setColumnCount(1);
    root_.setRowSpacing(10);
    root_.setColumnSpacing(10);
    root_.setLeastTopMargin(10);
    root_.setLeastSideMargins(0);
    const HostView top = CAVTableContainerView::create(root_.view(), nullptr, "topo"_id);
    CAVTableContainerView inner{CAVTableContainerView::create(top, nullptr, "innr"_id)};
    inner.setColumnCount(1);
    fontName_.setView(CAVStaticTextView::create(inner.view(), "fnam"_id));
    categories_.setView(CAVPopupButtonView::create(inner.view(), "cate"_id));
    // The order decides the indexes: 0 lists the variations of the character, 1 the favourites.
    for (const std::int32_t name : {IDS_VARIATIONS_CATEGORY, IDS_VARIATIONS_FAVORITES_CATEGORY})
        categories_.appendItem(MakeUIStringText(name).handle(), nullptr);
    categories_.selectItem(0);
    base_.setView(CAVTableContainerView::create(top, nullptr, "base"_id));
    warning_.setView(CAVStaticTextView::create(root_.view(), "warn"_id));
    warning_.setText(MakeUIStringText(IDS_VARIATIONS_WARNING).handle());
    scroll_.setView(CAVScrollView::create(root_.view(), "scrl"_id));
    scroll_.setScrollsSideways(false);
    scroll_.setScrollsUpAndDown(true);
    list_.setView(CAVTableContainerView::create(scroll_.view(), nullptr, "list"_id));
}

void CVariationsPalette::handleEvent(std::int32_t, HostView view)
{
    if (view == categories_.view())
        refresh();
}

bool CVariationsPalette::hasSelection() const
{
    // Favourites need no character at the caret, just a font with variation sequences; the other
    // category needs both.
    return (showsFavourites() || state_.base) && FontHasVariationSequences(state_.font);
}

void CVariationsPalette::refresh()
{
    if (!shown_ || !window())
        return;
    // Must come before hasSelection() and populate(), which work from this state.
    state_ = TextState{view_};
    const bool usable = hasSelection();
    // Shows the font name when usable. Otherwise it asks for a character if the font has
    // variations, or says that the font has none.
    fontName_.setText(
        (usable ? textOf(state_.current.fontName)
                : MakeUIStringText(FontHasVariationSequences(state_.font) ? IDS_VARIATIONS_NOSEL
                                                                          : IDS_VARIATIONS_NOFONT))
            .handle());
    root_.setFrozen(true);
    populate();
    root_.setFrozen(false);
    // Also without a character: its other category may have something to offer.
    categories_.setEnabled(FontHasVariationSequences(state_.font));
    for (CAVBaseView* view : std::initializer_list<CAVBaseView*>{&scroll_, &warning_, &base_})
        view->setEnabled(usable);

    DeviceRect frame = PeluView.getWindowFrame(window());
    // A collapsed frame is not remembered, so the height the user chose survives. A window of 400
    // shrinks to 40 when the caret leaves the character and returns to 400 afterwards.
    if (frame.bottom - frame.top > heightWithoutSelection)
        fullHeight_ = frame.bottom - frame.top;
    // The top edge stays in place; just the bottom moves.
    frame.bottom = frame.top + (usable ? fullHeight_ : heightWithoutSelection);
    PeluView.setWindowFrame(window(), frame);
}

void CVariationsPalette::populate()
{
    // Destroys the old tiles, which is why handlers ask for a deferred refresh and do not call
    // this directly.
    tiles_.clear();
    const std::u16string& font = state_.current.fontName;
    CVariationCategory category;
    if (showsFavourites()) {
        category = loadFavourites();
    } else if (hasSelection()) {
        // The plain character, without a selector, stands apart from the list, so that a variation
        // can be undone by choosing it.
        addTile(base_, {font, MakeVariationSequence(state_.base)});
        for (std::u16string& sequence : ListVariationSequences(state_.font, state_.base)) {
            const CVariation variation{font, std::move(sequence)};
            // The map sorts by key and drops duplicates.
            category.emplace(variation.getKey(), variation);
        }
    }

    // Stays valid while tiles_ grows, because the vector moves the owning pointers and not the
    // tiles.
    CVariationWidgetView* selected = nullptr;
    for (const auto& [key, variation] : category) {
        // Favourites may come from several fonts; those of the font at the caret are shown.
        if (variation.fontName != font)
            continue;
        CVariationWidgetView& tile = addTile(list_, variation);
        if (variation.sequence == state_.current.sequence)
            selected = &tile;
    }

    // The widest tile, including the plain one in base_, sets the width for all. With widths of 60
    // and 72, both become 72. This has to be done before a tile is first drawn.
    tileWidth_ = CVariationWidgetView::glyphSize;
    for (const auto& tile : tiles_)
        tileWidth_ = std::max(tileWidth_, tile->getMeasuredWidth());
    for (const auto& tile : tiles_)
        tile->setMeasuredWidth(tileWidth_);
    layOutColumns();
    // After the layout, so that scrolling goes by the tile's final place.
    if (selected) {
        selected->setSelected(true);
        scroll_.bringIntoSight(*selected);
    }
}

CVariationWidgetView& CVariationsPalette::addTile(
    const CAVBaseView& container, const CVariation& variation)
{
    CVariationWidgetView& tile
        = *tiles_.emplace_back(std::make_unique<CVariationWidgetView>(container.view(), variation));
    // Copied into both handlers, so they depend on neither the tile nor the caller's variation.
    const Choice choice{view_, variation};
    tile.clickHandler = [choice] { applyVariation(choice); };
    // The category is fixed when the tile is made; changing it rebuilds the tiles through
    // refresh().
    tile.contextClickHandler = [choice, isFavourite = showsFavourites()](DevicePoint point) {
        showVariationContextMenu(choice, isFavourite, point);
    };
    return tile;
}

// The list is as wide as the window. A column of which three quarters fit counts.
void CVariationsPalette::layOutColumns()
{
    const DeviceRect frame = PeluView.getWindowFrame(window());
    const std::int64_t step = tileWidth_ + CVariationWidgetView::frameWidth;
    const std::int64_t width = std::int64_t{frame.right} - frame.left;
    // Rounds in whole numbers, in 64 bits so that the products do not overflow, and gives at least
    // one column. With a step of 64, a width of 300 gives 1264 / 256 = 4 columns, and 304, which
    // is four columns and 48 more, gives 1280 / 256 = 5.
    list_.setColumnCount(
        static_cast<std::int32_t>(std::max<std::int64_t>((4 * width + step) / (4 * step), 1)));
    root_.layOut();
}

void CVariationsPalette::applyVariation(const Choice& choice)
{
    // Looked up at the time of the click, as the edit may have ended since the tile was made; then
    // nothing happens.
    PLTSInteractiveContext* edit = editUnderWay(choice.view);
    if (!edit)
        return;
    edit->replaceCharAtCaret(textOf(choice.variation.sequence));
    if (const PageView pageView = PeluView.getPageView(choice.view))
        PeluView.drawNow(pageView);
    // Deferred, since this usually runs inside the handler of a tile that the refresh destroys.
    scheduleRefresh(choice.view);
}

// Takes the choice by value, because the menu items keep its address as their client data. The
// copy lives until the menu has been released, even if the tile is gone by then.
void CVariationsPalette::showVariationContextMenu(
    Choice choice, bool isFavourite, DevicePoint point)
{
    constexpr const char* name = "PeluForm:CVariationsPalette::PopulateAndShowVariationContextMenu";
    constexpr std::int32_t atEnd = 9999;
    const Menu menu = PeluView.newMenu(
        CAS::Text::fromBytes(name + std::size("PeluForm")).handle(), name, extensionID);
    const auto add = [&](const char* command, std::int32_t title, ExecuteProc execute) {
        AddMenuItemFromDescription(menu,
            {.titleId = title,
                .name = command,
                .position = atEnd,
                .clientData = &choice,
                .execute = execute});
    };
    add("Annots:SelectVariation", IDS_VARIATIONS_SELECT,
        [](void* chosen) { applyVariation(*static_cast<Choice*>(chosen)); });
    AddMenuSeparator(menu, atEnd);
    // The plain character gets neither command. A tile made in the favourites category offers
    // removal, others offer adding.
    if (!choice.variation.isPlain() && isFavourite)
        add("Annots:DeleteVariation", IDS_VARIATIONS_DELETE, [](void* chosen) {
            setFavourite(static_cast<Choice*>(chosen)->variation, false);
            // The removed tile has to leave the list shown. Adding needs no refresh, as that
            // command appears in the other category, whose tiles stay the same.
            scheduleRefresh(static_cast<Choice*>(chosen)->view);
        });
    else if (!choice.variation.isPlain())
        add("Annots:AddFavorite", IDS_VARIATIONS_ADD_FAVE_CTXMENU,
            [](void* chosen) { setFavourite(static_cast<Choice*>(chosen)->variation, true); });
    PeluView.popUpMenu(nullptr, menu, point.x, point.y);
    PeluView.releaseMenu(menu);
}

}

bool CanShowVariationsPalette(ViewDoc view)
{
    // Reads the caret directly, so it works without a palette. A font with variations is enough; a
    // character at the caret is not required.
    return view && FontHasVariationSequences(TextState{view}.font);
}

void ShowVariationsPaletteCommand()
{
    // Without an active document the command does nothing.
    if (const ViewDoc view = PeluView.getActiveViewDoc())
        CVariationsPalette::findOrCreate(view).open();
}
