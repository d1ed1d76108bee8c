#pragma once

#include "pellumo/api/types.h"

// The program shows no document inside another one; a test says that one is.

namespace pellumo::net {

// For as long as it lives.
class ShownInPortfolio {
public:
    ShownInPortfolio(PDDoc document, PDDoc portfolio);
    ~ShownInPortfolio();
    ShownInPortfolio(const ShownInPortfolio&) = delete;

private:
    PDDoc document_;
};

// Entries of CoreTool
bool isDocInPortfolio(PDDoc document);
PDDoc getPortfolioDoc(PDDoc document);

}
