/*
 * Reads the text file of a network into one LayerLine for each layer. After the magic number and
 * the counts comes one line per layer, which readLine takes apart: type, name, the numbers of
 * blobs, the blobs themselves and then the parameters. readParamFile checks across the lines that
 * the blobs fit together, so later code can walk the layers from first to last.
 */
#include "kestrom/analysis/nn/ParamFile.h"

#include <fstream>
#include <set>
#include <sstream>
#include <stdexcept>

namespace nn {
namespace {

constexpr int kMagic = 7767517;
constexpr size_t kMostBlobs = 4096;  // of one layer

LayerLine readLine(const std::string& text) {
    std::istringstream words(text);
    // Numbers must read the same whatever locale the program has set.
    words.imbue(std::locale::classic());
    LayerLine line;
    size_t bottoms = 0, tops = 0;
    // The limit keeps a broken count from reserving huge lists below. It also catches a count of
    // -1, which an unsigned number reads as a very large one.
    if (!(words >> line.type >> line.name >> bottoms >> tops) || bottoms > kMostBlobs ||
        tops > kMostBlobs) {
        throw std::runtime_error("\"" + text.substr(0, 40) + "\" is no layer");
    }
    line.bottoms.resize(bottoms);
    line.tops.resize(tops);
    // A stream that has failed stays failed, so one check after both loops is enough.
    for (std::string& blob : line.bottoms) words >> blob;
    for (std::string& blob : line.tops) words >> blob;
    if (!words) throw std::runtime_error("layer " + line.name + " lacks blobs");
    try {
        // Whatever is left on the line is a parameter, parted from the next by white space.
        for (std::string parameter; words >> parameter;) line.params.read(parameter);
        // Crop and Interp have them, too. To pass over one would give a wrong result.
        if (!line.params.texts().empty() && line.type != "Reshape") {
            throw std::runtime_error("expressions are known in Reshape only");
        }
    } catch (const std::exception& problem) {
        throw std::runtime_error("layer " + line.name + ": " + problem.what());
    }
    return line;
}

}  // namespace

std::vector<LayerLine> readParamFile(const std::string& path) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error("it can't be read");
    file.imbue(std::locale::classic());
    int magic = 0;
    size_t layers = 0, blobs = 0;
    if (!(file >> magic) || magic != kMagic) throw std::runtime_error("it is no network");
    if (!(file >> layers >> blobs)) throw std::runtime_error("it ends too early");

    std::vector<LayerLine> lines;
    std::set<std::string> made;
    for (std::string text; std::getline(file, text);) {
        // The first getline gets the rest of the line with the counts, which is usually empty.
        // Blank lines and a lone carriage return are passed over as well.
        if (text.find_first_not_of(" \t\r") == std::string::npos) continue;
        const LayerLine& line = lines.emplace_back(readLine(text));
        // Checked before this layer's own tops are added, so a layer can't read what it makes
        // itself.
        for (const std::string& blob : line.bottoms) {
            if (!made.contains(blob)) {
                throw std::runtime_error("layer " + line.name + " reads " + blob +
                                         ", which nothing made");
            }
        }
        for (const std::string& blob : line.tops) {
            if (!made.insert(blob).second) {
                throw std::runtime_error("two layers make " + blob);
            }
        }
    }
    // A file that was cut off between two lines shows up only here.
    if (lines.size() != layers) throw std::runtime_error("it has another number of layers");
    return lines;
}

}  // namespace nn
