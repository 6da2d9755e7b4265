#pragma once

namespace nn {
class Net;
}

namespace duzevuzuve {

// Teaches a network the layers that the RIFE family has beside the common ones. Before loading.
void registerRifeLayers(nn::Net& net);

}  // namespace duzevuzuve
