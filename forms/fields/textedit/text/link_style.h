#pragma once

#include "forms/engine/text/styles/styles.h"
#include "pellumo/api/types.h"

// A link that the host follows, if the document may go there.
class piStyleAnchor final : public xqStyleAnchor {
public:
    explicit piStyleAnchor(PDDoc document);
    piStyleAnchor(const piStyleAnchor& source, std::size_t from = 0, std::size_t to = textEnd);
    xqRef<xqTextNestedStream> cloneRange(std::size_t from, std::size_t to) const override;

    int queryEvent(const xqTextPosnBase&, int event) override { return event; }
    int handleEvent(const xqTextPosnBase&, int event) override; // 1 when the link was opened

private:
    PDDoc document_;
};

// False for an empty target, and where the document may not go.
bool OpenTextLink(PDDoc document, const xqString& target);
