#include "forms/document/actions/http/request_progress.h"

#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

namespace {

constexpr std::int32_t sendingStarts = 10, receivingStarts = 110, complete = 210;

std::int32_t percentage(std::uint32_t part, std::uint32_t whole)
{
    return static_cast<std::int32_t>(
        static_cast<float>(std::min(part, whole)) / static_cast<float>(whole) * 100);
}

}

bool RequestProgress::begin(ViewDoc view, std::int32_t text)
{
    view_ = view;
    monitor_ = view ? PeluViewUserInterface.getDocProgressMonitor(view, &data_) : nullptr;
    if (!monitor_)
        return false;
    monitor_->begin(data_);
    monitor_->setDuration(complete, data_);
    setValue(0);
    showText(text);
    return true;
}

void RequestProgress::end()
{
    stopTicking();
    if (const ProgressMonitor* monitor = std::exchange(monitor_, nullptr))
        monitor->end(data_);
}

std::int32_t RequestProgress::value() const
{
    return monitor_ ? monitor_->getValue(data_) : 0;
}

void RequestProgress::setValue(std::int32_t value)
{
    if (monitor_)
        monitor_->setValue(value, data_);
}

void RequestProgress::showText(std::int32_t text)
{
    if (monitor_)
        monitor_->setText(MakeUIStringText(text).handle(), data_);
}

void RequestProgress::showSent(std::uint32_t sent, std::uint32_t total)
{
    if (sent < total)
        return setValue(sendingStarts + percentage(sent, total));
    stopTicking();
    setValue(receivingStarts);
    showText(IDS_FORM_SUBMIT_RECEIVE);
}

void RequestProgress::showWaiting()
{
    if (!monitor_ || value() != 0 || isTicking_)
        return;
    setValue(sendingStarts);
    showText(IDS_FORM_SUBMIT_SENDRECEIVE);
    PeluView.registerIdleProc(hostCallback<EFSProgressTickProc>(), this, 60);
    isTicking_ = true;
}

void RequestProgress::stopTicking()
{
    if (std::exchange(isTicking_, false))
        PeluView.unregisterIdleProc(hostCallback<EFSProgressTickProc>(), this);
}

void RequestProgress::EFSProgressTickProc(void* progress)
{
    auto& self = *static_cast<RequestProgress*>(progress);
    self.setValue(self.value() >= complete ? 20 : self.value() + 2);
}

void RequestProgress::showReceived(std::uint32_t received, std::uint32_t total)
{
    if (total)
        setValue(receivingStarts + percentage(received, total));
    else
        setValue(value() >= complete ? 120 : value() + 1);
}

void RequestProgress::showComplete()
{
    setValue(complete);
}
