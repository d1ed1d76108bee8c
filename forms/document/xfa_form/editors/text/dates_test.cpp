#include "forms/document/xfa_form/editors/testing.h"
#include "pellumo/api/keys.h"
#include "pellumo/ui/hands.h"

using XFADates = XFAEditingTest;

TEST_F(XFADates, AFieldWithoutAValueHasACalendar)
{
    openLive(fieldOf("moment", "<dateTimeEdit/>")
        + fieldOf("day", "<dateTimeEdit/><picture>date{DD/MM/YYYY}</picture>"));
    for (const auto& [name, stored] :
        {std::pair{"moment", "2031-01-05T00:00:00"}, {"day", "2031-01-05"}}) {
        click(name);
        key(downKey);
        pellumo::ui::setItem("Calendar", "2031-01-05");
        pellumo::view::runIdle();
        EXPECT_TRUE(manager()->getActiveEditor()) << "the field is being edited again";
        leave();
        EXPECT_EQ(inForm(name), stored);
    }
}
