#pragma once

#include "pellumo/api/pd_model.h"

#include <filesystem>
#include <memory>
#include <string>

// The files that are embedded in open documents, as a file system: a path names one by its key. It
// reads "attachment:3|//KEY".

namespace pellumo::model {

// What a document was opened from. It works on a copy of its own, which is put back when it is
// saved.
class AttachedFile {
public:
    // Null for a path of another file system. Raises what keeps the file from being read.
    static std::unique_ptr<AttachedFile> extract(Path path);
    ~AttachedFile();
    AttachedFile(const AttachedFile&) = delete;

    const std::filesystem::path& copy() const { return copy_; }
    PDDoc portfolio() const; // null once that has closed
    bool isAt(Path path) const;
    PDFileSpec specification() const; // null once it is gone
    void putBack() const; // raises when the portfolio is gone, or no longer has the file

private:
    AttachedFile(std::string address, std::filesystem::path copy);

    const std::string address_;
    const std::filesystem::path copy_;
};

void getPortfolioRootFolder(PDDoc document, FileSystem* fileSystem, Path* folder);
void forgetPortfolio(PDDoc document); // which closes

// Lent: the document out of which this one was opened, or null.
PDDoc getParentDocument(PDDoc document);
PDFileSpec getParentFile(PDDoc document);
// Whether the document was opened from there.
bool isOpenedFrom(PDDoc document, Path path);

}
