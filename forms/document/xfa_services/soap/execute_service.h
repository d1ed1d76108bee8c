#pragma once

#include "forms/xfa/form/model/services.h"

class piDocumentContext;

// Carries out a form's "execute" elements.
class piExecute final : public XFAExecuteService {
public:
    explicit piExecute(piDocumentContext& context)
        : context_(context)
    {
    }

    std::unique_ptr<XFAExecuteService> clone() const override;
    // Each web service of that name; nothing without any.
    void execute(const xqString& connection, XFARunAt runAt, XFAExecuteType type) override;

private:
    piDocumentContext& context_;
};
