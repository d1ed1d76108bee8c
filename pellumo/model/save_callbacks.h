#pragma once

#include "pellumo/api/core_tool.h"

#include <cstdint>
#include <vector>

namespace pellumo::model {

// One for each kind, null for none.
void registerSaveCallback(SaveCallback callback, std::int32_t kind, void* clientData);

// While a document is written, it is as its callbacks want to have it in the file. Each that was
// asked before is told afterwards, whatever became of the file.
class SaveCallbacksAtWork {
public:
    SaveCallbacksAtWork(CosDoc document, std::uint32_t flags)
        : document_{document}
        , flags_{flags}
    {
    }
    ~SaveCallbacksAtWork();
    SaveCallbacksAtWork(const SaveCallbacksAtWork&) = delete;

    void prepare(); // what is raised ends the save

private:
    struct Asked {
        SaveCallback callback;
        void* clientData;
    };

    CosDoc document_;
    std::uint32_t flags_;
    std::vector<Asked> asked_;
};

}
