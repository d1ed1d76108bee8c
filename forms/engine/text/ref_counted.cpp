#include "forms/engine/text/ref_counted.h"

void xqTextRefCounted::release() const noexcept
{
    if (references_ > 1) {
        --references_;
        return;
    }
    // References that are taken while it dies must not delete it again.
    references_ = std::size_t{1} << 31;
    delete this;
}
