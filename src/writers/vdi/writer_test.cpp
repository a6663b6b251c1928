/*
 * Runs the scene writer on a small product, a frame with two placed bolts, and compares the text
 * it saves. The fixture's write() reads the scene back and cuts out what changes from run to run,
 * so that whole scenes can be compared as literals. Tests change the product or the job's settings
 * first and write afterwards. Those that look at the header or at a failure call dvfVdiWrite or
 * read the file themselves.
 */
#include "writers/vdi/writer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/key_frames.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/source.h"
#include "writers/test_product.h"

namespace {

// The name of the parts has a colon, a space and quotation marks, so the expected scenes also
// cover the escaping of names.
struct Vdi : testing::Test, TestProduct {
  Vdi() : TestProduct("M:6 \"x\"") {}

  // Returns the scene without the comments of the header and without the lights.
  std::string write(int version = 4) {
    EXPECT_EQ(dvfVdiWrite(file.get(), version), 1);
    std::string text = file.read("out/frame.vdi");
    // The temporary folder differs between runs, so its path is replaced by a fixed word.
    for (size_t at; (at = text.find(file.folder)) != std::string::npos;) {
      text.replace(at, file.folder.size(), "PATH");
    }
    const size_t lights = text.find("\nAssembly (Name=\"vdiAmbientLight\"");
    // The first closing brace followed by a blank line after the lights is the end of the lights.
    // The 3 skips that brace and both line ends.
    const size_t root = text.find("}\n\n", lights) + 3;
    // The header is the first place where two closing braces stand on successive lines without
    // indentation before the second: the end of its last comment and its own end.
    const size_t start = text.find("}\n}\n") + 4;
    return text.substr(start, lights - start) + "--\n" + text.substr(root);
  }
};

TEST_F(Vdi, ComponentsReferToLibraries) {
  const float red[3] = {1, 0, 0};
  bolt->appearance = dappFileGetColourAppearance(file->appearances, red);
  dvfItemAddAttribute(file.get(), &bolt->attributes, "Note", "two\nlines");
  dvfAssemblySetId(placed[0], "41");
  // Both parts get the same id on purpose. The second must come out as 41_1.
  dvfAssemblySetId(placed[1], "41");
  // A mirror in x is expected as a half turn about y, which negates x and z, and a scale of -1 in
  // z, which restores z.
  placed[1]->transform[0] = -1;  // a mirror
  placed[1]->transform[13] = 0.25;
  placed[0]->appearance = placed[1]->appearance = bolt->appearance;
  const std::string text = write();
  EXPECT_EQ(text, R"(UseLibrary (File="frame"; Type=MaterialsFile ){
}
DefineLibrary (Name="lib_frame.asm"; id="O:/lib_frame.asm") {
  Assembly (Name="frame.asm"; id="O:/lib_frame.asm/frame.asm") {
    Comment {"ksSourceFile=PATH/frame.asm"}
    Assembly (Name="M_|_6 \"x\""; Template="lib_frame.asm/bolt"; id="O:/lib_frame.asm/frame.asm/41") {
      Comment {"ksInstanceId=41"}
      Visual {
        FrontMaterial {"frame:Cff0000"}
        BackMaterial {"frame:Cff0000"}
      }
    }
    Assembly (Name="M_|_6 \"x\""; Template="lib_frame.asm/bolt"; id="O:/lib_frame.asm/frame.asm/41_1") {
      Comment {"ksInstanceId=41"}
      Position    { 0, 0.25, 0 }
      Orientation { 0, 180, 0 }
      Scale       { 1, 1, -1 }
      Visual {
        FrontMaterial {"frame:Cff0000"}
        BackMaterial {"frame:Cff0000"}
      }
    }
  }
  Assembly (Name="bolt"; id="O:/lib_frame.asm/bolt") {
    UserData(Name="assemblyAttr") {
      dfString "Note" {"two\nlines"}
    }
    Visual {
      Geometry {"frame_2"}
      FrontMaterial {"frame:Cff0000"}
      BackMaterial {"frame:Cff0000"}
    }
  }
}
--
Assembly (Name="frame"; Template="lib_frame.asm/frame.asm"; id="O:/frame") {
  Orientation { -90, 0, 0 }
}
)");
  EXPECT_TRUE(file.temporary.has("out/frame.bmf"));
}

TEST_F(Vdi, WithoutLibrariesEverythingStandsWhereItOccurs) {
  file.set("adapter/outputLibrary", "0");
  file.set("adapter/outputTopLibrary", "0");
  // With this axis mode the root has no Orientation, whereas the scene above turns it by -90
  // degrees about x.
  file->axisMode = DVF_AXIS_Y_UP;
  // Six significant digits would shorten this to 2000.12 and shift the part.
  placed[0]->transform[12] = 2000.1234;  // far from the origin of a plant
  auto* frames = dvfKeyFramesCreate();
  frames->loop = 2;
  auto* frame = static_cast<dvfKeyFrame*>(dpgCalloc(1, sizeof(dvfKeyFrame)));
  // The expected frame has no line for this time. It contains just the position, the one value
  // that is set below.
  frame->time = -1;
  const float at[3] = {1, 2, 3};
  dvfKeyFrameSetPosition(frame, at);
  dvfKeyFramesAddFrame(frames, frame);
  dvfAssemblySetKeyFrames(placed[1], frames);
  dvfAssemblySetName(placed[1], "swing");
  const std::string text = write(3);
  EXPECT_EQ(text.substr(text.find("--")), R"(--
Assembly (Name="frame") {
  Comment {"ksSourceFile=PATH/frame.asm"}
  Assembly (Name="M_|_6 \"x\"") {
    Position    { 2000.1234, 0, 0 }
    Visual {
      Geometry {"frame_2"}
    }
  }
  KeyFrames (Name="swing"; Template="lib_frame.asm/bolt"; Loop=2) {
    Frame {
      Position    { 1, 2, 3 }
    }
  }
}
)");
}

TEST_F(Vdi, AnInsertedTextNeedsNoLineEnd) {
  file.set("adapter/vdiLibIns", file.temporary.write("insert", "Event {}").c_str());
  // The inserted line isn't indented like its neighbours, and the next component still starts on a
  // line of its own.
  EXPECT_THAT(write(), testing::HasSubstr("{\nEvent {}\n  Assembly ("));
}

TEST_F(Vdi, HidesWhatOnlySomeStatesShow) {
  placed[1]->relation = DVF_RELATION_SUBSTITUTE;
  EXPECT_THAT(write(), testing::HasSubstr("State {Off}"));
}

TEST_F(Vdi, NamesWorkspacesWithoutTheirPasswords) {
  file.set("adapter/outputServerDetails", "1");
  // As the root source, this one appears as "source=". The bolt below appears as a dependency.
  file->rootSource = dvfFileFindSource(file.get(), DVF_SOURCE_SELF, "frame.asm",
                                       "shop:user:ann:passwd:secret", nullptr, nullptr, "a", true);
  dvfFileFindSource(file.get(), DVF_SOURCE_MODEL, "bolt.prt", "shop:passwd:secret", "M6", nullptr,
                    "b", true);
  write();
  const std::string text = file.read("out/frame.vdi");
  EXPECT_THAT(text, testing::HasSubstr("source=frame.asm:WkSp:shop:user:ann:passwd:***\""));
  EXPECT_THAT(text, testing::HasSubstr(":bolt.prt:WkSp:shop:passwd:***:Part:M6\""));
}

TEST_F(Vdi, AFailureLeavesNoFile) {
  // With neither a definition nor a name, the component can't be named in the scene, so writing
  // must stop.
  placed[0]->instanceOf = nullptr;
  dvfAssemblySetName(placed[0], nullptr);
  EXPECT_EQ(dvfVdiWrite(file.get(), 4), 0);
  EXPECT_STREQ(dpgErrorGetLastText(), "Cannot save nameless assembly\n");
  EXPECT_FALSE(file.temporary.has("out/frame.vdi"));
}

}  // namespace
