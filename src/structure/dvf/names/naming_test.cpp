/*
 * Opens small recipes as real jobs in temporary folders and compares the names and references that
 * they give to files with literal expectations. Most tests run a table of settings and build a new
 * job for each row, so that counters and reserved names from one row can't influence the next.
 * Inside a row the order of calls matters, because a name that was given is no longer free for
 * later calls. Some tests also look at the disk or at the last error, since naming creates folders
 * and reports what it can't resolve.
 */
#include "structure/dvf/names/naming.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/names/name_cache.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/source.h"
#include "structure/dvf/test_job.h"

using testing::ElementsAre;
using testing::StartsWith;

namespace {

std::string take(char* text) {
  // The returned string is built before `owned` is destroyed, so the text is copied first and
  // freed afterwards.
  dpgOwned<char> owned(text);
  // A std::string can't be made from a null pointer, so null gets a visible text that a failed
  // comparison can print.
  return text ? text : "<null>";
}

// Makes a new node for each call and deletes it once the name has been copied. Two calls with the
// same `nodeName` therefore stand for two different nodes that happen to be called alike.
std::string shapeName(dvfFile* file, const char* nodeName) {
  dvfAssembly* node = dvfAssemblyCreate();
  dvfAssemblySetName(node, nodeName);
  const std::string name = take(dvfFileNameShapeFile(file, node, "ol"));
  dvfAssemblyDelete(node);
  return name;
}

}  // namespace

// Compare the fifth row with the last: both leave out the output name, but where a part name is
// wanted and the job has none, the model's name steps in ("frame"). Without that request nothing
// is left, which gives "unnamed".
TEST(dvfNaming, TheRecipeSaysWhatAStructureNameIsMadeOf) {
  const struct {
    const char* settings;
    const char* part;
    const char* form;
    const char* name;
  } cases[] = {
      {"", nullptr, nullptr, "frame"},
      {"", "bolt", "m6", "frame"},
      {"edNameAddPartName=1", "bolt.prt", nullptr, "frame_bolt.prt"},
      {"edNameAddOutName=0\nedNameAddPartName=1", "bolt", nullptr, "bolt"},
      {"edNameAddOutName=0\nedNameAddPartName=1", nullptr, nullptr, "frame"},
      {"edNameAddFormName=1", nullptr, "m6", "frame_m6"},
      {"edNameAddSingleSource=1", nullptr, nullptr, "models/frame"},
      {"edNameAddSingleSource=1\nedNameAddOutName=0", nullptr, nullptr, "models"},
      {"edNameAddOutName=0", nullptr, nullptr, "unnamed"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.settings);
    dvfTestJob job(c.settings);
    ASSERT_TRUE(job.open("models/frame.asm", c.part, c.form));
    EXPECT_STREQ(job.file->outputName, c.name);
    // The file keeps its name relative to the output folder, while the record of its source holds
    // the full path.
    EXPECT_EQ(job.file->rootSource->outputName, job.folder + "/out/" + c.name);
    const std::filesystem::path output = job.file->rootSource->outputName;
    // A name such as "models/frame" needs the folder out/models, which must exist as soon as the
    // job is open.
    EXPECT_TRUE(std::filesystem::is_directory(output.parent_path()));
  }
}

TEST(dvfNaming, ASearchPathLeavesTheFoldersBelowIt) {
  dvfTestJob job("edNameAddSource=1\nsrcPath/0=/");
  ASSERT_TRUE(job.open("models/frame.asm"));
  // With "/" as the search path, the folder below it is the whole path of the model without its
  // first slash. The slash is put back here for the comparison.
  EXPECT_EQ("/" + std::string(job.file->outputName), job.folder + "/models/frame");
}

// Structure files can't store such names.
TEST(dvfNaming, FoldersAreEscapedUnlessTheyAreUtf8) {
  // In UTF-8 the byte E4 must be followed by continuation bytes, and "g" isn't one, so the second
  // name is invalid. The byte's value survives in the last two digits of "@DCE4".
  const std::pair<const char*, const char*> cases[] = {{"Träger", "Träger"},
                                                       {"Tr\xe4ger", "Tr@DCE4ger"}};
  for (const auto& [folder, made] : cases) {
    dvfTestJob job("outPathAddSingleSource=1");
    ASSERT_TRUE(job.open((std::string(folder) + "/frame.asm").c_str()));
    EXPECT_EQ(job.file->outputDirectory.get(), job.folder + "/out/" + made);
  }
}

TEST(dvfNaming, FilesNameOneAnotherFromWhereTheyLie) {
  const struct {
    const char* settings;
    dvfOutputFolder from;
    const char* by;
    dvfOutputFolder to;
    const char* name;
    const char* reference;
  } cases[] = {
      {"", DVF_FOLDER_VIEWER, "frame", DVF_FOLDER_VIEWER, "frame_2.\?\?\?", "frame_2.ol"},
      {"outPathAddMockup=1", DVF_FOLDER_VIEWER, "frame", DVF_FOLDER_TEXTURE, "oak.png",
       "../texture/oak.png"},
      {"edNameAddSingleSource=1", DVF_FOLDER_VIEWER, "models/frame.ol", DVF_FOLDER_TEXTURE,
       "oak.png", "../oak.png"},
      {"edNameAddSingleSource=1", DVF_FOLDER_LISTING, "_ps", DVF_FOLDER_LISTING, "models/frame.gbf",
       "models/frame.gbf"},
      // Viewers look for the files of a scene in the folders beside that of the scene.
      {"outPathAddMockup=1", DVF_FOLDER_SCENE, "frame", DVF_FOLDER_GEOMETRY, "frame_2", "frame_2"},
      {"outPathAddMockup=1\nedNameAddSingleSource=1", DVF_FOLDER_SCENE, "models/frame",
       DVF_FOLDER_GEOMETRY, "models/frame_2", "models/frame_2"},
      {"edNameAddSingleSource=1", DVF_FOLDER_SCENE, "models/frame", DVF_FOLDER_GEOMETRY,
       "models/frame_2", "frame_2"},
      {"outPathAddOutName=1", DVF_FOLDER_SCENE, "frame", DVF_FOLDER_GEOMETRY, "frame_2",
       "frame/frame_2"},
      {"outPathAddOutName=1\noutputKsz=1", DVF_FOLDER_SCENE, "frame", DVF_FOLDER_GEOMETRY,
       "frame_2", "frame_2"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.settings);
    dvfTestJob job(c.settings);
    ASSERT_TRUE(job.open("models/frame.asm"));
    // References start at the folder of the file `by`, not at the output folder. For example,
    // models/frame.ol lies one folder deeper than oak.png and so needs "../oak.png".
    EXPECT_EQ(dvfFileOutputReference(job.file, c.from, c.by, c.to, c.name), c.reference);
  }
}

TEST(dvfNaming, ShapeNamesAreNeverGivenTwice) {
  const struct {
    const char* settings;
    std::vector<std::string> names;  // of the shapes of nodes "a", "a" and "b"
  } cases[] = {
      {"", {"frame.ol", "frame_2.ol", "frame_3.ol"}},
      {"olNameNoCounter1=0", {"frame_1.ol", "frame_2.ol", "frame_3.ol"}},
      {"olNameAddCounter=0", {"frame.ol", "frame_2.ol", "frame_3.ol"}},
      {"olNameAddAsmName=1", {"frame_a.ol", "frame_a_2.ol", "frame_b_3.ol"}},
      {"olNameAddAsmName=1\nolNameAddOutName=0\nolNameAddCounter=0", {"a.ol", "a_2.ol", "b.ol"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.settings);
    dvfTestJob job(c.settings);
    ASSERT_TRUE(job.open("frame.asm"));
    std::vector<std::string> names;
    // The third node shows how numbers are counted. With the counter, "b" gets 3 although its name
    // is new; with olNameAddCounter=0 a number appears only on a clash, so "b" stays "b.ol".
    for (const char* node : {"a", "a", "b"}) names.push_back(shapeName(job.file, node));
    EXPECT_EQ(names, c.names);
  }

  // Shapes are placed in the folder of their structure file.
  dvfTestJob sorted("edNameAddSingleSource=1\nolNameAddAsmName=1\nolNameAddOutName=0");
  ASSERT_TRUE(sorted.open("models/frame.asm"));
  EXPECT_EQ(shapeName(sorted.file, "a"), "models/a.ol");

  // A name with a number can be equal to another node's own name.
  dvfTestJob job("olNameAddAsmName=1\nolNameAddOutName=0");
  ASSERT_TRUE(job.open("frame.asm"));
  EXPECT_EQ(shapeName(job.file, "a_2"), "a_2.ol");
  // As the second shape this would be "a_2.ol", but the node before has taken that name, so the
  // search goes on to 3.
  EXPECT_EQ(shapeName(job.file, "a"), "a_3.ol");
}

TEST(dvfNaming, NamesFromOutsideStayInTheOutputFolder) {
  dvfTestJob job("olNameAddAsmName=1\nolNameAddOutName=0\nolNameAddCounter=0\noutPathAddMockup=1");
  // The leading slash is dropped and each ".." becomes "__", so the name can only lead down from
  // the output folder.
  ASSERT_TRUE(job.open("frame.asm", nullptr, nullptr, "/../../etc/x"));
  EXPECT_STREQ(job.file->outputName, "__/__/etc/x");
  // A node's name is a single file name, not a path: its slashes become "_". The folders in front
  // come from the structure file.
  EXPECT_EQ(shapeName(job.file, "../../x"), "__/__/etc/.._.._x.ol");
  EXPECT_EQ(shapeName(job.file, ".."), "__/__/etc/__.ol");
  EXPECT_EQ(shapeName(job.file, "/etc/passwd"), "__/__/etc/_etc_passwd.ol");
  EXPECT_EQ(shapeName(job.file, "c:\\x"), "__/__/etc/c__x.ol");
  EXPECT_EQ(take(dvfFileNameTextureOutput(job.file, "../x", "png")),
            job.folder + "/out/texture/.._x.png");

  // Here separators do count. The empty component vanishes, "." becomes "_", ".." becomes "__",
  // the colon becomes "_", and the backslash at the end is dropped like a slash.
  EXPECT_EQ(dvfSafePath("a//./b/../c:d\\"), "a/_/b/__/c_d");
  EXPECT_EQ(take(dvfFileCreateStructureName(job.file, "x.prt", nullptr, nullptr, "/", nullptr)),
            "unnamed");
}

// Only a drawing and another model get out of each other's way. The same model again keeps its
// name, and "frame.drw.2" is merely a version of "frame.drw".
TEST(dvfNaming, ADrawingTakesNoNameOfARunningJob) {
  const struct {
    const char *running, *next, *name;
  } cases[] = {{"frame.asm", "frame.drw", "frame_2"},
               {"frame.drw", "frame.asm", "frame_2"},
               {"frame.asm", "frame.asm", "frame"},
               {"frame.drw", "frame.drw.2", "frame"}};
  // The table of writers is global, so it is copied here and put back at the end for the tests
  // that follow.
  const dvfWriterTable table = dvfWriters;
  dvfWriters.edV3d = [](dvfFile*) { return 0; };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.running) + " " + c.next);
    dvfTestJob job("outputAssembly=1\noutputShape=0");
    ASSERT_TRUE(job.open(c.running));
    // Takes the first file out of `job`, so that it stays alive while the second one is opened and
    // named.
    dvfFile* running = std::exchange(job.file, nullptr);
    ASSERT_TRUE(job.open(c.next));
    EXPECT_STREQ(job.file->outputName, c.name);
    // `job` no longer holds this file, so the test must delete it.
    dvfFileDelete(running);
  }
  dvfWriters = table;
}

TEST(dvfNaming, OutputsOfAKindCountOnTheirOwn) {
  dvfTestJob job;
  ASSERT_TRUE(job.open("frame.asm"));
  EXPECT_EQ(take(dvfFileNameOutputShape(job.file, 2, "hpg")), "frame.hpg");
  EXPECT_EQ(take(dvfFileNameOutputShape(job.file, 2, "hpg")), "frame_2.hpg");
  EXPECT_EQ(take(dvfFileNameOutputShape(job.file, 3, "jpg")), "frame_1.jpg");
  // Kind 4 has given no name yet, but kind 2 has already taken "frame.hpg" and "frame_2.hpg" with
  // the same extension.
  EXPECT_EQ(take(dvfFileNameOutputShape(job.file, 4, "hpg")), "frame_3.hpg")
      << "two kinds with one extension";
}

TEST(dvfNaming, TexturesGetAFormatThatIsSupported) {
  dvfTestJob job("supportedTextureFormats=png,tga");
  ASSERT_TRUE(job.open("frame.asm"));
  // Empty files are enough, since only their names and places matter. The capitals check that
  // "PNG" counts as the supported "png" and keeps its spelling.
  job.write("a/wood.PNG", "");
  job.write("b/wood.PNG", "");
  const auto add = [&](const std::string& path) {
    return dvfFileAddSource(job.file, DVF_SOURCE_TEXTURE, path.c_str(), nullptr, nullptr, nullptr,
                            nullptr);
  };
  dvfSource* wood = add(job.folder + "/a/wood.PNG");
  EXPECT_EQ(wood->outputName, job.folder + "/out/wood.PNG");
  // The same path must yield the same record and use up no further name, whereas an equal file
  // name from another folder gets a number.
  EXPECT_EQ(add(job.folder + "/a/wood.PNG"), wood);
  EXPECT_EQ(add(job.folder + "/b/wood.PNG")->outputName, job.folder + "/out/wood_2.PNG");

  dvfSource* missing = add("stone.gif");
  EXPECT_EQ(missing->kind, DVF_SOURCE_TEXTURE_MISSING);
  // Even a texture that isn't found gets an output name, with its unsupported extension replaced.
  EXPECT_EQ(missing->outputName, job.folder + "/out/stone.png");
  EXPECT_EQ(take(dvfFileNameTexture(job.file, "x/y.bmp")), "y.png");
}

// A scene alone needs the formats of its viewers. If the viewer's structure file is written, too,
// both share their pictures.
TEST(dvfNaming, ScenesGetPicturesThatTheirViewersKnow) {
  const struct {
    const char* settings;
    const char* bmp;
    const char* rgb;
    const char* jpg;
  } cases[] = {
      {"", "y.bmp", "y.tga", "y.jpg"},
      {"outputMockup=700\noutputKStel=0", "y.tga", "y.rgb", "y.jpg"},
      {"outputMockup=700", "y.tga", "y.tga", "y.jpg"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.settings);
    dvfTestJob job(c.settings);
    ASSERT_TRUE(job.open("frame.asm"));
    EXPECT_EQ(take(dvfFileNameTexture(job.file, "y.bmp")), c.bmp);
    // "y.rgb" stays only in the second row, where the scene is written alone. With the viewer's
    // structure file it becomes "tga", which both outputs can use.
    EXPECT_EQ(take(dvfFileNameTexture(job.file, "y.rgb")), c.rgb);
    EXPECT_EQ(take(dvfFileNameTexture(job.file, "y.jpg")), c.jpg);
  }
}

TEST(dvfNaming, TextureFormatsMayStandApart) {
  dvfTestJob job("supportedTextureFormats=tif, png");
  ASSERT_TRUE(job.open("frame.asm"));
  // If the space stayed part of the second format, "png" wouldn't match and the file would get
  // another extension.
  EXPECT_EQ(take(dvfFileNameTexture(job.file, "x/y.png")), "y.png");
}

TEST(dvfNaming, AMissingModelIsReportedOnceAndMarked) {
  dvfTestJob job;
  ASSERT_TRUE(job.open("frame.asm"));
  // The count may include warnings from earlier, so only the difference is checked.
  const int32_t warnings = dpgWarningGetCount();
  for (int i = 0; i < 3; i++) {
    dvfSource* source = dvfFileAddSource(job.file, DVF_SOURCE_COMPONENT, "lost.prt", nullptr,
                                         nullptr, nullptr, nullptr);
    EXPECT_EQ(source->kind, DVF_SOURCE_MISSING);
  }
  EXPECT_EQ(dpgWarningGetCount(), warnings + 1);
}

TEST(dvfNaming, TheSourceOutputPathKnowsItsVariables) {
  // Once C++ has read the literal, the recipe contains \${ksOutputPath}\\src_\${ksJobNumber}. The
  // double backslash ends up as the slash before "src_1".
  dvfTestJob job("sourceOutputPath=\\${ksOutputPath}\\\\src_\\${ksJobNumber}\noutputSource=1");
  ASSERT_TRUE(job.open("frame.asm"));
  EXPECT_EQ(take(dvfFileSourceOutputPath(job.file)), job.folder + "/out/src_1/");
  EXPECT_TRUE(std::filesystem::is_directory(job.folder + "/out/src_1"));
  EXPECT_TRUE(job.file->sourceOutputPathMade);

  // One variable is unknown, the other lacks its closing brace.
  for (const char* bad :
       {"sourceOutputPath=\\${NO_SUCH_VARIABLE_X}", "sourceOutputPath=\\${open"}) {
    dvfTestJob other(bad);
    ASSERT_TRUE(other.open("frame.asm"));
    EXPECT_EQ(dvfFileSourceOutputPath(other.file), nullptr);
    // Null alone could also mean that the recipe asks for no copies. The error code shows that the
    // path was rejected.
    EXPECT_EQ(dpgErrorGetLastCode(), 11231);
  }
}

TEST(dvfNaming, ARepositoryIsWholeOrTheJobFails) {
  dvfTestJob job;
  // Project "q" is complete, while "p" lacks its Incoming folder.
  for (const char* folder : {"db/p/Storage", "db/q/Storage", "db/q/Incoming"}) {
    std::filesystem::create_directories(job.folder + "/" + folder);
  }
  EXPECT_EQ(take(dvfRepositoryPath(job.folder.c_str(), "db", "q")), job.folder + "/db/q/Incoming");
  EXPECT_EQ(dvfRepositoryPath(job.folder.c_str(), "db", "p"), nullptr);
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("bad incoming"));
  // The folder "db/.." does exist on disk, so this must be refused because of its name.
  EXPECT_EQ(dvfRepositoryPath(job.folder.c_str(), "db", ".."), nullptr);
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("bad project"));
}

// In the repository of a team, others can put a link in the place of a result's new folder.
TEST(dvfNaming, OnlyTheJobsOwnFolderIsRemovedFromARepository) {
  const TestFolder folder;
  // "below" is left empty on purpose: rmdir would succeed on it, so a cleanup that followed the
  // link would be noticed.
  std::filesystem::create_directories(folder.path + "private/below");
  {
    // The job ends with this block, so its cleanup has run before the check at the end.
    dvfTestJob job;
    const std::string project = folder.path.substr(0, folder.path.size() - 1);
    const std::string made = folder.path + take(dvfFileCreateOutputSubDirectory(
                                               job.open("frame.asm"), "", true, project.c_str()));
    // The job's real folder moves away and a link to "private" takes over its name. The link's
    // target is relative to the folder in which the link lies.
    std::filesystem::rename(made, folder.path + "moved");
    std::filesystem::create_directory_symlink("private", made);
  }
  EXPECT_TRUE(folder.has("private/below"));
}
