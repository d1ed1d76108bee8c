#pragma once

#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/host/values/cab.h"
#include "forms/xfa/dom/compare/comparison.h"

#include <map>

class piDocumentContext;

// Compares two versions of a document's XFA form, packet by packet: the one that is looked at, and
// the one that it is measured against. What only the first one has was created.
//
// The differences that are asked for are texts, under keys such as "Field:Fill:2:form[0].total[0]":
// the kind, for objects of the form the page that shows them, and the expression. The page is -1
// for a hidden one.
class piCompareXFAVersions final : private CompareListener {
public:
    enum class Packets {
        all,
        design, // what the form's author has made, and no value
    };
    // Without a cabinet, the comparison ends with the first difference.
    piCompareXFAVersions(piDocumentContext& first, piDocumentContext& second, Packets packets,
        HostCab outDifferences);

    // Whether they are the same. Differences can be told of open forms alone: false without any for
    // others.
    bool compare();

private:
    // Packets of one name are told apart by their order.
    using Entries = std::map<std::pair<std::string, std::size_t>, XFANode>;
    enum class Pass { all, allButForm, formAlone };

    static XFAAppModel loadStoredXFA(piDocumentContext& form);
    Entries collectEntries(XFAAppModelImpl& model) const;
    bool isPacketInPass(Pass pass, std::string_view name) const;
    bool comparePass(Pass pass);
    bool compareEntry(XFANodeImpl& first, XFANodeImpl& second);

    void propertyDiffers(XFANodeImpl* container, const xqString& path, const xqString& value,
        std::uint32_t flags) override;
    void valueDiffers(XFANodeImpl* node, const xqString& value, std::uint32_t flags) override;
    void nodeUnmatched(XFANodeImpl* parent, XFANodeImpl& node, std::uint32_t flags) override;
    void dataDifference(const DataSide& first, const DataSide& second, const xqString& text,
        std::uint32_t flags) override;

    void report(std::string kind, XFANodeImpl& node, const xqString& detail);
    void reportWithPage(const std::string& kind, XFANodeImpl& container, const xqString& detail);
    void reportContainerTree(const std::string& kind, XFANodeImpl& container);
    std::optional<std::int64_t> findPage(XFANodeImpl& container) const; // none: it isn't shown

    piDocumentContext& first_;
    piDocumentContext& second_;
    Packets packets_;
    CAS::Cab differences_; // the caller's
    XFAAppModel firstModel_; // null when the comparison isn't possible
    XFAAppModel secondModel_;
};
