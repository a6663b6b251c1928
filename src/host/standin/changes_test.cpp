/*
 * Backs up an assembly of which only a part is in memory, then opens the copies from the new
 * folder to prove that they suffice. The file left there beforehand isn't valid JSON, so opening
 * also fails unless the backup replaces it.
 */
#include <gtest/gtest.h>

#include "host/standin/files.h"
#include "host/standin/session.h"
#include "platform/plat/test_folder.h"

using namespace host;

// An assembly can only be opened in a new folder when the files of all its components are there.
TEST(Backup, BringsFilesOfComponentsThatAreNotInSession) {
  const TestFolder folder;
  folder.write("plate.prt", "{}");
  folder.write("bolt.prt", "{}");
  folder.write(
      "late.asm",
      R"({"components": [{"id": 7, "model": "plate.prt"}, {"id": 8, "model": "bolt.prt"}]})");
  // Only late.asm leads to bolt.prt, and lost.prt has no file, which mustn't make the backup fail.
  folder.write("top.asm", R"({"components": [
      {"id": 40, "model": "plate.prt"}, {"id": 41, "model": "late.asm", "loaded": false},
      {"id": 42, "model": "lost.prt", "loaded": false}]})");
  folder.write("new/plate.prt", "left by an earlier backup");
  session.directory = folder.path;
  Model* model = nullptr;
  ASSERT_EQ(retrieveModel("top", ZEM_MDL_ASSEMBLY, &model), 0);
  EXPECT_EQ(backup(model, folder.path + "new/"), 0);
  // These are top.asm and plate.prt.
  EXPECT_EQ(session.models.size(), 2u);  // as before
  eraseAll();

  session.directory = folder.path + "new/";
  for (const char* name : {"top", "late"}) {
    EXPECT_EQ(retrieveModel(name, ZEM_MDL_ASSEMBLY, &model), 0) << name;
  }
  eraseAll();
}
