/*
 * Reads a server's XML answer about a folder into WebItems, and converts between plain names and
 * escaped addresses. readListing turns away too long an answer, then makes a ListingReader for
 * this one reading. Its callbacks run inside XML_Parse: text gathers between the tags, end() puts
 * it into the current item, and the end of a response files that item. The asked address and the
 * paths in the answer both go through pathOf, so that they can be compared.
 */
#include "pellumo/net/web_listing.h"

#include "pellumo/api/ascii.h"

#include <expat.h>

#include <cctype>
#include <charconv>
#include <cstring>
#include <ctime>
#include <iomanip>
#include <locale>
#include <memory>
#include <sstream>

namespace pellumo::net {
namespace {

constexpr std::size_t mostItems = 100'000;

// Text that doesn't fit gives 0, the mark for an unknown time. The zone behind the seconds isn't
// read, and timegm takes the time as UTC.
std::int64_t readDate(const std::string& text)
{
    std::tm time{};
    std::istringstream input{text};
    // Day and month names are English here, whatever locale the program has set.
    input.imbue(std::locale::classic());
    input >> std::get_time(&time, "%a, %d %b %Y %H:%M:%S");
    return input ? timegm(&time) : 0;
}

// "/a//" becomes "/a", and "/" becomes empty, so the root of a server has the empty path.
std::string withoutEndSlash(std::string path)
{
    while (path.ends_with('/'))
        path.pop_back();
    return path;
}

// Behind the server, without escapes.
std::string pathOf(std::string_view address)
{
    if (const std::size_t scheme = address.find("://"); scheme != address.npos) {
        const std::size_t path = address.find('/', scheme + 3);
        address = path == address.npos ? "" : address.substr(path);
    }
    // The query is cut off before the escapes are read, or an escaped question mark in a name
    // would end the path there. "/a%20b/?x" gives "/a b".
    return withoutEndSlash(unescapeAddress(address.substr(0, address.find_first_of("?#"))));
}

class ListingReader {
public:
    explicit ListingReader(std::string folder)
        : folder_{std::move(folder)}
    {
    }

    std::optional<std::vector<WebItem>> read(const std::string& answer, bool* isWhole)
    {
        // With the space as separator expat reports "DAV: response" whatever prefix the server
        // chose, and begin() and end() compare with such names.
        const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser{
            XML_ParserCreateNS(nullptr, ' '), XML_ParserFree};
        parser_ = parser.get();
        XML_SetUserData(parser_, this);
        XML_SetElementHandler(
            parser_,
            [](void* self, const char* name, const char**) {
                static_cast<ListingReader*>(self)->begin(name);
            },
            [](void* self, const char* name) { static_cast<ListingReader*>(self)->end(name); });
        XML_SetCharacterDataHandler(parser_, [](void* self, const char* text, int length) {
            static_cast<ListingReader*>(self)->text_.append(text, static_cast<std::size_t>(length));
        });
        // No listing declares anything, and what is declared can unfold without end.
        XML_SetStartDoctypeDeclHandler(
            parser_, [](void* self, const char*, const char*, const char*, int) {
                XML_StopParser(static_cast<ListingReader*>(self)->parser_, XML_FALSE);
            });
        // readListing has limited the size to 64 MiB, so the cast to int loses nothing.
        const bool isRead = XML_Parse(parser_, answer.data(), static_cast<int>(answer.size()), true)
            == XML_STATUS_OK;
        // This error means that the outermost element was closed properly and something follows
        // it. An answer that breaks off inside the listing gives another error, and so nothing,
        // even to those who pass isWhole.
        const bool isFollowed = XML_GetErrorCode(parser_) == XML_ERROR_JUNK_AFTER_DOC_ELEMENT;
        if (isWhole)
            *isWhole = isRead;
        if (!isListing_ || !(isRead || (isWhole && isFollowed)))
            return std::nullopt;
        return std::move(items_);
    }

private:
    void begin(std::string_view name)
    {
        text_.clear();
        if (name == "DAV: multistatus")
            isListing_ = true;
        else if (name == "DAV: response")
            item_ = {}, path_.clear();
        else if (name == "DAV: collection")
            item_.isFolder = true;
    }

    // item_ is emptied at the start of a response, so a size that from_chars can't read stays 0.
    void end(std::string_view name)
    {
        // The first href with a path counts, as properties further down may hold hrefs of their
        // own.
        if (name == "DAV: href" && path_.empty())
            path_ = pathOf(text_);
        else if (name == "DAV: getcontentlength")
            std::from_chars(text_.data(), text_.data() + text_.size(), item_.size);
        else if (name == "DAV: getlastmodified")
            item_.modified = readDate(text_);
        else if (name == "DAV: getetag")
            item_.version = text_;
        else if (name == "DAV: response")
            finishItem();
        text_.clear();
    }

    void finishItem()
    {
        // With the folder "/a" the path "/a/b" gives the name "b", and "/a" itself keeps the empty
        // name.
        if (path_ != folder_)
            item_.name = path_.substr(path_.rfind('/') + 1);
        // A nameless item other than the folder would pass for the folder itself.
        if (item_.name == "." || item_.name == ".." || (item_.name.empty() && path_ != folder_))
            return;
        // Without an etag the time and the size stand in: 60 and 5 give "60-5".
        if (item_.version.empty())
            item_.version = std::to_string(item_.modified) + "-" + std::to_string(item_.size);
        items_.push_back(std::move(item_));
        // The stop makes XML_Parse fail with an error that isn't the one for trailing text, so too
        // many items give no listing at all.
        if (items_.size() > mostItems)
            XML_StopParser(parser_, XML_FALSE);
    }

    const std::string folder_;
    XML_Parser parser_ = nullptr;
    bool isListing_ = false;
    std::string text_;
    std::string path_; // of the item
    WebItem item_;
    std::vector<WebItem> items_;
};

}

// isWhole is left as it was when the answer is too long to be read.
std::optional<std::vector<WebItem>> readListing(
    const std::string& answer, const std::string& address, bool* isWhole)
{
    return answer.size() > longestListing ? std::nullopt
                                          : ListingReader{pathOf(address)}.read(answer, isWhole);
}

std::string makeItemAddress(std::string folder, const std::string& name)
{
    if (!folder.ends_with('/'))
        folder += '/';
    // The slash isn't among the characters that are kept, so a name stays one part of the path.
    // Bytes from 0x80 on are escaped one by one, without asking isalnum, which depends on the
    // locale.
    for (const unsigned char c : name)
        if (c < 0x80 && (std::isalnum(c) || std::strchr("-._~!'()*,:@", c)))
            folder += static_cast<char>(c);
        else
            folder += percentEscape(static_cast<char>(c));
    return folder;
}

std::string unescapeAddress(std::string_view address)
{
    std::string plain;
    for (std::size_t i = 0; i < address.size(); ++i) {
        // An escaped zero byte is treated like no escape and stays as it is written. For "%41b"
        // the byte is "A", and i skips the two digits before the loop moves on to "b".
        const char byte = readPercentEscape(address.substr(i)).value_or('\0');
        plain += byte ? byte : address[i];
        i += byte ? 2 : 0;
    }
    return plain;
}

}
