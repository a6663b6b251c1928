// Measures the product structure with generated products of growing size. Time and memory should be
// proportional to the size of the product, so "items_per_second" and "bytes" (for each item) should
// be almost the same in all rows of a benchmark.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "foundation/dpg/pool.h"
#include "foundation/dpg/string_table.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/ms_curve.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/feature.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/source.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/test_file.h"
#include "writers/kss/writer.h"

namespace {

// Returns the number of bytes in use on the heap, including those that the pools have taken from
// it.
int64_t heapInUse() {
  const struct mallinfo2 info = mallinfo2();
  return static_cast<int64_t>(info.uordblks + info.hblkhd);
}

void count(benchmark::State& state, int64_t items) {
  state.SetItemsProcessed(state.iterations() * items);
}

// ---- States: an entry for each component of a flat assembly

dvfState* stateOf(int64_t components) {
  dvfState* state = dvfStateCreate();
  dvfStateNode* root = dvfStateFindByName(state, nullptr, true);
  for (int32_t id = 0; id < components; id++) {
    dvfStateFindChildById(root, 40 + id, true)->flags |= DVF_STATE_NODE_SELF_SET;
  }
  return state;
}

void stateEntries(benchmark::State& state) {
  dpgPurge();
  const int64_t before = heapInUse();
  dvfState* first = stateOf(state.range(0));
  state.counters["bytes"] =
      static_cast<double>(heapInUse() - before) / static_cast<double>(state.range(0));
  dvfStateDelete(first);
  for (auto _ : state) dvfStateDelete(stateOf(state.range(0)));
  count(state, state.range(0));
}
BENCHMARK(stateEntries)->Name("state entries/made")->Arg(1000)->Arg(10000)->Arg(100000);

// Measures copying an author state, a saved view of the product, into an empty one. The state has
// an entry for each component. Each entry is searched by its name in the new state, and created
// there.
void stateEntriesByName(benchmark::State& state) {
  dvfState* source = stateOf(state.range(0));
  for (auto _ : state) {
    dvfState* target = dvfStateCreate();
    dvfStateNode* root = dvfStateFindByName(target, nullptr, true);
    char name[DVF_STATE_ID_SIZE];
    for (dvfStateNode* node = source->nodes.first->children.first; node; node = node->next) {
      dvfStateFindChild(root, dvfStateNodeGetName(node, name), true)->flags |= node->flags;
    }
    dvfStateDelete(target);
  }
  dvfStateDelete(source);
  count(state, state.range(0));
}
BENCHMARK(stateEntriesByName)->Name("state entries/merged")->Arg(1000)->Arg(10000)->Arg(100000);

// Measures renaming the entries of an author state, a saved view of the product with an entry for
// each component. Each entry gets the name of the next one.
void stateEntriesRenamed(benchmark::State& state) {
  dvfState* source = stateOf(state.range(0));
  char name[DVF_STATE_ID_SIZE];
  for (auto _ : state) {
    for (dvfStateNode* node = source->nodes.first->children.first; node; node = node->next) {
      const dvfStateNode* next = node->next ? node->next : source->nodes.first->children.first;
      dvfStateNodeSetName(node, dvfStateNodeGetName(next, name));
      benchmark::DoNotOptimize(dvfStateFindChild(source->nodes.first, name, false));
    }
  }
  dvfStateDelete(source);
  count(state, state.range(0));
}
BENCHMARK(stateEntriesRenamed)->Name("state entries/renamed")->Arg(1000)->Arg(10000)->Arg(100000);

// ---- Long lists: each record is added to the same node and, if it has a name, searched by it

void addRecords(benchmark::State& state,
                void (*add)(dvfFile* file, dvfAssembly* node, int number)) {
  for (auto _ : state) {
    dvfTestFile file;
    dvfAssembly* node = file.addNode(file->rootDefinition, "part");
    for (int i = 0; i < state.range(0); i++) add(file.get(), node, i);
  }
  count(state, state.range(0));
}

void addFeature(dvfFile*, dvfAssembly* node, int) {
  if (!node->shape) dvfAssemblyCreateShape(node);
  dvfContainerAddFeature(node->shape, dvfFeatureCreate());
}

void addPoint(dvfFile* file, dvfAssembly* node, int number) {
  const double point[3] = {static_cast<double>(number), 0, 0};
  dvfAssemblyAddPoint(file, node, dvfPointCreate(point));
}

void addAnnotation(dvfFile* file, dvfAssembly* node, int number) {
  const std::string id = "N" + std::to_string(number);
  dvfMarkup* annotation = dvfAnnotationCreate();
  dpgAttrListSetId(&annotation->attributes, id.c_str());
  dvfAssemblyAddAnnotation(file, node, annotation);
  if (dvfAssemblyFindAnnotationById(node, id.c_str()) != annotation) abort();
}

// Adds a curve to the part. Each curve gets another feature id, `number`, because the part keeps a
// separate array of curves for each feature.
void addCurve(dvfFile* file, dvfAssembly* node, int number) {
  const dpgAttrKey* key = dpgAttrKeyFromName("Feature_Id", true);
  dpgAttrListSetValue(&file->attributeLists[DVF_ATTRIBUTES_ITEM], key,
                      dpgStringShare(std::to_string(number).c_str()));
  const double point[3] = {0, 0, 0}, direction[3] = {1, 0, 0};
  dvfAssemblyAddCurve(file, node, dglMSCurveCreate(dglCurveCreateLine(point, direction)));
}

void addCable(dvfFile*, dvfAssembly* node, int number) {
  dvfAssemblyFindOrCreatePath(node, ("CABLE_" + std::to_string(number)).c_str());
}

// Adds an attribute for the weld `number` to the group of attributes that all welds share.
void addAttribute(dvfFile* file, dvfAssembly* node, int number) {
  dvfAttributeGroup* group = dvfAssemblyFindAttributeGroup(node, "Weld Parameters");
  dvfAttributeGroupAddValue(file, group, ("Weld_" + std::to_string(number)).c_str(), "1");
  dvfAssemblyAddAttributeGroup(node, group);
}

BENCHMARK_CAPTURE(addRecords, features, addFeature)->Arg(1000)->Arg(100000);
BENCHMARK_CAPTURE(addRecords, points, addPoint)->Arg(1000)->Arg(100000);
BENCHMARK_CAPTURE(addRecords, annotations, addAnnotation)->Arg(1000)->Arg(100000);
BENCHMARK_CAPTURE(addRecords, curves, addCurve)->Arg(1000)->Arg(100000);
BENCHMARK_CAPTURE(addRecords, cables, addCable)->Arg(1000)->Arg(100000);
BENCHMARK_CAPTURE(addRecords, attributes, addAttribute)->Arg(1000)->Arg(100000);

// Measures an annotation that refers to many faces of one component.
void references(benchmark::State& state) {
  for (auto _ : state) {
    dvfMarkup* annotation = dvfAnnotationCreate();
    for (int64_t i = 0; i < state.range(0); i++) {
      dvfAnnotationAddReference(annotation, "/3/17", ("A" + std::to_string(i)).c_str(), false);
    }
    dvfMarkupDelete(annotation);
  }
  count(state, state.range(0));
}
BENCHMARK(references)->Arg(1000)->Arg(100000);

// ---- Parts whose cables have their own nodes: measures the memory that remains after writing

void writtenParts(benchmark::State& state) {
  for (auto _ : state) {
    dvfTestFile file;
    file->outputFlags |= DVF_OUTPUT_TESSELLATION;
    dvfFileAddShapeWriter(file.get(), [](dvfFile*, dvfAssembly*) { return 0; });
    const int64_t before = heapInUse();
    for (int64_t i = 0; i < state.range(0); i++) {
      dvfAssembly* part = file.addNode(file->rootDefinition, "part");
      for (int number = 0; number < 10; number++) {
        addCable(file.get(), part, number);
        for (int edge = 1; edge < 1000; edge++) file.addTriangle(part->lastChild, edge, edge);
      }
      dvfFileWriteAssemblyShapes(file.get(), part);
    }
    state.counters["bytes"] =
        static_cast<double>(heapInUse() - before) / static_cast<double>(state.range(0));
  }
  count(state, state.range(0));
}
BENCHMARK(writtenParts)->Arg(10)->Arg(100);

// ---- The structure file: 10,000 instances, and attribute groups with different names

void groupNames(benchmark::State& state) {
  dvfTestFile file;
  dvfAssembly* bolt = dvfAssemblyReferenceLibrary(file.get(), nullptr, DVF_SOURCE_MODEL, "bolt.prt",
                                                  nullptr, nullptr, nullptr, nullptr);
  for (int i = 0; i < 10000; i++) file.addNode(file->rootDefinition, "BOLT")->instanceOf = bolt;
  for (int64_t i = 0; i < state.range(0); i++) {
    dvfAttributeGroup* group = dvfAttributeGroupCreate();
    dvfAttributeGroupSetName(group, ("Weld_" + std::to_string(i)).c_str());
    dvfAttributeGroupAddValue(file.get(), group, "Type", "Fillet");
    dvfAssemblyAddAttributeGroup(file->rootDefinition, group);
  }
  for (auto _ : state) {
    if (dvfEd2Write(file.get(), 8) != 1) state.SkipWithError("not written");
  }
  count(state, 10000 + state.range(0));
}
BENCHMARK(groupNames)->Name("structure file/group names")->Arg(10)->Arg(100)->Arg(1000);

}  // namespace
