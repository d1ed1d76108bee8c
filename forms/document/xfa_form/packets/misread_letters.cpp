#include "forms/document/xfa_form/packets/misread_letters.h"

#include "forms/engine/xml/child_elements.h"
#include "forms/package/utf8_text.h"
#include "forms/util/web/url_escape.h"

#include <algorithm>
#include <string>

namespace {

bool isASCII(std::string_view text)
{
    return std::ranges::all_of(text, [](char c) { return c >= 0; });
}

// Who has pasted such letters here keeps them.
bool areAsWrittenHere(std::string_view xdp)
{
    xdp.remove_prefix(std::min(xdp.find("<xfa:datasets"), xdp.size()));
    const std::string_view data = xdp.substr(0, xdp.find("</xfa:datasets"));
    return isASCII(data) && data.find("&#x") == data.npos;
}

// What others read as UTF-8 a person may have typed, too: the end of "Weiß®" is a letter there. But
// he types no control characters, and no "Ã" before a sign.
bool hasLettersOfNobody(std::string_view latin1)
{
    return std::ranges::any_of(latin1, [](char c) {
        const auto letter = static_cast<unsigned char>(c);
        return (letter >= 0x80 && letter < 0xA0) || (letter >= 0xC2 && letter <= 0xC5);
    });
}

// The same text where nobody has misread it.
std::string undoMisreading(std::string text)
{
    const auto isBeyondLatin1 = [](char c) { return static_cast<unsigned char>(c) > 0xC3; };
    while (std::ranges::none_of(text, isBeyondLatin1)) {
        std::string before = UTF8ToLatin1(text);
        if (!hasLettersOfNobody(before) || !pkg::isUTF8(before))
            break;
        text = std::move(before);
    }
    return text;
}

void mend(xqNodeImpl& node)
{
    const xqString text = node.getNodeValue();
    if (isASCII(text.view()))
        return;
    if (const std::string mended = undoMisreading(std::string(text.view())); mended != text.view())
        node.setNodeValue(xqString(mended));
}

}

void MendMisreadLetters(xqDocumentImpl& form, std::string_view xdp)
{
    if (areAsWrittenHere(xdp))
        return;
    for (const xqElement& packet : GetChildElements(form.getDocumentElement()))
        if (packet->getNodeName() == "xfa:datasets"_xa)
            for (xqNodeImpl* node = packet.get(); node; node = node->getNextInTree(packet.get())) {
                if (const xqElementImpl* const element = asElement(node))
                    for (const xqAttr& attribute : element->getAttributes())
                        mend(*attribute);
                else if (node->isText())
                    mend(*node);
            }
}
