#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <functional>

class CWidget;

// Appearances that widgets make for the screen alone, one a widget. They are built in the document
// itself, and leave it before it is saved or closed.
class StateAppearanceCache {
public:
    struct Record {
        CosObj appearance;
        std::uint16_t mode; // for which it was made
    };

    static const Record* find(const CWidget& widget); // lent; null when it has none
    // Takes over the appearance. The widget's former one is released.
    static void put(CWidget& widget, CosObj appearance, std::uint16_t mode);
    static void remove(CWidget& widget);
    // In all documents. The routine may run scripts.
    static void removeIf(const std::function<bool(CWidget&)>& routine);

    // For a widget that is being destroyed, which can't release its appearance any more.
    static void forget(const CWidget& widget);
};

// The cache follows the host's documents from here on.
void InitStateAppearanceCache();
void TermStateAppearanceCache();
