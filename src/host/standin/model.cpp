#include "host/standin/model.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <filesystem>

#include "host/standin/json.h"
#include "host/standin/units.h"

namespace host {

const Feature* Model::findFeature(int id) const {
  auto found = featureIndex.find(id);
  return found != featureIndex.end() ? &features[found->second] : nullptr;
}

const Face* Model::findFace(int id) const {
  auto found = faceIndex.find(id);
  return found != faceIndex.end() ? &faces[found->second] : nullptr;
}

// ---- Reading

namespace {

std::optional<Color> readColor(JsonObject& json) {
  if (!json.has("colour")) return std::nullopt;
  return json.get<Color>("colour");
}

Matrix readPlacement(JsonObject& json) {
  using Rows = std::array<Point, 3>;
  Rows axes = json.get<Rows>("axes", {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}});
  Point at = json.get<Point>("at", {0, 0, 0});
  Matrix matrix = identity();
  for (int column = 0; column < 3; column++) {
    for (int row = 0; row < 3; row++) matrix[row * 4 + column] = axes[row][column];
    matrix[12 + column] = at[column];
  }
  Matrix inverse;
  if (!invert(matrix, &inverse)) json.fail("axes", "lie in one plane");
  return matrix;
}

Feature readComponent(JsonObject& json) {
  auto component = std::make_unique<Component>();
  component->file = json.get<std::string>("model");
  if (component->file.find_first_of("/\\") != std::string::npos) {
    json.fail("model", "names a file outside the assembly's folder");
  }
  component->placement = readPlacement(json);
  component->isLoaded = json.get("loaded", true);
  component->isBulk = json.get("bulk", false);
  component->isPlaced = !json.get("unplaced", false);
  component->isFlexible = json.get("flexible", false);
  component->isSubstitute = json.get("substitute", false);

  Feature feature;
  feature.id = json.get<int>("id");
  feature.type = ZEM_FEAT_COMPONENT;
  feature.status = json.get("suppressed", false) ? ZEM_FEAT_SUPPRESSED : ZEM_FEAT_ACTIVE;
  feature.isHidden = json.get("hidden", false);
  feature.name = json.get<std::string>("name", "");
  feature.color = readColor(json);
  feature.component = std::move(component);
  return feature;
}

Feature readFeature(JsonObject& json) {
  Feature feature;
  feature.id = json.get<int>("id");
  feature.type = json.get<int>("type");
  feature.status = json.get("suppressed", false) ? ZEM_FEAT_SUPPRESSED : ZEM_FEAT_ACTIVE;
  feature.isHidden = json.get("hidden", false);
  feature.name = json.get<std::string>("name", "");
  return feature;
}

void addFeature(JsonObject& json, Model* model, Feature feature) {
  if (feature.id <= 0) json.fail("id", "must be above 0");
  int index = static_cast<int>(model->features.size());
  if (!model->featureIndex.emplace(feature.id, index).second) json.fail("id", "is used twice");
  model->features.push_back(std::move(feature));
}

std::unique_ptr<Face::Mesh> readMesh(JsonObject& json) {
  auto mesh = std::make_unique<Face::Mesh>();
  mesh->points = json.get<std::vector<Point>>("points");
  mesh->normals = json.get<std::vector<Point>>("normals");
  mesh->triangles = json.get<std::vector<Triangle>>("triangles");
  if (mesh->normals.size() != mesh->points.size()) json.fail("normals", "aren't one for a point");
  for (auto& triangle : mesh->triangles) {
    for (int index : triangle) {
      if (index < 0 || index >= static_cast<int>(mesh->points.size())) {
        json.fail("triangles", "name a point that isn't there");
      }
    }
  }
  return mesh;
}

// By the areas of the face's shadows, so that corners in one line don't matter.
Point normalOf(const Face& face) {
  Point normal = {0, 0, 0};
  const std::vector<Point>& points = face.model->points;
  for (size_t i = 0; i < face.corners.size(); i++) {
    const Point& a = points[face.corners[i]];
    const Point& b = points[face.corners[(i + 1) % face.corners.size()]];
    normal[0] += (a[1] - b[1]) * (a[2] + b[2]);
    normal[1] += (a[2] - b[2]) * (a[0] + b[0]);
    normal[2] += (a[0] - b[0]) * (a[1] + b[1]);
  }
  double length = std::hypot(normal[0], normal[1], normal[2]);
  if (length > 0) {
    for (double& value : normal) value /= length;
  }
  return normal;
}

void readCorners(JsonObject& json, Face* face) {
  face->corners = json.get<std::vector<int>>("corners");
  if (face->corners.size() < 3) json.fail("corners", "are fewer than 3");
  for (int corner : face->corners) {
    if (corner < 0 || corner >= static_cast<int>(face->model->points.size())) {
      json.fail("corners", "name a point that isn't there");
    }
  }
  if (normalOf(*face) == Point{0, 0, 0}) json.fail("corners", "lie in one line");
}

void readFaces(JsonObject& json, Model* model) {
  json.forEach("faces", [&](JsonObject& item) {
    Face face;
    face.model = model;
    face.id = item.get<int>("id");
    int index = static_cast<int>(model->faces.size());
    if (!model->faceIndex.emplace(face.id, index).second) item.fail("id", "is used twice");
    face.feature = item.get<int>("feature", 0);
    if (face.feature != 0 && !model->findFeature(face.feature)) {
      item.fail("feature", "names a feature that isn't there");
    }
    face.color = readColor(item);
    if (item.has("mesh")) {
      JsonObject mesh = item.object("mesh");
      face.mesh = readMesh(mesh);
      mesh.finish();
    } else {
      readCorners(item, &face);
    }
    model->faces.push_back(std::move(face));
  });
}

}  // namespace

std::string lowered(std::string text) {
  for (char& c : text) c = static_cast<char>(tolower(static_cast<unsigned char>(c)));
  return text;
}

void readName(const std::string& file, Model* model) {
  std::filesystem::path path(file);
  model->file = file;
  model->directory = path.has_parent_path() ? path.parent_path().string() + "/" : "";
  path = path.filename();
  std::string last = path.extension().string();  // "frame.asm.3" is version 3 of "frame.asm"
  if (last.size() > 1 && last.find_first_not_of("0123456789", 1) == std::string::npos) {
    model->version = atoi(last.c_str() + 1);
    path = path.stem();
  }
  model->name = path.stem().string();
  model->extension = lowered(path.extension().string());
  model->extension.erase(0, 1);
  model->type = model->extension == "asm" ? ZEM_MDL_ASSEMBLY : ZEM_MDL_PART;
}

std::unique_ptr<Model> readModel(const std::string& file) {
  nlohmann::json parsed = parseJson(file);
  JsonObject json(file, "", parsed);
  auto model = std::make_unique<Model>();
  readName(file, model.get());
  model->units = json.get<std::string>("units", "mm");
  if (!findUnit(model->units)) json.fail("units", "aren't known");
  model->color = readColor(json);
  model->points = json.get<std::vector<Point>>("points", {});
  json.forEach("features",
               [&](JsonObject& item) { addFeature(item, model.get(), readFeature(item)); });
  if (model->type == ZEM_MDL_ASSEMBLY) {
    json.forEach("components",
                 [&](JsonObject& item) { addFeature(item, model.get(), readComponent(item)); });
  }
  readFaces(json, model.get());
  json.finish();
  return model;
}

// ---- Geometry

std::vector<Point> pointsOf(const Face& face) {
  if (face.mesh) return face.mesh->points;
  std::vector<Point> points;
  for (int corner : face.corners) points.push_back(face.model->points[corner]);
  return points;
}

std::vector<Point> normalsOf(const Face& face) {
  if (face.mesh) return face.mesh->normals;
  return std::vector<Point>(face.corners.size(), normalOf(face));
}

std::vector<Triangle> trianglesOf(const Face& face) {
  std::vector<Triangle> triangles;
  if (face.mesh) triangles = face.mesh->triangles;
  for (int i = 2; i < static_cast<int>(face.corners.size()); i++) {
    triangles.push_back({0, i - 1, i});
  }
  for (Triangle& triangle : triangles) std::swap(triangle[1], triangle[2]);
  return triangles;
}

namespace {

void extend(Model::Box* box, const Point& point) {
  for (int i = 0; i < 3; i++) {
    box->low[i] = std::min(box->low[i], point[i]);
    box->high[i] = std::max(box->high[i], point[i]);
  }
}

void extendByComponent(Model::Box* box, const Component& component) {
  const Model::Box& child = outline(component.model);
  if (child.low[0] > child.high[0]) return;
  for (int corner = 0; corner < 8; corner++) {
    Point point = {(corner & 1 ? child.high : child.low)[0],
                   (corner & 2 ? child.high : child.low)[1],
                   (corner & 4 ? child.high : child.low)[2]};
    extend(box, transform(component.placement, point));
  }
}

}  // namespace

const Model::Box& outline(Model* model) {
  if (model->box) return *model->box;
  Model::Box box = {{HUGE_VAL, HUGE_VAL, HUGE_VAL}, {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL}};
  for (const Face& face : model->faces) {
    for (int corner : face.corners) extend(&box, model->points[corner]);
    if (!face.mesh) continue;
    for (const Point& point : face.mesh->points) extend(&box, point);
  }
  for (const Feature& feature : model->features) {
    const Component* component = feature.component.get();
    if (component && component->model) extendByComponent(&box, *component);
  }
  return model->box.emplace(box);
}

Matrix identity() { return {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}; }

Matrix multiply(const Matrix& a, const Matrix& b) {
  Matrix result = {};
  for (int row = 0; row < 4; row++) {
    for (int column = 0; column < 4; column++) {
      for (int i = 0; i < 4; i++) {
        result[row * 4 + column] += a[row * 4 + i] * b[i * 4 + column];
      }
    }
  }
  return result;
}

Point transform(const Matrix& matrix, const Point& point) {
  Point result;
  for (int i = 0; i < 3; i++) {
    result[i] =
        point[0] * matrix[i] + point[1] * matrix[4 + i] + point[2] * matrix[8 + i] + matrix[12 + i];
  }
  return result;
}

bool invert(const Matrix& m, Matrix* inverse) {
  auto minor = [&](int row, int column) {
    int r0 = (row + 1) % 3, r1 = (row + 2) % 3, c0 = (column + 1) % 3, c1 = (column + 2) % 3;
    return m[r0 * 4 + c0] * m[r1 * 4 + c1] - m[r0 * 4 + c1] * m[r1 * 4 + c0];
  };
  double determinant = m[0] * minor(0, 0) + m[1] * minor(0, 1) + m[2] * minor(0, 2);
  // Axes in one plane give a rounding error of about 1e-16 in place of 0. Others may still make a
  // model ten thousand times smaller.
  if (std::fabs(determinant) < 1e-12) return false;
  *inverse = identity();
  for (int row = 0; row < 3; row++) {
    for (int column = 0; column < 3; column++) {
      (*inverse)[row * 4 + column] = minor(column, row) / determinant;
    }
  }
  Point back = transform(*inverse, {m[12], m[13], m[14]});
  for (int i = 0; i < 3; i++) (*inverse)[12 + i] = -back[i];
  return true;
}

}  // namespace host
