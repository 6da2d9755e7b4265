/*
 * Owns the codec parameters, options and side data of a coded stream and carries them between
 * records, codec contexts and muxer streams. Each constructor allocates codecpar first, so that
 * clone, which does the work of both copy operations, can write into it. Side-data blocks are
 * shared: changing one after a copy changes it for the other record too.
 */
#include "kestrom/core/AVStreamParameters.h"

#include <algorithm>
#include <cstring>

void AVStreamSideData::setData(const uint8_t* bytes, int size) {
    // The bytes must not lie in this block, as they are cleared before the copy.
    data.clear();
    if (bytes && size > 0) data.assign(bytes, bytes + size);
}

AVStreamParameters::AVStreamParameters() : codecpar(avcodec_parameters_alloc()) {}

AVStreamParameters::AVStreamParameters(const AVStreamParameters& other) : AVStreamParameters() {
    clone(other);
}

AVStreamParameters& AVStreamParameters::operator=(const AVStreamParameters& other) {
    clone(other);
    return *this;
}

AVStreamParameters::~AVStreamParameters() {
    avcodec_parameters_free(&codecpar);
    av_dict_free(&options);
}

void AVStreamParameters::clone(const AVStreamParameters& other) {
    // Without this, copying a record onto itself would free its options before reading them.
    if (this == &other) return;
    avcodec_parameters_copy(codecpar, other.codecpar);
    // av_dict_copy adds to what is there, so old options would otherwise remain.
    av_dict_free(&options);
    av_dict_copy(&options, other.options, 0);
    sideData = other.sideData;
    timeBase = other.timeBase;
    frameRate = other.frameRate;
    rotation = other.rotation;
    displayWidth = other.displayWidth;
    displayHeight = other.displayHeight;
    pixelShape = other.pixelShape;
    attachedPicture = other.attachedPicture;
}

int AVStreamParameters::setCodecParameter(const AVCodecContext* codec) {
    const int result = avcodec_parameters_from_context(codecpar, codec);
    // A failed copy of the parameters skips the side data. Of two blocks with one type, the later
    // one stays.
    for (int i = 0; result >= 0 && i < codec->nb_coded_side_data; i++) {
        const AVPacketSideData& block = codec->coded_side_data[i];
        new_side_data(block.type)->setData(block.data, block.size);
    }
    return result;
}

void AVStreamParameters::setCodecTypeAndId(AVMediaType type, AVCodecID id) {
    codecpar->codec_type = type;
    codecpar->codec_id = id;
}

void AVStreamParameters::setCodecAudioProperties(int sampleRate, int channels, uint64_t layout) {
    codecpar->sample_rate = sampleRate;
    codecpar->channels = channels;
    codecpar->channel_layout = layout;
}

void AVStreamParameters::setCodecExtradata(const uint8_t* data, int size) {
    // The data must not be the present extradata, which is freed here.
    av_freep(&codecpar->extradata);
    codecpar->extradata_size = 0;
    if (!data || size <= 0) return;
    // FFmpeg's readers may run past the end, so zeroed padding follows the data. extradata_size
    // leaves it out: 10 bytes are still reported as 10.
    codecpar->extradata =
        static_cast<uint8_t*>(av_mallocz(size_t(size) + AV_INPUT_BUFFER_PADDING_SIZE));
    if (!codecpar->extradata) return;
    std::memcpy(codecpar->extradata, data, size);
    codecpar->extradata_size = size;
}

std::shared_ptr<DataBuffer> AVStreamParameters::getCodecExtradata() const {
    if (codecpar->extradata_size <= 0) return nullptr;
    auto buffer = std::make_shared<DataBuffer>();
    buffer->appendData(codecpar->extradata, codecpar->extradata_size);
    return buffer;
}

std::shared_ptr<AVStreamSideData> AVStreamParameters::new_side_data(int type) {
    // This only takes the old block off this list; a copy of the record that shares it keeps it.
    std::erase_if(sideData, [type](const auto& block) { return block->type == type; });
    return sideData.emplace_back(std::make_shared<AVStreamSideData>(AVStreamSideData{type, {}}));
}

std::shared_ptr<AVStreamSideData> AVStreamParameters::get_side_data(int type) const {
    const auto found = std::find_if(sideData.begin(), sideData.end(),
                                    [type](const auto& block) { return block->type == type; });
    return found == sideData.end() ? nullptr : *found;
}

void AVStreamParameters::set_sidedata_to_stream(AVStream* stream) const {
    for (const auto& block : sideData) {
        // The stream owns the buffer that this returns; on failure it is null and the block is
        // left out.
        uint8_t* copy = av_stream_new_side_data(stream, AVPacketSideDataType(block->type),
                                                int(block->data.size()));
        if (copy) std::copy(block->data.begin(), block->data.end(), copy);
    }
}
