#include "pellumo/app/failure_watch.h"

#include "pellumo/app/refusal.h"

namespace pellumo {

FailureWatch::FailureWatch()
    : usual_(std::exchange(
        ui::person().answerAlert, [this](const ui::Alert& alert) { return answer(alert); }))
{
}

FailureWatch::~FailureWatch()
{
    ui::person().answerAlert = usual_;
}

ui::AlertAnswer FailureWatch::answer(const ui::Alert& alert)
{
    constexpr std::int32_t noteIcon = 3;
    if (failure_ || alert.purpose == ui::Alert::ofScript)
        return usual_(alert);
    if (alert.buttons.size() < 2 && alert.icon != noteIcon) {
        failure_ = onOneLine(alert.message); // and is told as the reason
        return {};
    }
    const ui::AlertAnswer given = usual_(alert);
    if (alert.purpose == ui::Alert::asksLeave && given.button != 1)
        failure_ = "the answer was not " + inQuotes(alert.buttons.front());
    return given;
}

void FailureWatch::requireNone() const
{
    if (failure_)
        throw Refusal{*failure_};
}

}
