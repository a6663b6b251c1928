// Tells whether a material is only a colour.
#pragma once

#include <cmath>

#include "structure/dapp/appearance.h"

namespace writers {

// Returns whether the diffuse colour is 0.85 times the ambient one, as dappMaterialFromColour sets
// them. The ambient one is then the colour that was meant.
inline bool isPlainColour(const dappMaterial& material) {
  constexpr float kSameColour = 0.0001f;  // much less than a step of an 8-bit colour
  for (int i = 0; i < 3; i++) {
    if (std::fabs(material.diffuse[i] - 0.85f * material.ambient[i]) >= kSameColour) return false;
  }
  return true;
}

}  // namespace writers
