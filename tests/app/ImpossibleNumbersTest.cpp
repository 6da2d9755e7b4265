// Whatever numbers an app hands over, the session goes on, and ends when it is asked to.

#include <climits>
#include <cmath>
#include <cstdint>
#include <fstream>
#include <thread>

#include "kestrom/app/OrielMediaInfo.h"
#include "kestrom/app/OrielVariantSpeed.h"
#include "kestrom/app/UxAVConverter.h"
#include "kestrom/app/UxAudioRecordDevice.h"
#include "kestrom/app/UxFFmpegCmdRunner.h"
#include "kestrom/app/UxTextLayoutCalculator.h"
#include "kestrom/app/UxVideoAnalyserMgr.h"
#include "kestrom/app/UxVideoInstanceExtractor.h"
#include "kestrom/app/UxVideoInterpolator.h"
#include "kestrom/app/UxVideoLayoutAssistant.h"
#include "kestrom/app/UxVideoThumbReader.h"
#include "kestrom/app/VideoEncoder.h"
#include "platform/AudioInputQueue.h"
#include "tests/app/Host.h"
#include "tests/support/ColourNetworks.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MotionNetwork.h"
#include "tests/support/SlotTemplate.h"
#include "tests/support/TemporaryFile.h"

namespace {

struct Numbers {
    // Feeds every parameter that takes a 64-bit integer: clip times, durations, thumbnail times
    // and also bit rates.
    int64_t t;  // a time
    double d;
    int i;
    // The entries of kImpossible leave this out, so it follows d: NaN stays NaN, minus infinity
    // stays minus infinity, and 1e30 still fits because a float reaches about 3.4e38. Keep it
    // last, or the braces there would fill it instead of i.
    float f = float(d);
};
// Each set breaks sums in its own way. The first is at the upper limits, with NaN, which compares
// unequal even to itself. The second is at the lower limits, where negating t or i would overflow.
// The third is finite and inside the types, yet twice its time, or a product with its 1048576, can
// still leave the range of a sum that the limits would have been caught by.
constexpr Numbers kImpossible[] = {
    {INT64_MAX, NAN, INT_MAX}, {INT64_MIN, -INFINITY, INT_MIN}, {INT64_MAX / 2, 1e30, 1 << 20}};

// The ordinary film that each round starts from: a red and a blue clip on one video track and a
// song on an audio track. Members are built in the order they are declared, so context must stay
// above the tracks, and the tracks above their clips.
struct Film {
    Film() {
        // The body runs after the members below are built, so the red clip is already on the track
        // when the canvas changes and the blue one is appended. That makes red clip 0 and blue
        // clip 1. The small canvas and the low frame rate keep an export short, and the test runs
        // one for each row and set.
        context->getTimeline()->changeVideoSize(160, 90);
        settings->path = temporaryFile("film.mp4");
        settings->vsetting->width = 160;
        settings->vsetting->height = 90;
        settings->vsetting->framerate = 10;
        // The test reads host->calls to learn that the export has ended, so without this line it
        // would wait in vain.
        context->exporterDelegate = host;
        track->appendClip(fixture("blue.mp4"), 0, 100000);
    }

    const std::shared_ptr<Host> host = std::make_shared<Host>();
    const std::shared_ptr<UxTimelineContext> context = UxTimelineContext::create();
    const std::shared_ptr<OrielVideoTrack> track = context->getTimeline()->appendVideoTrack();
    const std::shared_ptr<OrielVideoClip> clip = track->appendClip(fixture("red.mp4"), 0, 200000);
    const std::shared_ptr<OrielAudioTrack> sound = context->getTimeline()->appendAudioTrack();
    const std::shared_ptr<OrielAudioClip> song = sound->appendClip(fixture("audio_only.m4a"));
    const std::shared_ptr<ExportSettings> settings = ExportSettings::create();
};

using Setter = void (*)(Film&, const Numbers&);
// Each row has a name for the failure message and a function that puts the impossible numbers into
// one part of the program. The lambdas capture nothing, which lets them convert to the plain
// function pointer Setter. Many use ~n where an opposite sign is wanted: ~n is -n - 1, which
// exists for every integer, so ~INT64_MIN is INT64_MAX, whereas -INT64_MIN would overflow.
const std::pair<const char*, Setter> kSetters[] = {
    {"trim", [](Film& f, const Numbers& n) { f.clip->setTrimIn(n.t), f.clip->setTrimOut(n.t); }},
    {"trim range", [](Film& f, const Numbers& n) { f.clip->setTrimRange(~n.i, n.t); }},
    {"inserted",
     [](Film& f, const Numbers& n) { f.track->insertClip(fixture("lime.mp4"), n.i, n.t, n.t); }},
    {"track in", [](Film& f, const Numbers& n) { f.clip->setTrackIn(n.t); }},
    {"track out", [](Film& f, const Numbers& n) { f.clip->setTrackOut(n.t); }},
    {"track duration", [](Film& f, const Numbers& n) { f.clip->setTrackDuration(n.t); }},
    {"track range", [](Film& f, const Numbers& n) { f.clip->setTrackRange(n.i, n.t); }},
    {"least duration", [](Film& f, const Numbers& n) { f.clip->setMinDuration(n.t); }},
    {"timeline in", [](Film& f, const Numbers& n) { f.track->setTimelineIn(n.t); }},
    {"timeline out", [](Film& f, const Numbers& n) { f.sound->setTimelineOut(n.t); }},
    {"clip sticker",
     [](Film& f, const Numbers& n) {
         const auto sticker =
             f.context->getTimeline()->getVideoStickerMgr()->addVideoClipSticker(0);
         // The sticker gets a real file first, so the numbers that follow meet a sticker with
         // something to show.
         sticker->setFilePath(fixture("animated.gif"));
         sticker->setTrimRange(n.t, ~n.i);
         sticker->setSpeed(n.f), sticker->setVolume(n.d), sticker->setTone(n.d, n.d, n.d);
         sticker->setVideoCanvasHeightRatio(n.f), sticker->setInOutPoint(n.i, n.t);
     }},
    {"order",
     [](Film& f, const Numbers& n) {
         // Each call works on the track as the one before left it. An index n.i is far outside a
         // track of two or three clips, on either side of zero, while the calls with index 0 pair
         // a clip that exists with an impossible time or destination.
         f.track->splitClip(0, n.t), f.track->splitClip(n.i, 100000), f.track->moveClip(n.i, 0);
         f.track->switchTwoClips(0, n.i), f.track->removeClip(n.i);
         f.context->getTimeline()->moveVideoTrack(0, n.i);
     }},
    {"speed", [](Film& f, const Numbers& n) { f.clip->setSpeed(n.d), f.song->setSpeed(n.d); }},
    {"tone",
     [](Film& f, const Numbers& n) { f.song->setTone(n.d, 0, 0), f.clip->setTone(0, n.d, n.d); }},
    {"curve",
     [](Film& f, const Numbers& n) {
         const auto curve = OrielVariantSpeed::create();
         curve->setPoints({0, n.t}, {1, n.f});
         // Here the ratios are ordinary and one point and the range are not, the reverse of a
         // curve that merely ends too late.
         curve->setRatioPoints({0, n.f}, {1, 2}, n.t, ~n.i);
         curve->getRealDurationMs(n.t, ~n.t), curve->getRealPtsMs(n.t), curve->trimRangeMs(n.t, 5);
         // The clip gets the curve as the text it writes of itself, so whatever the calls above
         // left in it must also survive being written and read again. The song gets a text put
         // together by hand, whose last point lies at n.t, for instance at 9223372036854775807 in
         // the first round.
         f.clip->setVaraintSpeed(curve->getPointStr());
         f.song->setVaraintSpeed("unit=ms;0=1000;" + std::to_string(n.t) + "=500");
     }},
    {"volume", [](Film& f, const Numbers& n) { f.clip->setVolume(n.d), f.track->setVolume(n.d); }},
    {"fades",
     [](Film& f, const Numbers& n) {
         // Both ends are set, so that with a huge time the two fades together are longer than the
         // clip and the track they belong to.
         for (const bool in : {true, false})
             f.clip->setFadeDur(n.t, in), f.sound->setFadeDur(n.t, in);
     }},
    {"place",
     [](Film& f, const Numbers& n) {
         const auto norm = f.clip->getNormEffect();
         norm->setPosition({n.f, 0, 0}), norm->setScale({n.f, n.f}), norm->setRotateDegree(n.f);
         norm->setAlpha(n.f), norm->setCutRect({n.f, 0, 1, 1}), norm->setCutRotateXYZ({0, 0, n.f});
         norm->setVideoCanvasHeightRatio(n.f), f.clip->setOutApsect(n.f);
     }},
    {"place over time",
     [](Film& f, const Numbers& n) {
         const auto norm = f.clip->getNormEffect();
         // The values are ordinary and only the times are impossible, so the keyframes are stored
         // far outside the clip. The two questions on the next line then search among exactly
         // these keyframes.
         norm->setScaleAtTime({2, 2}, n.t), norm->setPositionAtTime({1, 1, 0}, n.t);
         norm->getTimePosition(n.t), norm->findKeyframeTime("scale", n.t, n.i);
     }},
    {"background",
     [](Film& f, const Numbers& n) {
         const auto norm = f.clip->getNormEffect();
         norm->setBackGroundMode(n.i), norm->setBackGroundBlurLevel(n.i), norm->setBlendMode(n.i);
         norm->setBackGroundColor({n.f, 0, 0, n.f});
         f.context->setBackgroundColor({n.f, n.f, n.f, n.f});
     }},
    {"colours",
     [](Film& f, const Numbers& n) {
         const auto adjust = f.clip->getAdjustEffect();
         adjust->setContrast(n.d), adjust->setHueAtTime(0.1F, n.t), adjust->setVignette(n.d);
         adjust->setSharpness(n.d), f.clip->getEnhanceEffect()->setFilterProportion(n.d);
     }},
    {"effects",
     [](Film& f, const Numbers& n) {
         const auto effect = f.clip->getVideoEffectMgr()->addEnhanceEffect(n.i);
         // An effect of an impossible kind may be refused with null, which is a fair answer, so
         // the numbers are only set on an effect that was made.
         if (effect) effect->setInOutPoint(n.t, n.t), effect->setInPoint(0), effect->setZValue(n.i);
         if (const auto volume = f.song->getAudioEffectMgr()->addVolumeEffect(n.i))
             volume->setVolumeAtTime(n.f, n.t), volume->setOutPoint(n.t);
         f.clip->getVideoEffectMgr()->removeEffect(n.i, n.i);
     }},
    {"filter file",
     [](Film& f, const Numbers& n) {
         const auto filter = f.clip->getVideoEffectMgr()->addEngineFilter(n.i, 1);
         if (filter) filter->setPower(n.f), filter->setPowerAtTime(0.5F, n.t);
         // This is set on the class and not on the film, so it does not go away with the Film of
         // this round, and nothing here puts it back.
         UxEngineFilter::setEng1FilterCacheSize(n.i);
     }},
    {"collage",
     [](Film& f, const Numbers& n) {
         const std::string layout = temporaryFile("impossible layout");
         // The stream is a temporary that closes at the end of the statement, so the whole layout
         // is on disk before setClassicCollageFile reads it below.
         std::ofstream(layout) << "width: 16 height: 9 box_count: 1 box: 0 0 8 9";
         const auto track = f.context->getTimeline()->appendVideoCollageTrack();
         track->appendClip(fixture("blue.mp4"), 0, 100000);
         const auto collage = track->setCollageEffect("clzcollage");
         collage->setClassicCollageFile(layout, false), collage->setHLSlot(n.i);
         // The layout has one box, so slot 0 is real and takes impossible values, while n.i names
         // no slot at all.
         for (const int slot : {0, n.i}) {
             collage->setPosition(slot, {n.f, n.f, 0}), collage->setScale(slot, {n.f, 1});
             collage->setRotateDegree(slot, n.f), collage->getSlotArea(slot);
         }
         collage->pickSlot({n.f, n.f}, true), collage->setBorderWidth(n.f);
         collage->setBorderRoundRadius(n.f), collage->setHLWidth(n.f);
         collage->setBackGroundMode(n.i), collage->setBackGroundBlurLevel(n.i);
     }},
    {"theme",
     [](Film& f, const Numbers& n) {
         const std::string folder = temporaryFile("impossible");
         // An output stream does not create missing folders, so this has to come before data.xml
         // is written. It does not mind a folder left by an earlier round.
         std::filesystem::create_directories(folder);
         std::ofstream(folder + "/data.xml")
             << "<root><meshes><mesh/></meshes><materials><material shader='texture' "
                "texture_id='-100' color='1,1,1,1'/></materials><scene duration='1'><screens>"
                "<screen><object mesh_id='0' material_id='0'/></screen></screens></scene></root>";
         const auto stickers = f.context->getTimeline()->getVideoStickerMgr();
         if (const auto text = stickers->addEngineSubtitleSticker(n.i, 1)) {
             // The folder written above gives the sticker a scene of its own, so the Json numbers
             // below apply to a loaded effect and not to an empty one.
             text->setEng1EffectDir(folder), text->getTextAttributeConfiger()->setText("Text");
             text->setEng1TextFixAspect(n.f), text->setJsonScale(n.f),
                 text->setJsonAspect({n.f, 1});
             text->setJsonDuration(n.t), text->setJsonEditorTime(n.t), text->setJsonPlayMode(n.i);
             text->setPosition({n.f, 0, 0}), text->setOutPoint(n.t);
         }
         // A transition at ordinary places takes the impossible duration first. The line after the
         // block then asks for transitions and a template at impossible places and drops the
         // answers, which may be null.
         if (const auto transition = f.track->addEngineTransition(1, 0))
             transition->setTransitionDuration(n.t), transition->setEng1EffectDir(folder);
         f.track->addEngineTransition(n.i, n.i), f.track->addEngVideoTemplate(n.i);
     }},
    {"template",
     [](Film& f, const Numbers& n) {
         // Being static, the scene is written in the first round only and shared by the later
         // ones.
         static const std::string scene =
             writeSlotScene(temporaryFile("impossible.videofx"), {1, 2});
         const auto effects = f.context->getTimeline()->getVideoEffectMgr();
         const auto second = effects->addEngineEffect(0, 2), third = effects->addEngineEffect(1, 3);
         // The remainder picks an ordinary second argument from an impossible number: INT_MAX % 2
         // is 1 and gives 3, while INT_MIN and 1 << 20 are even and give 2, so both are tried over
         // the three rounds.
         const auto filter = effects->addEngineFilter(2, 2 + n.i % 2);
         for (const auto& effect : {second, third}) {
             effect->setEng23VideoFxFile(scene), effect->setJsonDuration(n.t);
             effect->setEng2JsonEffectRange(n.t, ~n.t), effect->setJsonPlayMode(n.i);
             effect->setUserParams(n.i, n.f), effect->getParamsName("en", n.i);
         }
         if (filter) filter->setEng2FilterType(n.i), filter->setPower(n.f);
         EESlotSetting slot;
         // All of slot is filled in before setEng3Slots, because the braces there put a copy of it
         // into the list and later changes would not reach it.
         slot.num = slot.swdecthreads = n.i, slot.layerIn = n.t, slot.loop = true;
         slot.setMaterialString(fixture("red.mp4")), slot.setTime(n.t / 2, n.t);
         third->setEng3Slots({slot}), third->setEng3SolidSlotColor(n.i, {n.f, 0, 0, 1});
         const auto text =
             f.context->getTimeline()->getVideoStickerMgr()->addEngineSubtitleSticker(3, 2);
         text->setEng23VideoFxFile(scene), text->setEng2JsonCharDuration(n.t);
         text->setEng2JsonSceneDuration(n.t), text->getTextAttributeConfiger()->setText("Text");
     }},
    {"caption",
     [](Film& f, const Numbers& n) {
         const auto stickers = f.context->getTimeline()->getVideoStickerMgr();
         const auto caption = stickers->addDynSubtitleSticker(n.i);
         // With no caption to set, the round is not over: the test still exports the film without
         // one.
         if (!caption) return;
         caption->setTextNormLineHeight(n.f), caption->setMoveSpeed(n.f), caption->setMoveDir(n.i);
         caption->setAnimateInfo(n.i, n.i, n.t, n.f), caption->setOutPoint(n.t);
         const auto text = caption->getTextAttributeConfiger();
         text->setText("Text"), text->setTextFontSize(n.f), text->setTextKern(n.f);
         text->setTextStrokeWidth(n.f), text->setTextShadowBlurRaduis(n.f);
         text->setTextShadowOffset({n.f, 0});
     }},
    {"progress bar",
     [](Film& f, const Numbers& n) {
         const auto bar = f.context->getTimeline()->getVideoStickerMgr()->addVideoSegProgSticker(0);
         bar->addSegment("one", 0, n.t), bar->addSegment("two", n.t, n.t);
         bar->updateSegmentTime(n.i, n.t, 0), bar->setStyle(n.i), bar->setEffectHeight(n.f);
         bar->setSegmentGap(n.f), bar->setTextHeight(n.f), bar->setBarCornerRadius(n.f);
     }},
    {"canvas",
     [](Film& f, const Numbers& n) { f.context->getTimeline()->changeVideoSize(n.i, 90); }},
    {"measured text",
     [](Film&, const Numbers& n) {
         // Rows that leave Film unnamed try a class that works without a timeline. The untouched
         // film is still exported afterwards, which shows that the process can go on.
         UxTextLayoutCalculator text;
         text.setText("Text and more text"), text.setTextFontSize(n.f), text.setTextKern(n.f);
         text.setTextStrokeWidth(n.f), text.setTextShadowOffset({n.f, n.f});
         text.getTextNormSize(), text.getAutoWrapText(n.d, {n.f, n.f}, nullptr);
         // The text is measured again because lineHeight was still at its default the first time.
         // The wrapping now has ordinary arguments, so only the line height and the font numbers
         // set above are impossible.
         text.lineHeight = n.d, text.getTextNormSize(), text.getAutoWrapText(1, {1, 1}, nullptr);
     }},
    {"layout",
     [](Film&, const Numbers& n) {
         UxVideoLayoutAssistant layout;
         layout.setCanvasVideoAspect(n.f, n.f), layout.changeLayoutMode(n.i);
         layout.changeAffine(n.d, {n.f, n.f}, {n.f, n.f, n.f}, true);
         layout.changeScaleAtCenter({n.f, 1}, {n.f, 0, 0}, false);
         // A NaN or an infinity that gets into a sum stays there, so a layout that had once taken
         // one in would never recover. These checks ask that it was stopped on the way.
         EXPECT_TRUE(std::isfinite(layout.getScale().x) && std::isfinite(layout.getRotate()));
         UxVideoEncSetting::getExportSizeFromResMode(n.f, n.i, false);
         UxVideoEncSetting::getExportSwDefaultBitrate({n.d, n.d}, n.i);
         UxVideoEncSetting::getExportHwDefaultBitrateFromMode(n.i, n.i, n.i);
     }},
    {"thumbnails",
     [](Film&, const Numbers& n) {
         const std::string film = fixture("red.mp4");
         const auto reader = UxVideoThumbReader::create(film, "", n.i, {n.f, n.f}, "");
         // The second call does not wait for the first, and the reader is let go straight after,
         // so requests may still be open at that point.
         reader->requestThumbs({n.t, 0, n.t}), reader->getThumb(n.t, 100);
     }},
    {"objects",
     [](Film&, const Numbers& n) {
         const auto config = UxVideoInstanceExtractionConfig::create();
         const std::string outlines = colourSegmentation(), looks = colourLooks();
         config->yoloParamPath = outlines + ".param", config->yoloModelPath = outlines + ".bin";
         config->reidParamPath = looks + ".param", config->reidModelPath = looks + ".bin";
         // The chained assignments give all these fields the same n.i, so no field is left at a
         // sensible default that could mask another.
         config->trackingIntervalMs = config->returnIntervalMs = n.i;
         config->extractionWidth = config->extractionHeight = config->returnMaxFrames = n.i;
         // INT_MAX and 1 << 20 become 640, whereas INT_MIN is smaller and passes through
         // unchanged.
         config->detectionTargetSize = std::min(n.i, 640);  // larger ones only take their time
         const auto input = UxJobInput::create();
         // The first round runs from INT64_MIN to INT64_MAX, a range whose length does not fit in
         // 64 bits. In the second it is turned round: ~INT64_MIN is INT64_MAX, so the range ends
         // before it begins.
         input->inFile = fixture("red.mp4"), input->trimIn = ~n.t, input->trimOut = n.t;
         const auto job = UxVideoInstanceExtractor::init(input.get(), config.get());
         job->startJob();
         // A pause and not a wait for the end: the questions below may meet the job at work,
         // finished or failed, and must get an answer in each case.
         std::this_thread::sleep_for(std::chrono::milliseconds(50));
         job->getFrameTime(n.i), job->getFrameBitmap(n.i), job->getInstanceName(n.i);
         job->frameHasInstance(n.i, n.i), job->getFrameInstancePoints(n.i, 0, nullptr, n.i);
     }},
    {"best moments",
     [](Film&, const Numbers& n) {
         const auto desc = UxJobDesc::create();
         desc->inputs = {UxJobInput::create()};
         desc->inputs[0]->inFile = fixture("red.mp4");
         const auto job = UxVideoAnalyserMgr::init("", true);
         // Both starts use the same job, so the second setJobs may arrive while the first analysis
         // is still running. With start 0 only the end of the range is impossible.
         for (const int64_t start : {int64_t(0), ~n.t}) {
             desc->inputs[0]->trimIn = start, desc->inputs[0]->trimOut = n.t;
             // The null entry beside desc is deliberate: a list of jobs may have a gap in it.
             job->setJobs({desc, nullptr}, n.i, ~n.i), job->startJob();
             std::this_thread::sleep_for(std::chrono::milliseconds(50));
             job->findBestSegments(n.i, n.i, n.t), job->findBestSegments(0, n.i, n.t);
             // The durations are in no order and have both signs, for instance INT64_MAX,
             // INT64_MIN and 0 in the first round.
             job->findFixDurBestSegments({n.t, ~n.t, 0});
         }
     }},
    {"slow motion",
     [](Film&, const Numbers& n) {
         const auto input = UxJobInput::create();
         input->inFile = fixture("red.mp4"), input->trimIn = ~n.t, input->trimOut = n.t;
         const auto desc = UxVideoInterpDesc::create();
         desc->inputs = {input}, desc->outFile = temporaryFile("numbers.mp4");
         desc->modelDir = temporaryFile(""), desc->modelName = steadyMotion(n.f);
         const auto setting = UxVideoEncSetting::create();
         setting->width = setting->height = setting->framerate = setting->gopsize = n.i;
         setting->gopsec = n.f, setting->swbitrate = n.t;
         // At 120 the rate is ordinary and only the trim, the network and the encoder setting are
         // odd, and at n.i the rate is impossible too. Both jobs write the same file, so the first
         // is told to stop before the second is made.
         for (const int fps : {120, n.i}) {
             desc->interpFps = fps;
             const auto job = UxVideoInterpolator::init(desc.get(), setting.get());
             job->startJob();
             std::this_thread::sleep_for(std::chrono::milliseconds(50));
             job->stopJob();
         }
     }},
    {"recording",
     [](Film&, const Numbers& n) {
         // The source belongs to the class, so it serves every device until it is replaced. It
         // fills each request completely, with a steady 1000.
         platform::AudioInputQueue::setSource([](int16_t* samples, int frames, int, int channels) {
             // The cast comes before the product, since 4096 frames of 1 << 20 channels are 2^32
             // samples, more than an int holds.
             std::fill_n(samples, size_t(frames) * channels, int16_t(1000));
             return frames;
         });
         const auto device = UxAudioRecordDevice::create();
         // Makes one short recording. The calls below hand it one impossible number at a time, so
         // a refused sample rate cannot hide what an impossible channel count or bit rate would
         // do. All three share one device, which is why each recording closes it before the next
         // starts it.
         const auto record = [&](int rate, int channels, int64_t bitRate) {
             const auto setting = UxAVRecordSetting::create();
             setting->file = temporaryFile("numbers.mov"), setting->meta = temporaryFile("numbers");
             setting->micVolume = n.f;
             setting->audioEncSetting->samplerate = rate;
             setting->audioEncSetting->channels = channels;
             setting->audioEncSetting->bitrate = bitRate;
             device->start(setting.get()), device->setVolume(true, n.f);
             std::this_thread::sleep_for(std::chrono::milliseconds(30));
             device->close();
         };
         record(n.i, 2, 0), record(0, n.i, 0), record(0, 0, n.t);
         // Takes the lambda away again, so that no later recording in this process gets its
         // samples from this row.
         platform::AudioInputQueue::setSource(nullptr);
     }},
    {"conversions of sound",
     [](Film&, const Numbers& n) {
         const auto input = UxJobInput::create();
         input->inFile = fixture("red.mp4");
         const auto desc = UxJobDesc::create();
         desc->inputs = {input}, desc->outFile = temporaryFile("numbers.m4a");
         const auto setting = UxAudioEncSetting::create();
         // A bit rate of 1 is a valid number, but far below what any sound needs, so it tests the
         // lower end that n.t does not reach in the positive rounds.
         for (const int64_t bitRate : {int64_t(1), n.t}) {
             setting->bitrate = bitRate;
             // The two converters share a base class and get the same description, so one loop
             // drives both. They also share the output file, hence one is stopped before the other
             // starts.
             const std::shared_ptr<UxThreadJobRunner> jobs[] = {
                 UxAVConverter::initAudioConverter(desc.get(), setting.get()),
                 UxFFmpegCmdRunner::initAudioConverter(desc.get(), setting.get())};
             for (const auto& job : jobs) {
                 job->startJob();
                 std::this_thread::sleep_for(std::chrono::milliseconds(50));
                 job->stopJob();
             }
         }
     }},
    {"camera pictures",
     [](Film&, const Numbers& n) {
         const auto encoder = VideoEncoder::create();
         const auto picture =
             platform::PixelBuffer::create(platform::PixelFormat::nv12Video, 32, 32);
         // For each id the encoder is first asked for an impossible size, then twice for an
         // ordinary 32 by 32 with an impossible rate or key frame interval. A refused size would
         // otherwise keep those numbers from being looked at. The picture has the same 32 by 32.
         for (const int id : {0, 1, 2, n.i}) {
             encoder->createEncoderWithID(id, {n.i, n.i, 32});
             encoder->createEncoderWithID(
                 id, {.Width = 32, .Height = 32, .BitRate = n.t, .FrameRate = n.i});
             encoder->createEncoderWithID(
                 id, {.Width = 32, .Height = 32, .MaxKeyFrameInterval = n.i});
         }
         encoder->encodeData(picture, true), encoder->stopEncoder();
     }},
    {"questions",
     [](Film& f, const Numbers& n) {
         // This row changes nothing in the film. The answers are dropped, since coming back at all
         // is what counts.
         f.clip->getRawPtsFromRealPts(n.t), f.clip->getRealPtsFromRawPts(n.t);
         f.track->getClipByTlPoint(n.t), f.track->getClipByIndex(n.i);
         const auto info = OrielMediaInfo::init(fixture("red.mp4"), true);
         // The ~ binds before the division, so INT64_MAX gives INT64_MIN / 2, a start far below
         // zero.
         info->getSpotTimeUs(n.t, n.i), info->getLosslessCompressedSize(~n.t / 2, n.t);
     }},
    {"seek",
     [](Film& f, const Numbers& n) {
         f.context->seekWithForce(n.t, true), f.context->captureColor({n.f, n.f});
     }},
    {"export size", [](Film& f, const Numbers& n) { f.settings->vsetting->width = n.i; }},
    {"export rate", [](Film& f, const Numbers& n) { f.settings->vsetting->framerate = n.i; }},
    {"export gop",
     [](Film& f, const Numbers& n) {
         f.settings->vsetting->gopsec = n.f, f.settings->vsetting->gopsize = n.i;
     }},
    {"export quality",
     [](Film& f, const Numbers& n) {
         auto& video = *f.settings->vsetting;
         // One number goes into all of these at once, so the encoder sees settings that are
         // impossible alone and also in relation to one another.
         video.crf = video.qp = video.refs = video.maxbframes = video.rcmode = n.i;
         video.swbitrate = video.swmaxrate = video.swbufsize = n.t;
     }},
    {"export channels", [](Film& f, const Numbers& n) { f.settings->asetting->channels = n.i; }},
    {"export sound",
     [](Film& f,
        const Numbers&
            n) { f.settings->asetting->samplerate = n.i, f.settings->asetting->bitrate = n.t; }},
};

}  // namespace

// Runs each row with each of the three sets of numbers. A round builds a film, applies the row,
// checks two figures the timeline computes, exports, and aborts. It asks nothing about the
// exported picture, only that the export comes to an end.
TEST(ImpossibleNumbers, DoNoHarm) {
    for (const auto& [name, set] : kSetters) {
        for (const Numbers& numbers : kImpossible) {
            // The three sets differ in t, so the row's name and this time tell exactly which round
            // failed.
            SCOPED_TRACE(testing::Message() << name << ' ' << numbers.t);
            // Built anew inside the loop, so that numbers left in a film by one round cannot
            // affect the next.
            Film film;
            set(film, numbers);
            EXPECT_TRUE(std::isfinite(film.clip->getSpeed()));
            // A sum of times that overflowed would typically show up here as a negative duration.
            EXPECT_GE(film.context->getDuration(), 0);
            film.context->compile(film.settings);
            const auto isOver = [&] { return !film.host->calls.empty(); };
            const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(150);
            // The result is ignored on purpose. A film with an impossible length may take endless
            // time to export, so still running after 150 ms is no failure, and the deadline only
            // bounds the wait.
            pumpUntil([&] { return isOver() || std::chrono::steady_clock::now() > end; });
            // Called whether or not the export has already ended, so aborting a finished export is
            // tried as well as aborting a running one.
            film.context->abortExport();
            // The calls are never cleared, so an export that ended by itself passes at once. Any
            // call to the host will do, success or error, but silence after an abort fails.
            EXPECT_TRUE(pumpUntil(isOver));
        }
    }
}
