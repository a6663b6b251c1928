// How a model looks, and its components and faces by their ids.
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

using Color = std::array<double, 3>;

// A picture that lies on the xy plane of its frame and goes on in tiles.
struct Texture {
  ZemTextureProps properties = {};
  ZemTexturePlacement placement = {};
  std::array<double, 2> tile;  // size
};

struct Appearance {
  ZemAppearanceProps properties;
  std::optional<Texture> texture;
};

struct Appearances {
  std::optional<Appearance> model;
  std::unordered_map<int, Appearance> components, faces;
};

Color readColor(JsonObject& json, const char* key);  // white when it is missing

// "appearance", or "colour" for one that is nothing else.
std::optional<Appearance> readAppearance(JsonObject& json);
// That of something with an "id", if it has one.
void readAppearanceOf(JsonObject& json, std::unordered_map<int, Appearance>* appearances);

ZemAppearanceProps appearanceOf(const Color& color);

// Of a face or the model that it belongs to; null without one.
const Texture* textureOf(const Face& face);

}  // namespace host
