/*
 * Holds the one progress state, which an operation changes through a table of callbacks and the
 * user interface reads through shownProgress. The callbacks reach it only through the client data
 * that getProgressMonitor hands out with the table, so callers must pass that pointer back.
 */
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"

namespace pellumo::ui {
namespace {

Progress progress;

Progress& of(void* clientData)
{
    return *static_cast<Progress*>(clientData);
}

// begin replaces the whole state, so nothing of an earlier run stays. end clears only running, and
// the last value and text can still be read.
constexpr ProgressMonitor monitor{
    .begin = [](void* data) { of(data) = {.running = true}; },
    .end = [](void* data) { of(data).running = false; },
    .setDuration = [](std::int32_t duration, void* data) { of(data).duration = duration; },
    .setValue = [](std::int32_t value, void* data) { of(data).value = value; },
    .getDuration = [](void* data) { return of(data).duration; },
    .getValue = [](void* data) { return of(data).value; },
    .setText = [](HostText text, void* data) { of(data).text = toUTF8(text); },
};

}

const ProgressMonitor* getProgressMonitor(void** clientData)
{
    *clientData = &progress;
    return &monitor;
}

const Progress& shownProgress()
{
    return progress;
}

}
