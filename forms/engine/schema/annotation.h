/*
 * Keeps what a schema notes about a declaration as two separate lists, each entry pairing a kind
 * with its text. A reader appends through addContent and addProperty, and the getters show the
 * entries in the order of those calls. Nothing is merged or replaced, so one kind may occur
 * several times.
 */
#pragma once

#include "forms/engine/schema/node.h"

#include <vector>

// What a schema says about one of its declarations.
class xqASAnnotationImpl final : public xqASClass<19475, xqASNodeImpl> {
public:
    enum class ContentKind : std::uint32_t { appInfo = 1, documentation, association, primaryKey };
    enum class PropertyKind : std::uint32_t { title, description };
    // A template so that the two lists share one shape while their kinds stay distinct types; a
    // title can't end up among the contents.
    template <class Kind> struct Entry {
        Kind kind;
        xqString text;
    };

    explicit xqASAnnotationImpl(xqASModelImpl* owner)
        : xqASClass(owner, Kind::annotation)
    {
    }
    xqAtom getTypeName() const override { return "ASAnnotationTag"_xa; }

    const std::vector<Entry<ContentKind>>& getContents() const { return contents_; }
    void addContent(ContentKind kind, const xqString& text) { contents_.push_back({kind, text}); }
    const std::vector<Entry<PropertyKind>>& getProperties() const { return properties_; }
    void addProperty(PropertyKind kind, const xqString& text)
    {
        properties_.push_back({kind, text});
    }

private:
    std::vector<Entry<ContentKind>> contents_;
    std::vector<Entry<PropertyKind>> properties_;
};

using xqASAnnotation = xqRef<xqASAnnotationImpl>;
