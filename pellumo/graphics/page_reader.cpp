#include "pellumo/graphics/page_reader.h"

#include "pellumo/core/errors.h"
#include "pellumo/graphics/painting_library.h"

#include <algorithm>
#include <memory>
#include <unicode/utf8.h>

namespace pellumo::graphics {
namespace {

// The marks around words that run from right to left have no place on the page.
bool isDirectionMark(char32_t character)
{
    return character == 0x200E || character == 0x200F
        || (character >= 0x202A && character <= 0x202E);
}

std::u32string visibleCharacters(const std::string& text)
{
    std::u32string characters;
    const auto length = static_cast<std::int32_t>(text.size());
    for (std::int32_t i = 0; i < length;) {
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(text.data(), i, length, character);
        if (!isDirectionMark(static_cast<char32_t>(character)))
            characters += static_cast<char32_t>(character);
    }
    return characters;
}

}

std::vector<PageText> readPDFText(const std::string& file)
{
    const PaintingLibrary& library = paintingLibrary();
    GBytes* const bytes = library.g_bytes_new(file.data(), file.size());
    const std::unique_ptr<PopplerDocument, void (*)(void*)> document{
        library.poppler_document_new_from_bytes(bytes, nullptr, nullptr), library.g_object_unref};
    library.g_bytes_unref(bytes);
    if (!document)
        raiseError(errUnreadableDoc);
    std::vector<PageText> pages(
        static_cast<std::size_t>(library.poppler_document_get_n_pages(document.get())));
    for (std::size_t index = 0; index < pages.size(); ++index) {
        const std::unique_ptr<PopplerPage, void (*)(void*)> page{
            library.poppler_document_get_page(document.get(), static_cast<int>(index)),
            library.g_object_unref};
        if (!page)
            continue;
        const std::unique_ptr<char, void (*)(void*)> text{
            library.poppler_page_get_text(page.get()), library.g_free};
        PopplerRectangle* places = nullptr;
        unsigned count = 0;
        library.poppler_page_get_text_layout(page.get(), &places, &count);
        const std::unique_ptr<PopplerRectangle, void (*)(void*)> owned{places, library.g_free};
        PageText& read = pages[index];
        read.characters = visibleCharacters(text ? text.get() : "");
        read.characters.resize(std::min<std::size_t>(read.characters.size(), count));
        for (std::size_t i = 0; i < read.characters.size(); ++i)
            read.boxes.push_back({places[i].x1, places[i].y1, places[i].x2, places[i].y2});
    }
    return pages;
}

}
