/*
 * Lets FFmpeg write the record into a growing memory buffer and keeps a copy of the bytes.
 */
#include "kestrom/core/AvccExtradata.h"

#include "kestrom/core/FFmpeg.h"

// The MP4 writer's own conversion, which its public headers leave out.
extern "C" int ff_isom_write_avcc(AVIOContext* io, const uint8_t* data, int size);

int AvccExtradata::annexbToAvcc(const uint8_t* data, int size) {
    reset();
    AVIOContext* io = nullptr;
    if (const int result = avio_open_dyn_buf(&io); result < 0) return result;
    ff_isom_write_avcc(io, data, size);
    uint8_t* record = nullptr;
    const int recordSize = avio_close_dyn_buf(io, &record);
    bytes_.assign(record, record + recordSize);
    // Closing the dynamic buffer hands its memory to the caller, who must free it.
    av_free(record);
    return recordSize;
}
