/*
 * Runs host calls on shared cabinets and turns a host error into a thrown SmartPtr. Each
 * assignment of an Entry and the making of a new cabinet go through guarded, which calls
 * ThrowCabException when tryHost reports an error code.
 */
#include "forms/host/values/counted_cab.h"

#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/marked_string.h"
#include "pellumo/api/as_extra.h"

namespace CAS {
namespace {

template <class Calls> void guarded(Calls&& calls)
{
    if (tryHost(std::forward<Calls>(calls)) != 0)
        ThrowCabException();
}

std::shared_ptr<HostCabRecord> newCountedCab()
{
    // The deleter runs wherever the last owner goes, often in a destructor, so a host error must
    // end here and its code is dropped.
    return {
        ASExtra.newCab(), [](HostCab cabinet) { tryHost([&] { ASExtra.destroyCab(cabinet); }); }};
}

}

SmartPtr::SmartPtr()
{
    guarded([&] { cabinet_ = newCountedCab(); });
}

void ThrowCabException()
{
    // No guarded call in here: its error would lead back to this place.
    SmartPtr description{nullptr};
    // When this fails halfway, the description is thrown as far as it got: with a null cabinet if
    // newCab failed.
    tryHost([&] {
        description.cabinet_ = newCountedCab();
        ASExtra.putCabString(description.cabinet(), "text", DupString("Internal Exception"));
    });
    throw description;
}

Cab::Entry::Entry(const SmartPtr& cabinet, const char* key)
    : cabinet_(cabinet)
    , key_(key)
{
}

void Cab::Entry::assignString(const char* string)
{
    guarded([&] { ASExtra.putCabString(cabinet_.cabinet(), key_.c_str(), DupString(string)); });
}

void Cab::Entry::assignPointer(
    void* pointer, const char* typeName, HostCallback<void(void*)> destroy)
{
    guarded([&] {
        ASExtra.putCabPointer(cabinet_.cabinet(), key_.c_str(), typeName, pointer, destroy);
    });
}

void Cab::Entry::assignBool(bool value)
{
    guarded([&] { ASExtra.putCabBool(cabinet_.cabinet(), key_.c_str(), value); });
}

void Cab::Entry::assignAtom(Atom atom)
{
    guarded([&] { ASExtra.putCabAtom(cabinet_.cabinet(), key_.c_str(), atom); });
}

}
