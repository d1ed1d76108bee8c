#pragma once

#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_view_user_interface.h"

// Nothing takes the place of answers that nobody may have elsewhere.
inline constexpr std::int32_t errFileHasAnswers = errFile | 0x104;

// What the plug-in does for the host's commands around forms that are sent out and collected. Each
// does nothing for a document that it doesn't concern.
//
// Responses are named by paths in the file system of their data set's embedded files.
struct WorkflowProcs {
    bool (*isCollectingDoc)(PDDoc document) = nullptr; // a data set or an archive
    void (*addReturnedForms)(PDDoc dataSet) = nullptr; // which the person chooses
    void (*exportResponses)(
        PDDoc dataSet, FileSystem fileSystem, const Path* responses, std::int32_t count)
        = nullptr;
    void (*addFiles)(PDDoc dataSet, FileSystem fileSystem, const Path* files, std::int32_t count)
        = nullptr;
    void (*archiveResponses)(
        PDDoc dataSet, FileSystem fileSystem, const Path* responses, std::int32_t count)
        = nullptr;
    void (*connectWorkflow)(PDDoc dataSet) = nullptr; // gets the responses that its server has
    void (*showInTracker)(PDDoc document) = nullptr;
    void (*idle)() = nullptr;
    bool (*canDoExtraCommand)() = nullptr;
    bool (*getNavigatorFile)(FileSystem* fileSystem, Path* path) = nullptr;
    // Questions: 1 whether the workflow goes on, 2 whether the data set may be printed, 3 what its
    // table shows of the text "value" in the column "column". Of the path "file": 4 whether this
    // copy of the data set, which is about to take the place of its file, has what others have
    // saved there meanwhile, and gets it now; 5 whether the document may take the place of that
    // file, in which answers may be. The answer is the cabinet's "return"; false where there is
    // none.
    bool (*query)(PDDoc document, std::int32_t question, HostCab answer) = nullptr;
    void* end = nullptr;
};
static_assert(sizeof(WorkflowProcs) == 12 * sizeof(void*));

// The host keeps the pointer. The entry stands here, because few have to do with it.
inline constexpr TableEntry<PeluViewUserInterfaceTable, 313, void(const WorkflowProcs* procs)>
    setWorkflowProviderProcs;
