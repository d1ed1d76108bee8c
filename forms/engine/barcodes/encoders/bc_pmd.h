#pragma once

#include "forms/engine/barcodes/encoders/gen_param_set.h"
#include "forms/engine/base/measurement.h"
#include "forms/engine/base/objects.h"

// The engine's two-dimensional barcode: an image file of 300 dots an inch, which an encoder makes.
class xqBcPMD final : public xqObj {
public:
    static constexpr xqClassId classId = 19296;
    // Engine messages.
    enum Result : std::uint32_t {
        generated = 18443,
        tooMuchData = 18455,
        badParameters = 18458,
        failed = 18459,
    };

    xqBcPMD(PMPGenParamSet parameters, std::string data)
        : parameters_(std::move(parameters))
        , data_(std::move(data))
    {
    }
    bool isKindOf(xqClassId id) const override { return id == classId || xqObj::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    // Throws nothing. After a failure, image and size are as they were.
    Result generate();

    const xqString& getImage() const { return image_; } // a BMP file in Base64
    const xqMeasurement& getWidth() const { return width_; }
    const xqMeasurement& getHeight() const { return height_; }

private:
    PMPGenParamSet parameters_;
    std::string data_;
    xqString image_;
    xqMeasurement width_;
    xqMeasurement height_;
};
