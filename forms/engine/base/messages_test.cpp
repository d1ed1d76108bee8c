/*
 * Checks how templates are filled and how exceptions turn messages into text. The substitute calls
 * write into the next placeholder at once, while collected parameters wait until getText is
 * called. Exceptions are thrown or built in place, then asked for their ids, severity and text, in
 * which a line break follows each message.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "pellumo/testing/plugin_test.h"

#include <gtest/gtest.h>

namespace {

xqString collect(const char* messageTemplate, std::initializer_list<const char*> parameters)
{
    xqMessage message = xqMessage::collectingFromTemplate(messageTemplate);
    for (const char* parameter : parameters)
        message.addParam(parameter);
    return message.getText();
}

class EngineMessages : public pellumo::PluginTest { };

}

TEST(Message, ParametersTakeThePlaceOfPlaceholders)
{
    const auto from = [](const char* text) { return xqMessage::fromTemplate(text); };
    // A text that is put in is not searched for placeholders again, so the "%d" of "x%d" stays.
    EXPECT_EQ(from("Value %d of %s").substituteInt(7).substituteString("x%d").getText(),
        "Value 7 of x%d");
    // Two decimals turn 3 into "03", then the width of 5 puts three spaces in front.
    EXPECT_EQ(from("[%5.2d]").substituteInt(3).getText(), "[   03]");
    EXPECT_EQ(
        from("%d %lx %s").substituteChar('A').substituteChar('J').substituteChar('A').getText(),
        "65 4A A");
    EXPECT_EQ(from("%x%c").substituteInt(255).substituteInt('!').getText(), "FF!");
    EXPECT_EQ(from("%d").substituteInt(static_cast<std::uint32_t>(-1)).getText(), "4294967295");
    EXPECT_EQ(from("100%%").getText(), "100%");
    EXPECT_EQ(from("50%").getText(), "50");
    // The text ends at the first placeholder that got nothing, so " c" is missing.
    EXPECT_EQ(from("a %s b %s c").substituteString("1").getText(), "a 1 b ");
    EXPECT_EQ(from("a").substituteString("b").substituteInt(3).getText(), "ab3");
    EXPECT_LT(
        from("%99999999999d|%999d").substituteInt(1).substituteInt(1).getText().length(), 700u);
}

TEST(Message, CollectedParametersMayChangeTheirOrder)
{
    EXPECT_EQ(collect("%2 before %1", {"a", "b"}), "b before a");
    // Here "%0" yields the first parameter, "%1" the second and "%ld" the third.
    EXPECT_EQ(collect("%0%1 %ld%%", {"a", "b", "c"}), "ab c%");
    EXPECT_EQ(collect("%s and %s", {"a"}), "a and ");
    // With no parameter at all, nothing from the placeholder on is left, not even the "!".
    EXPECT_EQ(collect("%s!", {}), "");
    // A place is a single digit, so "%12" is the first parameter and then a plain "2".
    EXPECT_EQ(collect("%12", {"%s"}), "%s2");
    xqMessage message = xqMessage::collectingFromTemplate("%s %s");
    EXPECT_EQ(
        message.addIntParam(-5).addIntParam(std::int64_t{1} << 40).getText(), "-5 1099511627776");
    EXPECT_EQ(message.addParam("late").getText(), "-5 1099511627776");
}

TEST_F(EngineMessages, ErrorsLookTheirTextsUpWhenAsked)
{
    try {
        ThrowEngineError(EngineError::indexOutOfRange);
    } catch (const xqException& error) {
        EXPECT_EQ(error.severity, 0u);
        EXPECT_FALSE(error.getMessage(0).hasText);
        // Until this call the exception carries the id without its text.
        error.resolveMessageTexts();
        EXPECT_EQ(error.getMessage(0).text, "The index is out of range.");
    }
    EXPECT_EQ(
        xqExFull(EngineError::indexOutOfRange).getMessageText(), "The index is out of range.\n");
    EXPECT_TRUE(xqExFull().getMessageText().isNull());
    // A given text is never looked up.
    EXPECT_EQ(xqExFull(EngineError::indexOutOfRange, "").getMessageText(), "\n");
    EXPECT_EQ(xqExFull(xqMessage::collecting(EngineError::cannotCloseFile).addParam("a.xml"))
                  .getMessageText(),
        "The file \"a.xml\" could not be closed.\n");
    // Holds with or without a text for resource 1: if there is none, the line break alone is left,
    // one character.
    EXPECT_EQ(xqExFull(1).getMessageText().length() > 1, xqString::fromResource(1).length() > 0);
    EXPECT_FALSE(xqString().loadResource(60000));

    try {
        throw xqExMemory();
    } catch (const std::bad_alloc& error) {
        // The handler sees a std::bad_alloc, so reaching the other base class takes a
        // dynamic_cast.
        const auto& memory = dynamic_cast<const xqException&>(error);
        EXPECT_EQ(memory.getFirstMessageId(), EngineError::outOfMemory);
        EXPECT_EQ(memory.getMessageText(), "There is not enough memory.\n");
    }
}

TEST(EngineExceptions, CollectMessages)
{
    xqExFull added(1, "A");
    added.appendMessages(xqExFull(2, "B"), true);
    xqExFull error(3, "C", 5);
    error.appendMessages(added, false);
    // What is appended comes out ahead of what was there: B before A, then both before C.
    EXPECT_EQ(error.getMessageText(), "B\nA\nC\n");
    error.appendMessages(error, true);
    EXPECT_EQ(error.getMessageText(), "B\nA\nC\nB\nA\nC\n");
    EXPECT_EQ(error.severity, 5u);
    EXPECT_TRUE(error.hasMessageId(1));
    EXPECT_FALSE(error.hasMessageId(4));
    // Six messages have the indexes 0 to 5; past them the id is 0.
    EXPECT_EQ(error.getMessageId(6), 0);

    try {
        ThrowEngineText("100%% of %s");
    } catch (xqExFull& thrown) {
        EXPECT_EQ(thrown.getMessageText(), "100% of \n");
    }
}
