#pragma once

#include "pellumo/api/pelu_view.h"

// How far a request has come, in the window of its document. Sending takes the first half of the
// bar and receiving the second. Without a window, and after the end, nothing is shown.
class RequestProgress {
public:
    RequestProgress() = default;
    RequestProgress(const RequestProgress&) = delete;
    ~RequestProgress() { end(); }

    bool begin(ViewDoc view, std::int32_t text); // false when nothing is shown
    void end();
    bool isShownIn(ViewDoc view) const { return monitor_ && view == view_; }

    void showText(std::int32_t text); // the number of a user-interface string
    void showSent(std::uint32_t sent, std::uint32_t total);
    // Keeps the bar moving when nothing is known of the sending, until stopTicking.
    void showWaiting();
    void stopTicking();
    void showReceived(std::uint32_t received, std::uint32_t total); // which may be unknown: 0
    void showComplete();

private:
    static void EFSProgressTickProc(void* progress);
    std::int32_t value() const;
    void setValue(std::int32_t value);

    ViewDoc view_ = nullptr;
    const ProgressMonitor* monitor_ = nullptr;
    void* data_ = nullptr;
    bool isTicking_ = false;
};
