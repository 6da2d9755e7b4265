#pragma once

#include <string>
#include <utility>
#include <vector>

#include "kestrom/core/EncSetting.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/media/demux/MediaInfo.h"

// What a conversion writes follows from the name of its output: container, codecs, and what these
// take. Nothing here keeps a state.
namespace duzevuzuve {

enum AudioFmtID : int {
    kAudioUnsupported = -1,
    kAudioMp3 = 0,
    kAudioAac = 1,
    kAudioM4a = 2,
    kAudioWma = 3,
    kAudioOpus = 4,
    kAudioAc3 = 5,
    kAudioOgg = 6,
    kAudioWav = 7,
    kAudioFlac = 8,
    kAudioAiff = 9,
    kAudioAmrNb = 10,
    kAudioAmrWb = 11,
    kAudio3gp = 12,
    kAudioMp2 = 13,  // only beside a film
};

enum VideoFormatID : int {
    kVideoUnsupported = -1,
    kVideo3gp = 0,
    kVideoAsf = 1,
    kVideoAsx = 2,
    kVideoAvi = 3,
    kVideoDivx = 4,
    kVideoF4v = 5,
    kVideoFlv = 6,
    kVideoM4v = 7,
    kVideoMkv = 8,
    kVideoMov = 9,
    kVideoMp4 = 10,
    kVideoMpg = 11,
    kVideoMts = 12,
    kVideoRm = 13,
    kVideoTs = 14,
    kVideoVob = 15,
    kVideoWebm = 16,
    kVideoWmv = 17,
};

// By the path's ending; unsupported ones are logged.
AudioFmtID parseAudioFmt(const std::string& path, bool amrwb);
VideoFormatID parseVideoFmt(const std::string& path);
// Of the sound beside a film.
AudioFmtID getAudioFormat(VideoFormatID format);

// The nearest that the format takes. 0 asks for the source's; it may be null.
int check_audioconverter_channel(const MediaInfo* source, AudioFmtID format, int channels);
int check_audioconverter_samplerate(const MediaInfo* source, AudioFmtID format, int rate);

// How an audio encoder spends its bits: on a quality of its own scale, or at a rate.
struct AudioQuality {
    bool useQuality = false;
    int quality = 0;
    int bitRate = 0;  // bit/s
};
AudioQuality get_audioconverter_bitrate(AudioFmtID format, bool vbr, int bitRate, int sampleRate,
                                        int channels);

AVSampleFormat get_audioconverter_samplefmt(AudioFmtID format, bool vbr, int bitDepth);
AVCodecID get_audioconverter_codec_id(AudioFmtID format, bool vbr, int bitDepth);
std::string get_audioconverter_codec_name(AudioFmtID format, bool vbr, int bitDepth);
// Empty: the output's name decides.
std::string get_audioconverter_muxer_name(AudioFmtID format);

// The encoder that is asked for where the format takes it, else the format's own.
std::string get_videoconverter_codec_name(const std::string& asked, VideoFormatID format,
                                          const MediaInfo& source);
AVCodecID get_videoconverter_codec_id(VideoFormatID format);
std::string get_videoconverter_muxer_name(VideoFormatID format);
// The container's name for a command line; empty where the output's name is enough.
std::string getCommandLineFormat(VideoFormatID format);
// Writes the encoder's name on a command line into the setting.
void checkVideoCodecName(VideoEncSetting& setting, VideoFormatID format, const MediaInfo& source);

// Whether the codec's packets can't be decoded without the headers of their own encoder. A file has
// those of one only.
bool needsOwnHeaders(int codec);
// RealMedia's reader gives pictures in another form than its writer takes.
bool canBeCopied(int codec);
// Whether the format can't hold the source's stream as it is.
bool needTranscodeAudio(const MediaInfo& source, AudioFmtID format);
bool needTranscodeVideo(const MediaInfo& source, VideoFormatID format);

// Options without which an encoder takes minutes for a second of film, or gives more than the
// container takes.
std::vector<std::pair<std::string, std::string>> getEncoderOptions(VideoFormatID format);

// Whether the format's pictures come at one rate: each is a whole number of steps behind the first.
bool countsPictures(VideoFormatID format);

// Whether the format's codec has pictures that refer to later ones.
bool takesBFrames(VideoFormatID format);

// The format's codec refuses pictures whose sides are no multiples of this.
int getSideStep(VideoFormatID format);

// Whether the container says how its pictures are to be turned. In all others they are turned
// before they are encoded.
bool carriesRotation(VideoFormatID format);

// Whether AAC's headers stand in the container's own, and not in front of each packet.
bool keepsHeadersApart(VideoFormatID format);

}  // namespace duzevuzuve
