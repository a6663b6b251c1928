// Compares the written files of a nested assembly with the same product computed from its models:
// positions and colours of all triangles, names, ids and bounding boxes.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>
#include <map>
#include <random>
#include <sstream>
#include <string>
#include <vector>

#include "platform/plat/test_folder.h"

namespace {

using Point = std::array<double, 3>;
using Matrix = std::array<double, 12>;  // the images of the three axes, then the translation

// Starting placement of both walks through the product, the one over the models and the one over
// the written files.
constexpr Matrix kIdentity = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};

// Treats the point as a row vector, so in p * a * b the placement a acts first. With the axes
// unchanged and the translation (5, 0, 0), the point (1, 2, 0) becomes (6, 2, 0).
Point operator*(const Point& p, const Matrix& m) {
  Point out;
  for (int k = 0; k < 3; k++) out[k] = p[0] * m[k] + p[1] * m[3 + k] + p[2] * m[6 + k] + m[9 + k];
  return out;
}

// Combines two placements so that p * (a * b) equals (p * a) * b; the inner placement therefore
// stands on the left.
Matrix operator*(const Matrix& a, const Matrix& b) {
  Matrix out;
  for (int row = 0; row < 4; row++) {
    for (int k = 0; k < 3; k++) {
      // Rows 0 to 2 are directions, which a translation doesn't move. Only row 3, the translation
      // of a, also receives that of b.
      out[3 * row + k] = row == 3 ? b[9 + k] : 0;
      for (int i = 0; i < 3; i++) out[3 * row + k] += a[3 * row + i] * b[3 * i + k];
    }
  }
  return out;
}

struct Triangle {
  std::array<Point, 3> corners;
  bool red;
};

// Accepts a different first corner but not the reverse order, which would turn the triangle's
// front to the back. A mirrored part with wrongly ordered corners is thus found.
bool same(const Triangle& a, const Triangle& b) {
  if (a.red != b.red) return false;
  // The corners may start anywhere, but must have the same order.
  for (int turn = 0; turn < 3; turn++) {
    double largest = 0;
    // Covers nine coordinates: i / 3 is the corner and i % 3 the axis. For i = 7 and turn = 2, y
    // of corner 2 in a is compared with y of corner 1 in b.
    for (int i = 0; i < 9; i++) {
      largest = std::max(largest,
                         std::abs(a.corners[i / 3][i % 3] - b.corners[(i / 3 + turn) % 3][i % 3]));
    }
    if (largest < 1e-6) return true;
  }
  return false;
}

// ---- The models, as JSON text and as numbers

struct Component {
  int id;
  std::string model;
  Matrix placement;  // in the length unit of the assembly
};

// A model without components is a part, and json and expect both decide by this. An assembly has
// no shape of its own, so its size is unused.
struct Model {
  std::string unit;
  double metres;  // length of the unit in metres
  std::vector<Component> components;
  double size = 0;  // for a part: size of its tetrahedron, whose first face is red
};

// The edges from the origin have the lengths 1, 2 and 3, so exchanging two axes gives a different
// shape.
const Point kCorners[4] = {{0, 0, 0}, {1, 0, 0}, {0, 2, 0}, {0, 0, 3}};
// The corners run anticlockwise seen from outside. Face 0, for example, lies in the plane z = 0
// and its normal points to -z, away from corner 3.
const int kFaces[4][3] = {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}};

std::string json(const Model& model) {
  std::ostringstream text;
  // 17 significant digits bring each double back unchanged when the text is read.
  text.precision(17);
  text << R"({"units": ")" << model.unit << "\",\n";
  if (model.components.empty()) {
    text << R"("colour": [0, 0, 1], "features": [{"id": 5, "type": 917}], "points": [)";
    for (const Point& p : kCorners) {
      // Recognizes the first point by its address, which works only because p is a reference into
      // kCorners.
      text << (&p == kCorners ? "[" : ", [") << p[0] * model.size << ", " << p[1] * model.size
           << ", " << p[2] * model.size << "]";
    }
    text << "], \"faces\": [";
    for (int i = 0; i < 4; i++) {
      // Only face 0 has a colour of its own; the other three take the blue of the part.
      text << (i ? ", " : "") << R"({"id": )" << 10 + i << R"(, "feature": 5, "corners": [)"
           << kFaces[i][0] << ", " << kFaces[i][1] << ", " << kFaces[i][2] << "]"
           << (i ? "}" : R"(, "colour": [1, 0, 0]})");
    }
    text << "]}";
    return text.str();
  }
  text << "\"components\": [";
  for (size_t i = 0; i < model.components.size(); i++) {
    const Component& c = model.components[i];
    const Matrix& m = c.placement;
    text << (i ? ",\n" : "") << R"({"id": )" << c.id << R"(, "model": ")" << c.model
         << "\", \"axes\": [[" << m[0] << ", " << m[1] << ", " << m[2] << "], [" << m[3] << ", "
         << m[4] << ", " << m[5] << "], [" << m[6] << ", " << m[7] << ", " << m[8]
         << "]], \"at\": [" << m[9] << ", " << m[10] << ", " << m[11] << "]}";
  }
  text << "]}";
  return text.str();
}

// ---- The files

struct Element {
  std::string name;
  std::map<std::string, std::string> attributes;
  std::vector<Element> children;
};

// Reads an XML element as the writers format it, with one element on each line.
Element readXml(std::istream& lines) {
  // Stands for the enclosing element, whose children are collected here. Its name and attributes
  // stay empty, because the caller has already read them.
  Element element;
  std::string line;
  while (std::getline(lines, line)) {
    const size_t start = line.find('<');
    // A closing tag ends this level and returns to the caller's. The outermost level ends with the
    // file.
    if (line[start + 1] == '/') return element;
    Element child;
    const size_t end = line.find_first_of(" >/", start);
    child.name = line.substr(start + 1, end - start - 1);
    // Goes from one =" to the next. The name begins after the last space before it, and the value
    // ends at the next quote, where the search continues.
    for (size_t at = end; (at = line.find("=\"", at)) != std::string::npos;) {
      const size_t name = line.rfind(' ', at) + 1;
      const size_t close = line.find('"', at + 2);
      child.attributes[line.substr(name, at - name)] = line.substr(at + 2, close - at - 2);
      at = close;
    }
    // Without "/>" at the end, the following lines up to the closing tag belong to this child. An
    // element opened and closed on one line in any other way would swallow its siblings.
    if (line[line.size() - 2] != '/') child.children = readXml(lines).children;
    element.children.push_back(child);
  }
  return element;
}

// Reads up to the first word that isn't a number, so "{0.5, 1, 2}" gives three numbers and a text
// without any gives an empty vector.
std::vector<double> numbersIn(std::string text) {
  std::replace_if(
      text.begin(), text.end(), [](char c) { return strchr(",{}", c); }, ' ');
  std::istringstream stream(text);
  return {std::istream_iterator<double>(stream), {}};
}

// Reads the triangles of an ASCII shape file, which may be single or in strips.
std::vector<Triangle> readShape(const std::string& path) {
  std::ifstream file(path);
  std::vector<bool> materials;  // true if the material is red
  std::vector<bool> appearances;
  std::vector<Point> vertices;
  std::vector<Triangle> triangles;
  int appearance = 0;
  std::string line;
  // The indices refer to the vertices of the current polyform. at() throws if the file names a
  // vertex or an appearance that it hasn't defined.
  const auto add = [&](int a, int b, int c) {
    triangles.push_back(
        {{vertices.at(a), vertices.at(b), vertices.at(c)}, appearances.at(appearance)});
  };
  bool inAppearance = false;
  while (std::getline(file, line)) {
    std::istringstream words(line);
    std::string word;
    words >> word;
    const size_t brace = line.find('{');
    // Evaluated only on demand, because substr throws for a line without a brace.
    const auto numbers = [&] { return numbersIn(line.substr(brace)); };
    // The models have pure red and pure blue only, so comparing these two channels is enough.
    if (word == "diffuseColor") materials.push_back(numbers()[0] > numbers()[2]);
    // A line that ends in an opening brace defines an appearance, while one that ends in a closing
    // brace selects an appearance by its number.
    if (word == "appearance" && line.back() == '{') inAppearance = true;
    if (word == "material" && inAppearance) {
      appearances.push_back(materials.at(numbers()[0]));
      // Only the first material line in a definition counts, so appearances keeps one entry for
      // each definition and its indices stay right.
      inAppearance = false;
    }
    // Vertex numbers start again at 0 in each polyform.
    if (word == "polyform") vertices.clear();
    if (word == "vertex") {
      const std::vector<double> n = numbers();
      vertices.push_back({n[0], n[1], n[2]});
    }
    if (word == "appearance" && line.back() == '}') appearance = static_cast<int>(numbers()[0]);
    if (word == "triangle" || word == "tristrip") {
      const bool strip = word == "tristrip";
      while (std::getline(file, line) && line.find('}') == std::string::npos) {
        const std::vector<double> n = numbersIn(line);
        for (size_t i = 2; i < n.size(); i++) {
          // In a strip, every second triangle runs the other way round, so two corners are
          // exchanged to keep the front outside. The strip 0 1 2 3 gives (0, 1, 2) and (2, 1, 3).
          // A line of single triangles must hold exactly three indices, or overlapping ones would
          // be added.
          strip&& i % 2 ? add(n[i - 1], n[i - 2], n[i]) : add(n[i - 2], n[i - 1], n[i]);
        }
      }
    }
  }
  return triangles;
}

// Holds two lists of triangles in metres, in the coordinates of the top assembly: expect fills one
// from the models, and place fills the other from the written files.
class Files : public testing::Test {
 protected:
  // Returns a random placement. One in three on average is also mirrored.
  Matrix randomPlacement(double distance) {
    std::uniform_real_distribution<double> unit(-1, 1);
    const double a = 3 * unit(random_), b = 3 * unit(random_);
    const double mirror = random_() % 3 == 0 ? -1 : 1;
    // Turns about z. A mirror of -1 reverses the third axis, which makes the placement
    // left-handed.
    const Matrix turn = {std::cos(a), std::sin(a), 0, -std::sin(a), std::cos(a), 0, 0, 0, mirror,
                         0,           0,           0};
    const Matrix tilt = {1,
                         0,
                         0,
                         0,
                         std::cos(b),
                         std::sin(b),
                         0,
                         -std::sin(b),
                         std::cos(b),
                         distance * unit(random_),
                         distance * unit(random_),
                         distance * unit(random_)};
    return turn * tilt;
  }

  // Descends to the parts and appends four triangles for each use of a part, so a part used twice
  // counts twice.
  void expect(const std::string& name, const Matrix& placement) {
    const Model& model = models_.at(name);
    for (const Component& c : model.components) {
      Matrix metric = c.placement;
      // Only the translation has a length unit; the axes are pure directions. In pair.asm, 20 cm
      // becomes 0.2 m.
      for (int k = 9; k < 12; k++) metric[k] *= model.metres;
      expect(c.model, metric * placement);
    }
    if (!model.components.empty()) return;
    for (int face = 0; face < 4; face++) {
      Triangle t = {{}, face == 0};
      for (int i = 0; i < 3; i++) {
        Point p = kCorners[kFaces[face][i]];
        // For nut.prt, the corner (0, 2, 0) becomes 2 * 7 * 0.001 = 0.014 m from the origin.
        for (double& x : p) x *= model.size * model.metres;
        t.corners[i] = p * placement;
      }
      expected_.push_back(t);
    }
  }

  // Follows the "index" attributes through the list of components, so a component written once is
  // visited for each of its instances.
  void place(const std::vector<Element>& components, size_t index, const Matrix& placement) {
    for (const Element& child : components.at(index).children) {
      const auto attribute = [&](const char* name) {
        const auto found = child.attributes.find(name);
        return found == child.attributes.end() ? std::vector<double>() : numbersIn(found->second);
      };
      if (child.name == "shape_source") {
        for (Triangle t : readShape(folder_.path + "out/" + child.attributes.at("file_name"))) {
          const std::vector<double> box = attribute("bbox");
          for (Point& p : t.corners) {
            for (int k = 0; k < 3; k++) {
              // The box is in the component's own coordinates, so it must be checked before the
              // point is moved. It holds the three lowest values, then the three highest.
              EXPECT_GE(p[k], box[k] - 1e-6);
              EXPECT_LE(p[k], box[3 + k] + 1e-6);
            }
            p = p * placement;
          }
          found_.push_back(t);
        }
      }
      if (child.name == "component_instance") {
        // An instance without orientation or translation keeps the identity for that part, since
        // copying an empty vector changes nothing.
        Matrix own = kIdentity;
        const std::vector<double> rotation = attribute("orientation");
        const std::vector<double> translation = attribute("translation");
        std::copy(rotation.begin(), rotation.end(), own.begin());
        std::copy(translation.begin(), translation.end(), own.begin() + 9);
        place(components, static_cast<size_t>(attribute("index")[0]), own * placement);
      }
    }
  }

  const TestFolder folder_;
  // The fixed seed repeats the same placements in each run, so a failure can be reproduced.
  std::mt19937 random_{3};
  std::map<std::string, Model> models_;
  std::vector<Triangle> expected_;
  std::vector<Triangle> found_;
};

TEST_F(Files, HoldEveryTriangleInItsPlace) {
  models_["nut.prt"] = {"mm", 0.001, {}, 7};
  models_["rib.prt"] = {"inch", 0.0254, {}, 1.5};
  const auto assembly = [&](const char* name, const char* unit, double metres,
                            const std::vector<std::string>& parts) {
    Model model = {unit, metres, {}};
    int id = 40;
    for (const std::string& part : parts) {
      // Dividing by the unit keeps each offset within 0.2 m along each axis, whatever the unit: up
      // to 20 in cm, 200 in mm.
      model.components.push_back({id++, part, randomPlacement(0.2 / metres)});
    }
    models_[name] = model;
  };
  assembly("pair.asm", "cm", 0.01, {"nut.prt", "rib.prt", "nut.prt"});
  assembly("arm.asm", "mm", 0.001, {"pair.asm", "rib.prt", "pair.asm"});
  // Contains 7 + 1 + 7 + 3 = 18 parts, thus 72 triangles, though only five models exist. Four
  // length units are mixed, so a conversion missed at any level moves triangles.
  assembly("top.asm", "m", 1, {"arm.asm", "nut.prt", "arm.asm", "pair.asm"});
  for (const auto& [name, model] : models_) folder_.write(name, json(model));
  // Asks for text output, because readXml and readShape can't read anything else.
  folder_.write("text.rcp",
                "file=tarn2ks-rcp\nver=5\nadapter/outputAsciiED=1\nadapter/outputAsciiOL=1\n");
  const std::string& at = folder_.path;
  folder_.write("jobs", "-r " + at + "text.rcp -p" + at + "out " + at + "top.asm");
  ASSERT_EQ(system(("KSTEL_HOME=" INSTALLATION " KSTELTARNBATCHFILE=" + at +
                    "jobs " HOST " " PLUGIN " >" + at + "log 2>&1")
                       .c_str()),
            0);

  std::ifstream file(at + "out/top.kss");
  const Element document = readXml(file);
  std::vector<Element> components;
  for (const Element& section : document.children.at(0).children) {
    if (section.name != "section_structure") continue;
    for (const Element& e : section.children) {
      if (e.name == "component") components.push_back(e);
    }
  }
  ASSERT_EQ(components.size(), 5u) << "each model once";
  EXPECT_EQ(components.back().attributes.at("name"), "top.asm");
  EXPECT_EQ(components.back().children.at(0).attributes.at("id"), "40");

  expect("top.asm", kIdentity);
  // The top assembly is the last component, as checked above.
  place(components, components.size() - 1, kIdentity);
  // With equal numbers, and each match removed below, the two lists must agree one to one. A
  // missing triangle can't be hidden by a duplicate of another.
  ASSERT_EQ(found_.size(), expected_.size());
  for (const Triangle& t : expected_) {
    const auto match =
        std::find_if(found_.begin(), found_.end(), [&](const Triangle& f) { return same(f, t); });
    ASSERT_NE(match, found_.end()) << t.corners[0][0] << " " << t.corners[0][1];
    found_.erase(match);
  }
}

}  // namespace
