// Loads an XDP file, reads all that its nodes have, and saves it.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/xfa/security/base forms/xfa/security/dsig
// Needs: forms/xfa/security/xml forms/xfa/security/xenc forms/xfa/dom/compare forms/xfa/dom/events
// Needs: forms/xfa/dom/kinds forms/xfa/dom/model forms/xfa/dom/names forms/xfa/dom/node
// Needs: forms/xfa/dom/protos forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som
// Needs: forms/xfa/dom/storage forms/xfa/dom/tree forms/xfa/dom/values system
// Needs: forms/package/utf8_text.cpp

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
