/*
 * Tests the entries, states and their attached records through the public functions, mostly by
 * building small trees and comparing walks or lists with expected text. The index is checked
 * against a plain search over many random changes. Other tests cover very deep trees, records that
 * move between owners, and the release of everything below an assembly. Small helpers turn lists
 * into strings, verify their links and count the used pool blocks.
 */
#include <gtest/gtest.h>

#include <array>
#include <random>
#include <string>
#include <vector>

#include "foundation/dpg/pool.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/layer.h"
#include "structure/dvf/states/pmi_state.h"
#include "structure/dvf/states/section.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_object.h"
#include "structure/dvf/states/state_view.h"

namespace {

// Lets std::unique_ptr release a state with dvfStateDelete, also when an ASSERT leaves the test
// early.
struct StateRelease {
  void operator()(dvfState* state) const { dvfStateDelete(state); }
};
using OwnedState = std::unique_ptr<dvfState, StateRelease>;

// Returns a copy because the text of a number is in the local buffer, which ends with this
// function.
std::string nameOf(const dvfStateNode* node) {
  char buffer[DVF_STATE_ID_SIZE];
  return dpgShown(dvfStateNodeGetName(node, buffer));
}

// Searches one by one for the node that dvfStateFindChild must find.
dvfStateNode* searched(const dvfStateNode* parent, const std::string& name) {
  // Doesn't use the index, so it can serve as a reference for it. The first match in list order is
  // the right one if ids repeat.
  for (dvfStateNode* node = parent->children.first; node; node = node->next) {
    if (!dvfStateNodeDetailsGet(node).label && nameOf(node) == name) return node;
  }
  return nullptr;
}

// Returns the names in a list, such as "abc", and checks its links in both directions.
template <class T>
std::string listed(const T* first) {
  std::string names;
  for (const T* record = first; record; record = record->next) {
    names += record->name;
    // The last record has no `next`, but the first one's `previous` must lead back to it. A single
    // record is therefore its own `previous`. Each record needs a name, as a null can't be added
    // to the string.
    const T* next = record->next ? record->next : first;
    if (next->previous != record) return "broken links";
  }
  return names;
}

// Returns the number of used blocks in the pool, by size.
std::array<uint32_t, kPoolClasses> liveRecords() {
  std::array<uint32_t, kPoolClasses> counts = {};
  // Starts at 1, so the count for size 0 stays 0.
  for (uint32_t words = 1; words < kPoolClasses; words++) counts[words] = dpgPoolLiveCount(words);
  return counts;
}

}  // namespace

// Checks which names count as numbers. For the texts, `number` is a value that they could be
// mistaken for: looking up 7 must not give the entry "007".
TEST(dvfStateNode, AnyTextIsAnIdOfItsOwn) {
  const struct {
    const char* name;
    bool isNumber;
    int32_t number;
  } cases[] = {
      {"40", true, 40},
      {"0", true, 0},
      {"-5", true, -5},
      {"2147483647", true, INT32_MAX},
      {"-2147483648", true, INT32_MIN},
      {"2147483648", false, 0},
      {"007", false, 7},
      {"-0", false, 0},
      {"+40", false, 40},
      {"40 ", false, 40},
      {"A_0", false, 0},
      {"", false, 0},
      {nullptr, false, 0},
  };
  const OwnedState state(dvfStateCreate());
  dvfStateNode* root = dvfStateFindByName(state.get(), nullptr, true);
  std::vector<dvfStateNode*> nodes;
  // All 13 entries are made before any is checked, so that each is searched among similar ones
  // such as "40", "+40" and "40 ". That is too few siblings for an index.
  for (const auto& c : cases) nodes.push_back(dvfStateFindChild(root, c.name, true));
  for (size_t i = 0; i < nodes.size(); i++) {
    const auto& c = cases[i];
    SCOPED_TRACE(dpgShown(c.name));
    // If the search failed, `create` would return a new entry and the pointers would differ.
    EXPECT_EQ(dvfStateFindChild(root, c.name, true), nodes[i]);
    EXPECT_EQ(nameOf(nodes[i]), dpgShown(c.name));
    EXPECT_EQ(dvfStateFindChildById(root, c.number, false) == nodes[i], c.isNumber);
    // Only a text id needs the details record. The null name has no id to store, so its entry has
    // none either.
    EXPECT_EQ(nodes[i]->details != nullptr, c.name && !c.isNumber) << "numbers stay small";
  }
  EXPECT_EQ(dvfStateFindChild(root, "41", false), nullptr);
}

// Changes one list of siblings at random and compares lookups with searched(). This covers each
// way in which an entry enters or leaves the index.
TEST(dvfStateNode, IsFoundAmongManySiblingsWhateverHappensToThem) {
  std::mt19937 random(1);
  const auto below = [&](uint32_t count) { return random() % count; };
  // One name in four gets the prefix, which makes it a text. Only 180 names are possible, so
  // repeated ids are frequent.
  const auto randomName = [&] { return (below(4) ? "" : "A_") + std::to_string(below(90)); };
  const OwnedState state(dvfStateCreate());
  dvfStateNode* parent = dvfStateFindByName(state.get(), nullptr, true);
  dvfStateNode* other = dvfStateFindByName(state.get(), "other", true);
  for (int step = 0; step < 20000; step++) {
    // Collected anew in each step, because the step before may have freed or moved entries.
    std::vector<dvfStateNode*> nodes;
    for (dvfStateNode* node = parent->children.first; node; node = node->next) {
      nodes.push_back(node);
    }
    dvfStateNode* node = nodes.empty() ? nullptr : nodes[below(nodes.size())];
    const std::string name = randomName();
    // An empty list has no entry to change, so the step adds one. Otherwise half of the steps, 8
    // to 15, are lookups.
    switch (node ? below(16) : 0) {
      case 0: {  // the id may exist already
        dvfStateNode* added = dvfStateNodeCreate();
        // The entry is in no list yet, so this sets the id without an index; adding it then enters
        // it under that id.
        dvfStateNodeSetName(added, name.c_str());
        dvfStateNodeAddChild(parent, added);
        break;
      }
      case 1:
        dvfStateNodeSetName(node, name.c_str());
        break;
      case 2:
        dvfStateNodeSetLabel(node, "label");
        break;
      case 3:
        dvfStateNodeSetLabel(node, nullptr);
        break;
      case 4:
        dvfStateNodeDelete(node);
        break;
      case 5:
        // The entry gets a new, higher place, so an older sibling with the same id must now be
        // found before it.
        dvfStateNodeAddChild(parent, node);
        break;  // moves the node to the end
      case 6:
        dvfStateNodeAddChild(other, node);
        break;
      case 7:
        // Frees the entry and all siblings after it. This happens in about one of 1600 steps, so
        // the list has time to grow past the limit for an index.
        if (!below(100)) dvfStateNodeFreeList(node);
        break;
      default: {
        // Must run before dvfStateFindChild, which adds the entry if it is missing.
        dvfStateNode* expected = searched(parent, name);
        dvfStateNode* found = dvfStateFindChild(parent, name.c_str(), true);
        // If there was no match, the result must be the new last sibling, to which `previous` of
        // the first one leads. The step number helps to repeat a failure.
        ASSERT_EQ(found, expected ? expected : parent->children.first->previous) << step;
        ASSERT_EQ(nameOf(found), name);
      }
    }
  }
}

TEST(dvfStateNode, TheLastSiblingTakesTheIndexAlong) {
  const OwnedState state(dvfStateCreate());
  // Each call searches before it adds. The search for "17" meets 17 siblings, "0" to "16", and so
  // makes the index.
  for (int i = 0; i < 40; i++) dvfStateFindByName(state.get(), std::to_string(i).c_str(), true);
  EXPECT_NE(state->nodes.index, nullptr);
  while (state->nodes.first) dvfStateNodeDelete(state->nodes.first);
  // Deleting the last entry must also drop the index, as the empty list has no node left through
  // which it could be freed.
  EXPECT_EQ(state->nodes.index, nullptr);
}

TEST(dvfStateNode, ALabelHidesItFromItsId) {
  const OwnedState state(dvfStateCreate());
  dvfStateNode* root = dvfStateFindByName(state.get(), nullptr, true);
  const int32_t path[] = {40, 7};
  dvfStateNode* node = dvfStateNodeFindPath(root, path, 2, true);
  // The texts "40" and "7" must lead to the entries that were made from the numbers.
  EXPECT_EQ(dvfStateFindChild(dvfStateFindChild(root, "40", false), "7", true), node);
  EXPECT_EQ(dvfStateNodeFindPath(root, path, 0, false), root);

  dvfStateNodeSetLabel(node, "weld");
  EXPECT_EQ(dvfStateNodeFindPath(root, path, 2, false), nullptr);
  // The labelled entry doesn't count, so a second 7 is made beside it.
  EXPECT_NE(dvfStateNodeFindPath(root, path, 2, true), node);
  dvfStateNodeSetLabel(node, nullptr);
  // Both entries now match. The older one wins because a label doesn't change its place in the
  // list.
  EXPECT_EQ(dvfStateNodeFindPath(root, path, 2, true), node) << "the first of two";
}

TEST(dvfStateNode, APlacementReplacesTheDefault) {
  const OwnedState state(dvfStateCreate());
  dvfStateNode* node = dvfStateFindByName(state.get(), nullptr, true);
  // Reads the shared empty record, so the entry must still have no placement of its own
  // afterwards.
  EXPECT_EQ(dvfStateNodePlacementGet(node).position[0], 0);
  EXPECT_EQ(node->placement, nullptr) << "reading never allocates";

  // Starts with all three default flags and an unrelated one, to show that each setter changes
  // only its own pair.
  node->flags = DVF_STATE_NODE_DEFAULT_POSITION | DVF_STATE_NODE_DEFAULT_SCALE |
                DVF_STATE_NODE_DEFAULT_ORIENTATION | DVF_STATE_NODE_SELF_SET;
  const double position[] = {1, 2, 3}, scale[] = {4, 5, 6}, turned[] = {0, 0, 1, 0};
  dvfStateNodeSetPosition(node, position);
  dvfStateNodeSetOrientation(node, turned);
  // The scale hasn't been given yet, so its default flag must still be there.
  EXPECT_EQ(node->flags, DVF_STATE_NODE_POSITION | DVF_STATE_NODE_ORIENTATION |
                             DVF_STATE_NODE_DEFAULT_SCALE | DVF_STATE_NODE_SELF_SET);
  dvfStateNodeSetScale(node, scale);
  EXPECT_EQ(node->flags, DVF_STATE_NODE_POSITION | DVF_STATE_NODE_ORIENTATION |
                             DVF_STATE_NODE_SCALE | DVF_STATE_NODE_SELF_SET);
  // The three values are in one record, so the later calls must not have reset the earlier ones.
  EXPECT_EQ(dvfStateNodePlacementGet(node).position[2], 3);
  EXPECT_EQ(dvfStateNodePlacementGet(node).scale[0], 4);
  EXPECT_EQ(dvfStateNodePlacementGet(node).orientation[2], 1);
}

// Models of the host can be nested to any depth.
TEST(dvfState, TreesOfAnyDepthAreWalkedAndFreed) {
  // Deep enough that a function that calls itself for each level would be likely to exhaust the
  // stack.
  constexpr int kDepth = 300000;
  dvfState* movie = dvfStateCreate();
  dvfState* state = movie;
  dvfStateNode* node = dvfStateFindByName(movie, nullptr, true);
  for (int i = 0; i < kDepth; i++) {
    dvfState* child = dvfStateCreate();
    dvfStateAddChild(state, child);
    state = child;
    // Each entry goes below the one before, so the states and the entries both form a single
    // chain.
    node = dvfStateFindChildById(node, i, true);
  }
  int states = 0, nodes = 0;
  for (state = movie; state; state = dvfStateNext(state)) states++;
  for (node = movie->nodes.first; node; node = dvfStateNodeNext(node)) nodes++;
  // The first state and its entry without an id come on top of the kDepth levels.
  EXPECT_EQ(states, kDepth + 1);
  EXPECT_EQ(nodes, kDepth + 1);
  dvfStateDelete(movie);
}

TEST(dvfState, AWalkMeetsEachStateAndEntryInOrder) {
  dvfStateGroup* group = dvfStateGroupCreate();
  // `add` is the function that links the new state to `owner`, which is a group or another state.
  const auto addState = [](const char* name, auto add, auto* owner) {
    dvfState* state = dvfStateCreate();
    dvfStateSetLabel(state, name);
    add(owner, state);
    return state;
  };
  dvfState* a = addState("a", dvfStateListAppend, group);
  // The inner call runs first: b goes below a, then c below b. With d below a and e beside a, a
  // walk from parents to children must give "abcde".
  addState("c", dvfStateAddChild, addState("b", dvfStateAddChild, a));
  addState("d", dvfStateAddChild, a);
  addState("e", dvfStateListAppend, group);
  std::string met;
  for (dvfState* state = group->states; state; state = dvfStateNext(state)) met += state->name;
  EXPECT_EQ(met, "abcde");

  dvfStateNode* first = dvfStateFindByName(a, "1", true);
  dvfStateFindChild(dvfStateFindChild(first, "2", true), "3", true);
  dvfStateFindChild(first, "4", true);
  dvfStateFindByName(a, "5", true);
  met.clear();
  // Starts at the entry "1" and must go on to its sibling "5" after the whole subtree 2, 3, 4.
  for (dvfStateNode* node = first; node; node = dvfStateNodeNext(node)) met += nameOf(node);
  EXPECT_EQ(met, "12345");
  dvfStateGroupDelete(group);
}

TEST(dvfState, AKeyIsFoundByItsTime) {
  const OwnedState shot(dvfStateCreate());
  dvfState* start = dvfStateFindKey(shot.get(), DVF_AUTHOR_STATE_TIME_PERCENT, 0, true);
  dvfState* end = dvfStateFindKey(shot.get(), DVF_AUTHOR_STATE_TIME_PERCENT, 100, true);
  // Sets a flag that has nothing to do with the time; the search for 0 percent below must still
  // find this key.
  start->flags |= DVF_AUTHOR_STATE_PREFERRED;
  EXPECT_EQ(start->type, DVF_STATE_TYPE_KEY);
  EXPECT_EQ(dvfStateFindKey(shot.get(), DVF_AUTHOR_STATE_TIME_PERCENT, 0, true), start);
  EXPECT_EQ(dvfStateFindKey(shot.get(), DVF_AUTHOR_STATE_TIME_PERCENT, 100, true), end);
  // The number 100 exists only as a percentage, so the same number as an absolute time must not
  // match.
  EXPECT_EQ(dvfStateFindKey(shot.get(), DVF_AUTHOR_STATE_TIME_ABSOLUTE, 100, false), nullptr);
  // Without a flag for the kind of time, the number is ignored: the key made with 1 is also found
  // with 2.
  dvfState* timeless = dvfStateFindKey(shot.get(), 0, 1, true);
  EXPECT_EQ(dvfStateFindKey(shot.get(), 0, 2, true), timeless) << "no time to compare";
  // A state that is no longer a key must not be found, although its time still fits.
  end->type = DVF_STATE_TYPE_SET;
  EXPECT_EQ(dvfStateFindKey(shot.get(), DVF_AUTHOR_STATE_TIME_PERCENT, 100, false), nullptr);
}

TEST(dvfState, ARecordLeavesItsPlaceForAnother) {
  const OwnedState state(dvfStateCreate());
  dvfStateNode* from = dvfStateFindByName(state.get(), "1", true);
  dvfStateNode* to = dvfStateFindByName(state.get(), "2", true);
  dvfLayer* layers[4];
  for (int i = 0; i < 4; i++) {
    layers[i] = dvfLayerCreate();
    dvfLayerSetName(layers[i], std::string(1, 'a' + i).c_str());
    dvfAssemblyAddLayer(from, layers[i]);
  }
  // Adding a layer to another entry takes it out of the old list, so no detach is needed before.
  // Moving b, then d, then b again gives "db".
  dvfAssemblyAddLayer(to, layers[1]);  // from the middle
  EXPECT_EQ(listed(from->details->layers), "acd");
  dvfAssemblyAddLayer(to, layers[3]);  // from the end
  dvfAssemblyAddLayer(to, layers[1]);  // to the end of its own list
  EXPECT_EQ(listed(to->details->layers), "db");
  dvfLayerDelete(layers[0]);
  // Now c is in no list and belongs to the test, which has to delete it itself.
  dvfLayerDetach(layers[2]);
  EXPECT_EQ(from->details->layers, nullptr);
  dvfLayerDelete(layers[2]);

  // A state is in a group or below another one.
  dvfStateGroup* group = dvfStateGroupCreate();
  dvfState* key = dvfStateFindKey(state.get(), 0, 0, true);
  // Moving the key to the group must clear both the link from its old parent and the flag that
  // says it has one.
  dvfStateListAppend(group, key);
  EXPECT_EQ(state->firstChild, nullptr);
  EXPECT_EQ(key->flags & DVF_AUTHOR_STATE_HAS_PARENT, 0u);
  // The key goes back below the state, so the group is empty when it is deleted and the key is
  // released with the state.
  dvfStateAddChild(state.get(), key);
  EXPECT_EQ(group->states, nullptr);
  dvfStateGroupDelete(group);
}

TEST(dvfStateItem, GoesWithItsNodeAndEverythingBelow) {
  // Deleting the assembly at the end must bring the pool back to these counts. Texts such as
  // `shapeSource` are released with free and aren't part of them.
  const auto before = liveRecords();
  dvfAssembly* assembly = dvfAssemblyCreate();
  for (const char* name : {"a", "b", "c"}) {
    dvfStateItem* item = dvfStateItemCreate();
    dvfStateItemSetName(item, name);
    dvfStateItemSetLabel(item, "1");
    dvfStateItemSetFileName(item, "frame.ksa");
    item->group = dvfStateGroupCreate();
    dvfStateGroupSetName(item->group, "group");
    dvfState* state = dvfStateCreate();
    dvfStateSetName(state, "id");
    dvfStateSetUseId(state, "other");
    dvfStateListAppend(item->group, state);

    dvfScriptBody* body = dvfScriptBodyCreate();
    dvfScriptBodySetLanguage(body, "en");
    dvfScriptBodySetText(body, "All states");
    dvfScript* script = dvfScriptCreate();
    dvfScriptSetName(script, "script");
    dvfScriptAddBody(script, body);
    // The script belongs to a key below the state, so its release depends on the whole chain from
    // the item down.
    dvfStateAddScript(dvfStateFindKey(state, 0, 0, true), script);

    dvfStateNode* node = dvfStateFindChild(dvfStateFindByName(state, nullptr, true), "A_0", true);
    dvfStateNodeSetShapeSource(node, "part.ol");
    dvfStateNodeSetSubstitutePath(node, "5:7");
    dvfStateNodeSetRepresentationId(node, "3");
    dvfStateNodeSetAltShapeSource(node, "4");
    dvfStateNodeSetSecondLabel(node, "label");
    // One array of zeros serves as position, segment ends and transform, as only the ownership
    // matters here.
    const double numbers[16] = {};
    dvfStateNodeSetPosition(node, numbers);
    dvfAssemblyAddLayer(node, dvfLayerCreate());
    dvfStateView* view = dvfStateViewCreate();
    dvfStateViewSetId(view, "92");
    dvfStateViewSetName(view, "FRONT");
    dvfStateNodeAddView(node, view);
    dvfSection* section = dvfSectionCreate();
    dvfSectionSetName(section, "A");
    dvfSectionAddSegment(section, numbers, numbers + 2);
    dvfStateNodeAddSection(node, section);
    dvfPmiState* pmi = dvfPmiStateCreate();
    dvfPmiStateSetName(pmi, "N12");
    dvfPmiStateSetTransform(pmi, numbers);
    // A null record must be accepted without effect.
    dvfPmiStateSetTransform(nullptr, numbers);
    EXPECT_EQ(pmi->flags, DVF_PMI_STATE_TRANSFORM);
    dvfStateNodeAddPmi(node, pmi);
    dvfStateObject* object = dvfStateObjectCreate();
    dvfStateObjectSetName(object, "D12");
    dvfStateObjectSetValue(object, "AXIS");
    dvfStateNodeAddObject(node, object);
    dvfAppearanceState* appearance = dvfAppearanceStateCreate();
    dvfAppearanceStateSetFaces(appearance, "A12");
    dvfStateNodeAddAppearance(node, appearance);
    dvfStateAddItem(assembly, item);
  }
  dvfStateItem* first = dvfAssemblyDetailsGet(assembly).stateItems;
  EXPECT_EQ(listed(first), "abc");
  // Deletes b from the middle of the list; a and c must then be linked to each other in both
  // directions.
  dvfStateItemDelete(first->next);
  EXPECT_EQ(listed(first), "ac");
  dvfAssemblyDelete(assembly);
  EXPECT_EQ(liveRecords(), before);
}

TEST(dvfSection, SegmentsThatMeetBecomeOnePolyline) {
  dvfSection* section = dvfSectionCreate();
  section->type = DVF_SECTION_OFFSET;
  // Makes the segments 0 to 1, 1 to 2 and so on up to 9. Each starts where the last one ended, so
  // nine segments become one line with 10 points.
  for (int i = 0; i < 9; i++) {
    const double from[] = {double(i), 0}, to[] = {i + 1.0, 0};
    dvfSectionAddSegment(section, from, to);
  }
  const double far[][2] = {{5, 5}, {6, 6}};
  // Starts at (5, 5), away from the last end (9, 0), and so begins a second polyline.
  dvfSectionAddSegment(section, far[0], far[1]);

  dvfSection* copy = dvfSectionCreate();
  // Gives the target a sketch of its own, which the copy must replace and not extend.
  dvfSectionAddSegment(copy, far[0], far[1]);
  dvfSectionCopy(section, copy);
  // The source is deleted before the points are read, so the copy must have its own.
  dvfSectionDelete(section);
  const dvfSectionPolyline* line = copy->sketch;
  ASSERT_EQ(line->count, 10);
  for (int i = 0; i < 10; i++) EXPECT_EQ(line->points[i][0], i);
  ASSERT_EQ(line->next->count, 2);
  EXPECT_EQ(line->next->points[1][1], 6);
  EXPECT_EQ(line->next->next, nullptr);

  dvfSection* plane = dvfSectionCreate();
  plane->point[1] = 3;
  // The source has no sketch, so the target must lose the one that it had.
  dvfSectionCopy(plane, copy);
  EXPECT_EQ(copy->point[1], 3);
  EXPECT_EQ(copy->sketch, nullptr);
  dvfSectionDelete(plane);
  dvfSectionDelete(copy);
}
