/*
 * Follows one connection from a refusal to a remembered yes, by counting the alerts that
 * ConfirmDataConnection shows.
 */
#include "forms/document/xfa_form/loading/data_connections.h"

#include "forms/document/xfa_scripts/testing.h"

namespace {

using testing::HasSubstr;

// The person may be asked once for each form and connection.
TEST_F(XFAScriptTest, ConnectionsNeedLeaveWhichIsRemembered)
{
    openXFA({});
    std::vector<std::string> questions;
    pellumo::ui::AlertAnswer answer{1, true};
    pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert& alert) {
        questions.push_back(alert.message);
        return answer;
    };
    const auto mayConnect = [&](const char* text, bool asks = true) {
        return ConfirmDataConnection(*context, text, "orders", asks);
    };
    EXPECT_FALSE(mayConnect("host;\r\npwd=x"));
    // The question and the note of the refusal. The box was checked with the no, yet the next call
    // asks again.
    ASSERT_EQ(questions.size(), 2U);
    EXPECT_THAT(questions[0], HasSubstr("host; pwd=x"));
    EXPECT_THAT(questions[1], HasSubstr("orders"));
    answer.button = 2;
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(mayConnect("host;\npwd=x"));
    // One more for two calls: "\n" gives the same line as "\r\n", and the second call finds the
    // digest.
    EXPECT_EQ(questions.size(), 3U);
    EXPECT_TRUE(mayConnect("other"));
    EXPECT_EQ(questions.size(), 4U);
    // No answer is remembered for this text, and nobody may be asked.
    EXPECT_FALSE(mayConnect("another", false));
}

}
