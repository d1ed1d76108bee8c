#include "forms/fields/support/object_data.h"

#include <map>
#include <string>
#include <tuple>

namespace {

using DataKey = std::tuple<const void*, Atom, Atom>;

std::map<DataKey, std::string>& store()
{
    static std::map<DataKey, std::string> data;
    return data;
}

}

void SetObjectData(const void* owner, Atom first, Atom second, std::string_view data)
{
    store().insert_or_assign(DataKey{owner, first, second}, std::string{data});
}

bool RemoveObjectData(const void* owner, Atom first, Atom second)
{
    return store().erase({owner, first, second}) != 0;
}

const std::string* GetObjectData(const void* owner, Atom first, Atom second)
{
    const auto data = store().find({owner, first, second});
    return data == store().end() ? nullptr : &data->second;
}
