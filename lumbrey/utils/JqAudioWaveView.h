#pragma once

#include <vector>

#include "lumbrey/records/Export.h"
#include "lumbrey/records/Values.h"
#include "platform/View.h"

// A row of bars that dance while a voice is recorded, the tallest in the middle. Their heights are
// random: it listens to nothing.
class LUMBREY_API JqAudioWaveView : public platform::View {
public:
    lumbrey::Color lineColor{0, 0, 0, 1};  // of the bars
    lumbrey::Color lineStroke;             // of their edges
    double lineCont = 0;                   // how many

    void reset();  // draws other heights

    // In points of the view, whatever its size.
    static std::vector<lumbrey::Rect> makeBars(int count);

private:
    void didResize() override { reset(); }
};
