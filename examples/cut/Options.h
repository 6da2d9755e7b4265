#pragma once

#include <string>
#include <vector>

// The part of a file between two times, in seconds; to its end where that is negative.
struct Piece {
    std::string path;
    double start = 0;
    double end = -1;
};

struct Options {
    std::vector<Piece> pieces;
    bool help = false;
    bool play = false;
    std::string out;
    std::string ending;  // of that, in small letters
    int width = 0;       // 0: that of the first piece
    int height = 0;
    double fps = 0;  // 0: that of the first film, but few for a GIF
    double speed = 1;
    std::string title;
    std::string look;        // of the whole film
    std::string transition;  // between all pieces
};

extern const char* const kUsage;

// Throws std::runtime_error with one line for the user.
Options parseOptions(const std::vector<std::string>& arguments);
