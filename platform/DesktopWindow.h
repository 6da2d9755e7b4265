#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/Export.h"
#include "platform/View.h"

struct SDL_Window;
struct SDL_Renderer;
struct SDL_Texture;

namespace platform {

enum class Key { Space, Left, Right };

// Puts a view into a window of the desktop, so that a person can watch it. Main thread only; the
// view must outlive the window.
class PLATFORM_API DesktopWindow {
public:
    // Null where there is no desktop.
    static std::unique_ptr<DesktopWindow> open(View& view, const std::string& title, Size points);
    ~DesktopWindow();

    std::function<void(Key)> onKey;

    // Shows what was presented last, answers keys and tells the view of a new size. To be called
    // again and again; false once the user has closed the window.
    bool update();

private:
    struct Destroy {
        void operator()(SDL_Window* window) const;
        void operator()(SDL_Renderer* renderer) const;
        void operator()(SDL_Texture* texture) const;
    };

    DesktopWindow(View& view, SDL_Window* window, SDL_Renderer* renderer);
    void show(const LayerPicture& picture);

    View& view_;
    std::unique_ptr<SDL_Window, Destroy> window_;
    std::unique_ptr<SDL_Renderer, Destroy> renderer_;
    std::unique_ptr<SDL_Texture, Destroy> texture_;
    int textureWidth_ = 0;
    int textureHeight_ = 0;
    uint64_t shownCount_ = 0;
};

}  // namespace platform
