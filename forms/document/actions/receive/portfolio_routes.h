#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

// The browser delivers answers to a portfolio as a whole. A route leads from the address to the
// document in it that has submitted there.

// Nothing happens for a document that is in no portfolio.
void AddPortfolioRoute(PDDoc document, const CAS::Text& address);
// A route is taken once. Null when there is none.
PDDoc TakePortfolioRoute(PDDoc portfolio, const CAS::Text& address);
// Forgets the routes of a portfolio, or to a document in one.
void RemovePortfolioRoutes(PDDoc document);
void ForgetAllPortfolioRoutes();

// Whether it ends with "#FDF", by which a form says that the answer is meant for itself.
bool IsMarkedAsAnswer(const CAS::Text& address);
