/*
 * Checks that openMediaFile() opens plain paths, even with a colon in them, but neither playlists
 * that lead to other files nor FFmpeg's protocol prefixes. The film that these name opens by its
 * plain path, so a refusal is due to the way it is named.
 */
#include "platform/MediaFile.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

extern "C" {
#include <libavformat/avformat.h>
}

TEST(MediaFile, OpensFilesAndNothingElse) {
    const auto opens = [](const std::string& path) {
        AVFormatContext* context = nullptr;
        const bool opened = platform::openMediaFile(&context, path) >= 0;
        // Does nothing if the context is null, as after a failed opening.
        avformat_close_input(&context);
        return opened;
    };
    const std::string privateFilm = temporaryFile("private.ts");
    std::filesystem::copy(fixture("bframes.ts"), privateFilm);
    const std::string colon = temporaryFile("day: one.ts");
    std::filesystem::copy(privateFilm, colon);
    EXPECT_TRUE(opens(colon));
    // FFmpeg may take what stands before a colon for a protocol, which a relative path can't rule
    // out with a leading slash.
    EXPECT_TRUE(opens(std::filesystem::relative(colon)));

    // Texts that name the private film and call themselves films.
    for (const std::string& text : {"#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\nfile://" +
                                        privateFilm + "\n#EXT-X-ENDLIST",
                                    std::string("ffconcat version 1.0\nfile private.ts")}) {
        const std::string playlist = temporaryFile("playlist.mp4");
        // The stream is a temporary, so the text is written out and the file closed before it is
        // opened.
        std::ofstream(playlist) << text;
        EXPECT_FALSE(opens(playlist)) << text;
    }
    for (const std::string protocol : {"subfile,,start,0,end,0,,:", "concat:", "cache:"})
        EXPECT_FALSE(opens(protocol + privateFilm)) << protocol;
}
