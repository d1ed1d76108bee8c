#pragma once

#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/security/base/certificate_filter.h"

// What $signature and $encryption share: their document, and the reading of "filter" elements.
class XFASecurityPseudoModelImpl : public XFAPseudoModelImpl {
public:
    // Null when there was none, or it has gone. All is allowed then, and no error is kept.
    XFAAppModelImpl* getModel() const;
    XFAVersionVerdict judgeVersion(const XFASince& since, XFAReport report) override;
    void logError(const xqExFull& error) override;

    // Each answers whether the form requires what it reads. With a node that is null or of another
    // kind, or lacks that child, it reads nothing. Empty texts don't count.
    static bool getHandler(XFANodeImpl* filter, xqString& handler);
    static bool getIssuers(XFANodeImpl* certificates, std::vector<xqString>& issuers);
    static bool getOIDs(XFANodeImpl* certificates, std::vector<xqString>& oids);
    static bool getSubjectDNs(XFANodeImpl* certificates, std::vector<StringKeyedMap>& names);
    static bool getKeyUsage(XFANodeImpl* certificates, KeyUsageDemands& demands);
    static std::int32_t parseYesNo(const xqString& text); // 1, 0, or -1 for anything else

    // A node of that class, or the nodes of a list; else XFAError::wrongArgumentType.
    template <class Node> static std::vector<XFANode> targetsOf(const XFAScriptValue& value)
    {
        if (Node* node = castObject<Node>(value.getObject()))
            return {node};
        const auto* list = castObject<XFATreeListImpl>(value.getObject());
        if (!list)
            ThrowEngineError(XFAError::wrongArgumentType);
        std::vector<XFANode> nodes;
        for (const XFATree& item : list->snapshot())
            if (auto* node = castObject<XFANodeImpl>(item.get()))
                nodes.emplace_back(node);
        return nodes;
    }

protected:
    XFASecurityPseudoModelImpl(xqAtom className, XFAAppModelImpl* model);

    static bool isRequired(XFANodeImpl* node);
    // All of the above.
    static void readCertificateFilter(XFANodeImpl& filter, CertificateFilter& values);
    // The texts of a list's items; whether the list, which may be null, is required.
    static bool getTexts(XFANodeImpl* list, XFATag item, std::vector<xqString>& texts);

private:
    xqRef<XFAModelLink> model_;
};
