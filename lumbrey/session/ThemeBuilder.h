#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "lumbrey/session/JqPlayerManager.h"

// Gives a film what its theme says: effects and scenes that the engine plays, and clips, texts,
// transitions and music that the theme makes. JqPlayerManager::removeCurrentTheme() is the
// opposite.
class ThemeBuilder {
public:
    // The clips may have their lengths, scales and backgrounds already, as in a film from a draft.
    ThemeBuilder(JqPlayerManager& film, bool areClipsReady)
        : film_(film), folder_(film.themePath + "/"), areClipsReady_(areClipsReady) {}

    void build();  // as the film's themeModel and timelineType say
    void addMusic();
    // The film has another shape than that one: scenes and scales for the new one take the place of
    // those that the theme gave, and all else stays as the user has it.
    void takeShape(float aspectBefore);
    // Draws the texts of kPictureTexts: those that the film has, then the theme's own.
    static void showPictureTexts(JqPlayerManager& film);
    // Gives a text that was made again the look that the user had given it.
    static void keepLook(const JqPlayerClip& before, JqPlayerClip& text);
    // Of kBeatSync. The clips keep their lengths, but follow one another again.
    static void removeTemplate(JqPlayerManager& film);
    // What a package for the third template engine shows, and where: its clips, pictures and texts.
    static std::vector<EESlotSetting> readSlots(const std::string& folder);

private:
    using Clip = JqFilm::Clip;
    using Effects = std::vector<std::shared_ptr<JqParserDataEffect>>;

    // --- Ordinary themes: effects in folders of their own ---

    void addEffects();
    void exchangeEffects(float aspectBefore);
    Effects effectsOf(int type) const;
    void fixClips();  // their lengths and scales
    void addClipEffects(const Effects& effects);
    void addTransitions(const Effects& effects);
    // An effect where the first one says, but for its beginning, as the second one is designed.
    void addOverlay(const JqParserDataEffect& place, const JqParserDataEffect& design, int begin);
    void addHeader(const JqParserDataEffect& effect);
    void addTail(const JqParserDataEffect& effect);
    Clip addText(const std::string& text, const JqParserDataEffect& effect);
    std::string templateOf(const JqParserDataEffect& effect) const;
    std::string sceneFor(const std::string& folder) const;  // the one for the film's shape

    // --- Themes that animate the whole film: scenes for the third template engine ---

    struct Scene {
        std::string file() const { return folder + "/" + model->path; }
        std::string folder;
        std::shared_ptr<JqAEMediaMdoel> model;
        std::vector<EESlotSetting> slots;
    };
    void addScenes();
    void exchangeScenes(float aspectBefore);
    void addClipScenes();  // and looks
    // Each clip with its scene, in turn.
    void forEachClip(const std::vector<std::shared_ptr<JqAEThemeStickerMdoel>>& entries,
                     const std::function<void(const Scene& scene, const Clip& clip)>& add) const;
    // Of the theme's folders, such as "/16-9/", the one for a film of about that shape.
    std::string folderFor(float aspect) const;
    static std::optional<Scene> readScene(const std::string& description);
    Clip addScene(const Scene& scene);  // over the film
    // The header or the tail; one that shows none of the user's clips gets a photo of its own.
    void addSceneAtEnd(const std::string& description, bool isHeader);

    // --- Themes in step with music: one template over all clips ---

    void addTemplate();

    // --- All of them ---

    bool hasScenes() const;  // whether it animates the whole film
    float filmAspect() const;
    void removeClipEffects();
    static EESlotSetting makeSlot(const JqAESlotListParserData& slot);
    double scaleFor(const JqPlayerClip& clip, float aspect) const;  // fills that much of the canvas
    // On the main track; null when there is no such file.
    Clip addClip(int mediaType, const std::string& path, int milliseconds, bool isHeader);
    static std::string defaultPicture();
    std::string fileOf(const JqParserDataMusic& music) const;  // empty when there is none
    // Over the film. With a scene, that one's description says what is seen.
    Clip addFxClip(const std::string& path, const JqParserDataEffect& effect,
                   const JqAEMediaMdoel* scene = nullptr);
    static Clip makeTransition(const std::string& path, int engine, int milliseconds);
    bool hasOwnTransition(const Clip& clip) const;  // made by the user

    JqPlayerManager& film_;
    const std::string folder_;
    const bool areClipsReady_;
    // That plays an ordinary theme's effects for clips.
    const int engine_ = !film_.themeModel->userDurationArray.empty() ? 3
                        : film_.themeModel->EngineType               ? 2
                                                                     : 1;
};
