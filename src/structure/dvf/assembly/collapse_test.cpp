/*
 * Tests dvfFileCopyCollapsed, which merges a whole product into one shape in a new file, and
 * dvfFileCopy, which provides the new file's settings. The fixture builds a product with three
 * bolts, and the tests add colours, masses, layers or hidden components to it. The result is
 * mostly compared as a list of triangles with their places and colours. If the source is to be
 * consumed, a successful call also deletes it, so the fixture has to give up its pointer before.
 */
#include <gmock/gmock.h>

#include <array>

#include "foundation/dpg/string_table.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/file_copy.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/source.h"
#include "structure/dvf/test_file.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

dappAppearance* colour(dvfFile* file, float red, float green) {
  const float rgb[3] = {red, green, 0};
  return dappFileGetColourAppearance(file->appearances, rgb);
}

// Returns the position of the first corner of each triangle, and the triangle's colour.
std::vector<std::string> trianglesOf(const dvfFile* file) {
  std::vector<std::string> all;
  const dvfShape* shape = file->rootDefinition->shape;
  for (const dotLodSet* set = shape ? shape->octree->lodSets : nullptr; set; set = set->next) {
    for (const dotGroup* group = set->lods->groups; group; group = group->next) {
      for (const dotTriangle* t = group->triangles; t; t = t->next) {
        const float* p = t->corners[0]->coord->pos;
        // Each structure file has its own list of appearances. One that still belonged to the
        // source would be left dangling once the source is deleted.
        EXPECT_TRUE(!group->appearance || group->appearance->owner == file->appearances);
        // Rounding hides small errors from the transforms, so the texts can be compared exactly.
        all.push_back(std::to_string(lround(p[0])) + " " + std::to_string(lround(p[1])) +
                      (group->appearance ? std::string(" ") + group->appearance->name : ""));
      }
    }
  }
  return all;
}

// Returns the first face of the last container in the part's shape. The part must have a shape.
// The parts here hold a single triangle, so there is no choice between faces.
dglFace* faceOf(const dvfAssembly* part) {
  dglFace* found = nullptr;
  dvfForEachContainer(part->shape, [&](const dvfContainer* c) { found = c->faces; });
  return found;
}

// A bolt that occurs three times: twice in a sub-assembly, where the product colours one of them.
class Collapse : public testing::Test {
 protected:
  Collapse() {
    bolt_ = file_.addNode(file_->rootLibrary, "bolt");
    file_.addTriangle(bolt_, 1, 1);
    group_ = file_.addNode(file_->rootLibrary, "group");
    addInstance(group_, bolt_, "7", 10);
    addInstance(group_, bolt_, "8", 20);
    // A quarter turn about z, then a shift along x.
    dvfAssembly* turned = addInstance(file_->rootDefinition, group_, "40", 0);
    // The x axis becomes the y axis, and y becomes -x, so a point (x, y) goes to (100 - y, x). The
    // bolts at x = 10 and x = 20 in the group end up at (100, 10) and (100, 20).
    const double matrix[16] = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 100, 0, 0, 1};
    std::copy_n(matrix, 16, turned->transform);
    addInstance(file_->rootDefinition, bolt_, "41", 30)->appearance = colour(file_.get(), 1, 0);
    // The path leads through component 40, the group, to the bolt with id 8 in it. The bolt with
    // id 7 has the same definition but stays without a colour.
    dvfAssemblyAddComponentAppearance(file_->rootDefinition, colour(file_.get(), 0, 1), 1, "40:8",
                                      nullptr);
  }

  // The id is what the paths of colour overrides refer to, so it must be unique among the children
  // of `parent`.
  dvfAssembly* addInstance(dvfAssembly* parent, dvfAssembly* definition, const char* id, double x) {
    dvfAssembly* node = file_.addNode(parent, definition->name);
    dvfAssemblySetId(node, id);
    node->transform[12] = x;
    EXPECT_EQ(dvfAssemblySetAssemblyInstance(node, definition), 0);
    return node;
  }

  dvfTestFile file_;
  dvfAssembly* bolt_;
  dvfAssembly* group_;
};

TEST_F(Collapse, HoldsEveryOccurrenceInItsPlaceAndColour) {
  dvfViewable* manual = dvfViewableCreate(DVF_VIEWABLE_DOCUMENT);
  dvfViewableSetFileName(manual, "manual.pdf");
  dvfAssemblyAddViewable(bolt_, manual);
  // The layer is hidden in the part only. The copy must take over the name, because the part no
  // longer exists there as a component.
  dvfAssemblyDetailsMake(bolt_)->hiddenLayers = std::vector{dpgStringShare("THREADS")};
  const auto all = UnorderedElementsAre("100 10", "100 20 C00ff00", "30 0 Cff0000");

  dvfFile* copy = dvfFileCopyCollapsed(file_.get(), false);
  ASSERT_TRUE(copy);
  EXPECT_THAT(trianglesOf(copy), all);
  EXPECT_FALSE(copy->rootDefinition->firstChild);
  // The source has a library, so the copy gets one too, and its top node is an instance of the
  // definition with the merged shape.
  EXPECT_EQ(copy->top->instanceOf, copy->rootDefinition);
  EXPECT_STREQ(copy->rootDefinition->name, file_->rootDefinition->name);
  EXPECT_STREQ(dvfAssemblyDetailsGet(copy->rootDefinition).viewables->fileName, "manual.pdf");
  EXPECT_FALSE(dvfFileNameNotSkipped(copy, "THREADS"));
  // Without consuming, the source keeps its shapes, which also lets the same product be collapsed
  // again below.
  EXPECT_TRUE(bolt_->shape);
  dvfFileDelete(copy);

  // This call deletes the source file. The exchange sets the fixture's pointer to null first, or
  // the file would be deleted a second time at the end of the test.
  copy = dvfFileCopyCollapsed(std::exchange(file_.file, nullptr), true);
  ASSERT_TRUE(copy);
  EXPECT_THAT(trianglesOf(copy), all);
  dvfFileDelete(copy);
}

// Components that the host hides are missing in the single shape, as they were in the product.
TEST_F(Collapse, LeavesOutWhatIsHidden) {
  // This hides the bolt with id 7 in the group. The next line hides the bolt with id 41 as a
  // substitute, so only the green one with id 8 is left.
  group_->firstChild->displayFlags = DVF_HIDE_SELF | DVF_HIDE_CHILDREN;
  file_->rootDefinition->firstChild->nextSibling->relation = DVF_RELATION_SUBSTITUTE;
  dvfFile* copy = dvfFileCopyCollapsed(std::exchange(file_.file, nullptr), true);
  ASSERT_TRUE(copy);
  EXPECT_THAT(trianglesOf(copy), ElementsAre("100 20 C00ff00"));
  dvfFileDelete(copy);
}

TEST_F(Collapse, AssembliesColourComponentsAndFaces) {
  dglFace* face = faceOf(bolt_);
  dpgAttrListSetId(&face->attributes, "A12");
  dvfFile* file = file_.get();
  const auto paint = [](dvfAssembly* node, dappAppearance* colour, const char* path,
                        const char* faceId) {
    dvfAssemblyAddComponentAppearance(node, colour, 1, dpgStringShare(path), faceId);
  };
  // The colour that the product gives to the group also applies to the group's first bolt, although
  // the group gives another one.
  paint(group_, colour(file, 0.2f, 0), "7", nullptr);
  // This applies to everything in component 40, but the bolt with id 8 stays green, because the
  // path "40:8" names it more closely.
  paint(file->rootDefinition, colour(file, 0, 0.2f), "40", nullptr);
  dvfAssembly* plain = addInstance(file->rootDefinition, bolt_, "42", 50);
  addInstance(file->rootDefinition, bolt_, "43", 60);
  // This colours just the face A12 of component 42. Component 43 has the same face but gets no
  // colour of its own, so the default appearance set below applies to it.
  paint(file->rootDefinition, colour(file, 0.4f, 0), plain->id, dpgStringShare("A12"));
  dvfAssemblyDetailsMake(file->rootDefinition)->defaultAppearance = colour(file, 0, 0.4f);
  dvfFile* copy = dvfFileCopyCollapsed(std::exchange(file_.file, nullptr), true);
  ASSERT_TRUE(copy);
  EXPECT_THAT(trianglesOf(copy),
              UnorderedElementsAre("100 10 C003300", "100 20 C00ff00", "30 0 Cff0000",
                                   "50 0 C660000", "60 0 C006600"));
  dvfFileDelete(copy);
}

TEST_F(Collapse, IsAsHeavyAsItsPieces) {
  const auto setMass = [](dvfAssembly* part, double mass, double density, const char* material) {
    dvfMassProperties* properties = &part->shape->massProperties;
    properties->mass = mass;
    properties->density = density;
    properties->centre[0] = 3;
    properties->valid = DVF_MASS_MASS | DVF_MASS_DENSITY | DVF_MASS_VOLUME | DVF_MASS_CENTRE;
    dvfContainerSetName(&properties->materialName, material);
  };
  const auto collapse = [&](double mass, double centre, uint8_t valid, const char* material) {
    // The source isn't consumed, so the next call can collapse the same product again with changed
    // masses.
    dvfFile* copy = dvfFileCopyCollapsed(file_.get(), false);
    const dvfMassProperties& whole = copy->rootDefinition->shape->massProperties;
    EXPECT_EQ(whole.valid, valid);
    EXPECT_STREQ(whole.materialName, material);
    // A value without its flag has no meaning. In that case the expected number is compared with
    // itself, which always passes.
    EXPECT_DOUBLE_EQ(valid & DVF_MASS_MASS ? whole.mass : mass, mass);
    EXPECT_DOUBLE_EQ(valid & DVF_MASS_CENTRE ? whole.centre[0] : centre, centre);
    EXPECT_EQ(valid & DVF_MASS_DENSITY ? whole.density : 7800, 7800);
    dvfFileDelete(copy);
  };
  setMass(bolt_, 2, 7800, "STEEL");
  // The centre at 3 comes to x = 100 for both turned bolts and to 33 for the one at 30. All pieces
  // have the same density and material, so the whole keeps them.
  collapse(6, (100 + 100 + 33) / 3.0, DVF_MASS_MASS | DVF_MASS_DENSITY | DVF_MASS_CENTRE, "STEEL");
  dvfAssembly* nut = file_.addNode(file_->rootLibrary, "nut");
  file_.addTriangle(nut, 1, 1);
  addInstance(file_->rootDefinition, nut, "50", 70);
  setMass(nut, 0.5, 8500, "BRASS");
  // The nut's centre lies at 70 + 3 = 73 and counts with its mass of 0.5. Two different densities
  // and materials have no common value, so neither is kept.
  collapse(6.5, (2 * (100 + 100 + 33) + 0.5 * 73) / 6.5, DVF_MASS_MASS | DVF_MASS_CENTRE, nullptr);
  // If a single piece has no known mass, a sum over the others would be too small. So the whole
  // gets no mass properties at all.
  nut->shape->massProperties.valid = 0;
  collapse(0, 0, 0, nullptr);
}

TEST_F(Collapse, ALayerIsHiddenOnlyWhereItWas) {
  const char* layer = dpgStringShare("THREADS");
  dvfAssembly* nut = file_.addNode(file_->rootLibrary, "nut");
  file_.addTriangle(nut, 1, 1);
  addInstance(file_->rootDefinition, nut, "50", 70);
  // Both parts use the same layer name, but only the bolt hides it. The copy has one list of
  // hidden names for the whole shape, so the faces of the bolts need a layer name that differs
  // from the nut's.
  for (dvfAssembly* part : {bolt_, nut}) {
    dpgAttrListAddValue(&faceOf(part)->attributes, dpgLayerKey, layer);
  }
  dvfAssemblyDetailsMake(bolt_)->hiddenLayers = std::vector{layer};
  dvfFile* copy = dvfFileCopyCollapsed(std::exchange(file_.file, nullptr), true);
  ASSERT_TRUE(copy);
  int hidden = 0, shown = 0;
  dvfForEachContainer(copy->rootDefinition->shape, [&](const dvfContainer* container) {
    for (const dglFace* face = container->faces; face; face = face->next) {
      const char* name = dpgAttrListGetValue(&face->attributes, "Layer")->values[0];
      (dvfFileNameNotSkipped(copy, name) ? shown : hidden)++;
    }
  });
  // There are three bolts with one face each and one nut.
  EXPECT_EQ(hidden, 3);
  EXPECT_EQ(shown, 1);
  EXPECT_TRUE(dvfFileNameNotSkipped(copy, layer));
  dvfFileDelete(copy);
}

TEST_F(Collapse, NeedsAllComponentsInTheFile) {
  dvfAssembly* node = file_.addNode(file_->rootDefinition, "else");
  dvfAssemblyReferenceLibrary(file_.get(), node, DVF_SOURCE_SEPARATE, "else.asm", nullptr, nullptr,
                              nullptr, nullptr);
  // The missing component is noticed before anything is copied or freed. So even a call that is to
  // consume the source leaves it untouched, and the fixture keeps its pointer.
  EXPECT_FALSE(dvfFileCopyCollapsed(file_.get(), true));
  EXPECT_TRUE(bolt_->shape);
}

TEST(dvfFileCopy, HasTheSettingsButNoTree) {
  dvfTestFile file;
  const int32_t site = dvfFileRegisterAttribute(file.get(), "Site");
  // The index that registering returned is also the attribute's place in the copy, so values and
  // flags still belong together there.
  file->attributeFlags[site] = 1;
  dvfFileSetAttributeValue(file.get(), site, "north");
  dvfFileSetSkipName(file.get(), "HIDDEN", false);
  file->shapeCounter = 7;
  file->context.appearance = colour(file.get(), 1, 0);
  dvfFile* copy = dvfFileCopy(file.get());
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->attributeKeys[site], file->attributeKeys[site]);
  EXPECT_STREQ(dpgAttrListGetValue(&copy->attributeLists[0], "Site")->values[0], "north");
  EXPECT_FALSE(dvfFileNameNotSkipped(copy, "HIDDEN"));
  EXPECT_EQ(copy->shapeCounter, 7);
  EXPECT_STREQ(copy->rootSource->path, file->rootSource->path);
  EXPECT_STREQ(copy->context.appearance->name, "Cff0000");
  // The current appearance has the same name in the copy but is an object of the copy's own list,
  // so it stays valid without the source.
  EXPECT_EQ(copy->context.appearance->owner, copy->appearances);
  // The copy has no nodes yet. Collapsing adds them afterwards, and a file without them can still
  // be deleted.
  EXPECT_FALSE(copy->top || copy->libraries);
  dvfFileDelete(copy);
}

}  // namespace
