/*
 * Types into two live text fields and checks when the form's value follows: not during the edit,
 * but once a click leaves the field or the return key is pressed.
 */
#include "forms/xfa/client/editors/testing.h"
#include "pellumo/api/keys.h"
#include "pellumo/view/selection.h"

namespace {

class LiveTextTest : public LiveXFATest {
protected:
    static std::string textField(const std::string& name, const std::string& more = {})
    {
        return fieldOf(name, "<textEdit/>", more);
    }
};

TEST_F(LiveTextTest, StoresWhatIsTyped)
{
    openLive(textField("a") + textField("b"));
    click("a");
    keys(u"Hello");
    EXPECT_EQ(inForm("a"), "");
    click("b");
    EXPECT_EQ(inForm("a"), "Hello");
    keys(u"x");
    key(returnKey);
    EXPECT_EQ(inForm("b"), "x");
}

}
