/*
 * Grows the string to its capacity, which does not reallocate, and overwrites all of it.
 */
#include "pellumo/support/secret.h"

#include <string.h>

namespace pellumo::support {

void wipe(std::string& text)
{
    text.resize(text.capacity());
    ::explicit_bzero(text.data(), text.size());
    text.clear();
}

}
