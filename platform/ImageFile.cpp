#include "platform/ImageFile.h"

#include <libheif/heif.h>
#include <png.h>
#include <turbojpeg.h>
#include <webp/decode.h>
#include <webp/demux.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>

#include "platform/ColorProfile.h"
#include "platform/FileReplacement.h"
#include "platform/ImageMetadata.h"

namespace platform {
namespace {

// Larger pictures are taken for broken or hostile files.
constexpr int64_t kMostPixels = 300'000'000;
constexpr uintmax_t kMostBytes = 1 << 30;

bool isSane(int64_t width, int64_t height) {
    return width > 0 && height > 0 && width * height <= kMostPixels;
}

// 0 for what isn't a photo file, such as a folder, whose stream would claim any length.
size_t sizeOf(const std::string& path) {
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(path, error);
    return error || size > kMostBytes ? 0 : size_t(size);
}

std::vector<uint8_t> readFile(const std::string& path, size_t from, size_t to) {
    std::vector<uint8_t> content(to - from);
    std::ifstream file(path, std::ios::binary);
    file.seekg(std::streamoff(from));
    file.read(reinterpret_cast<char*>(content.data()), std::streamsize(content.size()));
    return content;
}

Image emptyImage(int width, int height) {
    return {width, height, std::vector<uint8_t>(size_t(width) * height * 4)};
}

void premultiply(Image& image) {
    for (size_t i = 0; i < image.rgba.size(); i += 4) {
        uint8_t* pixel = &image.rgba[i];
        for (int c = 0; c < 3; ++c) pixel[c] = uint8_t((pixel[c] * pixel[3] + 127) / 255);
    }
}

template <auto release>
struct Releaser {
    template <class T>
    void operator()(T* object) const {
        release(object);
    }
};

template <class T, auto release>
using Owned = std::unique_ptr<T, Releaser<release>>;

// What the readers of all formats know of their picture. They give its pixels as they are stored,
// with the colours of the file's profile.
struct StoredPicture {
    int width = 0;
    int height = 0;
    bool straight = false;  // the colours aren't multiplied by alpha yet; known after reading
    bool inks = false;      // CMYK, 255 being no ink, in place of RGBA
};

class JpegReader : public StoredPicture {
public:
    explicit JpegReader(Bytes file) : file_(file), decoder_(tjInitDecompress()) {
        int subsampling, colorspace;
        if (tjDecompressHeader3(decoder_.get(), file.data(), file.size(), &width, &height,
                                &subsampling, &colorspace) != 0) {
            width = height = 0;
            return;
        }
        inks = colorspace == TJCS_CMYK || colorspace == TJCS_YCCK;
    }

    std::optional<Image> read(int reduction) {
        int factorCount = 0;
        const tjscalingfactor* factors = tjGetScalingFactors(&factorCount);
        tjscalingfactor best{1, 1};
        for (const tjscalingfactor& factor : std::span(factors, size_t(factorCount))) {
            const bool largeEnough = factor.num * reduction >= factor.denom;
            if (largeEnough && factor.num * best.denom < best.num * factor.denom) best = factor;
        }
        Image image = emptyImage(TJSCALED(width, best), TJSCALED(height, best));
        const int result =
            tjDecompress2(decoder_.get(), file_.data(), file_.size(), image.rgba.data(),
                          image.width, 0, image.height, inks ? TJPF_CMYK : TJPF_RGBA, 0);
        // A warning still leaves a picture, such as that of a truncated file.
        if (result != 0 && tjGetErrorCode(decoder_.get()) != TJERR_WARNING) return {};
        return image;
    }

private:
    const Bytes file_;
    const Owned<void, tjDestroy> decoder_;
};

class PngReader : public StoredPicture {
public:
    explicit PngReader(Bytes file) {
        png_.version = PNG_IMAGE_VERSION;
        if (!png_image_begin_read_from_memory(&png_, file.data(), file.size())) return;
        width = int(png_.width);
        height = int(png_.height);
        png_.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // or those with 16 bits are taken for light
    }
    ~PngReader() { png_image_free(&png_); }
    PngReader(const PngReader&) = delete;
    PngReader& operator=(const PngReader&) = delete;

    std::optional<Image> read(int) {
        Image image = emptyImage(width, height);
        straight = png_.format & PNG_FORMAT_FLAG_ALPHA;
        png_.format = PNG_FORMAT_RGBA;
        if (!png_image_finish_read(&png_, nullptr, image.rgba.data(), 0, nullptr)) return {};
        return image;
    }

private:
    png_image png_{};
};

class WebpReader : public StoredPicture {
public:
    explicit WebpReader(Bytes file) : file_(file) {
        WebPBitstreamFeatures features{};
        if (WebPGetFeatures(file.data(), file.size(), &features) != VP8_STATUS_OK) return;
        width = features.width;
        height = features.height;
        straight = features.has_alpha || features.has_animation;
        animated_ = features.has_animation;
    }

    std::optional<Image> read(int reduction) {
        if (animated_) return readFirstFrame();
        Image image =
            emptyImage((width + reduction - 1) / reduction, (height + reduction - 1) / reduction);
        WebPDecoderConfig config;
        WebPInitDecoderConfig(&config);
        config.options.use_threads = 1;
        config.options.use_scaling = reduction > 1;
        config.options.scaled_width = image.width;
        config.options.scaled_height = image.height;
        config.output.colorspace = MODE_RGBA;
        config.output.is_external_memory = 1;
        config.output.u.RGBA = {image.rgba.data(), image.width * 4, image.rgba.size()};
        if (WebPDecode(file_.data(), file_.size(), &config) != VP8_STATUS_OK) return {};
        return image;
    }

private:
    // Encoders join equal frames, so an animation may well have one only.
    std::optional<Image> readFirstFrame() const {
        const WebPData data{file_.data(), file_.size()};
        WebPAnimDecoderOptions options;
        WebPAnimDecoderOptionsInit(&options);
        options.color_mode = MODE_RGBA;
        const Owned<WebPAnimDecoder, WebPAnimDecoderDelete> decoder(
            WebPAnimDecoderNew(&data, &options));
        uint8_t* pixels = nullptr;
        int end = 0;
        if (!decoder || !WebPAnimDecoderGetNext(decoder.get(), &pixels, &end)) return {};
        return Image{width, height, {pixels, pixels + size_t(width) * height * 4}};
    }

    const Bytes file_;
    bool animated_ = false;
};

class HeicReader : public StoredPicture {
public:
    explicit HeicReader(Bytes file) : context_(heif_context_alloc()) {
        heif_context_read_from_memory_without_copy(context_.get(), file.data(), file.size(),
                                                   nullptr);
        heif_image_handle* handle = nullptr;
        heif_context_get_primary_image_handle(context_.get(), &handle);
        handle_.reset(handle);
        if (!handle) return;
        width = heif_image_handle_get_width(handle);
        height = heif_image_handle_get_height(handle);
        const bool onItsSide = readOrientation(ImageFormat::heic, file).quarterTurns & 1;
        if (onItsSide) std::swap(width, height);  // the library counts in the upright picture
    }

    std::optional<Image> read(int) {
        const Owned<heif_decoding_options, heif_decoding_options_free> options(
            heif_decoding_options_alloc());
        options->ignore_transformations = 1;
        heif_image* decoded = nullptr;
        heif_decode_image(handle_.get(), &decoded, heif_colorspace_RGB,
                          heif_chroma_interleaved_RGBA, options.get());
        const Owned<heif_image, heif_image_release> picture(decoded);
        if (!picture) return {};

        int stride = 0;
        const uint8_t* rows =
            heif_image_get_plane_readonly(decoded, heif_channel_interleaved, &stride);
        Image image = emptyImage(heif_image_get_primary_width(decoded),
                                 heif_image_get_primary_height(decoded));
        for (int y = 0; y < image.height; ++y) {
            std::copy_n(rows + ptrdiff_t(stride) * y, size_t(image.width) * 4,
                        &image.rgba[size_t(image.width) * 4 * y]);
        }
        straight = heif_image_handle_has_alpha_channel(handle_.get()) &&
                   !heif_image_handle_is_premultiplied_alpha(handle_.get());
        return image;
    }

private:
    Owned<heif_context, heif_context_free> context_;
    Owned<heif_image_handle, heif_image_handle_release> handle_;
};

// Knows the size only: FFmpeg reads the rest of these files, but all of it for the size, too.
class BmpReader : public StoredPicture {
public:
    explicit BmpReader(Bytes file) {
        int32_t size[2];
        constexpr size_t kPlace = 18;
        if (file.size() < kPlace + sizeof size) return;
        std::memcpy(size, &file[kPlace], sizeof size);
        width = size[0];
        height = size[1] == INT32_MIN ? 0 : std::abs(size[1]);  // negative from the top down
    }

    std::optional<Image> read(int) { return {}; }
};

// Calls use(reader) with the reader of the file's format, unless that finds no picture.
template <class Result, class Use>
std::optional<Result> withReader(ImageFormat format, Bytes file, Use&& use) {
    const auto run = [&]<class Reader>(std::type_identity<Reader>) -> std::optional<Result> {
        Reader reader(file);
        if (!isSane(reader.width, reader.height)) return {};
        return use(reader);
    };
    switch (format) {
        case ImageFormat::jpeg:
            return run(std::type_identity<JpegReader>());
        case ImageFormat::png:
            return run(std::type_identity<PngReader>());
        case ImageFormat::webp:
            return run(std::type_identity<WebpReader>());
        case ImageFormat::heic:
            return run(std::type_identity<HeicReader>());
        case ImageFormat::bmp:
            return run(std::type_identity<BmpReader>());
        case ImageFormat::unknown:
            return {};
    }
    return {};
}

bool replaceFile(const std::string& path, Bytes content) {
    FileReplacement replacement(path);
    if (replacement.create() != 0) return false;
    std::ofstream file(replacement.partPath(), std::ios::binary);
    file.write(reinterpret_cast<const char*>(content.data()), std::streamsize(content.size()));
    file.close();
    return file && replacement.finish() == 0;
}

}  // namespace

// Photos are large, and nearly all say at their beginning what they are.
std::optional<ImageInfo> readImageInfo(const std::string& path) {
    constexpr size_t kBeginning = 1 << 18, kEnd = 1 << 16;
    const size_t size = sizeOf(path);
    std::optional<ImageInfo> info;
    for (size_t length = std::min(size, kBeginning); !info; length = size) {
        const std::vector<uint8_t> file = readFile(path, 0, length);
        const ImageFormat format = imageFormatOf(file);
        info = withReader<ImageInfo>(format, file, [&](auto& reader) {
            ImageInfo found = readOrientation(format, file);
            if (length < size && found.quarterTurns == 0 && !found.mirrored)
                found = readOrientationBehind(format, readFile(path, size - kEnd, size));
            found.width = reader.width;
            found.height = reader.height;
            return found;
        });
        if (length == size) break;
    }
    return info;
}

std::optional<Image> readImage(const std::string& path, int reduction) {
    const std::vector<uint8_t> file = readFile(path, 0, sizeOf(path));
    const ImageFormat format = imageFormatOf(file);
    return withReader<Image>(format, file, [&](auto& reader) {
        std::optional<Image> image = reader.read(std::max(reduction, 1));
        if (!image) return image;
        const std::vector<uint8_t> profile = readColorProfile(format, file);
        if (reader.inks) {  // without their profile, FFmpeg mixes them
            if (!convertInksToSrgb(image->rgba, profile)) image.reset();
            return image;
        }
        if (!profile.empty()) convertToSrgb(image->rgba, profile);
        if (reader.straight) premultiply(*image);
        return image;
    });
}

bool writeJpeg(const std::string& path, const ImageView& image, float quality) {
    if (!isSane(image.width, image.height)) return false;
    const Owned<void, tjDestroy> encoder(tjInitCompress());
    // Negative pitches are not for the encoder: it reads from the first row in memory.
    const bool bottomUp = image.bytesPerRow < 0;
    const uint8_t* first = image.rgba + (bottomUp ? image.bytesPerRow * (image.height - 1) : 0);
    unsigned char* data = nullptr;
    unsigned long size = 0;
    const int result =
        tjCompress2(encoder.get(), first, image.width, int(std::abs(image.bytesPerRow)),
                    image.height, TJPF_RGBA, &data, &size, TJSAMP_420,
                    std::clamp(int(quality * 100 + 0.5f), 1, 100), bottomUp ? TJFLAG_BOTTOMUP : 0);
    const Owned<unsigned char, tjFree> owned(data);
    return result == 0 && replaceFile(path, {data, size});
}

bool writePng(const std::string& path, const ImageView& image) {
    if (!isSane(image.width, image.height)) return false;
    // The file holds colours as they are without alpha.
    Image straight = emptyImage(image.width, image.height);
    for (int y = 0; y < image.height; ++y) {
        const uint8_t* from = image.rgba + image.bytesPerRow * y;
        uint8_t* to = &straight.rgba[size_t(image.width) * 4 * y];
        for (int x = 0; x < image.width; ++x, from += 4, to += 4) {
            const int alpha = from[3];
            for (int c = 0; c < 3; ++c) {
                to[c] = alpha ? uint8_t(std::min(255, (from[c] * 255 + alpha / 2) / alpha)) : 0;
            }
            to[3] = uint8_t(alpha);
        }
    }

    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = uint32_t(image.width);
    png.height = uint32_t(image.height);
    png.format = PNG_FORMAT_RGBA;
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
    std::vector<uint8_t> content(size);
    return png_image_write_to_memory(&png, content.data(), &size, 0, straight.rgba.data(), 0,
                                     nullptr) &&
           replaceFile(path, {content.data(), size});
}

}  // namespace platform
