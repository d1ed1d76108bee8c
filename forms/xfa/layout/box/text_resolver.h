#pragma once

#include "forms/engine/markup/text_resolver.h"
#include "forms/xfa/dom/model/app_model.h"

class XFALayoutEnv;
class XFALayoutPass;

// Fills the fields inside rich texts with what other objects of the form show. What can't be found,
// and what would show itself, stays empty; so does what lies beyond the limits.
class XFALayoutTextResolver final : public xqTextResolver {
public:
    XFALayoutTextResolver(); // with an application model of its own, for editors
    explicit XFALayoutTextResolver(XFAAppModelImpl* appModel);
    ~XFALayoutTextResolver() override;

    // Also makes it the resolver of that environment. Both may be null, and outlive it.
    void setLayoutEnv(XFALayoutEnv* env);
    // Hears of each pair, by noteNodePair.
    void setLayout(XFALayoutPass* layout) { layout_ = layout; }

    void beginPass(); // the form may have other rows than in the last one

    // While the node's rich text is read. It is what relative references start from.
    class Reading {
    public:
        Reading(XFALayoutTextResolver& resolver, XFANodeImpl& node);
        ~Reading();
        Reading(const Reading&) = delete;
        bool isRepeated() const { return isRepeated_; } // it is being read further out
        bool hasResolved() const; // a reference, found or not

    private:
        XFALayoutTextResolver& resolver_;
        bool isRepeated_;
        bool hadResolved_;
    };

    void resolve(xqTextField& field) override;

private:
    XFANode findNode(const xqTextFieldInfo& reference);
    XFANode findNodeById(const xqString& id);
    const std::vector<XFANode>& getNamesakes(XFAModelImpl& model, xqAtom name);
    void fill(xqTextField& field, XFANodeImpl& node);

    XFAAppModel appModel_;
    XFALayoutEnv* env_ = nullptr;
    XFALayoutPass* layout_ = nullptr;
    std::vector<XFANode> nodes_; // whose texts are being read
    std::size_t ownCount_ = 0; // of the references in the outermost of them
    // Texts may embed each other many times over: those further in are counted for the whole pass.
    std::size_t embeddedCount_ = 0, textCount_ = 0;
    bool takesReference(); // false beyond the limits
    bool isReading(const XFANodeImpl& node) const;
    bool hasResolved_ = false;
    // The namesakes among which an occurrence counts, each listed once a pass.
    std::unordered_map<xqAtom, std::vector<XFANode>> namesakes_;
};

xqString GetXFATemplateId(XFANodeImpl& node); // empty when its template has none
