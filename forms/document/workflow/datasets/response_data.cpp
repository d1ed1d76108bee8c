/*
 * Reads an XML file in blocks through Expat until its handler meets a comment with the metadata
 * mark, then has that comment's text parsed. The rest of the file isn't read.
 */
#include "forms/document/workflow/datasets/response_data.h"

#include "forms/document/workflow/respondents.h"
#include "forms/host/files/file.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pelu_support.h"

#include <expat.h>

#include <memory>

namespace {

struct CommentReader {
    XML_Parser parser;
    std::string block;
};

// Only the first one counts; others may be what people have typed.
void OnComment(void* data, const char* comment)
{
    auto& reader = *static_cast<CommentReader*>(data);
    if (!std::string_view{comment}.starts_with("@@forms_metadata"))
        return;
    reader.block = comment;
    // Stopping for good makes XML_Parse return an error, which ends the loop in
    // ReadResponseProperties. The block has been copied by then.
    XML_StopParser(reader.parser, XML_FALSE);
}

}

CAS::Cab ReadResponseProperties(const CAS::Path& data)
{
    const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser{
        XML_ParserCreate(nullptr), XML_ParserFree};
    CommentReader reader{parser.get(), {}};
    XML_SetUserData(parser.get(), &reader);
    XML_SetCommentHandler(parser.get(), OnComment);
    tryHost([&] {
        CAS::File file;
        file.open(data, fileOpenRead);
        char block[1 << 14];
        // A block that isn't full is the last. A file of exactly 16384 bytes takes a second read
        // of 0 bytes, which tells Expat that the end has come.
        for (std::uint32_t count = sizeof block; count == sizeof block;) {
            count = file.read(block, sizeof block);
            if (XML_Parse(parser.get(), block, static_cast<int>(count), count < sizeof block)
                != XML_STATUS_OK)
                return;
        }
    });
    return ParseFormsMetadataBlock(reader.block);
}
