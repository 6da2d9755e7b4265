#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/PosVertex.h"

// Files that say where something is in a film, frame by frame: its outlines, and the rectangle
// around them.
namespace mesh {

struct Rect {
    float left = 0, right = 0;
    float top = 0, bottom = 0;
};

struct Mesh {
    bool hole = false;  // cut out of the meshes before it
    std::vector<duzevuzuve::Pos2DVertex> points;
    std::vector<uint32_t> indices;  // of triangles
};

// Read from a file, it lies on a canvas from -1 to 1, y upwards.
struct Frame {
    uint32_t mark = 0;  // of whoever wrote the file
    int32_t time = 0;   // ms
    Rect rect;
    std::vector<Mesh> meshes;

    // The rectangle on a canvas from 0 to 1, with y upwards or downwards.
    Rect getContainRectInGPUMode() const;
    Rect getContainRectInScreenMode() const;
};

// What the beginning of a file says about its frames.
struct FileFormat {
    bool littleEndian = true;
    bool hasIndices = false;  // else the outlines are cut into triangles here
    bool normalised = false;  // else coordinates are pixels, y downwards
    bool hasRects = true;
    int32_t width = 0;  // of the film
    int32_t height = 0;
};

// Finds the frame for a time. Several threads may ask one reader.
class FrameMeshReader {
public:
    explicit FrameMeshReader(const std::string& path);

    // Whether the path leads to such a file.
    bool isOpen() const { return open_; }
    // Without meshes where the file says nothing near that time, in us, or is damaged there.
    Frame getFrame(int64_t time);

private:
    struct FramePosition {
        int64_t offset;
        uint32_t size;
    };

    void parse();
    Frame readFrame(const FramePosition& position);

    std::shared_ptr<AVIOContext> file_;
    std::mutex mutex_;  // guards the place in the file
    bool open_ = false;
    FileFormat format_;
    std::map<int64_t, FramePosition> frames_;  // by their time in ms
};

// Writes such files: the header first, then the frames. False once something couldn't be written.
class FrameMeshWriter {
public:
    explicit FrameMeshWriter(const std::string& path);

    bool writeHeader(bool hasIndices, bool normalised, int width, int height);
    bool writeFrame(const Frame& frame);  // one without meshes is left out

private:
    std::shared_ptr<AVIOContext> file_;
    bool hasIndices_ = false;
};

}  // namespace mesh
