/*
 * Keeps the encoded thumbnails of one film in a file of boxes: a version, the key times that
 * divide the film into fragments, then a box for each stored fragment. A constructor takes over a
 * file that is newer than the film and divided alike, or else starts a new one, which without an
 * index waits for divide(). New fragments gather in pending_ until flushWriteThumbs() appends them
 * and notes their places in offsets_; getPacketThumb() looks in these two in that order. Both maps
 * go by a fragment's start. The methods take no lock of their own.
 */
#include "kestrom/jobs/thumbnails/VideoThumbCacher.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <iterator>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/MovBox.h"
#include "kestrom/jobs/thumbnails/KeyTimes.h"

namespace fs = std::filesystem;

namespace duzevuzuve {
namespace {

// readKeyTimes() refuses times that are closer than this, so raising it can turn away files
// written before.
constexpr int64_t kShortestFragment = 990000;  // us
// So that a film without key frames fits in memory. No encoder sets key frames just as far apart.
constexpr int64_t kLongestFragment = 19990007;
constexpr size_t kMostPending = 9;
constexpr size_t kMostUnwritten = 1000;  // some 10 MB
constexpr int kLongestMetadata = 511;
constexpr int kLargestSide = 4096;
constexpr int kPacketHeader = 16;  // bytes

// A size or count that the file tells, then as many records; nothing when they don't fit into it.
bool readCount(BufferSerializer& in, int left, int recordSize, int& count) {
    const uint32_t told = in.rb32();
    // Keeps the number from turning negative as an int: 0xFFFFFFFF becomes 2147483647 and then
    // fails the test for room.
    count = int(std::min<uint32_t>(told, INT32_MAX));
    // `left` was taken before the count was read, hence the 4 bytes. With 20 left, one record of
    // 16 fits and two don't.
    return int64_t{count} * recordSize <= left - 4;
}

std::shared_ptr<AVPacket> readPacket(BufferSerializer& in, int end) {
    if (end - in.tell() < kPacketHeader) return nullptr;
    const uint32_t flags = in.rb32();
    const auto pts = int64_t(in.rb64());
    int size = 0;
    std::shared_ptr<AVPacket> packet = newAVPacket();
    if (!readCount(in, end - int(in.tell()), 1, size) || size == 0 ||
        av_new_packet(packet.get(), size) < 0)
        return nullptr;
    in.read(packet->data, size);
    // Other flags in a damaged file don't reach the decoder.
    packet->flags = int(flags & AV_PKT_FLAG_KEY);
    // Packets are stored in the order in which they are shown, so one time serves for both.
    packet->pts = packet->dts = pts;
    return packet;
}

// Where fragments begin: with key frames, and between those that are far apart.
std::vector<int64_t> chooseKeyTimes(const std::vector<int64_t>& keyFrames, int64_t duration) {
    std::vector<int64_t> chosen;
    const auto fillUpTo = [&](int64_t end) {
        // Cuts only while the rest stays at least kShortestFragment long. From 0 to a key frame at
        // 45000000 this adds 19990007 and 39980014; a gap of 20500000 stays whole, as a cut would
        // leave a rest of 509993.
        while (!chosen.empty() && end - chosen.back() >= kLongestFragment + kShortestFragment)
            chosen.push_back(chosen.back() + kLongestFragment);
    };
    for (const int64_t time : keyFrames) {
        fillUpTo(time);
        // Of key frames at 0, 500000 and 1000000, the middle one is passed over.
        if (chosen.empty() || time - chosen.back() >= kShortestFragment) chosen.push_back(time);
    }
    fillUpTo(duration);
    return chosen;
}

// What a box holds; null unless all of it is sound and belongs to the range.
std::shared_ptr<VideoFragThumbData> readFragment(const DataBuffer& box, const AVTimeRange& range) {
    BufferSerializer in(box.data(), box.size());
    const auto left = [&] { return box.size() - int(in.tell()); };
    const auto fragment = std::make_shared<VideoFragThumbData>();
    const auto start = int64_t(in.rb64()), end = int64_t(in.rb64());
    // The index may be older than what the file now holds at this place, so the box has to name
    // its range itself.
    if (start != range.getStartUs() || end != range.getEndUs()) return nullptr;
    fragment->range = range;
    fragment->width = int32_t(in.rb32());
    fragment->height = int32_t(in.rb32());
    fragment->frameRate = int32_t(in.rb32());
    for (const int32_t side : {fragment->width, fragment->height})
        if (side < 1 || side > kLargestSide) return nullptr;

    int size = 0;
    if (!readCount(in, left(), 1, size) || size > kLongestMetadata) return nullptr;
    std::string text(size_t(size), '\0');
    in.read(reinterpret_cast<uint8_t*>(text.data()), size);
    fragment->metadata = convertStringToDict(text);

    if (!readCount(in, left(), 1, size)) return nullptr;
    // Size 0 stands for no extradata, as writePacketThumb() writes it.
    if (size > 0) {
        fragment->extradata = std::make_shared<DataBuffer>();
        in.read(fragment->extradata->resize(size, false), size);
    }

    int count = 0;
    if (!readCount(in, left(), kPacketHeader, count) || count == 0) return nullptr;
    for (int64_t last = INT64_MIN; count > 0; --count) {
        const auto packet = readPacket(in, box.size());
        // Readers find packets by binary search over their times, so these must rise strictly.
        if (!packet || packet->pts <= last) return nullptr;
        last = packet->pts;
        fragment->packets.push_back(packet);
    }
    return fragment;
}

}  // namespace

VideoThumbCacher::VideoThumbCacher(const std::string& source, const std::string& file,
                                   KGL::Extent2D size, AVDemuxer& demuxer)
    : source_(source), path_(file), size_(size), duration_(demuxer.duration()) {
    std::vector<int64_t> keyFrames;
    const bool indexed = readIndexedKeyTimes(demuxer, keyFrames);
    if (!isOutdated() && checkCacheFile(chooseKeyTimes(keyFrames, duration_))) return;
    // checkCacheFile() may have left key times of a refused file behind; divide() replaces them,
    // here or once the caller knows the key frames.
    divided_ = false;
    if (indexed) divide(keyFrames);
}

VideoThumbCacher::VideoThumbCacher(const std::string& source, const std::string& file,
                                   KGL::Extent2D size, const StickerDecoder& decoder)
    : source_(source), path_(file), size_(size), duration_(decoder.getDuration()) {
    // A sticker is a single fragment, from its first frame on and without an end.
    const std::vector<int64_t> keyTimes{decoder.getFrameTimeStamp(0)};
    if (!isOutdated() && checkCacheFile(keyTimes)) return;
    // Set again because reading a refused file may have overwritten them.
    keyTimes_ = keyTimes;
    createCacheFile();
}

void VideoThumbCacher::divide(const std::vector<int64_t>& keyFrames) {
    // Comes first, as createCacheFile() writes these times into the new file.
    keyTimes_ = chooseKeyTimes(keyFrames, duration_);
    createCacheFile();
    divided_ = true;
}

// Another film may have taken the place of the one that the thumbnails show.
bool VideoThumbCacher::isOutdated() const {
    // Equal times count as outdated too, since they don't show which of the two files changed
    // last.
    return fileChangeTime(path_) <= fileChangeTime(source_);
}

// Then the file belongs to the readers of the new one.
bool VideoThumbCacher::isSourceReplaced() const {
    return fileVersion(source_) != sourceVersion_;
}

// Reads what the file holds. Nothing is expected where that would take a look at the whole film.
bool VideoThumbCacher::checkCacheFile(const std::vector<int64_t>& expectedKeyTimes) {
    std::error_code error;
    if (!fs::is_regular_file(path_, error)) return false;
    const auto size = int64_t(fs::file_size(path_, error));
    int64_t offset = 0;
    {
        MovSerializer file(path_, "rb");
        if (!file.isOpen() || !readKeyTimes(file)) return false;
        if (!expectedKeyTimes.empty() && keyTimes_ != expectedKeyTimes) return false;
        av_log(nullptr, AV_LOG_INFO, "thumb cache file %s exists, reuse it\n", path_.c_str());
        for (offset = file.tell(); offset < size; file.seek(offset, SEEK_SET)) {
            const MovBoxHeaderReader box(file);
            // A size below 8 is less than the box's own header, and 0 would keep the loop at the
            // same place. On a break, `offset` stays at the start of the bad box.
            if (box.size < 8 || box.end() > size) break;
            if (box.is("tndt")) readIndexEntry(file, offset);
            offset = box.end();
        }
    }
    // The reader's scope has ended, so the file is closed before it is opened for writing. An
    // offset equal to the size means that every box was whole.
    if (offset < size) repairCacheFile(offset);
    return true;
}

// Leaves the file behind them.
bool VideoThumbCacher::readKeyTimes(MovSerializer& file) {
    const MovBoxHeaderReader version(file);
    if (!version.is("tnvs") || version.size != 12) return false;
    file.rb32();  // every version so far looks the same
    const MovBoxHeaderReader keys(file);
    const int64_t count = file.rb32();
    // Ties the count to the box: three key times need a payload of 28 bytes.
    if (!keys.is("tnkt") || keys.payloadSize != 4 + 8 * count) return false;
    keyTimes_.clear();
    for (int64_t i = 0; i < count; ++i) {
        keyTimes_.push_back(int64_t(file.rb64()));
        // Saturates, because a damaged time near the largest number would overflow in a plain sum.
        const bool ascending =
            i == 0 || keyTimes_[i] >= av_sat_add64(keyTimes_[i - 1], kShortestFragment);
        // A box may claim more than the file has; stopping at its end keeps a huge count from
        // filling memory.
        if (file.eof() || !ascending) return false;
    }
    return !file.eof();
}

// Of several boxes for one fragment the last one counts.
void VideoThumbCacher::readIndexEntry(MovSerializer& file, int64_t offset) {
    const auto start = int64_t(file.rb64()), end = int64_t(file.rb64());
    const int64_t width = file.rb32(), height = file.rb32();
    // Thumbnails of small films are smaller, by whole pairs of pixels.
    const int64_t rounding = 2 * (int64_t{size_.width} + size_.height);
    // Compares shapes by cross products. For a wanted 160x90 the rounding is 500: 120x68 differs
    // by 80 and passes, while 68x120 differs by 13080 and is left out, so its fragment gets made
    // anew.
    const bool inShape = std::abs(width * size_.height - height * size_.width) <= rounding;
    if (inShape && findRange(start) == AVTimeRange(start, end)) offsets_[start] = offset;
}

// Covers what a broken-off write or damage has left, so that new boxes can follow.
void VideoThumbCacher::repairCacheFile(int64_t offset) {
    MovSerializer file(path_, "r+b");
    file.seek(offset, SEEK_SET);
    const MovBoxHeaderWriter filler(file, "tndy");
    // The box gets its size when `filler` is destroyed, from where the file then stands. Damage
    // from 5000 to 7000 thus becomes a box of 2000 bytes, which the next check steps over.
    file.seek(0, SEEK_END);
}

void VideoThumbCacher::createCacheFile() {
    offsets_.clear();
    // Looked at before opening, because "wb" would empty a file that others now use.
    if (isSourceReplaced()) return;
    MovSerializer file(path_, "wb");
    if (!file.isOpen()) return;
    {
        const MovBoxHeaderWriter version(file, "tnvs");
        file.wb32(0);
    }
    {
        const MovBoxHeaderWriter keys(file, "tnkt");
        file.wb32(unsigned(keyTimes_.size()));
        for (const int64_t time : keyTimes_) file.wb64(uint64_t(time));
    }
    std::error_code error;
    // Half a file is worse than none: flushWriteThumbs() makes a new one where it finds none.
    if (!file.close()) fs::remove(path_, error);
}

AVTimeRange VideoThumbCacher::findRange(int64_t time) const {
    if (keyTimes_.empty()) return {0, kUnboundedEnd};
    auto next = std::upper_bound(keyTimes_.begin(), keyTimes_.end(), time);
    // With key times 1000000 and 3000000, a time of 500000 gets the range between them, and
    // 3000000 gets the one without an end.
    if (next == keyTimes_.begin()) ++next;  // before the first picture
    return {next[-1], next == keyTimes_.end() ? kUnboundedEnd : *next};
}

AVTimeRange VideoThumbCacher::findGroup(const AVTimeRange& fragment) const {
    AVTimeRange group = fragment;
    // A distance of exactly kLongestFragment marks a cut made by chooseKeyTimes(), where no key
    // frame lies. With key times 0, 19990007, 39980014 and 45000000, the second fragment's group
    // runs from 0 to 45000000, between real key frames.
    const auto isJoined = [this](auto next) {
        return next > keyTimes_.begin() && next < keyTimes_.end() &&
               *next - next[-1] == kLongestFragment;
    };
    auto begin = std::lower_bound(keyTimes_.begin(), keyTimes_.end(), fragment.getStartUs());
    auto end = std::lower_bound(keyTimes_.begin(), keyTimes_.end(), fragment.getEndUs());
    while (isJoined(begin)) --begin;
    while (isJoined(end)) ++end;
    if (begin != keyTimes_.end())
        group.setRange(*begin, end == keyTimes_.end() ? kUnboundedEnd : *end);
    return group;
}

bool VideoThumbCacher::hasCachedRange(const AVTimeRange& range) const {
    // Tells only that an entry exists. Damage shows when getPacketThumb() reads the box, and the
    // entry is then forgotten.
    return pending_.contains(range.getStartUs()) || offsets_.contains(range.getStartUs());
}

std::shared_ptr<const VideoFragThumbData> VideoThumbCacher::getPacketThumb(
    const AVTimeRange& range) {
    const auto pending = pending_.find(range.getStartUs());
    if (pending != pending_.end()) return pending->second;
    const auto offset = offsets_.find(range.getStartUs());
    if (offset == offsets_.end()) return nullptr;

    av_log(nullptr, AV_LOG_INFO, "get thumb range [%f, %f]\n", double(range.getStartUs()) / 1e6,
           double(range.getEndUs()) / 1e6);
    std::error_code error;
    const auto size = int64_t(fs::file_size(path_, error));
    MovSerializer file(path_, "rb");
    file.seek(offset->second, SEEK_SET);
    const MovBoxHeaderReader box(file);
    DataBuffer content;
    // The order matters: the box's size is held against the file and the range of an int before
    // memory is taken for it.
    const bool whole = !error && box.is("tndt") && box.end() <= size &&
                       box.payloadSize < INT32_MAX && content.resize(int(box.payloadSize), false) &&
                       file.read(content.data(), content.size()) == content.size();
    const auto fragment = whole ? readFragment(content, range) : nullptr;
    // Without this hasCachedRange() would go on promising the fragment, and writePacketThumb()
    // would skip its replacement as already stored.
    if (!fragment) forget(range);
    return fragment;
}

void VideoThumbCacher::forget(const AVTimeRange& range) {
    pending_.erase(range.getStartUs());
    offsets_.erase(range.getStartUs());
}

void VideoThumbCacher::cachePacketThumb(std::shared_ptr<const VideoFragThumbData> fragment) {
    if (!fragment || fragment->packets.empty()) return;
    // Taken now, as `fragment` is empty after the move.
    const int64_t latest = fragment->range.getStartUs();
    pending_[latest] = std::move(fragment);
    if (pending_.size() > kMostPending) flushWriteThumbs();
    if (pending_.size() <= kMostUnwritten) return;
    // What is shown now lies around the latest one.
    const auto first = pending_.begin(), last = std::prev(pending_.end());
    // Reached when writing keeps failing. The end farther from the latest goes: with starts from 0
    // to 1000 s and the latest at 900 s, the first is dropped.
    pending_.erase(latest - first->first > last->first - latest ? first : last);
}

void VideoThumbCacher::flushWriteThumbs() {
    if (pending_.empty()) return;
    std::error_code error;
    if (!fs::exists(path_, error)) createCacheFile();  // devices clear their caches at any time
    // A fragment leaves memory only once it is written; the first failure stops the loop and keeps
    // the rest for the next flush.
    while (!pending_.empty() && writePacketThumb(*pending_.begin()->second))
        pending_.erase(pending_.begin());
}

// Appends a box. When that fails, the file is as it was.
bool VideoThumbCacher::writePacketThumb(const VideoFragThumbData& fragment) {
    // Already in the file, which counts as written, so the copy in memory can go.
    if (offsets_.contains(fragment.range.getStartUs())) return true;
    if (isSourceReplaced()) return false;
    MovSerializer file(path_, "r+b");
    const int64_t offset = file.seek(0, SEEK_END);
    if (offset < 0) return false;
    {
        // readFragment() reads these fields in the same order and widths, and readIndexEntry() the
        // first four, so they must change together. The block ends the box before the file is
        // closed.
        const MovBoxHeaderWriter box(file, "tndt");
        file.wb64(uint64_t(fragment.range.getStartUs()));
        file.wb64(uint64_t(fragment.range.getEndUs()));
        for (const int32_t value : {fragment.width, fragment.height, fragment.frameRate})
            file.wb32(unsigned(value));
        const auto write = [&file](const void* bytes, int size) {
            file.wb32(unsigned(size));
            file.write(static_cast<const uint8_t*>(bytes), size);
        };
        const std::string metadata = convertDictToString(fragment.metadata);
        write(metadata.data(), int(metadata.size()));
        const DataBuffer* extradata = fragment.extradata.get();
        write(extradata ? extradata->data() : nullptr, extradata ? extradata->size() : 0);
        file.wb32(unsigned(fragment.packets.size()));
        for (const auto& packet : fragment.packets) {
            file.wb32(unsigned(packet->flags));
            file.wb64(uint64_t(packet->pts));
            write(packet->data, packet->size);
        }
    }
    std::error_code error;
    // Buffered bytes may fail to reach the disk as late as here, so the offset is noted only
    // afterwards. Otherwise the file is cut back to its old length, and the missing entry makes
    // the result false.
    if (file.close())
        offsets_[fragment.range.getStartUs()] = offset;
    else
        fs::resize_file(path_, uintmax_t(offset), error);
    return offsets_.contains(fragment.range.getStartUs());
}

}  // namespace duzevuzuve
