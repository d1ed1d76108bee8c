/*
 * Writes a page layout and the store of layout records to text files, and checks that the two
 * agree. Both dumps walk their trees recursively, one line for a node or record, indented by its
 * depth. The check pairs pages by index, then walks the nodes of a page and the children of its
 * record side by side. Its result is handed to the record dump, which prints it ahead of the
 * records.
 */
#include "forms/document/xfa_output/formfields/dumps/dump_file.h"
#include "forms/document/xfa_output/formfields/dumps/dumps.h"
#include "forms/document/xfa_output/formfields/records/layout_info_store.h"
#include "forms/xfa/layout/layout.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"
#include "forms/xfa/template/containers/container.h"

namespace {

void dumpLayoutNode(DumpFile& file, XFALayoutNodeImpl& node, std::size_t depth)
{
    file.indent(depth).text() << node.getFormNode()->getClassName().view() << '['
                              << node.getName().view()
                              << "]id=" << XFALiveLayoutNodeImpl::of(node).getNodeId() << '\n';
    for (XFALayoutNodeImpl* child : node.children())
        dumpLayoutNode(file, *child, depth + 1);
}

void dumpRecord(DumpFile& file, const AFLayoutInfo& record, std::size_t depth)
{
    file.indent(depth).text() << record.layoutId;
    file.writeCosObjLine(record.getForm()).text() << '\n';
    for (const auto& child : record.getChildren())
        dumpRecord(file, *child, depth + 1);
}

// A node whose form node isn't a container counts as visible, so it needs a record to match.
bool isHidden(XFALayoutNodeImpl& node)
{
    auto* container = castObject<XFAContainerImpl>(node.getFormNode().get());
    return container && container->getEffectivePresence() != XFAPresence::visible;
}

// One cursor runs over the child records while the nodes are visited in order. A node with the id
// of the next record uses it up, a hidden node without a record is passed over and noted, and a
// visible one ends the check. Nodes 5, 6, 7 match records 5, 7 only if 6 is hidden and the
// subtrees of 5 and 7 match too.
bool matches(XFALayoutNodeImpl& node, const AFLayoutInfo& record, LayoutInfoCheck& check)
{
    auto expected = record.getChildren().begin();
    for (XFALayoutNodeImpl* child : node.children()) {
        const std::uint32_t id = XFALiveLayoutNodeImpl::of(*child).getNodeId();
        if (expected != record.getChildren().end() && (*expected)->layoutId == id) {
            if (!matches(*child, **expected++, check))
                return false;
        } else if (isHidden(*child)) {
            check.hasHiddenNodes = true;
        } else {
            return false;
        }
    }
    // A record still left over has no node in its place, so the trees differ.
    return expected == record.getChildren().end();
}

}

void DumpLayout(const std::string& name, const XFALayout& layout, const std::string& header)
{
    DumpFile file(name, header);
    for (std::size_t i = 0; const XFALayoutNode page = layout.getPage(i); ++i) {
        file.text() << "Page " << i + 1 << '\n';
        dumpLayoutNode(file, *page, 0);
    }
}

void DumpLayoutInfo(const std::string& name, const AFLayoutInfoStore& store,
    const LayoutInfoCheck& check, const std::string& header)
{
    DumpFile file(name, header);
    file.text() << (check.succeeds ? "Verification succeeded\n" : "Verification failed!\n")
                << (check.hasHiddenNodes ? "Hidden Nodes were detected\n"
                                         : "NO Hidden Nodes were detected\n");
    for (std::size_t number = 0; const auto& page : store.getPages()) {
        file.text() << "Page " << ++number << '\n';
        dumpRecord(file, *page, 0);
    }
}

LayoutInfoCheck CheckLayoutInfo(const XFALayout& layout, const AFLayoutInfoStore& store)
{
    // Different page counts fail here, and the loop, which tests this first, then reads no page.
    // So the index is good for both sides.
    LayoutInfoCheck check{.succeeds = layout.getPageCount() == store.getPages().size()};
    for (std::size_t i = 0; check.succeeds && i < store.getPages().size(); ++i) {
        const XFALayoutNode page = layout.getPage(i);
        const AFLayoutInfo& record = *store.getPages()[i];
        // A mismatch ends the walk, so the flag for hidden nodes tells only of those met before
        // it.
        check.succeeds = XFALiveLayoutNodeImpl::of(*page).getNodeId() == record.layoutId
            && matches(*page, record, check);
    }
    return check;
}
