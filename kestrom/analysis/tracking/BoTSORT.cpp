/*
 * Follows objects through a film by pairing each frame's detections with the tracks kept from
 * earlier frames. track() turns detections into tracks without a history, predicts where the known
 * ones should be, and runs the matching rounds, each of which works on what the one before left
 * over. The rounds note their results in a Found, and sortLists() carries these over into tracked_
 * and lost_, which last from frame to frame. A track that isn't matched waits in lost_ for a
 * limited number of frames and can come back under its id; one that was never confirmed is dropped
 * at once.
 */
#include "kestrom/analysis/tracking/BoTSORT.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <stdexcept>

#include "kestrom/core/FFmpeg.h"

namespace botsort {
namespace {

constexpr float kUnsureLimit = 0.5f;       // most that a pair may cost in the second round...
constexpr float kUnconfirmedLimit = 0.7f;  // ...and in the third
constexpr float kSamePlace = 0.15f;        // distance of two boxes

// The result shares its tracks with the list it came from, so a change of state shows in both. The
// indices must belong to that very list.
TrackList pick(const TrackList& from, const std::vector<int>& indices) {
    TrackList result;
    for (int index : indices) result.push_back(from[index]);
    return result;
}

// Whether it may be one object under two ids. Two that were found side by side are two, also while
// one hides behind the other.
bool mayBeOne(const Track& tracked, const Track& lost) {
    // If the lost one was last seen in frame 47, a track that began in frame 50 may be its
    // continuation. One that began in frame 40 was there beside it, so they count as two unless
    // either was marked as a double when it began.
    return tracked.start_frame() > lost.end_frame() || tracked.isDouble() || lost.isDouble();
}

std::set<int32_t> idsOf(const TrackList& list) {
    std::set<int32_t> result;
    for (const auto& track : list) result.insert(track->id());
    return result;
}

}  // namespace

// The working lists of one frame. The sure detections shrink after the first and third rounds, and
// beginTracks() makes new tracks from the rest; the lists below them tell sortLists() what became
// of the tracks.
struct BoTSORT::Found {
    TrackList sure, unsure;  // detections that have no track yet
    TrackList proceeding;    // tracks that were found again, and new ones
    TrackList refound;       // that had been lost
    TrackList newlyLost;
    TrackList removed;
};

BoTSORT::BoTSORT(const Config& config, std::shared_ptr<ReIDModelNCNN> model)
    : model_(std::move(model)) {
    if (const auto* params = std::get_if<TrackerParams>(&config)) {
        _load_params_from_config(*params);
    } else if (const auto* path = std::get_if<std::string>(&config); path && !path->empty()) {
        _load_params_from_config(TrackerParams::load_config(*path));
    } else {
        // Reached for an empty path as well as for no settings at all.
        throw std::runtime_error("Config is empty");
    }
    // Needs the settings, so it comes after they are loaded. From here on it decides whether
    // detections carry a feature and whether model_ is used.
    useLooks_ = params_.enable_reid && model_;
    av_log(nullptr, AV_LOG_INFO, "[BoTSORT] Re-ID module %s\n", useLooks_ ? "enabled" : "disabled");
}

void BoTSORT::_load_params_from_config(const TrackerParams& params) {
    params_ = params;
    // The buffer counts frames at 30 a second and is scaled to the real rate: a buffer of 30 at 60
    // frames a second lets a track stay lost for 60 frames. Rate, buffer and result are kept in 8
    // bits, which hold 255 at most.
    const auto frameRate = static_cast<uint8_t>(params.frame_rate);
    const auto buffer = static_cast<uint8_t>(params.track_buffer);
    maxTimeLost_ = static_cast<uint8_t>(static_cast<int>(frameRate / 30.0 * buffer));
}

TrackList BoTSORT::track(std::vector<Detection>& detections, const cv::Mat& frame) {
    ++frameId_;
    Found found = toTracks(detections, frame);
    TrackList confirmed, unconfirmed;
    for (const auto& track : tracked_) {
        (track->isActivated() ? confirmed : unconfirmed).push_back(track);
    }
    // Lost tracks compete with the confirmed ones in the first round, which is how an object gets
    // its old id back.
    const TrackList pool = _merge_track_lists(confirmed, lost_);
    // Before the matching, so that detections are compared with where the tracks should be by now.
    // Unconfirmed tracks aren't in the pool and are compared where they were.
    Track::multi_predict(pool, filter_);
    matchAll(pool, found);
    matchUnconfirmed(unconfirmed, found);
    beginTracks(found);
    sortLists(found);

    TrackList result;
    // Unconfirmed tracks stay in tracked_ for the next frame but aren't reported yet.
    std::copy_if(tracked_.begin(), tracked_.end(), std::back_inserter(result),
                 [](const auto& track) { return track->isActivated(); });
    return result;
}

BoTSORT::Found BoTSORT::toTracks(std::vector<Detection>& detections, const cv::Mat& frame) {
    Found found;
    const float widest = static_cast<float>(frame.cols - 1);
    const float highest = static_cast<float>(frame.rows - 1);
    for (Detection& detection : detections) {
        Box& box = detection.box;
        // Written so that what is no number becomes the limit.
        box[0] = box[0] > 0 ? box[0] : 0;
        box[1] = box[1] > 0 ? box[1] : 0;
        // These are width and height, so the size is limited and not the right or lower edge: in a
        // frame 1920 wide, a box at 1000 may still be 1919 wide. The caller's detections are
        // changed, too.
        box[2] = box[2] < widest ? box[2] : widest;
        box[3] = box[3] < highest ? box[3] : highest;
        // Negated so that a confidence that is no number is dropped as well. Above the low
        // threshold a detection is unsure, and from the high one on it is sure.
        if (!(detection.confidence > params_.track_low_thresh)) continue;
        Feature feature;
        if (useLooks_) feature = _extract_features(frame, box);
        const bool sure = detection.confidence >= params_.track_high_thresh;
        (sure ? found.sure : found.unsure)
            .push_back(std::make_shared<Track>(box, detection.confidence,
                                               static_cast<uint8_t>(detection.classId),
                                               useLooks_ ? &feature : nullptr));
    }
    return found;
}

// Zeros, which say nothing, for a box without a pixel in the frame.
Feature BoTSORT::_extract_features(const cv::Mat& frame, const Box& box) {
    const cv::Rect_<double> whole(std::rint(box[0]), std::rint(box[1]), std::rint(box[2]),
                                  std::rint(box[3]));
    // Cut to the frame, since a box may reach past its edge and OpenCV refuses a region outside
    // the picture. The cut is made in doubles, before the conversion to whole numbers.
    const cv::Rect inside(whole & cv::Rect_<double>(0, 0, frame.cols, frame.rows));
    return inside.empty() ? Feature::Zero() : model_->extract_features(frame(inside));
}

// Pairs by place and, with a model, by looks and motion.
AssociationData BoTSORT::associate(const TrackList& tracks, const TrackList& detections,
                                   float limit) {
    // The mask is made from place alone and goes into the final cost beside the looks. The scores
    // are worked into the cost only afterwards. Without a model, looks stays empty.
    MaskedCost boxes = iou_distance(tracks, detections, params_.proximity_thresh);
    fuse_score(boxes.cost, detections);
    MaskedCost looks;
    if (useLooks_) {
        looks = embedding_distance(tracks, detections, params_.appearance_thresh,
                                   model_->distanceMetric());
        fuse_motion(filter_, looks.cost, tracks, detections, params_.lambda);
    }
    return linear_assignment(fuse_iou_with_emb(boxes.cost, looks, boxes.mask), limit);
}

void BoTSORT::matchAll(const TrackList& pool, Found& found) {
    const AssociationData pairs = associate(pool, found.sure, params_.match_thresh);
    for (const auto& [track, detection] : pairs.matches) {
        proceed(pool[track], *found.sure[detection], found);
    }
    // Only after the loop, because the pairs hold positions in the old list. The third round and
    // beginTracks() then see just the detections that are still free.
    found.sure = pick(found.sure, pairs.unmatchedDetections);
    matchUnsure(pick(pool, pairs.unmatchedTracks), found);
}

// Only by place, and only tracks that were there a frame ago.
void BoTSORT::matchUnsure(const TrackList& pool, Found& found) {
    TrackList tracks;
    // Lost tracks that the first round didn't match drop out here and simply stay in lost_.
    std::copy_if(pool.begin(), pool.end(), std::back_inserter(tracks),
                 [](const auto& track) { return track->state() == TrackState::Tracked; });
    const AssociationData pairs =
        linear_assignment(iou_distance(tracks, found.unsure), kUnsureLimit);
    for (const auto& [track, detection] : pairs.matches) {
        proceed(tracks[track], *found.unsure[detection], found);
    }
    found.newlyLost = pick(tracks, pairs.unmatchedTracks);
    // The new state is what makes sortLists() take them out of tracked_.
    for (const auto& track : found.newlyLost) track->mark_lost();
}

void BoTSORT::matchUnconfirmed(const TrackList& unconfirmed, Found& found) {
    const AssociationData pairs = associate(unconfirmed, found.sure, kUnconfirmedLimit);
    for (const auto& [track, detection] : pairs.matches) {
        proceed(unconfirmed[track], *found.sure[detection], found);
    }
    found.sure = pick(found.sure, pairs.unmatchedDetections);
    // There is no waiting in lost_ for these: an unconfirmed track that misses one frame is gone,
    // so a single false detection doesn't linger.
    found.removed = pick(unconfirmed, pairs.unmatchedTracks);
    for (const auto& track : found.removed) track->mark_removed();
}

// The known track takes over the detection's data and keeps its identity; the detection itself
// doesn't become a track. The state tells whether the track was still followed or comes back from
// lost_.
void BoTSORT::proceed(const std::shared_ptr<Track>& track, const Track& detection, Found& found) {
    if (track->state() == TrackState::Tracked) {
        track->update(filter_, detection, frameId_);
        found.proceeding.push_back(track);
    } else {
        track->re_activate(filter_, detection, frameId_);
        found.refound.push_back(track);
    }
}

void BoTSORT::beginTracks(Found& found) {
    for (const auto& detection : found.sure) {
        // Such a detection could continue a track, but is too weak to begin one.
        if (detection->get_score() < params_.new_track_thresh) continue;
        detection->activate(filter_, frameId_);
        // Built anew for each detection, so that it includes those begun just before, and before
        // this one is added, which would otherwise be found in its own place.
        const TrackList others = _merge_track_lists(found.proceeding, found.refound);
        if ((iou_distance(others, {detection}).array() < kSamePlace).any())
            detection->mark_double();
        found.proceeding.push_back(detection);
    }
}

void BoTSORT::sortLists(Found& found) {
    for (const auto& track : lost_) {
        // With a limit of 30, a track whose last frame is 100 is still kept in frame 130 and
        // removed in frame 131.
        if (frameId_ - track->end_frame() <= maxTimeLost_) continue;
        track->mark_removed();
        found.removed.push_back(track);
    }
    std::erase_if(tracked_,
                  [](const auto& track) { return track->state() != TrackState::Tracked; });
    // Tracks that were found again are mostly here already and are skipped by id, so this mainly
    // adds the new ones.
    tracked_ = _merge_track_lists(tracked_, found.proceeding);
    tracked_ = _merge_track_lists(tracked_, found.refound);
    lost_ = _merge_track_lists(lost_, found.newlyLost);
    // Takes out the tracks that were found again, which are in tracked_ by now. Without this they
    // would be in both lists.
    lost_ = _remove_from_list(lost_, tracked_);
    lost_ = _remove_from_list(lost_, found.removed);
    _remove_duplicate_tracks(tracked_, lost_);
}

TrackList BoTSORT::_merge_track_lists(const TrackList& a, const TrackList& b) {
    TrackList result = a;
    std::set<int32_t> ids = idsOf(a);
    for (const auto& track : b) {
        // The insertion fails for an id that is already known, so a track that comes twice in the
        // second list is also added once.
        if (ids.insert(track->id()).second) result.push_back(track);
    }
    return result;
}

TrackList BoTSORT::_remove_from_list(const TrackList& list, const TrackList& unwanted) {
    TrackList result = list;
    std::erase_if(result,
                  [ids = idsOf(unwanted)](const auto& track) { return ids.contains(track->id()); });
    return result;
}

void BoTSORT::_remove_duplicate_tracks(TrackList& a, TrackList& b) {
    const CostMatrix distances = iou_distance(a, b);
    const auto age = [](const Track& track) {
        return static_cast<int32_t>(track.end_frame() - track.start_frame());
    };
    TrackList fromA, fromB;
    for (size_t i = 0; i < a.size(); ++i) {
        for (size_t j = 0; j < b.size(); ++j) {
            // The distances belong to the positions in the full lists, so duplicates are only
            // collected here and taken out after the loops.
            if (distances(i, j) >= kSamePlace || !mayBeOne(*a[i], *b[j])) continue;
            // With ages of 40 and 12 frames the second list's track goes, with 12 and 40 the first
            // one's. At equal ages it is the first one's, too.
            if (age(*a[i]) > age(*b[j])) {
                fromB.push_back(b[j]);
            } else {
                fromA.push_back(a[i]);
            }
        }
    }
    a = _remove_from_list(a, fromA);
    b = _remove_from_list(b, fromB);
}

std::shared_ptr<BoTSORT> createBoTSORT(const std::string& paramPath, const std::string& binPath,
                                       int frameRate) {
    TrackerParams params;
    params.enable_reid = true;
    // Set before the tracker is built, since its constructor works out from the rate how long
    // tracks may stay lost.
    params.frame_rate = frameRate;
    ReIDParams looks;
    looks.input_layer_name = "images";
    looks.input_layer_dimensions = {1, 3, 256, 128};
    looks.output_layer_names = {"output"};
    looks.swapRB = true;
    looks.trt_logging_level = 4;
    av_log(nullptr, AV_LOG_INFO,
           "[YOLO_Track] Tracker params: reid=%d, high_thresh=%.2f, low_thresh=%.2f, "
           "match_thresh=%.2f, frame_rate=%d\n",
           params.enable_reid, params.track_high_thresh, params.track_low_thresh,
           params.match_thresh, frameRate);
    auto model = createReIDModel(looks, paramPath, binPath);
    // The tracker could work by place alone, but a caller of this function gets one that knows
    // looks or none.
    if (!model) return nullptr;
    auto tracker = std::make_shared<BoTSORT>(params, std::move(model));
    av_log(nullptr, AV_LOG_INFO,
           "[YOLO_Track] BoTSORT tracker initialized successfully with frame_rate=%d fps\n",
           frameRate);
    return tracker;
}

}  // namespace botsort
