/*
 * Checks how names lead to files on disk: conversion of the text alone, lookup without regard to
 * case, choice of the newest version, and listings with patterns. Apart from the two tables that
 * need no disk, each test fills its own test folder with empty files and asks for names in it. The
 * folder's path ends in a slash, so names are appended to it directly. Lookups may answer from a
 * remembered listing, which is why some questions are asked more than once.
 */
#include "platform/plat/path.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>

#include "platform/plat/find.h"
#include "platform/plat/test_folder.h"

namespace {

// A drive without a separator after it gives a relative name: "C:part" becomes "part", while
// "C:\models\..." starts at the root.
TEST(Path, EveryFormLeadsToItsLinuxFile) {
  const struct {
    const char* given;
    const char* path;
  } cases[] = {
      {"/home/x/part", "/home/x/part"},
      {"C:\\models\\part.prt.3", "/models/part.prt.3"},
      {"c:/models/part.prt.3", "/models/part.prt.3"},
      {"\\models\\part", "/models/part"},
      {"sub\\part", "sub/part"},
      {"C:part", "part"},
      {"\\\\?\\C:\\models\\part", "/models/part"},
      {"NUL", "/dev/null"},
      {"D:\\x", ""},
      {"\\\\server\\share\\x", ""},
      {"\\\\?\\UNC\\server\\x", ""},
      {"", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(plat::LinuxPath(c.given), c.path) << c.given;
}

TEST(Path, ANameOfAnotherCaseIsFoundOnlyWhenTheExactOneIsMissing) {
  const TestFolder folder;
  const std::string& at = folder.path;
  folder.write("Models/Top.asm", "");
  folder.write("Models/TOP.asm", "");
  // Both files match without regard to case, and neither starts with the same letter as "top.ASM",
  // so the common start is 0 characters for each. Sorted order then decides: "TOP.asm" comes
  // before "Top.asm", since 'O' sorts before 'o'.
  EXPECT_EQ(plat::ExistingPath(at + "models/top.ASM"), at + "Models/TOP.asm");
  EXPECT_EQ(plat::ExistingPath(at + "Models/Top.asm"), at + "Models/Top.asm");
  // Without a match even the folder keeps the case that was asked for, although "Models" exists.
  EXPECT_EQ(plat::ExistingPath(at + "models/no.asm"), at + "models/no.asm");
  EXPECT_EQ(plat::NewPath(at + "models/top.asm"), at + "Models/top.asm");

  for (const char* name : {"PIN.prt", "pin.Prt", "Nut.prt", "NUT.prt.2"}) folder.write(name, "");
  // "pin.Prt" shares the 4 characters "pin." with the name and "PIN.prt" shares none, so it wins
  // although it sorts later.
  EXPECT_EQ(plat::ExistingPath(at + "pin.prt"), at + "pin.Prt") << "spelt alike but for the end";
  EXPECT_TRUE(plat::HasOtherSpelling(at + "pin.Prt"));
  // "NUT.prt.2" counts as another spelling of "Nut.prt" once its version is left off.
  EXPECT_TRUE(plat::HasOtherSpelling(at + "Nut.prt"));
  EXPECT_FALSE(plat::HasOtherSpelling(at + "Models"));
}

TEST(Path, LettersOfAllLanguagesHaveCase) {
  const TestFolder folder;
  const std::string& at = folder.path;
  folder.write("Größe/ГАЙКА.prt", "");
  folder.write("Größe/Вал.prt.2", "");
  for (int time = 0; time < 3; time++) {  // also when the folder's entries are known
    EXPECT_EQ(plat::ExistingPath(at + "GRÖßE/Гайка.PRT"), at + "Größe/ГАЙКА.prt");
    EXPECT_EQ(plat::ExistingVersion(at + "GRÖßE/ВАЛ.prt"), at + "Größe/Вал.prt.2");
  }
  // The file is "Вал.prt.2". Without its version it differs from this name only in case, and it
  // equals the next one.
  EXPECT_TRUE(plat::HasOtherSpelling(at + "Größe/вал.prt"));
  EXPECT_FALSE(plat::HasOtherSpelling(at + "Größe/Вал.prt"));
  EXPECT_EQ(plat::Find(at + "größe/г*").size(), 1u);
}

TEST(Path, AFolderIsListedAgainOnlyWhenItHasChanged) {
  const TestFolder folder;
  const std::string& at = folder.path;
  const auto setTime = [&](int hours) {
    std::filesystem::last_write_time(
        at, std::filesystem::file_time_type::clock::now() - std::chrono::hours(hours));
    // Read back, since the file system may store the time less precisely than it was given.
    return std::filesystem::last_write_time(at);
  };
  folder.write("Top.asm", "");
  EXPECT_EQ(plat::ExistingPath(at + "new.asm"), at + "new.asm");
  folder.write("NEW.asm", "");  // perhaps before the file system's clock has advanced
  EXPECT_EQ(plat::ExistingPath(at + "new.asm"), at + "NEW.asm");

  const auto time = setTime(1);
  for (int time = 0; time < 2; time++) {  // the first question reads no listing, the second does
    EXPECT_EQ(plat::ExistingPath(at + "late.asm"), at + "late.asm");
  }
  folder.write("LATE.asm", "");
  // Writing the file has moved the folder's time, so the old one is put back to hide the change.
  // That the lookup then misses "LATE.asm" shows that it used the remembered listing.
  std::filesystem::last_write_time(at, time);
  EXPECT_EQ(plat::ExistingPath(at + "late.asm"), at + "late.asm") << "the list was read again";
  // This time is an hour older than the remembered one, so a difference in either direction has to
  // count as a change.
  setTime(2);
  EXPECT_EQ(plat::ExistingPath(at + "late.asm"), at + "LATE.asm");
}

TEST(Path, AModelMayHaveVersions) {
  const TestFolder folder;
  const std::string& at = folder.path;
  for (const char* name :
       {"bolt.prt.9", "bolt.prt.10", "bolt.prt.x", "bolt.prtx.11", "BOLT.prt.12", "nut.prt",
        "nut.prt.1", "Pin.prt", "PIN.prt.2", "pin.prt.1", "Cap.prt.1", "rod.prt.", "Rod.prt"}) {
    folder.write(name, "");
  }
  // Versions compare as numbers, so 10 beats 9, and "x" or an empty version isn't one. The exact
  // case goes first: "bolt.prt" ignores "BOLT.prt.12", and "pin.prt" takes its version 1 rather
  // than the file "Pin.prt". Within one step the plain file beats its versions, as for "nut.prt"
  // and "PIN.PRT".
  const struct {
    const char* asked;
    const char* found;
  } cases[] = {
      {"bolt.prt", "bolt.prt.10"}, {"bolt.prt.9", "bolt.prt.9"}, {"Bolt.prt", "BOLT.prt.12"},
      {"nut.prt", "nut.prt"},      {"pin.prt", "pin.prt.1"},     {"PIN.PRT", "Pin.prt"},
      {"cap.prt", "Cap.prt.1"},    {"rod.prt", "Rod.prt"},       {"absent.prt", ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(plat::ExistingVersion(at + c.asked), *c.found ? at + c.found : "") << c.asked;
  }
  folder.write("Models/nut.prt.2", "");
  EXPECT_EQ(plat::ExistingVersion(at + "models/nut.prt"), at + "Models/nut.prt.2");
}

TEST(Find, ListingsAreSortedAndMatchIgnoringCase) {
  const TestFolder folder;
  const std::string& at = folder.path;
  for (const char* name : {"b.PRT", "A.prt", "c.prt.2", "back\\slash.prt", "d"}) {
    folder.write(name, "");
  }
  std::string found;
  for (const plat::FoundFile& file : plat::Find(at + "*.prt")) found += file.name + " ";
  EXPECT_EQ(found, "A.prt b.PRT ");
  // As in Windows, "*.*" also matches "d", which has no dot. The fifth file is left out, as it was
  // above, because of the backslash in its name.
  EXPECT_EQ(plat::Find(at + "*.*").size(), 4u);
  EXPECT_TRUE(plat::Find(at + "none/*").empty());
}

TEST(Find, Patterns) {
  const struct {
    const char* pattern;
    const char* name;
    bool matches;
  } cases[] = {
      {"a*b*c", "aXbYbc", true},    {"a?c", "ac", false},  {"*", "", true},
      {"*.prt*", "x.PRT.12", true}, {"a*b", "ab*", false}, {"?.prt", "ö.prt", true},
  };
  // A `?` needs exactly one character, which may take several bytes, such as "ö" in UTF-8. A `*`
  // in the name is an ordinary character, so "a*b" doesn't match "ab*".
  for (const auto& c : cases) EXPECT_EQ(plat::MatchName(c.pattern, c.name), c.matches) << c.pattern;
}

}  // namespace
