/*
 * Loads the drawing libraries when they are first needed and runs painting work in a process of
 * its own. The first call of paintingLibrary fills a table of function pointers or raises an
 * error, and later calls return the same table. PageFile goes through it to open a document and to
 * get pages, whose owners also take their deleters from it.
 */
#include "pellumo/graphics/painting_library.h"

#include "pellumo/core/errors.h"
#include "pellumo/support/apart.h"
#include "pellumo/support/support.h"
#include "system/time_guard.h"

#include <dlfcn.h>
#include <utility>

namespace pellumo::graphics {

const PaintingLibrary& paintingLibrary()
{
    // A static local is set up once, also when threads call at the same time.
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
        = catchError([&] { painted = support::runApart(os::TimeGuard::timeForPart(), paint); });
    // Stands before the test for other errors, which go on to the caller as they are.
    if (error == errGeneral) // as when the library has crashed
        raiseError(support::registerErrorString(4, "A page is damaged and can't be drawn."));
    if (error)
        raiseError(error);
    // No error and no result means that the time ran out.
    if (!painted)
        raiseError(support::registerErrorString(4, "A page takes too long to be drawn."));
    return std::move(*painted);
}

PageFile::PageFile(const std::string& bytes)
    : document_{nullptr, paintingLibrary().g_object_unref}
{
    // GLib doesn't copy these bytes, which is why they must outlive the document. The document
    // holds a reference of its own, so this one is given up at once, even if opening failed.
    GBytes* const kept = paintingLibrary().g_bytes_new_static(bytes.data(), bytes.size());
    document_.reset(paintingLibrary().poppler_document_new_from_bytes(kept, nullptr, nullptr));
    paintingLibrary().g_bytes_unref(kept);
    if (!document_)
        raiseError(errUnreadableDoc);
}

std::unique_ptr<PopplerPage, void (*)(void*)> PageFile::getPage(std::int32_t index) const
{
    return {paintingLibrary().poppler_document_get_page(document_.get(), index),
        paintingLibrary().g_object_unref};
}

}
