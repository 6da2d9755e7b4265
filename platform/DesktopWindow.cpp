#include "platform/DesktopWindow.h"

#include <SDL2/SDL.h>

namespace platform {

void DesktopWindow::Destroy::operator()(SDL_Window* window) const {
    SDL_DestroyWindow(window);
}
void DesktopWindow::Destroy::operator()(SDL_Renderer* renderer) const {
    SDL_DestroyRenderer(renderer);
}
void DesktopWindow::Destroy::operator()(SDL_Texture* texture) const {
    SDL_DestroyTexture(texture);
}

std::unique_ptr<DesktopWindow> DesktopWindow::open(View& view, const std::string& title,
                                                   Size points) {
    // Without a display SDL would otherwise draw into memory, where nobody looks.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_DEFAULT);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return nullptr;
    SDL_Window* window =
        SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                         int(points.width), int(points.height), SDL_WINDOW_RESIZABLE);
    SDL_Renderer* renderer = window ? SDL_CreateRenderer(window, -1, 0) : nullptr;
    if (!renderer) {
        if (window) SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        return nullptr;
    }
    return std::unique_ptr<DesktopWindow>(new DesktopWindow(view, window, renderer));
}

DesktopWindow::DesktopWindow(View& view, SDL_Window* window, SDL_Renderer* renderer)
    : view_(view), window_(window), renderer_(renderer) {
    int width = 0;
    int height = 0;
    SDL_GetWindowSize(window, &width, &height);
    view_.resize({double(width), double(height)});
    view_.enterWindow();
}

DesktopWindow::~DesktopWindow() {
    view_.leaveWindow();
    texture_ = nullptr;
    renderer_ = nullptr;
    window_ = nullptr;
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

bool DesktopWindow::update() {
    for (SDL_Event event; SDL_PollEvent(&event);) {
        if (event.type == SDL_QUIT) return false;
        if (event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED)
            view_.resize({double(event.window.data1), double(event.window.data2)});
        if (event.type == SDL_KEYDOWN && onKey) {
            const SDL_Keycode key = event.key.keysym.sym;
            if (key == SDLK_SPACE) onKey(Key::Space);
            if (key == SDLK_LEFT) onKey(Key::Left);
            if (key == SDLK_RIGHT) onKey(Key::Right);
        }
    }
    const uint64_t count = view_.layer()->presentedCount();
    if (count == shownCount_) return true;
    shownCount_ = count;
    if (const auto picture = view_.layer()->presentedPicture()) show(*picture);
    return true;
}

void DesktopWindow::show(const LayerPicture& picture) {
    if (!texture_ || textureWidth_ != picture.width || textureHeight_ != picture.height) {
        textureWidth_ = picture.width;
        textureHeight_ = picture.height;
        texture_.reset(SDL_CreateTexture(renderer_.get(), SDL_PIXELFORMAT_RGBA32,
                                         SDL_TEXTUREACCESS_STREAMING, textureWidth_,
                                         textureHeight_));
    }
    if (!texture_) return;
    SDL_UpdateTexture(texture_.get(), nullptr, picture.rgba.data(), picture.width * 4);
    // The picture's rows lie bottom first.
    SDL_RenderCopyEx(renderer_.get(), texture_.get(), nullptr, nullptr, 0, nullptr,
                     SDL_FLIP_VERTICAL);
    SDL_RenderPresent(renderer_.get());
}

}  // namespace platform
