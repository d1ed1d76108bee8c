#pragma once

#include "pellumo/security/certificate.h"

// The person's keys, and whom he trusts: in his data folder, ids/NAME.p12 with NAME.cer beside it,
// and trusted/. Both are read anew at each question.

namespace pellumo::security {

struct Identity {
    std::filesystem::path keyFile;
    Certificate certificate; // of the file beside it: the key's own hides that too

    std::string name() const { return keyFile.stem(); }
    // Why nobody would take what it signs now; empty when they do.
    std::string whyItCannotSign() const;
};

std::vector<Identity> findIdentities(); // by their names
std::vector<Certificate> findTrustedCertificates();
std::vector<Certificate> findKnownCertificates(); // of both kinds, each once

// Whether any of them is locked with that password.
bool opensIdentity(const std::string& password);

struct PrivateKey {
    std::shared_ptr<EVP_PKEY> key; // null when the person gave up, or with a problem
    std::vector<Certificate> issuers; // that came with it
    std::string problem;
};
// Asks for the password unless the key was opened before in this run. The password isn't kept. Ask
// the person first whether the key may be used at all.
PrivateKey unlock(const Identity& identity);

// Nothing when the person cancels.
std::optional<std::size_t> askForOne(const std::string& question, std::vector<std::string> options);

}
