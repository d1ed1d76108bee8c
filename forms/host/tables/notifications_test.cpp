#include "forms/host/tables/notifications.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/testing/host_test.h"

#include <functional>
#include <string>

namespace {

constexpr auto notification = FormsNotification::FieldValidateChange;

std::string heard;

// Writes down what reaches it; the rest is up to the test.
struct Listener {
    std::string name;
    std::function<void()> onNotify = [] {};
    std::uint32_t id = 0;

    explicit Listener(std::string name)
        : name(std::move(name))
    {
        id = AddFormsNotificationListener(
            notification,
            [](FormsNotificationRecord*, void* self) {
                auto& listener = *static_cast<Listener*>(self);
                heard += listener.name + ' ';
                listener.onNotify();
            },
            [](std::int32_t code, FormsNotificationRecord*, void* self) {
                heard += static_cast<Listener*>(self)->name + "!" + std::to_string(code) + ' ';
            },
            this);
    }
    void remove() { RemoveFormsNotificationListener(notification, id); }
};

std::string broadcast()
{
    heard.clear();
    FormsNotificationRecord record;
    BroadcastFormsNotification(notification, record);
    return heard;
}

class NotificationsTest : public pellumo::HostTest {
protected:
    void SetUp() override { CreateNotificationSlots(); }
    void TearDown() override { DestroyNotificationSlots(); }
};

}

TEST_F(NotificationsTest, AnErrorEndsTheBroadcastAndReachesThoseWhoHeardOfIt)
{
    Listener a{"a"}, b{"b"}, c{"c"};
    b.onNotify = [] { raiseHostError(7); };
    EXPECT_EQ(tryHost([] { broadcast(); }), 7);
    EXPECT_EQ(heard, "a b a!7 b!7 ");
}

TEST_F(NotificationsTest, ListenersComeAndGoDuringABroadcast)
{
    Listener a{"a"}, b{"b"}, c{"c"};
    std::unique_ptr<Listener> late;
    b.onNotify = [&] {
        b.remove();
        c.remove();
        late = std::make_unique<Listener>("late");
    };
    EXPECT_EQ(broadcast(), "a b ");
    EXPECT_EQ(broadcast(), "a late ");
    EXPECT_EQ(tryHost([&] { b.remove(); }), errBadParameter);
}

TEST_F(NotificationsTest, TheWholeHostIsTold)
{
    static int told = 0;
    const auto proc = [](void*, void*) { ++told; };
    constexpr char name[] = "Pform:Server Notification:FieldValidateChange";
    PeluView.registerNamedNotification(name, proc, nullptr);
    broadcast();
    PeluView.unregisterNamedNotification(name, proc, nullptr);
    EXPECT_EQ(told, 1);

    EXPECT_EQ(
        AddFormsNotificationListener(static_cast<FormsNotification>(18), nullptr), 0xFFFFFFFF);
}
