// For tests: records everything except faces that a complete conversion passes to the file writers.
#pragma once

#include "converter/models/test_convert.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/feature.h"
#include "structure/dvf/shapes/shape_walk.h"

// A part that is a block of 40 by 30 by 10 mm.
inline constexpr char kBlock[] =
    R"("features": [{"id": 5, "type": 917, "name": "BODY"}],
       "solids": [{"id": 10, "feature": 5, "box": [40, 30, 10]}])";

// A recipe that asks for notes, and for no other annotations. It is needed because features are
// only written if annotations are converted.
inline constexpr char kNotes[] =
    "adapter/outputAnnotPlanar=1\nadapter/convPlanarGTol=0\nadapter/convPlanarSurfFin=0\n"
    "adapter/convPlanarRefDim=0\nadapter/convPlanarDrvnDim=0\nadapter/convPlanarSymbol=0\n"
    "adapter/convPlanarSDTag=0\nadapter/convPlanarSDTarget=0\n";

// Puts recording functions in place of three file writers for as long as a test lives. Shapes
// yield features, items, layers and masses, and the structure yields attribute groups. Each
// recorder then calls the function that ConvertTest had installed, so the results of that class
// are still filled. Everything is kept as text or copied values in static lists, because the
// recorders have no test object. convert() empties these lists first, so they describe one
// conversion.
class Content : public ConvertTest {
 protected:
  // Results of the last conversion.
  static inline std::vector<std::string> features;  // "F8 BOLTING", and below it "  F9"
  static inline std::vector<std::string> things;    // "A10", "X61 (20 15 0) (0 0 10) black", in mm
  // Hides the list of the same name in ConvertTest, which holds the layers of components. An entry
  // here has the form "A10: TOOLS PINS".
  static inline std::vector<std::string> layers;    // layers of each item that has some
  static inline std::vector<std::string> groups;    // "block.prt/TARN Parameters: CODE = P-17"
  // Nodes with equal names share an entry, and the last one written stays.
  static inline std::map<std::string, dvfMassProperties> masses;  // by node

  Content() {
    // The replaced writer goes into a static variable, since noteShape() is static and has to call
    // it.
    shapeWriter() = std::exchange(dvfWriters.olV8, noteShape);
    annotationWriter_ = std::exchange(dvfWriters.olV9, noteShape);
    structureWriter() = std::exchange(dvfWriters.edV3d, noteStructure);
  }
  // Without this, the next test would save noteShape() as the writer to call, and noteShape()
  // would then call itself without end.
  ~Content() override {
    dvfWriters.olV8 = shapeWriter();
    dvfWriters.olV9 = annotationWriter_;
    dvfWriters.edV3d = structureWriter();
  }

  int convert(const std::string& name) {
    for (auto* list : {&features, &things, &layers, &groups}) list->clear();
    masses.clear();
    return ConvertTest::convert(name);
  }

  // Joins the lines so that a test can compare or search the whole list at once. The last line
  // ends in a line break too.
  static std::string all(const std::vector<std::string>& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\n";
    return text;
  }

 private:
  static dvfShapeWriter& shapeWriter() {
    static dvfShapeWriter writer;
    return writer;
  }
  static dvfFinishStep& structureWriter() {
    static dvfFinishStep writer;
    return writer;
  }

  // A std::string must not be made from a null pointer, so a missing text becomes an empty one.
  static std::string shown(const char* text) { return text ? text : ""; }
  static std::string at(const double point[3]) {
    std::string text = " (";
    for (int i = 0; i < 3; i++) {
      // Metres become whole millimetres: (0.02, 0.015, 0) gives " (20 15 0)". Rounding hides tiny
      // differences in the calculation.
      text += (i ? " " : "") + std::to_string(lround(point[i] * 1000));
    }
    return text + ")";
  }

  // Returns " red" for the colour of datums and " green" for that of cosmetic curves, as the host's
  // colour map has them.
  static std::string colour(const dappAppearance* appearance) {
    if (!appearance) return "";
    return appearance->material->diffuse[0] > 0.5f ? " red" : " green";
  }

  static void noteFeature(const dvfFeature* feature, const std::string& indent) {
    // Siblings are handled by the loop and children by recursion, so a feature comes directly
    // before those below it.
    for (; feature; feature = feature->next) {
      const std::string name = shown(feature->name);
      std::string line = indent + feature->id + (name.empty() ? "" : " " + name);
      for (const char* key : {"ECAD_MCAD_CREATION_ID_STRING", "ECAD_MCAD_CREATION_ID_TOOL"}) {
        const dpgAttrEntry* entry = dpgAttrListGetValue(&feature->attributes, key);
        if (entry) line += std::string(" ") + key + "=" + entry->values[0];
      }
      features.push_back(line);
      noteFeature(feature->firstChild, indent + "  ");
    }
  }

  // Each item gets a line in `things`, but one in `layers` only if it has the attribute "Layer".
  static void note(const dpgAttrList& attributes, const std::string& rest) {
    const std::string id = shown(dpgAttrListGetId(&attributes));
    things.push_back(id + rest);
    const dpgAttrEntry* entry = dpgAttrListGetValue(&attributes, "Layer");
    if (!entry) return;
    std::string line = id + ":";
    for (int32_t i = 0; i < entry->count; i++) line += std::string(" ") + entry->values[i];
    layers.push_back(line);
  }

  static void noteContainer(const dvfContainer* container) {
    for (const dglFace* f = container->faces; f; f = f->next) {
      // Colours are recorded for datum faces only. Other faces show just their id.
      note(f->attributes, f->kind == DVF_FACE_DATUM ? colour(f->appearance) : "");
    }
    for (const dvfCurveArray* array = container->curveArrays; array; array = array->next) {
      for (int32_t i = 0; i < array->count; i++) {
        // The appearance belongs to the array, so its curves all show the same colour.
        note(array->curves[i]->attributes, colour(array->appearance));
      }
    }
    for (const dvfPoint* p = container->points; p; p = p->next) {
      note(p->attributes, at(p->point) + colour(p->appearance));
    }
    for (const dvfDatumAxis* a = container->datumAxes; a; a = a->next) {
      // The axis is scaled like a position, so its length matters: (0, 0, 0.01) becomes "(0 0
      // 10)".
      note(a->attributes, at(a->point) + at(a->axis) + colour(a->appearance));
    }
    for (const dvfDatumCsys* c = container->datumCsyses; c; c = c->next) {
      note(c->attributes, at(c->point) + colour(c->appearance));
    }
    for (const dvfMarkup* m = container->annotations; m; m = m->next) {
      note(m->attributes, at(m->point) + " " + shown(m->name));
    }
  }

  static int noteShape(dvfFile* file, dvfAssembly* node) {
    noteFeature(node->shape->features, "");
    dvfForEachContainer(node->shape, noteContainer);
    masses[node->name] = node->shape->massProperties;
    // The copy holds only a pointer to the name. Tests read `masses` after the conversion, when
    // the text may be gone.
    masses[node->name].materialName = nullptr;
    return shapeWriter()(file, node);
  }

  static void noteNode(const dvfAssembly* node) {
    for (const dvfAttributeGroup* group = node->attributeGroups; group; group = group->next) {
      for (int32_t i = 0; i < group->attributes.count; i++) {
        const dpgAttrEntry* entry = group->attributes.entries[i];
        groups.push_back(shown(node->name) + "/" + group->name + ": " + entry->key->name + " = " +
                         entry->values[0] + (entry->flags & DPG_ATTR_FLAGGED ? " *" : ""));
      }
    }
    // An instance is followed by the node it refers to, so a part that is used twice has its
    // groups listed twice.
    if (node->instanceOf) noteNode(node->instanceOf);
    for (const dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
      noteNode(child);
    }
  }

  static int noteStructure(dvfFile* file) {
    noteNode(file->top);
    return structureWriter()(file);
  }

  // Kept only to be restored. noteShape() passes both kinds of call to shapeWriter().
  dvfShapeWriter annotationWriter_;
};
