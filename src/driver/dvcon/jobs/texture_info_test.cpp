// Tests textures for shapes from a file that the command line names.

#include "driver/dvcon/jobs/texture_info.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "driver/dvcon/options.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/test_home.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/option.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/texture_info.h"

namespace {

using testing::HasSubstr;

// Runs the reader on texts that are written to a file in the test home. read() turns both the
// result and the messages into one string, so a case can compare them at once.
class TextureInfo : public testing::Test {
 protected:
  void SetUp() override {
    testHome.writeRecipe("");
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
  }

  // Returns "A11/3 (x y z) nx u v; ..." for each face of "Crate.prt", followed by the messages.
  std::string read(const std::string& text) {
    const std::string path = testHome.write("input.xml", text);
    // The cases of a test share this member. The reader leaves the textures alone if the file
    // doesn't name the model, so those of the case before would show up again.
    input_ = {};
    testing::internal::CaptureStderr();
    // The capital letter and the version are deliberate: the reader reduces this path to "crate"
    // before it compares names.
    const bool isGood = dvconXmlReadTextureInfo(path.c_str(), "/models/Crate.prt.3", &input_);
    std::ostringstream result;
    if (!isGood) result << "failed ";
    if (input_.overwrites) result << "overwrites ";
    // After a failure the reader may already have stored some faces. They are left out, so a file
    // that is cut off gives just "failed ".
    if (isGood && input_.textures) {
      for (const auto& [id, mesh] : input_.textures->meshes) {
        result << id << "/" << mesh.version;
        for (const dvfTextureVertex& v : mesh.vertices) {
          // Of the normal only the first number is shown, which is enough to tell whether it was
          // read. It is 0 for types without a normal.
          result << " (" << v.position[0] << " " << v.position[1] << " " << v.position[2] << ") "
                 << v.normal[0] << " " << v.uv[0] << " " << v.uv[1] << ";";
        }
      }
    }
    // The text before '|' is the result, and the text after it is what the reader wrote to stderr.
    // This call also ends the capture, so each read() can start a new one.
    return result.str() + "|" + testing::internal::GetCapturedStderr();
  }

  dvfTextureInput input_;
};

TEST_F(TextureInfo, BelongsToOneModel) {
  // Type 4 has no normal, so a vertex consists of 3 + 2 = 5 numbers. The blank in "1, 2" checks
  // that spaces are dropped before the numbers are parsed.
  const std::string face = R"(<face id="A1"><vertices type="4" count="1" vector="5">
                              <point value="1, 2,3,0.5,1" /></vertices></face>)";
  const auto comp = [&](const std::string& attributes) {
    return "<comp " + attributes + ">" + face + "</comp>";
  };
  // Nothing follows the '/', because the face has no mapping_version.
  const std::string found = "A1/ (1 2 3) 0 0.5 1;";
  // The attribute "overwrite" may stand before or after "filename": read() handles it before the
  // model is found, and readAttribute() afterwards. Each start of a "comp" resets the flag, so
  // that of "a.prt" doesn't reach "crate.prt". The name "crate2" checks that a common beginning
  // isn't enough.
  const struct {
    const char* name;
    std::string text, result;
  } cases[] = {
      {"without regard to case, ending and version",
       comp("filename=\"a.prt\"") + comp("filename=\"x/CRATE.asm\""), found + "|"},
      {"another model's", comp("filename=\"crate2.prt\" overwrite=\"true\""), "|"},
      {"that is replaced", comp("overwrite=\"TRUE\" filename=\"crate.prt\""),
       "overwrites " + found + "|"},
      {"replaced, as it says later", comp("filename=\"crate.prt\" overwrite=\"true\""),
       "overwrites " + found + "|"},
      {"beside one that is replaced",
       comp("filename=\"a.prt\" overwrite=\"true\"") + comp("filename=\"crate.prt\""), found + "|"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(read("<textures>" + c.text + "</textures>"), c.result);
  }
  // Here "overwrite" comes before the first "comp", so it becomes the default that each "comp"
  // starts with.
  EXPECT_EQ(read("<textures overwrite=\"true\">" + comp("filename=\"crate.prt\"") + "</textures>"),
            "overwrites " + found + "|");
}

TEST_F(TextureInfo, TakesWhatIsSound) {
  // Makes a face with exactly two points, from the values before and after the ';'. The attributes
  // are free, so "count" and "vector" can contradict the points.
  const auto vertices = [](const std::string& attributes, const std::string& values) {
    std::string points;
    for (const std::string& value :
         {values.substr(0, values.find(';')), values.substr(values.find(';') + 1)}) {
      points += "<point value=\"" + value + "\" />";
    }
    return "<textures><comp filename=\"crate.prt\"><face id=\"A1\"><vertices " + attributes + ">" +
           points + "</vertices></face></comp></textures>";
  };
  // The reader expects vector / count numbers per vertex, but at least 5, or 8 with a normal. So
  // 16 / 2 gives 8, 10 / 2 gives 5, and 4 / 2 = 2 is raised to 5. For the huge count the division
  // gives 0, which is raised to 5 as well, and only the vertices present are stored. Points beyond
  // the count are ignored. If a face comes twice, the first is kept.
  const struct {
    const char* name;
    std::string text;
    const char *result, *message;
  } cases[] = {
      {"normals",
       vertices("type=\"5\" count=\"2\" vector=\"16\" mapping_version=\"3\"",
                "1,1,1,7,0,0,.5,1;2,2,2,8,0,0,0,0"),
       "A1/3 (1 1 1) 7 0.5 1; (2 2 2) 8 0 0;|", ""},
      {"a number too few", vertices("type=\"4\" count=\"2\" vector=\"10\"", "1,1,1,1;2,2,2,0,1"),
       "A1/ (nan nan nan) 0 0 0; (2 2 2) 0 0 1;|",
       "Failed to read 5 floating point numbers from string=1,1,1,1\n"},
      {"no number", vertices("type=\"4\" count=\"2\" vector=\"10\"", "1,1,1,1,nan;2,2,2,0,1x"),
       "A1/ (nan nan nan) 0 0 0; (nan nan nan) 0 0 0;|", "string=2,2,2,0,1x\n"},
      {"vertices that can't be whole", vertices("type=\"4\" count=\"2\" vector=\"4\"", "1,1;2,2"),
       "A1/ (nan nan nan) 0 0 0; (nan nan nan) 0 0 0;|", "Failed to read 5 floating"},
      {"a huge count",
       vertices("type=\"4\" count=\"2000000000\" vector=\"2\"", "1,1,1,1,1;2,2,2,2,2"),
       "A1/ (1 1 1) 0 1 1; (2 2 2) 0 2 2;|", "has 2 of its 2000000000 vertices"},
      {"more than the count",
       vertices("type=\"4\" count=\"1\" vector=\"5\"", "1,1,1,1,1;2,2,2,2,2"),
       "A1/ (1 1 1) 0 1 1;|", ""},
      {"the same face again",
       R"(<textures><comp filename="crate.prt"><face id="A1"><vertices mapping_version="1" /></face>
          <face id="A1"><vertices mapping_version="2" /></face></comp></textures>)",
       "A1/1|", "FaceID (A1) already refers to another textureInfo, not storing in Map\n"},
      {"cut off", "<textures><comp filename=\"crate.prt\"><face id=\"A1\">", "failed |", ""},
      {"cut off before the model", "<textures><comp filename=\"a.prt\"></comp>", "failed |", ""},
      {"empty", "", "failed |", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // An empty message matches any text, so those cases check only the result.
    EXPECT_THAT(read(c.text), testing::AllOf(testing::StartsWith(c.result), HasSubstr(c.message)));
  }
  EXPECT_FALSE(dvconXmlReadTextureInfo("/missing.xml", "a", &input_));
}

TEST_F(TextureInfo, NamesTheModelsToConvert) {
  testHome.write("m/a.prt", "");
  // Relative names start at the folder of the list, "m/". Backslashes become slashes, but ".."
  // stays in the path, and a model that is named twice is listed twice. The missing "b.prt" causes
  // a warning and not a failure.
  const std::string path = testHome.write("m/list.xml", R"(<textures><comp filename="a.prt" />
      <comp filename="..\m\a.prt" /><comp filename="b.prt" /></textures>)");
  std::vector<std::string> models;
  testing::internal::CaptureStderr();
  EXPECT_TRUE(dvconXmlReadFileList(path.c_str(), &models));
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("There is no file ["));
  EXPECT_THAT(models,
              testing::ElementsAre(testHome.path + "m/a.prt", testHome.path + "m/../m/a.prt"));
}

// Programs that offer this option choose its name themselves.
TEST_F(TextureInfo, ComesWithACommandLineThatOffersIt) {
  constexpr dpgOption kOptions[] = {{"textures", DPG_OPTION_VALUE, DVCON_OPTION_INPUT},
                                    {"", DPG_OPTION_END, 0}};
  // The option is added only if the program doesn't have it yet.
  if (!dvconOptionExists(DVCON_OPTION_INPUT)) dvconOptionsAdd(kOptions, sizeof kOptions);
  testHome.writeRecipe("adapter/outputAssembly=1\n");
  // This writer does nothing and reports success, so the test needs no real output.
  dvfWriters.edV3d = [](dvfFile*) { return 0; };
  testHome.write("m/crate.prt", "");
  // It is static so that `convert` can use it without a capture. Only a lambda without captures
  // converts to a plain function pointer.
  static std::string opened;
  std::string messages;
  // Stands in for the conversion: it opens the model and notes its name, how many textures "A1"
  // has, and the output folder. A "?" shows that the file or its textures are missing.
  const auto convert = [](const char* recipe, const char* file, const char*, const char*,
                          const char*, const char*, const char* directory, dvfFile** result) {
    *result = dvfFileInit(recipe, file, nullptr, nullptr, nullptr, nullptr, directory);
    const dvfTextureInfo* textures = *result ? (*result)->textureInfo.get() : nullptr;
    opened += std::string(dpgFileNameSkipPath(file)) + " " +
              (textures ? std::to_string(textures->meshes.count("A1")) : "?") + " in " +
              (*result ? dpgEmptyIfNull((*result)->outputDirectory) : "?");
    return 0;
  };
  const auto run = [&](const std::string& text) {
    // `opened` outlives a run, so it must be emptied for the check that nothing was converted.
    opened.clear();
    dvconReset();
    testing::internal::CaptureStderr();
    const int status =
        runDriver({"-p" + testHome.path + "out", "-textures", testHome.write("m/input.xml", text)},
                  convert, [] { return 0; });
    messages = testing::internal::GetCapturedStderr();
    return status;
  };
  run(R"(<textures><comp filename="crate.prt" overwrite="true"><face id="A1">
          <vertices type="4" count="1" vector="5"><point value="1,2,3,0.5,1" /></vertices>
          </face></comp></textures>)");
  // The folder is "m" although -p names "out", because "overwrite" puts the result beside the
  // model.
  EXPECT_EQ(opened, "crate.prt 1 in " + testHome.path + "m") << messages;
  EXPECT_NE(run("<textures><comp filename=\"crate.prt\">"), 0) << "cut off";
  // The texture file is cut off, so the run fails before `convert` is called.
  EXPECT_EQ(opened, "");
}

}  // namespace
