#pragma once

#include <memory>

namespace pellumo::fonts {

struct Uncount {
    void operator()(auto* object) const
    {
        if (--object->references == 0)
            delete object;
    }
};

// One reference of an object that counts them. Whoever makes such an object has the first.
template <class Object> using Counted = std::unique_ptr<Object, Uncount>;

// One more; null stays null.
template <class Object> Counted<Object> hold(Object* object)
{
    if (object)
        ++object->references;
    return Counted<Object>{object};
}

}
