/*
 * Supplies the default answers to the host's questions about one kind of annotation. A kind is
 * supported by deriving from this class and overriding the questions it can answer; what is left
 * alone reports no flags, makes no annotation and changes none. Registration passes the object to
 * the host, so it must be created with new and not be owned elsewhere.
 */
#pragma once

#include "pellumo/api/authoring.h"

// What the host's form-edit mode asks about one kind of annotation; pellumo/api/authoring.h tells
// the rules. This base refuses everything.
class CAVAuthoringHandler {
public:
    CAVAuthoringHandler();
    virtual ~CAVAuthoringHandler() = default;
    CAVAuthoringHandler(const CAVAuthoringHandler&) = delete;
    CAVAuthoringHandler& operator=(const CAVAuthoringHandler&) = delete;

    // The host deletes the handler when it is done with it.
    void registerWithHost();

    virtual void getToolbarDescription(HostCab) { }
    virtual void getAnnotTypes(HostCab) { }
    virtual std::uint32_t getDocAuthoringFlags(ViewDoc, Atom) { return 0; }
    virtual std::uint32_t getAnnotAuthoringFlags(ViewDoc, PDAnnot, Atom) { return 0; }
    // The output annotation is left unwritten, so a caller has to go by the result.
    virtual std::int32_t createAtPoint(Atom, PageView, const FixedPoint*, PDAnnot*) { return 0; }
    virtual std::int32_t createInRect(Atom, PageView, const FixedRect*, PDAnnot*) { return 0; }
    virtual bool moveAnnot(PDAnnot, PageView, const FixedRect*) { return false; }
    virtual bool resizeAnnot(PDAnnot, PageView, const FixedRect*) { return false; }
    virtual bool deleteAnnot(PDAnnot, PageView) { return false; }
    virtual bool canCopyAnnot(ViewDoc, PDPage, PDAnnot) { return false; }
    virtual PDAnnotCopy copyAnnot(ViewDoc, PDPage, PDAnnot) { return nullptr; }
    virtual bool canPasteAnnot(ViewDoc, PDPage, const FixedPoint*, PDAnnotCopy) { return false; }
    virtual PDAnnot pasteAnnot(ViewDoc, PDPage, const FixedPoint*, PDAnnotCopy);
    // The base never hands out a copy. An override of copyAnnot that allocates one needs its
    // counterpart here.
    virtual void destroyAnnotCopy(PDAnnotCopy) { }
    virtual void addContextMenuItems(ViewDoc, PageView, Menu) { }
    virtual bool onHostCallback16() { return false; }
    virtual bool onHostCallback17() { return false; }
    virtual bool onHostCallback18() { return false; }
    virtual void* onHostCallback19() { return nullptr; }
    // False also means that neither size was written.
    virtual bool getMinimumAnnotSize(PDAnnot, Fixed*, Fixed*) { return false; }

private:
    AuthoringHandlerRecord handlerRecord_;
};
