#pragma once

#include "forms/document/workflow/doc_form_state.h"

#include <memory>
#include <vector>

// The documents that are open, and what the distribution of forms knows of each.
class OpenDocuments {
public:
    // States are made when they are first asked for; null without a document.
    DocFormState* getDocStateForView(ViewDoc view);
    DocFormState* getDocStateForDocument(PDDoc document);
    void releaseDocStateForView(ViewDoc view);
    void releaseDocStateForDocument(PDDoc document);
    void releaseAll();

    // The document of that workflow that is in that state and on screen; null when there is none.
    DocFormState* findOpenDocState(const CAS::Text& workflowId, std::uint32_t state);
    void setFieldHighlightForAll(bool on);
    void setMessageBarStateForAll(bool shown);

private:
    DocFormState* getDocState(PDDoc document, bool isInWindow);

    std::vector<std::unique_ptr<DocFormState>> documents_;
};

OpenDocuments& GetOpenDocuments();
