#pragma once

#include "forms/util/values/cagg.h"
#include "pellumo/api/pd_model.h"

// The handlers through which the host's documents reach widget annotations and form actions.

// What the handler of widgets hands out as a copy: the properties of the field and of the widget.
struct WidgetCopyData {
    CAgg field;
    CAgg widget;
};

void InstallWidgetAnnotHandler();
void RemoveWidgetAnnotHandler();
void InstallFormActionHandlers();

// Answers the host for one subtype of annotations. This one shows what their files say.
class CPDAnnotHandler {
public:
    CPDAnnotHandler();
    virtual ~CPDAnnotHandler() = default;
    CPDAnnotHandler(const CPDAnnotHandler&) = delete;
    CPDAnnotHandler& operator=(const CPDAnnotHandler&) = delete;

    void registerWithHost() { PDModel.registerAnnotHandler(&record_); }

    virtual Atom getType() { return Atom::none; }
    // The page may be null.
    virtual bool canCopy(PDPage, PDAnnot) { return false; }
    virtual void* copy(PDPage, PDAnnot) { return nullptr; }
    virtual bool canPaste(PDPage, const FixedPoint*, void*) { return false; }
    virtual PDAnnot paste(PDPage page, const FixedPoint* centre, void* data);
    virtual void destroyData(void*) { }
    virtual CosObj getAppearance(PDAnnot annotation, std::int32_t mode);

private:
    AnnotHandler record_;
};
