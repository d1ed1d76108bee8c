#pragma once

#include "forms/host/tables/host_calls.h"

namespace callbacks {

template <auto key> struct Own {
};

template <auto key, class Result, class... Parameters>
auto createOwn(Result (*routine)(Parameters...))
{
    return create<Guards<Own<key>, 1, Result, Parameters...>>(routine);
}

}

// makeCallback for a routine that is known when the code is compiled:
// `Cos.enumerateEntries(dictionary, hostCallback<visitEntry>(), &visit)`.
template <auto routine> auto hostCallback()
{
    static const auto callback = callbacks::createOwn<routine>(+routine);
    return callback;
}
