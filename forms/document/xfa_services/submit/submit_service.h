#pragma once

#include "forms/host/files/file.h"
#include "forms/xfa/form/model/services.h"

#include <functional>

class EncryptDispatcher;
class SignDispatcher;
class piDocumentContext;

// Carries out a form's "submit" elements. The engine of the form actions does the sending, and
// calls back for what only an XFA form can do.
class piSubmit final : public XFASubmitService {
public:
    explicit piSubmit(piDocumentContext& context)
        : context_(context)
    {
    }

    std::unique_ptr<XFASubmitService> clone() const override;
    // Ends quietly where the person refuses the address. However it ends, the data and the
    // document's flags are what they were.
    void submit(const XFASubmitRequest& request) override;
    void setExecEventPacket(XFAPacketImpl* packet) override;

    // False when there is no data file; the person has been told why.
    bool writePackage(const CAS::Path& path, const XFASubmitRequest& request);
    // Decrypts, encrypts, clears, verifies and signs in the document itself, until the submission
    // ends. The packets, which may be null, are those of an XDP: they are kept in step.
    void applySecurity(const XFASubmitRequest& request, std::vector<XFANode>* packets = nullptr,
        bool isPDFListed = false);
    bool hasEncryptedData() const { return hasEncryptedData_; }
    // An open scratch file that is to be sent in place of the data; none when none is asked for.
    CAS::File makeSecureEnvelope(const CAS::Path& data, const XFASubmitRequest& request);

private:
    struct SecurityPass {
        const XFASubmitRequest& request;
        std::vector<XFANode>* packets;
        bool isPDFListed;
    };

    void send(XFASubmitRequest request);
    bool writeXDP(const CAS::Path& path, const XFASubmitRequest& request);

    std::vector<XFANode> getDefaultSecurityTargets(const SecurityPass& pass, bool signs) const;
    bool sign(SignDispatcher& dispatcher, const SecurityPass& pass);
    bool clear(SignDispatcher& dispatcher);
    bool encryptOrDecrypt(EncryptDispatcher& dispatcher, const SecurityPass& pass);
    void undoSecurity() noexcept;

    piDocumentContext& context_;
    std::vector<std::function<void()>> undoSteps_; // in the order of what they undo
    bool hasEncryptedData_ = false;
};
