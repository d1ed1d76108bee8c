// Reads a file of remembered entries, fills in a form over it, and expects to read again what it
// then writes, and that nothing stays once all values are forgotten.
//
// Needs: forms/autofill/engine/active_form.cpp forms/autofill/engine/data_file.cpp
// Needs: forms/autofill/engine/model.cpp forms/autofill/engine/counted.cpp
// Needs: forms/autofill/engine/segments.cpp

#include "forms/autofill/engine/data_file.h"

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
