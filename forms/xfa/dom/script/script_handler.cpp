/*
 * Keeps script handlers and their monitor pointing at each other, and translates activities
 * between code, name and enum value. A handler joins and leaves through setMonitor, also when it
 * is constructed, copied or destroyed; a monitor that goes first only clears the handlers'
 * pointers. The translations share one table, in which the position of a name is its code.
 */
#include "forms/xfa/dom/script/script_handler.h"

#include "forms/xfa/dom/values/attribute.h"

namespace {

// By their codes.
constexpr std::string_view activityNames[] = {"", "calculate", "calcProperty", "validate",
    "initialize", "preSave", "postSave", "prePrint", "postPrint", "ready", "docReady", "docClose",
    "preSubmit", "preExecute", "postExecute", "preOpen", "indexChange", "predicate", "preSign",
    "postSign", "postSubmit", "postOpen", "validationState", "", "enter", "exit", "mouseEnter",
    "mouseExit", "change", "click", "full", "mouseUp", "mouseDown"};

}

XFAScriptMonitor::~XFAScriptMonitor()
{
    for (XFAScriptHandler* handler : handlers_)
        handler->monitor_ = nullptr;
}

void XFAScriptHandler::setMonitor(XFAScriptMonitor* monitor)
{
    // The old monitor is told while the handler is still in its list. Giving the same monitor
    // again also reports a removal, and moves the handler to the end of the list.
    if (monitor_) {
        monitor_->handlerRemoved(*this);
        std::erase(monitor_->handlers_, this);
    }
    monitor_ = monitor;
    if (monitor)
        monitor->handlers_.push_back(this);
}

XFAActivityCode XFAScriptHandler::getActivityCode(const xqString& name)
{
    const auto found = std::ranges::find(activityNames, name.view());
    return found != std::end(activityNames) ? static_cast<XFAActivityCode>(found - activityNames)
                                            : XFAActivityCode::none;
}

xqString XFAScriptHandler::getActivityName(XFAActivityCode code)
{
    // A negative code becomes a huge index here, so the one comparison with the size covers both
    // ends.
    const auto index = static_cast<std::size_t>(code);
    return xqString::borrow(index < std::size(activityNames) && !activityNames[index].empty()
            ? activityNames[index]
            : "other");
}

std::optional<XFAActivity> XFAScriptHandler::getActivityValue(XFAActivityCode code)
{
    const xqString name = getActivityName(code);
    // Relies on initialize being the first keyword of the table and on values without gaps: the
    // third keyword is taken as initialize plus 2.
    XFAEnumValue value = valueOf(XFAActivity::initialize);
    for (const XFAEnumKeyword& keyword : XFAEnumTable(value).keywords) {
        if (name.view() == keyword.text)
            return XFAActivity{value};
        ++value;
    }
    return std::nullopt;
}
