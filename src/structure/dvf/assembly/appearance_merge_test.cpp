/*
 * Checks that no tested reference still leads to the merged table after dvfFileRepointAppearances.
 * The test gives a node references of many kinds to the red appearance `old`, whose `forward` is
 * `kept`, and then repoints them. It deletes the merged table before it compares, as a real merge
 * would. A missed reference keeps the address of `old` and differs from `kept`.
 */
#include "structure/dvf/assembly/appearance_merge.h"

#include <gtest/gtest.h>

#include "geometry/dgl/face.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/test_file.h"

// Once all references are updated, the merged table can be freed.
TEST(dvfAppearanceMerge, EveryReferenceLeavesTheMergedTable) {
  const float red[] = {1, 0, 0}, blue[] = {0, 0, 1};
  dvfTestFile file;
  // The blue appearance belongs to the remaining file from the start and serves as the
  // counterexample: references to it must not change.
  dappAppearance* own = dappFileGetColourAppearance(file->appearances, blue);
  dappAppearance* kept = dappFileGetColourAppearance(file->appearances, red);
  // Only the appearance table of the merged file is read, so its other fields can stay zero.
  dvfFile merged = {};
  merged.appearances = dappFileCreate();
  dappAppearance* old = dappFileGetColourAppearance(merged.appearances, red);
  // Sets by hand the link that the repointing follows and asserts.
  old->forward = kept;

  dvfAssembly* node = file.addNode(file->rootDefinition, "plate");
  node->appearance = old;
  dvfAssemblyDetailsMake(node)->defaultAppearance = old;
  dvfComponentOverride* component = dvfAssemblyAddComponentAppearance(node, old, 0, "3", nullptr);
  dvfFaceOverride* faces = dvfAssemblyAddFaceAppearance(node, old, "F1");

  // The walk over the states must step over this item instead of reading the states of a null
  // group.
  dvfStateItem* empty = dvfStateItemCreate();  // has no group yet
  dvfStateAddItem(node, empty);
  // Builds the full path to an appearance in a state: item, group, state, key, and a node with id
  // 40 that gets the record.
  dvfStateItem* item = dvfStateItemCreate();
  item->group = dvfStateGroupCreate();
  dvfStateAddItem(node, item);
  dvfState* shot = dvfStateCreate();
  dvfStateListAppend(item->group, shot);
  dvfState* key = dvfStateFindKey(shot, 0, 0, true);
  dvfStateNode* entry = dvfStateFindChildById(dvfStateFindByName(key, nullptr, true), 40, true);
  dvfAppearanceState* painted = dvfAppearanceStateCreate();
  painted->appearance = old;
  dvfStateNodeAddAppearance(entry, painted);

  // Records that are added get the appearance of the context.
  file->context.appearance = old;
  const double origin[3] = {}, x[3] = {1, 0, 0}, y[3] = {0, 1, 0};
  dvfAssemblyAddPoint(file.get(), node, dvfPointCreate(origin));
  dvfAssemblyAddDatumAxis(file.get(), node, dvfDatumAxisCreate(origin, x, false));
  dvfAssemblyAddDatumCsys(file.get(), node, dvfDatumCsysCreate(origin, x, y, nullptr, false));
  dotGroup* mesh = dvfAssemblyGetCurrentMeshGroup(file.get(), node);
  dvfCurveArray* curves = dvfAssemblyGetCurveArray(file.get(), node);
  dvfMarkup* markup = dvfMarkupCreatePlanar(node->shape);
  const double line[2][3] = {{0, 0, 0}, {1, 0, 0}};
  // Sets both appearances of the first leader, as they are repointed separately.
  dvfMarkupAddLeader(markup, 0, 0, old, 2, line)->secondAppearance = old;
  // The second leader uses `own`, so one markup holds a reference that must change and one that
  // must stay.
  dvfMarkupAddLeader(markup, 0, 0, own, 2, line);
  dvfMarkupAddText(markup, dvfMarkupTextCreate());
  markup->texts->appearance = old;
  dvfAssemblyAddAnnotation(file.get(), node, markup);

  dvfFileRepointAppearances(file.get(), &merged);
  // From here on `old` points to freed memory. The checks below compare addresses and don't read
  // through it.
  dappFileDelete(merged.appearances);

  // The records added above are expected in the first container of the first LOD of the first
  // body.
  const dvfContainer* container = node->shape->bodies->lods->containers;
  const struct {
    const char* name;
    // The pointers are copied into this list, so it must be filled after the repointing.
    const dappAppearance* appearance;
  } references[] = {
      {"node", node->appearance},
      {"default", dvfAssemblyDetailsGet(node).defaultAppearance},
      {"component override", component->appearance},
      {"face override", faces->appearance},
      {"entry of a state", painted->appearance},
      {"context", file->context.appearance},
      {"point", container->points->appearance},
      {"axis", container->datumAxes->appearance},
      {"coordinate system", container->datumCsyses->appearance},
      {"face", container->faces->appearance},
      {"mesh", mesh->appearance},
      {"curves", curves->appearance},
      {"leader", markup->leaders[0].appearance},
      {"projection line", markup->leaders[0].secondAppearance},
      {"text", markup->texts->appearance},
  };
  // EXPECT_EQ goes on after a failure, so one run names every kind of reference that was missed.
  for (const auto& reference : references) {
    EXPECT_EQ(reference.appearance, kept) << reference.name;
  }
  EXPECT_EQ(markup->leaders[1].appearance, own);
  // Repeats the call that created the override, with `kept` in place of `old`. It must return the
  // existing override and not add a second one, which checks that the search for overrides follows
  // the repointing.
  EXPECT_EQ(dvfAssemblyAddComponentAppearance(node, kept, 0, "3", nullptr), component)
      << "the override is found by its new appearance";
}
