// A narrated slide show from its description.
#include <syslog.h>

#include <algorithm>
#include <random>

#include "kestrom/app/UxTextLayoutCalculator.h"
#include "lumbrey/session/JqPlayerManager.h"

using Kind = JqMediaType;

std::shared_ptr<JqPlayerManager> JqPlayerManager::creatAIComposeManagerWithJsonPath(
    const std::string& path) {
    const auto session = create();
    JqPlayerManager& film = *session;
    film.aiImageJson = path;
    film.isAiITG = true;
    const std::string json = pathTranslatetoJsonWithPath(path);
    syslog(LOG_INFO, "JqPlayerManager AIModel:%s", json.c_str());
    const auto description = lumbrey::fromJson<JqAIImageModel>(json);
    if (!description) return session;

    std::minstd_rand chance(std::random_device{}());
    for (const auto& sentence : description->sentences) {
        const Clip photo = film.addItem(Kind::kImage, sentence->image);
        photo->setMinDuration(sentence->image_dur / 1000);
        constexpr int kMoves = 8;
        photo->setPhotoClipAnimation(int(chance() % kMoves) + 1);
        for (const auto& part : sentence->sub_sentences) {
            if (part->sub_range.empty()) continue;
            const auto caption = std::make_shared<JqAiAtuoVideoTextModel>();
            caption->preText = part->sub_text;
            caption->start = part->sub_range.front() / 1000;
            caption->duration = (part->sub_range.back() - part->sub_range.front()) / 1000;
            film.aiAutoWarpTextModelArray.push_back(caption);
        }
    }
    if (!description->speech.empty()) film.addSoundClipWithPath(description->speech, Kind::kMusic);
    return session;
}

void JqPlayerManager::updateAITextAutoWrap() {
    const lumbrey::Size view = renderViewSize.width > 0 ? renderViewSize : canvasSize();
    const double aspect = view.width / view.height;
    const auto box = float(std::min(aspect, 1.0));
    UxTextLayoutCalculator layout;
    layout.setTextFontName("Acme-Regular");
    layout.setTextFontSize(85);
    constexpr int kCentred = 2;
    layout.setTextAligin(kCentred);
    for (const auto& caption : aiAutoWarpTextModelArray) {
        layout.setText(caption->preText);
        caption->text = layout.getAutoWrapText(aspect, {box, box}, nullptr);
    }
}
