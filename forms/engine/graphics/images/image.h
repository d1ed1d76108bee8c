#pragma once

class xqGfxImageData;
class xqStreamFile;

// Decodes an image file, which begins where its stream does, into the image data. Whatever a
// decoder raises becomes the text of one message that names the format; what was set by then stays.
class xqGfxImage {
public:
    enum class Format { unknown, tiff, jpeg, png, bmp, gif, exif, eps };

    // Both must outlive the image.
    xqGfxImage(xqStreamFile& stream, xqGfxImageData& data)
        : stream_(stream)
        , data_(data)
    {
    }

    // Raises ImageError::unknownFormat for an unknown format. The stream's position afterwards is
    // any.
    void decode(bool allowsTiles);
    // By the first bytes; the stream stays where it was. Sets the format's name in the image data.
    Format detectFormat();

private:
    void decodeAs(Format format, bool allowsTiles);
    void decodeTiff(bool allowsTiles);
    void decodePng();
    void decodeJpeg(bool isExif);
    void decodeGif();
    void decodeBmp();
    void decodeEps();

    xqStreamFile& stream_;
    xqGfxImageData& data_;
};
