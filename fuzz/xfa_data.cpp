// Loads data, makes more as its description says, and saves it. The input's lines before the first
// "<" are rules of transformations, or behind "=" references to data.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/xfa/security/base forms/xfa/security/dsig
// Needs: forms/xfa/security/xml forms/xfa/security/xenc forms/xfa/dom/compare forms/xfa/dom/events
// Needs: forms/xfa/dom/kinds forms/xfa/dom/model forms/xfa/dom/names forms/xfa/dom/node
// Needs: forms/xfa/dom/protos forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som
// Needs: forms/xfa/dom/storage forms/xfa/dom/tree forms/xfa/dom/values system
// Needs: forms/xfa/data/description forms/xfa/data/model forms/xfa/data/nodes
// Needs: forms/xfa/data/records forms/xfa/data/transform forms/package/utf8_text.cpp

#include "forms/xfa/data/description/references.h"
#include "forms/xfa/data/testing.h"
#include "fuzz/engine.h"

#include <sstream>

namespace {

void followLinks(XFANodeImpl& node)
{
    if (XFADataNodeImpl* data = XFADataNodeImpl::of(&node))
        ResolveAssociation(*data, "link"_xa);
    for (XFANodeImpl* child : node.children())
        followLinks(*child);
}

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) {
        const std::size_t start = std::min(text.find('<'), text.size());
        std::vector<std::string> lines;
        std::istringstream head{std::string(text.substr(0, start))};
        for (std::string line; std::getline(head, line);)
            lines.push_back(line);
        XFATesting::Data::Options options{{"record", text.size() % 3 ? "1" : "2"}};
        for (const std::string& line : lines)
            if (!line.starts_with('='))
                options.emplace_back("transform", line.c_str());

        const XFATesting::Data data(std::string(text.substr(start)), options,
            text.size() % 4 ? "" : "incrementalLoad='forwardOnly'");
        XFADataModelImpl* model = GetXFADataModel(*data.xfa);
        if (!model)
            return;
        for (auto& window = data.window(); window.isDefined(); window.moveCurrentRecord(1)) {
            const XFANode record = window.getRecord(0);
            XFATesting::readAllValues(*record);
            followLinks(*record);
            for (const std::string& line : lines)
                if (line.starts_with('=') && window.getCurrentRecordNumber() == 0)
                    ResolveDataReference(*record, line.c_str() + 1, line.size() % 2);
        }
        data.import(data.savePacket());
        model->setSaveFormat(XFADataModelImpl::SaveFormat::package);
        data.import(data.saveDocument());
        model->setSaveFormat(XFADataModelImpl::SaveFormat::datasets);
        XFATesting::readAllValues(*model);
    });
}
