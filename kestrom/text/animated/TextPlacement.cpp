/*
 * Finds where each letter's cell lies on the canvas at one moment, and the boxes behind the
 * letters. Lines are stacked around the middle of the canvas, each is aligned by its animated
 * width, and its letters are then set one after another, bent by the curve and moved by their
 * animation values. One index counts the clusters through all lines and picks those values, so a
 * Placer serves for a single place().
 */
#include "kestrom/text/animated/TextPlacement.h"

#include <cmath>

namespace duzevuzuve {
namespace {

constexpr float kUpright = -90;

// Cells move in whole pixels, or letters that are drawn once would be smoothed twice.
class Placer {
public:
    Placer(const ParaghToken& text, const std::vector<AnimaValue>& animation,
           const TextFrame& frame)
        : text_(text), animation_(animation), frame_(frame) {}

    TextPlacement place() {
        // From the middle of the first line to that of the whole: three lines of 100 give 100, so
        // they lie at -100, 0 and 100. The cast keeps a text without lines from wrapping around
        // below 0.
        const float half = text_.lineHeight * (int(text_.lines.size()) - 1) / 2;
        float lineY = text_.extraOffset;
        for (const LineToken& line : text_.lines) {
            placeLine(line, frame_.canvas.height() / 2 - std::trunc(half - lineY) -
                                frame_.cell.height() / 2);
            lineY += text_.lineHeight;
        }
        return std::move(result_);
    }

private:
    const AnimaValue& getAnimaValue(int index) const {
        static const AnimaValue still;
        // Unless it is empty, the animation must have a value for each cluster of the text, as the
        // index isn't checked.
        return animation_.empty() ? still : animation_[index];
    }

    float getWidth(const LineToken& line) const {
        float width = line.width;
        // Leaves out the last letter, since spacing after it would push an aligned line off its
        // place. Relies on index_ still being that of the line's first letter.
        for (size_t i = 0; i + 1 < line.clusters.size(); ++i) {
            width = std::trunc(width + getAnimaValue(index_ + i).extraSpacing);
        }
        return width;
    }

    float getStart(float width) const {
        // On a canvas of 1000 with a frame of 800 and no padding, a line of 300 starts at 100 on
        // the left, at 600 on the right and at 350 in the centre.
        const float middle = frame_.canvas.width() / 2 + std::trunc(text_.padding);
        if (frame_.arrangement == 1) return middle - frame_.width / 2;
        if (frame_.arrangement == 3) return middle + frame_.width / 2 - width;
        return middle - std::trunc(width / 2);
    }

    void placeLine(const LineToken& line, float y) {
        const float width = getWidth(line), start = getStart(width);
        float x = start;
        for (const ClusterToken& cluster : line.clusters) {
            const AnimaValue& value = getAnimaValue(index_);
            CurvePath::Transform curve{};
            // Lines without any width would divide by almost nothing; their letters stay unbent.
            if (width >= 1) {
                // The curve is asked at the letter's middle, as a share of the line: 50 wide and
                // 100 from the start of a line of 500, it lies at 0.25.
                curve = frame_.curve.calculateCurveTransform(
                    (x - start + cluster.width / 2) / width, width);
            }
            // The cell is as a rule wider than the letter, which sits in its middle: a letter of
            // 80 in a cell of 200 moves the cell 60 to the left.
            const float inset = std::trunc((frame_.cell.width() - cluster.width) / 2);
            placeCluster(cluster, x - inset, y + std::trunc(curve.offsetY), curve.angle, value);
            // After placeCluster(), because a box for a single letter copies the cell just added.
            // Line boxes get the line's middle without the curve.
            addToBox(x, y + frame_.cell.height() / 2, cluster.width,
                     &cluster == &line.clusters.front());
            x += std::trunc(value.extraSpacing + cluster.width + text_.letterSpacing);
            ++index_;
        }
    }

    void placeCluster(const ClusterToken& cluster, float x, float y, float rotation,
                      const AnimaValue& value) {
        const float width = frame_.cell.width(), height = frame_.cell.height();
        SkPoint pivot = {width / 2, std::trunc(height / 2 - text_.baselineOffset)};
        // With the canvas on its side, the movement to the right and down has to be turned along
        // with it.
        if (frame_.vertical) {
            x -= value.offsetY;
            y -= value.offsetX;
            if (cluster.text.size() > 1) {
                rotation += kUpright;
                // Takes back the baseline's share, so that these letters turn about the middle of
                // their cell.
                pivot.fY += text_.baselineOffset;
            }
        } else {
            x += value.offsetX;
            y += value.offsetY;
        }
        // Shrinks or grows around the cell's middle: at 0.5 a cell of 200 at x = 100 becomes one
        // of 100 at 150. The pivot is scaled with it and keeps its place in the letter.
        const float scale = value.scale;
        const SkRect cell =
            SkRect::MakeXYWH(x + (1 - scale) * width / 2, y + (1 - scale) * height / 2,
                             scale * width, scale * height);
        result_.clusters.push_back({&cluster, index_, cell, rotation + value.rotation,
                                    pivot * scale + SkPoint{cell.left(), cell.top()},
                                    std::clamp(value.opacity, 0.01f, 1.f)});
    }

    // Boxes behind single letters move with them, all others stay.
    void addToBox(float x, float middle, float width, bool startsLine) {
        if (frame_.boxes == 1) {
            result_.boxes.push_back(result_.clusters.back().cell);
        } else if (frame_.boxes == 2 || frame_.boxes == 3) {
            const bool isNew = index_ == 0 || (frame_.boxes == 2 && startsLine);
            // Joining to an empty rectangle just takes over the other one, so the box doesn't
            // reach back to the canvas's corner.
            if (isNew) result_.boxes.push_back(SkRect::MakeEmpty());
            const float half = std::trunc(frame_.fontSize * 0.6f);
            result_.boxes.back().join({x, middle - half, x + width, middle + half});
        }
    }

    const ParaghToken& text_;
    const std::vector<AnimaValue>& animation_;
    const TextFrame& frame_;
    TextPlacement result_;
    int index_ = 0;  // of the next cluster
};

}  // namespace

TextPlacement placeText(const ParaghToken& text, const std::vector<AnimaValue>& animation,
                        const TextFrame& frame) {
    return Placer(text, animation, frame).place();
}

}  // namespace duzevuzuve
