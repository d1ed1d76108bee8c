#pragma once

#include "forms/engine/base/uuid.h"
#include "forms/xfa/dom/model/model.h"

// Is the model's while a node of another document is copied into it. The ids of the copy get a
// prefix, so that one fragment can stand in a document several times.
struct FragmentContext {
    explicit FragmentContext(XFAModelImpl& model)
        : model(&model)
        , previous(std::exchange(model.fragmentContext, this))
    {
    }
    ~FragmentContext() { model->fragmentContext = previous; }
    FragmentContext(const FragmentContext&) = delete;

    const XFAModel model;
    FragmentContext* const previous;
    const xqString prefix = xqUUID::fromTime().toString();
    std::vector<xqAtom> referencedIds; // as they are in the fragment
};

// "#id" becomes "#prefix:id", and the id is listed. Any other text stays.
xqString PrefixIdReference(
    const xqString& reference, const xqString& prefix, std::vector<xqAtom>* ids);
