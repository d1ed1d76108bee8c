#pragma once

#include "pellumo/api/types.h"

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

std::vector<Atom> ListKeys(CosObj dictionary);

// What others have signed of a form's file, beside the form's packets: the notice with its tags,
// and the signatures. Live pages take its place while the form is open.
class SignedContent {
public:
    // Nothing where nobody has signed. To be called before the live pages are there.
    static std::optional<SignedContent> read(PDDoc document);

    // The fields that were signed since, or cleared.
    std::vector<CosObj> findChangedFields(PDDoc document) const;
    // These stand there now as they come into the file, and so do the form's entries.
    void update(PDDoc document, const std::unordered_set<CosObj>& changed);

    using Entries = std::vector<std::pair<Atom, CosObj>>; // the null object for none
    const Entries& ofCatalog() const { return ofCatalog_; }
    const Entries& ofForm() const { return ofForm_; }
    CosObj noteOfPages() const { return noteOfPages_; } // which are the form's; or the null object
    const std::unordered_set<CosObj>& objects() const { return objects_; } // that these refer to
    CosObj page() const { return page_; } // with the notice; the null object for none
    // What the file has of that page, or of a field; null for any other object.
    const Entries* entriesOf(CosObj object) const;

private:
    void readForm(PDDoc document);

    Entries ofCatalog_, ofForm_;
    CosObj noteOfPages_ = nullptr, page_ = nullptr;
    std::unordered_set<CosObj> objects_;
    std::vector<std::pair<CosObj, CosObj>> signatures_; // by their fields
    std::unordered_map<CosObj, Entries> ofObjects_;
};
