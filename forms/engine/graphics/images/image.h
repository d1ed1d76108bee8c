#pragma once

#include <cstdint>

class xqGfxImageData;
class xqStreamFile;

// Decodes one image file, from the stream's position on, into the image data. A decoder is given
// both, keeps neither, and raises xqExFull for a file that it can't read; what it needs to know of
// the file beyond that, it reads again from the stream. Whatever a decoder raises reaches the
// caller as the text of one message that names the format.
class xqGfxImage {
public:
    enum class Format { unknown, tiff, jpeg, png, bmp, gif, exif, eps };

    // Both must outlive the image.
    xqGfxImage(xqStreamFile& stream, xqGfxImageData& data)
        : stream_(stream)
        , data_(data)
    {
    }

    // Raises 17936 for an unknown format. The stream's position afterwards is any.
    void decode(bool allowsTiles);
    // By the first bytes; the stream stays where it was. Sets the format's name in the image data.
    Format detectFormat();

private:
    void decodeTiff(bool allowsTiles);
    void decodePng();
    void decodeJpeg(bool isExif);
    void decodeGif();
    void decodeBmp();
    void decodeEps();

    xqStreamFile& stream_;
    xqGfxImageData& data_;
};
