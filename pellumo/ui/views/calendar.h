#pragma once

#include "pellumo/ui/views/views.h"

#include <chrono>

namespace pellumo::ui {

// Shows the days of a month, one of them chosen.
class Calendar : public Control {
public:
    static constexpr const char* plural = "calendars";

    Calendar();

    void show(const HostTimeRec& date);
    HostTimeRec date() const;

    Callback<DateTimeNotifyProc> listener;

    // A date is written as "2031-01-05".
    std::string value() override;
    bool takesValue() override { return true; }
    void set(const std::string& value) override; // clicks on the day
    bool pressKey(char16_t key, std::int32_t modifiers) override;

protected:
    DevicePoint naturalSize() const override { return {7 * 24, 8 * 20}; }

private:
    void move(std::chrono::year_month_day day);
    void pick();

    std::chrono::year_month_day day_;
    HostTimeRec time_; // what is no date
};

}
