#pragma once

#include "forms/document/workflow/state/idle_task.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <memory>
#include <vector>

class CNotificationPanel;
class DocFormState;
struct HostImageRecord;

// What the bar above a document shows; texts may be empty.
class MessageBar {
public:
    explicit MessageBar(DocFormState& form);
    ~MessageBar();
    MessageBar(const MessageBar&) = delete;
    MessageBar& operator=(const MessageBar&) = delete;

    bool isActive();
    Atom getToolbar();
    HostImageRecord* getIcon();
    CAS::Text getInstructions();
    CAS::Text getDescription();
    std::int32_t getPriority();

    void update(); // shows or hides it, as the form is now
    void scheduleRefresh(); // soon
    void submitSoon(); // as its button does
    void showNotice(const CAS::Text& text, const char* iconName = nullptr);
    void onViewClosing();

private:
    bool hasContent();

    DocFormState& form_;
    std::unique_ptr<CNotificationPanel> notice_; // null until one is shown
    IdleTask refreshTask_, submitTask_;
};

// Other plug-ins may add to the bar above documents: buttons, or a text of their own.

enum MessageBarPart : std::int32_t { barToolbar = 0, barDescription = 2 };
using UIHandlerRoutine = void (*)(std::int32_t kind, HostCab request, void* clientData);

// Where several are registered, those of a higher priority come first, and of equal ones the
// latest. The bar's own parts come between the priorities 1001 and 1000.
void RegisterUIHandler(
    UIHandlerRoutine routine, std::int32_t kind, std::int32_t priority, void* clientData);
void UnregisterUIHandler(UIHandlerRoutine routine, std::int32_t kind);

struct UIHandler {
    UIHandlerRoutine routine;
    std::int32_t priority;
    void* clientData;

    bool comesFirst() const { return priority > 1000; } // before the own parts
};
std::vector<UIHandler> GetUIHandlerList(std::int32_t kind);

// Menu items
void ToggleHighlightFieldsCommand(void* clientData);
bool HighlightFieldsEnabled(void* clientData);
bool HighlightFieldsMarked(void* clientData);

// The state of the active document: 1 while its fields stand out, 2 when it has none to fill in.
std::int32_t GetHighlightFieldsState();
bool ToggleHighlightFields(); // what it is then
