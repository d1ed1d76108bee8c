// Opens a file, reads every object and stream, and writes the objects as a save would. Seeds:
// resources/test-forms.
//
// Needs: pellumo/core/atoms.cpp pellumo/core/errors.cpp pellumo/cos pellumo/support/numbers.cpp
// Needs: pellumo/support/secret.cpp system

#include "fuzz/memory_file.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/file_writer.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/pdf_file.h"
#include "pellumo/cos/stream_data.h"

using namespace pellumo;
using namespace pellumo::cos;

namespace {

void readAndWrite(CosDocRecord& document)
{
    getDocumentId(&document);
    FileWriter writer{document, 0};
    for (std::uint32_t number = 1; number < document.objects.size(); ++number) {
        if (document.objects[number].state == IndirectObject::State::missing)
            continue;
        document.file->objectText(document, number);
        const CosObj node
            = document.resolve(Value::reference(number, document.objects[number].generation))
                  .node();
        if (!node)
            continue;
        writer.writeObject(node);
        if (streamOf(node)) {
            std::string data = storedBytes(node);
            decodeStreamData(node, data);
        }
    }
    writer.writeCrossReference(true, nullptr);
}

}

// Atoms are never given back: with -fork=1 a new process takes over before they run out.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    CosDoc document = nullptr;
    catchError([&] {
        if (openFile(fileWith(bytes, size), document) == OpenResult::opened)
            readAndWrite(*document);
    });
    if (document)
        closeDocument(document);
    return 0;
}
