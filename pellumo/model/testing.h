#pragma once

#include "pellumo/cos/testing.h"
#include "pellumo/model/model.h"

#include <filesystem>
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

namespace pellumo {

class ModelTest : public HostTest {
protected:
    ~ModelTest() override
    {
        for (const PDDoc document : documents_)
            PDModel.closeDoc(document);
        if (!folder_.empty())
            std::filesystem::remove_all(folder_);
    }

    // Closes the document at the end of the test.
    PDDoc open(PDDoc document)
    {
        documents_.push_back(document);
        return document;
    }

    PDDoc openFile(const std::string& name, bool (*authorize)(PDDoc) = nullptr)
    {
        const OwnedPath path = pathOf(name);
        return open(PDModel.openDoc(path.get(), nullptr, authorize, true));
    }

    // One of resources/test-forms/.
    PDDoc openForm(const std::string& name) { return openFile("resources/test-forms/" + name); }

    // A document with that many pages of 100 by 100.
    PDDoc newDocument(int pageCount)
    {
        const PDDoc document = open(CoreTool.newScratchDoc());
        for (int i = 0; i < pageCount; ++i)
            PDModel.releasePage(
                PDModel.createPage(document, i - 1, {0, fixedFromInt(100), fixedFromInt(100), 0}));
        return document;
    }

    struct PathReleaser {
        void operator()(Path path) const { PeluSupport.releasePath(nullptr, path); }
    };
    using OwnedPath = std::unique_ptr<std::remove_pointer_t<Path>, PathReleaser>;

    static OwnedPath pathOf(const std::string& name)
    {
        const std::string path = std::filesystem::absolute(name);
        return OwnedPath{
            PeluSupport.createPath(nullptr, internAtom("POSIXPath"), path.c_str(), nullptr)};
    }

    // A path in a folder of this test's own.
    std::string newFile(const char* name)
    {
        if (folder_.empty()) {
            folder_ = std::filesystem::temp_directory_path() / "pellumo-model-XXXXXX";
            mkdtemp(folder_.data());
        }
        return folder_ + "/" + name;
    }

    // Writes the document whole; the path of that file.
    std::string saveToNewFile(PDDoc document, const char* name)
    {
        // A document that is still open keeps its file.
        const std::string file = newFile((std::to_string(++savedFiles_) + name).c_str());
        const OwnedPath path = pathOf(file);
        SaveParams params;
        params.flags = SaveParams::full;
        params.path = path.get();
        PDModel.saveWithParams(document, &params);
        return file;
    }

    static CosObj dictionaryOf(PDDoc document, int page)
    {
        const PDPage held = PDModel.acquirePage(document, page);
        const CosObj dictionary = PDModel.getPageCosObj(held);
        PDModel.releasePage(held);
        return dictionary;
    }

private:
    std::vector<PDDoc> documents_;
    std::string folder_;
    int savedFiles_ = 0;
};

}
