#include "forms/document/actions/testing.h"
#include "pellumo/net/transfer.h"
#include "pellumo/ui/hands.h"
#include "system/user_cancel.h"

namespace {

class EFSRequests : public SubmitTest {
protected:
    void SetUp() override { openSample(); }
};

TEST_F(EFSRequests, OverlappingOnesLeaveTheCursorAndTheProgressAsTheyWere)
{
    server.write("long.txt", std::string(1024, 'a') + std::string(8192 - 1024, 'b'));
    const Cursor before = PeluView.getCursor();
    startSubmitting("/file/answer.fdf");
    EXPECT_NE(PeluView.getCursor(), before);
    EXPECT_TRUE(pellumo::ui::shownProgress().running);
    submit("/file/long.txt");
    EXPECT_EQ(valueOf("name"), "Ann");
    EXPECT_THAT(alerts, ElementsAre("The server says: " + std::string(1024, 'a')));
    EXPECT_EQ(PeluView.getCursor(), before);
    EXPECT_FALSE(pellumo::ui::shownProgress().running);
    EXPECT_FALSE(pellumo::net::Transfer::anyExists());
}

TEST_F(EFSRequests, TheAnswerToADocumentThatHasClosedIsDropped)
{
    for (const std::uint32_t flags : {0U, std::uint32_t{submitAsHTML | submitByGet}}) {
        startSubmitting("/file/answer.fdf", {.flags = flags});
        pellumo::view::closeDoc(view);
        openSample();
        pellumo::net::finishTransfers();
        EXPECT_EQ(valueOf("name"), "");
    }
    EXPECT_EQ(server.requestCount(), 2);
    EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(EFSRequests, CancellingEndsItBeforeOrWhileItReads)
{
    for (const std::int32_t ticks : {0, 60}) {
        startSubmitting("/file/answer.fdf");
        pellumo::view::runIdle(ticks);
        os::requestUserCancel();
        pellumo::view::runIdle(30);
        pellumo::net::finishTransfers();
        EXPECT_FALSE(pellumo::net::Transfer::anyExists());
        EXPECT_EQ(alerts.size(), ticks ? 1 : 0);
    }
    EXPECT_EQ(valueOf("name"), "");
}

TEST_F(EFSRequests, TheLoginNamesServerAndRealmAndCanBeCancelled)
{
    std::string dialog;
    pellumo::ui::person().beginDialog = [&] { dialog = pellumo::ui::describeWindows(); };
    submit("/login/answer.fdf");
    EXPECT_THAT(
        dialog, AllOf(HasSubstr(server.url("")), HasSubstr("Members"), Not(HasSubstr("Remember"))));
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("not authorized")));
}

}
