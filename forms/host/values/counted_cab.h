#pragma once

#include "forms/host/values/cab.h"
#include "pellumo/api/table.h"

#include <memory>
#include <string>

namespace CAS {

[[noreturn]] void ThrowCabException();

// A host cabinet with several owners; the last one destroys it. A host error in anything done here
// arrives as an exception: a SmartPtr whose cabinet says what happened under "text". There is no
// cabinet in it when the host has no memory for one either.
class SmartPtr {
public:
    SmartPtr(); // a new cabinet

    HostCab cabinet() const { return cabinet_.get(); }

private:
    explicit SmartPtr(std::nullptr_t) { }
    friend void CAS::ThrowCabException();

    std::shared_ptr<HostCabRecord> cabinet_;
};

// One key of a shared cabinet. Assigning replaces whatever was there.
//
//     CAS::Cab::Entry{event, "bRetCode"}.assignBool(true);
class Cab::Entry {
public:
    Entry(const SmartPtr& cabinet, const char* key);

    void assignString(const char* string); // a copy of it
    // The cabinet frees the pointer with the routine.
    void assignPointer(void* pointer, const char* typeName, HostCallback<void(void*)> destroy);
    void assignBool(bool value);
    void assignAtom(Atom atom);

private:
    SmartPtr cabinet_;
    std::string key_;
};

}
