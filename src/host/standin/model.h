// The models of the host's session, read from JSON files. docs/models.md tells the format.
//
// A model, its features and its faces stay where they are as long as the model is in session: their
// addresses are the handles that the plug-in gets.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "host/interface/zem.h"

namespace host {

using Point = std::array<double, 3>;
using Triangle = std::array<int, 3>;
using Color = std::array<double, 3>;
using Matrix = std::array<double, 16>;  // for row vectors, the translation in row 4

struct Model;

// Either `corners`, the points of a flat convex face, or `mesh`. Both counter-clockwise seen from
// outside.
struct Face {
  struct Mesh {
    std::vector<Point> points;
    std::vector<Point> normals;  // one for each point
    std::vector<Triangle> triangles;
  };

  Model* model;
  int id;
  int feature;  // 0 none
  std::vector<int> corners;
  std::shared_ptr<const Mesh> mesh;  // may be shared by many faces
  std::optional<Color> color;
};

struct Component {
  std::string file;        // "wedge.prt", beside the assembly
  Model* model = nullptr;  // null while it isn't loaded
  Matrix placement;
  bool isLoaded, isBulk, isPlaced, isFlexible, isSubstitute;
};

struct Feature {
  int id;
  int type;
  int status;  // ZEM_FEAT_ACTIVE, …
  bool isHidden;
  std::string name;
  std::optional<Color> color;
  std::unique_ptr<Component> component;
};

struct Model {
  std::string name;       // as the file is spelt, without extension
  std::string extension;  // "prt" or "asm"
  std::string directory;  // with a "/" at its end
  std::string file;       // full name, with a version if the file has one
  int version = 0;
  int type;       // ZEM_MDL_PART or ZEM_MDL_ASSEMBLY
  int users = 0;  // components of the session that show it

  std::string units;
  std::optional<Color> color;
  std::vector<Point> points;
  std::vector<Feature> features;  // of an assembly also its components
  std::vector<Face> faces;
  std::unordered_map<int, int> featureIndex, faceIndex;  // by id

  struct Box {
    Point low, high;
  };
  std::optional<Box> box;  // once outline() has been asked

  const Feature* findFeature(int id) const;  // null when there is none
  const Face* findFace(int id) const;
};

std::string lowered(std::string text);  // names are compared without case

// Takes a file name apart: the first members of the record up to `type`.
void readName(const std::string& file, Model* model);

// Throws std::runtime_error with a message that names the file and the key.
std::unique_ptr<Model> readModel(const std::string& file);

// A face as the plug-in takes it, with one normal for each point. Its triangles are turned round,
// so that they run clockwise.
std::vector<Point> pointsOf(const Face& face);
std::vector<Point> normalsOf(const Face& face);
std::vector<Triangle> trianglesOf(const Face& face);

// The corners of all that the model shows, in its own units. Without geometry the low corner is
// above the high one.
const Model::Box& outline(Model* model);

Matrix identity();
Matrix multiply(const Matrix& a, const Matrix& b);  // first a, then b
bool invert(const Matrix& matrix, Matrix* inverse);
Point transform(const Matrix& matrix, const Point& point);

}  // namespace host
