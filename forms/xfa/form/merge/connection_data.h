#pragma once

#include "forms/xfa/form/model/form_model.h"

#include <map>
#include <unordered_map>

// What a form sends to a web service and takes from its answer: both stand in the group of the
// connection's name in "!connectionData". A "connect" that both exports and imports does neither.
class XFAConnectionData {
public:
    XFAConnectionData(XFAFormModelImpl& form, const xqString& connection)
        : form_(&form)
        , connection_(connection)
    {
    }

    // Makes the group anew. It stays empty unless that description has an element of its name.
    void buildConnectionData(const xqString& descriptionName);
    // XFAError::notAllowed when anything that would get a value is closed to scripts; nothing has
    // changed then.
    void importConnectionData();

    struct Binding {
        XFANodeImpl& container;
        xqString reference;
        xqString picture;
        XFANode& context; // of the references in the container; null at first
    };
    using Visitor = std::function<bool(const Binding&)>;
    // Below the node, until the visitor answers false. An importing walk also sets the properties
    // and items that the connection gives.
    bool walkConnectBindings(XFANodeImpl& node, XFAUsage usage, const Visitor& visitor);
    XFANodeImpl* findGroup() const; // null when there is none

private:
    struct Walk {
        XFAUsage usage;
        const Visitor& visitor;
        bool setsProperties;
    };
    bool forEachConnectBinding(XFANodeImpl& node, const Walk& walk, const XFANode& context);
    XFANode takeData(const Binding& binding);
    void moveValue(const Binding& binding, XFANodeImpl& data, bool exports);
    void forgetWalk();
    bool exportRequestData(const Binding& binding);
    bool bindResponseData(const Binding& binding);

    XFAFormModel form_;
    xqString connection_;
    // What each reference with several results has found, and no container has taken yet.
    std::map<std::pair<XFANodeImpl*, std::string>, std::vector<XFANode>> candidates_;
    std::unordered_map<XFANodeImpl*, XFANode> taken_;
};
