/*
 * Performs the action of a widget, and surrounds it with a current script event if its chain holds
 * JavaScript, so that the scripts find their field, modifier keys and, if asked for, value.
 */
#include "forms/document/scripts/events/script_event.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pelu_view.h"

#include <optional>

namespace {

// Events load the engine, which a form without scripts does without.
bool runsScripts(PDAction action)
{
    bool isFound = false;
    // Answers false at the first JavaScript, which ends the walk.
    const auto look = [&](PDAction next) { return !(isFound = HasJavaScript(next)); };
    // A chain that cannot be walked to its end counts as one with scripts, so that any it has
    // still find an event.
    const bool isDamaged = tryHost([&] { WalkActionChain(action, look); });
    return (isFound || isDamaged) && ESHFT && ESHFT.isEngineEnabled();
}

}

void PerformWidgetAction(
    ViewDoc view, CWidget& widget, PDAction action, Atom eventName, bool withValue)
{
    // Declared before the event and so destroyed after it, since the event holds a pointer to this
    // text.
    FormString value;
    std::optional<ScriptEvent> event;
    if (runsScripts(action)) {
        CPDField& field = *widget.getField();
        event.emplace(PeluView.getPDFDocument(view), "Field"_atom, eventName);
        event->putInt("flags", PeluView.getModifierKeys());
        if (withValue)
            event->lend(
                "esValue", value = ValueForScripts(field, field.getValueKey(FormString::utf16)));
        event->setTarget(field, action);
        event->makeCurrent();
    }
    tryHost([&] { PeluView.performAction(view, action); });
}
