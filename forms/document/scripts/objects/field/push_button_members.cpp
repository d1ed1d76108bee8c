/*
 * Lets scripts read and change the push button side of a field: highlight, caption position, icon
 * fit, icons, captions, clicks and icon import. Getters read the one widget that buttonOf finds
 * for the call. Setters check that changes are allowed, turn the script's argument into an atom or
 * a number through the tables below, and hand the change to changeButtons, which applies it to the
 * button widgets of the call. Bad input is refused before a widget is touched. The table at the
 * end ties the script names to these functions.
 */
#include "forms/document/pageview/widget_press.h"
#include "forms/document/scripts/events/field_guards.h"
#include "forms/document/scripts/objects/field/field_call.h"
#include "forms/document/scripts/objects/script_aggregates.h"
#include "forms/document/scripts/objects/script_paths.h"
#include "forms/fields/appearance/content/page_forms.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/kinds/push_button/button_field.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

// Captions and icons of push buttons, and how they are laid out.

namespace {

// Tables of the same order: what scripts say and what files do.
constexpr const char* highlights[] = {"invert", "none", "outline", "push"};
// An index found in one highlight table is used in the other, so both need the same order and
// length: "outline" is 2, and so is O.
constexpr const char* highlightModes[] = {"I", "N", "O", "P"};
// Here scripts deal in the index itself: 0 is P for buttonScaleHow, 3 is S for buttonScaleWhen.
// Another order would change what existing scripts mean.
constexpr const char* scaleHowModes[] = {"P", "A"};
constexpr const char* scaleWhenModes[] = {"A", "N", "B", "S"};
// The keys for the faces: normal, down and rollover.
constexpr const char* iconKeys[] = {"I", "IX", "RI"};
// Indexed by face like iconKeys, so AC goes with IX for the pressed button and RC with RI for
// rollover.
constexpr const char* captionKeys[] = {"CA", "AC", "RC"};

// -1 when it is none of them.
std::int32_t indexOfName(std::span<const char* const> names, Atom name)
{
    for (std::int32_t i = 0; i < std::ssize(names); ++i)
        if (Core.atomFromString(names[i]) == name)
            return i;
    return -1;
}

// Taking an array of exactly three lets the compiler refuse a table that doesn't fit the check for
// 0 to 2.
Atom keyOfFace(const char* const (&keys)[3], std::int32_t face,
    ScriptError error = ScriptError::refusedArgument)
{
    if (face < 0 || face > 2)
        FailScriptCall(error, "nFace");
    return Core.atomFromString(keys[face]);
}

CButtonWidget& buttonOf(const ScriptCall& call)
{
    return WidgetOf<CButtonWidget>(call);
}

void changeButtons(const ScriptCall& call, const std::function<void(CButtonWidget&)>& change)
{
    // The result is dropped: the lookup is here for its check that the field is a push button,
    // before a widget is visited.
    FieldOf<CButtonField>(call);
    ChangeWidgets(call, [&](CWidget& widget) {
        if (auto* button = dynamic_cast<CButtonWidget*>(&widget))
            change(*button);
    });
}

// What a setter is given, from 0 to `last`.
std::uint32_t newNumber(const ScriptCall& call, std::size_t last)
{
    RequireChangeAllowed(call);
    // A negative number wraps to a huge unsigned one, -1 to 4294967295, so the one comparison
    // below refuses both ends.
    const auto number = static_cast<std::uint32_t>(call.toInt());
    if (number > last)
        call.fail();
    return number;
}

void getHighlight(ScriptCall& call)
{
    // A mode that is missing from the table gives -1, which is no index, and is answered as an
    // empty text.
    const std::int32_t index = indexOfName(highlightModes, buttonOf(call).getHighlightMode());
    call.answer(index < 0 ? "" : highlights[index]);
}

void setHighlight(ScriptCall& call)
{
    RequireChangeAllowed(call);
    const Atom mode
        = Core.atomFromString(highlightModes[IndexOfWord(call, highlights, call.toString())]);
    changeButtons(call, [&](CButtonWidget& button) { button.setHighlightMode(mode); });
}

void getPosition(ScriptCall& call)
{
    call.answer(static_cast<std::int32_t>(buttonOf(call).getCaptionPosition()));
}

void setPosition(ScriptCall& call)
{
    // PDF numbers the layouts of caption and icon from 0 to 6, and scripts use the same numbers,
    // so no table is needed.
    const std::uint32_t position = newNumber(call, 6);
    changeButtons(call, [&](CButtonWidget& button) { button.setCaptionPosition(position); });
}

void changeIconFit(const ScriptCall& call, const IconFit& fit)
{
    changeButtons(call, [&](CButtonWidget& button) { button.setIconFit(fit); });
}

template <const auto& modes, Atom IconFit::*member> void getScaling(ScriptCall& call)
{
    // An absent or unknown mode gives -1, which is raised to 0. That stands for P or A, the
    // defaults PDF has for these two entries.
    call.answer(std::max(indexOfName(modes, buttonOf(call).getIconFit().*member), 0));
}

template <const auto& modes, Atom IconFit::*member, std::uint32_t mask>
void setScaling(ScriptCall& call)
{
    // `mask` tells setIconFit which member is meant, as the others only hold their initial values.
    IconFit fit{.members = mask};
    fit.*member = Core.atomFromString(modes[newNumber(call, std::size(modes) - 1)]);
    changeIconFit(call, fit);
}

template <const auto& modes, Atom IconFit::*member, std::uint32_t mask>
constexpr auto scaling = Property<getScaling<modes, member>, setScaling<modes, member, mask>>;

template <Fixed IconFit::*member> void getAlignment(ScriptCall& call)
{
    const std::int64_t fraction = buttonOf(call).getIconFit().*member;
    // Adding a half before the shift rounds to the nearest percent. With 33 percent stored as
    // 21626, 2162600 / 65536 is 32.998, which a plain shift would turn into 32.
    call.answer(static_cast<std::int32_t>((fraction * 100 + fixedOne / 2) >> 16));
}

template <Fixed IconFit::*member> void setAlignment(ScriptCall& call)
{
    // Both fractions go under one mask, so the one that isn't being set must say keepFraction. A
    // plain 0 would push the icon to the left or bottom edge.
    IconFit fit{.members = IconFit::alignmentMember,
        .horizontal = CButtonWidget::keepFraction,
        .vertical = CButtonWidget::keepFraction};
    fit.*member = PeluSupport.floatToFixed(newNumber(call, 100) / 100.0);
    changeIconFit(call, fit);
}

template <Fixed IconFit::*member>
constexpr auto alignment = Property<getAlignment<member>, setAlignment<member>>;

void getFitBounds(ScriptCall& call)
{
    call.answer(buttonOf(call).getIconFit().ignoresBorder != 0);
}

// Only for buttons without a border.
void setFitBounds(ScriptCall& call)
{
    RequireChangeAllowed(call);
    const CWidget* own = FindOwnWidgetOf(call);
    // All widgets the change is meant for are checked before the first one changes: the call's own
    // widget, or the whole field when it has none. False is refused for a visible border just as
    // true is.
    FieldOf<CButtonField>(call).forEachWidget([&](CWidget& widget) {
        ColorSpec border;
        widget.getBorderColor(border);
        if ((!own || own == &widget) && border.space != ColorSpec::transparent)
            call.fail();
    });
    changeIconFit(call, {.members = IconFit::boundsMember, .ignoresBorder = call.toBool()});
}

void buttonGetIcon(ScriptCall& call)
{
    std::int32_t face = 0;
    call.parse({{"nFace", face}});
    const Atom key = keyOfFace(iconKeys, face);
    const CosObj icon = buttonOf(call).getIcon(key);
    call.answer(NewCosScriptObject(call.context(), "Icon", call.document(), icon));
}

void buttonSetIcon(ScriptCall& call)
{
    RequireChangeAllowed(call);
    ScriptObject object = nullptr;
    std::int32_t face = 0;
    call.parse({{"oIcon", object, Parameter::required}, {"nFace", face}});
    const Atom key = keyOfFace(iconKeys, face, ScriptError::wrongType);
    const CosObj icon = GetScriptObjectCosObj(object);
    // Null passes, and buttonImportIcon too gives it to setIcon for a face without an icon.
    // Anything else must be a stream, as form XObjects are.
    if (!IsNull(icon) && Cos.getObjectType(icon) != CosKind::stream)
        call.fail();
    changeButtons(call, [&](CButtonWidget& button) { button.setIcon(icon, key); });
}

void buttonGetCaption(ScriptCall& call)
{
    std::int32_t face = 0;
    call.parse({{"nFace", face}});
    const Atom key = keyOfFace(captionKeys, face);
    call.answer(buttonOf(call).getMKString(key, FormString::utf16));
}

void buttonSetCaption(ScriptCall& call)
{
    RequireChangeAllowed(call);
    FormString caption;
    std::int32_t face = 0;
    call.parse({{"cCaption", caption, Parameter::required}, {"nFace", face}});
    const Atom key = keyOfFace(captionKeys, face);
    changeButtons(call, [&](CButtonWidget& button) { button.setMKString(key, caption); });
}

void buttonClick(ScriptCall& call)
{
    const PageView pageView = call.findPageView();
    // A press needs the field in a page view, so a script call without one fails. The press lands
    // on the left top corner of the annotation's rectangle in that view.
    ViewAnnotHandler* handler = PeluView.getAnnotHandlerByType("Widget"_atom);
    if (!pageView || !handler)
        call.fail();
    const PDAnnot annotation = buttonOf(call).getAnnot();
    const DeviceRect rect = PeluView.getAnnotRect(pageView, annotation);
    if (!HandleWidgetPress(handler, annotation, pageView, rect.left, rect.top, 0, 1, false))
        call.fail();
}

// These numbers are what buttonImportIcon answers, so scripts depend on them.
enum IconImport : std::int32_t { imported = 0, cancelled = 1, noPath = -1, noIcon = -2 };

IconImport readIcon(const ScriptCall& call, const FormString& name, int pageIndex, CosObj& icon)
{
    call.requireBatchOrConsole();
    const CAS::Path path = ResolveScriptPath(call.document(), name, PathBase::anyFile);
    if (!path.hasPath())
        return noPath;
    if (pageIndex < 0)
        return noIcon;
    PDDoc source = nullptr;
    // `source` stays null when this doesn't open the file, and the fallback then gets its turn.
    tryHost([&] { source = PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true); });
    if (!source)
        source = PeluView.openDocFallback(path.handle(), path.fileSystem());
    // Declared before `page`, so that it is destroyed after it: the page is released while its
    // document is still open.
    const ReleaseGuard<PDDoc> opened{source, [](PDDoc document) { PDModel.closeDoc(document); }};
    if (!source || pageIndex >= PDModel.getPageCount(source))
        return noIcon;
    const HeldPage page = HeldPage::own(PDModel.acquirePage(source, pageIndex));
    // The form is made among the objects of the script's document, so the icon doesn't depend on
    // `source`, which closes on return.
    icon = MakePageIconFormXObject(
        PDModel.getCosDoc(call.document()), page.get(), {.withAnnots = true});
    return IsNull(icon) ? noIcon : imported;
}

IconImport chooseIcon(const ScriptCall& call, CosObj& icon)
{
    const CosDoc objects = PDModel.getCosDoc(PeluView.getPDFDocument(call.view()));
    return RunSelectAppearanceDialog(objects, icon) ? imported : cancelled;
}

void buttonImportIcon(ScriptCall& call)
{
    // The checks stand before the arguments are read, so a refused call neither opens a file nor
    // shows the dialog.
    if (!ESHFT.checkCallerRecord(call.context(), nullptr, 1))
        FailScriptCall(ScriptError::notAllowed);
    RequireChangeAllowed(call);
    FieldOf<CButtonField>(call);
    FormString name;
    std::int32_t pageIndex = 0;
    call.parse({{"cPath", name}, {"nPage", pageIndex}});

    CosObj icon = Cos.getNullObject();
    // Without a path the person picks an icon in the dialog, and nPage is not used.
    const IconImport outcome
        = name ? readIcon(call, name, pageIndex, icon) : chooseIcon(call, icon);
    if (outcome == imported)
        changeButtons(call, [&](CButtonWidget& button) {
            // Setting an icon can cost the widget its life; the guard then ends the loop before
            // the next face.
            const WidgetGuard guard{button};
            // The import replaces all three faces: the icon goes to the normal one, and null to
            // down and rollover, so no older icon stays there.
            for (std::int32_t face = 0; face < 3 && guard; ++face)
                button.setIcon(face == 0 ? icon : Cos.getNullObject(), keyOfFace(iconKeys, face));
        });
    call.answer(std::int32_t{outcome});
}

// buttonAlignX and buttonAlignY, like the two scale properties, share one template and differ in
// the member of IconFit they name.
constexpr ScriptMember pushButtonMembers[] = {
    Property<getHighlight, setHighlight>("highlight"),
    Property<getPosition, setPosition>("buttonPosition"),
    scaling<scaleHowModes, &IconFit::scaleHow, IconFit::scaleHowMember>("buttonScaleHow"),
    scaling<scaleWhenModes, &IconFit::scaleWhen, IconFit::scaleWhenMember>("buttonScaleWhen"),
    alignment<&IconFit::horizontal>("buttonAlignX"),
    alignment<&IconFit::vertical>("buttonAlignY"),
    Property<getFitBounds, setFitBounds>("buttonFitBounds"),
    Method<buttonClick>("buttonClick"),
    Method<buttonImportIcon>("buttonImportIcon"),
    Method<buttonGetIcon>("buttonGetIcon"),
    Method<buttonSetIcon>("buttonSetIcon"),
    Method<buttonGetCaption>("buttonGetCaption"),
    Method<buttonSetCaption>("buttonSetCaption"),
};

}

std::span<const ScriptMember> PushButtonMembers()
{
    return pushButtonMembers;
}
