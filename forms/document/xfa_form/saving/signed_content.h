#pragma once

#include "pellumo/api/types.h"

#include <optional>
#include <utility>
#include <vector>

// What others have signed of a form's file, beside the form's packets: the notice with its tags,
// and the signatures. Live pages take its place while the form is open.
class SignedContent {
public:
    // Nothing where nobody has signed. To be called before the live pages are there.
    static std::optional<SignedContent> read(PDDoc document);

    bool isComplete(PDDoc document) const; // nobody has signed since, or cleared a signature

    using Entries = std::vector<std::pair<Atom, CosObj>>; // the null object for none
    const Entries& ofCatalog() const { return ofCatalog_; }
    const Entries& ofForm() const { return ofForm_; }
    CosObj noteOfPages() const { return noteOfPages_; } // which are the form's; or the null object
    const std::vector<CosObj>& objects() const { return objects_; } // that these refer to

private:
    void collect(PDDoc document);

    Entries ofCatalog_, ofForm_;
    CosObj noteOfPages_ = nullptr;
    std::vector<CosObj> objects_, signatures_;
};
