// Loads an XDP file, reads all that its nodes have, and saves it.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/security/base forms/security/dsig forms/security/xml
// Needs: forms/security/xenc forms/xfa/dom/compare forms/xfa/dom/events forms/xfa/dom/kinds
// Needs: forms/xfa/dom/model forms/xfa/dom/names forms/xfa/dom/node forms/xfa/dom/protos
// Needs: forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som forms/xfa/dom/storage
// Needs: forms/xfa/dom/tree forms/xfa/dom/values system forms/package/utf8_text.cpp

#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/testing.h"
#include "fuzz/engine.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) {
        const XFATesting::Document document(text);
        if (!document.xfa->getXMLNode())
            return;
        for (XFAModelImpl* model : document.xfa->getChildModels())
            XFATesting::readEverything(*model);
        const XFATesting::Document again(document.save());
        CompareXFANodes(document.xfa.get(), again.xfa.get());
    });
}
