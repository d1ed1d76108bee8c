#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <string>

struct FormsNotificationRecord;

namespace pellumo {

// Whether a field takes what the person enters while this lives. Its own scripts may then make of
// that what was there before, or nothing.
class EntryWatch {
public:
    explicit EntryWatch(std::string field); // its full name
    ~EntryWatch();
    EntryWatch(const EntryWatch&) = delete;

    bool hasTaken = false;

    // Live fields tell only a host that records what people do. Called before the plug-in starts.
    static void recordLiveFields();

private:
    static void noteValue(FormsNotificationRecord* record, void* self);
    static void noteAction(std::int32_t, std::int32_t action, PDDoc document, const char* field);

    static inline EntryWatch* innermost_ = nullptr;
    std::string field_;
    EntryWatch* outer_;
    std::uint32_t listener_;
};

}
