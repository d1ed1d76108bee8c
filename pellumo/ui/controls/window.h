#pragma once

#include "pellumo/core/tables.h"
#include "pellumo/ui/controls/control.h"

#include <span>

// Any window: that of a document, a dialog, a bar, a panel, or what lies over a page view.
struct WindowRecord : std::enable_shared_from_this<WindowRecord> {
    enum Layer : std::uint32_t { documents = 1, floating = 2, dialogs = 3 };
    struct Observer {
        std::int32_t kind;
        WindowObserver proc;
        void* clientData;
        friend bool operator==(const Observer&, const Observer&) = default;
    };

    virtual ~WindowRecord() = default;

    std::u16string title;
    DeviceRect frame;
    std::uint32_t layer = floating;
    ViewDoc document = nullptr; // with which it closes
    std::shared_ptr<pellumo::ui::Control> root; // may be null
    ItemId defaultItem = okItemId;
    ItemId cancelItem = cancelItemId;
    std::vector<Observer> observers;

    bool shown = false;
    bool going = false;
    bool modal = false;
    std::optional<ItemId> result; // once the end of a modal run is marked
    int inUse = 0; // by actions of the person that have not returned yet

    void setRoot(std::shared_ptr<pellumo::ui::Control> control);
    void fitToContents();
    void show();
    void endModal(ItemId endedBy);
    void destroy();
    virtual void bringToFront();

    // What the person does.
    virtual void itemChanged(pellumo::ui::Control&, Notifier) { }
    virtual void askToClose();
    virtual void returnPressed() { } // where there is no default item
    virtual void moved(const char* notifierType);

protected:
    virtual void willGo();
    void tellObservers(WindowEventKind kind);
};

namespace pellumo::ui {

// Counts an action of the person's on the window that shows the control.
class WindowInUse {
public:
    explicit WindowInUse(const Control& control);
    ~WindowInUse();
    WindowInUse(const WindowInUse&) = delete;
    WindowInUse& operator=(const WindowInUse&) = delete;

private:
    std::shared_ptr<WindowRecord> window_;
};

// What the person is typing becomes final. That is due before he does anything outside its window,
// which may give the item something else to stand for.
void endTextEditing();
void forgetTyping(const WindowRecord* window); // if it is there, it never becomes final

// It is hidden, and lives until it is destroyed.
void addWindow(std::shared_ptr<WindowRecord> window);
template <class Kind = WindowRecord> std::shared_ptr<Kind> makeWindow()
{
    auto window = std::make_shared<Kind>();
    addWindow(window);
    return window;
}

// All but those of documents, the topmost last.
std::span<const std::shared_ptr<WindowRecord>> allWindows();
void destroyWindow(Window window); // one that has gone is safe to pass
void destroyAllWindows();

// The person works in the window until its end is marked, or he gives up, which cancels it.
ItemId runModal(WindowRecord& window);
WindowRecord* modalWindow(); // the innermost, or null

// There is no help to show; only the topic is recorded.
void showHelpTopic(const char* topic);
const std::string& shownHelpTopic();

void addWindowEntries(TableBuilder<PeluViewTable>& table);
void addWindowEntries(TableBuilder<PeluViewUserInterfaceTable>& table);

}
