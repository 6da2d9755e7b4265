/*
 * Looks up the peculiarities of a container in a constant table, by the names that FFmpeg's reader
 * goes by; a container without an entry gets the defaults of the struct.
 */
#include "kestrom/media/demux/ContainerHabits.h"

#include "kestrom/core/FFmpeg.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace {

using Times = ContainerHabits::Times;

constexpr ContainerHabits kHabits[] = {
    {.name = "asf", .forgetsLostEnd = true},
    {.name = "avi", .times = Times::kOfDecoding, .forgetsLostEnd = true},
    {.name = "dv", .countsPictures = true},
    {.name = "h264", .times = Times::kOfNone},
    {.name = "hevc", .times = Times::kOfNone},
    {.name = "matroska", .times = Times::kOfShowing, .hasVagueLength = true, .countsPadding = true},
    {.name = "mpeg", .times = Times::kOfSome, .needsPlaceOfStart = true},
    {.name = "mpegts", .times = Times::kOfPictures, .needsPlaceOfStart = true},
    {.name = "mpegvideo", .times = Times::kOfDecoding},
    {.name = "ogg", .countsPadding = true, .misnotesEnd = true},
    {.name = "wav", .forgetsLostEnd = true},
};
constexpr ContainerHabits kNone;

}  // namespace

const ContainerHabits& findContainerHabits(const char* readerNames) {
    // A reader may have several names in one string, such as "matroska,webm", so an entry is
    // matched against that list. The first match wins. The result lives as long as the program.
    for (const ContainerHabits& habits : kHabits)
        if (av_match_name(habits.name, readerNames)) return habits;
    return kNone;
}
