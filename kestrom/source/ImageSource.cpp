#include "kestrom/source/ImageSource.h"

#include "kestrom/core/Assert.h"
#include "kestrom/core/EngineError.h"
#include "kestrom/core/SizeUtils.h"
#include "kestrom/graphics/ImageIO.h"
#include "kestrom/source/ImageSourceRender.h"

namespace duzevuzuve {

ImageSource::ImageSource(const std::shared_ptr<CustomTaskThread>& tasks, const std::string& path,
                         SourceType type) {
    KESTROM_ASSERT(isImageSourceType(type));
    raw_.path = path;
    raw_.type = type;
    if (type == kSourceResImage) {
        raw_.video.size = getResImageSize(path);
    } else {
        FoundImageExifInfo(path, raw_.video);
    }
    raw_.hasVideo = raw_.video.size.width > 0 && raw_.video.size.height > 0;
    if (!raw_.hasVideo) raw_.error = describeUnreadableFile(path, "this picture can't be read");
    raw_.video.ratio = getSizeRatio(raw_.video.size, raw_.video.orientation);
    videoRender_ = std::make_shared<ImageSourceRender>(raw_, tasks);
}

}  // namespace duzevuzuve
