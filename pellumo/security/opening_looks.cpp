/*
 * Takes a form's field values before its scripts run and again in an idle moment after it has
 * opened, and asks the signer about what has changed in look alone. One map by document is shared
 * by all steps: watchOpeningLooks makes an entry, onOpened completes or drops it, and
 * agreesToOpeningLooks reads it. An entry goes when no look has changed, when the signer agrees or
 * when the document goes away.
 */
#include "pellumo/security/opening_looks.h"

#include "pellumo/api/notifications.h"
#include "pellumo/api/xfa.h"
#include "pellumo/core/errors.h"
#include "pellumo/core/notifications.h"
#include "pellumo/security/field_values.h"
#include "pellumo/security/security.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <map>
#include <memory>
#include <string>

namespace pellumo::security {
namespace {

struct OpeningLooks {
    FieldValues before;
    std::unique_ptr<FieldValues> after;
    std::map<std::string, FieldValues::Change> changes;
};

std::map<PDDoc, OpeningLooks>& openingLooks()
{
    static std::map<PDDoc, OpeningLooks> looks;
    return looks;
}

bool canBeSigned(PDDoc document)
{
    bool isAnyOpen = false;
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* any) {
            // An unsigned field sets the flag and returns false to end the enumeration; a signed
            // one after it would clear the flag again.
            return !(*static_cast<bool*>(any) = !isSigFieldSigned(owner, field, nullptr));
        },
        &isAnyOpen);
    return isAnyOpen;
}

void onOpened(void* opened)
{
    // Idle procedures are called repeatedly, so it leaves first and takes the second snapshot a
    // single time.
    view::unregisterIdleProc(onOpened, opened);
    const auto watched = openingLooks().find(static_cast<PDDoc>(opened));
    if (watched == openingLooks().end())
        return;
    OpeningLooks& looks = watched->second;
    // If the snapshot or the comparison fails, changes stays empty and the entry is dropped below.
    catchError([&] {
        looks.after = std::make_unique<FieldValues>(watched->first);
        looks.changes = looks.before.changesUntil(*looks.after);
        std::erase_if(looks.changes, [](const auto& each) { return !each.second.isOfLook; });
    });
    if (looks.changes.empty())
        openingLooks().erase(watched);
}

void forget(PDDoc document, void*)
{
    if (openingLooks().erase(document) > 0)
        view::unregisterIdleProc(onOpened, document);
}

}

void watchOpeningLooks(PDDoc document)
{
    // A document that is watched already keeps its first snapshot, since scripts may have run by a
    // second call.
    if (!document || (XFA && XFA.isXFADocument(document)) || openingLooks().contains(document)
        || !canBeSigned(document))
        return;
    static const bool listens = [] {
        hostNotifications().add(HostNotification::docGoesAway, nullptr,
            reinterpret_cast<TableRoutine>(forget), nullptr);
        return true;
    }();
    static_cast<void>(listens);
    openingLooks().emplace(document, OpeningLooks{FieldValues{document}, nullptr, {}});
    constexpr std::int32_t onceAllIsShown = 90;
    view::registerIdleProc(onOpened, document, onceAllIsShown);
}

bool agreesToOpeningLooks(PDDoc document, CosObj signedField)
{
    const auto watched = openingLooks().find(document);
    // Until the idle call has come there is nothing to compare with, and he isn't asked.
    if (watched == openingLooks().end() || !watched->second.after)
        return true;
    const OpeningLooks& looks = watched->second;
    // What has changed since, its signer has done.
    const auto since = looks.after->changesUntil(FieldValues{document}, signedField);
    std::string lines;
    for (const auto& [name, change] : looks.changes)
        if (!since.contains(name))
            lines += change.line;
    const bool agrees = lines.empty()
        || agreesToSign(
            "The form's scripts have changed how this looks, by themselves, as the form "
            "was opened:\n"
            + lines);
    // After a refusal the entry stays, so that the next attempt asks again.
    if (agrees)
        openingLooks().erase(document);
    return agrees;
}

bool agreesToSign(const std::string& changes)
{
    const ui::Alert question{"", changes + "Do you want to sign that?", 2, {"Sign", "Cancel"}, {},
        false, ui::Alert::other};
    return ui::person().answerAlert(question).button == 1;
}

}
