/*
 * Builds an OpenCV network layer by layer and runs it for blobs asked for by name. Layers that
 * OpenCV has go in directly; the others go in behind an adapter that calls an object the graph
 * owns. Blobs, which pair a layer's id with an output, link the steps: setInputs makes the first
 * ones, add turns inputs into outputs, and name files them for run. A run turns wanted names into
 * layer names, checks the sizes and only then lets the network compute.
 */
#include "kestrom/analysis/nn/Graph.h"

#include <opencv2/dnn/layer.details.hpp>
#include <stdexcept>

namespace nn {
namespace {

constexpr int64_t kMostValues = int64_t{1} << 26;  // in one blob: 256 MB

// Both add and run build names with this, so the number given here when a layer is added has to
// equal the id that OpenCV gives it.
std::string layerName(int id) {
    return "layer" + std::to_string(id);
}

// Lets OpenCV's network call a layer of ours.
class Adapter : public cv::dnn::Layer {
public:
    static constexpr const char* kType = "kestrom.Layer";

    static cv::dnn::LayerParams settings(nn::Layer* layer) {
        // A static local is initialised once, even with several threads, and settings runs before
        // the network is asked for this type, so the factory knows it by then.
        static const bool registered = [] {
            cv::dnn::LayerFactory::registerLayer(kType, [](cv::dnn::LayerParams& params) {
                return cv::Ptr<cv::dnn::Layer>(new Adapter(params));
            });
            return true;
        }();
        static_cast<void>(registered);
        cv::dnn::LayerParams params;
        // Settings hold only numbers and strings, so the layer's address travels as an integer and
        // the constructor turns it back into a pointer.
        params.set("layer", static_cast<int64_t>(reinterpret_cast<intptr_t>(layer)));
        return params;
    }

    bool getMemoryShapes(const std::vector<cv::dnn::MatShape>& inputs, int,
                         std::vector<cv::dnn::MatShape>& outputs,
                         std::vector<cv::dnn::MatShape>&) const override {
        outputs = layer_->outputShapes(inputs);
        return layer_->inPlace();
    }

    void forward(cv::InputArrayOfArrays inputs, cv::OutputArrayOfArrays outputs,
                 cv::OutputArrayOfArrays) override {
        // These are headers on the network's own memory: a layer has to write into the outputs it
        // gets, as a matrix put in their place would be lost.
        std::vector<cv::Mat> in, out;
        inputs.getMatVector(in);
        outputs.getMatVector(out);
        layer_->forward(in, out);
    }

private:
    explicit Adapter(const cv::dnn::LayerParams& params)
        : Layer(params),
          layer_(
              reinterpret_cast<nn::Layer*>(static_cast<intptr_t>(params.get<int64_t>("layer")))) {}

    nn::Layer* layer_;
};

}  // namespace

Graph::Blob Graph::add(const std::string& type, cv::dnn::LayerParams settings, const Blobs& inputs,
                       int rank) {
    // OpenCV leaves its input layer, number 0, out of the names: the first layer finds none and
    // becomes "layer1" with id 1.
    settings.type = type;
    // Names carry no meaning here, but OpenCV asks for a new one each time.
    settings.name = layerName(static_cast<int>(net_.getLayerNames().size()) + 1);
    const int id = net_.addLayer(settings.name, type, settings);
    for (size_t i = 0; i < inputs.size(); ++i) {
        net_.connect(inputs[i].layer, inputs[i].output, id, static_cast<int>(i));
    }
    return {id, 0, rank};
}

Graph::Blobs Graph::add(std::unique_ptr<Layer> layer, const Blobs& inputs, size_t outputs) {
    if (inputs.empty()) throw std::runtime_error("it has no input");
    std::vector<int> ranks;
    for (const Blob& input : inputs) ranks.push_back(input.rank);
    // Has to come before the move below, which leaves the pointer empty.
    const int rank = layer->outputRank(ranks);
    ownLayers_.push_back(std::move(layer));
    const Blob first =
        add(Adapter::kType, Adapter::settings(ownLayers_.back().get()), inputs, rank);
    Blobs result = {first};
    for (size_t i = 1; i < outputs; ++i) {
        // Only a layer's first output can be asked for by name.
        result.push_back(add("Identity", {}, {{first.layer, static_cast<int>(i), rank}}, rank));
    }
    return result;
}

void Graph::setInputs(const std::vector<std::string>& names, const std::vector<int>& ranks) {
    inputs_ = names;
    net_.setInputsNames(names);
    // Layer 0 is OpenCV's input layer, and its output i is the i-th name, so ranks must be as long
    // as names.
    for (size_t i = 0; i < names.size(); ++i) {
        // OpenCV wants every input to be read by some layer.
        name(names[i], add("Identity", {}, {{0, static_cast<int>(i), ranks[i]}}, ranks[i]));
    }
}

void Graph::name(const std::string& name, Blob blob) {
    blobs_[name] = blob;
}

void Graph::run(const std::map<std::string, cv::Mat>& inputs,
                const std::vector<std::string>& wanted, std::vector<cv::Mat>& outputs) {
    if (wanted.empty()) throw std::runtime_error("nothing is wanted of it");  // OpenCV would crash
    std::vector<std::string> names;
    for (const std::string& name : wanted) {
        const auto found = blobs_.find(name);
        if (found == blobs_.end()) {
            throw std::runtime_error("it doesn't compute " + name);
        }
        // The layer alone is enough, because the blobs that add returns are output 0 of their
        // layer.
        names.push_back(layerName(found->second.layer));
    }
    checkShapes(inputs);
    for (const std::string& name : inputs_) net_.setInput(inputs.at(name), name);
    net_.forward(outputs, names);
}

// Refuses what a damaged file could ask for: more memory than the machine has.
void Graph::checkShapes(const std::map<std::string, cv::Mat>& inputs) {
    std::vector<cv::dnn::MatShape> shapes;
    for (const std::string& name : inputs_) {
        const auto found = inputs.find(name);
        const bool fits = found != inputs.end() && !found->second.empty() &&
                          found->second.type() == CV_32F && found->second.size[0] == 1;
        if (!fits) throw std::runtime_error("it needs one blob of floats as " + name);
        shapes.push_back(shapeOf(found->second));
    }
    if (shapes == inputShapes_) return;
    std::vector<int> ids;
    std::vector<std::vector<cv::dnn::MatShape>> in, out;
    net_.getLayersShapes(shapes, ids, in, out);
    for (const auto& layer : out) {
        for (const cv::dnn::MatShape& shape : layer) {
            // The limit is tested after each factor, so the product stays below 2^26 * 2^31 and
            // can't overflow. For 1 x 64 x 2048 x 2048 it reaches 2^17, then 2^28, and is refused.
            int64_t values = 1;
            for (int size : shape) {
                values *= size;
                if (size <= 0 || values > kMostValues) {
                    throw std::runtime_error("a blob has an impossible size");
                }
            }
        }
    }
    // Stored only once all sizes have passed, so refused shapes are checked again at the next run.
    inputShapes_ = shapes;
}

}  // namespace nn
