#pragma once

#include "forms/host/tables/host_calls.h"

// What the host calls instead of a routine that is handed to it again and again:
// `Cos.enumerateEntries(dictionary, hostCallback<visitEntry>(), &visit)`.
template <auto routine> auto hostCallback()
{
    static const auto callback = makeCallback(+routine);
    return callback;
}
