/*
 * Shows the progress of a piece of work from construction to destruction. When the host gives no
 * monitor, reports do nothing, so callers need not ask.
 */
#pragma once

#include "forms/host/resources/ui_strings.h"
#include "pellumo/api/pelu_view.h"

// The host's progress monitor, as far as it shows one.
class Progress {
public:
    Progress(std::int32_t duration, std::int32_t uiString)
        : monitor_(PeluView.getProgressMonitor(&clientData_))
    {
        if (!monitor_)
            return;
        monitor_->begin(clientData_);
        monitor_->setDuration(duration, clientData_);
        monitor_->setText(MakeUIStringText(uiString).handle(), clientData_);
    }
    ~Progress()
    {
        if (monitor_)
            monitor_->end(clientData_);
    }
    // A copy would end the same monitor twice.
    Progress(const Progress&) = delete;
    Progress& operator=(const Progress&) = delete;

    void report(std::int32_t value)
    {
        if (monitor_)
            monitor_->setValue(value, clientData_);
    }
    void report(std::int32_t value, std::int32_t uiString)
    {
        report(value, MakeUIStringText(uiString));
    }
    void report(std::int32_t value, const CAS::Text& text)
    {
        report(value);
        if (monitor_)
            monitor_->setText(text.handle(), clientData_);
    }

private:
    // Must stay declared before monitor_: getProgressMonitor fills it while monitor_ is
    // initialized, and a later initialization would set it back to null.
    void* clientData_ = nullptr;
    const ProgressMonitor* monitor_;
};
