// Tests product-link descriptions and exports to other formats.

#include <map>

#include "converter/test_host.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSubsetOf;
using testing::IsSupersetOf;
using testing::Not;
using testing::SizeIs;

namespace {

// Runs the converter on a product-link description and looks at the files in out, the messages and
// the calls to the host. Tests that need a special frame.asm, wedge.prt or lid.prt write it with
// model() before they convert. The others rely on the models that HostRun supplies, where
// component 40 of frame.asm is wedge.prt and component 41 is lid.prt.
class Products : public HostRun {
 protected:
  // Wraps the description in a request, writes it over the order.xml of an earlier call and
  // returns the converter's status. The folder out isn't emptied, so a second call in a test meets
  // the results of the first. Tests that need a fresh start remove the folder themselves.
  int convert(const std::string& description, const std::string& environment = "",
              const std::string& options = "") {
    model("order.xml",
          "<?xml version=\"1.0\"?>\n<request><reqinfo></reqinfo>" + description + "</request>\n");
    return start("-vm 1FF -vl" + at("log") + " " + options + " -p" + at("out") + " " +
                     at("models/order.xml"),
                 "", environment);
  }
};

// One order combines a new product name, a renamed and changed part, a suppressed part and several
// outputs. The reqaction elements repeat the attribute name for each output. XML itself forbids
// repeated attributes, so a strict standard parser would refuse these descriptions.
TEST_F(Products, AreMadeAsTheirDescriptionSays) {
  // The family member WEDGE_L and the parameter param_dummy are here to be dropped: the changed
  // copy must have neither, while the source keeps its family.
  model("wedge.prt", R"({
    "features": [{"id": 5, "type": 917}],
    "solids": [{"id": 10, "feature": 5, "box": [40, 30, 10]}],
    "parameters": {"LENGTH": 40.0, "COUNT": 1, "param_dummy": 0},
    "instances": {"WEDGE_L": {"parameters": {"LENGTH": 80.0}}}})");
  folder_.write("out/lid.prt", "another order's");
  EXPECT_EQ(convert(R"(<model>
      <reqaction name="KSTEL" name="STEP" name="UPLOAD"/>
      <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst>
      <component><id>40</id><model>
        <reqaction name="UPLOAD" name="SLA_BINARY"/>
        <src><location name="wedge.prt"/></src><dst><location name="../plate.prt.3"/></dst>
        <parameter name="LENGTH" type="double">55.5</parameter>
        <parameter name="COUNT" type="int">1</parameter>
        <parameter name="OWNER" type="string">ann</parameter></model></component>
      <component><id state="suppress">41</id><model>
        <src><location name="lid.prt"/></src></model></component></model>)",
                    "", "-Dradapter/outputMockup 700"),
            0)
      << errors_;
  // The new name of component 40 is given as ../plate.prt.3. The uploaded model keeps the ending
  // .3, the STL file takes only plate from it, and the folder part is ignored, so nothing lands
  // above out.
  EXPECT_THAT(files("out"), IsSupersetOf({"order12.kss", "order12.ol", "order12.stp", "plate.stl",
                                          "order12.asm", "plate.prt.3"}))
      << errors_;
  EXPECT_THAT(files("out"), Not(Contains("order12_2.ol"))) << "the lid is left out";
  EXPECT_EQ(folder_.read("out/lid.prt"), "another order's");
  EXPECT_THAT(files(""), Not(Contains("plate.prt.3")));
  const std::string plate = folder_.read("out/plate.prt.3");
  EXPECT_THAT(plate, HasSubstr(R"("LENGTH": 55.5)"));
  EXPECT_THAT(plate, HasSubstr(R"("OWNER": "ann")"));
  EXPECT_THAT(plate, Not(HasSubstr("instances")));
  EXPECT_THAT(plate, Not(HasSubstr("param_dummy")));
  EXPECT_THAT(folder_.read("out/order12.asm"), Not(HasSubstr("lid.prt")));
  // The one call changes LENGTH from 40.0 to 55.5. COUNT is 1 in the model and in the order, and
  // OWNER is new to the model, so adding it isn't counted here.
  EXPECT_THAT(called("ZemParameterValueSet"), SizeIs(1)) << "COUNT has its value already";
  EXPECT_THAT(errors_, Not(HasSubstr("Unable to locate")));
  EXPECT_THAT(errors_, Not(HasSubstr("Failed to find")));
  EXPECT_THAT(folder_.read("out/order12.vdi"),
              HasSubstr("dependency=I:1:" + at("models/plate.prt")));
  EXPECT_THAT(errors_, HasSubstr("had no parameter [OWNER]")) << "it may be misspelt";
  EXPECT_THAT(folder_.read("models/wedge.prt"), HasSubstr("WEDGE_L")) << "the source stays";
}

TEST_F(Products, HaveTheirChangedModelsBesideThem) {
  model("wedge.prt",
        R"({"solids": [{"id": 10, "box": [40, 30, 10]}], "parameters": {"LENGTH": 40.0}})");
  const auto order = [this](const std::string& length) {
    return convert(R"(<model><reqaction name="UPLOAD"/>
        <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst>
        <component><id>40</id><model><src><location name="wedge.prt"/></src>
          <parameter name="LENGTH" type="double">)" +
                   length + "</parameter></model></component></model>");
  };
  EXPECT_EQ(order("55.5"), 0) << errors_;
  EXPECT_THAT(files("out"), ElementsAre(".left_by_jobs", "lid.prt", "order12.asm", "wedge.prt"));
  EXPECT_THAT(folder_.read("out/wedge.prt"), HasSubstr(R"("LENGTH": 55.5)"));
  EXPECT_THAT(folder_.read("log"), HasSubstr("Output file: " + at("out/order12.asm\n")));

  EXPECT_EQ(order("77.5"), 0) << "it replaces what the first one has left: " << errors_;
  EXPECT_THAT(folder_.read("out/wedge.prt"), HasSubstr(R"("LENGTH": 77.5)"));

  folder_.write("out/wedge.prt", "the user's");
  // The second order has left an order12.asm. It is removed so that finding one at the end can
  // only mean that the failed order wrote it.
  std::filesystem::remove(at("out/order12.asm"));
  EXPECT_EQ(order("88.5"), 1);
  EXPECT_THAT(errors_, HasSubstr("out/wedge.prt stays as it is"));
  EXPECT_EQ(folder_.read("out/wedge.prt"), "the user's");
  EXPECT_THAT(files("out"), Not(Contains("order12.asm"))) << "it would show another wedge";
}

// The models are the same in both runs, and late.prt names a texture that can't be found. With
// useTexture and failErrorList the first run fails at this second component; without them the
// second run succeeds. A failed order must leave no new output, so the earlier STEP file survives
// the first run and is replaced only by the second.
TEST_F(Products, LeaveNothingWhenALaterComponentFails) {
  model("frame.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
                                        {"id": 41, "model": "late.prt", "loaded": false}]})");
  model("late.prt", R"({"solids": [{"id": 10, "box": [4, 4, 4], "appearance": {
    "texture": {"file": "none.bmp", "repeat": [4, 4]}}}]})");
  folder_.write("out/order12.stp", "an earlier one");
  const std::string order =
      R"(<model><reqaction name="KSTEL" name="STEP" name="UPLOAD" name="VRML"/>
      <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst></model>)";
  EXPECT_EQ(convert(order, "", "-Dradapter/useTexture 1 -Dradapter/failErrorList 56303"), 1);
  EXPECT_THAT(errors_, HasSubstr("texture [none.bmp]"));
  EXPECT_THAT(files("out"), IsSubsetOf({".left_by_jobs", "order12.stp"}));
  EXPECT_EQ(folder_.read("out/order12.stp"), "an earlier one");

  EXPECT_EQ(convert(order), 0) << errors_;
  EXPECT_THAT(files("out"),
              IsSupersetOf({"order12.kss", "order12.stp", "order12.asm", "order12.wrl"}));
  EXPECT_NE(folder_.read("out/order12.stp"), "an earlier one");
}

TEST_F(Products, AreMadeEvenIfAnotherFormatFails) {
  // Writing a file below order12.stp makes that name a folder, so the STEP export can't put its
  // file there. The status of the order isn't checked, only that the failure is reported and the
  // other formats are made.
  folder_.write("out/order12.stp/notes", "the user's");
  convert(R"(<model><reqaction name="KSTEL" name="STEP" name="IGES"/>
      <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst></model>)");
  EXPECT_THAT(errors_, HasSubstr("Failed to generate STEP file for [order12.asm]"));
  EXPECT_THAT(files("out"), IsSupersetOf({"order12.igs", "order12.kss", "order12.ol"})) << errors_;
}

// There no result takes the place of an earlier one.
TEST_F(Products, HaveAFolderOfTheirOwnInARepository) {
  const std::string project = "repository/db/lamps/";
  for (const char* folder : {"Storage", "Incoming"}) {
    std::filesystem::create_directories(at(project + folder));
  }
  model("order.xml", R"(<request><reqinfo></reqinfo><model>
      <reqaction name="KSTEL" name="STEP" name="UPLOAD" name="VRML"/>
      <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst>
    </model></request>)");
  // Two runs of the same order give two complete result folders, A.0 and A.1, each with an .ini
  // file beside it. So the second run doesn't meet the files of the first.
  for (const char* result : {"Incoming/A.0", "Incoming/A.1"}) {
    SCOPED_TRACE(result);
    EXPECT_EQ(start("-p" + at("repository") + ":RepDB:db:RepPrj:lamps " + at("models/order.xml")),
              0)
        << errors_;
    EXPECT_THAT(files(project + result), IsSupersetOf({"order12.kss", "order12.stp", "order12.asm",
                                                       "order12.wrl", "lid.prt"}));
  }
  EXPECT_THAT(files(project + "Incoming"), ElementsAre("A.0", "A.0.ini", "A.1", "A.1.ini"));

  // Takes up the names that a result folder can get: the letters A to Z with the numbers 0 to 999
  // make 26 * 1000 = 26000 names. For the letter A, seq writes A.0, A.1 and so on up to A.999.
  // touch creates missing names as empty files and keeps the folders A.0 and A.1. The next run
  // must then fail instead of reusing a name.
  const std::string all = "cd " + at(project) +
                          "Incoming && for l in A B C D E F G H I J K L M N O P Q "
                          "R S T U V W X Y Z; do seq -f $l.%.0f 0 999; done | xargs touch";
  ASSERT_EQ(system(all.c_str()), 0);
  EXPECT_EQ(start("-p" + at("repository") + ":RepDB:db:RepPrj:lamps " + at("models/frame.asm")), 1)
      << "all names are taken";
  EXPECT_FALSE(folder_.has(project + "Incoming/frame.kss"));
}

// All products in a folder share the linked files.
TEST_F(Products, LeaveLinkedFilesOfOthersAsTheyAre) {
  // foot.asm occurs twice in the product, directly as component 40 and inside base.asm. So the
  // test can tell models that the order changes, directly or through what they hold, from those
  // that stay the same, such as lid.prt.
  model("foot.asm", R"({"components": [{"id": 1, "model": "wedge.prt"},
                                       {"id": 2, "model": "lid.prt", "at": [0, 0, 50]}]})");
  model("base.asm", R"({"components": [{"id": 1, "model": "foot.asm"}]})");
  model("frame.asm", R"({"components": [{"id": 40, "model": "foot.asm"},
                                        {"id": 41, "model": "base.asm", "at": [0, 0, 90]},
                                        {"id": 42, "model": "lid.prt", "at": [0, 90, 0]}]})");
  const std::string options = "-Dradapter/outputLink 1 -Dradapter/outputAsciiED 1";
  ASSERT_EQ(start(options + " -p" + at("out") + " " + at("models/frame.asm")), 0) << errors_;
  // Keeps the files of the plain conversion for comparison. The 7 files are the structures of
  // frame, foot, base, wedge and lid, and the shapes of wedge and lid.
  std::map<std::string, std::string> before;
  for (const std::string& name : files("out")) before[name] = folder_.read("out/" + name);
  ASSERT_THAT(before, SizeIs(7)) << "5 structures, 2 shapes";

  // Suppresses wedge.prt inside foot.asm, but lists foot.asm only at component 40. The change
  // belongs to the model, so the foot.asm within base.asm loses its wedge as well.
  ASSERT_EQ(convert(R"(<model><reqaction name="KSTEL"/>
      <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst>
      <component><id>40</id><model><src><location name="foot.asm"/></src>
        <component><id state="suppress">1</id><model>
          <src><location name="wedge.prt"/></src></model></component>
      </model></component></model>)",
                    "", options),
            0)
      << errors_;
  for (const auto& [name, content] : before)
    EXPECT_EQ(folder_.read("out/" + name), content) << name;
  // The unchanged lid is still linked to the shared lid.kss. foot.asm and base.asm are written
  // into order12.kss itself, because a foot.kss without the wedge would spoil the other products
  // that link to it.
  const std::string order = folder_.read("out/order12.kss");
  EXPECT_THAT(order, HasSubstr("file_name=\"lid.kss\""));
  EXPECT_THAT(order, HasSubstr("<component name=\"foot.asm\""));
  EXPECT_THAT(order, HasSubstr("<component name=\"base.asm\"")) << "it holds the changed foot";
  EXPECT_THAT(order, Not(HasSubstr("wedge")));
}

TEST_F(Products, ShowTheAnnotationsOfTheirStates) {
  model("frame.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}],
    "notes": [{"id": 3, "lines": ["hello"]}],
    "combined": [{"id": 1, "name": "SHOP", "annotations": {"note 3": true}}]})");
  EXPECT_EQ(convert(R"(<model><reqaction name="KSTEL"/>
      <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst></model>)",
                    "", "-Dradapter/outputAuthorState 1 -Dradapter/outputAnnotFloat 1"),
            0)
      << errors_;
  EXPECT_THAT(folder_.read("out/order12.ksa"), HasSubstr("<pmi id=\"N3\"/>"));
}

// Neither order asks for KSTEL, so there is no viewable file to report. The log must then give the
// path of the other format's file.
TEST_F(Products, SayWhichFileWasMade) {
  // The element type of the list is deduced from the first element alone, and the second is
  // converted to it. An element that is put in front therefore needs the full std::pair.
  for (const auto& [action, file] : {std::pair("STEP", "order12.stp"), {"VRML", "order12.wrl"}}) {
    SCOPED_TRACE(action);
    EXPECT_EQ(convert("<model><reqaction name=\"" + std::string(action) + R"("/>
        <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst></model>)"),
              0)
        << errors_;
    EXPECT_THAT(folder_.read("log"), HasSubstr("Output file: " + at("out/") + file + "\n"));
  }
}

// A product that is called frame like its source goes to the same frame.kss as a plain conversion
// of the source. A warning is due when the product differs from the source, here by LENGTH,
// whether its name is given or missing. None is due when the listed component changes nothing, or
// when the product goes to order12.kss.
TEST_F(Products, MayKeepTheNamesOfTheirModels) {
  const auto order = [this](const char* names, const char* component,
                            const char* action = "KSTEL") {
    return convert(std::string("<model><reqaction name=\"") + action + "\"/>" + names +
                   "<component><id>41</id><model><src><location name=\"lid.prt\"/></src>" +
                   component + "</model></component></model>");
  };
  const char* own =
      R"(<src><location name="frame.asm"/></src><dst><location name="frame.asm"/></dst>)";
  const char* none = R"(<src><location name="frame.asm"/></src>)";
  const char* other =
      R"(<src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst>)";
  const char* changed = R"(<parameter name="LENGTH" type="double">7</parameter>)";
  const struct {
    const char* name;
    const char* names;
    const char* component;
    bool warns;
  } cases[] = {{"its own name", own, changed, true},
               {"no name", none, changed, true},
               {"nothing is changed", none, "", false},
               {"another name", other, changed, false}};
  // Makes the frame.kss that the orders below replace. Without it the first case would have
  // nothing to warn about.
  ASSERT_EQ(start("-p" + at("out") + " " + at("models/frame.asm")), 0) << errors_;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(order(c.names, c.component), 0) << errors_;
    EXPECT_EQ(errors_.find("out/frame.kss is replaced") != std::string::npos, c.warns) << errors_;
  }
  EXPECT_EQ(order(own, changed, "UPLOAD"), 0) << errors_;
  EXPECT_THAT(folder_.read("out/lid.prt"), HasSubstr(R"("LENGTH": 7)"));
}

// Either the description or the recipe names the representation.
TEST_F(Products, AreShownInTheirRepresentation) {
  // SMALL excludes component 41, the lid. If lid.prt appears in frame.kss, the representation was
  // ignored.
  model("frame.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "lid.prt", "at": [0, 0, 50]}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41": "exclude"}}]})");
  const auto order = [this](const std::string& source, const std::string& options) {
    return convert(
        "<model><reqaction name=\"KSTEL\"/><src><location name=\"" + source + "\"/></src></model>",
        "", options + " -Dradapter/outputAsciiED 1");
  };
  for (const auto& [source, options] :
       {std::pair("frame.asm:Form:SMALL", ""), {"frame.asm", "-Dradapter/formName SMALL"}}) {
    SCOPED_TRACE(source);
    EXPECT_EQ(order(source, options), 0) << errors_;
    EXPECT_THAT(errors_, Not(HasSubstr("Warning")));
    EXPECT_THAT(folder_.read("out/frame.kss"), HasSubstr("wedge.prt"));
    EXPECT_THAT(folder_.read("out/frame.kss"), Not(HasSubstr("lid.prt")));
  }
  // A representation that the model lacks makes the order fail; it doesn't fall back to the whole
  // assembly.
  EXPECT_EQ(order("frame.asm", "-Dradapter/formName NONE"), 1);
  EXPECT_THAT(errors_, HasSubstr("Failure to retrieve component frame simp-rep NONE"));
}

// The steps of a process show representations of their own.
TEST_F(Products, AreShownInTheirRepresentationDespiteTheirSteps) {
  model("frame.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "lid.prt", "at": [0, 0, 50]}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41": "exclude"}}],
    "steps": [{"id": 200, "type": "assemble", "components": ["40"]}]})");
  EXPECT_EQ(convert(R"(<model><reqaction name="KSTEL"/>
      <src><location name="frame.asm:Form:SMALL"/></src></model>)",
                    "", "-Dradapter/outputAsciiED 1"),
            0)
      << errors_;
  EXPECT_THAT(folder_.read("out/frame.kss"), HasSubstr("wedge.prt"));
  EXPECT_THAT(folder_.read("out/frame.kss"), Not(HasSubstr("lid.prt")));
}

// One member of a family is ordered; another one is in the product, too.
TEST_F(Products, LeaveOtherMembersOfAFamilyAsTheyAre) {
  // The generic arm.prt and its member ARM_L share one file. The order lists the generic as
  // component 40 and says nothing about the member at component 41. The cases combine a member
  // that isn't loaded yet, a new name and linked output. Only the success of the order is checked,
  // not its files.
  model("arm.prt", R"({"solids": [{"id": 10, "box": [5, 5, 5]}],
      "instances": {"ARM_L": {"solids": [{"id": 10, "box": [5, 5, 90]}]}}})");
  const struct {
    const char* name;
    const char* loaded;
    const char* newName;
    const char* options;
  } cases[] = {
      {"the other isn't loaded yet", "false", "", ""},
      {"linked files", "true", R"(<dst><location name="other.prt"/></dst>)",
       "-Dradapter/outputLink 1"},
      {"both", "false", R"(<dst><location name="other.prt"/></dst>)", "-Dradapter/outputLink 1"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    model("frame.asm", std::string(R"({"components": [{"id": 40, "model": "arm.prt"},
        {"id": 41, "model": "arm.prt", "instance": "ARM_L", "loaded": )") +
                           c.loaded + "}]}");
    EXPECT_EQ(convert(std::string(R"(<model><reqaction name="KSTEL"/>
        <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst>
        <component><id>40</id><model><src><location name="arm.prt"/></src>)") +
                          c.newName + "</model></component></model>",
                      "", c.options),
              0)
        << errors_;
  }
}

// The assembly isn't in the order, but in the folder to which the order brings its models.
TEST_F(Products, AreNotMixedWithAnAssemblyThatHasTheOldPart) {
  // sub.asm uses wedge.prt, too, and the order renames that part to plate.prt. The product
  // therefore needs a sub.asm that names plate.prt, which the source file doesn't.
  model("sub.asm", R"({"components": [{"id": 7, "model": "wedge.prt"}]})");
  model("frame.asm",
        R"({"components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "sub.asm"}]})");
  const std::string before = folder_.read("models/sub.asm");
  model("order.xml", R"(<request><reqinfo></reqinfo><model><reqaction name="UPLOAD"/>
      <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst>
      <component><id>40</id><model><reqaction name="UPLOAD"/><src><location name="wedge.prt"/></src>
      <dst><location name="plate.prt"/></dst></model></component></model></request>)");
  // Here the results go to the folder with the sources. The product needs another sub.asm than the
  // one that lies there, and that one must not be replaced, so the order fails. In the folder out,
  // the same order succeeds.
  EXPECT_EQ(start("-p" + at("models") + " " + at("models/order.xml")), 1);
  EXPECT_THAT(errors_, HasSubstr("sub.asm stays as it is"));
  EXPECT_EQ(folder_.read("models/sub.asm"), before);
  EXPECT_EQ(start("-p" + at("out") + " " + at("models/order.xml")), 0) << errors_;
  EXPECT_THAT(folder_.read("out/sub.asm"), HasSubstr("plate.prt"));
}

TEST_F(Products, HaveAFileForAPartAndOneForItsDrawing) {
  model("wedge.drw", R"({"models": ["wedge.prt"],
                         "sheets": [{"name": "A", "size": 1, "width": 420, "height": 297}]})");
  // The second round finds both files already there. It must arrive at the same two names instead
  // of counting on to wedge_3.igs.
  for (int round = 0; round < 2; round++) {
    EXPECT_EQ(convert(R"(<model><reqaction name="IGES"/><src><location name="wedge.prt"/></src>
        <dwg><reqaction name="IGES"/><src><location name="wedge.drw"/></src></dwg></model>)"),
              0)
        << errors_;
    EXPECT_THAT(files("out"), ElementsAre("wedge.igs", "wedge_2.igs"));
    EXPECT_THAT(folder_.read("out/wedge.igs"), HasSubstr("wedge.prt"));
  }
}

// Tests both sides of the limit: a text of 80 characters is kept in full, and one of 81 makes the
// order fail instead of being cut.
TEST_F(Products, AreRefusedWhenATextIsTooLong) {
  const auto order = [this](size_t length) {
    return convert(R"(<model><reqaction name="UPLOAD"/><src><location name="wedge.prt"/></src>
        <dst><location name="plate.prt"/></dst><parameter name="NOTE" type="string">)" +
                   std::string(length, 'x') + "</parameter></model>");
  };
  EXPECT_EQ(order(80), 0) << errors_;
  EXPECT_THAT(folder_.read("out/plate.prt"), HasSubstr(std::string(80, 'x')));
  EXPECT_EQ(order(81), 1);
  EXPECT_THAT(errors_, HasSubstr("parameter [NOTE] has 81 characters, but at most 80 fit"));
}

// What is asked for one place of a model holds for the model, and so for all its places.
TEST_F(Products, LoseNothingWhenAModelIsListedTwice) {
  model("lid.prt", R"({"parameters": {"PRICE": 12.5}})");
  model("frame.asm",
        R"({"components": [{"id": 7, "model": "lid.prt"}, {"id": 8, "model": "lid.prt"}]})");
  const auto parameter = [](const std::string& name, const std::string& value) {
    return "<parameter name=\"" + name + "\" type=\"double\">" + value + "</parameter>";
  };
  const std::string price = parameter("PRICE", "14.5");
  const auto name = [](const std::string& file) {
    return "<dst><location name=\"" + file + "\"/></dst>";
  };
  // The texts first and last go into the entries for components 7 and 8, two places of lid.prt. An
  // entry that asks for nothing agrees with the other, and a new name in one goes together with
  // parameters in the other. If both list parameters, the lists must be the same: PRICE 14.5
  // beside WIDTH 3 is refused although no value contradicts another, and so is PRICE 14.5 beside
  // 12.5, the value that the model already has. Two different new names are refused, too.
  const struct {
    const char* name;
    std::string first, last;
    const char* made;  // null if the order is refused
  } cases[] = {
      {"the first asks", price, "", "lid.prt"},
      {"the last asks", "", price, "lid.prt"},
      {"both ask for the same", price, price, "lid.prt"},
      {"the other names the model", price, name("cap.prt"), "cap.prt"},
      {"other values", price, parameter("PRICE", "15.5"), nullptr},
      {"the old value", price, parameter("PRICE", "12.5"), nullptr},
      {"other parameters", price, parameter("WIDTH", "3"), nullptr},
      {"other names", name("cap.prt"), name("top.prt"), nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // A refused order must leave the folder empty, which the results of the case before would
    // hide.
    std::filesystem::remove_all(at("out"));
    const auto listed = [](const char* id, const std::string& text) {
      return "<component><id>" + std::string(id) +
             "</id><model><src><location name=\"lid.prt\"/></src>" + text + "</model></component>";
    };
    const int status = convert(R"(<model><reqaction name="UPLOAD"/><src><location name="frame.asm"/>
        </src><dst><location name="order12.asm"/></dst>)" +
                               listed("7", c.first) + listed("8", c.last) + "</model>");
    EXPECT_EQ(status, c.made ? 0 : 1) << errors_;
    if (c.made) {
      EXPECT_THAT(folder_.read(std::string("out/") + c.made), HasSubstr(R"("PRICE": 14.5)"));
    } else {
      EXPECT_THAT(errors_, HasSubstr("Component multi-use is not supported"));
      EXPECT_THAT(files("out"), IsEmpty());
    }
  }
}

// The model stays in another place.
TEST_F(Products, ChangeNothingForWhatTheyLeaveOut) {
  model("lid.prt", R"({"parameters": {"PRICE": 12.5}})");
  model("frame.asm",
        R"({"components": [{"id": 7, "model": "lid.prt"}, {"id": 8, "model": "lid.prt"}]})");
  // Component 7 is suppressed but still carries a STEP request, a new name and a new PRICE. Its
  // model also sits at component 8, which the order leaves unmentioned in the first round and
  // lists without wishes in the second.
  for (const std::string other :
       {"", R"(<component><id>8</id><model><src><location name="lid.prt"/></src></model>
               </component>)"}) {
    SCOPED_TRACE(other.empty() ? "only one place is listed" : "both places are listed");
    EXPECT_EQ(convert(R"(<model><reqaction name="UPLOAD"/><src><location name="frame.asm"/></src>
        <dst><location name="order12.asm"/></dst><component><id state="suppress">7</id><model>
          <reqaction name="STEP"/><src><location name="lid.prt"/></src>
          <dst><location name="cap.prt"/></dst><parameter name="PRICE" type="double">99</parameter>
        </model></component>)" +
                      other + "</model>"),
              0)
        << errors_;
    // No cap.prt and no STEP file come of the suppressed entry. lid.prt is there for component 8,
    // with the old 12.5 instead of 99.
    EXPECT_THAT(files("out"), ElementsAre(".left_by_jobs", "lid.prt", "order12.asm"));
    EXPECT_THAT(folder_.read("out/lid.prt"), HasSubstr(R"("PRICE": 12.5)"));
    EXPECT_THAT(folder_.read("out/order12.asm"), HasSubstr("lid.prt"));
    EXPECT_THAT(errors_, HasSubstr("[lid] is left out"));
  }
}

// What the order leaves can be used where the search paths lead nowhere.
TEST_F(Products, HaveTheModelsThatSearchPathsFindBesideThem) {
  // set.asm and nut.prt lie in models/bought, which is reached through the option srcPath/0, and
  // both are marked as not loaded. The order must bring them all the same, although nut.prt is
  // only mentioned inside set.asm.
  model("frame.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
                                        {"id": 41, "model": "set.asm", "loaded": false}]})");
  model("bought/set.asm", R"({"components": [{"id": 8, "model": "nut.prt", "loaded": false}]})");
  model("bought/nut.prt", R"({"solids": [{"id": 10, "box": [4, 4, 4]}]})");
  const std::string order = R"(<model><reqaction name="UPLOAD"/>
      <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst></model>)";
  const std::string paths = "-Dradapter/srcPath/0 " + at("models/bought");
  EXPECT_EQ(convert(order, "", paths), 0) << errors_;
  EXPECT_THAT(files("out"),
              ElementsAre(".left_by_jobs", "nut.prt", "order12.asm", "set.asm", "wedge.prt"));

  // Another model of the same name can't lie there, too.
  model("bought/wedge.prt", R"({"solids": [{"id": 10, "box": [5, 5, 5]}]})");
  // Now set.asm uses the wedge.prt from bought, a box of 5 by 5 by 5, while frame.asm uses the one
  // from models. One folder can't hold both under the same name, so the order is refused as a
  // whole.
  model("bought/set.asm", R"({"components": [{"id": 8, "model": "wedge.prt", "loaded": false}]})");
  std::filesystem::remove_all(at("out"));
  EXPECT_EQ(convert(order, "", paths), 1);
  EXPECT_THAT(errors_, HasSubstr("Two models of this job are called wedge.prt"));
  EXPECT_THAT(files("out"), IsEmpty());
}

// Converts the uploaded models once more, which works only if they fit together. The deleted lid
// is used in several ways: rail.prt inherits from it, and a layer, an override and a
// representation of frame.asm refer to component 41. None of this may stop the second conversion.
TEST_F(Products, LeaveModelsThatCanBeConvertedAgain) {
  model("wedge.prt", R"({"features": [{"id": 5, "type": 917}], "instances": {
      "WEDGE_L": {"solids": [{"id": 10, "feature": 5, "box": [80, 30, 10]}]}}})");
  model("rail.prt", R"({"features": [{"id": 20, "type": 1238, "inherits": "lid.prt"}]})");
  model("frame.asm", R"({
      "components": [{"id": 40, "model": "wedge.prt", "instance": "WEDGE_L"},
                     {"id": 41, "model": "lid.prt"}, {"id": 42, "model": "rail.prt"}],
      "layers": [{"id": 70, "name": "TOOLS", "status": "shown", "items": ["41"]}],
      "overrides": [{"on": "41 face 10", "colour": [1, 0, 0]}],
      "representations": [{"id": 85, "name": "BARE", "rules": {"41": "exclude"}}]})");
  EXPECT_EQ(convert(R"(<model><reqaction name="UPLOAD"/>
      <src><location name="frame.asm"/></src><dst><location name="order12"/></dst>
      <component><id>40</id><model><src><location name="wedge.prt"/></src>
        <parameter name="CODE" type="int">5</parameter></model></component>
      <component><id state="delete">41</id><model><src><location name="lid.prt"/></src></model>
      </component></model>)"),
            0)
      << errors_;
  // Component 40 is the family member WEDGE_L, though the order names it by its file wedge.prt.
  // The changed member gets a file of its own, named after it in small letters.
  EXPECT_THAT(folder_.read("out/wedge_l.prt"), HasSubstr(R"("CODE": 5)"));
  EXPECT_EQ(start("-p" + at("again") + " " + at("out/order12.asm")), 0) << errors_;
  // The two shape files belong to the components that remain, 40 and 42. rail.prt has no solid of
  // its own, only what it inherits from lid.prt.
  EXPECT_THAT(files("again"), ElementsAre("order12.kss", "order12.ol", "order12_2.ol"));
}

// STATE marks the lid.prt in the folder new, so the text in cap.prt shows which file was taken.
// The location may be relative to the folder of order.xml or a full path.
TEST_F(Products, ComeFromTheFolderThatTheirDescriptionNames) {
  model("new/lid.prt", R"({"parameters": {"STATE": "new"}})");
  for (const std::string& name : {std::string("new/lid.prt"), at("models/new/lid.prt")}) {
    EXPECT_EQ(convert(R"(<model><reqaction name="UPLOAD"/><src><location name=")" + name +
                      R"("/></src><dst><location name="cap.prt"/></dst></model>)"),
              0)
        << errors_;
    EXPECT_THAT(folder_.read("out/cap.prt"), HasSubstr("new"));
    std::filesystem::remove_all(at("out"));
  }
  // An order can't be one input among several, as here beside frame.asm.
  EXPECT_EQ(start("-oall -p" + at("out") + " " + at("models/frame.asm ") + at("models/order.xml")),
            1);
  EXPECT_THAT(errors_, HasSubstr("order.xml] describes a product of its own"));
}

// The output folder is the folder with the source models.
TEST_F(Products, KeepTheStepsInWhichTheyArePutTogether) {
  model("frame.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}],
                         "steps": [{"id": 200, "type": "assemble", "components": ["40"]}]})");
  EXPECT_EQ(convert(R"(<model><reqaction name="KSTEL"/>
      <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst></model>)",
                    "", "-Dradapter/outputAuthorState 1"),
            0)
      << errors_;
  EXPECT_THAT(files("out"), Contains("order12.ksa"));
}

// The output folder of this run is the folder with the source models. The changed wedge.prt has no
// dst name, so its file would replace its own source. The order must fail and leave nothing
// behind, not even order12.asm, whose name is free.
TEST_F(Products, NeverReplaceModelsThatTheyAreMadeFrom) {
  const std::string before = folder_.read("models/wedge.prt");
  model("order.xml", R"(<request><reqinfo></reqinfo><model>
      <reqaction name="UPLOAD"/><src><location name="frame.asm"/></src>
      <dst><location name="order12.asm"/></dst><component><id>40</id><model>
        <reqaction name="UPLOAD"/><src><location name="wedge.prt"/></src>
        <parameter name="LENGTH" type="double">7</parameter></model></component>
      </model></request>)");
  EXPECT_EQ(start("-p" + at("models") + " " + at("models/order.xml")), 1);
  EXPECT_THAT(errors_, HasSubstr("No dst name set for component [wedge.prt]"));
  EXPECT_THAT(errors_, HasSubstr("wedge.prt stays as it is"));
  EXPECT_THAT(files("models"), Not(Contains("order12.asm")));
  EXPECT_EQ(folder_.read("models/wedge.prt"), before);
}

// The files of the other models would be of no use.
TEST_F(Products, BringOnlyModelsThatAnUploadedOneUses) {
  const std::string wedge = R"(<component><id>40</id><model><reqaction name="UPLOAD"/>
      <src><location name="wedge.prt"/></src><dst><location name="plate.prt"/></dst></model>
      </component>)";
  const std::string head = R"(<model><reqaction name="UPLOAD"/>
      <src><location name="frame.asm"/></src>)";
  // Without a dst name frame.asm isn't uploaded. Nothing then needs wedge.prt or lid.prt, and the
  // folder stays empty.
  EXPECT_EQ(convert(head + "</model>"), 1);
  EXPECT_THAT(errors_, HasSubstr("No dst name set for component [frame.asm]"));
  EXPECT_THAT(files("out"), IsEmpty());
  // The part has an UPLOAD and a new name of its own, so it comes without frame.asm and the order
  // succeeds. lid.prt, which only frame.asm uses, stays out.
  EXPECT_EQ(convert(head + wedge + "</model>"), 0) << errors_;
  EXPECT_THAT(files("out"), ElementsAre(".left_by_jobs", "plate.prt"));
}

TEST_F(Products, ShowPasswordsToTheHostAlone) {
  // The VRML export is made to fail because the message about it quotes the location, and that is
  // where the password could show.
  host(R"({"answers": {"ZemWorkspaceRegister": "idle", "ZemExportVRML": -1}})");
  convert(R"(<model><reqaction name="VRML" name="STEP" name="UPLOAD"/>
      <src><location name="frame.asm:WkSp:shop:passwd:se.cret"/></src></model>)");
  EXPECT_THAT(called("ZemWorkspaceRegister"), ElementsAre(HasSubstr("shop:passwd:")));
  // Looks for the end of the password only, so a text that hides just its beginning fails as well.
  EXPECT_THAT(errors_ + output_ + folder_.read("log"), Not(HasSubstr("cret")));
  EXPECT_THAT(errors_,
              HasSubstr("Failed to generate VRML file for [frame.asm:WkSp:shop:passwd:***]"));
  EXPECT_THAT(files("out"), Contains("frame.stp"));
}

TEST_F(Products, HaveTheirDrawingsBelowWhatTheyShow) {
  model("plan.drw", R"({"models": ["wedge.prt"],
                        "sheets": [{"name": "A", "size": 1, "width": 420, "height": 297}]})");
  const std::string drawing =
      R"(<dwg><reqaction name="KSTEL"/><src><location name="plan.drw"/></src>
                                 <dst><location name="sheet.drw"/></dst></dwg>)";
  // The model and component elements stay open, so that the cases can put the drawing inside them
  // or behind them.
  const std::string component =
      R"(<component><id>40</id><model><src><location name="wedge.prt"/></src>
         <dst><location name="plate.prt"/></dst>)";
  const struct {
    const char* name;
    std::string components;
    const char* owner;
  } cases[] = {{"of a component", component + drawing + "</model></component>", "plate.prt"},
               {"of the product", component + "</model></component>" + drawing, "frame.asm"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::string head = R"(<model><reqaction name="KSTEL"/><src><location name="frame.asm"/>)";
    EXPECT_EQ(convert(head + "</src>" + c.components + "</model>", "",
                      "-Dradapter/outputAsciiED 1 -oframe"),
              0);
    EXPECT_THAT(errors_, Not(HasSubstr("Error")));
    const std::string structure = folder_.read("out/frame.kss");
    // Finds the component that the drawing hangs below. From SHEET the search goes backwards to
    // the nearest opening component tag, and owner is the position right after its quotation mark,
    // where the name begins. The name is the expected one if a search for it from owner finds it
    // at owner itself.
    const size_t instance = structure.find("name=\"SHEET\"/>");
    const std::string start = "<component name=\"";
    const size_t owner = structure.rfind(start, instance) + start.size();
    EXPECT_EQ(structure.find(c.owner, owner), owner) << structure;
  }
}

TEST_F(Products, FailWithAReasonAndLeaveTheHostAsItWas) {
  model("wedge.prt",
        R"({"solids": [{"id": 10, "box": [40, 30, 10]}], "parameters": {"LENGTH": 40.0}})");
  // The name has a letter outside ASCII, so the case with STÜCK.prt fails if capitals are matched
  // only for A to Z.
  model("stück.prt", R"({"solids": [{"id": 10, "box": [4, 3, 1]}]})");
  model("frame.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
      {"id": 41, "model": "lid.prt"}, {"id": 42, "model": "stück.prt"},
      {"id": 43, "model": "late.prt", "loaded": false}]})");
  const std::string head =
      R"(<model><reqaction name="KSTEL"/><src><location name="frame.asm"/></src>)";
  // Each case has a description, answers that make the host fail if needed, and a part of the
  // expected message. The long name has 33 characters before its extension, two more than the
  // allowed 31. A name counts as taken even if it differs in capitals, as Late.prt does from
  // late.prt, and even if the model that has it isn't loaded. ZemSolidRegenerate gets two
  // failures, so a second attempt wouldn't succeed either.
  const struct {
    const char* name;
    std::string description;
    const char* answers;
    const char* message;
  } cases[] = {
      {"no model", R"(<model><src><location name="none.asm"/></src></model>)", "",
       "Failure to retrieve component none"},
      {"no folder", R"(<model><src><location name="none/lid.prt"/></src></model>)", "",
       "models/none/, which doesn't exist"},
      {"unknown component",
       head + R"(<component><id>77</id><model><src><location name="lid.prt"/></src></model>
                 </component></model>)",
       "", "Failed to get component [lid.prt] id [77]"},
      {"another component",
       head + R"(<component><id state="suppress">40</id><model><src><location name="lid.prt"/></src>
                 </model></component></model>)",
       "", "Component 40 of [frame.asm] is [wedge.prt], not [lid.prt]"},
      {"long name",
       head + R"(<dst><location name="a_name_of_more_than_31_characters.asm"/></dst></model>)", "",
       "too long, (max is 31)"},
      {"another model's name",
       head + R"(<component><id>40</id><model><src><location name="wedge.prt"/></src>
                 <dst><location name="lid.prt"/></dst></model></component></model>)",
       "", "[WEDGE.PRT] can't get the name [LID.PRT]"},
      {"another model's name with capitals",
       head + R"(<component><id>40</id><model><src><location name="wedge.prt"/></src>
                 <dst><location name="STÜCK.prt"/></dst></model></component></model>)",
       "", "can't get the name [STÜCK.PRT]"},
      {"the name of a component that isn't loaded",
       head + R"(<component><id>40</id><model><src><location name="wedge.prt"/></src>
                 <dst><location name="Late.prt"/></dst></model></component></model>)",
       "", "can't get the name [LATE.PRT]"},
      {"a component that isn't loaded",
       head + R"(<component><id>43</id><model><src><location name="late.prt"/></src></model>
                 </component></model>)",
       "", "component [late.prt] id [43] - parent [frame.asm]: the host hasn't loaded its model"},
      {"regeneration", head + "</model>", R"("ZemSolidRegenerate": [-56, -56])",
       "Regeneration failed with result -56"},
      {"parameter of another type",
       head + R"(<component><id>40</id><model><src><location name="wedge.prt"/></src>
                 <parameter name="LENGTH" type="string">long</parameter></model></component></model>)",
       "", "Value's type of parameter [LENGTH]"},
      {"not XML", "<model><src>", "", "order.xml"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    host(std::string("{\"answers\": {") + c.answers + "}}");
    EXPECT_EQ(convert(c.description), 1);
    EXPECT_THAT(errors_, HasSubstr(c.message));
    EXPECT_THAT(errors_, Not(HasSubstr("never given back")));
    EXPECT_THAT(files("out"), Not(Contains(HasSubstr(".kss"))));
    // If the directory was changed at all, the last change must lead to the folder models. The
    // quotation mark in the literal closes the recorded argument, so the path has to end there. An
    // order that fails before the first change has nothing to check.
    const std::vector<std::string> changes = called("ZemDirectoryChange");
    if (!changes.empty()) { EXPECT_THAT(changes.back(), HasSubstr("\\models\\\"")); }
  }
}

// The server gets one line, which must say what to mend in the description.
TEST_F(Products, TellTheServerWhatIsWrongInTheirDescription) {
  const struct {
    const char* component;
    const char* reason;
  } cases[] = {
      {R"(<id>40</id><model><src><location name="lid.prt"/></src></model>)",
       "Component 40 of [frame.asm] is [wedge.prt], not [lid.prt]"},
      {R"(<id>99</id><model><src><location name="lid.prt"/></src></model>)", "id [99]"},
      {R"(<id>40</id><model><src><location name="wedge.prt"/></src>
          <parameter name="LENGTH" type="double">14,5</parameter></model>)",
       "value \"14,5\" is no number"},
  };
  for (const auto& c : cases) {
    model("order.xml", std::string(R"(<request><reqinfo></reqinfo><model><reqaction name="KSTEL"/>
        <src><location name="frame.asm"/></src><component>)") +
                           c.component + "</component></model></request>");
    start("-EW CAD -CP", "$SERVER$ hqn 1000\n$RUN$ order.xml ignore master_rep - " + at("models") +
                             " " + at("out") + "\n");
    // Without an $ERROR$ line, find() gives npos, and substr() would throw for a position past the
    // end. With the size of the output instead, the text is empty and the check fails with the
    // messages shown. Otherwise the reason must come after $ERROR$; one that is only printed
    // earlier doesn't count.
    const size_t answer = std::min(output_.find("$ERROR$"), output_.size());
    EXPECT_THAT(output_.substr(answer), HasSubstr(c.reason)) << errors_;
  }
}

// An earlier result may still be there, and new files beside it would show another product.
TEST_F(Products, LeaveNothingWithoutTheViewableOne) {
  // The host fails when surfaces are visited, so the viewable file can't be made. A failed STEP
  // file leaves the other outputs standing, but this failure also takes away the uploaded models
  // and the STEP and VRML files.
  host(R"({"answers": {"ZemSolidSurfaceVisit": -10}})");
  EXPECT_EQ(convert(R"(<model><reqaction name="KSTEL" name="UPLOAD" name="STEP" name="VRML"/>
      <src><location name="frame.asm"/></src><dst><location name="order12.asm"/></dst></model>)"),
            1);
  EXPECT_THAT(errors_, HasSubstr("Failed to convert [order12.asm]"));
  EXPECT_THAT(files("out"), IsEmpty());
}

// A part gets a drawing from the template for its size.
TEST_F(Products, HaveDrawingsFromTemplates) {
  // The template drawing shows the empty asmtemplate.asm, into which the part is assembled, and
  // has texts to be filled in: "Scale: ?" becomes "SCALE: 1:1" and "UNIT:" becomes "UNIT: mm",
  // while "SIZE: A" stays.
  const std::string sheet = R"("sheets": [{"name": "A", "size": 1, "width": 420, "height": 297}],)";
  folder_.write("templates/drwtemplate_mm_3.drw",
                "{\"models\": [\"asmtemplate.asm\"], " + sheet +
                    R"("texts": {"7": "Scale: ?", "8": "UNIT:", "9": "SIZE: A"}})");
  folder_.write("templates/asmtemplate.asm", "{}");
  const char* description = R"(<model>
      <reqaction name="DWG" name="TIFF"/><src><location name="wedge.prt"/></src></model>)";
  const std::string templates = "KSTEL_TARN2KS_TEMPLATE_PATH=" + at("templates");
  EXPECT_EQ(convert(description, templates), 0) << errors_;
  EXPECT_EQ(folder_.read("out/wedge.dwg"), "wedge.drw A, SCALE: 1:1, UNIT: mm, SIZE: A") << errors_;
  EXPECT_THAT(files("out"), Contains("wedge.tif"));
  EXPECT_THAT(called("ZemAsmcompAssemble"), SizeIs(1));

  // The template for large models is scaled, here for a model of 1000 inches.
  std::filesystem::rename(at("templates/drwtemplate_mm_3.drw"),
                          at("templates/drwtemplate_mm_7.drw"));
  // 25400 mm divided by 25.4 are 1000 inches. The test's template now exists only under the number
  // 7, so a search for number 3 wouldn't find it.
  model("wedge.prt", R"({"features": [{"id": 5, "type": 917}],
                         "solids": [{"id": 10, "feature": 5, "box": [25400, 30, 10]}]})");
  EXPECT_EQ(convert(description, templates), 0) << errors_;
  EXPECT_THAT(folder_.read("out/wedge.dwg"), HasSubstr("SCALE: 1:112,"));

  EXPECT_EQ(convert(description), 0) << errors_;
  EXPECT_THAT(folder_.read("out/wedge.dwg"), HasSubstr("UNIT: mm, SIZE: A3"))
      << "the installed one";

  // The folder models holds no template. The order must fail instead of turning to the installed
  // ones.
  EXPECT_EQ(convert(description, "KSTEL_TARN2KS_TEMPLATE_PATH=" + at("models")), 1);
  EXPECT_THAT(errors_, HasSubstr("Failed to load drawing template for component [wedge]"));
  EXPECT_THAT(errors_, Not(HasSubstr("never given back")));
}

// DXF and IGES make a file for each sheet, order for VIEWS and order_2 for NOTES, while TIFF puts
// both sheets into one file.
TEST_F(Products, CanBeDrawingsWithAFileForEachSheet) {
  model("plan.drw", R"({"models": ["wedge.prt"],
    "sheets": [{"name": "VIEWS", "size": 9, "width": 420, "height": 297},
               {"name": "NOTES", "size": 9, "width": 420, "height": 297}]})");
  host(R"({"plotters": ["BIG"]})");
  // The two environments lead the TIFF print through both of its branches: the built-in settings
  // without DDL_PCF_PATH, and the plot configuration BIG, which the host is told to know.
  for (const char* environment : {"", "DDL_PCF_PATH=BIG"}) {
    std::filesystem::remove_all(at("out"));
    EXPECT_EQ(convert(R"(<model><reqaction name="DXF" name="IGES" name="TIFF"/>
        <src><location name="plan.drw"/></src><dst><location name="order.drw"/></dst></model>)",
                      environment),
              0)
        << errors_;
    for (const std::string extension : {".dxf", ".igs"}) {
      EXPECT_EQ(folder_.read("out/order" + extension), "order.drw VIEWS");
      EXPECT_EQ(folder_.read("out/order_2" + extension), "order.drw NOTES");
    }
    EXPECT_THAT(folder_.read("out/order.tif"),
                testing::AllOf(HasSubstr("LBVIEWS"), HasSubstr("LBNOTES")));
  }
}

// A job file asks for other formats, whose files are put into one archive.
class Formats : public HostRun {
 protected:
  // The name goes into the filename attribute without escaping. Tests use this to add attributes:
  // a name may close the quotation mark and open a formname or partname.
  void writeJob(const std::string& name, const std::string& formats) const {
    folder_.write("job.xml", "<?xml version=\"1.0\"?>\n<publish><input path=\"" + at("models") +
                                 "\" filename=\"" + name + "\"/><output path=\"" + at("out") +
                                 "\" typename=\"ALTFILE\">" + formats + "</output></publish>\n");
  }

  // Converts through a job file and unpacks the archives that it finds in out. Both folders are
  // removed first, so a test that converts twice sees only the last results, and unzip meets no
  // files that it would ask about before replacing them.
  int convert(const std::string& name, const std::string& formats,
              const std::string& options = "") {
    std::filesystem::remove_all(at("out"));
    std::filesystem::remove_all(at("unpacked"));
    writeJob(name, formats);
    const int status = start(options + " -j -p" + at("out") + " " + at("job.xml"));
    unpack("out");
    return status;
  }

  // Unpacks one level only. An archive inside the archive lands in unpacked as a file, and the
  // test has to call unpack again for that folder.
  void unpack(const std::string& folder) const {
    // The listing is made once, before the first archive is opened. So when unpacked is unpacked
    // into itself, the new files aren't visited.
    for (const std::string& name : files(folder)) {
      if (!name.ends_with(".ksoa") && !name.ends_with(".zip")) continue;
      EXPECT_EQ(system(("unzip -q " + at(folder) + "/" + name + " -d " + at("unpacked")).c_str()),
                0);
    }
  }
};

// Unsupported formats and unknown options in the job give messages, but they spoil neither the
// other files nor the status.
TEST_F(Formats, GoAlongWithTheViewableModel) {
  host(R"({"answers": {"ZemOutputBrepRepresentationIsSupported": [0, -1]}})");
  EXPECT_EQ(convert("frame.asm", R"(
      <file type="STEP" output-suffix="neutral"><option name="convertGeometry" value="solids|datums"/>
      </file><file type="IGES"><option name="convertGeometry" value="wireframe"/>
      <option name="colour" value="red"/></file>
      <file type="JT"><option name="assemblyConfiguration" value="multifiles"/></file>
      <file type="STL"><option name="fileType" value="binary"/><option name="chordHeight" value="0.5"/>
      </file><file type="PDF"/><file type="CGM"/><file type="OBJ"/><file type="OL"/>)"),
            0)
      << errors_;
  EXPECT_THAT(files("out"), IsSupersetOf({"frame.kss", "frame.ksoa"}));
  EXPECT_THAT(files("unpacked"), IsSupersetOf({"frame_neutral.stp", "frame.igs", "frame_jt.zip",
                                               "frame.stl", "frame.pdf"}));
  EXPECT_THAT(folder_.read("unpacked/frame.stl"), HasSubstr(", 12, 0.5, 0, 0, 80)"));
  // Opens frame_jt.zip, which came out of frame.ksoa. The value multifiles asks for a JT file for
  // the assembly and one for each part.
  unpack("unpacked");
  EXPECT_THAT(files("unpacked"), IsSupersetOf({"frame.jt", "lid.jt", "wedge.jt"}));
  for (const char* message :
       {"Given Option: colour", "not Supported for this format[IGES]",
        "Format not Supported for Models [CGM]", "Ignoring export format [OBJ]"}) {
    EXPECT_THAT(errors_, HasSubstr(message));
  }
  EXPECT_THAT(errors_, Not(HasSubstr("never given back")));
}

// The job file names a product-link description, and says more about the product.
TEST_F(Formats, AreAlsoMadeOfAnOrder) {
  model("wedge.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}],
                         "instances": {"WEDGE_L": {"solids": [{"id": 10, "box": [80, 30, 10]}]}}})");
  model("frame.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "lid.prt", "at": [0, 0, 50]}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41": "exclude"}}]})");
  const auto order = [this](const std::string& source) {
    model("order.xml", R"(<request><reqinfo></reqinfo><model><reqaction name="KSTEL"/>
        <src><location name=")" +
                           source + R"("/></src></model></request>)");
  };
  const std::string text = "-Dradapter/outputAsciiED 1";
  order("frame.asm");
  // The text closes the filename attribute, so the element reads filename="order.xml"
  // formname="SMALL". The order itself names no representation, and the missing lid shows that the
  // job's choice is applied to it.
  EXPECT_EQ(convert("order.xml\" formname=\"SMALL", R"(<file type="STEP"/>)", text), 0) << errors_;
  EXPECT_THAT(files("unpacked"), ElementsAre("frame.stp"));
  EXPECT_THAT(folder_.read("out/frame.kss"), Not(HasSubstr("lid.prt")));

  order("wedge.prt");
  // partname selects the family member. The file is still called wedge after the source in the
  // order, and only its content shows that WEDGE_L was exported.
  EXPECT_EQ(convert("order.xml\" partname=\"WEDGE_L", R"(<file type="STEP"/>)", text), 0)
      << errors_;
  EXPECT_THAT(folder_.read("unpacked/wedge.stp"), HasSubstr("wedge_l"));
}

TEST_F(Formats, LieBesideAPackageWhoseNameHasAFolder) {
  // With these options the package lies in a folder models below out, and the archive must follow
  // it there.
  EXPECT_EQ(convert("frame.asm", R"(<file type="STEP"/>)",
                    "-Dradapter/outputKsz 1 -Dradapter/edNameAddSingleSource 1"),
            0)
      << errors_;
  EXPECT_TRUE(folder_.has("out/models/frame.ksoa"));
}

// CGM isn't available for models. Beside other formats that is only a message, but here nothing
// else is left to put into the archive, so the job fails.
TEST_F(Formats, FailTheJobWhenNothingComesOfThem) {
  EXPECT_EQ(convert("wedge.prt", R"(<file type="CGM"/>)"), 1);
  EXPECT_THAT(errors_, HasSubstr("No Files Created"));
}

// The server reads messages line by line.
TEST_F(Formats, TellTheServerInLines) {
  writeJob("frame.asm", R"(<file type="STEP"/><file type="OBJ"/>)");
  start("-EW CAD -CP", "$SERVER$ hqn 1000\n$JOB$ " + at("job.xml") + "\n");
  // The line breaks belong to the check, since each message must begin a line of its own. OBJ is
  // refused, yet $DONE$ follows with the viewable file, so this error doesn't end the job.
  EXPECT_THAT(output_, HasSubstr("\n$MSG$ Complete\n")) << errors_;
  EXPECT_THAT(output_, HasSubstr("\n$MSG$ End Conversion\n"));
  EXPECT_THAT(output_, HasSubstr("\n$MSG$ ERROR: Ignoring export format [OBJ]"));
  EXPECT_THAT(output_, HasSubstr("\n$DONE$ " + at("out/frame.kss")));
}

// Without its components, an assembly would be exported incompletely, so they are loaded.
TEST_F(Formats, HoldWholeAssemblies) {
  EXPECT_EQ(convert("frame.asm", R"(<file type="STEP"/>)", "-Dradapter/conversionMode 2"), 0);
  EXPECT_THAT(errors_, HasSubstr("switching back to Component mode"));
  // This call would load the assembly in a simplified representation, so it must not happen
  // despite conversionMode 2.
  EXPECT_THAT(called("ZemAssemblySimprepMdlnameRetrieve"), IsEmpty());
  EXPECT_THAT(files("unpacked"), ElementsAre("frame.stp"));
}

TEST_F(Formats, OfDrawingsHoldAllSheets) {
  model("plan.drw", R"({"models": ["wedge.prt"], "beside": ["plan_out.log.1"],
    "sheets": [{"name": "VIEWS", "size": 9, "width": 420, "height": 297},
               {"name": "NOTES", "size": 9, "width": 420, "height": 297}]})");
  // DXF holds both sheets in one file, while IGES makes a file for each sheet and packs them into
  // plan_igs.zip. JT is refused for drawings without failing the job.
  EXPECT_EQ(convert("plan.drw", R"(<file type="DXF"/><file type="IGES"/><file type="JT"/>)"), 0)
      << errors_;
  EXPECT_THAT(files("unpacked"), ElementsAre("plan.dxf", "plan_igs.zip"));
  unpack("unpacked");
  EXPECT_THAT(files("unpacked"), IsSupersetOf({"plan_1.igs", "plan_2.igs"}));
  EXPECT_THAT(errors_, HasSubstr("Format not Supported for Drawing [JT]"));
  EXPECT_THAT(files("out"), Not(Contains("plan_out.log.1")));

  // Finished sheets stay when a later one fails.
  host(R"({"answers": {"Zem2dExport": [0, -1]}})");
  // The first export returns 0 and the second -1. The message counts sheets from 0 and the file
  // names from 1, so its sheet 1 is the missing plan_2.igs.
  convert("plan.drw", R"(<file type="IGES"/>)");
  EXPECT_THAT(errors_, HasSubstr("Failed to export sheet 1 of PLAN.DRW to IGES"));
  unpack("unpacked");
  EXPECT_THAT(files("unpacked"),
              testing::AllOf(Contains("plan_1.igs"), Not(Contains("plan_2.igs"))));
}

}  // namespace
