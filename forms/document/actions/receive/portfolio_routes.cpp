/*
 * Remembers which document in a portfolio has submitted to an address, so that the answer can be
 * led back to it. Routes are keyed by the portfolio's own document, for adding and taking alike.
 */
#include "forms/document/actions/receive/portfolio_routes.h"

#include "forms/util/strings/marked_string.h"
#include "pellumo/api/core_tool.h"

#include <map>

namespace {

// By portfolio and address.
std::map<std::pair<PDDoc, std::string>, PDDoc> routes;

}

void AddPortfolioRoute(PDDoc document, const CAS::Text& address)
{
    // A later submission to the same address replaces the earlier route.
    if (CoreTool.isDocInPortfolio(document))
        routes[{CoreTool.getPortfolioDoc(document), address.utf8()}] = document;
}

PDDoc TakePortfolioRoute(PDDoc portfolio, const CAS::Text& address)
{
    const auto route = routes.extract({CoreTool.getPortfolioDoc(portfolio), address.utf8()});
    return route ? route.mapped() : nullptr;
}

void RemovePortfolioRoutes(PDDoc document)
{
    std::erase_if(routes, [&](const auto& route) {
        return route.first.first == document || route.second == document;
    });
}

void ForgetAllPortfolioRoutes()
{
    routes.clear();
}

bool IsMarkedAsAnswer(const CAS::Text& address)
{
    constexpr std::string_view marker = "#FDF";
    const std::string text = address.utf8();
    // The length is tested first, as the subtraction would wrap around for a shorter text. Case
    // does not count: "reply#fdf" is marked too.
    return text.size() >= marker.size()
        && CompareStringsNoCase(&text[text.size() - marker.size()], marker.data()) == 0;
}
