#pragma once

#include <memory>
#include <optional>
#include <string>

#include "kestrom/core/DataBuffer.h"
#include "kestrom/graphics/KGLTexture.h"
#include "kestrom/graphics/MaskShapeAttribute.h"
#include "kestrom/media/clip/SourceAttributes.h"
#include "platform/ImageFile.h"

// Still pictures between files, frames, textures and the framebuffer.
namespace duzevuzuve {

// Size, aspect and how to bring the picture upright. False when the file holds no picture.
bool FoundImageExifInfo(const std::string& path, SourceVideoRawAttribute& attribute);

// An RGBA frame marked "premultiplied", with 1/sampleSize of the picture's sides rounded up to
// multiples of 4; or, of files that only FFmpeg reads, the picture as it comes.
bool decodeImage(AVFrame* frame, const std::string& path, int sampleSize);
bool decodeImageByFFmpeg(AVFrame* frame, const std::string& path);
bool decodeImageByFFmpeg(AVFrame* frame, std::shared_ptr<DataBuffer> file);

// Pictures that come with the application, by name.
KGL::Extent2D getResImageSize(const std::string& name);  // 0 x 0 when missing
bool loadResImage(AVFrame* frame, const std::string& name);

// Pictures that come with the engine, by name, on the calling thread's graphic; null when missing.
// The top row lies at y = 0, or the bottom one when flipped.
std::shared_ptr<KGLTexture> loadResImageToTexture(const std::string& name, bool flip);
// The look-up pictures of the built-in filters, ids 0 to 34; empty and null for others.
std::string getFilterNameFromFilterImageId(int id);
std::shared_ptr<KGLTexture> loadFilterImageToTexture(int id, bool flip);
// Distances to the outline of a heart or a star, for MaskShapeFromSDFPainter.
std::shared_ptr<KGLTexture> loadMaskSDFToTexture(MaskShape shape);

// The framebuffer that is bound now, with sides cut to multiples of 4; all of the viewport where no
// size is given.
std::optional<platform::Image> captureFrameToUIImage(int x = 0, int y = 0, int width = 0,
                                                     int height = 0);

// A copy of an RGBA or RGB24 frame.
std::optional<platform::Image> wrapFrameToUIImage(const AVFrame* frame);

}  // namespace duzevuzuve
