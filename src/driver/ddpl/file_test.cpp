/*
 * Tests reading, printing, walking and converting product-link descriptions, using small XML texts
 * written into the folder of a test job. Reading is checked through the returned tree, its dump
 * and the reported messages. For conversions, a stub stands in for the real function: it copies
 * the prepared counts and answer into the request, so each test decides what was supposedly made.
 * The results then show how ddplFileConvert turns faults, counts and run mode into a status and
 * perhaps a placeholder file. Hooks and stub share static variables, which must be reset before
 * every test.
 */
#include "driver/ddpl/file.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <utility>

#include "driver/ddpl/tree.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/test_job.h"
#include "writers/kss/writer.h"

namespace {

using testing::HasSubstr;

constexpr char kPump[] = R"(<?xml version="1.0"?>
<request generatorinfo="shop 7">
  <reqinfo><user name="x">me</user><prty></prty></reqinfo>
  <model generatorinfo="top">
    <reqaction name="STEP" name="step" name="TIFF"/>
    <src><location name="pump.asm" name="other" id="1"/></src>
    <component>
      <id state="suppress">12</id>
      <id state="supress">13</id>
      <model>
        <src><location name="a" cadname="bolt.prt"/></src>
        <dst><location name="screw.prt"/></dst>
        <nonsense kind="a"><deeper x="1"/><less/></nonsense>
        <parameter name="shown" cadname="LENGTH" type="java.lang.Double">1.5</parameter>
        <parameter name="COUNT" type="Long">-3</parameter>
        <parameter name="COATED" type="boolean">true</parameter>
        <parameter name="COATED" type="boolean">TRUE</parameter>
        <parameter name="NOTE" type="string">two &amp; &#233; &lt;words</parameter>
        <parameter name="LOST" type="float">1</parameter>
        <replace><src><location name="nut.prt"/></src><reqaction name="UPLOAD"/></replace>
      </model>
    </component>
    <dwg><src><location name="pump.drw"/></src></dwg>
  </model>
</request>
)";

// What remains of kPump: "cadname" wins over "name", the misspelt state of 13 becomes normal, and
// the parameter of type float is gone. The second COATED is false because "TRUE" is refused and
// the value keeps its initial zero.
constexpr char kPumpDump[] = R"(XML File {
  GeneratorInfo : shop 7
  Model {
    GeneratorInfo : top
    Action list   : STEP TIFF
    Source        : pump.asm
    Component {
      ID List       : 12 13
      ID State      : suppress normal
      Source        : bolt.prt
      Destination   : screw.prt
      Parameter {
        Name          : LENGTH
        Type          : double
        Value         : 1.5
      }
      Parameter {
        Name          : COUNT
        Type          : int
        Value         : -3
      }
      Parameter {
        Name          : COATED
        Type          : bool
        Value         : true
      }
      Parameter {
        Name          : COATED
        Type          : bool
        Value         : false
      }
      Parameter {
        Name          : NOTE
        Type          : string
        Value         : two & é <words
      }
      Replace {
        Action list   : UPLOAD
        Source        : nut.prt
      }
    }
    Drawing {
      Source        : pump.drw
    }
  }
}
)";

// Records the order of a walk in the string behind `data`. The unusual result 7 lets a test
// recognise that the walk passes on what its callback returned.
int appendSource(ddplFile*, ddplComponent* component, void* data) {
  static_cast<std::string*>(data)->append(std::string(component->source) + " ");
  return component->source == std::string("stop") ? 7 : 1;
}

class Description : public testing::Test {
 protected:
  void SetUp() override {
    dvfWriters.edV3d = [](dvfFile* file) { return dvfEd2Write(file, 8); };
    // The stub leaves structureFile null even if it counts a structure file, so a file received by
    // a test can only be the placeholder.
    ddplInit([](ddplFile* file) {
      received = file->outputName;
      std::copy(std::begin(made), std::end(made), file->outputs);
      return answer;
    });
    // createEmptyStructure first calls this hook with null, which a std::string can't be assigned
    // from. Afterwards `output` holds the last name that was set.
    dvfDriver.outputFileSet = [](const char* name) { output = name ? name : ""; };
    std::fill(std::begin(made), std::end(made), 0);
    answer = 0;
  }
  void TearDown() override {
    dvfDriver.outputFileSet = [](const char*) {};
    dvfFileDelete(structureFile);
    dpgErrors.jobFailed = false;  // as the driver does after each job
  }

  // Returns null if the text can't be read. Otherwise the caller owns the tree and has to free it
  // with ddplFileDelete.
  ddplFile* read(const std::string& text) {
    job.write("pump.xml", text);
    return ddplFileRead((job.folder + "/pump.xml").c_str());
  }
  // Converts whatever pump.xml was written last. The earlier structure file is freed first,
  // because ddplFileConvert overwrites the pointer with null at once.
  int convert() {
    dvfFileDelete(std::exchange(structureFile, nullptr));
    return ddplFileConvert(nullptr, (job.folder + "/pump.xml").c_str(), nullptr, nullptr, nullptr,
                           "pump", (job.folder + "/out").c_str(), &structureFile);
  }

  dvfTestJob job{"outputAssembly=1"};
  dvfFile* structureFile = nullptr;
  // These are static because the hooks are plain function pointers: their lambdas can't capture
  // the fixture.
  static inline int32_t made[DDPL_OUTPUT_COUNT];
  static inline int answer;
  static inline std::string received, output;
};

TEST_F(Description, ReadsWhatItKnowsAndSkipsTheRest) {
  testing::internal::CaptureStderr();
  ddplFile* file = read(kPump);
  const std::string messages = testing::internal::GetCapturedStderr();
  ASSERT_NE(file, nullptr);
  for (const char* message :
       {"Unknown reqaction \"step\" in file ", " line 5: it is ignored; there are UPLOAD, KSTEL, ",
        "Unknown component state \"supress\" in file ",
        " line 9: the component stays as it is; there are normal, suppress, delete",
        "Unexpected token <nonsense>", "Unknown boolean value", "data type \"float\"",
        "Data missing for <parameter>"}) {
    EXPECT_THAT(messages, HasSubstr(message));
  }
  // The dump goes to the console chosen here, so it is moved to the standard output for capturing.
  // It has to go back afterwards, since other tests look for messages in the standard error.
  dpgMessageSetConsole(DPG_CONSOLE_OUTPUT);
  testing::internal::CaptureStdout();
  ddplFileDump(file);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), kPumpDump);
  dpgMessageSetConsole(DPG_CONSOLE_ERROR);
  // The file collects the flags of the whole tree, so UPLOAD counts although only the replacement
  // asks for it.
  EXPECT_EQ(file->actions, DDPL_ACTION_STEP | DDPL_ACTION_TIFF | DDPL_ACTION_UPLOAD);
  ddplFileDelete(file);
}

// Only `location` keeps the password. `source` and `destination`, which the dump prints, are
// masked from the password to the end, so ":Part:b" disappears as well.
TEST_F(Description, GivesPasswordsToTheHostAlone) {
  ddplFile* file = read(R"(<request><reqinfo></reqinfo><model>
      <src><location name="a.prt:WkSp:shop:passwd:x.y:Part:b"/></src>
      <dst><location name="c:passwd:x.y"/></dst></model></request>)");
  ASSERT_NE(file, nullptr);
  EXPECT_STREQ(file->model->location, "a.prt:WkSp:shop:passwd:x.y:Part:b");
  EXPECT_STREQ(file->model->source, "a.prt:WkSp:shop:passwd:***");
  EXPECT_STREQ(file->model->destination, "c:passwd:***");
  ddplFileDelete(file);
}

TEST_F(Description, WalksTakeReplacementsOrNot) {
  ddplFile* file = read(kPump);
  ASSERT_NE(file, nullptr);
  std::string names;
  EXPECT_EQ(ddplFileVisitComponents(file, appendSource, true, &names), 1);
  EXPECT_EQ(ddplFileVisitSrcComponents(file, appendSource, true, &names), 1);
  EXPECT_EQ(ddplComponentVisitDrawings(file, file->model, appendSource, &names), 1);
  // The first walk meets nut.prt in place of bolt.prt, the second one the original bolt.prt, and
  // the third only the drawing. The root, pump.asm, is in none of them.
  EXPECT_EQ(names, "nut.prt pump.drw bolt.prt pump.drw pump.drw ");
  EXPECT_EQ(ddplFileVisitComponents(file, nullptr, true, nullptr), -1);

  // The new text is shorter than "bolt.prt", so it fits into the memory of the old one.
  strcpy(file->model->children->source, "stop");
  EXPECT_EQ(ddplFileVisitSrcComponents(file, appendSource, false, &names), 7);
  ddplFileDelete(file);
}

TEST_F(Description, DamagedFilesGiveNothing) {
  const std::string whole = kPump;
  std::string deep;
  // More levels than the 1000 that the reader allows, so it gives up before recursion can exhaust
  // the stack.
  for (int i = 0; i < 2000; i++) deep += "<dwg>";
  const struct {
    const char* name;
    std::string text;
  } cases[] = {
      {"empty", ""},
      {"another document", "<model></model>"},
      {"no information", "<request><model></model></request>"},
      {"text behind the end", whole + "more <"},
      {"cut", whole.substr(0, whole.size() / 2)},
      {"nested without end", "<request><reqinfo></reqinfo><model>" + deep},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(read(c.text), nullptr);
  }
  // The file still holds the last case. The code is that of ddplFileConvert, which reports its own
  // error after the reader's.
  EXPECT_EQ(convert(), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 12004);

  EXPECT_EQ(read(whole.substr(0, whole.rfind("</request>"))), nullptr);
  EXPECT_THAT(dpgErrorGetLastText(), HasSubstr("pump.xml on line 25 - expected token </request>"));
}

// The product would be a different one without what is misspelt.
TEST_F(Description, NothingIsMadeOfMisspeltChanges) {
  // An unknown attribute is a fault in <id>, but in <location> only if no name was found:
  // "checksum" beside a name passes, "nmae" alone doesn't. Repeating a parameter is a fault only
  // if the values differ.
  const struct {
    const char* content;
    int result;
    const char* message;
  } cases[] = {
      {R"(<paramter name="L" type="int">2</paramter>)", -1, "Unexpected token <paramter>"},
      {R"(<komponent><id state="delete">2</id></komponent>)", -1, "Unexpected token <komponent>"},
      {R"(<component><id sate="delete">2</id></component>)", -1, "Unexpected attribute"},
      {R"(<dst><location nmae="b.prt"/></dst>)", -1, "Unexpected attribute"},
      {R"(<dst><location name="b.prt" checksum="1"/></dst>)", 1, "Unexpected attribute"},
      {R"(<dst><location name=""/></dst>)", 1, ""},
      {R"(<component><id>40x</id></component>)", -1, "<id> \"40x\" is no whole number"},
      {R"(<component><id></id></component>)", -1, "<id> \"\" is no whole number"},
      {R"(<parameter name="L" type="int">1</parameter><parameter name="L" type="int">2</parameter>)",
       -1, "\"L\" has two values"},
      {R"(<parameter name="L" type="int">1</parameter><parameter name="L" type="int">1</parameter>)",
       1, ""},
      {R"(<src><location name="a.prt"/><location name="b.prt"/></src>)", 1,
       "[b.prt] counts, not [a.prt]"},
  };
  // With one structure file counted, every description without a fault gives 1, so the result
  // depends on the reader alone.
  made[DDPL_OUTPUT_KSTEL] = 1;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.content);
    job.write("pump.xml",
              std::string("<request><reqinfo/><model>") + c.content + "</model></request>");
    testing::internal::CaptureStderr();
    EXPECT_EQ(convert(), c.result);
    const std::string messages = testing::internal::GetCapturedStderr();
    EXPECT_THAT(messages, HasSubstr(c.message));
    // Every text contains the empty one, so the check above proves nothing for these cases. Here
    // they must print no message at all.
    if (!*c.message) { EXPECT_EQ(messages, ""); }
  }
}

// An incomplete value would describe a different product.
TEST_F(Description, ValuesAreTakenWholeOrRefused) {
  // Each text continues the start tag of a parameter and ends with its content. For "int", -7.0 is
  // accepted as a whole number, while 3e9 exceeds INT32_MAX. Without content, a string or boolean
  // is accepted and a double is refused.
  const struct {
    const char* parameter;
    int result;
  } cases[] = {
      {R"(type="double">55.5)", 1}, {R"(type="double">55,5)", -1},
      {R"(type="double">5x5)", -1}, {R"(type="double">nan)", -1},
      {R"(type="int"> +7 )", 1},    {R"(type="int">5x5)", -1},
      {R"(type="int">7.5)", -1},    {R"(type="int">3e9)", -1},
      {R"(type="int">-7.0)", 1},    {R"(type="boolean">yes)", -1},
      {R"(type="size">7)", -1},     {R"(type="double">)", -1},
      {R"(type="int">"")", -1},     {R"(type="string">)", 1},
      {R"(type="boolean">)", 1},    {R"(type='int'><![CDATA[7]]>)", 1},
  };
  made[DDPL_OUTPUT_KSTEL] = 1;
  for (const auto& c : cases) {
    job.write("pump.xml", std::string("<request><reqinfo/><model><parameter name=\"L\" ") +
                              c.parameter + "</parameter></model></request>");
    EXPECT_EQ(convert(), c.result) << c.parameter;
  }
}

TEST_F(Description, SaysWhyNothingIsMade) {
  for (const char* action : {"", "<reqaction name=\"PNG\"/>"}) {
    SCOPED_TRACE(action);
    job.write("pump.xml",
              std::string("<request><reqinfo/><model>") + action + "</model></request>");
    // Otherwise the second round could pass with the message of the first.
    dpgErrorClearLast();
    EXPECT_EQ(convert(), 0);
    EXPECT_THAT(dpgErrorGetLastText(), HasSubstr("pump.xml]: it has no known <reqaction>"));
  }
}

TEST_F(Description, ParametersAreEqualInNameTypeAndValue) {
  ddplParameter* length = ddplParameterCreate();
  length->name = dpgStrdup("LENGTH");
  length->type = DDPL_TYPE_DOUBLE;
  length->value.number = 1;
  ddplParameter* other = ddplParameterCopy(length);
  // Doubles are compared with a tolerance: a difference of 0.0000005 still counts as equal, one of
  // 0.00001 doesn't.
  other->value.number = 1.0000005;
  EXPECT_EQ(ddplParameterCmp(length, other), 0);
  other->value.number = 1.00001;
  EXPECT_EQ(ddplParameterCmp(length, other), 1);
  ddplParameterDelete(length);
  ddplParameterDelete(other);
}

// `steps` counts files of another kind and `structures` structure files. With 2 and 0, a worker
// gets the placeholder, but without a parent process the pointer stays null. An answer of -1 fails
// whatever the counts are.
TEST_F(Description, TheCountsOfTheConversionDecide) {
  const struct {
    const char* name;
    int answer;
    int32_t steps, structures;
    int result;
    int32_t mode;
    bool placeholder;
  } cases[] = {
      {"nothing made", 0, 0, 0, 0, DVF_RUN_WORKER, false},
      {"a structure file", 0, 1, 1, 1, DVF_RUN_WORKER, false},
      {"other files only", 0, 2, 0, 1, DVF_RUN_WORKER, true},
      {"other files only, and no parent", 0, 2, 0, 1, DVF_RUN_NONE, false},
      {"failed", -1, 2, 0, -1, DVF_RUN_WORKER, false},
  };
  static int32_t mode;
  dvfDriver.runModeGet = [] { return mode; };
  std::string order = kPump;
  // These lines make the description faulty, and ddplFileConvert would return -1 without calling
  // the conversion. The misspelt action and state may stay, as they only cause warnings.
  for (const char* faulty : {">TRUE<", "\"float\">", "<nonsense"}) {
    const size_t line = order.rfind('\n', order.find(faulty));
    // Erases from the line break before the line up to the one behind it, so the neighbouring
    // lines stay separate.
    order.erase(line, order.find('\n', line + 1) - line);
  }
  job.write("pump.xml", order);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    answer = c.answer;
    mode = c.mode;
    made[DDPL_OUTPUT_OTHER] = c.steps;
    made[DDPL_OUTPUT_KSTEL] = c.structures;
    output.clear();
    EXPECT_EQ(convert(), c.result);
    EXPECT_EQ(received, "pump");
    EXPECT_EQ(output, c.placeholder ? job.folder + "/out/pump.kss" : "");
    EXPECT_EQ(structureFile != nullptr, c.placeholder);
  }

  // The mode is still that of a worker from the last case. So a placeholder would be made here if
  // the request for KSTEL didn't turn the missing structure file into an error.
  order.replace(order.find("\"TIFF\""), 6, "\"KSTEL\"");
  job.write("pump.xml", order);
  answer = 0;
  made[DDPL_OUTPUT_OTHER] = 2;
  made[DDPL_OUTPUT_KSTEL] = 0;
  EXPECT_EQ(convert(), -1) << "the product was asked for";
  EXPECT_EQ(structureFile, nullptr);
}

}  // namespace
