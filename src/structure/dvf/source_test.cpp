#include "structure/dvf/source.h"

#include <gtest/gtest.h>

#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/test_file.h"

TEST(dvfSource, ARequestTakesARecordOfAKindThatFits) {
  const struct {
    const char* name;
    int32_t record;
    int32_t request;
    bool same;     // the request may use the record
    int32_t kind;  // kind of the record afterwards
  } cases[] = {
      {"equal", DVF_SOURCE_MODEL, DVF_SOURCE_MODEL, true, DVF_SOURCE_MODEL},
      {"now converted here", DVF_SOURCE_SEPARATE, DVF_SOURCE_MODEL, true, DVF_SOURCE_MODEL},
      {"found after all", DVF_SOURCE_MISSING, DVF_SOURCE_SEPARATE, true, DVF_SOURCE_SEPARATE},
      {"missing later", DVF_SOURCE_SEPARATE, DVF_SOURCE_MISSING, true, DVF_SOURCE_SEPARATE},
      {"known model", DVF_SOURCE_MODEL, DVF_SOURCE_SEPARATE, true, DVF_SOURCE_MODEL},
      {"the node itself", DVF_SOURCE_MODEL, DVF_SOURCE_SELF, false, DVF_SOURCE_MODEL},
      {"texture", DVF_SOURCE_TEXTURE_MISSING, DVF_SOURCE_TEXTURE, true, DVF_SOURCE_TEXTURE},
      {"known texture", DVF_SOURCE_TEXTURE, DVF_SOURCE_TEXTURE_MISSING, true, DVF_SOURCE_TEXTURE},
      {"no texture", DVF_SOURCE_MODEL, DVF_SOURCE_TEXTURE, false, DVF_SOURCE_MODEL},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvfTestFile file;
    dvfSource* record =
        dvfFileFindSource(file.get(), c.record, "a", nullptr, nullptr, nullptr, nullptr, true);
    EXPECT_EQ(
        dvfFileFindSource(file.get(), c.request, "a", nullptr, nullptr, nullptr, nullptr, false),
        c.record == c.request ? record : nullptr)
        << "without create only the same kind";
    dvfSource* found =
        dvfFileFindSource(file.get(), c.request, "a", nullptr, nullptr, nullptr, nullptr, true);
    EXPECT_EQ(found == record, c.same);
    EXPECT_EQ(record->kind, c.kind);
  }
}

TEST(dvfSource, AllTextsTellModelsApart) {
  dvfTestFile file;
  const auto find = [&](const char* path, const char* workspace, const char* part, const char* form,
                        const char* output, bool create) {
    return dvfFileFindSource(file.get(), DVF_SOURCE_MODEL, path, workspace, part, form, output,
                             create);
  };
  dvfSource* bolt = find("bolt", nullptr, nullptr, nullptr, "out/bolt", true);
  EXPECT_EQ(find("bolt", nullptr, nullptr, nullptr, nullptr, false), bolt);
  EXPECT_EQ(find("bolt", nullptr, nullptr, nullptr, "out/bolt.kss", false), bolt);
  EXPECT_EQ(find("bolt", nullptr, nullptr, nullptr, "other", false), nullptr);
  EXPECT_EQ(find("bolt", nullptr, "", nullptr, nullptr, false), nullptr) << "null isn't empty";
  EXPECT_EQ(find("bolt", nullptr, nullptr, "m6", nullptr, false), nullptr);
  EXPECT_EQ(find(nullptr, "bolt", nullptr, nullptr, nullptr, false), nullptr);

  dvfSource* link = dvfFileAddExternalReference(file.get(), "bolt", "http://bolts");
  EXPECT_NE(link, bolt);
  EXPECT_EQ(dvfFileAddExternalReference(file.get(), "bolt", "http://bolts"), link);
  EXPECT_EQ(bolt->next, link);
}

TEST(dvfSource, TheLowestLevelIsKept) {
  dvfTestFile file;
  const auto levelGet = dvfDriver.levelGet;
  static int32_t level;
  dvfDriver.levelGet = [] { return level; };
  dvfSource* source = nullptr;
  for (int32_t next : {3, 5, 2, 4}) {
    level = next;
    source = dvfFileFindSource(file.get(), DVF_SOURCE_MODEL, "a", nullptr, nullptr, nullptr,
                               nullptr, true);
  }
  EXPECT_EQ(source->level, 2);
  dvfDriver.levelGet = levelGet;
}
