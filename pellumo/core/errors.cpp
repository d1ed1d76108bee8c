#include "pellumo/core/errors.h"

#include <cstdio>
#include <cstdlib>
#include <vector>

namespace pellumo {
namespace {

struct ExceptionFrame {
    void* environment;
    void (*handler)();
};

std::vector<ExceptionFrame> frames;
std::int32_t lastCode = 0;

}

void raiseError(std::int32_t code)
{
    lastCode = code;
    if (frames.empty())
        throw UnframedError{code};
    frames.back().handler();
    std::fprintf(
        stderr, "pellumo: an error handler returned (error 0x%08X)\n", static_cast<unsigned>(code));
    std::abort();
}

void raiseError(std::int32_t code, const char* what)
{
    std::fprintf(stderr, "pellumo: %s\n", what);
    raiseError(code);
}

void pushExceptionFrame(void* environment, void (*handler)())
{
    frames.push_back({environment, handler});
}

void popExceptionFrame()
{
    if (!frames.empty())
        frames.pop_back();
}

std::int32_t lastErrorCode()
{
    return lastCode;
}

void detail::throwHostErrorSignal()
{
    throw HostErrorSignal{};
}

}
