/*
 * Sorts symbologies by exclusion: the name is looked up in a fixed list of linear barcodes, and
 * only a miss gives true.
 */
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"

#include "forms/host/values/text.h"

#include <algorithm>
#include <iterator>
#include <string_view>

bool IsEncoderSymbology(HostText type)
{
    static constexpr std::string_view linear[]
        = {"codabar", "code11", "code128", "code128A", "code128B", "code128C", "code128SSCC",
            "code2Of5Industrial", "code2Of5Interleaved", "code2Of5Matrix", "code2Of5Standard",
            "code3Of9", "code3Of9extended", "code49", "code93", "ean13", "ean13add2", "ean13add5",
            "ean13pwcd", "ean8", "ean8add2", "ean8add5", "fim", "logmars", "msi", "plessey",
            "postAUSCust2", "postAUSCust3", "postAUSReplyPaid", "postAUSStandard", "postJapan",
            "postUKRM4SCC", "postUS5Zip", "postUS5ZIP", "postUSDPBC", "postUSStandard", "postUSZip",
            "postUSImb", "telepen", "ucc128", "ucc128random", "ucc128sscc", "upcA", "upcAadd2",
            "upcAadd5", "upcApwcd", "upcE", "upcEadd2", "upcEadd5", "upcean2", "upcean5"};
    const std::string name = CAS::Text::fromTextHandle(type).utf8();
    // The comparison is exact and minds case, so postUS5Zip and postUS5ZIP need an entry each. An
    // empty or unknown name matches no entry and therefore answers true.
    return std::find(std::begin(linear), std::end(linear), name) == std::end(linear);
}
