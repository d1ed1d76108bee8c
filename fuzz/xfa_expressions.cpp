// Each line is a SOM expression that is followed in one small form; behind "=" it is assigned to.
// Expressions may call the methods of nodes, so they change the form too.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/xfa/security/base forms/xfa/security/dsig
// Needs: forms/xfa/security/xml forms/xfa/security/xenc forms/xfa/dom/compare forms/xfa/dom/events
// Needs: forms/xfa/dom/kinds forms/xfa/dom/model forms/xfa/dom/names forms/xfa/dom/node
// Needs: forms/xfa/dom/protos forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som
// Needs: forms/xfa/dom/storage forms/xfa/dom/tree forms/xfa/dom/values system
// Needs: forms/package/utf8_text.cpp

#include "forms/xfa/dom/testing.h"
#include "fuzz/engine.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    const XFATesting::Document document(XFATesting::xdpOf(R"(
      <subform name="form">
        <proto><field id="p" w="1in"><border><edge/><edge/></border></field></proto>
        <area><field name="a" use="#p"/><field name="b.c"><value><text>t</text></value></field></area>
        <subform name="row"><field name="a"/></subform>
        <subform name="row"><field name="a"><value><exData><body
          xmlns="http://www.w3.org/1999/xhtml"><p>rich</p></body></exData></value></field></subform>
      </subform>)",
        "<other k='v'>text</other>"));
    const XFANode start = &document["form.row[1].a"];

    std::size_t position = 0;
    const xqString lines(std::string_view(reinterpret_cast<const char*>(bytes), size));
    while (const auto line = lines.nextToken("\n"_xq, position))
        feedEngine(bytes, size, [&](std::string_view) {
            if (const auto equals = line->findChar('='))
                start->assignNode(line->substring(0, *equals), line->substring(*equals + 1),
                    XFAAssignMode::assign);
            else
                for (const XFATree& found : start->resolveNodes(*line)->snapshot())
                    found->getSOMExpression();
        });
    return feedEngine(bytes, size, [&](std::string_view) { document.save(); });
}
