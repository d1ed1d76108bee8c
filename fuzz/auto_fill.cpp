// Reads a file of remembered entries, fills in a form over it, and expects to read again what it
// then writes, and that nothing stays once all values are forgotten.
//
// Needs: forms/fields/autofill/engine/active_form.cpp forms/fields/autofill/engine/data_file.cpp
// Needs: forms/fields/autofill/engine/model.cpp forms/fields/autofill/engine/counted.cpp
// Needs: forms/fields/autofill/engine/segments.cpp

#include "forms/fields/autofill/engine/data_file.h"

#include <cstdlib>
#include <ios>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    AFModel model;
    try {
        ReadAutoFillData(model, {reinterpret_cast<const char*>(bytes), size});
    } catch (const std::ios_base::failure&) {
    } catch (const AFError&) {
    }

    AFActiveForm form{model};
    form.addField("Name", std::nullopt);
    form.addField("City", "Oslo");
    form.setFieldValue("Name", "Jane");
    form.learn();
    AFModel again;
    ReadAutoFillData(again, WriteAutoFillData(model));

    while (!model.values().empty())
        model.values().begin()->second->forget();
    if (!model.root().children().empty())
        std::abort();
    return 0;
}
