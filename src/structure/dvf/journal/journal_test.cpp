/*
 * Runs the journal on real folders and then checks which files exist and what they contain.
 * Earlier files mostly contain "old" and the job's files "new", so that two contents read one
 * after the other, such as "newnew" or "oldold", show whether a job took effect as a whole. Some
 * tests go the way of a writer, from dvfFileStartOutput to dvfFileMoveOutputs; others use
 * JobFolder, the move lists, recoverAll or UserReach directly, to stop a job at a chosen point.
 * Tests that change the writers, the formats or the umask work on state of the whole process and
 * put it back at their end. Tests that give files to other users run only as root.
 */
#include "structure/dvf/journal/journal.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/unfinished.h"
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
  // Nothing is written to this third file. It is a shape, which the job can't do without, unlike
  // an extra file.
  const auto started =
      dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_SHAPE, file.folder + "/out/2");
  std::string mainOutput;
  EXPECT_FALSE(dvfFileMoveOutputs(file.get(), &mainOutput)) << "somebody removed " << started;
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("No such file"));
  // The two tickets were complete, yet neither may show: the earlier frame.ini keeps its content,
  // and one.ol doesn't appear. The hidden folder goes at once, although `file` still exists.
  EXPECT_EQ(file.read("out/frame.ini"), "old");
  EXPECT_FALSE(file.temporary.has("out/one.ol"));
  EXPECT_FALSE(file.temporary.has("out/.unfinished_1"));
}

// Leaves what a job with two output folders leaves when it is killed at its end. If `isWhole`, it
// has just listed its moves in both, else only in "sub".
void leaveTwoFolders(const TestFolder& folder, bool isWhole) {
  folder.write("frame.kss", "old");
  folder.write("sub/bolt.kss", "old");
  // Runs in the child process of EXPECT_EXIT, so that the test's own process holds neither the job
  // nor its locks when it recovers the folders later.
  const auto job = [&] {
    journal::JobFolder first(folder.path), other(folder.path + "sub/");
    const auto write = [](journal::JobFolder* place, const std::string& name) {
      // The stream is a temporary object and is closed at the end of this statement. The content
      // is thus in the file before prepare() looks at it, and before _exit, which wouldn't flush
      // an open stream.
      std::ofstream(place->add({.kind = DVF_OUTPUT_FILE_STRUCTURE,
                                .name = name,
                                .path = place->path() + name,
                                .root = ""}))
          << "new";
    };
    write(&first, "frame.kss");
    write(&other, "bolt.kss");
    // Must come before both calls of prepare(), so that the lists refer to each other.
    other.follow(&first);
    // _exit runs no destructors, so ~JobFolder can't remove the files; this stands for the kill.
    // If `isWhole` is false, && stops before first.prepare(), and only "sub" gets a list. The exit
    // code is 0 only if the wanted lists were written, which EXPECT_EXIT checks.
    _exit(other.prepare() && (!isWhole || first.prepare()) ? 0 : 1);
  };
  EXPECT_EXIT(job(), testing::ExitedWithCode(0), "");
}

// Passes this one folder as the only place. What then happens in the job's other folder must come
// from the references between the lists.
void recoverIn(const std::string& folder) {
  journal::recoverAll(folder, {journal::placeOf(folder)});
}

// Recovers twice, in either order of the folders. The state is compared after the first call
// already: for "whole, found in the other", a call for "sub/" alone must give "newnew", including
// frame.kss in the folder above. The second call must change nothing.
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
    // The three entries are frame.kss, sub and sub/bolt.kss. The iterator also visits hidden
    // names, so a leftover .unfinished_1 in either folder would raise the number.
    EXPECT_EQ(std::distance(fs::recursive_directory_iterator(folder.path), {}), 3);
  }
}

// Monday's killed job must not replace Tuesday's result, which another user may have made.
TEST(recoverAll, LeavesWhatIsNewer) {
  for (const std::string newer : {"frame.kss", "sub/bolt.kss"}) {
    SCOPED_TRACE(newer);
    const TestFolder folder;
    leaveTwoFolders(folder, true);
    // Written after the job has listed its moves, so this is no longer the earlier file that the
    // job was going to replace.
    folder.write(newer, "newer");
    recoverIn(folder.path);
    const std::string other = newer == "frame.kss" ? "sub/bolt.kss" : "frame.kss";
    // One newer file stops the whole job: the other folder keeps "old", although nothing is in the
    // way there. With "sub/bolt.kss" as the newer file, the recovery starts in the first folder
    // and must notice the obstacle in the second.
    EXPECT_EQ(folder.read(newer) + folder.read(other), "newerold");
    // A job that can't be completed any more is cleared away in both folders, so that later jobs
    // don't meet it again.
    EXPECT_FALSE(folder.has(".unfinished_1") || folder.has("sub/.unfinished_1"));
  }
}

// Only its own user can complete it, so that nobody's list is carried out with the rights of others.
TEST(recoverAll, TellsOfTheWorkOfOtherUsers) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give folders away";
  const TestFolder folder;
  leaveTwoFolders(folder, true);
  // Only the hidden folder of the first output folder changes its owner; the one in "sub" still
  // belongs to this user. Even so, no move may be made in either.
  ASSERT_EQ(chown((folder.path + ".unfinished_1").c_str(), 65534, 65534), 0);
  // The result false tells the caller that work is left which this user can't finish. The hidden
  // folder stays for its owner.
  EXPECT_FALSE(journal::recoverAll(folder.path, {journal::placeOf(folder.path)}));
  EXPECT_EQ(folder.read("frame.kss") + folder.read("sub/bolt.kss"), "oldold");
  EXPECT_TRUE(folder.has(".unfinished_1"));
}

// Lists the steps of a job in an output folder. Its files contain "new".
journal::MoveList listOf(const std::string& folder, const std::vector<journal::Step>& steps) {
  journal::MoveList list = {
      .folder = folder, .hidden = dpgUnfinished::make(folder), .steps = steps};
  // A step with the number "-" takes an earlier file away and needs no new file. Other numbers are
  // names in the hidden folder: {"-", "frame.kss"}, {"1", "frame.kss"} creates just the file "1".
  for (const journal::Step& step : steps) {
    if (step.number != "-") std::ofstream(journal::startedName(list, step.number)) << "new";
  }
  EXPECT_TRUE(journal::writeSteps(&list));
  return list;
}

// Somebody converts the product while the job of another user is killed amid its moves.
TEST(recoverAll, GivesEarlierFilesBackBesideANewerOne) {
  const TestFolder folder;
  for (const char* name : {"frame.kss", "frame.ol"}) folder.write(name, "old");
  const journal::MoveList list = listOf(
      folder.path, {{"-", "frame.kss"}, {"-", "frame.ol"}, {"1", "frame.ol"}, {"2", "frame.kss"}});
  EXPECT_TRUE(journal::isCurrent(list));
  // Makes the first three of the four steps by hand. An earlier file gets the name "old" with the
  // index of its step: frame.kss is step 0 and becomes old0, frame.ol is step 1 and becomes old1.
  // Step {"2", "frame.kss"} is still to be made.
  fs::rename(folder.path + "frame.kss", list.hidden->path() + "old0");
  fs::rename(folder.path + "frame.ol", list.hidden->path() + "old1");
  fs::rename(list.hidden->path() + "1", folder.path + "frame.ol");
  // A list whose moves are partly made still counts as current. The gap at frame.kss and the job's
  // own file at frame.ol are not taken for somebody else's work.
  EXPECT_TRUE(journal::isCurrent(list));
  folder.write("frame.kss", "newer");
  EXPECT_FALSE(journal::isCurrent(list));
  // undo() decides for each name: frame.ol gets its earlier content back from old1 in place of the
  // job's file, while old0 must not go over the newer frame.kss.
  journal::undo(list);
  EXPECT_EQ(folder.read("frame.kss") + folder.read("frame.ol"), "newerold");
}

// Nobody may remove or replace a file on a server while somebody else has it open. Here a folder is
// in the way.
TEST(dvfFileMoveOutputs, AFailedMoveIsUndone) {
  const TestFolder folder;
  for (const char* name : {"frame.kss", "sub/frame.ol", "frame.ksz/in"}) folder.write(name, "old");
  // The steps before the last one succeed, so there is something to undo. The last one has no "-"
  // step before it and meets the folder frame.ksz, which a file can't replace.
  journal::MoveList list = listOf(folder.path, {{"-", "frame.kss"},
                                                {"-", "sub/frame.ol"},
                                                {"1", "sub/frame.ol"},
                                                {"2", "frame.kss"},
                                                {"3", "frame.ksz"}});
  std::string failed;
  EXPECT_FALSE(journal::carryOut({&list}, &failed));
  // The moves back happen after the failure, yet errno must still hold the reason of the failed
  // move, for the message to the user.
  EXPECT_EQ(errno, EISDIR);
  EXPECT_EQ(failed, folder.path + "frame.ksz");
  EXPECT_EQ(folder.read("frame.kss") + folder.read("sub/frame.ol"), "oldold");
  fs::remove_all(folder.path + "frame.ksz");
  // The same list works a second time. So the undo has not only given the earlier files back, but
  // also returned the new ones to the hidden folder under their numbers.
  EXPECT_TRUE(journal::carryOut({&list}, &failed));
  EXPECT_EQ(folder.read("frame.kss") + folder.read("sub/frame.ol"), "newnew");
  // Gives up the hidden folder, which would otherwise be counted. What remains is frame.kss, sub,
  // sub/frame.ol and frame.ksz, which is a file now.
  list.hidden = nullptr;
  EXPECT_EQ(std::distance(fs::recursive_directory_iterator(folder.path), {}), 4);
}

// Three lists with a hidden folder each stand for one job with three output folders. The move in
// "b/" fails because nut.kss is a folder there.
TEST(dvfFileMoveOutputs, AFailedMoveIsUndoneInAllFolders) {
  const TestFolder folder;
  for (const char* name : {"frame.kss", "a/bolt.kss", "b/nut.kss/in"}) folder.write(name, "old");
  journal::MoveList frame = listOf(folder.path, {{"-", "frame.kss"}, {"1", "frame.kss"}});
  journal::MoveList bolt = listOf(folder.path + "a/", {{"-", "bolt.kss"}, {"1", "bolt.kss"}});
  journal::MoveList nut = listOf(folder.path + "b/", {{"1", "nut.kss"}});
  std::string failed;
  // The failing list stands in the middle. Whether the lists are gone through forwards or
  // backwards, one that works has its turn before the failure and must be undone.
  EXPECT_FALSE(journal::carryOut({&frame, &nut, &bolt}, &failed));
  EXPECT_EQ(failed, folder.path + "b/nut.kss");
  EXPECT_EQ(folder.read("frame.kss") + folder.read("a/bolt.kss"), "oldold");
}

// Companions are moved before structure files, so frame.mat has been replaced already when the
// move of frame.vdi fails.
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
  // Made only after prepare(), which would otherwise have the chance to refuse it. The failure
  // must come from carryOut, amid the moves.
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
  std::string steps;
  for (const journal::Step& step : job.list().steps) steps += step.number + " " + step.name + " ";
  // The numbers follow the calls of add(): bolt.kss is 1, frame.mat is 2, frame.kss is 3. New
  // files come as companion, then structure files in the order of their start. The earlier ones go
  // in exactly the reverse order, so frame.kss, which comes last, is the first to go. A kill
  // between two steps leaves parts without a product, but no product without its parts.
  EXPECT_EQ(steps, "- frame.kss - bolt.kss - frame.mat 2 frame.mat 1 bolt.kss 3 frame.kss ");
}

// Scenes have different shape files from the viewer's, so neither replaces those of the other.
TEST(dvfFileMoveOutputs, AnotherSceneReplacesTheFilesOfTheFirst) {
  const dvfWriterTable table = dvfWriters;
  // The functions in this entry write nothing and return fixed numbers. The test creates the
  // output files itself, in `run`.
  dvfWriters.others = {{DVF_FORMAT_SCENE, 700, "", [](dvfFile*) { return 1; }, "",
                        [](dvfFile*, dvfAssembly*) { return 0; }, DVF_LEVEL_VDI, DVF_SHAPE_BGF}};
  dvfTestJob job("outputAssembly=1\noutputShape=1\noutputKStel=0\noutputMockup=700");
  job.write("out/frame.ol", "of the viewer");
  job.write("out/frame.bmf", "of the user, who is told");
  dpgErrorCountsReset();
  // One whole conversion of the same model: starts the given files, and moves them into place.
  const auto run = [&](std::vector<std::pair<const char*, dvfOutputKind>> files) {
    dvfFile* file = job.open("frame.asm");
    const dpgOwned<char> shape(dvfFileNameShapeFile(file, nullptr, "???"));
    // The viewer's frame.ol already exists, but it doesn't push the scene's shapes to a name such
    // as "frame_2".
    EXPECT_STREQ(shape.get(), "frame.\?\?\?");
    for (const auto& [extension, kind] : files) {
      // Opening the file is enough. It stays empty, and the move must still accept it as written.
      std::ofstream(dvfFileStartOutput(file, kind, dvfFileOutputPath(file, "frame", extension)));
    }
    std::string mainOutput;
    EXPECT_TRUE(dvfFileMoveOutputs(file, &mainOutput));
    EXPECT_EQ(mainOutput, job.folder + "/out/frame.vdi");
  };
  run({{"bgf", DVF_OUTPUT_FILE_SHAPE},
       {"bmf", DVF_OUTPUT_FILE_COMPANION},
       {"vdi", DVF_OUTPUT_FILE_STRUCTURE}});
  // The warning is for frame.bmf, which no job had written and which this one replaces.
  EXPECT_EQ(dpgWarningGetCount(), 1);
  EXPECT_TRUE(job.temporary.has("out/frame.bmf"));
  // This run has no companion. The frame.bmf of the first run belongs to the earlier result and
  // goes with it, without a second warning, since the job replaces only files of its own kind of
  // result.
  run({{"bgf", DVF_OUTPUT_FILE_SHAPE}, {"vdi", DVF_OUTPUT_FILE_STRUCTURE}});
  EXPECT_EQ(dpgWarningGetCount(), 1);
  EXPECT_FALSE(job.temporary.has("out/frame.bmf"));
  EXPECT_TRUE(job.temporary.has("out/frame.bgf"));
  EXPECT_EQ(job.read("out/frame.ol"), "of the viewer");
  // The checks above are EXPECT, which go on after a failure, so this line is still reached. With
  // an ASSERT, later tests could be left with these writers.
  dvfWriters = table;
}

// The new format in this test is a list of parts, such as users may also keep themselves.
TEST(dvfFormats, ANewOneOnlyAddsItsFiles) {
  const dvfWriterTable table = dvfWriters;
  // The table of formats is constant to its users. The test adds an entry for its duration and
  // removes it with pop_back() below.
  auto& formats = const_cast<std::vector<dvfFormat>&>(dvfFormats());
  // The size before push_back() is the index that the new entry gets, so that its id and its
  // position agree.
  const auto id = static_cast<dvfFormatId>(formats.size());
  formats.push_back({id, "outputServerDetails", {".csv"}, {}, {}, DVF_FOLDER_VIEWER, false});
  dvfWriters.edV3d = [](dvfFile*) { return 1; };
  dvfWriters.others = {
      {id, 1, "", dvfWriters.edV3d, "", nullptr, DVF_LEVEL_ED_V3D, DVF_SHAPE_OL_V9}};
  dvfTestJob job("outputAssembly=1\noutputShape=0\noutputServerDetails=1");
  // Converts the same model once more, as a new job, and returns the name of the main output below
  // the job's folder. The writer always asks for the plain name; a different result comes from the
  // journal.
  const auto convert = [&job](const char* outputName = nullptr) {
    dvfFile* file = job.open("frame.asm", nullptr, nullptr, outputName);
    EXPECT_TRUE(dvfFileColourStorage(file).ofPaths) << "the viewer's files keep their colours";
    const std::string path = dvfFileOutputPath(file, file->outputName, "csv");
    std::ofstream(dvfFileStartOutput(file, DVF_OUTPUT_FILE_STRUCTURE, path)) << "new";
    std::string mainOutput;
    EXPECT_TRUE(dvfFileMoveOutputs(file, &mainOutput));
    return mainOutput.substr(job.folder.size());
  };
  job.write("out/frame.csv", "of the user");
  EXPECT_EQ(convert(), "/out/frame_2.csv");
  EXPECT_EQ(convert(), "/out/frame_2.csv") << "it replaces that of the first job";
  EXPECT_EQ(job.read("out/frame.csv"), "of the user");

  // Now the plain name is free. The next job takes it and removes frame_2.csv, which is the
  // earlier result under another name. The job after that finds its own frame.csv and replaces it
  // instead of avoiding it.
  fs::remove(job.folder + "/out/frame.csv");
  EXPECT_EQ(convert(), "/out/frame.csv");
  EXPECT_FALSE(job.temporary.has("out/frame_2.csv"));
  EXPECT_EQ(convert(), "/out/frame.csv");

  job.write("out/parts.csv", "of the user");
  EXPECT_EQ(convert("parts"), "/out/parts.csv") << "the user has chosen the name";
  formats.pop_back();
  dvfWriters = table;
}

// Two jobs share one output folder, and the second has a model whose own name looks like a
// numbered one of the first. No file is written here: names count as taken as soon as they are
// given out.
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
  // The first choice of this job would be frame_2.ol, but the other job has just got it. The
  // number is therefore added to the model's whole name, "frame_2".
  EXPECT_EQ(next(second), "frame_2_2.ol");
  EXPECT_EQ(next(frame.get()), "frame_3.ol");
  // The list of names must outlast this job, as the other one still runs; it goes with the last
  // job.
  dvfFileDelete(second);
  EXPECT_TRUE(frame.temporary.has("out/.unfinished_names"));
  frame.open("frame.asm");
  // std::exchange leaves a null pointer in `frame`, so that its destructor doesn't delete the same
  // file again.
  dvfFileDelete(std::exchange(frame.file, nullptr));
  EXPECT_FALSE(frame.temporary.has("out/.unfinished_names"));
}

// A long job would otherwise fail at its end.
TEST(dvfFileStartOutput, AFolderOnAnotherDiskIsRefusedAtOnce) {
  dvfTestFile file;
  struct stat here, there;
  stat(file.folder.c_str(), &here);
  // The final move is a rename, which can't cross file systems. The test needs two different
  // devices to show this.
  if (stat("/dev/shm", &there) != 0 || here.st_dev == there.st_dev) GTEST_SKIP() << "no other disk";
  fs::create_directory_symlink("/dev/shm", file.folder + "/out/olfiles");
  const std::string path = file.folder + "/out/olfiles/frame.ol";
  EXPECT_EQ(dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_SHAPE, path), "");
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("out/olfiles/: Invalid cross-device link"));
}

// The hidden folder numbers its files, so the name of the next one is known in advance. A link
// waits under this name and leads to a file with content.
TEST(dvfFileStartOutput, EmptiesNoFileThatALinkLeadsTo) {
  const TestFolder folder;
  const std::string keys = folder.write("keys", "mine");
  journal::JobFolder job(folder.path);
  for (const std::string name : {"one.ol", "two.ol"}) {
    const std::string started = job.add(
        {.kind = DVF_OUTPUT_FILE_SHAPE, .name = name, .path = folder.path + name, .root = ""});
    ASSERT_NE(started, "");
    EXPECT_FALSE(fs::is_symlink(started));
    // Put there after "1" has been started, so that the second add() meets it. That call must
    // still succeed, but with a file of its own: opening "2" through the link to empty it would
    // destroy "keys".
    if (name == "one.ol") fs::create_symlink(keys, folder.path + ".unfinished_1/2");
  }
  EXPECT_EQ(folder.read("keys"), "mine");
}

// Here .unfinished_1 is a plain file and not a folder. The job must find another name for its
// hidden folder and leave this file as it is.
TEST(dvfFileStartOutput, LeavesListsOfEarlierVersionsAlone) {
  dvfTestFile file;
  file.write("out/.unfinished_1", "\n");
  const std::string path = dvfFileOutputPath(file.get(), "frame.ini", nullptr);
  std::ofstream(dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_TICKET, path)) << "new";
  const std::string extra = dvfFileOutputPath(file.get(), "notes.txt", nullptr);
  // Started but not opened by a writer. An extra file may be missing in this way: the move
  // succeeds and leaves it out.
  EXPECT_NE(dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_EXTRA, extra), "");
  std::string mainOutput;
  EXPECT_TRUE(dvfFileMoveOutputs(file.get(), &mainOutput));
  EXPECT_EQ(file.read("out/frame.ini"), "new");
  EXPECT_FALSE(file.temporary.has("out/notes.txt")) << "nobody wrote it";
  EXPECT_TRUE(file.temporary.has("out/.unfinished_1"));
}

// The members of a team can use each other's results, though the hidden folder is private.
TEST(dvfFileStartOutput, GivesFilesTheRightsOfTheirFolder) {
  if (geteuid() != 0) GTEST_SKIP() << "only root has more than one group for sure";
  constexpr gid_t kTeam = 65534;
  dvfTestFile file;
  const std::string out = file.folder + "/out";
  ASSERT_EQ(chown(out.c_str(), 0, kTeam), 0);
  // The leading 2 is the set-group-ID bit, by which new entries get the group of the folder. The
  // hidden folder lies between, so the file must get this group in spite of it.
  ASSERT_EQ(chmod(out.c_str(), 02775), 0);
  const mode_t mask = umask(002);
  std::ofstream(dvfFileStartOutput(file.get(), DVF_OUTPUT_FILE_TICKET, out + "/frame.ini"));
  // The move runs under the former mask again. The expected 0664 comes from the mask at the start:
  // 0666 without 002.
  umask(mask);
  std::string mainOutput;
  EXPECT_TRUE(dvfFileMoveOutputs(file.get(), &mainOutput));
  struct stat info;
  ASSERT_EQ(stat((out + "/frame.ini").c_str(), &info), 0);
  EXPECT_EQ(info.st_gid, kTeam);
  EXPECT_EQ(info.st_mode & 07777, 0664u);
}

// The folder of a package is opened under a name such as "/proc/self/fd/6/".
TEST(dvfFileStartOutput, AnErrorNamesTheFolderAsTheJobSpellsIt) {
  journal::JobFolder held("/proc/self/fd/none/");
  // The folder's name in the message is what remains of `path` without `name` at its end:
  // "/out/olfiles/frame.ol" without "olfiles/frame.ol" gives "/out/". The name under /proc would
  // tell the user nothing.
  EXPECT_EQ(held.add({.kind = DVF_OUTPUT_FILE_SHAPE,
                      .name = "olfiles/frame.ol",
                      .path = "/out/olfiles/frame.ol",
                      .root = ""}),
            "");
  EXPECT_THAT(dpgErrorGetLastText(), testing::StartsWith("Failed to write to /out/: No such file"));
}

// A structure file names shapes, which go together with it. Everybody who may write the structure
// file can add the name of any other file.
TEST(UserReach, FilesAreFreeToThoseWhoCouldChangeThemAnyway) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  constexpr uid_t kMine = 0, kOther = 65534;
  // The shape is free if those who may write the structure file could change or replace the shape
  // without it. A folder with 0777 allows this to everybody, but with 01777 only the owner of a
  // file may replace it. With a list of 0664, the group needs write access to the folder (0775) or
  // the shape (0664), and must also be able to enter the folder, which 0700 prevents. A list of
  // 0666 asks the same for everybody, and 0775 isn't enough.
  const struct {
    const char* name;
    uid_t owner;  // of the structure file, and its group
    mode_t list, folder, shape;
    bool isFree;
  } cases[] = {
      {"of the user alone", kMine, 0644, 0700, 0600, true},
      {"of another user, in a folder for all", kOther, 0644, 0777, 0644, true},
      {"of another user, in a folder of this user", kOther, 0644, 0755, 0644, false},
      {"of another user, in a folder where each has his own", kOther, 0644, 01777, 0644, false},
      {"for a group, in its folder", kMine, 0664, 0775, 0644, true},
      {"for a group, in a folder of this user", kMine, 0664, 0755, 0644, false},
      {"for a group, like the shape", kMine, 0664, 0755, 0664, true},
      {"for a group that can't get to the shape", kMine, 0664, 0700, 0664, false},
      {"for all", kMine, 0666, 0775, 0644, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TestFolder folder;
    // Lets others pass through the outer folder, so that only the rights of "sub" and of the shape
    // decide.
    fs::permissions(folder.path, fs::perms(0755));
    const std::string shape = folder.write("sub/frame.ol", "");
    chmod(shape.c_str(), c.shape);
    chmod((folder.path + "sub").c_str(), c.folder);
    // No structure file exists on the disk. Its owner, group and mode are all that this test sets.
    struct stat list = {};
    list.st_uid = list.st_gid = c.owner;
    list.st_mode = S_IFREG | c.list;
    EXPECT_EQ(journal::UserReach(folder.path).isFreeTo(list, "sub/frame.ol"), c.isFree);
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
    // lchown changes the link itself; chown would follow it and change "home".
    ASSERT_EQ(lchown(link.c_str(), maker, maker), 0);
    const std::string path = file.folder + "/out/olfiles/frame.ol";
    // For the link of another user, the test leaves open whether the start or the move refuses it.
    // A start that returns "" makes this stream fail silently, and the move must then return
    // false.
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
  // The swap comes between the start and the writing. The journal must have got hold of the folder
  // itself by then, not only of its name.
  fs::rename(out, file.folder + "/away");
  fs::create_directory_symlink("home", out);
  ASSERT_EQ(lchown(out.c_str(), 65534, 65534), 0);
  // `started` must still lead to the folder that is now called "away", although "out" leads to
  // "home".
  std::ofstream(started) << "new";
  std::string mainOutput;
  EXPECT_TRUE(dvfFileMoveOutputs(file.get(), &mainOutput));
  EXPECT_EQ(file.read("home/frame.kss"), "private");
  EXPECT_EQ(file.read("away/frame.kss"), "new");
  EXPECT_FALSE(file.open("frame.asm")) << "the next job finds the link";
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("Permission denied"));
  // Making folders below the link is refused too, else "new" would appear in "home".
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
  // This mask would turn 0777 into 0755. The first two rows thus show that the rights of a shared
  // folder win over the mask, while the last one gives what the mask leaves.
  const mode_t mask = umask(022);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TestFolder folder;
    chmod(folder.path.c_str(), c.above);
    EXPECT_TRUE(dvfOutputFolderMake(folder.path + "out", folder.path + "out/frame/olfiles/"));
    // The call has made three levels at once, and those in between must get the same rights as the
    // last.
    for (const char* name : {"out", "out/frame", "out/frame/olfiles"}) {
      struct stat info;
      ASSERT_EQ(stat((folder.path + name).c_str(), &info), 0);
      EXPECT_EQ(info.st_mode & 07777, c.made) << name;
    }
  }
  umask(mask);
}

// The output folder is a plain file here. The recovery returns nothing, so the test asks only that
// it comes back; the start that follows must report the error.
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
