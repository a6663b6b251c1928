#include "toolkit/files/services/versions_by_name.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/plat/env.h"
#include "platform/plat/file.h"
#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/names/path_text.h"
#include "toolkit/files/test_location.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/files/versions.h"
#include "toolkit/memory/array.h"
#include "toolkit/runtime/table.h"

namespace {

using Tree = std::map<std::string, std::string>;

std::u16string nameIn(const TestFolder& folder, const std::string& name) {
  return plat::ToUtf16("C:" + folder.path + name);
}

// Creates files whose contents are their own names.
void fill(const TestFolder& folder, const std::vector<std::string>& names) {
  for (const std::string& name : names) folder.write(name, name);
}

std::string contentsOf(FILE* file) {
  if (!file) return "";
  char text[100] = {};
  const size_t length = fread(text, 1, sizeof(text), file);
  fclose(file);
  return {text, length};
}

TEST(VersionsByName, SurviveWhoeverSavesAtTheSameTime) {
  constexpr int kProcesses = 8, kSaves = 25;
  const TestFolder folder;
  const std::u16string name = nameIn(folder, "a.prt");
  std::vector<pid_t> children;
  for (int process = 0; process < kProcesses; process++) {
    const pid_t child = fork();
    if (child == 0) {
      for (int save = 0; save < kSaves; save++) {
        FILE* const file = zem_spg_fopen(name.c_str(), 0, "w");
        if (!file || fprintf(file, "%d %d", process, save) < 0 || fclose(file) != 0) _exit(1);
      }
      _exit(0);
    }
    children.push_back(child);
  }
  for (const pid_t child : children) {
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  }
  std::set<std::string> saved;
  for (const auto& [file, text] : treeAt(folder.path)) saved.insert(text);
  EXPECT_EQ(saved.size(), size_t{kProcesses * kSaves});
}

TEST(VersionsByName, TheRightOneIsRead) {
  const struct {
    const char* what;
    std::vector<std::string> files;
    const char* name;
    int32_t version;
    const char* found;  // "": no file is opened
  } cases[] = {
      {"the newest", {"a.prt.1", "a.prt.3", "a.prt"}, "A.PRT", 0, "a.prt.3"},
      {"none", {"b.prt.1"}, "a.prt", 0, ""},
      {"a given one", {"a.prt.1", "a.prt.3"}, "a.prt", 1, "a.prt.1"},
      {"the first without a number", {"a.prt"}, "a.prt", 1, "a.prt"},
      {"the first of a longer name", {"a.b.prt", "a.b"}, "a.b.prt", 1, "a.b.prt"},
      {"a missing one", {"a.prt"}, "a.prt", 2, ""},
      {"as named", {"a.prt.1", "a.prt.2"}, "a.prt.1", -1, "a.prt.1"},
      {"as named, another one", {"a.prt"}, "a.prt.2", -1, ""},
      {"as spelt", {"Bolt.PRT.1", "bolt.prt.1"}, "Bolt.PRT", 0, "Bolt.PRT.1"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const TestFolder folder;
    fill(folder, c.files);
    EXPECT_EQ(contentsOf(zem_spg_fopen(nameIn(folder, c.name).c_str(), c.version, "r")), c.found);
  }
}

TEST(VersionsByName, TheRightOneIsWritten) {
  const std::string longName(120, 'a');
  const struct {
    const char* what;
    std::vector<std::string> files;
    std::string name;
    int32_t version;
    const char* mode;
    const char* written;  // null: no file is written
  } cases[] = {
      {"the next", {"Sub/a.prt.1", "Sub/a.prt.3"}, "Sub\\A.PRT", 0, "w", "Sub/a.prt.4"},
      {"the first", {}, "A.PRT", 0, "w", "a.prt.1"},
      {"behind one without a number", {"a.prt"}, "a.prt", 0, "w", "a.prt.2"},
      {"a given one", {"a.prt.1"}, "a.prt", 1, "w", "a.prt.1"},
      {"none after the last", {"a.prt.32767"}, "a.prt", 0, "w", nullptr},
      {"none beyond the last", {}, "a.prt", 32768, "w", nullptr},
      {"added to the newest", {"a.prt.1", "a.prt.2"}, "a.prt", 0, "a", "a.prt.2"},
      {"added to one without a number", {"a.prt"}, "a.prt", 0, "a", "a.prt"},
      {"added to nothing", {}, "a.prt", 0, "a", "a.prt.1"},
      {"as named", {}, "A.prt.7", -1, "w", "a.prt.7"},
      {"a name that is too long", {}, longName, 0, "w", nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const TestFolder folder;
    fill(folder, c.files);
    Tree expected = treeAt(folder.path);
    FILE* const file = zem_spg_fopen(nameIn(folder, c.name).c_str(), c.version, c.mode);
    EXPECT_EQ(file != nullptr, c.written != nullptr);
    if (file) {
      fputs("new", file);
      fclose(file);
      expected[c.written] = *c.mode == 'a' ? expected[c.written] + "new" : "new";
    }
    EXPECT_EQ(treeAt(folder.path), expected);
  }
}

TEST(VersionsByName, AreNotAddedTwice) {
  const TestFolder folder;
  fill(folder, {"a.prt.5"});
  const std::u16string name = nameIn(folder, "a.prt.5");
  FILE* file = stdin;
  EXPECT_EQ(reportsOf([&] { file = zem_spg_fopen(name.c_str(), 2, "r"); }),
            "zem_spg_fopen:  wrong in_version, file not open (INFO MESSAGE)\n");
  EXPECT_EQ(file, nullptr);
  EXPECT_EQ(reportsOf([&] { file = zem_spg_try_rol_fopen(name.c_str(), nullptr, nullptr); }),
            "zem_spg_try_rol_fopen:  file has version, file not open (INFO MESSAGE)\n");
  EXPECT_EQ(file, nullptr);
}

TEST(VersionsByName, AreListedFromTheFirst) {
  const TestFolder folder;
  fill(folder, {"a.prt.3", "a.prt.1", "a.prt.2", "b.prt"});
  uint16_t* versions = nullptr;
  const auto list = [&](const char* name) {
    const int32_t count = zem_get_all_versions(nameIn(folder, name).c_str(), &versions, 0, 0);
    EXPECT_EQ(count, xar_count(&versions));
    const auto all = xar_elements(versions);
    const std::vector<uint16_t> copy(all.begin(), all.end());
    xar_free(&versions);
    return copy;
  };
  EXPECT_EQ(list("a.prt"), (std::vector<uint16_t>{1, 2, 3}));
  EXPECT_EQ(list("b.prt"), (std::vector<uint16_t>{1}));
  EXPECT_EQ(list("c.prt"), (std::vector<uint16_t>{}));

  const std::u16string unnumbered = nameIn(folder, "b.prt");
  EXPECT_EQ(zem_get_highest_version(unnumbered.c_str()), 1);
  set_unversioned_as_one(0);
  EXPECT_EQ(zem_get_highest_version(unnumbered.c_str()), 0);
  set_unversioned_as_one(1);
}

TEST(VersionsByName, TheNewestTellsItsName) {
  const TestFolder folder;
  fill(folder, {"a.prt.3", "part.prt"});
  const struct {
    const char *name, *found;
    int32_t version;
  } cases[] = {{"a.prt", "a.prt.3", 3}, {"Part.PRT", "part.prt", 1}};
  for (const auto& c : cases) {
    pfaText opened = {};
    int32_t version = 0;
    EXPECT_EQ(contentsOf(zem_spg_try_rol_fopen(nameIn(folder, c.name).c_str(), opened, &version)),
              c.found);
    EXPECT_EQ(contentsOf(btk_wfopen(opened, u"r")), c.found);
    EXPECT_EQ(version, c.version);
  }
}

TEST(VersionsByName, NamesAreOpenedAsTheyStand) {
  const TestFolder folder;
  fill(folder, {"Sub/Part.PRT.1"});
  EXPECT_EQ(contentsOf(versioned_fopen_w(nameIn(folder, "sub\\part.prt.1").c_str(), "r")),
            "Sub/Part.PRT.1");
  EXPECT_EQ(versioned_fopen_w(nameIn(folder, "none").c_str(), "r"), nullptr);
  fclose(versioned_fopen_w(nameIn(folder, "Sub\\Part.PRT.2").c_str(), "w"));
  const pfaOwner read(pfa_fopen_versioned_name(nameIn(folder, "sub\\part.prt.1").c_str(), "rb"));
  EXPECT_TRUE(pfa_is_open(read.get()));
  const pfaOwner written(pfa_fopen_versioned_name(nameIn(folder, "Sub\\Part.PRT.4").c_str(), "wb"));
  EXPECT_TRUE(folder.has("Sub/part.prt.4"));
  const int32_t made = zem_versioned_open(nameIn(folder, "Sub\\Part.PRT.3").c_str(),
                                          win::OPEN_WRITE | win::OPEN_CREATE, 0600);
  EXPECT_EQ(btk_close(made), 0);
  EXPECT_EQ(btk_close(zem_versioned_open(nameIn(folder, "SUB\\PART.prt.3").c_str(), 0, 0)), 0);
  EXPECT_EQ(zem_versioned_open(nameIn(folder, "none").c_str(), 0, 0), -1);
  EXPECT_TRUE(folder.has("Sub/part.prt.2"));
  EXPECT_TRUE(folder.has("Sub/part.prt.3"));

  plat::PutEnv("versioned=part");
  const pfaOwner dollar(pfa_fopen_versioned_name(nameIn(folder, "Sub\\$versioned").c_str(), "wb"));
  EXPECT_TRUE(folder.has("Sub/$versioned"));
}

TEST(VersionsByName, WhatWasSavedIsReadUnderTheSameName) {
  const struct {
    const char* what;
    std::vector<std::string> old;
    const char* name;
  } cases[] = {{"in capitals", {"NOTES.TXT"}, "NOTES.TXT"},
               {"with versions", {"PLAN.TXT.1"}, "PLAN.TXT"},
               {"a model of another program", {"BOLT.STP"}, "BOLT.STP"},
               {"beside a third spelling", {"Notes.TXT"}, "NOTES.TXT"},
               {"with an umlaut", {}, "\u00C4RGER.txt"},
               {"a model with an umlaut", {"T\u00DCR.PRT.1"}, "T\u00DCR.PRT"}};
  const auto isSaved = [](FILE* file) { return file && fputs("new", file) >= 0 && !fclose(file); };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    for (const bool hasVersions : {false, true}) {
      const TestFolder folder;
      fill(folder, c.old);
      const std::u16string path = nameIn(folder, c.name);
      const auto open = [&](const char* mode) {
        return hasVersions ? zem_spg_fopen(path.c_str(), BTK_VERSION_BY_MODE, mode)
                           : versioned_fopen_w(path.c_str(), mode);
      };
      EXPECT_TRUE(isSaved(open("w")));
      EXPECT_EQ(contentsOf(open("r")), "new") << hasVersions;
      EXPECT_EQ(contentsOf(open("rb")), "new") << hasVersions;
    }
  }
}

// ---- Locations that distinguish upper and lower case

int32_t isThereAsSpelt(pfa* file, int32_t, int32_t) {
  pfaText name;
  const int32_t status = pfa_get_full_wname(file, name);
  return status == 0 && plat::ExistsAsSpelt(plat::ToUtf8(name).c_str() + sizeof("test:") - 1);
}

TEST(VersionsByName, OtherSpellingsAreTried) {
  TestLocation location;
  location.answer(PfaCaseSensitiveLoc, 1);
  location.take(PfaAccess);
  pfa_loc_register_append(TestLocation::kType);
  pfaRegister<PfaAccess, isThereAsSpelt>(TestLocation::kType);
  pfa_loc_register_setup(0);
  const struct {
    const char *name, *onDisk;
    bool isFound;
  } cases[] = {{"name.prt", "NAME.PRT", true},
               {"Name.Prt", "name.PRT", true},
               {"Name.Prt.1", "NAME.prt", true},
               {"Name.Prt", "nAME.prt", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.onDisk);
    const TestFolder folder;
    fill(folder, {c.onDisk});
    const std::u16string start = plat::ToUtf16("test:C:" + folder.path);
    pfaText found;
    EXPECT_EQ(find_existing_file_name((start + plat::ToUtf16(c.name)).c_str(), found), c.isFound);
    const std::string name = c.isFound ? c.onDisk : c.name;
    EXPECT_EQ(plat::ToUtf8(found).substr(plat::ToUtf8(found).rfind('\\') + 1), name);
  }
  pfa_loc_register_append(TestLocation::kType);
  pfa_loc_method_unregister(TestLocation::kType, PfaAccess);
  pfa_loc_register_setup(0);
}

}  // namespace
