#pragma once

#include "forms/xfa/form/model/services.h"

class piDocumentContext;

// Posts a form's events to the server that its configuration names.
class piServerExchange final : public XFAServerExchange {
public:
    explicit piServerExchange(piDocumentContext& context)
        : context_(context)
    {
    }

    std::unique_ptr<XFAServerExchange> clone() const override;
    bool isBlocked() override;
    // EngineError::serverUnreachable without a server.
    xqString exchange(const xqString& request) override;
    void refresh() override;

private:
    piDocumentContext& context_;
};
