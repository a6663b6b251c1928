// For tests: gives access to the converted annotations, as the writer of shape files gets them.
//
//   class Tags : public AnnotationTest {};
//   TEST_F(Tags, ...) {
//     model("plate.prt", R"({..., "tags": [{"id": 2, ...}]})");
//     recipe(onlyKinds("convPlanarSDTag"));
//     ASSERT_EQ(convert("plate.prt"), 0) << messages_;
//     EXPECT_EQ(find("T2").texts[0].text, "...");
//   }
#pragma once

#include <array>
#include <string>
#include <utility>
#include <vector>

#include "converter/entry/units.h"
#include "converter/models/passes.h"
#include "converter/models/test_convert.h"
#include "foundation/dpg/value.h"
#include "mesh/dot/primitive.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape_walk.h"

constexpr double kRounding = 1e-7;  // metres: of single precision at the size of the models here

MATCHER_P3(IsAt, x, y, z,
           "is at " +
               testing::PrintToString(std::array<double, 3>{double(x), double(y), double(z)})) {
  return std::fabs(arg[0] - x) < kRounding && std::fabs(arg[1] - y) < kRounding &&
         std::fabs(arg[2] - z) < kRounding;
}

class AnnotationTest : public ConvertTest {
 protected:
  using Place = std::array<double, 3>;  // in metres, in the coordinates of the top assembly

  struct Annotation {
    std::string path;  // of the component, "40/7"; "" at the top
    std::string id, name, text;
    uint32_t type, drawType, kind;  // of dvfMarkupKind
    Place point;
    struct Text {
      std::string text;
      Place point, along, up;  // `along`, `up`: as long as a character is high
      double height, angle;
      uint32_t anchor;
    };
    std::vector<Text> texts;       // records, oldest first
    std::vector<Text> drawnTexts;  // texts in meshes; `along` and `up` are as long as a character
    struct Leader {
      std::vector<Place> points;
      int arrow;
      std::string path, id;
    };
    std::vector<Leader> leaders;
    std::vector<std::pair<Place, Place>> lines;  // of all levels
    std::vector<std::array<Place, 3>> triangles;
    std::vector<std::string> references;  // "/40/7 A11,A12"
    std::map<std::string, std::vector<std::string>> attributes;
    std::map<std::string, std::string> properties;  // numbers with six decimals
  };

  // The annotations that the last conversion has written.
  static inline std::vector<Annotation> annotations;

  AnnotationTest()
      : shapeWriter_(std::exchange(dvfWriters.olV9, noteAnnotations)),
        structureWriter_(std::exchange(dvfWriters.edV3d, placeAnnotations)) {
    structureWriter = structureWriter_;
  }
  ~AnnotationTest() override {
    dvfWriters.olV9 = shapeWriter_;
    dvfWriters.edV3d = structureWriter_;
  }

  // Returns the lines of a recipe that asks for these kinds of annotations, such as "convPlanarNote
  // convFloatNote", and for no others.
  static std::string onlyKinds(const std::string& kinds) {
    std::string settings =
        "adapter/outputAnnotPlanar=1\nadapter/outputAnnotFloat=1\nadapter/outputAnnotScreen=1\n";
    for (const char* key :
         {"convPlanarGTol", "convPlanarNote", "convPlanarSurfFin", "convPlanarRefDim",
          "convPlanarDrvnDim", "convPlanarSymbol", "convPlanarSDTag", "convPlanarSDTarget",
          "convFloatGTol", "convFloatNote", "convFloatSurfFin", "convFloatRefDim",
          "convFloatDrvnDim", "convScreenNote", "convScreenSurfFin", "convScreenSymbol"}) {
      const bool isWanted =
          (" " + kinds + " ").find(std::string(" ") + key + " ") != std::string::npos;
      settings += std::string("adapter/") + key + (isWanted ? "=1\n" : "=0\n");
    }
    return settings;
  }

  int convert(const std::string& name) {
    annotations.clear();
    written.clear();
    return ConvertTest::convert(name);
  }

  // Converts a single annotation of a part with the function `convert`, and returns the result.
  // `text` describes the part in JSON; `type` and `id` select the annotation in it. The texts of
  // the result are always characters, because they only become lines when a file is written.
  static Annotation convertAlone(const std::string& text, ZemItemAction convert, int type, int id) {
    const PartJob part(text);
    dtarnModel* model = part->model;
    EXPECT_EQ(dtarnUnitFactorGet(model->model, ZEM_UNIT_LENGTH, &model->unitScale, nullptr), 0);
    dvfFileSetUnitScale(part->file, model->unitScale);
    dtarnModelReadTextHeight(part.job);
    model->node = dvfAssemblyCreate();
    const ZemModelitem item = {type, id, model->model};
    EXPECT_EQ(convert(&item, 0, part.job), 0);
    Annotation found = {};
    if (model->node->shape) {
      dvfForEachContainer(model->node->shape, [&](const dvfContainer* container) {
        if (container->annotations) found = look(container->annotations);
      });
    }
    dvfAssemblyDelete(std::exchange(model->node, nullptr));
    return found;
  }

  // Returns the first annotation with this id in a component. `path` are the ids that lead to the
  // component, such as "40/7", or "" for the converted model itself. The test fails if there is no
  // such annotation.
  static const Annotation& find(const std::string& id, const std::string& path = "") {
    static const Annotation none = {};
    for (const Annotation& annotation : annotations) {
      if (annotation.id == id && annotation.path == path) return annotation;
    }
    ADD_FAILURE() << "There is no " << id << " in " << path;
    return none;
  }

  static std::vector<std::string> ids() {
    std::vector<std::string> all;
    for (const Annotation& annotation : annotations) all.push_back(annotation.id);
    return all;
  }

  // Checks that a failure of the host spoils one annotation at most. `whole` is a model with two
  // annotations of the same kind; `without` is the same model without them. The test converts
  // `whole` many times. Each time it lets another host function fail, of those that only `whole`
  // needs. The second annotation, `id`, must not change, and everything that the host hands out
  // must be freed.
  void failEachFunction(const std::string& without, const std::string& whole,
                        const std::string& id) {
    const auto callsFor = [this](const std::string& text) {
      model("part.prt", text);
      std::map<std::string, int> calls = countCalls();
      EXPECT_EQ(convert("part.prt"), 0) << messages_;
      for (const auto& [name, count] : countCalls()) calls[name] = count - calls[name];
      return calls;
    };
    const std::map<std::string, int> before = callsFor(without);
    const std::map<std::string, int> calls = callsFor(whole);
    const Annotation expected = find(id);
    const size_t count = annotations.size();
    int failed = 0;
    for (const auto& [name, needed] : calls) {
      const bool givesBack = name.ends_with("Free") || name.ends_with("Release");
      if (needed == 0 || before.at(name) > 0 || givesBack || name.ends_with("Visit")) continue;
      SCOPED_TRACE(name);
      failed++;
      host::Function* function = host::findFunction(name);
      function->answers.assign(function->calls, 0);
      function->answers.push_back(ZEM_TK_GENERAL_ERROR);
      EXPECT_EQ(convert("part.prt"), 0) << messages_;
      function->answers.clear();

      const Annotation& other = find(id);
      EXPECT_EQ(other.point, expected.point);
      EXPECT_EQ(other.lines, expected.lines);
      EXPECT_EQ(other.references, expected.references);
      EXPECT_EQ(other.texts.size(), expected.texts.size());
      EXPECT_EQ(other.drawnTexts.size(), expected.drawnTexts.size());
      // If an annotation is missing, a warning must have been printed.
      if (annotations.size() < count) { EXPECT_THAT(messages_, testing::HasSubstr("Warning")); }
      for (const auto& [maker, unused] : calls) {
        EXPECT_EQ(host::findFunction(maker)->held, 0) << maker;
      }
    }
    EXPECT_GT(failed, 5);
  }

 private:
  static std::map<std::string, int> countCalls() {
    std::map<std::string, int> calls;
    for (const HostFunctionEntry& entry : host::functionTable()) {
      const std::string name = entry.name;
      if (!name.ends_with("_v")) continue;
      const host::Function* function = host::findFunction(name.substr(0, name.size() - 2));
      calls[function->name] = function->calls;
    }
    return calls;
  }

  static inline std::map<const dvfAssembly*, std::vector<Annotation>> written;
  static inline dvfFinishStep structureWriter;

  template <class T>
  static Place placeOf(const T* point) {
    return {double{point[0]}, double{point[1]}, double{point[2]}};
  }

  static void noteMeshes(const dvfMarkup* markup, Annotation* annotation) {
    if (!markup->lodSet) return;
    for (const dotLod* lod = markup->lodSet->lods; lod; lod = lod->next) {
      for (const dotGroup* group = lod->groups; group; group = group->next) {
        for (const dotLine* line = group->lines; line; line = line->next) {
          annotation->lines.emplace_back(placeOf(line->ends[0]->coord->pos),
                                         placeOf(line->ends[1]->coord->pos));
        }
        for (const dotTriangle* t = group->triangles; t; t = t->next) {
          annotation->triangles.push_back({placeOf(t->corners[0]->coord->pos),
                                           placeOf(t->corners[1]->coord->pos),
                                           placeOf(t->corners[2]->coord->pos)});
        }
        for (const dotText* text = group->texts; text; text = text->next) {
          annotation->drawnTexts.insert(annotation->drawnTexts.begin(),
                                        {text->text, placeOf(text->vertex->coord->pos),
                                         placeOf(text->axis1), placeOf(text->axis2), 0, 0, 0});
        }
      }
    }
  }

  static std::string textOf(const dpgValue* value) {
    switch (value->type) {
      case DPG_VALUE_STRING:
        return value->string;
      case DPG_VALUE_DOUBLE:
        return std::to_string(value->float64);
      case DPG_VALUE_BYTE:
        return std::to_string(value->byte);
      case DPG_VALUE_INTEGER:
        return std::to_string(value->integer);
      case DPG_VALUE_BOOLEAN:
        return value->boolean ? "true" : "false";
      default:
        return "?";
    }
  }

  static Annotation look(const dvfMarkup* markup) {
    const auto shown = [](const char* text) { return std::string(text ? text : ""); };
    Annotation a = {};
    a.id = shown(dpgAttrListGetId(&markup->attributes));
    a.name = shown(dpgAttrListGetName(&markup->attributes));
    a.kind = markup->kind;
    a.type = markup->kind & DVF_MARKUP_TYPE;
    a.drawType = dvfMarkupDrawType(markup);
    a.point = placeOf(markup->point);
    if (a.drawType == DVF_MARKUP_FLOATING) {
      a.text = shown(markup->name);
    } else {
      noteMeshes(markup, &a);
    }
    for (const dvfMarkupText* t = markup->texts; t; t = t->next) {
      a.texts.insert(a.texts.begin(), {shown(t->string), placeOf(t->point), placeOf(t->axisX),
                                       placeOf(t->axisY), t->height, t->rotation, t->anchor});
    }
    for (int32_t i = 0; i < markup->leaderCount; i++) {
      const dvfMarkupLeader& leader = markup->leaders[i];
      Annotation::Leader& copy = a.leaders.emplace_back(
          Annotation::Leader{{}, leader.startArrow, shown(leader.path), shown(leader.id)});
      for (int32_t k = 0; k < leader.pointCount; k++)
        copy.points.push_back(placeOf(leader.points[k]));
    }
    for (const dvfMarkupReference* r = markup->references; r; r = r->next) {
      a.references.insert(a.references.begin(), shown(r->path) + " " + dvfMarkupReferenceGetIds(r));
    }
    for (int32_t i = 0; i < markup->attributes.count; i++) {
      const dpgAttrEntry* entry = markup->attributes.entries[i];
      a.attributes[entry->key->name].assign(entry->values, entry->values + entry->count);
    }
    for (const dpgValueNode* p = markup->properties; p; p = p->next) {
      a.properties[p->name] = textOf(p->value);
    }
    return a;
  }

  static int noteAnnotations(dvfFile*, dvfAssembly* node) {
    dvfForEachContainer(node->shape, [=](const dvfContainer* container) {
      for (const dvfMarkup* markup = container->annotations; markup; markup = markup->next) {
        written[node].push_back(look(markup));
      }
    });
    return 0;
  }

  // ---- From a part to the top assembly

  using Matrices = std::vector<const double*>;  // the nearest assembly first

  static void place(Place* point, const Matrices& matrices, bool isDirection = false) {
    for (const double* m : matrices) {
      Place moved;
      for (int i = 0; i < 3; i++) {
        moved[i] = (*point)[0] * m[i] + (*point)[1] * m[4 + i] + (*point)[2] * m[8 + i] +
                   (isDirection ? 0 : m[12 + i]);
      }
      *point = moved;
    }
  }

  static Annotation placed(Annotation a, const std::string& path, const Matrices& matrices) {
    a.path = path;
    if (a.drawType == DVF_MARKUP_SCREEN) return a;
    place(&a.point, matrices);
    for (auto* texts : {&a.texts, &a.drawnTexts}) {
      for (auto& text : *texts) {
        place(&text.point, matrices);
        place(&text.along, matrices, true);
        place(&text.up, matrices, true);
      }
    }
    for (auto& leader : a.leaders) {
      for (Place& point : leader.points) place(&point, matrices);
    }
    for (auto& [from, to] : a.lines) {
      place(&from, matrices);
      place(&to, matrices);
    }
    for (auto& triangle : a.triangles) {
      for (Place& corner : triangle) place(&corner, matrices);
    }
    return a;
  }

  static void placeNode(const dvfAssembly* node, const std::string& path, Matrices matrices) {
    matrices.insert(matrices.begin(), node->transform);
    for (const dvfAssembly* part : {node, static_cast<const dvfAssembly*>(node->instanceOf)}) {
      if (!part) continue;
      for (const Annotation& a : written[part]) annotations.push_back(placed(a, path, matrices));
      for (const dvfAssembly* child = part->firstChild; child; child = child->nextSibling) {
        placeNode(child, (path.empty() ? "" : path + "/") + (child->id ? child->id : child->name),
                  matrices);
      }
    }
  }

  static int placeAnnotations(dvfFile* file) {
    placeNode(file->top, "", {});
    return structureWriter(file);
  }

  dvfShapeWriter shapeWriter_;
  dvfFinishStep structureWriter_;
};
