#pragma once

#include "forms/util/files/temp_files.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <memory>
#include <type_traits>

// The document as its file was when it ended there. Others have appended what they changed.
class FormerRevision {
public:
    FormerRevision(PDDoc document, std::uint32_t end);

    PDDoc get() const { return document_.get(); } // null where the file was written anew since

    // Where the file ended before anybody appended something; 0 where it can't be read.
    static std::uint32_t findFirstEnd(PDDoc document);
    // Where the file ended before somebody filled in its XFA form in a browser, whatever others
    // have appended since that leaves the data alone. 0 when nobody has, or the file was written
    // anew since.
    static std::uint32_t findEndBeforeBrowser(PDDoc document);
    // A browser has written the form's data last, whoever has written the file anew since.
    static bool hasDataOfBrowser(PDDoc document);
    // So has a program that fills in forms of others, and that nobody knows. Viewers call the data
    // an embedded file.
    static bool hasDataOfUnknown(PDDoc document);
    static bool hasDataOfThisProgram(PDDoc document);

private:
    struct Close {
        void operator()(PDDoc document) const;
    };

    TempFilePath copy_;
    std::unique_ptr<std::remove_pointer_t<PDDoc>, Close> document_; // closed before its file goes
};
