#pragma once

#include "forms/host/dialogkit/views/container_views.h"
#include "forms/host/dialogkit/views/static_views.h"

// A short message with an icon and a stop button: a band over a document's pages, or a small window
// beside the front document.
class CNotificationPanel {
public:
    enum class Mode : std::uint32_t { fading = 0, persistent = 1, withButton = 2, neverShown = 3 };

    class Listener {
    public:
        // True keeps the panel open.
        virtual bool clicked(CNotificationPanel& panel, std::int32_t x, std::int32_t y) = 0;
        virtual void buttonPressed(CNotificationPanel& panel) = 0;

    protected:
        ~Listener() = default;
    };

    CNotificationPanel() = default;
    ~CNotificationPanel() { ClosePanel(); }
    CNotificationPanel(const CNotificationPanel&) = delete;
    CNotificationPanel& operator=(const CNotificationPanel&) = delete;

    // What was shown before is closed.
    void ShowInDocument(ViewDoc document, HostText text, HostImage icon);
    void ShowAsWindow(HostText text, HostImage icon);
    void ClosePanel();
    bool isShown() const { return band_.view() || window_; }

    Mode mode = Mode::fading;
    Listener* listener = nullptr;

private:
    const HostColor* background() const;
    void buildContents(CAVTableContainerView& container);
    void setContents(HostText text, HostImage icon);
    void placeWindow();
    void scheduleClose();

    static void fadeProc(void* panel);
    static void closeProc(void* panel);
    static bool bandProc(std::int32_t x, std::int32_t y, void* panel);
    static void buttonProc(void* panel);
    static void windowProc(std::int32_t kind, Window, void* panel);

    CAVNotifyView band_;
    Window window_ = nullptr;
    CAVTableContainerView windowRoot_;
    CAVStaticTextView message_;
    CAVStaticIconView icon_;
    CAVStaticIconView stopIcon_;
    Fixed opacity_ = 0;
    std::int32_t holdTicks_ = 0;
};
