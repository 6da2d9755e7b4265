#include "kestrom/media/demux/MediaPieces.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <string_view>
#include <utility>

#include "kestrom/core/FFmpeg.h"

extern "C" {
#include <libavutil/intreadwrite.h>
}

namespace {

using Bytes = std::vector<uint8_t>;

// A place where the container tells how far it has counted.
struct Mark {
    int64_t place;  // where a recording would begin whose first mark this is, bytes
    int64_t count;
    uint32_t counter;     // there may be several: one for each stream or programme
    bool goesOn = false;  // surely in the recording of the mark before
};
using Marks = std::vector<Mark>;

// The size of the transport packets from there on; 0 when there are none.
size_t findPacketSize(const Bytes& bytes, size_t at) {
    constexpr size_t kInARow = 4;
    for (const size_t size : {188, 192, 204}) {
        size_t found = 0;
        while (found < kInARow && at + found * size < bytes.size() &&
               bytes[at + found * size] == 'G')
            ++found;
        if (found == kInARow) return size;
    }
    return 0;
}

struct TransportPacket {
    explicit TransportPacket(const uint8_t* bytes)
        : stream(AV_RB16(bytes + 1) & 0x1FFF), number(bytes[3] & 15) {
        const bool hasField = bytes[3] & 0x20, hasData = bytes[3] & 0x10;
        const size_t data = hasField ? 5 + bytes[4] : 4;
        const bool begins = bytes[1] & 0x40 && hasData && data + 3 <= kSize;
        isTable = begins && AV_RB24(bytes + data) != 1;  // else the head of a frame
        if (hasField && bytes[4] >= 7 && bytes[5] & 0x10)
            clock = int64_t{AV_RB32(bytes + 6)} << 1 | bytes[10] >> 7;
    }

    static constexpr size_t kSize = 188;
    uint32_t stream;
    int number;  // counts to 15 and begins anew, in each stream
    bool isTable;
    int64_t clock = -1;
};

// The programmes' clocks, by stream. A recording begins with tables of what it holds. They are told
// from those before by the streams' numbers, which don't go on behind them.
Marks readTransportMarks(const Bytes& bytes) {
    constexpr size_t kTimedSize = 192;  // with four bytes in front
    constexpr uint32_t kPadding = 0x1FFF;
    Marks marks;
    std::map<uint32_t, int> numbers;
    std::set<uint32_t> clocks;
    int64_t begin = -1;   // of tables, behind which nothing has gone on yet
    bool broken = false;  // something hasn't gone on
    size_t size = 0;
    for (size_t at = 0; at + TransportPacket::kSize <= bytes.size(); at += std::max(size, 1UL)) {
        if (size == 0 || bytes[at] != 'G') size = findPacketSize(bytes, at);
        if (size == 0) continue;
        const TransportPacket packet(&bytes[at]);
        if (packet.stream == kPadding) continue;
        const int64_t place = int64_t(at) - (size == kTimedSize && at >= 4 ? 4 : 0);
        const int before = numbers.try_emplace(packet.stream, packet.number).first->second;
        numbers[packet.stream] = packet.number;
        if (!broken) {
            broken = ((packet.number - before) & 15) > 1;
            if (packet.isTable ? broken || begin < 0 : broken && begin < 0)
                begin = place;
            else if (!packet.isTable && !broken && packet.clock < 0)
                begin = -1;
        }
        if (packet.clock < 0) continue;
        const bool known = !clocks.insert(packet.stream).second;
        marks.push_back({begin < 0 ? place : begin, packet.clock, packet.stream, known && !broken});
        begin = -1;
        broken = false;
    }
    return marks;
}

// The bytes before what a programme stream's pack holds.
size_t packHeadSize(const uint8_t* pack) {
    return pack[4] >> 6 == 1 ? 14 + (pack[13] & 7) : 12;
}

// Whether a recording begins with the pack there. First comes a header that says what it holds,
// which may be repeated later. Then, in MPEG-2, a stream's first packet has an extension.
bool beginsProgramme(const Bytes& bytes, size_t pack) {
    bool described = false;
    for (size_t at = pack; at + 14 <= bytes.size();) {
        const uint8_t* part = &bytes[at];
        const uint32_t code = AV_RB32(part);
        const bool isPadding = code == 0x1BE || code == 0x1BF;
        described |= code == 0x1BB;
        if (code == 0x1BA)
            at += packHeadSize(part);
        else if (code == 0x1BB || isPadding)
            at += 6 + AV_RB16(part + 4);
        else
            return described && (part[6] >> 6 != 2 || part[7] & 1);
    }
    return described;
}

// The clock at the head of each pack, in MPEG-1 or -2. It may leap within a recording, too: the
// pictures of a slide show are far apart.
Marks readProgrammeMarks(const Bytes& bytes) {
    Marks marks;
    for (size_t at = 0; at + 14 <= bytes.size(); ++at) {
        const uint8_t* pack = &bytes[at];
        if (AV_RB32(pack) != 0x1BA) continue;
        const int64_t bits = int64_t(AV_RB64(pack + 2) & 0xFFFFFFFFFFFF);  // behind the code
        const auto cut = [bits](int from, int count) { return bits >> from & ((1 << count) - 1); };
        const bool goesOn = !marks.empty() && !beginsProgramme(bytes, at);
        if (pack[4] >> 6 == 1)
            marks.push_back(
                {int64_t(at), cut(43, 3) << 30 | cut(27, 15) << 15 | cut(11, 15), 0, goesOn});
        else if (pack[4] >> 4 == 2)
            marks.push_back(
                {int64_t(at), cut(41, 3) << 30 | cut(25, 15) << 15 | cut(9, 15), 0, goesOn});
    }
    return marks;
}

// The pages' numbers, by stream.
Marks readOggMarks(const Bytes& bytes) {
    constexpr std::string_view kPage("OggS\0", 5);
    constexpr size_t kHeader = 27;
    Marks marks;
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    for (size_t at = text.find(kPage); at < text.size() && at + kHeader <= text.size();
         at = text.find(kPage, at + kHeader))
        marks.push_back({int64_t(at), AV_RL32(&bytes[at + 18]), AV_RL32(&bytes[at + 14])});
    return marks;
}

constexpr int64_t kClockBits = (1LL << 33) - 1;  // then it begins at 0 again

int64_t stepBetween(const Mark& from, const Mark& to) {
    return (to.count - from.count) & kClockBits;
}

// Damage may put a block of this or another film where it doesn't belong: the clock leaps into it,
// and behind it goes on from before. Gives the first mark behind such a block around the one at
// hand, or 0.
size_t findEndOfStrayBlock(const Marks& marks, size_t at) {
    constexpr int64_t kLongest = 1 << 16;  // bytes
    std::vector<size_t> own;               // marks of the same counter
    for (size_t i = 0; i < marks.size(); ++i)
        if (marks[i].counter == marks[at].counter &&
            std::abs(marks[i].place - marks[at].place) < kLongest)
            own.push_back(i);
    for (size_t before = 1; before + 2 < own.size(); ++before) {
        const Mark& last = marks[own[before]];
        const int64_t usual = stepBetween(marks[own[before - 1]], last);
        if (stepBetween(last, marks[own[before + 1]]) <= 3 * usual) continue;
        for (size_t behind = before + 2; behind < own.size(); ++behind) {
            const Mark& next = marks[own[behind]];
            const auto steps = int64_t(behind - before);
            if (own[behind] + 1 >= at && stepBetween(last, next) <= 2 * usual * steps &&
                stepBetween(marks[own[behind - 1]], next) > 3 * usual)
                return own[behind];
        }
    }
    return 0;
}

class PieceFinder {
public:
    PieceFinder(const std::string& path, Marks (*readMarks)(const Bytes&))
        : file_(path, std::ios::binary), readMarks_(readMarks) {
        std::error_code error;
        const auto size = std::filesystem::file_size(path, error);
        if (!error) size_ = int64_t(size);
    }

    std::vector<platform::FilePart> find() {
        constexpr size_t kMost = 1000;  // more make no film
        std::vector<platform::FilePart> pieces;
        for (int64_t begin = 0; begin < size_;) {
            const int64_t end = pieces.size() + 1 < kMost ? findEnd(begin) : size_;
            pieces.push_back({begin, end});
            begin = end;
        }
        return pieces;
    }

private:
    static constexpr int64_t kLook = 1 << 16;     // bytes that tell enough, mostly
    static constexpr int64_t kLongest = 1 << 20;  // between two marks of one counter

    struct Counter {
        Mark first, latest;
        bool allows(const Mark& next, bool goesOn) const;
    };
    using Counters = std::map<uint32_t, Counter>;

    int64_t findEnd(int64_t begin);
    int64_t findEndFrom(int64_t place, int64_t length, Counters& counters);
    static size_t follow(const Marks& marks, Counters& counters);
    Marks read(int64_t place, int64_t length);

    std::ifstream file_;
    int64_t size_ = 0;
    Marks (*const readMarks_)(const Bytes&);
};

// Each recording begins to count anew, so that a jump in the count lies between two of them. Looks
// at places whose distances grow with that from the beginning: behind a jump, less is counted than
// before it. Then searches between the last two places.
int64_t PieceFinder::findEnd(int64_t begin) {
    int64_t good = begin;  // mostly a mark
    Counters known;        // at that place
    const auto moveTo = [&](int64_t place, Counters counters) {
        known = std::move(counters);
        int64_t latest = -1;
        for (const auto& [_, each] : known) latest = std::max(latest, each.latest.place);
        good = latest > good ? latest : place;
    };
    const auto look = [&](int64_t place) {
        Counters counters = known;
        if (findEndFrom(place, kLook, counters) < size_) return false;
        moveTo(place, std::move(counters));
        return true;
    };
    for (int64_t place = begin;;) {
        if (!look(place)) {
            for (int64_t bad = place; bad - good > kLook;)
                if (const int64_t middle = (good + bad) / 2; !look(middle)) bad = middle;
            Counters counters = known;
            const int64_t end = findEndFrom(good, kLongest, counters);
            if (end < size_) return end;
            moveTo(good + kLongest / 2, std::move(counters));  // it merely paused, or became slower
            place = good;
        }
        if (place + kLook >= size_) return size_;
        place = std::min(place + std::max(kLook, (place - begin) / 8), size_ - kLook);
    }
}

// Whether a recording may have come as far. Films get slower and faster, and pause for a moment.
bool PieceFinder::Counter::allows(const Mark& next, bool goesOn) const {
    constexpr double kSecond = 90000, kSlowest = 4;
    const double longestPause = (goesOn ? 3600 : 1) * kSecond;  // a slide may stand for long
    const double pace = double(stepBetween(first, latest)) /
                        double(std::max<int64_t>(latest.place - first.place, 1));
    return double(stepBetween(latest, next)) <=
           longestPause + kSlowest * pace * double(next.place - latest.place);
}

// How many of the marks belong to the recording that the counters know. New counters are its own,
// too, when an old one goes on behind them.
size_t PieceFinder::follow(const Marks& marks, Counters& counters) {
    size_t end = 0;
    std::map<uint32_t, int> refused;
    for (size_t i = 0; i < marks.size(); ++i) {
        if (counters.empty()) counters[marks[i].counter] = {marks[i], marks[i]};
        const auto known = counters.find(marks[i].counter);
        if (known == counters.end()) continue;
        const bool goesOn = marks[i].goesOn && !refused.contains(marks[i].counter);
        if (!known->second.allows(marks[i], goesOn)) {
            if (++refused[marks[i].counter] == 1) continue;  // a single one may be damaged
            i = findEndOfStrayBlock(marks, i);
            if (i == 0) break;
        }
        for (; end < i; ++end)
            counters.try_emplace(marks[end].counter, Counter{marks[end], marks[end]});
        known->second.latest = marks[i];
        refused.clear();
        end = i + 1;
    }
    return end;
}

// Where the recording ends that the counters know; the file's end where it seems to go on.
int64_t PieceFinder::findEndFrom(int64_t place, int64_t length, Counters& counters) {
    for (;; length *= 4) {
        const bool all = place + length >= size_;
        const Marks marks = read(place, length);
        Counters counted = counters;
        const size_t end = follow(marks, counted);
        const bool whole = marks.size() < end + (all ? 2 : 1);  // a torn last mark tells nothing
        if ((marks.empty() || !whole) && !all && length < kLongest) continue;
        // One counter may pause for a moment.
        if (!whole && (all || end == 0 || marks[end].place < place + length / 2))
            return marks[end].place;
        counters = std::move(counted);
        return size_;
    }
}

Marks PieceFinder::read(int64_t place, int64_t length) {
    Bytes bytes(size_t(std::min(length, size_ - place)));
    file_.clear();
    file_.seekg(place);
    file_.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size()));
    bytes.resize(size_t(file_.gcount()));
    Marks marks = readMarks_(bytes);
    for (Mark& mark : marks) mark.place += place;
    return marks;
}

constexpr struct {
    const char* container;
    Marks (*readMarks)(const Bytes&);
} kCounting[] = {
    {"mpegts", readTransportMarks},
    {"mpeg", readProgrammeMarks},
    {"ogg", readOggMarks},
};

}  // namespace

std::vector<platform::FilePart> findMediaPieces(const std::string& path,
                                                const std::string& container) {
    for (const auto& each : kCounting)
        if (container == each.container) return PieceFinder(path, each.readMarks).find();
    return {};
}
