#pragma once

#include "pellumo/api/table.h"

#include <cstddef>

struct FileInfo;

// PDF documents: pages, annotations, actions, fonts and name trees.
//
// Annotations, actions, fonts and name trees are their PDF objects seen another way: two handles of
// one object are equal, and none is ever released. Pages are counted.

// What getInfo of an annotation handler tells; deleteInfo frees it with its three blocks.
struct AnnotInfo {
    enum Flags : std::uint32_t { printable = 16 };

    std::uint64_t size = 0;
    std::uint32_t flags = 0;
    void* blocks[3] = {};
    std::int32_t layer = 0; // below zero: the annotation is not drawn
};
static_assert(offsetof(AnnotInfo, flags) == 8 && offsetof(AnnotInfo, blocks) == 16);
static_assert(offsetof(AnnotInfo, layer) == 40);

// How a plug-in treats the annotations of one subtype. Any routine may be null.
struct AnnotHandler {
    std::uint32_t size = 136;
    void* clientData = nullptr;
    Atom (*getType)(AnnotHandler*) = nullptr;
    AnnotInfo* (*getInfo)(AnnotHandler*, PDAnnot, PDPage) = nullptr;
    void (*deleteInfo)(AnnotHandler*, AnnotInfo*) = nullptr;
    std::uint16_t (*hostQueryA)(AnnotHandler*) = nullptr;
    std::uint16_t (*hostQueryB)(AnnotHandler*) = nullptr;
    std::uint16_t (*hostQueryC)(AnnotHandler*) = nullptr;
    std::uint16_t (*hostQueryD)(AnnotHandler*) = nullptr;
    // The page may be null: the annotation stands on none, or the caller does not know it.
    bool (*canCopy)(AnnotHandler*, PDPage, PDAnnot) = nullptr;
    void* (*copy)(AnnotHandler*, PDPage, PDAnnot) = nullptr;
    // The point is where the centre goes; null keeps the copied place.
    bool (*canPaste)(AnnotHandler*, PDPage, const FixedPoint*, void* data) = nullptr;
    PDAnnot (*paste)(AnnotHandler*, PDPage, const FixedPoint*, void* data) = nullptr;
    void (*destroyData)(AnnotHandler*, void* data) = nullptr;
    void* reserved = nullptr;
    void (*hostNotice)(AnnotHandler*) = nullptr;
    // The form XObject that shows the annotation. The mode comes last: 1 is the annotation as it
    // is, any other value its text or mark alone.
    CosObj (*getAppearance)(AnnotHandler*, PDAnnot, void* other, std::int32_t mode) = nullptr;
};
static_assert(offsetof(AnnotHandler, getType) == 16 && offsetof(AnnotHandler, canCopy) == 72);
static_assert(offsetof(AnnotHandler, getAppearance) == 128 && sizeof(AnnotHandler) == 136);

// How a plug-in copies and pastes the actions of one type. The host owns the record and ends it
// with `destroy`.
struct ActionHandler {
    std::uint32_t size = 72;
    void* clientData = nullptr;
    Atom (*getType)(ActionHandler*) = nullptr;
    bool (*canCopy)(ActionHandler*, PDAction) = nullptr;
    void* (*copy)(ActionHandler*, PDAction) = nullptr;
    bool (*canPaste)(ActionHandler*, PDDoc, void* data) = nullptr;
    PDAction (*paste)(ActionHandler*, PDDoc, void* data) = nullptr;
    void (*destroyData)(ActionHandler*, void* data) = nullptr;
    void (*destroy)(ActionHandler*) = nullptr;
};
static_assert(offsetof(ActionHandler, canCopy) == 24 && sizeof(ActionHandler) == 72);

// What checkDocPermission is asked about: an object, and what is to be done with it.
enum : std::int32_t {
    permissionDocument = 1,
    permissionPage = 2,
    permissionLink = 3,
    permissionAnnotation = 6,
    permissionForm = 7,
    permissionSignature = 8,
    permissionPortfolio = 9,
};
enum PermissionOperation : std::int32_t {
    createOperation = 2,
    removeOperation = 3,
    modifyOperation = 4,
    copyOperation = 5,
    changeSecurityOperation = 9,
    printWellOperation = 10,
    printOperation = 11,
    fillInOperation = 12, // a signature: to sign
    importDataOperation = 20,
    exportDataOperation = 21,
    spawnTemplateOperation = 25,
    goOnlineOperation = 26,
};

enum : std::uint32_t { docModified = 1 };

// One record serves all tokens of a stream, from first to last.
struct ContentToken {
    enum Type : std::int32_t { end, integer, real, bracket, keyword, string };

    Type type = end;
    std::int32_t number = 0; // an integer, or a real as 16.16 number
    // The keyword with a NUL behind it, names with their slash; the decoded string. Both last until
    // the next token is read.
    const char* bytes = nullptr;
    std::int32_t length = 0;
    std::int32_t lookahead = -1; // what the host has read behind the token
};

struct AnnotsOfPage {
    std::uint32_t count = 0;
    const PDAnnot* annotations = nullptr;
};
static_assert(offsetof(AnnotsOfPage, annotations) == 8);

// Saves under another name and leaves the document as it is.
struct SaveCopyParams {
    std::uint32_t size = 64;
    Path path = nullptr;
    FileSystem fileSystem = nullptr;
    std::byte reserved[32] = {};
    std::uint16_t saveCopy = 1;
};
static_assert(offsetof(SaveCopyParams, path) == 8 && offsetof(SaveCopyParams, saveCopy) == 56);
static_assert(sizeof(SaveCopyParams) == 64);

struct SaveParams {
    enum Flags : std::uint16_t {
        full = 1,
        copy = 2,
        linearized = 4,
        incremental = 0x40,
        automatic = 0x1000, // nobody has asked for it, and nobody is to notice
    };

    std::uint64_t size = 144;
    std::uint16_t flags = 0;
    Path path = nullptr; // null: the document's own file
    FileSystem fileSystem = nullptr;
    std::byte reserved[96] = {};
    std::uint32_t secondFlags = 0;
    std::byte reservedToo[12] = {};
};
static_assert(offsetof(SaveParams, flags) == 8 && offsetof(SaveParams, path) == 16);
static_assert(offsetof(SaveParams, secondFlags) == 128 && sizeof(SaveParams) == 144);

PELU_HANDLE(PDNumberTree);

#define PELU_TABLE PDModel
#include "pellumo/api/declare_table.h"
