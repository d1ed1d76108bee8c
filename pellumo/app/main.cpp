#include "pellumo/core/host.h"

#include <cstdio>

int main()
{
    pellumo::startHost();
    std::fputs("usage: run [FILE] [COMMAND...]\n", stderr);
    return 2;
}
