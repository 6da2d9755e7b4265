/*
 * Shortens a packet cache by one gap between key frames at a time.
 */
#include "kestrom/core/VideoPacketQueue.h"

#include <algorithm>

void VideoPacketQueue::clearPFrames() {
    const auto isKey = [](const Ptr& packet) { return packet->flags & AV_PKT_FLAG_KEY; };
    const auto newestKey = std::find_if(items_.rbegin(), items_.rend(), isKey);
    if (newestKey == items_.rend()) return;
    // K P P K P becomes K K P; packets behind the newest key frame stay.
    const auto first = std::find_if_not(items_.begin(), newestKey.base(), isKey);
    items_.erase(first, std::find_if(first, newestKey.base(), isKey));
}
