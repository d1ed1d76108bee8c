#pragma once

#include "forms/util/strings/form_string.h"

#include <cstdint>
#include <map>

// Values that other parts of the plug-in hang on a field, a widget or a field tree, by name. What
// stands there when the owner goes away is handed to its destroy procedure.
class NamedData {
public:
    using Destroy = void (*)(std::uint64_t value);

    NamedData() = default;
    NamedData(const NamedData&) = delete;
    NamedData& operator=(const NamedData&) = delete;
    ~NamedData()
    {
        for (auto& [name, record] : records_)
            if (record.destroy)
                record.destroy(record.value);
    }

    // A name that is there keeps its procedure and gets the new value; nothing destroys the old
    // one.
    void set(const FormString& name, std::uint64_t value, Destroy destroy = nullptr)
    {
        if (auto [record, isNew] = records_.try_emplace(name, Record{value, destroy}); !isNew)
            record->second.value = value;
    }

    // 0 when nothing has this name.
    std::uint64_t get(const FormString& name) const
    {
        const auto record = records_.find(name);
        return record == records_.end() ? 0 : record->second.value;
    }

private:
    struct Record {
        std::uint64_t value;
        Destroy destroy;
    };
    struct Order {
        bool operator()(const FormString& a, const FormString& b) const { return a.compare(b) < 0; }
    };
    std::map<FormString, Record, Order> records_;
};
