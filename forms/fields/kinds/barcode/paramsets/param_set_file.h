#pragma once

#include "forms/fields/kinds/barcode/paramsets/number_locale.h"
#include "forms/fields/kinds/barcode/paramsets/pma_pref.h"
#include "forms/fields/kinds/barcode/paramsets/simple_xml_writer.h"

// Parameter sets travel in XML files with the extension "bps". What the file system refuses raises
// a host error.

// Asks the person for a file. That stays as it was until `finish` has succeeded.
class CParamSetExporter {
public:
    struct Canceled { };

    CParamSetExporter(const CAS::Text& suggestedName, CPMAPref& preferences);
    void addSet(const CAS::Cab& set);
    void finish();

private:
    NumberLocale locale_ = NumberLocale::ofHost();
    CSimpleXMLWriter writer_;
};

// Asks the person for a file, and reads it.
class CParamSetImporter {
public:
    struct Canceled { };

    explicit CParamSetImporter(CPMAPref& preferences);
    const CAS::Cab& getResult() const { return result_; } // a collection

private:
    CAS::Cab result_ = CAS::Cab::create();
};
