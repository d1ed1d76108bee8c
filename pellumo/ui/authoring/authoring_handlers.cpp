#include "pellumo/ui/authoring/authoring_handlers.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/authoring/widget_selection.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <map>
#include <set>
#include <string>

namespace pellumo::ui {
namespace {

struct Registered {
    AuthoringHandlerRecord* handler;
    std::set<Atom> subtypes;
    std::map<Atom, std::int32_t> tools; // with the permission that each needs
};

std::vector<Registered> registered;

// Has the handler fill a cabinet under "0", "1" and so on, and reads each of these.
template <class Read>
void readList(
    AuthoringHandlerRecord* handler, void (*fill)(AuthoringHandlerRecord*, HostCab), Read read)
{
    const HostCab list = text::newCab();
    view::callOut([&] { fill(handler, list); });
    for (int i = 0; text::cabHasKey(list, std::to_string(i).c_str()); ++i)
        read(list, std::to_string(i).c_str());
    text::destroyCab(list);
}

}

void registerAuthoringHandler(AuthoringHandlerRecord* handler)
{
    Registered entry{handler};
    readList(handler, handler->getAnnotTypes, [&](HostCab list, const char* key) {
        entry.subtypes.insert(text::getCabAtom(list, key, Atom::none));
    });
    readList(handler, handler->getToolbarDescription, [&](HostCab list, const char* key) {
        if (const HostCab tool = text::getCabCab(list, key))
            entry.tools[text::getCabAtom(tool, "ToolName", Atom::none)]
                = text::getCabInt(tool, "EnablePerm", 0);
    });
    registered.push_back(std::move(entry));
}

void endAuthoringHandlers()
{
    forgetCopiedAnnots();
    for (const Registered& each : std::exchange(registered, {}))
        view::callOut([&] { each.handler->destroy(each.handler); });
}

AuthoringHandlerRecord* authoringHandlerOf(Atom subtype)
{
    for (const Registered& each : registered)
        if (each.subtypes.contains(subtype))
            return each.handler;
    return nullptr;
}

AuthoringHandlerRecord* authoringHandlerOfTool(ViewDoc document, Atom tool)
{
    for (const Registered& each : registered) {
        const auto found = each.tools.find(tool);
        if (found == each.tools.end())
            continue;
        const std::int32_t object = found->second >> 16, operation = found->second & 0xFFFF;
        if ((!object || view::checkDocPermission(document, object, operation))
            && view::callOut(
                [&] { return each.handler->getDocAuthoringFlags(each.handler, document, tool); }))
            return each.handler;
    }
    return nullptr;
}

AuthoringHandlerRecord* authoringHandlerToChange(ViewDoc document, PDAnnot annotation)
{
    AuthoringHandlerRecord* handler = authoringHandlerOf(model::getAnnotType(annotation));
    const bool mayChange
        = handler && !(model::getAnnotFlags(annotation) & annotLocked) && view::callOut([&] {
              return handler->getAnnotAuthoringFlags(handler, document, annotation, Atom::none);
          });
    return mayChange ? handler : nullptr;
}

void addItemsOfAuthoringHandlers(ViewDoc document, Menu contextMenu)
{
    for (const Registered& each : registered)
        view::callOut([&] {
            each.handler->addContextMenuItems(
                each.handler, document, view::getPageView(document), contextMenu);
        });
}

}
