/*
 * Turns two files into a Graph and runs it. loadParam reads the text file, checks that each
 * layer's type is known, and works out the inputs and outputs; loadModel then walks the same lines
 * and builds a graph with the weights; run hands the pictures to that graph. The order is fixed:
 * loadModel refuses to work without lines, and run without a graph. The helpers report trouble by
 * throwing, and the three steps catch that, put a sentence into error_ and return false.
 */
#include "kestrom/analysis/nn/Net.h"

#include <set>
#include <stdexcept>

#include "kestrom/analysis/nn/Graph.h"
#include "kestrom/analysis/nn/LayerTable.h"
#include "kestrom/analysis/nn/WeightFile.h"

namespace nn {
namespace {

constexpr const char* kInput = "Input";

// The sizes of an Input or MemoryData layer, from the outermost to the width.
Net::Input toInput(const LayerLine& line) {
    // The one top becomes the input's name, so a line with none or several can't be used.
    if (line.tops.size() != 1) throw std::runtime_error("an input has one output");
    const int width = line.params.size(0, 0);
    const int height = line.params.size(1, 0);
    const int channels = line.params.size(2, 0);
    // Sizes that the line doesn't give are 0. A width of 10 alone gives {10}, a width of 10 and a
    // height of 4 give {4, 10}, and a line without any sizes gives {0, 0, 0}: a picture that is
    // open in all directions.
    if (channels == 0 && height == 0 && width > 0) return {line.tops[0], {width}};
    if (channels == 0 && height > 0) return {line.tops[0], {height, width}};
    return {line.tops[0], {channels, height, width}};
}

}  // namespace

// Defined here and not in the header, because destroying the unique_ptr needs the complete Graph,
// which the header only declares.
Net::Net() = default;
Net::~Net() = default;

void Net::registerLayer(const std::string& type, LayerCreator creator) {
    // A second creator for the same type replaces the first.
    creators_[type] = std::move(creator);
}

bool Net::loadParam(const std::string& path) {
    // The old graph goes first, so that a network that fails to load can't be run with what an
    // earlier one left behind.
    graph_.reset();
    lines_.clear();
    inputs_.clear();
    outputs_.clear();
    try {
        std::vector<LayerLine> lines = readParamFile(path);
        std::set<std::string> read;
        for (const LayerLine& line : lines) {
            if (line.type == kInput) {
                inputs_.push_back(toInput(line));
            } else if (!creators_.contains(line.type) && !findLayer(line.type)) {
                throw std::runtime_error("layers of type " + line.type + " are unknown");
            }
            read.insert(line.bottoms.begin(), line.bottoms.end());
        }
        // This needs a second pass, as a blob may be read by a line far below the one that makes
        // it. An input that no layer reads counts as an output, too.
        for (const LayerLine& line : lines) {
            for (const std::string& blob : line.tops) {
                if (!read.contains(blob)) outputs_.push_back(blob);
            }
        }
        if (inputs_.empty()) throw std::runtime_error("it has no input");
        // The lines are kept only once all checks have passed. After a failure lines_ is empty,
        // and loadModel refuses to go on.
        lines_ = std::move(lines);
        return true;
    } catch (const std::exception& problem) {
        error_ = path + " is no usable network: " + problem.what();
        return false;
    }
}

bool Net::loadModel(const std::string& path) {
    graph_.reset();
    // Names the layer at work, for the message below. It stays empty while the file is opened and
    // the inputs are set.
    std::string layer;
    try {
        if (lines_.empty()) throw std::runtime_error("the text file comes first");
        // Built aside and moved to graph_ at the very end, so a failure halfway leaves no graph.
        // lines_ stays as it is, and loadModel can be called again with other weights.
        auto graph = std::make_unique<Graph>();
        // All layers share this one reader and get it in the order of the lines, so that order
        // must be kept.
        WeightFile weights(path);
        std::vector<std::string> names;
        std::vector<int> ranks;
        for (const Input& input : inputs_) {
            names.push_back(input.name);
            ranks.push_back(static_cast<int>(input.shape.size()));
        }
        // The loop below skips the Input lines, so their blobs have to be known to the graph
        // before the first layer asks for them.
        graph->setInputs(names, ranks);
        for (const LayerLine& line : lines_) {
            if (line.type == kInput) continue;
            layer = " (layer " + line.name + ")";
            Graph::Blobs inputs, outputs;
            for (const std::string& name : line.bottoms) inputs.push_back(graph->blob(name));
            // The caller's own layers come first and can thus replace a built-in type. For the
            // others findLayer has an answer, as loadParam has checked.
            if (const auto own = creators_.find(line.type); own != creators_.end()) {
                outputs = graph->add(own->second(line.params, weights), inputs, line.tops.size());
            } else {
                outputs = findLayer(line.type)(*graph, line, inputs, weights);
            }
            // at() throws when a layer gives fewer blobs than its line names.
            for (size_t i = 0; i < line.tops.size(); ++i) {
                graph->name(line.tops[i], outputs.at(i));
            }
        }
        graph_ = std::move(graph);
        return true;
    } catch (const std::exception& problem) {
        error_ = path + " doesn't fit its network: " + problem.what() + layer;
        return false;
    }
}

bool Net::computes(const std::string& name) const {
    return graph_ && graph_->has(name);
}

bool Net::run(const std::map<std::string, cv::Mat>& inputs, const std::vector<std::string>& wanted,
              std::vector<cv::Mat>& outputs) {
    try {
        if (!graph_) throw std::runtime_error("it isn't loaded");
        graph_->run(inputs, wanted, outputs);
        return true;
    } catch (const std::exception& problem) {
        // The caller gets no half-filled results from a run that failed.
        outputs.clear();
        error_ = std::string("the network can't run: ") + problem.what();
        return false;
    }
}

}  // namespace nn
