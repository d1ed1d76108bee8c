#include "pellumo/graphics/painting_library.h"

#include "pellumo/core/errors.h"
#include "pellumo/support/apart.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <ctime>
#include <dlfcn.h>
#include <utility>

namespace pellumo::graphics {

const PaintingLibrary& paintingLibrary()
{
    static const PaintingLibrary loaded = [] {
        // It brings Cairo along.
        void* library = dlopen("libpoppler-glib.so.8", RTLD_NOW | RTLD_LOCAL);
        if (!library)
            raiseError(errMissingLibrary, dlerror());
        PaintingLibrary functions{};
#define FUNCTION(name)                                                                             \
    functions.name = reinterpret_cast<decltype(functions.name)>(dlsym(library, #name));            \
    if (!functions.name)                                                                           \
        raiseError(errMissingLibrary, dlerror());
        PAINTING_FUNCTIONS(FUNCTION)
#undef FUNCTION
        return functions;
    }();
    return loaded;
}

std::string paintApart(const std::function<std::string()>& paint)
{
    std::optional<std::string> painted;
    const std::int32_t error
        = catchError([&] { painted = support::runApart(timeForAPage, paint); });
    if (error == errGeneral) // as when the library has crashed
        raiseError(support::registerErrorString(4, "A page is damaged and can't be drawn."));
    if (error)
        raiseError(error);
    if (!painted)
        raiseError(support::registerErrorString(4, "A page takes too long to be drawn."));
    return std::move(*painted);
}

// A small file can have any number of pages that each keep to their time.
std::chrono::milliseconds PageFile::timeFor(const std::string& bytes)
{
    return 2 * timeForAPage
        + std::chrono::milliseconds{bytes.size() / 50}; // much more than a real page takes
}

PageFile::PageFile(const std::string& bytes, std::chrono::milliseconds used)
    : document_{nullptr, paintingLibrary().g_object_unref}
    , time_{timeFor(bytes) - used}
{
    GBytes* const kept = paintingLibrary().g_bytes_new(bytes.data(), bytes.size());
    document_.reset(paintingLibrary().poppler_document_new_from_bytes(kept, nullptr, nullptr));
    paintingLibrary().g_bytes_unref(kept);
    if (!document_)
        raiseError(errUnreadableDoc);
}

std::unique_ptr<PopplerPage, void (*)(void*)> PageFile::startPage(std::int32_t index) const
{
    const std::chrono::milliseconds used{std::clock() / (CLOCKS_PER_SEC / 1000)};
    support::grantTime(std::clamp<std::chrono::milliseconds>(
        time_ - used, std::chrono::milliseconds{1}, timeForAPage));
    return {paintingLibrary().poppler_document_get_page(document_.get(), index),
        paintingLibrary().g_object_unref};
}

}
