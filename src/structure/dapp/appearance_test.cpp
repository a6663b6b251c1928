#include "structure/dapp/appearance.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/dpg/memory.h"
#include "structure/dapp/file.h"

namespace {

struct Table {
  dappFile* file = dappFileCreate();
  ~Table() { dappFileDelete(file); }

  // Adds an appearance as callers should: creates it, adds it, and deletes it if the table has an
  // equal one.
  dappAppearance* add(const char* name, float red) {
    const float colour[3] = {red, 0, 0};
    dappAppearance* mine = dappAppearanceCreate();
    mine->material = dappFileGetColourMaterial(file, colour);
    dappAppearanceSetName(mine, name);
    return dappFileKeep(file, mine);
  }

  int count() const {
    int count = 0;
    for (dappAppearance* a = file->appearances.first; a; a = a->next) count++;
    return count;
  }
};

}  // namespace

TEST(dappAppearance, DigestNamesWhatDiffersFromTheDefault) {
  const struct {
    const char* digest;
    void (*change)(dappAppearance*);
  } cases[] = {
      {"DEFAULT", [](dappAppearance*) {}},
      {"Dff0000", [](dappAppearance* a) { a->material->diffuse[1] = a->material->diffuse[2] = 0; }},
      {"O80", [](dappAppearance* a) { a->material->opacity = 0.5f; }},
      {"S00000040", [](dappAppearance* a) { a->material->shininess = 32; }},
      {"A00ffffE000001",
       [](dappAppearance* a) {
         a->material->ambient[0] = 0;
         a->material->emissive[2] = 1 / 255.0f;
       }},
      {"Twood.png10", [](dappAppearance* a) { a->diffuseTexture->clampU = 1; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.digest);
    dappAppearance* appearance = dappAppearanceCreate();
    appearance->material = dappMaterialCreate();
    dappTexture* texture = dappTextureCreate();
    dappTextureSetName(texture, "wood.png");
    if (c.digest[0] == 'T') appearance->diffuseTexture = texture;
    c.change(appearance);
    dappAppearanceSetDefaultName(appearance);
    EXPECT_STREQ(appearance->name, c.digest);
    dappTextureDelete(texture);
    dappMaterialDelete(appearance->material);
    dappAppearanceDelete(appearance);
  }
}

TEST(dappFile, NumbersDifferentAppearancesOfOneNameAndSharesEqualOnes) {
  Table table;
  dappAppearance* first = table.add("red", 1.0f);
  EXPECT_EQ(table.add("red", 1.0f), first);
  dappAppearance* second = table.add("red", 0.5f);
  EXPECT_STREQ(second->name, "red_0");
  EXPECT_STREQ(table.add("red", 0.25f)->name, "red_1");
  EXPECT_EQ(table.add("red", 0.5f), second) << "an appearance that was renamed once";
  EXPECT_EQ(table.count(), 3);
  EXPECT_EQ(table.file->appearances.last->next, nullptr);
}

TEST(dappFile, ANameWithManyAppearancesLosesNone) {
  Table table;
  // 1,100 appearances that differ only in `setting`.
  for (int i = 0; i < 1100; i++) {
    dappAppearance* appearance = dappAppearanceCreate();
    dappAppearanceSetName(appearance, "red");
    appearance->setting = i;
    ASSERT_EQ(dappFileAddAppearance(table.file, appearance), appearance);
  }
  EXPECT_STREQ(table.file->appearances.last->name, "red_1098");
}

TEST(dappFile, ColoursThatGiveTheSameBytesShareOneAppearance) {
  Table table;
  const float colour[3] = {0, 0.5f, 1};
  const float nearly[3] = {0.0001f, 0.5001f, 1};
  dappAppearance* appearance = dappFileGetColourAppearance(table.file, colour);
  EXPECT_STREQ(appearance->name, "C0080ff");
  EXPECT_FLOAT_EQ(appearance->material->diffuse[1], 0.425f);
  EXPECT_EQ(dappFileGetColourAppearance(table.file, nearly), appearance);
  EXPECT_EQ(dappFileGetColourMaterial(table.file, nearly), appearance->material);
  EXPECT_EQ(table.file->materials.first, table.file->materials.last);
}

TEST(dappFile, RefusesAnAppearanceWithoutAName) {
  Table table;
  dappAppearance* nameless = dappAppearanceCreate();
  EXPECT_EQ(dappFileAddAppearance(table.file, nameless), nullptr);
  dappAppearanceDelete(nameless);
}

TEST(dappFile, DeletedEntriesLeaveNoReferenceBehind) {
  Table table;
  dappTexture* texture = dappTextureCreate();
  dappTextureSetName(texture, "wood.png");
  dappFileAddTexture(table.file, texture);
  dappAppearance* appearance = table.add("wood", 1);
  appearance->bumpTexture = texture;

  dappTextureDelete(texture);
  dappMaterialDelete(appearance->material);
  EXPECT_EQ(appearance->bumpTexture, nullptr);
  EXPECT_EQ(appearance->material, nullptr);
  EXPECT_EQ(table.file->textures.first, nullptr);
  EXPECT_EQ(table.file->textures.last, nullptr);

  dappAppearanceDelete(appearance);
  EXPECT_EQ(dappFileFindAppearance(table.file, "wood"), nullptr);
}

TEST(dappFile, ACopyStandsOnItsOwn) {
  auto* original = new Table;
  dappAppearance* source = original->add("red", 1);
  dappTexture* texture = dappTextureCreate();
  dappTextureSetName(texture, "wood.png");
  source->diffuseTexture = dappFileAddTexture(original->file, texture);

  dappFile* copy = dappFileCopy(original->file, true);
  dappAppearance* twin = dappFileFindAppearance(copy, "red");
  ASSERT_NE(twin, nullptr);
  EXPECT_EQ(source->forward, twin);
  EXPECT_EQ(twin->forward, source);
  EXPECT_EQ(dappAppearanceCompare(source, twin), 0);

  delete original;
  EXPECT_EQ(twin->material->owner, copy);
  EXPECT_STREQ(twin->diffuseTexture->name, "wood.png");
  dappFileDelete(copy);
}

TEST(dappFile, FindsAnEntryThatWasRenamedInTheTable) {
  Table table;
  dappAppearance* appearance = table.add("old", 1);
  dappAppearanceSetName(appearance, "new");
  EXPECT_EQ(dappFileFindAppearance(table.file, "new"), appearance);
  EXPECT_EQ(dappFileFindAppearance(table.file, "old"), nullptr);
}
