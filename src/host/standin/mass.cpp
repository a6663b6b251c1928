// Materials and mass properties. The mass of a model is that of its solids and its components,
// unless its file gives another one. All values are in kilograms and the model's units, relative to
// its origin.
//
// Components count whether or not they are in the session, so the files of those that aren't are
// read. When one is missing, the values of the assembly are unknown, and their numbers are NaN.

#include "host/standin/mass.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <limits>
#include <map>

#include "host/standin/faces.h"
#include "host/standin/geometry/measure.h"
#include "host/standin/geometry/vector.h"
#include "host/standin/session.h"
#include "host/standin/units.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

using Tensor = std::array<Point, 3>;

struct Material {
  std::string name;    // "" for none
  double density = 1;  // kilograms in a cubic unit
};

struct Mass {
  double volume = 0, area = 0, mass = 0;
  Point moment = {0, 0, 0};  // mass times centre
  Tensor spread = {};        // integral of x_i * x_j over the mass
  double metres = 1;         // in a length unit
  bool isKnown = false;      // true after the first computation
};

// Values that a model file gives, and that replace the computed ones.
struct GivenMass {
  std::optional<double> volume, area, density, mass;
  std::optional<Point> centre;
  std::optional<Tensor> inertia;
};

// Adds the tetrahedron between a triangle and the origin. It counts negative when the origin is on
// the outside of the triangle, so that the sum over all triangles is the mass of the solid.
void addTriangle(Mass* mass, double density, const Point& a, const Point& b, const Point& c) {
  const Point normal = cross(b - a, c - a);
  const double volume = dot(a, cross(b, c)) / 6;
  mass->area += length(normal) / 2;
  mass->volume += volume;
  mass->mass += density * volume;
  for (int i = 0; i < 3; i++) {
    const double sum = a[i] + b[i] + c[i];
    mass->moment[i] += density * volume * sum / 4;
    for (int j = 0; j < 3; j++) {
      mass->spread[i][j] += density * volume / 20 *
                            (a[i] * a[j] + b[i] * b[j] + c[i] * c[j] + sum * (a[j] + b[j] + c[j]));
    }
  }
}

// Adds the cone between a small piece of an exact face and the origin. The cone counts negative
// when the origin is on the outside of the piece, so that the sum over all pieces is the mass of
// the solid.
void addPiece(Mass* mass, double density, const Piece& piece) {
  const Point& p = piece.point;
  const double volume = dot(p, piece.normal) * piece.area / 3;
  mass->area += piece.area;
  mass->volume += volume;
  mass->mass += density * volume;
  for (int i = 0; i < 3; i++) {
    mass->moment[i] += density * volume * p[i] * 3 / 4;
    for (int j = 0; j < 3; j++) mass->spread[i][j] += density * volume * p[i] * p[j] * 3 / 5;
  }
}

// Adds the mass of a component to that of its assembly.
void addComponent(Mass* mass, const Mass& part, const Matrix& placement) {
  const double scale = part.metres / mass->metres;
  mass->volume += part.volume * scale * scale * scale;
  mass->area += part.area * scale * scale;
  mass->mass += part.mass;
  const double* at = &placement[12];
  const Point moment = scale * turn(placement, part.moment);
  Tensor half;  // the spread with its columns turned; its rows follow below
  for (int row = 0; row < 3; row++) {
    const Point turned = scale * turn(placement, part.spread[row]);
    for (int i = 0; i < 3; i++) half[i][row] = turned[i];
  }
  for (int i = 0; i < 3; i++) {
    const Point spread = scale * turn(placement, half[i]);
    mass->moment[i] += moment[i] + part.mass * at[i];
    for (int j = 0; j < 3; j++) {
      mass->spread[i][j] +=
          spread[j] + moment[i] * at[j] + at[i] * moment[j] + part.mass * at[i] * at[j];
    }
  }
}

// The masses of components that aren't in the session, by their files and changes. So a file that
// occurs several times in a product is read once.
using FileMasses = std::map<std::string, Mass>;

const Mass& massOfFile(const Model& assembly, const Component& component, FileMasses* files);

const Mass& massOf(Model* model, FileMasses* files) {
  Mass& mass = model->record<Mass>();
  if (mass.isKnown) return mass;
  mass.metres = lengthUnitOf(model).metres;
  const double density = model->record<Material>().density;
  for (const Face& face : model->faces) {
    if (face.body != 0 || !isPresent(*model, ZEM_ITEM_SURFACE, face.id)) continue;
    if (!face.mesh) {
      forEachPiece(*face.exact, [&](const Piece& piece) { addPiece(&mass, density, piece); });
      continue;
    }
    for (const Triangle& t : face.mesh->triangles) {
      const std::vector<Point>& points = face.mesh->points;
      addTriangle(&mass, density, points[t[0]], points[t[1]], points[t[2]]);
    }
  }
  for (const Feature& feature : model->features) {
    const Component* component = feature.component.get();
    if (!component || feature.status == ZEM_FEAT_SUPPRESSED) continue;
    // Bulk items have no shape, and unplaced components are no part of the product yet. Both need
    // no file. A substitute takes the place of components that are counted themselves.
    if (component->isBulk || !component->isPlaced || component->isSubstitute) continue;
    const Mass& part =
        component->model ? massOf(component->model, files) : massOfFile(*model, *component, files);
    addComponent(&mass, part, component->placement);
  }
  mass.isKnown = true;
  return mass;
}

const Mass& massOfFile(const Model& assembly, const Component& component, FileMasses* files) {
  constexpr double kUnknown = std::numeric_limits<double>::quiet_NaN();
  const std::string key = assembly.directory + component.file + component.changes.dump();
  const auto [place, isNew] = files->try_emplace(key, Mass{kUnknown, kUnknown, kUnknown});
  Mass& mass = place->second;  // stays unknown for a model that contains itself
  if (!isNew) return mass;
  try {
    mass = massOf(readShown(assembly, component).get(), files);
  } catch (const std::exception& e) {
    fprintf(stderr, "host: the mass of %s is unknown\n  %s\n", assembly.key.c_str(), e.what());
  }
  return mass;
}

struct MassProperties {
  double volume, area, density, mass;
  Point centre;
  Tensor inertia;  // about the model's origin
};

MassProperties propertiesOf(Model* model) {
  FileMasses files;
  const Mass& computed = massOf(model, &files);
  const GivenMass& given = model->record<GivenMass>();
  MassProperties all;
  all.volume = given.volume.value_or(computed.volume);
  all.area = given.area.value_or(computed.area);
  all.mass = given.mass.value_or(computed.mass);
  all.density = given.density.value_or(all.volume != 0 ? all.mass / all.volume
                                                       : model->record<Material>().density);
  const double trace = computed.spread[0][0] + computed.spread[1][1] + computed.spread[2][2];
  for (int i = 0; i < 3; i++) {
    all.centre[i] = computed.mass != 0 ? computed.moment[i] / computed.mass : 0;
    for (int j = 0; j < 3; j++) all.inertia[i][j] = (i == j ? trace : 0) - computed.spread[i][j];
  }
  all.centre = given.centre.value_or(all.centre);
  all.inertia = given.inertia.value_or(all.inertia);
  return all;
}

}  // namespace

void host::readMass(JsonObject& json, Model* model) {
  if (json.has("material")) {
    JsonObject item = json.object("material");
    Material& material = model->record<Material>();
    material.name = item.get<std::string>("name");
    material.density = item.get("density", material.density);
    if (plat::ToUtf16(material.name).size() >= ZEM_NAME_SIZE) {
      item.fail("name", "has over 31 characters");
    }
  }
  if (json.has("mass")) {
    JsonObject item = json.object("mass");
    model->record<GivenMass>() = {item.getIf<double>("volume"),  item.getIf<double>("area"),
                                  item.getIf<double>("density"), item.getIf<double>("mass"),
                                  item.getIf<Point>("centre"),   item.getIf<Tensor>("inertia")};
  }
}

std::optional<Parameter> host::massParameter(Model* model, const std::string& name) {
  static const char* const kTexts[] = {"ZEM_MP_CSYS", "ZEM_MP_INTERTIA_ORIGIN", "ZEM_MP_SOURCE",
                                       "ZEM_MP_ALT_CSYS", "ZEM_MP_ALT_INTERTIA_ORIGIN"};
  for (const char* text : kTexts) {
    if (name == text) return Parameter{name, valueOf("")};
  }
  std::string value;
  if (name == "MP_DENSITY") {
    value = "DENSITY";
  } else if (name.starts_with("ZEM_MP_ALT_")) {
    value = name.substr(11);
    if (value == "DENSITY") return std::nullopt;
  } else if (name.starts_with("ZEM_MP_")) {
    value = name.substr(7);
  }
  const MassProperties all = propertiesOf(model);
  const std::string length = lengthUnitOf(model).name;
  const std::string inertia = "kg*" + length + "^2";
  const struct {
    const char* name;
    double value;
    std::string unit;
  } values[] = {
      {"MASS", all.mass, "kg"},
      {"VOLUME", all.volume, length + "^3"},
      {"DENSITY", all.density, "kg/" + length + "^3"},
      {"AREA", all.area, length + "^2"},
      {"COGX", all.centre[0], length},
      {"COGY", all.centre[1], length},
      {"COGZ", all.centre[2], length},
      {"IXX", all.inertia[0][0], inertia},
      {"IYY", all.inertia[1][1], inertia},
      {"IZZ", all.inertia[2][2], inertia},
      {"IXZ", all.inertia[0][2], inertia},
      {"IYZ", all.inertia[1][2], inertia},
      {"IXY", all.inertia[0][1], inertia},
  };
  for (const auto& known : values) {
    if (value != known.name || std::isnan(known.value)) continue;
    return Parameter{name, valueOf(known.value), unitCalled(known.unit)};
  }
  return std::nullopt;
}

namespace serve {

// Fills `properties` with 46 doubles: volume, area, density, mass, the three coordinates of the
// centre of mass, then tensors with nine elements each. Of the tensors, only the second one is set,
// the inertia about the origin. All other numbers are 0.
int ZemSolidMassPropertyGet_int(ZemMdl model, const void*, int, double* properties) {
  const MassProperties all = propertiesOf(modelOf(model));
  if (std::isnan(all.mass + all.volume)) return ZEM_TK_E_NOT_FOUND;
  memset(properties, 0, 46 * sizeof(double));
  const double values[] = {all.volume, all.area, all.density, all.mass};
  memcpy(properties, values, sizeof values);
  memcpy(properties + 4, all.centre.data(), sizeof all.centre);
  memcpy(properties + 16, all.inertia.data(), sizeof all.inertia);
  return ZEM_TK_NO_ERROR;
}

int ZemPartMaterialNameGet(ZemMdl part, char16_t* name) {
  const std::string& material = modelOf(part)->record<Material>().name;
  return material.empty() ? ZEM_TK_E_NOT_FOUND : copyText(material, name, ZEM_NAME_SIZE);
}

// Gives the values of a part's material. Only the fourth one, the density, is set.
int ZemPartMaterialdataGet(ZemMdl part, const char16_t* name, double* data) {
  const Material& material = modelOf(part)->record<Material>();
  if (material.name.empty() || plat::ToUtf8(name) != material.name) return ZEM_TK_E_NOT_FOUND;
  data[3] = material.density;
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
