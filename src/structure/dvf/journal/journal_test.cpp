#include "structure/dvf/journal/journal.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "platform/plat/file.h"
#include "structure/dvf/journal/job_folder.h"
#include "structure/dvf/journal/move_list.h"
#include "structure/dvf/journal/recovery.h"
#include "structure/dvf/journal/user_reach.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/test_file.h"

namespace fs = std::filesystem;

TEST(dvfFileMoveOutputs, MovesAllFilesOrNone) {
  dvfTestFile file;
  file.write("out/frame.ini", "old");
  for (const char* name : {"one.ol", "frame.ini"}) {
    const std::string path = dvfFileOutputPath(file.get(), name, nullptr);
    std::ofstream(dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_TICKET, path)) << "new";
  }
  const auto started =
      dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_SHAPE, file.folder + "/out/2");
  std::string mainOutput;
  EXPECT_FALSE(dvfFileMoveOutputs(file.get(), &mainOutput)) << "somebody removed " << started;
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("No such file"));
  EXPECT_EQ(file.read("out/frame.ini"), "old");
  EXPECT_FALSE(file.temporary.has("out/one.ol"));
  EXPECT_FALSE(file.temporary.has("out/.unfinished_1"));
}

// Leaves what a job with two output folders leaves when it is killed at its end. If `isWhole`, it
// has just listed its moves in both, else only in "sub".
void leaveTwoFolders(const TestFolder& folder, bool isWhole) {
  folder.write("frame.kss", "old");
  folder.write("sub/bolt.kss", "old");
  const auto job = [&] {
    journal::JobFolder first(folder.path), other(folder.path + "sub/");
    const auto write = [](journal::JobFolder* place, const std::string& name) {
      std::ofstream(place->add({.kind = DVF_OUTPUT_FILE_STRUCTURE,
                                .name = name,
                                .path = place->path() + name,
                                .root = ""}))
          << "new";
    };
    write(&first, "frame.kss");
    write(&other, "bolt.kss");
    other.follow(&first);
    _exit(other.prepare() && (!isWhole || first.prepare()) ? 0 : 1);
  };
  EXPECT_EXIT(job(), testing::ExitedWithCode(0), "");
}

void recoverIn(const std::string& folder) {
  journal::recoverAll(folder, {journal::placeOf(folder)});
}

TEST(recoverAll, CompletesAJobInAllItsFoldersOrInNone) {
  const struct {
    const char* name;
    bool isWhole;
    const char *next, *last;  // folders in which the next jobs work
  } cases[] = {{"whole, found in the first folder", true, "", "sub/"},
               {"whole, found in the other", true, "sub/", ""},
               {"not whole, found in the first folder", false, "", "sub/"},
               {"not whole, found in the other", false, "sub/", ""}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TestFolder folder;
    leaveTwoFolders(folder, c.isWhole);
    recoverIn(folder.path + c.next);
    const std::string expected = c.isWhole ? "newnew" : "oldold";
    EXPECT_EQ(folder.read("frame.kss") + folder.read("sub/bolt.kss"), expected);
    recoverIn(folder.path + c.last);
    EXPECT_EQ(folder.read("frame.kss") + folder.read("sub/bolt.kss"), expected);
    EXPECT_EQ(std::distance(fs::recursive_directory_iterator(folder.path), {}), 3);
  }
}

// The list of another user may lead to folders that are closed to him.
TEST(recoverAll, CompletesForOthersWhereTheyMayGo) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  for (const bool isOpen : {true, false}) {
    SCOPED_TRACE(isOpen ? "open" : "closed");
    const TestFolder folder;
    leaveTwoFolders(folder, true);
    fs::permissions(folder.path, fs::perms(0777));
    fs::permissions(folder.path + "sub", fs::perms(isOpen ? 0777 : 0755));
    for (const char* list : {".unfinished_1", "sub/.unfinished_1"}) {
      ASSERT_EQ(chown((folder.path + list).c_str(), 65534, 65534), 0);
    }
    recoverIn(folder.path);
    EXPECT_EQ(folder.read("frame.kss") + folder.read("sub/bolt.kss"), isOpen ? "newnew" : "oldold");
  }
}

// Nobody may remove or replace a file on a server while somebody else has it open. Here a folder is
// in the way.
TEST(dvfFileMoveOutputs, AFailedMoveIsUndone) {
  const TestFolder folder;
  for (const char* name : {"frame.kss", "sub/frame.ol", "frame.ksz/in"}) folder.write(name, "old");
  journal::MoveList list = {.folder = folder.path,
                            .path = folder.path + ".unfinished_1",
                            .files = 3,
                            .steps = {{"-", "frame.kss"},
                                      {"-", "sub/frame.ol"},
                                      {"1", "sub/frame.ol"},
                                      {"2", "frame.kss"},
                                      {"3", "frame.ksz"}}};
  for (const char* number : {"1", "2", "3"}) {
    folder.write(std::string(".unfinished_1_") + number, "new");
  }
  std::string failed;
  EXPECT_FALSE(journal::carryOut({&list}, &failed));
  EXPECT_EQ(errno, EISDIR);
  EXPECT_EQ(failed, folder.path + "frame.ksz");
  EXPECT_EQ(folder.read("frame.kss") + folder.read("sub/frame.ol"), "oldold");
  fs::remove_all(folder.path + "frame.ksz");
  EXPECT_TRUE(journal::carryOut({&list}, &failed));
  EXPECT_EQ(folder.read("frame.kss") + folder.read("sub/frame.ol"), "newnew");
  EXPECT_EQ(std::distance(fs::recursive_directory_iterator(folder.path), {}), 4);
}

TEST(dvfFileMoveOutputs, AFailedMoveIsUndoneInAllFolders) {
  const TestFolder folder;
  for (const char* name : {"frame.kss", "a/bolt.kss", "b/nut.kss/in"}) folder.write(name, "old");
  const auto listOf = [&](const std::string& place, const std::string& name) {
    folder.write(place + ".unfinished_1_1", "new");
    return journal::MoveList{.folder = folder.path + place,
                             .path = folder.path + place + ".unfinished_1",
                             .files = 1,
                             .steps = {{"-", name}, {"1", name}}};
  };
  const auto frame = listOf("", "frame.kss"), bolt = listOf("a/", "bolt.kss");
  auto nut = listOf("b/", "nut.kss");
  nut.steps.erase(nut.steps.begin());
  std::string failed;
  EXPECT_FALSE(journal::carryOut({&frame, &nut, &bolt}, &failed));
  EXPECT_EQ(failed, folder.path + "b/nut.kss");
  EXPECT_EQ(folder.read("frame.kss") + folder.read("a/bolt.kss"), "oldold");
}

TEST(dvfFileMoveOutputs, AFailedMoveGivesEarlierCompanionsBack) {
  const TestFolder folder;
  folder.write("frame.mat", "old");
  journal::JobFolder job(folder.path);
  const auto write = [&](dvfOutputKind kind, const std::string& name) {
    const std::string path = folder.path + name;
    std::ofstream(job.add({.kind = kind, .name = name, .path = path, .root = ""})) << "new";
  };
  write(DVF_OUTPUT_FILE_COMPANION, "frame.mat");
  write(DVF_OUTPUT_FILE_STRUCTURE, "frame.vdi");
  ASSERT_TRUE(job.prepare());
  fs::create_directory(folder.path + "frame.vdi");
  std::string failed;
  EXPECT_FALSE(journal::carryOut({&job.list()}, &failed));
  EXPECT_EQ(folder.read("frame.mat"), "old");
}

// If the job is killed while it moves its files, nobody can open a product without its parts.
TEST(dvfFileMoveOutputs, TheEarlierProductGoesBeforeItsParts) {
  const TestFolder folder;
  for (const char* name : {"bolt.kss", "frame.kss", "frame.mat"}) folder.write(name, "old");
  journal::JobFolder job(folder.path);
  const auto write = [&](dvfOutputKind kind, const std::string& name) {
    const std::string path = folder.path + name;
    std::ofstream(job.add({.kind = kind, .name = name, .path = path, .root = ""})) << "new";
  };
  write(DVF_OUTPUT_FILE_STRUCTURE, "bolt.kss");
  write(DVF_OUTPUT_FILE_COMPANION, "frame.mat");
  write(DVF_OUTPUT_FILE_STRUCTURE, "frame.kss");
  ASSERT_TRUE(job.prepare());
  std::string steps = folder.read(".unfinished_1");
  std::replace(steps.begin(), steps.end(), '\0', ' ');
  EXPECT_THAT(steps, testing::HasSubstr("- frame.kss - bolt.kss - frame.mat 2 frame.mat 1 bolt.kss "
                                        "3 frame.kss "));
}

// Scenes have different shape files from the viewer's, so neither replaces those of the other.
TEST(dvfFileMoveOutputs, AnotherSceneReplacesTheFilesOfTheFirst) {
  const dvfWriterTable table = dvfWriters;
  dvfWriters.others = {{DVF_FORMAT_SCENE, 700, "", [](dvfFile*) { return 1; }, "",
                        [](dvfFile*, dvfAssembly*) { return 0; }, DVF_LEVEL_VDI, DVF_SHAPE_BGF}};
  dvfTestJob job("outputAssembly=1\noutputShape=1\noutputKStel=0\noutputMockup=700");
  job.write("out/frame.ol", "of the viewer");
  job.write("out/frame.bmf", "of the user, who is told");
  dpgErrorCountsReset();
  const auto run = [&](std::vector<std::pair<const char*, dvfOutputKind>> files) {
    dvfFile* file = job.open("frame.asm");
    const dpgOwned<char> shape(dvfFileNameShapeFile(file, nullptr, "???"));
    EXPECT_STREQ(shape.get(), "frame.\?\?\?");
    for (const auto& [extension, kind] : files) {
      std::ofstream(dvfFileStartOutput(file, kind, dvfFileOutputPath(file, "frame", extension)));
    }
    std::string mainOutput;
    EXPECT_TRUE(dvfFileMoveOutputs(file, &mainOutput));
    EXPECT_EQ(mainOutput, job.folder + "/out/frame.vdi");
  };
  run({{"bgf", DVF_OUTPUT_FILE_SHAPE},
       {"bmf", DVF_OUTPUT_FILE_COMPANION},
       {"vdi", DVF_OUTPUT_FILE_STRUCTURE}});
  EXPECT_EQ(dpgWarningGetCount(), 1);
  EXPECT_TRUE(job.temporary.has("out/frame.bmf"));
  run({{"bgf", DVF_OUTPUT_FILE_SHAPE}, {"vdi", DVF_OUTPUT_FILE_STRUCTURE}});
  EXPECT_EQ(dpgWarningGetCount(), 1);
  EXPECT_FALSE(job.temporary.has("out/frame.bmf"));
  EXPECT_TRUE(job.temporary.has("out/frame.bgf"));
  EXPECT_EQ(job.read("out/frame.ol"), "of the viewer");
  dvfWriters = table;
}

TEST(dvfFileNameShapeFile, LeavesTheNamesOfJobsThatRunAtTheSameTime) {
  dvfTestFile frame;
  frame.write("frame_2.asm", "");
  dvfFile* second = dvfFileInit(nullptr, (frame.folder + "/frame_2.asm").c_str(), nullptr, nullptr,
                                nullptr, nullptr, (frame.folder + "/out").c_str());
  const auto next = [](dvfFile* file) {
    return std::string(dpgOwned<char>(dvfFileNameShapeFile(file, nullptr, "ol")).get());
  };
  EXPECT_EQ(next(frame.get()), "frame.ol");
  EXPECT_EQ(next(frame.get()), "frame_2.ol");
  EXPECT_EQ(next(second), "frame_2_2.ol");
  EXPECT_EQ(next(frame.get()), "frame_3.ol");
  dvfFileDelete(second);
  EXPECT_TRUE(frame.temporary.has("out/.unfinished_names"));
  frame.open("frame.asm");
  dvfFileDelete(std::exchange(frame.file, nullptr));
  EXPECT_FALSE(frame.temporary.has("out/.unfinished_names"));
}

// Writes a complete list that removes `name`, as if its job had been killed before the move.
std::string leaveList(dvfTestFile& file, const std::string& list, const std::string& name) {
  file.write(list, "");
  const std::string path = file.folder + "/" + list;
  const int descriptor = open(path.c_str(), O_RDONLY);
  const std::string end = '.' + plat::FileIdentity(descriptor, path);
  close(descriptor);
  std::ofstream(path) << '-' << '\0' << name << '\0' << end << '\0';
  return path;
}

// Somebody may copy such a list from elsewhere, together with its folder.
TEST(dvfFileMoveOutputs, AForeignListNamesNothingOutside) {
  dvfTestFile file;
  file.write("precious", "mine");
  leaveList(file, "out/.unfinished_1", "../precious");
  file.open("frame.asm");
  EXPECT_FALSE(file.temporary.has("out/.unfinished_1"));
  EXPECT_EQ(file.read("precious"), "mine");
}

TEST(dvfFileMoveOutputs, AListOfEndlessLengthIsNotRead) {
  dvfTestFile file;
  file.write("out/frame.ol", "mine");
  file.write("out/.unfinished_1", std::string("-\0frame.ol\0-\0", 13) + std::string(64 << 20, 'x') +
                                      std::string("\0.\0", 3));
  file.open("frame.asm");
  EXPECT_EQ(file.read("out/frame.ol"), "mine");
}

// A long job would otherwise fail at its end.
TEST(dvfFileStartOutput, AFolderOnAnotherDiskIsRefusedAtOnce) {
  dvfTestFile file;
  struct stat here, there;
  stat(file.folder.c_str(), &here);
  if (stat("/dev/shm", &there) != 0 || here.st_dev == there.st_dev) GTEST_SKIP() << "no other disk";
  fs::create_directory_symlink("/dev/shm", file.folder + "/out/olfiles");
  const std::string path = file.folder + "/out/olfiles/frame.ol";
  EXPECT_EQ(dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_SHAPE, path), "");
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("out/olfiles/: Invalid cross-device link"));
}

// In a folder like /tmp, a job can't remove a file of another user that has the name of a started
// file. The test uses a folder instead, which can't be removed like a file either.
TEST(dvfFileStartOutput, TakesAnotherNumberWhereSomethingStays) {
  dvfTestFile file;
  file.write("out/.unfinished_1_1/theirs", "");
  const std::string path = dvfFileOutputPath(file.get(), "frame.ini", nullptr);
  const std::string started = dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_TICKET, path);
  EXPECT_TRUE(started.ends_with("/.unfinished_1_2")) << started;
  EXPECT_TRUE(fs::is_regular_file(fs::symlink_status(started))) << "no link can take its place";
  std::ofstream(started) << "new";
  const std::string extra = dvfFileOutputPath(file.get(), "notes.txt", nullptr);
  EXPECT_NE(dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_EXTRA, extra), "");
  std::string mainOutput;
  EXPECT_TRUE(dvfFileMoveOutputs(file.get(), &mainOutput));
  EXPECT_EQ(file.read("out/frame.ini"), "new");
  EXPECT_FALSE(file.temporary.has("out/notes.txt")) << "nobody wrote it";
}

// The folder of a package is opened under a name such as "/proc/self/fd/6/".
TEST(dvfFileStartOutput, AnErrorNamesTheFolderAsTheJobSpellsIt) {
  journal::JobFolder held("/proc/self/fd/none/");
  EXPECT_EQ(held.add({.kind = DVF_OUTPUT_FILE_SHAPE,
                      .name = "olfiles/frame.ol",
                      .path = "/out/olfiles/frame.ol",
                      .root = ""}),
            "");
  EXPECT_THAT(dpgErrorGetLastText(), testing::StartsWith("Failed to write to /out/: No such file"));
}

// Every user who can write to the output folder can put a list there.
TEST(dvfFileMoveOutputs, DoesForOthersWhatTheyCouldDoThemselves) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  constexpr uid_t kNobody = 65534, kUnnamed = 61001;
  const struct {
    const char* name;
    uid_t user;   // and his group, to which the folder "sub" belongs
    mode_t mode;  // of that folder
    std::string victim;
    bool stays;
  } cases[] = {{"in a folder for all", kNobody, 0777, "sub/frame.ol", false},
               {"in a folder that they can't change", kNobody, 0755, "sub/frame.ol", true},
               {"in a folder where each has his own", kNobody, 01777, "sub/frame.ol", true},
               {"in their group's folder", kUnnamed, 0775, "sub/frame.ol", false},
               {"beyond a link", kNobody, 0777, "link/frame.ol", true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvfTestFile file;
    fs::permissions(file.folder + "/out", fs::perms(0777));
    fs::create_directory(file.folder + "/out/sub");
    fs::create_directory_symlink("sub", file.folder + "/out/link");
    file.write("out/sub/frame.ol", "root's");
    ASSERT_EQ(chown((file.folder + "/out/sub").c_str(), geteuid(), c.user), 0);
    chmod((file.folder + "/out/sub").c_str(), c.mode);
    const std::string list = "out/.unfinished_1";
    ASSERT_EQ(chown(leaveList(file, list, c.victim).c_str(), c.user, c.user), 0);
    file.open("frame.asm");
    EXPECT_EQ(file.temporary.has("out/sub/frame.ol"), c.stays);
    EXPECT_EQ(file.temporary.has(list), c.stays);
  }
}

// The members of a team often can't write into each other's files, but into a common folder.
TEST(dvfFileMoveOutputs, CompletesWhatOthersHaveLeft) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can become another user";
  for (const bool isWritable : {true, false}) {
    SCOPED_TRACE(isWritable ? "in a folder for all" : "in a folder that only they can change");
    dvfTestFile file;
    fs::permissions(file.folder, fs::perms(0755));
    fs::permissions(file.folder + "/out", fs::perms(0777));
    file.write("out/sub/frame.ol", "root's");
    fs::permissions(file.folder + "/out/sub", fs::perms(isWritable ? 0777 : 0755));
    leaveList(file, "out/.unfinished_1", "sub/frame.ol");
    const OrdinaryUser user;
    file.open("frame.asm");
    EXPECT_EQ(file.temporary.has("out/sub/frame.ol"), !isWritable);
    EXPECT_EQ(file.temporary.has("out/.unfinished_1"), !isWritable) << "for their next job";
  }
}

// Other users could rename a file of the user to the name of a list, even one that he has copied
// from them.
TEST(dvfFileMoveOutputs, AListCountsOnlyWhereItWasWritten) {
  const struct {
    const char* name;
    const char* written;
    bool isCopied, stays;
  } cases[] = {{"as it was left", "out/.unfinished_1", false, false},
               {"another name", "out/.unfinished_2", false, true},
               {"another folder", "elsewhere/.unfinished_1", false, true},
               {"a copy", "out/.unfinished_1", true, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvfTestFile file;
    file.write("out/private/keys", "mine");
    const std::string list = leaveList(file, c.written, "private/keys");
    if (c.isCopied) fs::rename(list, list + ".old");
    if (c.isCopied) fs::copy(list + ".old", list);
    fs::rename(list, file.folder + "/out/.unfinished_1");
    file.open("frame.asm");
    EXPECT_EQ(file.temporary.has("out/private/keys"), c.stays);
    EXPECT_FALSE(file.temporary.has("out/.unfinished_1"));
  }
}

TEST(dvfFileMoveOutputs, FollowsOnlyLinksThatAreMeant) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give links away";
  for (const bool isOwn : {true, false}) {
    SCOPED_TRACE(isOwn ? "the user's own" : "another user's");
    dvfTestFile file;
    fs::create_directory(file.folder + "/home");
    const std::string link = file.folder + "/out/olfiles";
    fs::create_directory_symlink("../home", link);
    const uid_t maker = isOwn ? geteuid() : 65534;
    ASSERT_EQ(lchown(link.c_str(), maker, maker), 0);
    const std::string path = file.folder + "/out/olfiles/frame.ol";
    std::ofstream(dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_SHAPE, path)) << "new";
    std::string mainOutput;
    EXPECT_EQ(dvfFileMoveOutputs(file.get(), &mainOutput), isOwn);
    EXPECT_EQ(file.temporary.has("home/frame.ol"), isOwn);
  }
}

// Where others may write, they can also put a link in the place of the output folder itself.
TEST(dvfFileMoveOutputs, AnOutputFolderThatBecomesALinkIsNotFollowed) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give links away";
  dvfTestFile file;
  fs::permissions(file.folder, fs::perms::all);
  file.write("home/frame.kss", "private");
  const std::string out = file.folder + "/out";
  const std::string started =
      dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_STRUCTURE, out + "/frame.kss");
  fs::rename(out, file.folder + "/away");
  fs::create_directory_symlink("home", out);
  ASSERT_EQ(lchown(out.c_str(), 65534, 65534), 0);
  std::ofstream(started) << "new";
  std::string mainOutput;
  EXPECT_TRUE(dvfFileMoveOutputs(file.get(), &mainOutput));
  EXPECT_EQ(file.read("home/frame.kss"), "private");
  EXPECT_EQ(file.read("away/frame.kss"), "new");
  EXPECT_FALSE(file.open("frame.asm")) << "the next job finds the link";
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("Permission denied"));
  EXPECT_FALSE(dvfOutputFolderMake(out + "/new", out + "/new/"));
  EXPECT_FALSE(file.temporary.has("home/new"));
}

// Two people convert into one folder, and the jobs of both make further folders there.
TEST(dvfOutputFolderMake, GivesTheRightsOfTheFolderAbove) {
  const struct {
    const char* name;
    mode_t above, made;
  } cases[] = {{"a folder for all", 0777, 0777},
               {"a folder of a group", 02770, 02770},
               {"a folder where each has his own", 01777, 0755}};
  const mode_t mask = umask(022);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TestFolder folder;
    chmod(folder.path.c_str(), c.above);
    EXPECT_TRUE(dvfOutputFolderMake(folder.path + "out", folder.path + "out/frame/olfiles/"));
    for (const char* name : {"out", "out/frame", "out/frame/olfiles"}) {
      struct stat info;
      ASSERT_EQ(stat((folder.path + name).c_str(), &info), 0);
      EXPECT_EQ(info.st_mode & 07777, c.made) << name;
    }
  }
  umask(mask);
}

TEST(dvfFileRecoverOutputs, AnOutputFolderThatIsNoneHasNoLeftovers) {
  dvfTestJob job;
  dvfFile* file = job.open("frame.asm");
  ASSERT_TRUE(file);
  job.write("plain", "");
  file->outputDirectory = (job.folder + "/plain").c_str();
  dvfFileRecoverOutputs(file);  // creates the folder again
  EXPECT_EQ(dvfFileStartOutput(file, DVF_OUTPUT_FILE_SHAPE, job.folder + "/plain/a.ol"), "");
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("Not a directory"));
}

// Ctrl-C often comes together with a signal of the parent process.
TEST(dvfOutputsAbandon, ASecondSignalLetsTheFirstRemoveAllFiles) {
  dvfTestFile file;
  const auto signalTwice = [&] {
    file.open("frame.asm");
    dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_SHAPE, file.folder + "/out/frame.ol");
    const bool mayFirstEnd = dvfOutputsAbandon(SIGINT, nullptr);
    const bool maySecondEnd = dvfOutputsAbandon(SIGTERM, nullptr);
    _exit(mayFirstEnd && !maySecondEnd ? 0 : 1);
  };
  EXPECT_EXIT(signalTwice(), testing::ExitedWithCode(0), "");
}
