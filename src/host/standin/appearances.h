// Appearances of a model, and of its components and faces by their ids.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <unordered_map>

#include "host/interface/zem.h"
#include "host/standin/geometry/matrix.h"
#include "host/standin/json.h"

namespace host {

struct Face;
struct Model;

using Color = std::array<double, 3>;

// A picture on the xy plane of its frame, where it is repeated in tiles.
struct Texture {
  ZemTextureProps properties = {};
  ZemTexturePlacement placement = {};
  std::array<double, 2> tile;  // width and height of a tile
};

struct Appearance {
  ZemAppearanceProps properties;
  std::optional<Texture> texture;
};

struct Appearances {
  std::optional<Appearance> model;
  std::unordered_map<int, Appearance> components, faces;
};

Color readColor(JsonObject& json, const char* key);  // white when the key is missing

// Reads "appearance", or else "colour", which stands for an appearance with standard values.
// Returns nothing when both are missing.
std::optional<Appearance> readAppearance(JsonObject& json);
// Reads the appearance of an object and stores it in `appearances` under the object's "id". Does
// nothing for an object without an appearance.
void readAppearanceOf(JsonObject& json, std::unordered_map<int, Appearance>* appearances);

ZemAppearanceProps appearanceOf(const Color& color);

// Returns the appearance that an assembly gives to one of its components, or null.
const Appearance* appearanceOfComponent(Model* assembly, int componentId);

// Returns the texture of the face, or that of its model when the face has no appearance of its own.
// Returns null when there is no texture.
const Texture* textureOf(const Face& face);

}  // namespace host
