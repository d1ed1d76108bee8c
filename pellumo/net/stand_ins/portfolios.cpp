#include "pellumo/net/stand_ins/portfolios.h"

#include <map>

namespace pellumo::net {
namespace {

std::map<PDDoc, PDDoc> portfolios; // by the documents in them

}

ShownInPortfolio::ShownInPortfolio(PDDoc document, PDDoc portfolio)
    : document_(document)
{
    portfolios[document] = portfolio;
}

ShownInPortfolio::~ShownInPortfolio()
{
    portfolios.erase(document_);
}

bool isDocInPortfolio(PDDoc document)
{
    return portfolios.contains(document);
}

PDDoc getPortfolioDoc(PDDoc document)
{
    for (const auto& [inside, portfolio] : portfolios)
        if (document == inside || document == portfolio)
            return portfolio;
    return nullptr;
}

}
