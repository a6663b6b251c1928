// Whole conversions of small models, with the stand-in host in this process. In place of the file
// writers stand functions that note what they are given.
#include "converter/models/convert.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>
#include <type_traits>
#include <vector>

#include "converter/entry/client.h"
#include "converter/entry/file.h"
#include "converter/entry/job.h"
#include "converter/entry/start.h"
#include "converter/models/face.h"
#include "converter/models/feature.h"
#include "converter/models/layer.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/request.h"
#include "driver/dvcon/settings.h"
#include "driver/dvcon/start.h"
#include "foundation/dpg/hash.h"
#include "foundation/dpg/string_table.h"
#include "host/standin/functions.h"
#include "host/standin/session.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/coordinates.h"
#include "structure/dvf/file.h"
#include "structure/dvf/overrides.h"
#include "structure/dvf/shape.h"
#include "structure/dvf/shape_add.h"
#include "structure/dvf/writers.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::UnorderedElementsAre;

extern "C" std::remove_pointer_t<ZemInitialize> user_initialize_plus;

namespace {

namespace fs = std::filesystem;

constexpr char kRecipe[] =
    "file=tarn2ks-ksr\nver=5\nadapter/outputAssembly=1\nadapter/outputShape=1\n"
    "adapter/outputSubComponent=1\nadapter/conversionMode=1\nadapter/chordHeight=1\n";

struct Point {
  double x, y, z;
};

struct Triangle {
  Point corners[3];
  std::string colour;
};

// What the writers were given: triangles of each node, and at the end the whole tree in words.
std::map<const dvfAssembly*, std::vector<Triangle>> shapes;
std::vector<std::string> triangles;  // "40/7 red (x y z) (x y z) (x y z)", in micrometres
std::vector<std::string> nodes;      // "40 WEDGE > wedge.prt"
std::vector<std::string> overrides;  // "42 red"

std::string colourName(const dappAppearance* appearance) {
  if (!appearance) return "none";
  const float* c = appearance->material->diffuse;
  if (c[0] > 0.5f) return "red";
  if (c[1] > 0.5f) return "green";
  return c[2] > 0.5f ? "blue" : "black";
}

int noteShape(dvfFile*, dvfAssembly* node) {
  for (const dotLodSet* set = node->shape->octree->lodSets; set; set = set->next) {
    for (const dotGroup* group = set->lods->groups; group; group = group->next) {
      for (const dotTriangle* t = group->triangles; t; t = t->next) {
        Triangle triangle = {{}, colourName(group->appearance)};
        for (int i = 0; i < 3; i++) {
          const float* p = t->corners[i]->coord->pos;
          triangle.corners[i] = {p[0], p[1], p[2]};
        }
        shapes[node].push_back(triangle);
      }
    }
  }
  return 0;
}

int shapeCount() {
  int count = 0;
  for (const auto& [node, list] : shapes) count += !list.empty();
  return count;
}

Point place(const Point& p, const std::vector<const double*>& matrices) {
  Point r = p;
  for (const double* m : matrices) {
    r = {r.x * m[0] + r.y * m[4] + r.z * m[8] + m[12], r.x * m[1] + r.y * m[5] + r.z * m[9] + m[13],
         r.x * m[2] + r.y * m[6] + r.z * m[10] + m[14]};
  }
  return r;
}

// `matrices` lead from the node to the top, nearest first.
void noteNode(const dvfAssembly* node, const std::string& path,
              std::vector<const double*> matrices) {
  matrices.insert(matrices.begin(), node->transform);
  for (const dvfAssembly* part : {node, static_cast<const dvfAssembly*>(node->instanceOf)}) {
    if (!part) continue;
    for (const Triangle& triangle : shapes[part]) {
      std::string text = path + " " + triangle.colour;
      for (const Point& corner : triangle.corners) {
        const Point p = place(corner, matrices);
        text += " (" + std::to_string(lround(p.x * 1e6)) + " " + std::to_string(lround(p.y * 1e6)) +
                " " + std::to_string(lround(p.z * 1e6)) + ")";
      }
      triangles.push_back(text);
    }
    for (const auto* o = dvfAssemblyDetailsGet(part).componentOverrides; o; o = o->next) {
      overrides.push_back(std::string(o->path) + " " + colourName(o->appearance));
    }
    for (const dvfAssembly* child = part->firstChild; child; child = child->nextSibling) {
      const std::string childPath = (path.empty() ? "" : path + "/") + child->id;
      nodes.push_back(childPath + " " + child->name +
                      (child->instanceOf ? std::string(" > ") + child->instanceOf->name : "") +
                      (child->displayFlags == 3 ? ", hidden" : ""));
      noteNode(child, childPath, matrices);
    }
  }
}

int noteStructure(dvfFile* file) {
  noteNode(file->top, "", {});
  return 1;
}

class Convert : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    std::string name = (fs::temp_directory_path() / "convert_test_XXXXXX").string();
    folder = mkdtemp(name.data());
    fs::create_directories(folder / "recipe");
    fs::create_directories(folder / "text");
    fs::create_directories(folder / "models");
    fs::create_directories(folder / "output");
    setenv("KSTEL_HOME", folder.c_str(), 1);
    host::session.directory = (folder / "models/").string();
    const auto& table = host::functionTable();
    char16_t message[ZEM_MESSAGE_SIZE] = {};
    ASSERT_EQ(user_initialize_plus(0, nullptr, "36", "2019010", 0, message, folder.c_str(), u"", "",
                                   1, 0, table.data(), static_cast<int>(table.size()), 6),
              0);
    dvfWriters.edV3d = noteStructure;
    dvfWriters.olV8 = noteShape;
  }
  static void TearDownTestSuite() { fs::remove_all(folder); }

  void SetUp() override { recipe(""); }
  void TearDown() override {
    for (host::Function* function : broken_)
      function->answersAlways = false, function->answers = {};
  }

  static void write(const std::string& name, const std::string& text) {
    std::ofstream(folder / name) << text;
  }
  // Settings on top of the ordinary ones.
  static void recipe(const std::string& settings) {
    write("recipe/tarn2ks.ksr", kRecipe + settings);
  }
  static void model(const std::string& name, const std::string& text) {
    write("models/" + name, text);
  }
  // Makes a host function answer `status` from now on, to the end of the test.
  void fail(const char* function, int status) {
    host::Function* found = host::findFunction(function);
    found->answers = {status};
    found->answersAlways = true;
    broken_.push_back(found);
  }

  // The number of failed jobs; what was said is in `messages_`.
  int convert(const std::string& name) {
    shapes.clear();
    triangles.clear();
    nodes.clear();
    overrides.clear();
    dvconReset();
    std::string program = "tarn2ks", output = "-p" + (folder / "output").string(),
                file = (folder / "models" / name).string();
    char* arguments[] = {program.data(), output.data(), file.data(), nullptr};
    testing::internal::CaptureStderr();
    testing::internal::CaptureStdout();
    const int failures = dvconMain(3, arguments, dtarnFileConvertStart, dtarnFileConvertComplete);
    messages_ = testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr();
    return failures;
  }

  static fs::path folder;
  std::string messages_;

 private:
  std::vector<host::Function*> broken_;
};
fs::path Convert::folder;

constexpr char kWedge[] = R"({"units": "mm", "points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
  "features": [{"id": 5, "type": 917}], "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}]})";

// Worked out by hand: an assembly in centimetres with a part in inches and a mirrored one, turned
// and used twice in an assembly in millimetres.
TEST_F(Convert, PutsEveryTriangleInItsPlace) {
  model("wedge.prt", kWedge);
  model("pin.prt", R"({"units": "inch", "points": [[0, 0, 0], [1, 0, 0], [0, 1, 0]],
    "features": [{"id": 5, "type": 917}], "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}]})");
  model("sub.asm", R"({"units": "cm", "components": [
    {"id": 7, "model": "pin.prt", "at": [1, 0, 0]},
    {"id": 8, "model": "wedge.prt", "at": [0, 2, 0], "axes": [[-1, 0, 0], [0, 1, 0], [0, 0, 1]]}]})");
  model("top.asm", R"({"units": "mm", "components": [
    {"id": 40, "model": "wedge.prt"},
    {"id": 41, "model": "sub.asm", "at": [100, 0, 0], "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]},
    {"id": 42, "model": "sub.asm", "at": [0, 0, 50]}]})");

  const struct {
    const char* recipe;
    int shapes;
  } modes[] = {{"adapter/conversionMode=1\n", 2}, {"adapter/conversionMode=0\n", 5}};
  for (const auto& mode : modes) {
    SCOPED_TRACE(mode.recipe);
    recipe(mode.recipe);
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(triangles, UnorderedElementsAre(
                               "40 none (0 0 0) (10000 0 0) (0 20000 0)",
                               "41/7 none (100000 10000 0) (100000 35400 0) (74600 10000 0)",
                               "41/8 none (80000 0 0) (80000 -10000 0) (60000 0 0)",
                               "42/7 none (10000 0 50000) (35400 0 50000) (10000 25400 50000)",
                               "42/8 none (0 20000 50000) (-10000 20000 50000) (0 40000 50000)"));
    EXPECT_EQ(shapeCount(), mode.shapes);
  }
}

TEST_F(Convert, ConvertsAPartOnceAndNamesItsInstances) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
                                      {"id": 41, "model": "wedge.prt", "at": [0, 0, 5]}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(nodes, ElementsAre("40 WEDGE > wedge.prt", "41 WEDGE > wedge.prt"));
  EXPECT_EQ(host::findFunction("ZemSurfaceTessellationGet")->held, 0);
  EXPECT_EQ(shapeCount(), 1);
}

TEST_F(Convert, TreatsSpecialComponentsAsWhatTheyAre) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt", "hidden": true},
                                      {"id": 41, "model": "wedge.prt", "suppressed": true},
                                      {"id": 42, "model": "wedge.prt", "substitute": true},
                                      {"id": 43, "model": "wedge.prt", "unplaced": true}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(nodes, ElementsAre("40 WEDGE > wedge.prt, hidden", "43 WEDGE"));
  EXPECT_THAT(triangles, ElementsAre("40 none (0 0 0) (10000 0 0) (0 20000 0)"));
}

TEST_F(Convert, TakesColoursFromFacePartAndComponent) {
  model("post.prt", R"({"colour": [0, 0, 1], "points": [[0, 0, 0], [1, 0, 0], [0, 1, 0], [0, 0, 1]],
    "features": [{"id": 5, "type": 917}],
    "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]},
              {"id": 12, "feature": 5, "corners": [0, 2, 3], "colour": [1, 0, 0]}]})");
  model("top.asm", R"({"units": "m", "components": [
    {"id": 40, "model": "post.prt"}, {"id": 41, "model": "post.prt", "colour": [0, 1, 0]}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(overrides, ElementsAre("41 green"));
  int red = 0, blue = 0;
  for (const std::string& text : triangles) {
    red += text.find(" red ") != std::string::npos;
    blue += text.find(" blue ") != std::string::npos;
  }
  EXPECT_EQ(red, 2);
  EXPECT_EQ(blue, 2);
}

TEST_F(Convert, NamesWhatFailsAndGoesOnWithTheNextJob) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt", "at": [0, 0, 5]}]})");
  const struct {
    const char* function;
    int status;
    int failures;
    const char* message;
  } cases[] = {
      {"ZemMdlnameRetrieve", -4, 1, "Failure to retrieve TOP.ASM name top (err = -4)"},
      {"ZemUnitInit", -1, 1, "call to ZemUnitInit failed"},
      {"ZemSolidSurfaceVisit", -1, 1, "ZemSolidSurfaceVisit returned a general error"},
      {"ZemSurfaceTessellationGet", -1, 1, "tessellated form for face 11"},
      {"ZemTessellationNormalsGet", -1, 1, "tessellated form for face 11"},
      {"ZemSolidFeatVisit", -1, 1, "dtarnFileConvertAssemblyComponent returned a general error"},
      {"ZemAsmcomppathTrfGet", -1, 1, "transformation info for component id[40] err[-1]"},
      {"ZemFeatureTypeGet", -1, 1, "ZemFeatureTypeGet failed"},
      // These have a good answer of their own.
      {"ZemSolidOutlineGet", -1, 0, "ZemSolidOutlineGet failed"},
      {"ZemFeatureStatusGet", -1, 0, "ZemFeatureStatusGet failed"},
      {"ZemViewNameToView", -1, 0, "Failed to get the DEFAULT View"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.function);
    fail(c.function, c.status);
    EXPECT_EQ(convert("top.asm"), c.failures) << messages_;
    EXPECT_THAT(messages_, HasSubstr(c.message));
    TearDown();
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(triangles, ElementsAre("40 none (0 0 5000) (10000 0 5000) (0 20000 5000)"));
  }
}

TEST_F(Convert, AsksAgainForAModelThatWasntThere) {
  model("wedge.prt", kWedge);
  recipe("adapter/retryOnRetrieveError=2\n");
  const struct {
    std::vector<int> answers;
    int failures;
  } cases[] = {{{-4, -1, 0}, 0}, {{-4, -4, -4}, 1}, {{-15, 0}, 1}};
  for (const auto& c : cases) {
    host::Function* retrieve = host::findFunction("ZemMdlnameRetrieve");
    retrieve->calls = 0;
    retrieve->answers = c.answers;
    EXPECT_EQ(convert("wedge.prt"), c.failures) << messages_;
    retrieve->answers = {};
  }
}

TEST_F(Convert, NamesAComponentWhoseFileIsMissing) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "lid.prt", "loaded": false},
                                      {"id": 41, "model": "wedge.prt"}]})");
  EXPECT_EQ(convert("top.asm"), 1);
  EXPECT_THAT(messages_, HasSubstr("The file of component LID.PRT wasn't found: lid.prt"));
}

TEST_F(Convert, StopsWherePathsEnd) {
  model("a26.prt", kWedge);
  for (int i = 25; i >= 0; i--) {
    const std::string child = "a" + std::to_string(i + 1) + (i == 25 ? ".prt" : ".asm");
    model("a" + std::to_string(i) + ".asm",
          "{\"components\": [{\"id\": 40, \"model\": \"" + child + "\"}]}");
  }
  EXPECT_EQ(convert("a1.asm"), 0) << messages_;
  EXPECT_EQ(triangles.size(), 1u);
  EXPECT_EQ(convert("a0.asm"), 1);
  EXPECT_THAT(messages_, HasSubstr("Component 40 of "));
  EXPECT_THAT(messages_, HasSubstr("a25.asm lies more than 25 levels deep"));
}

TEST_F(Convert, RefusesWhatItCantConvertYet) {
  model("wedge.prt", kWedge);
  const struct {
    const char* setting;
    const char* message;
  } cases[] = {
      {"adapter/outputAnalytical=1", "Exact surfaces can't be converted yet (outputAnalytical)"},
      {"adapter/outputAuthorState=1", "Views and states can't be converted yet"},
      {"adapter/attrFlag/Parameter=1", "Parameters can't be converted yet (Parameter)"},
      {"adapter/convInvisibleLayer=0", "Layers can't be converted yet"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.setting);
    recipe(std::string(c.setting) + "\n");
    EXPECT_EQ(convert("wedge.prt"), 1);
    EXPECT_THAT(messages_, HasSubstr(c.message));
    EXPECT_THAT(triangles, IsEmpty());
  }
}

// A part under conversion, as its faces arrive.
struct PartJob {
  explicit PartJob(const fs::path& folder) {
    job = dtarnFileConvertInit(nullptr, (folder / "models/wedge.prt").c_str(), nullptr, nullptr,
                               nullptr, nullptr, (folder / "output").c_str());
    dvfFileSetUnitScale(job->file, 1);
    face = dvfAssemblyAddFaceWithLoops(job->file, job->model->node, nullptr, nullptr);
  }
  ~PartJob() { dtarnFileFree(job); }
  const dotTriangle* triangles() const {
    return dvfAssemblyGetFaceGroup(job->file, job->model->node, face)->triangles;
  }

  dtarnFile* job;
  dglFace* face;
};

TEST_F(Convert, LeavesOutTrianglesWhoseCornersDontExist) {
  model("wedge.prt", kWedge);
  const PartJob part(folder);
  ZemPoint3d points[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {NAN, 0, 0}};
  const ZemPoint3d normals[] = {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}, {0, 0, 1}};
  const ZemTriangle triangles[] = {{0, 1, 2}, {0, 1, 4}, {-1, 1, 2}, {0, 1, 3}, {INT32_MAX, 1, 2}};
  EXPECT_EQ(dtarnFileAddTriangleSet(part.job, part.face, 4, points, normals, nullptr, 5, triangles,
                                    DTARN_WINDING_REVERSE),
            4);
  const dotTriangle* kept = part.triangles();
  ASSERT_TRUE(kept);
  EXPECT_FALSE(kept->next);
  EXPECT_EQ(kept->corners[1]->coord->pos[1], 1);  // reversed: the third corner comes second
}

TEST_F(Convert, TurnsPlacedGeometryWithItsNormals) {
  model("wedge.prt", kWedge);
  const PartJob part(folder);
  ZemPoint3d points[] = {{1, 0, 0}, {2, 0, 0}, {1, 0, 1}};
  const ZemPoint3d normals[] = {{0, 1, 0}, {0, 1, 0}, {0, 1, 0}};
  const ZemTriangle triangles[] = {{0, 1, 2}};
  const double turn[16] = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 5, 1};
  std::copy(turn, turn + 16, part.job->model->placement);
  part.job->model->placed = true;
  EXPECT_EQ(dtarnFileAddTriangleSet(part.job, part.face, 3, points, normals, nullptr, 1, triangles,
                                    DTARN_WINDING_KEEP),
            0);
  const dotVertex* corner = part.triangles()->corners[0];
  EXPECT_THAT(corner->coord->pos, ElementsAre(0, 1, 5));
  EXPECT_THAT(corner->normal, ElementsAre(-1, 0, 0));
}

TEST_F(Convert, HidesAnItemWithAnyOfItsLayers) {
  model("wedge.prt", kWedge);
  recipe("adapter/attrFlag/Layer=1\n");
  const PartJob part(folder);
  for (const bool shown : {true, false}) {
    const uint8_t flags = shown;
    dtarnLayer layer = {dpgStringShare(shown ? "Frame" : "Tools"), flags,
                        dpgHashCreate(1543, dpgHashInt, dpgHashCompareInt)};
    dpgHashAdd(layer.items, dpgHashIntKey(dtarnLayerKey(ZEM_ITEM_FEATURE, 5)), layer.items);
    part.job->model->layers.push_back(layer);
  }
  EXPECT_FALSE(dtarnFileLayerAttrAddItem(part.job, nullptr, 5, ZEM_ITEM_FEATURE));
  const dpgAttrEntry* entry = dpgAttrListGetValue(&part.job->file->attributeLists[0], "Layer");
  ASSERT_TRUE(entry);
  EXPECT_EQ(entry->count, 2);
  EXPECT_TRUE(dtarnFileLayerAttrAddItem(part.job, nullptr, 5, ZEM_ITEM_SURFACE));
}

}  // namespace
