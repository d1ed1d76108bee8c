#pragma once

#include "pellumo/core/atoms.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/object_parser.h"
#include "pellumo/cos/object_writer.h"
#include "pellumo/cos/objects.h"
#include "pellumo/support/support.h"
#include "pellumo/testing/host_test.h"

#include <cstring>
#include <string>
#include <string_view>
#include <vector>

namespace pellumo::cos {

inline Atom key(const char* name)
{
    return internAtom(name);
}

// The object as a file would hold it.
inline std::string text(CosObj object)
{
    std::string result;
    writeValue(result, Value{object}, {});
    return result;
}

// A direct object of the document.
inline CosObj parseInto(CosDoc document, std::string_view text)
{
    return document->resolve(ObjectParser{*document, text, 0}.parse()).handle();
}

// A stream of the document that holds these bytes as they are.
inline CosObj streamOf(CosDoc document, std::string_view bytes)
{
    const ByteStream source
        = support::openMemoryReadStream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
    const CosObj null = getNullObject(),
                 stream = newStream(document, true, source, 0, false, null, null, -1);
    support::closeStream(source);
    return stream;
}

class CosTest : public HostTest {
protected:
    ~CosTest() override
    {
        for (const CosDoc document : documents_)
            closeDocument(document);
    }

    // Closes the document at the end of the test.
    CosDoc open(CosDoc document)
    {
        documents_.push_back(document);
        return document;
    }

    // A direct object of a document of its own.
    CosObj parse(const std::string& text) { return parseInto(open(newDocument()), text); }

private:
    std::vector<CosDoc> documents_;
};

}
