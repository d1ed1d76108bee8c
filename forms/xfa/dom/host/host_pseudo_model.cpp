/*
 * Connects the host object to the script engine. Calls with optional or loosely typed arguments go
 * through the free functions here, which fill in defaults, convert values and choose an overload
 * before they call the host's virtual method; simpler members are bound directly. Because those
 * methods are virtual, a subclass that overrides one is reached through this same script class.
 * The two helpers that raise errors serve the fallbacks declared in the header.
 */
#include "forms/xfa/dom/host/host_pseudo_model.h"

#include "forms/engine/locale/clock_reads.h"
#include "forms/engine/locale/lc_date_time.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

using Host = XFAHostPseudoModelImpl;
using Kind = XFAScriptValue::Kind;
using std::optional;

xqString orEmpty(const optional<xqString>& text)
{
    return text.value_or(xqString::getEmpty());
}

void beep(Host& host, optional<std::int32_t> type)
{
    host.beep(type.value_or(0));
}

void exportData(Host& host, optional<xqString> file, optional<bool> asXDP)
{
    // An export is XDP unless the script passes false.
    host.exportData(orEmpty(file), asXDP.value_or(true));
}

void importData(Host& host, optional<xqString> file)
{
    host.importData(orEmpty(file));
}

void gotoURL(Host& host, const xqString& url, optional<bool> appends)
{
    host.gotoURL(url, appends.value_or(false));
}

std::int32_t messageBox(Host& host, const xqString& message, optional<xqString> title,
    optional<std::int32_t> icon, optional<std::int32_t> buttons)
{
    return host.messageBox(message, orEmpty(title), icon.value_or(0), buttons.value_or(0));
}

XFAScriptValue response(Host& host, const xqString& question, optional<xqString> title,
    optional<xqString> suggestion, optional<bool> isPassword)
{
    const xqString answer
        = host.response(question, orEmpty(title), orEmpty(suggestion), isPassword.value_or(false));
    // The null string means that no answer was given and becomes a script null, so a script can
    // tell it from an answer that was left empty.
    return answer.isNull() ? XFAScriptValue(nullptr) : XFAScriptValue(answer);
}

void print(Host& host, bool showsDialog, const xqString& first, const xqString& last, bool isSilent,
    bool shrinksToFit, bool asImage, bool isReversed, bool withAnnotations)
{
    // The page numbers arrive as strings and are turned into integers by the script value's own
    // conversion. The list fills Printing by position, so its order must match the fields there;
    // two swapped flags would still compile.
    host.print({showsDialog, XFAScriptValue(first).getInteger(), XFAScriptValue(last).getInteger(),
        isSilent, shrinksToFit, asImage, isReversed, withAnnotations});
}

// Splits at commas and drops empty pieces: "a,,b" gives "a" and "b". Blanks around a piece are not
// trimmed here. A missing list gives an empty vector, which resetData takes to mean everything.
std::vector<xqString> expressionsOf(const optional<xqString>& list)
{
    std::vector<xqString> expressions;
    const xqString text = orEmpty(list);
    // nextToken moves the position forward itself, so the loop has no step of its own.
    for (std::size_t position = 0; const auto piece = text.nextToken(","_xq, position);)
        if (!piece->isEmpty())
            expressions.push_back(*piece);
    return expressions;
}

void resetData(Host& host, optional<xqString> list)
{
    host.resetData(expressionsOf(list));
}

XFANodeImpl& nodeOf(const XFAScriptValue& value)
{
    auto* node = castObject<XFANodeImpl>(value.getObject());
    // An object that is not a node is refused with an error, so callers can use the reference
    // without a check.
    if (!node)
        ThrowEngineError(XFAError::wrongArgumentType);
    return *node;
}

void setFocus(Host& host, optional<XFAScriptValue> target)
{
    // A missing, empty or null target calls setFocus with no node. The cast gives the null the
    // pointer type that selects the node overload instead of the one for expressions.
    if (!target || target->isEmpty() || target->isNull())
        host.setFocus(static_cast<XFANodeImpl*>(nullptr));
    else if (target->getKind() == Kind::object)
        host.setFocus(&nodeOf(*target));
    else
        host.setFocus(target->getString());
}

void openList(Host& host, const XFAScriptValue& target)
{
    // Unlike for setFocus, a target is required here and there is no case for null: what is not an
    // object is read as an expression.
    if (target.getKind() == Kind::object)
        host.openList(nodeOf(target));
    else
        host.openList(target.getString());
}

}

XFAHostPseudoModelImpl::XFAHostPseudoModelImpl()
    : XFAPseudoModelImpl("hostPseudoModel"_xa)
{
}

void XFAHostPseudoModelImpl::noProperty(const char* name)
{
    ThrowXFAError(XFAError::hostLacksProperty, {"$host", name});
}

void XFAHostPseudoModelImpl::noMethod(const char* name)
{
    ThrowXFAError(XFAError::noSuchMethod, {"$host", name});
}

xqString XFAHostPseudoModelImpl::getCurrentDateTime()
{
    // The counter goes up with each call, so code that compares it before and after a script can
    // tell that the script asked for the time.
    ++xfaClockReads;
    return LcDateTime::now().format("YYYYMMDDTHHMMSS"_xq);
}

const XFAScriptClass& XFAHostPseudoModelImpl::scriptClass()
{
    using namespace XFAScript;
    constexpr XFASince everywhere{21, 0x3F}, onClients{21, 9};
    // The access check for the properties that have a setter; it holds for whatever object it is
    // given.
    constexpr auto always = [](XFAObjectImpl&) { return true; };
    // Inside this member function a plain beep or print would name the class's own method. The
    // leading :: reaches the free function of that name, which supplies the defaults.
    static const XFAScriptClass hostClass{"hostPseudoModel", &XFAObjectImpl::scriptClass(),
        {
            property<&Host::getAppType>("appType", onClients),
            property<&Host::getCurrentPage, &Host::setCurrentPage>(
                "currentPage", everywhere, always),
            property<&Host::getLanguage>("language", onClients),
            property<&Host::getName>("name", everywhere),
            property<&Host::getNumPages>("numPages", everywhere),
            property<&Host::getPlatform>("platform", onClients),
            property<&Host::getTitle, &Host::setTitle>("title", onClients, always),
            property<&Host::getVariation>("variation", onClients),
            property<&Host::getVersion>("version", onClients),
            property<&Host::getCalculationsEnabled, &Host::setCalculationsEnabled>(
                "calculationsEnabled", everywhere, always),
            property<&Host::getValidationsEnabled, &Host::setValidationsEnabled>(
                "validationsEnabled", everywhere, always),
        },
        {
            method<::beep>("beep", onClients),
            method<&Host::getCurrentDateTime>("currentDateTime", {28, 9}),
            method<&Host::getDocumentInBatch>("documentInBatch", {25, 9}),
            method<&Host::getDocumentCountInBatch>("documentCountInBatch", {25, 9}),
            method<::exportData>("exportData", onClients),
            method<::gotoURL>("gotoURL", everywhere),
            method<::importData, &Host::importDataPermsCheck>("importData", onClients),
            method<::messageBox>("messageBox", everywhere),
            method<&Host::pageDown>("pageDown", everywhere),
            method<&Host::pageUp>("pageUp", everywhere),
            method<::print>("print", onClients),
            method<::response>("response", onClients),
            method<::setFocus>("setFocus", everywhere),
            method<::resetData>("resetData", everywhere),
            method<::openList>("openList", {21, 8}),
            method<&Host::getFocus>("getFocus", {26, 0x3F}),
        }};
    return hostClass;
}
