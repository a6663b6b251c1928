// For tests: converts small models with the stand-in host in this process. The file writers are
// replaced by functions that record what they receive.
//
//   class Quilts : public ConvertTest {};
//   TEST_F(Quilts, ...) {
//     model("plate.prt", R"({"points": ...})");
//     recipe("adapter/outputDatumQuilt=1\n");
//     EXPECT_EQ(convert("plate.prt"), 0) << messages_;
//     EXPECT_THAT(triangles, ElementsAre("..."));
//   }
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <map>
#include <new>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/job.h"
#include "converter/entry/start.h"
#include "driver/dvcon/settings.h"
#include "driver/dvcon/start.h"
#include "foundation/dpg/attributes.h"
#include "host/standin/functions.h"
#include "host/standin/session.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "platform/plat/test_folder.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/shapes/shape.h"

extern "C" std::remove_pointer_t<ZemInitialize> user_initialize_plus;

class ConvertTest : public testing::Test {
 protected:
  // A part that consists of one triangle.
  static constexpr char kWedge[] =
      R"({"units": "mm", "points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
          "features": [{"id": 5, "type": 917}],
          "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}]})";

  // The temporary folder with the models of the tests, and with the texts and recipes of the
  // plug-in.
  static inline const TestFolder folder;

  // Results of the last conversion.
  static inline std::vector<std::string> triangles;  // "40/7 red (x y z) (x y z) (x y z)", in um
  static inline std::vector<std::string> nodes;      // "40 WEDGE > wedge.prt"
  static inline std::vector<std::string> overrides;  // "42 red"
  static inline std::vector<std::string> colours;    // colours of components: "42 red"
  static inline std::vector<std::string> layers;     // of components: "42 TOOLS"
  std::string messages_;

  // Starts the plug-in once for all test suites.
  static void SetUpTestSuite() {
    static const bool isStarted = start();
    ASSERT_TRUE(isStarted);
  }
  ConvertTest() {
    recipe("");
    forget();
  }
  ~ConvertTest() override { repair(); }

  // Writes the recipe: the ordinary settings followed by `settings`.
  static void recipe(const std::string& settings) {
    folder.write("recipe/tarn2ks.ksr",
                 "file=tarn2ks-ksr\nver=5\nadapter/outputAssembly=1\nadapter/outputShape=1\n"
                 "adapter/outputSubComponent=1\nadapter/conversionMode=1\nadapter/chordHeight=1\n"
                 "adapter/failErrorList=11995 56099 56225 56401 56403 56404 56406 56407\n" +
                     settings);
  }
  static void model(const std::string& name, const std::string& text) {
    folder.write("models/" + name, text);
  }
  // Makes a host function fail with this status until repair() is called or the test ends.
  void fail(const char* function, int status) {
    host::Function* found = host::findFunction(function);
    found->answers = {status};
    found->answersAlways = true;
    broken_.push_back(found);
  }
  void repair() {
    for (host::Function* function : broken_) {
      function->answersAlways = false;
      function->answers = {};
    }
    broken_.clear();
  }

  // For tests of a lack of memory. If shapeNeedsTooMuch is true, memory runs out when the next
  // shape file is written. The other variable does the same for the next structure file.
  static inline bool shapeNeedsTooMuch = false;
  static inline bool structureNeedsTooMuch = false;

  // Converts a model and returns the number of failed jobs. Only so many `levels` of an assembly
  // are converted, or all with -1.
  int convert(const std::string& name, int levels = -1) {
    forget();
    dvconReset();
    std::string program = "tarn2ks", output = "-p" + folder.path + "output",
                depth = "-d" + std::to_string(levels), file = folder.path + "models/" + name;
    char* arguments[] = {program.data(), output.data(), depth.data(), file.data(), nullptr};
    testing::internal::CaptureStderr();
    testing::internal::CaptureStdout();
    const int failures = dvconMain(4, arguments, dtarnFileConvertStart, dtarnFileConvertComplete);
    messages_ = testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr();
    return failures;
  }

  // Returns the number of written shapes that contain triangles.
  static int shapeCount() {
    int count = 0;
    for (const auto& [node, list] : shapes) count += !list.empty();
    return count;
  }

  static std::string colourName(const dappAppearance* appearance) {
    if (!appearance) return "none";
    const float* c = appearance->material->diffuse;
    if (c[0] > 0.5f) return "red";
    if (c[1] > 0.5f) return "green";
    return c[2] > 0.5f ? "blue" : "black";
  }

  // A job whose part is loaded but not yet converted.
  struct PartJob {
    explicit PartJob(const std::string& text = kWedge) {
      model("part.prt", text);
      job = dtarnFileConvertInit(nullptr, (folder.path + "models/part.prt").c_str(), nullptr,
                                 nullptr, nullptr, nullptr, (folder.path + "output").c_str());
      dvfFileSetUnitScale(job->file, 1);
      EXPECT_EQ(ZemMdlnameRetrieve(u"part", ZEM_MDL_PART, &job->model->model), 0);
    }
    ~PartJob() {
      const ZemMdl model = job->model->model;
      dtarnFileFree(job);
      ZemMdlErase(model);
    }
    PartJob(const PartJob&) = delete;
    dtarnFile* operator->() const { return job; }

    dtarnFile* job;
  };

 private:
  struct Point {
    double x, y, z;
  };
  struct Triangle {
    Point corners[3];
    std::string colour;
  };
  static inline std::map<const dvfAssembly*, std::vector<Triangle>> shapes;

  static void forget() {
    shapes.clear();
    triangles.clear();
    nodes.clear();
    overrides.clear();
    colours.clear();
    layers.clear();
  }

  static bool start() {
    for (const char* name : {"text", "models", "output"}) {
      std::filesystem::create_directory(folder.path + name);
    }
    folder.write("text/resource/zem2ks_ribbonui.rbn", "");
    setenv("KSTEL_HOME", folder.path.c_str(), 1);
    host::session.directory = folder.path + "models/";
    const auto& table = host::functionTable();
    char16_t message[ZEM_MESSAGE_SIZE] = {};
    if (user_initialize_plus(0, nullptr, "36", "2019010", 0, message, folder.path.c_str(), u"", "",
                             1, 0, table.data(), static_cast<int>(table.size()), 6) != 0) {
      return false;
    }
    dvfWriters.edV2a = dvfWriters.edV3a = dvfWriters.edV3d = noteStructure;
    dvfWriters.olV6 = dvfWriters.olV7 = dvfWriters.olV7a = dvfWriters.olV7b = noteShape;
    dvfWriters.olV8 = noteShape;
    return true;
  }

  static int noteShape(dvfFile*, dvfAssembly* node) {
    if (std::exchange(shapeNeedsTooMuch, false)) throw std::bad_alloc();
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

  static Point place(const Point& p, const std::vector<const double*>& matrices) {
    Point r = p;
    for (const double* m : matrices) {
      r = {r.x * m[0] + r.y * m[4] + r.z * m[8] + m[12],
           r.x * m[1] + r.y * m[5] + r.z * m[9] + m[13],
           r.x * m[2] + r.y * m[6] + r.z * m[10] + m[14]};
    }
    return r;
  }

  // Records the triangles of a structure node and of everything below it. `matrices` are the
  // transforms of the nodes above it, beginning with the nearest.
  static void noteNode(const dvfAssembly* node, const std::string& path,
                       std::vector<const double*> matrices) {
    matrices.insert(matrices.begin(), node->transform);
    for (const dvfAssembly* part : {node, static_cast<const dvfAssembly*>(node->instanceOf)}) {
      if (!part) continue;
      for (const Triangle& triangle : shapes[part]) {
        std::string text = path + " " + triangle.colour;
        for (const Point& corner : triangle.corners) {
          const Point p = place(corner, matrices);
          text += " (" + std::to_string(lround(p.x * 1e6)) + " " +
                  std::to_string(lround(p.y * 1e6)) + " " + std::to_string(lround(p.z * 1e6)) + ")";
        }
        triangles.push_back(text);
      }
      for (const auto* o = dvfAssemblyDetailsGet(part).componentOverrides; o; o = o->next) {
        overrides.push_back(std::string(o->path) + " " + colourName(o->appearance));
      }
      for (const dvfAssembly* child = part->firstChild; child; child = child->nextSibling) {
        const std::string childPath =
            (path.empty() ? "" : path + "/") + (child->id ? child->id : child->name);
        nodes.push_back(childPath + " " + child->name +
                        (child->instanceOf ? std::string(" > ") + child->instanceOf->name : "") +
                        (child->displayFlags == 3 ? ", hidden" : ""));
        if (const dpgAttrEntry* layer = dpgAttrListGetValue(&child->attributes, "Layer")) {
          layers.push_back(childPath + " " + layer->values[0]);
        }
        if (child->appearance) colours.push_back(childPath + " " + colourName(child->appearance));
        noteNode(child, childPath, matrices);
      }
    }
  }

  static int noteStructure(dvfFile* file) {
    if (std::exchange(structureNeedsTooMuch, false)) throw std::bad_alloc();
    noteNode(file->top, "", {});
    const std::string path = dvfFileOutputPath(file, file->outputName, "kss");
    std::ofstream(dvfFileStartOutput(file, DVF_OUTPUT_FILE_STRUCTURE, path)) << "noted";
    return 1;
  }

  std::vector<host::Function*> broken_;
};
