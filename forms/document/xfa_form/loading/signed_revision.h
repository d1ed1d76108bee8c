#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/util/files/temp_files.h"

#include <memory>
#include <type_traits>

// The form as its last signer has seen it, whatever others have written behind his signature.
class SignedRevision {
public:
    explicit SignedRevision(PDDoc document);

    // The last signature is over the whole file, with all that its fields show.
    static bool isWholeFile(PDDoc document);
    bool hasSame(const XFAOwnValue& own) const;

private:
    struct Close {
        void operator()(PDDoc document) const;
    };

    void open(std::uint32_t end);

    const PDDoc present_;
    const bool isWhole_;
    TempFilePath copy_;
    std::unique_ptr<std::remove_pointer_t<PDDoc>, Close> former_; // closed before its file goes
};
