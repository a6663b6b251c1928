/*
 * Tests how models get libraries and definitions, how attribute values become levels of the
 * assembly tree, and how libraries are sorted. Most tests start with a job that has opened
 * top.asm, add definitions and instances with the helpers, and compare the resulting pointers,
 * names and flags. The order of the libraries is compared as one string, which also reveals broken
 * sibling links.
 */
#include "structure/dvf/output/library.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/dpg/error.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/library_order.h"
#include "structure/dvf/source.h"
#include "structure/dvf/test_job.h"

namespace {

dvfAssembly* reference(dvfTestJob& job, dvfAssembly* node, int32_t kind, const char* model) {
  return dvfAssemblyReferenceLibrary(job.file, node, kind, (job.folder + "/" + model).c_str(),
                                     nullptr, nullptr, nullptr, nullptr);
}

// `definition` may be null: the node then gets its definition when it is passed to reference().
dvfAssembly* addInstance(dvfAssembly* parent, dvfAssembly* definition) {
  dvfAssembly* node = dvfAssemblyCreate();
  dvfAssemblyAddChild(parent, node);
  node->instanceOf = definition;
  return node;
}

// Returns the names in list order, or a text that matches no expected list if a backward link or
// the end pointer is wrong. Each library must have a name.
std::string librariesOf(const dvfFile* file) {
  std::string names;
  const dvfAssembly* previous = nullptr;
  for (const dvfAssembly* library = file->libraries; library; library = library->nextSibling) {
    if (library->previousSibling != previous) return "broken links";
    if (!names.empty()) names += " ";
    names += library->name;
    previous = library;
  }
  return file->lastLibrary == previous ? names : "broken end";
}

struct Models : dvfTestJob {
  Models() {
    for (const char* model : {"plate.prt", "bolt.prt", "sub.asm"}) write(model, "");
    open("top.asm");
  }
};

}  // namespace

TEST(dvfLibrary, AModelIsDefinedOnce) {
  Models job;
  EXPECT_STREQ(job.file->rootLibrary->name, "lib_top.asm");
  EXPECT_STREQ(job.file->rootDefinition->name, "top.asm");
  EXPECT_EQ(job.file->top->instanceOf, job.file->rootDefinition);

  dvfAssembly* node = addInstance(job.file->rootDefinition, nullptr);
  dvfAssembly* bolt = reference(job, node, DVF_SOURCE_MODEL, "bolt.prt");
  EXPECT_EQ(node->instanceOf, bolt);
  EXPECT_EQ(reference(job, nullptr, DVF_SOURCE_MODEL, "bolt.prt"), bolt);
  EXPECT_EQ(librariesOf(job.file), "lib_bolt.prt lib_top.asm");

  dvfAssemblyDelete(bolt->parent);
  dvfAssembly* anew = reference(job, node, DVF_SOURCE_MODEL, "bolt.prt");
  EXPECT_EQ(anew->parent->source->library, anew->parent);
}

TEST(dvfLibrary, InstancesOfAnUnknownModelFollowWhenItIsDefined) {
  Models job;
  dvfAssembly* node = addInstance(job.file->rootDefinition, nullptr);
  dvfAssembly* library = reference(job, node, DVF_SOURCE_SEPARATE, "bolt.prt");
  EXPECT_TRUE(library->flags & DVF_ASSEMBLY_LIBRARY);
  // This call gets no node, yet the earlier instance must now point to the new definition, which
  // goes into the library that already exists.
  dvfAssembly* definition = reference(job, nullptr, DVF_SOURCE_MODEL, "bolt.prt");
  EXPECT_EQ(definition->parent, library);
  EXPECT_EQ(node->instanceOf, definition);
}

TEST(dvfLibrary, ALevelPathTakesItsIconsFromTheRecipe) {
  dvfTestJob job(
      "attrFlag/Site=16\nattrIcon/Site=7\nattrFlag/Hall=16\nattrIcon/Hall=9\nattrFlag/Note=1");
  dvfFile* file = job.open("top.asm");
  dvfAssembly* node = file->rootDefinition;
  EXPECT_EQ(dvfAssemblyCreateLevelPath(file, node), node);

  const int32_t site = dvfFileRegisterAttribute(file, "Site");
  const int32_t hall = dvfFileRegisterAttribute(file, "Hall");
  EXPECT_EQ(dvfFileRegisterAttribute(file, "Site"), site);
  dvfFileSetAttributeValue(file, site, "Oslo");
  dvfFileSetAttributeValue(file, hall, "3/west");  // one level more than there are icons
  dvfFileSetAttributeValue(file, dvfFileRegisterAttribute(file, "Note"), "hidden");

  // Site gives the level Site_Oslo with icon 7. The value of Hall has two parts: Hall_3 gets icon
  // 9, and west is left with 0. Note gives no level.
  dvfAssembly* end = dvfAssemblyCreateLevelPath(file, node);
  EXPECT_STREQ(end->name, "west");
  EXPECT_STREQ(end->parent->name, "Hall_3");
  EXPECT_STREQ(end->parent->parent->name, "Site_Oslo");
  EXPECT_EQ(end->iconCode, 0);
  EXPECT_EQ(end->parent->iconCode, 9);
  EXPECT_EQ(end->parent->parent->iconCode, 7);

  // Without a value for Hall the path ends one attribute earlier, at the existing Site_Oslo node
  // and not at a copy.
  dvfFileSetAttributeValue(file, hall, nullptr);
  EXPECT_EQ(dvfAssemblyCreateLevelPath(file, node), end->parent->parent);
}

TEST(dvfLibraryOrder, WhatIsInstantiatedComesFirst) {
  Models job;
  dvfAssembly* plate = reference(job, nullptr, DVF_SOURCE_MODEL, "plate.prt");
  dvfAssembly* bolt = reference(job, nullptr, DVF_SOURCE_MODEL, "bolt.prt");
  dvfAssembly* sub = reference(job, nullptr, DVF_SOURCE_MODEL, "sub.asm");
  // The instances in this group are one level deeper.
  dvfAssembly* group = addInstance(job.file->rootDefinition, nullptr);
  addInstance(group, sub);
  addInstance(job.file->rootDefinition, plate);
  addInstance(sub, bolt);
  addInstance(sub, plate);
  // This library has neither a child nor a source, so the sorting deletes it. The pointer must not
  // be used afterwards.
  dvfAssembly* empty = dvfAssemblyCreate();
  dvfAssemblySetName(empty, "empty");
  dvfFileLibraryPush(job.file, empty);

  // Round 1 places the libraries of bolt and plate, which refer to nothing, in their former order.
  // Round 2 places that of sub, and round 3 that of top.
  dvfFileOrderLibraries(job.file);
  EXPECT_EQ(librariesOf(job.file), "lib_bolt.prt lib_plate.prt lib_sub.asm lib_top.asm");
  for (dvfAssembly* l = job.file->libraries; l; l = l->nextSibling) {
    EXPECT_FALSE((l->flags | l->firstChild->flags) &
                 (DVF_ASSEMBLY_UNPLACED | DVF_ASSEMBLY_UNRESOLVED));
  }
}

TEST(dvfLibraryOrder, DefinitionsOfOneLibraryAreOrderedToo) {
  Models job;
  dvfAssembly* first = reference(job, nullptr, DVF_SOURCE_MODEL, "sub.asm");
  dvfAssembly* second = dvfAssemblyCreate();
  dvfAssemblySetName(second, "second");
  dvfAssemblyAddChild(first->parent, second);
  // Both definitions are in one library, so this reference doesn't affect the order of the
  // libraries, only that of the definitions.
  addInstance(first, second);
  dvfFileOrderLibraries(job.file);
  EXPECT_EQ(first->parent->firstChild, second);
  EXPECT_EQ(first->parent->lastChild, first);
}

TEST(dvfLibraryOrder, CirclesAreReportedAndCut) {
  Models job;
  dvfAssembly* plate = reference(job, nullptr, DVF_SOURCE_MODEL, "plate.prt");
  dvfAssembly* bolt = reference(job, nullptr, DVF_SOURCE_MODEL, "bolt.prt");
  dvfAssembly* inPlate = addInstance(plate, bolt);
  dvfAssembly* inBolt = addInstance(bolt, plate);
  dvfAssembly* inItself = addInstance(bolt, bolt);

  // The circle between plate and bolt is cut while libraries are sorted. The instance of bolt in
  // itself stays within one library, so it is cut later, when definitions are sorted.
  dvfFileOrderLibraries(job.file);
  EXPECT_NE(dpgErrorGetLastCode(), 11100);
  // The negations turn the pointers into truth values, so this demands that exactly one of the two
  // links is gone.
  EXPECT_NE(!inPlate->instanceOf, !inBolt->instanceOf) << "one link is enough";
  const dvfAssembly* cut = inPlate->instanceOf ? inBolt : inPlate;
  EXPECT_STREQ(cut->name, cut == inPlate ? "bolt.prt" : "plate.prt");
  EXPECT_EQ(inItself->instanceOf, nullptr);
  // Only the length is compared, because the order depends on which link was cut. All three names
  // give 38 characters; the texts for broken lists are shorter.
  EXPECT_EQ(librariesOf(job.file).size(), strlen("lib_bolt.prt lib_plate.prt lib_top.asm"));
}
