#include "forms/document/workflow/online/service_requests.h"

#include "forms/engine/base/xml_text.h"

namespace {

std::string escape(const std::string& text, XMLTextContext context)
{
    return std::string{EscapeXMLText(xqString(std::string_view{text}), context).view()};
}

std::string element(const std::string& name, const std::string& text)
{
    return "<" + name + ">" + escape(text, XMLTextContext::content) + "</" + name + ">";
}

// Editors leave a tag at the end of a message. What people have written in such signs, a link say
// or
// "< 5 but > 3", stays.
std::string withoutLastTag(const std::string& message)
{
    const std::size_t start = message.rfind('<'), end = message.rfind('>');
    constexpr std::size_t shortest = 5;
    if (start == message.npos || end == message.npos || start + shortest >= end
        || message.compare(start + 1, 4, "http") == 0 || message[start + 1] == ' ')
        return message;
    return message.substr(0, start) + message.substr(end + 1);
}

}

std::string ShareRequest::text() const
{
    std::string request = "<request><share>";
    for (const std::string& user : users)
        request += element("user", user);
    request += element("node", nodeId) + "</share>";
    if (subject)
        request += element("subject", *subject);
    if (message)
        request += element("message", withoutLastTag(*message));
    request += element("level", isForThemAlone ? "1" : "2");
    if (forcesEmail)
        request += element("forceemail", "true");
    return request + "</request>";
}

std::string BuildACLRequest(const std::vector<ParticipantAccess>& accessList)
{
    std::string request = R"(<request><acl inherit="true">)";
    for (const ParticipantAccess& entry : accessList) {
        const char* rights = (entry.rights & ParticipantAccess::full) == ParticipantAccess::full
            ? "full"
            : entry.rights & ParticipantAccess::contribute ? "contributor"
                                                           : "";
        request += R"(<user id=")" + escape(entry.user, XMLTextContext::quotedAttribute)
            + R"(" rights=")" + rights + R"("/>)";
    }
    return request + "</acl></request>";
}
