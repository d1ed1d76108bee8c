#include "forms/host/dialogkit/alert_boxes.h"

#include "pellumo/ui/testing.h"

using namespace pellumo::ui;

namespace {

TEST_F(DialogTest, OnlyAnAlertsFirstButtonIsRemembered)
{
    int asked = 0;
    person().answerAlert = [&](const Alert& alert) {
        EXPECT_THAT(alert.buttons, testing::ElementsAre("Yes", "No"));
        return AlertAnswer{++asked == 1 ? 2 : 1, true};
    };
    CAlertRecord alert{nullptr, AlertRecord::yesNo, CAVAlert::question, false, nullptr,
        CAS::Text::fromBytes("Go on?").handle()};
    for (const std::int32_t button : {2, 1, 1})
        EXPECT_EQ(alert.runRemembered("GoOn"), button);
    EXPECT_EQ(asked, 2);
}

}
