// What 500 frames of an animated GIF and WebP cost in the engine, beside the plain libraries:
// giflib with the least that shows its frames, and libwebp's animation decoder.

#include <gif_lib.h>
#include <malloc.h>
#include <webp/demux.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "kestrom/stickers/StickerDecoder.h"

using namespace duzevuzuve;

namespace {

// Plays the same 500-frame animation through the engine and through a plain library, and prints
// time and heap use of both. engine, giflib and libwebp return callables that open the file,
// decode it and call back after a frame; measure runs such a callable five times and reads clock
// and heap around it. makeFile has to come first, so that making the input is not timed. The large
// starting time lets the first round replace it.
struct Cost {
    double milliseconds = 1e9;
    double megabytes = 0;  // held when the last frame is out
    int frames = 0;
};

// Adds the bytes in use inside the allocator's arenas to those it maps straight from the system.
// Large blocks such as a frame's canvas can land in either, so one number alone would miss some.
double heldMegabytes() {
    const auto heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd) / 1e6;
}

// `play` calls what it is given after each frame.
template <class Play>
Cost measure(Play play) {
    Cost cost;
    for (int round = 0; round < 5; ++round) {
        // Starts again in each round, so the result is the count of the last round and not the sum
        // of five.
        cost.frames = 0;
        const double held = heldMegabytes();
        const auto start = std::chrono::steady_clock::now();
        play([&] {
            ++cost.frames;
            // Read inside the callback, while the decoder still lives; after play returns its
            // memory is gone. Each frame overwrites the value, so the last one stays.
            cost.megabytes = heldMegabytes() - held;
        });
        const std::chrono::duration<double, std::milli> time =
            std::chrono::steady_clock::now() - start;
        // The fastest round counts, while memory and frame count come from the last one.
        cost.milliseconds = std::min(cost.milliseconds, time.count());
    }
    return cost;
}

// The path is captured by value, so the callable can outlive the argument. The decoder is built
// inside it, which puts opening the file into each round's time and memory.
auto engine(const std::string& path, SourceType type) {
    return [=](auto shown) {
        StickerDecoder decoder(path, type);
        std::shared_ptr<AVFrame> image;
        for (int i = 0; i < decoder.getFrameCount(); ++i) {
            // A frame that fails to decode is not counted, so the printed number shows it.
            if (decoder.decodeAnimaImage(image, i) == 0) shown();
        }
    };
}

auto giflib(const std::string& path) {
    return [=](auto shown) {
        GifFileType* gif = DGifOpenFileName(path.c_str(), nullptr);
        std::vector<uint32_t> canvas(size_t(gif->SWidth) * gif->SHeight);
        std::vector<GifPixelType> line(gif->SWidth);
        int transparent = NO_TRANSPARENT_COLOR;
        GifRecordType record;
        while (DGifGetRecordType(gif, &record) == GIF_OK && record != TERMINATE_RECORD_TYPE) {
            if (record == EXTENSION_RECORD_TYPE) {
                int label;
                GifByteType* block;
                DGifGetExtension(gif, &label, &block);
                // block[0] holds the block's length, so the flags are at 1 and the transparent
                // index at 4. When bit 0 is clear, -1 matches no pixel, because pixels are
                // unsigned bytes.
                if (label == GRAPHICS_EXT_FUNC_CODE) transparent = block[1] & 1 ? block[4] : -1;
                while (block) DGifGetExtensionNext(gif, &block);
                continue;
            }
            DGifGetImageDesc(gif);
            const GifImageDesc& image = gif->Image;
            // An image's own palette goes before the one shared by the file.
            const GifColorType* colors = (image.ColorMap ? image.ColorMap : gif->SColorMap)->Colors;
            for (int y = 0; y < image.Height; ++y) {
                DGifGetLine(gif, line.data(), image.Width);
                uint32_t* to = &canvas[size_t(image.Top + y) * gif->SWidth + image.Left];
                for (int x = 0; x < image.Width; ++x) {
                    // Skipping leaves what earlier frames drew here, which is why the canvas lives
                    // outside the loop.
                    if (line[x] == transparent) continue;
                    const GifColorType& color = colors[line[x]];
                    // Red goes into the lowest byte and full alpha into the highest: pure red
                    // becomes 0xFF0000FF.
                    to[x] = color.Red | color.Green << 8 | color.Blue << 16 | 255u << 24;
                }
            }
            shown();
        }
        DGifCloseFile(gif, nullptr);
    };
}

auto libwebp(const std::string& path) {
    return [=](auto shown) {
        std::ifstream in(path, std::ios::binary);
        // The decoder reads from this buffer without a copy of its own, so the string has to
        // outlive it.
        const std::string file(std::istreambuf_iterator<char>(in), {});
        const WebPData data{reinterpret_cast<const uint8_t*>(file.data()), file.size()};
        WebPAnimDecoder* decoder = WebPAnimDecoderNew(&data, nullptr);
        uint8_t* pixels;
        int end;
        while (WebPAnimDecoderGetNext(decoder, &pixels, &end)) shown();
        WebPAnimDecoderDelete(decoder);
    };
}

// The path is appended directly to the arguments, so these must be empty or end with a space. An
// existing file is used as it is, even if the arguments have changed since.
std::string makeFile(const std::string& name, const std::string& arguments) {
    const std::string path = std::filesystem::temp_directory_path() / ("kestrom_bench_" + name);
    const std::string command = FFMPEG_TOOLS
                                "/ffmpeg -v error -nostdin -y -f lavfi -i "
                                "testsrc2=s=480x270:r=25 -frames:v 500 " +
                                arguments + path;
    if (!std::filesystem::exists(path) && std::system(command.c_str()) != 0) std::exit(1);
    return path;
}

void print(const char* format, const char* library, const Cost& engine, const Cost& plain) {
    std::printf("%-5s %d frames: %6.0f ms, %4.1f MB   %s, %d frames: %6.0f ms, %4.1f MB\n", format,
                engine.frames, engine.milliseconds, engine.megabytes, library, plain.frames,
                plain.milliseconds, plain.megabytes);
}

}  // namespace

int main() {
    av_log_set_level(AV_LOG_ERROR);
    const std::string gif = makeFile("500.gif", "");
    print("GIF", "giflib", measure(engine(gif, kSourceGif)), measure(giflib(gif)));
    for (const auto& [name, arguments] : {std::pair{"lossy.webp", "-c:v libwebp_anim "},
                                          {"lossless.webp", "-c:v libwebp_anim -lossless 1 "}}) {
        const std::string webp = makeFile(name, arguments);
        print("WebP", "libwebp", measure(engine(webp, kSourceWebp)), measure(libwebp(webp)));
    }
}
