/*
 * Tests the tree of assembly nodes: moving, naming, finding, instantiating and deleting them, and
 * walking over them. Further tests cover the colours that a node gives to components, the rarely
 * used fields in its details, the codes of units and the bounding box. Nodes that are added to a
 * dvfTestFile aren't deleted by the tests, except where deletion itself is tested. A node created
 * without a file has to be deleted by its test.
 */
#include "structure/dvf/assembly/assembly.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "structure/dvf/assembly/alt_rep.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/key_frames.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/test_file.h"
#include "structure/dvf/units.h"

namespace {

// Returns the names of the children, such as "abc", and checks their links in both directions.
std::string childrenOf(const dvfAssembly* node) {
  // A broken chain gives a text that differs from every expected list, so a test fails with the
  // reason in its message. For a node without children the result is empty only if lastChild is
  // null too.
  std::string names;
  const dvfAssembly* previous = nullptr;
  for (const dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    if (child->previousSibling != previous || child->parent != node) return "broken links";
    names += child->name;
    previous = child;
  }
  return node->lastChild == previous ? names : "broken end";
}

dvfAssembly* addLibrary(dvfTestFile& file, const char* name) {
  dvfAssembly* library = dvfAssemblyCreate();
  dvfAssemblySetName(library, name);
  dvfFileLibraryPush(file.get(), library);
  return library;
}

}  // namespace

TEST(dvfAssembly, AChildLeavesItsPlaceForAnother) {
  dvfTestFile file;
  dvfAssembly* from = file.addNode(file->top, "from");
  dvfAssembly* to = file.addNode(file->top, "to");
  dvfAssembly* nodes[4];
  for (int i = 0; i < 4; i++) nodes[i] = file.addNode(from, std::string(1, 'a' + i).c_str());

  // Each move takes a different way through the links. Taking away the last child must set
  // lastChild of the old parent back to "c".
  dvfAssemblyAddChild(to, nodes[3]);  // the last one
  EXPECT_EQ(childrenOf(from), "abc");
  dvfAssemblyAddChild(to, nodes[1]);  // from the middle
  EXPECT_EQ(childrenOf(from), "ac");
  // The node is already in this chain, so it must be taken out before it is appended. The order
  // changes from "db" to "bd".
  dvfAssemblyAddChild(to, nodes[3]);  // to the end of its own chain
  EXPECT_EQ(childrenOf(to), "bd");
  dvfAssemblyDelete(nodes[0]);
  dvfAssemblyDelete(nodes[2]);
  EXPECT_EQ(childrenOf(from), "");
}

TEST(dvfAssembly, OnlyDefinitionsAndEmptyLibrariesAreInstantiated) {
  dvfTestFile file;
  dvfAssembly* node = file.addNode(file->top, "node");
  dvfAssembly* empty = addLibrary(file, "empty");
  dvfAssembly* full = addLibrary(file, "full");
  dvfAssembly* definition = file.addNode(full, "definition");
  dvfAssembly* inner = file.addNode(definition, "inner");

  EXPECT_EQ(dvfAssemblySetAssemblyInstance(node, definition), 0);
  EXPECT_EQ(definition->refCount, 1);
  // These are a library that has children, a node that isn't directly in a library, the top node
  // and null. The cast is needed because all elements of the list must have the same type.
  for (dvfAssembly* wrong : {full, inner, file->top, static_cast<dvfAssembly*>(nullptr)}) {
    EXPECT_EQ(dvfAssemblySetAssemblyInstance(node, wrong), -1);
    EXPECT_EQ(dpgErrorGetLastCode(), 11000);
    // A refused call leaves the earlier link in place.
    EXPECT_EQ(node->instanceOf, definition);
  }
  EXPECT_EQ(dvfAssemblySetAssemblyInstance(node, empty), 0);
  EXPECT_EQ(node->instanceOf, empty);
}

TEST(dvfAssembly, APathIsMadeOnce) {
  dvfTestFile file;
  dvfAssembly* end = dvfAssemblyFindOrCreatePath(file->top, "a/b/a");
  // The path has the name "a" twice, but each part is looked up only among the children of the
  // node before it. So this is a new node below "b" and not the first "a".
  EXPECT_STREQ(end->name, "a");
  EXPECT_EQ(dvfAssemblyFindOrCreatePath(file->top, "a/b"), end->parent);
  // An empty path has no steps and gives the start node.
  EXPECT_EQ(dvfAssemblyFindOrCreatePath(file->top, ""), file->top);
  EXPECT_EQ(childrenOf(file->top), "a");
}

TEST(dvfAssembly, ManyChildrenAreFoundByTheNamesTheyHaveNow) {
  dvfAssembly* part = dvfAssemblyCreate();
  // Finds the cable with this number or adds it at the end, so the first loop creates the nodes
  // and the second must find the same ones.
  const auto cable = [&](int number) {
    return dvfAssemblyFindOrCreatePath(part, ("CABLE_" + std::to_string(number)).c_str());
  };
  std::vector<dvfAssembly*> cables;
  for (int i = 0; i < 60; i++) cables.push_back(cable(i));
  for (int i = 0; i < 60; i++) EXPECT_EQ(cable(i), cables[i]);

  // Two nodes now have the name CABLE_50, and the one that comes first among the siblings is
  // found. A lookup must therefore notice both a new name and a deleted node.
  dvfAssemblySetName(cables[40], "CABLE_50");  // now comes before the other node of this name
  EXPECT_EQ(cable(50), cables[40]);
  dvfAssemblyDelete(cables[40]);
  EXPECT_EQ(cable(50), cables[50]);
  // No node has the name CABLE_40 any more, since its node was renamed and then deleted. So the
  // call creates a new one, which goes to the end after CABLE_59.
  EXPECT_EQ(cable(40), part->lastChild);
  EXPECT_EQ(cable(40)->previousSibling, cables[59]);
  dvfAssemblyDelete(part);
}

TEST(dvfAssembly, OverridesOfOneLookAreGatheredAndAWholeComponentNeedsNoFaces) {
  dvfTestFile file;
  dvfAssembly* node = file->top;
  // These pointers lead to no real appearance. They only have to differ from each other, and
  // nothing may read through them.
  auto* red = reinterpret_cast<dappAppearance*>(8);
  auto* blue = reinterpret_cast<dappAppearance*>(16);

  // Without an appearance there is nothing to override, so no record is made.
  EXPECT_EQ(dvfAssemblyAddComponentAppearance(node, nullptr, 0, "5", "A1"), nullptr);
  dvfComponentOverride* faces = dvfAssemblyAddComponentAppearance(node, red, 0, "5", "A1");
  for (int i = 2; i <= 40; i++) {
    const std::string face = "A" + std::to_string(i);
    EXPECT_EQ(dvfAssemblyAddComponentAppearance(node, red, 0, "5", face.c_str()), faces);
  }
  ASSERT_EQ(faces->faceIds.count, 40);
  EXPECT_STREQ(faces->faceIds.strings[39], "A40");

  // Another colour or another component needs a record of its own, even for a face with the same
  // id.
  EXPECT_NE(dvfAssemblyAddComponentAppearance(node, blue, 0, "5", "A1"), faces);
  EXPECT_NE(dvfAssemblyAddComponentAppearance(node, red, 0, "7", "A1"), faces);
  // No face id means the whole component. The record is kept, but its list of faces is emptied.
  EXPECT_EQ(dvfAssemblyAddComponentAppearance(node, red, 0, "5", nullptr), faces);
  EXPECT_EQ(faces->faceIds.count, 0) << "the whole component is red now";
  EXPECT_EQ(dvfAssemblyDetailsGet(node).componentOverrides, faces) << "covers no blue face";
  // An empty list stands for the whole component. If "A9" were added to it, the override would
  // shrink to this single face.
  EXPECT_EQ(dvfAssemblyAddComponentAppearance(node, red, 0, "5", "A9"), faces);
  EXPECT_EQ(faces->faceIds.count, 0);
}

TEST(dvfAssembly, RareFieldsCostNothingUntilTheyAreWritten) {
  dvfTestFile file;
  dvfAssembly* node = file.addNode(file->top, "node");
  EXPECT_EQ(dvfAssemblyDetailsGet(node).externalId, -1);
  EXPECT_EQ(dvfAssemblyDetailsGet(node).maxChordHeight, DVF_LIMIT_UNSET);
  // Reading gives default values and allocates nothing. This must be checked before the calls
  // below, which write to the details.
  EXPECT_EQ(node->details, nullptr);

  // All following records are freed together with the node.
  dvfAltRep* altRep = dvfAssemblyFindAltRep(node, "1", "a.ol");
  EXPECT_EQ(dvfAssemblyFindAltRep(node, "1", "a.ol"), altRep);
  // Both the id and the file name must match for a record to be found again.
  EXPECT_NE(dvfAssemblyFindAltRep(node, "2", "a.ol"), altRep);
  dvfKeyFrames* keyFrames = dvfKeyFramesCreate();
  dvfKeyFramesAddFrame(keyFrames, static_cast<dvfKeyFrame*>(dpgCalloc(1, sizeof(dvfKeyFrame))));
  dvfAssemblySetKeyFrames(node, keyFrames);
  dvfAssemblySetLight(node, static_cast<dvfLight*>(dpgCalloc(1, sizeof(dvfLight))));

  // The key belongs to the host, so the host's function frees it. It must be set before the node
  // is deleted, and it is reset afterwards because dvfRelease is shared with the other tests.
  dvfRelease.hostModelKey = [](void* key) { free(key); };
  dvfAssemblyDetailsMake(node)->hostModelKey = dpgStrdup("PLATE.PRT");
  dvfAssemblyDelete(node);
  dvfRelease.hostModelKey = nullptr;
}

TEST(dvfUnits, AFactorWithinAThousandthNamesTheUnit) {
  // An inch is 0.0254 m. The value 0.02541 is off by about 0.0004 of that and still counts as an
  // inch, but 0.0255 is off by about 0.004 and gets the code 0, as does a length of zero.
  const struct {
    double metres;
    uint8_t code;
  } lengths[] = {{1, DVF_LENGTH_METRE},
                 {0.001, DVF_LENGTH_MILLIMETRE},
                 {0.02541, DVF_LENGTH_INCH},
                 {0.0255, 0},
                 {0.0254 / 72, DVF_LENGTH_TYPOGRAPHIC_POINT},
                 {0, 0}};
  for (const auto& c : lengths) EXPECT_EQ(dvfLengthUnitCode(c.metres), c.code) << c.metres;
  EXPECT_EQ(dvfMassUnitCode(0.4536), DVF_MASS_POUND);
  EXPECT_EQ(dvfMassUnitCode(14.59), DVF_MASS_SLUG);
}

TEST(dvfAssembly, AWalkMeetsEveryNodeBelowItsStart) {
  dvfTestFile file;
  dvfAssembly* a = file.addNode(file->top, "a");
  file.addNode(file.addNode(a, "b"), "c");
  file.addNode(a, "d");
  dvfAssembly* e = file.addNode(file->top, "e");
  file.addNode(e, "f");
  const auto walk = [](dvfAssembly* start) {
    std::string names;
    dvfAssemblyIter iter;
    dvfAssemblyIterInit(&iter, start);
    // The iterator gives only the nodes after the start, so the loop begins with the start itself.
    // If that is null, the iterator is never advanced.
    for (dvfAssembly* node = start; node; node = dvfAssemblyIterNext(&iter)) names += node->name;
    return names;
  };
  // The walk goes down first and then on to the later siblings of its start, so from "a" it also
  // meets "e" and "f". It doesn't climb higher: from "b" it reaches the sibling "d" but not "e",
  // which is next to the parent.
  EXPECT_EQ(walk(a), "abcdef");
  EXPECT_EQ(walk(a->firstChild), "bcd");
  EXPECT_EQ(walk(e), "ef");
  EXPECT_EQ(walk(nullptr), "");
}

TEST(dvfAssembly, ABoxIsReplacedOrExtended) {
  dvfTestFile file;
  const float small[6] = {0, 0, 0, 1, 1, 1}, other[6] = {2, 0, -1, 3, 0.5, 0};
  dvfRecordSetBox(file->top, small, 1);
  dvfRecordSetBox(file->top, other, 1);
  // With 1 as the last argument, each minimum and maximum is taken separately: the smallest z is
  // -1 from the second box, and the largest y is 1 from the first. With 0 the old box is dropped.
  EXPECT_THAT(file->top->boundingBox, testing::ElementsAre(0, 0, -1, 3, 1, 1));
  dvfRecordSetBox(file->top, other, 0);
  EXPECT_THAT(file->top->boundingBox, testing::ElementsAreArray(other));
}
