#pragma once

#include "forms/host/files/path.h"
#include "pellumo/api/types.h"

#include <memory>
#include <type_traits>

// A PDF file, open while this lives. Raises a host error when it can't be opened.
class InputDocument {
public:
    explicit InputDocument(const CAS::Path& path);
    // The document; of a secure envelope, the form inside.
    PDDoc form() const { return inner_ ? inner_.get() : outer_.get(); }

private:
    struct Close {
        void operator()(PDDoc document) const;
    };
    std::unique_ptr<std::remove_pointer_t<PDDoc>, Close> outer_, inner_;
};
