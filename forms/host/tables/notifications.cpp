#include "forms/host/tables/notifications.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <array>
#include <memory>
#include <string>
#include <vector>

namespace {

constexpr std::uint32_t noListener = 0xFFFFFFFF;

constexpr const char* names[formsNotificationCount] = {
    "FieldValueWillChange",
    "FieldValueDidChange",
    "PeluFormWasCreated",
    "FieldWasAdded",
    "FieldWillBeRemoved",
    "FieldChangedType",
    "FieldValidateChange",
    "FieldWillGenerateDisplay",
    "FDFWillImport",
    "FDFWillImportHaveDoc",
    "FDFWillExport",
    "XFDFWillImport",
    "TextFieldSelectionDidChange",
    "FieldAttributeDidChange",
    "TextFieldValueDidChange",
    "DynamicDocWillRender",
    "DynamicDocDidRender",
    "ContextSelectionDidChange",
};

struct Listener {
    std::uint32_t id;
    FormsNotifyRoutine notify;
    FormsErrorRoutine error;
    void* clientData;
    bool removed = false;
};

// The listeners of one notification. Those removed while a broadcast walks over them stay in their
// places, marked, until the last walk has ended.
class Slot {
public:
    std::uint32_t add(FormsNotifyRoutine notify, FormsErrorRoutine error, void* clientData)
    {
        listeners_.push_back({++lastId_, notify, error, clientData});
        return lastId_;
    }

    bool remove(std::uint32_t id)
    {
        const auto found = std::find_if(listeners_.begin(), listeners_.end(),
            [id](const Listener& listener) { return listener.id == id && !listener.removed; });
        if (found == listeners_.end())
            return false;
        found->removed = true;
        sweep();
        return true;
    }

    void broadcast(FormsNotificationRecord& record)
    {
        const Walk walk{*this};
        const std::size_t count = listeners_.size();
        std::size_t reached = 0;
        const std::int32_t code = tryHost([&] {
            for (; reached < count; ++reached) {
                const Listener listener = listeners_[reached];
                if (!listener.removed && listener.notify)
                    guardCallback([&] { listener.notify(&record, listener.clientData); });
            }
        });
        if (code == 0)
            return;

        for (std::size_t i = 0; i <= reached && i < count; ++i) {
            const Listener listener = listeners_[i];
            if (!listener.removed && listener.error)
                tryHost([&] {
                    guardCallback([&] { listener.error(code, &record, listener.clientData); });
                });
        }
        raiseHostError(code);
    }

private:
    struct Walk {
        Slot& slot;
        explicit Walk(Slot& slot)
            : slot(slot)
        {
            ++slot.walks_;
        }
        ~Walk()
        {
            --slot.walks_;
            slot.sweep();
        }
    };

    void sweep()
    {
        if (walks_ == 0)
            std::erase_if(listeners_, [](const Listener& listener) { return listener.removed; });
    }

    std::vector<Listener> listeners_;
    std::uint32_t lastId_ = 0;
    int walks_ = 0;
};

std::unique_ptr<std::array<Slot, formsNotificationCount>> slots;

Slot* slotOf(FormsNotification notification)
{
    const auto index = static_cast<std::size_t>(notification);
    return slots && index < slots->size() ? &(*slots)[index] : nullptr;
}

}

std::uint32_t AddFormsNotificationListener(FormsNotification notification,
    FormsNotifyRoutine notify, FormsErrorRoutine error, void* clientData)
{
    Slot* slot = slotOf(notification);
    return slot ? slot->add(notify, error, clientData) : noListener;
}

void RemoveFormsNotificationListener(FormsNotification notification, std::uint32_t listenerId)
{
    Slot* slot = slotOf(notification);
    if (slot && !slot->remove(listenerId))
        raiseHostError(errBadParameter);
}

void BroadcastFormsNotification(FormsNotification notification, FormsNotificationRecord& record)
{
    SendFormsHostNotification(notification);
    if (Slot* slot = slotOf(notification))
        slot->broadcast(record);
}

void SendFormsHostNotification(FormsNotification notification)
{
    const auto name
        = std::string{"Pform:Server Notification:"} + names[static_cast<std::size_t>(notification)];
    PeluView.sendNamedNotification(name.c_str(), nullptr);
}

void CreateNotificationSlots()
{
    slots = std::make_unique<std::array<Slot, formsNotificationCount>>();
}

void DestroyNotificationSlots()
{
    slots.reset();
}
