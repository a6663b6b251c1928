/*
 * Runs small models, described in JSON, through a simulated host and checks which colours,
 * appearance names and pictures reach the result. Some tests call the functions of appearance.h on
 * a job that is already open. The others write models, pictures and a recipe, call convert, and
 * then look at the messages, the output folder or what a substituted shape writer has noted. The
 * host's session, the table dvfWriters and the static members of the fixtures are shared by all
 * tests, so whoever changes them must reset or restore them.
 */
#include "converter/entry/appearance.h"

#include <cmath>
#include <optional>
#include <set>
#include <utility>

#include "converter/models/test_convert.h"
#include "foundation/dpg/error.h"
#include "structure/dapp/file.h"

namespace {

// Gives the host a colour map that has usable entries, entries that must be refused and gaps,
// together with an open job for one part.
class Appearance : public ConvertTest {
 protected:
  Appearance() {
    // 1e39 is finite as a double but too large for a float. Entry 51 lies just behind the 51
    // entries (0 to 50) that the converter keeps. The host does have a colour for it, so a null
    // result shows that the range check works, not that the host lacks the entry.
    host::session.colors = {{0, {0, 0, 0.5}},
                            {23, {0.25, 0.5, 0.75}},
                            {24, {0, NAN, 0}},
                            {25, {0, 1e39, 0}},
                            {51, {1, 1, 1}}};
  }
  // The session outlives the fixture, so without this the colours would also be there in the tests
  // that follow.
  ~Appearance() override { host::session.colors.clear(); }

  const PartJob part_;
};

TEST_F(Appearance, TakesTheColourOfARecordOrAnIndex) {
  // The first member is the method: 1 takes the colour from the map, 2 uses the record's own rgb,
  // and 0 says nothing, so that the index passed beside the record decides.
  ZemColor fromMap = {1, {}}, explicitly = {2, {}}, nothing = {0, {}};
  fromMap.index = 23;
  std::copy_n(std::array<double, 3>{1, 0.5, 0}.begin(), 3, explicitly.rgb);
  // INT32_MIN is 0x80000000, which has none of the bits 0x7f000000. It is therefore taken as an
  // index into the map, 2147483648, and is out of range. 0x01FF8000 has such a bit and is split
  // into bytes divided by 256: 0xFF gives 255 / 256 = 0.99609375, 0x80 gives 0.5 and 0x00 gives 0.
  const struct {
    const char* name;
    const ZemColor* record;
    int32_t index;
    std::optional<std::array<float, 3>> colour;
  } cases[] = {
      {"entry of the map", nullptr, 23, {{0.25, 0.5, 0.75}}},
      {"first entry", nullptr, 0, {{0, 0, 0.5}}},
      {"entry that the host lacks", nullptr, 22, {}},
      {"beyond the map", nullptr, 51, {}},
      {"no number", nullptr, 24, {}},
      {"no number of single precision", nullptr, 25, {}},
      {"negative", nullptr, INT32_MIN, {}},
      {"a colour as index", nullptr, 0x01FF8000, {{0.99609375, 0.5, 0}}},
      {"record with an entry", &fromMap, 0, {{0.25, 0.5, 0.75}}},
      {"record with a colour", &explicitly, 23, {{1, 0.5, 0}}},
      {"record that says nothing", &nothing, 23, {{0.25, 0.5, 0.75}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dtarnColorToAppearance(part_.job, c.record, c.index);
    // The table hands out the same entry for equal colours, so comparing pointers is enough. A
    // refused colour must also clear the appearance that the case before has left in the context.
    EXPECT_EQ(part_->file->context.appearance,
              c.colour ? dappFileGetColourAppearance(part_->file->appearances, c.colour->data())
                       : nullptr);
  }
  // Entries 24 and 25 belong to the same model, so the two of them cause one message. The cases
  // after them report nothing, which leaves it as the last text.
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("is no number"));
}

TEST_F(Appearance, AsksTheHostOnceForAnEntry) {
  // A reference to the simulated function's own counter, so setting it to 0 restarts the count.
  int& calls = host::findFunction("ZemColormapGet")->calls;
  // The converter also remembers that an entry is absent. Otherwise index 22 would cause three
  // calls instead of one.
  for (const int32_t index : {23, 22}) {  // the map has no entry 22
    calls = 0;
    for (int i = 0; i < 3; i++) dtarnColorToAppearance(part_.job, nullptr, index);
    EXPECT_EQ(calls, 1);
  }
}

// Collects the names of appearances at the moment when shapes are written, since a name that
// changed later would no longer match the one in the shape.
class AppearanceNames : public ConvertTest {
 protected:
  // Static because the writers are plain function pointers and can't reach the fixture object.
  static inline std::set<std::string> names;  // in the shapes when they are written

  // Takes the place of a shape writer. It looks at the first level of detail of each set, writes
  // nothing and returns 0, so that the conversion goes on as after a success.
  static int noteNames(dvfFile*, dvfAssembly* node) {
    for (const dotLodSet* set = node->shape->octree->lodSets; set; set = set->next) {
      for (const dotGroup* group = set->lods->groups; group; group = group->next) {
        if (group->appearance) names.insert(group->appearance->name);
      }
    }
    return 0;
  }
};

// Components that the host hasn't loaded are converted into structure files of their own. Scenes
// have one material file for all of them.
TEST_F(AppearanceNames, DifferInAllShapesOfAProduct) {
  // Both parts call their appearance PAINT but differ in colour, which is the clash that setName
  // has to resolve.
  const auto paintedPart = [](const std::string& colour) {
    return R"({"solids": [{"id": 10, "box": [40, 30, 10], "appearance": {"name": "PAINT", "colour": )" +
           colour + "}}]}";
  };
  model("stop.prt", paintedPart("[1, 0, 0]"));
  model("go.prt", paintedPart("[0, 1, 0]"));
  model("top.asm", R"({"components": [{"id": 1, "model": "stop.prt", "loaded": false},
                                      {"id": 2, "model": "go.prt", "loaded": false}]})");
  // The check after the conversion is an EXPECT, which continues after a failure, so the writer is
  // put back even if the conversion returns an error.
  const auto writer = std::exchange(dvfWriters.olV8, noteNames);
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  dvfWriters.olV8 = writer;
  // The set is sorted, so the plain name comes first. The part converted second finds a different
  // PAINT and gets the digest of its appearance appended.
  EXPECT_THAT(names, testing::ElementsAre("PAINT", testing::StartsWith("PAINT_")));
}

// Static members keep their values from one conversion to the next, so a test that reads them must
// set them to 0 before it converts.
class TexturePictures : public ConvertTest {
 protected:
  static inline float highest;         // the highest texture coordinate in the shapes
  static inline int groups, pictures;  // meshes in the shapes, and how many of them have a picture

  // Counts the meshes as well as the pictures, so that a test can tell "no picture" from "no shape
  // at all".
  static int notePictures(dvfFile*, dvfAssembly* node) {
    for (const dotLodSet* set = node->shape->octree->lodSets; set; set = set->next) {
      for (const dotGroup* group = set->lods->groups; group; group = group->next) {
        groups++;
        pictures += group->appearance && group->appearance->diffuseTexture;
      }
    }
    return 0;
  }

  // Looks at the first of the two coordinates, and just at corners whose format says that they
  // have any. A result of 0 therefore also means that no corner had coordinates.
  static int noteCoordinates(dvfFile*, dvfAssembly* node) {
    for (const dotLodSet* set = node->shape->octree->lodSets; set; set = set->next) {
      for (const dotGroup* group = set->lods->groups; group; group = group->next) {
        for (const dotTriangle* t = group->triangles; t; t = t->next) {
          for (const dotVertex* corner : t->corners) {
            if (corner->format & DOT_VERTEX_UV) highest = std::max(highest, corner->uv[0]);
          }
        }
      }
    }
    return 0;
  }
};

// Returns a part whose top has the picture `file` as its texture.
std::string texturedPart(const std::string& file) {
  return R"({"solids": [{"id": 10, "box": [40, 30, 10], "appearance": {
    "colour": [1, 0, 0], "texture": {"repeat": [40, 40], "file": ")" +
         file + R"("}}}]})";
}

// Returns a picture of one pixel with the given amount of red.
std::string gif(char red) {
  // A list of characters keeps the zero bytes, at which a string literal would end. Pictures with
  // different `red` have the same length and differ in one byte, so a comparison of sizes couldn't
  // tell them apart.
  return "GIF89a" + std::string({1, 0,      1,   0, 0, 0, 0, ',', 0, 0, 0,    0, 1, 0,  1,
                                 0, '\x80', red, 2, 3, 4, 5, 6,   2, 2, 0x44, 1, 0, ';'});
}

TEST_F(TexturePictures, ComeIntoTheOutput) {
  const std::string picture = gif(1);
  folder.write("models/oak.gif", picture);
  // The first 20 of 35 bytes, so the picture breaks off before its end.
  folder.write("models/broken.gif", picture.substr(0, 20));
  const char png[] =
      "\x89PNG\x0D\x0A\x1A\x0A\x00\x00\x00\x0DIHDR"
      "\x00\x00\x00\x01\x00\x00\x00\x01\x08\x00\x00\x00\x00:~\x9BU"
      "\x00\x00\x00\x0AIDATx\xDA\x63`\x07\x00\x00\x09\x00\x08\x8D\xAB\xB9\x01"
      "\x00\x00\x00\x00IEND\xAE\x42`\x82";
  // The array has a terminating zero that doesn't belong to the picture, hence the - 1 here and in
  // the expected size.
  folder.write("models/pine.png", std::string(png, sizeof png - 1));
  folder.write("models/torn.png", "\x89PNG\r\n\x1A\n");
  // The two cases that turn broken.gif into tga differ in the file they look for. After the
  // conversion fails, the converter tries to keep the picture in its own format, and that attempt
  // mustn't leave a file either. pine.png is copied byte for byte, because PNG pictures aren't
  // converted.
  const struct {
    const char* name;
    const char* file;
    const char* formats;
    const char* output;
    size_t size;  // 0 if no file is written
    const char* message;
  } cases[] = {
      {"copied", "oak.gif", "gif", "oak.gif", picture.size(), ""},
      {"converted", "oak.gif", "tga", "oak.tga", 21, ""},
      {"converted into the first that can be written", "oak.gif", "tif,tga", "oak.tga", 21, ""},
      {"damaged", "broken.gif", "tga", "broken.tga", 0, "Failed to read texture file"},
      {"damaged, in its own format", "broken.gif", "tga", "broken.gif", 0,
       "Failed to read texture file"},
      {"damaged and not to convert", "broken.gif", "gif", "broken.gif", 0,
       "Failed to read texture file"},
      {"damaged PNG", "torn.png", "png", "torn.png", 0, "models/torn.png] is damaged"},
      {"of a format that isn't read", "pine.png", "jpg", "pine.png", sizeof png - 1,
       "may not read: PNG pictures can't be converted"},
      {"missing", "elm.gif", "gif", "elm.gif", 0, "ZemTexturePathGet failed for texture [elm.gif]"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Pictures of the case before would stay otherwise. The oak.tga of the second case, for
    // example, would let the third pass even if it wrote nothing.
    std::filesystem::remove_all(folder.path + "output");
    recipe(std::string("adapter/useTexture=1\nadapter/supportedTextureFormats=") + c.formats +
           "\n");
    model("textured.prt", texturedPart(c.file));
    // A picture that is damaged or missing costs the model its texture, but the job still
    // succeeds.
    EXPECT_EQ(convert("textured.prt"), 0) << messages_;
    EXPECT_THAT(messages_, testing::HasSubstr(c.message));
    EXPECT_THAT(messages_, testing::Not(testing::HasSubstr("JPEG")));
    EXPECT_EQ(folder.read(std::string("output/") + c.output).size(), c.size);
    // The source is removed only if the host calls it temporary, which a picture in the model
    // folder isn't.
    EXPECT_TRUE(folder.has("models/oak.gif"));
  }
}

// An earlier product has another picture of the same name, so this one gets a number.
TEST_F(TexturePictures, AreWrittenOnceForAllPartsOfAProduct) {
  folder.write("models/oak.gif", gif(1));
  for (const char* name : {"a.prt", "b.prt", "c.prt"}) model(name, texturedPart("oak.gif"));
  model("top.asm", R"({"components": [
    {"id": 1, "model": "a.prt"}, {"id": 2, "model": "b.prt"}, {"id": 3, "model": "c.prt"}]})");
  for (const char* mode : {"0", "1", "2"}) {
    SCOPED_TRACE(mode);
    std::filesystem::remove_all(folder.path + "output");
    std::filesystem::create_directory(folder.path + "output");
    // This file has the name that the parts want but other content, so it must survive. The
    // picture of the first part moves on to oak_2.gif, and the other two parts share that file
    // instead of adding oak_3.gif.
    folder.write("output/oak.gif", gif(9));
    recipe("adapter/useTexture=1\nadapter/supportedTextureFormats=gif\nadapter/conversionMode=" +
           std::string(mode) + "\n");
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_EQ(folder.read("output/oak.gif"), gif(9));
    EXPECT_EQ(folder.read("output/oak_2.gif"), gif(1));
    EXPECT_FALSE(folder.has("output/oak_3.gif"));
  }
}

TEST_F(TexturePictures, AreShownInTheirOwnColoursOnAnItemWithoutOne) {
  folder.write("models/oak.gif", gif(1));
  recipe("adapter/useTexture=1\nadapter/supportedTextureFormats=gif\n");
  // The part is red, so the host is made to answer that the surface has no colour. This answer is
  // an ordinary one and isn't reported as an error.
  fail("ZemSurfaceSideAppearancepropsGet", ZEM_TK_E_NOT_FOUND);
  const PartJob part(texturedPart("oak.gif"));
  const ZemModelitem face = {ZEM_ITEM_SURFACE, 10, part->model->model};
  const dtarnItemAppearancePtr record = dtarnItemAppearanceGet(part.job, face.type, face.id, &face);
  // An ASSERT, because a null record would yield a null appearance, which the next statement
  // dereferences.
  ASSERT_TRUE(record);
  const dappMaterial* material = dtarnFileAddAppearance(part.job, record.get())->material;
  // White times a factor of 1 gives 1 in all three channels. With the part's red, green and blue
  // would be 0.
  EXPECT_THAT(material->ambient, testing::Each(1));
  EXPECT_THAT(material->diffuse, testing::Each(1));
}

TEST_F(TexturePictures, LeaveRoundFacesRound) {
  folder.write("models/oak.gif", gif(1));
  recipe("adapter/useTexture=1\nadapter/supportedTextureFormats=gif\n");
  model("rod.prt", R"({"solids": [{"id": 10, "cylinder": [10, 40], "appearance": {
    "texture": {"repeat": [40, 40], "file": "oak.gif"}}}]})");
  EXPECT_EQ(convert("rod.prt"), 0) << messages_;
  // A coarse rod with 12 flat sides would need 24 triangles around it and 10 for each end, 44 in
  // all, so more than 100 show that the texture hasn't made the cylinder angular.
  EXPECT_GT(triangles.size(), 100u);
}

// The texture that an assembly gives a component also covers what lies below it. No colour may be
// painted over it.
TEST_F(TexturePictures, MayBelongToAComponent) {
  folder.write("models/oak.gif", gif(1));
  model("block.prt", R"({"solids": [{"id": 10, "box": [60, 30, 10]}]})");
  // A copy of the whole table, because the settings below lead to different writers and all of
  // those are replaced.
  const auto writers = dvfWriters;
  dvfWriters.olV7 = dvfWriters.olV7a = dvfWriters.olV7b = dvfWriters.olV8 = noteCoordinates;
  // The textured component is either the block itself or an assembly around it. The flags vary
  // which of them the host has loaded, and the last case also makes the top assembly change the
  // component.
  const struct {
    std::string component, isLoaded, isBlockLoaded, more;
  } cases[] = {{"block.prt", "true", "true", ""},
               {"block.prt", "false", "true", ""},
               {"pair.asm", "true", "true", ""},
               {"pair.asm", "false", "true", ""},
               {"pair.asm", "true", "false", ""},
               {"pair.asm", "true", "false", R"("changes": {"units": "mm"},)"}};
  for (const auto& c : cases) {
    // The pair paints its block red. The texture from the assembly above must win over this
    // colour.
    model("pair.asm", R"({"components": [{"id": 1, "model": "block.prt", "colour": [1, 0, 0],
        "loaded": )" + c.isBlockLoaded +
                          "}]}");
    // The top assembly measures in centimetres, so the picture repeats every 2 cm = 20 mm. Along
    // the block's 60 mm the coordinate rises to 60 / 20 = 3; without the conversion of units it
    // would reach 30.
    model("top.asm", R"({"units": "cm", "components": [{"id": 40, )" + c.more + R"("loaded": )" +
                         c.isLoaded + R"(, "model": ")" + c.component + R"("}],
        "overrides": [{"on": "40", "appearance": {"colour": [1, 1, 1],
          "texture": {"repeat": [2, 2], "file": "oak.gif"}}}]})");
    for (const char* settings : {"conversionMode=0", "conversionMode=1", "conversionMode=2",
                                 "outputKStel=950", "solidTessellationTextureInfoGet=0"}) {
      SCOPED_TRACE(c.component + " " + c.isLoaded + " " + c.isBlockLoaded + " " + settings);
      recipe("adapter/useTexture=1\nadapter/supportedTextureFormats=gif\nadapter/" +
             std::string(settings) + "\n");
      highest = 0;
      EXPECT_EQ(convert("top.asm"), 0) << messages_;
      EXPECT_FLOAT_EQ(highest, 3);
      // A colour stored at a component would be painted over the picture, so neither of the two
      // ways of storing one may be used.
      EXPECT_THAT(overrides, testing::IsEmpty());
      EXPECT_THAT(colours, testing::IsEmpty());
      EXPECT_THAT(messages_, testing::Not(testing::HasSubstr("Error")));
    }
  }
  dvfWriters = writers;
}

// Pipelines and sets of facets have no texture coordinates, so they only get the colour.
TEST_F(TexturePictures, ArentStoredWhereTheyCantBePlaced) {
  folder.write("models/oak.gif", gif(1));
  const std::string look = R"("appearance": {"colour": [1, 0, 0], "texture": {"repeat": [20, 20],
    "file": "oak.gif"}})";
  model("plant.asm",
        R"({"pipelines": [{"id": 1, "radius": 5, "points": [[0, 0, 0], [9, 0, 0]]}]})");
  model("scan.prt", R"({"facets": [{"id": 90, "points": [[0, 0, 0], [9, 0, 0], [0, 9, 0]],
                                    "triangles": [[0, 1, 2]]}]})");
  const auto writers = dvfWriters;
  dvfWriters.olV8 = notePictures;
  recipe(
      "adapter/useTexture=1\nadapter/supportedTextureFormats=gif\nadapter/convPipelines=1\n"
      "adapter/outputDatumQuilt=1\n");
  for (const char* component : {"plant.asm", "scan.prt"}) {
    SCOPED_TRACE(component);
    model("top.asm", R"({"components": [{"id": 40, "model": ")" + std::string(component) + "\", " +
                         look + "}]}");
    // Both counters start again for each component, or the meshes of the first would hide that the
    // second has none.
    groups = pictures = 0;
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // Without this check, a component that is left out altogether would pass as one without
    // pictures.
    EXPECT_GT(groups, 0);
    EXPECT_EQ(pictures, 0);
  }
  dvfWriters = writers;
}

// A job for one level of a product leaves the components to other jobs, so it stores only a colour.
TEST_F(TexturePictures, BringNoComponentIntoAJobForOneLevel) {
  folder.write("models/oak.gif", gif(1));
  model("block.prt", R"({"solids": [{"id": 10, "box": [60, 30, 10]}]})");
  model("pair.asm", R"({"components": [{"id": 1, "model": "block.prt"}]})");
  // Left open on purpose: each of the two products below completes the component with a look of
  // its own.
  const std::string component = R"({"components": [{"id": 40, "model": "pair.asm", )";
  const std::string textured = component + R"("appearance": {"colour": [1, 0, 0],
    "texture": {"repeat": [20, 20], "file": "oak.gif"}}}]})";
  const std::string painted = component + R"("colour": [1, 0, 0]}],
    "overrides": [{"on": "40/1 face 10", "colour": [0, 1, 0]}]})";
  for (const std::string& top : {textured, painted}) {
    model("top.asm", top);
    for (const bool isOld : {false, true}) {
      SCOPED_TRACE(top + (isOld ? " old" : ""));
      recipe(std::string("adapter/useTexture=1\nadapter/supportedTextureFormats=gif\n") +
             (isOld ? "adapter/outputKStel=950\n" : ""));
      // The second argument limits the job to one level, so the block below the pair must not
      // appear among the nodes.
      EXPECT_EQ(convert("top.asm", 1), 0) << messages_;
      EXPECT_THAT(nodes, testing::ElementsAre(testing::StartsWith("40 PAIR")));
      // Older output keeps the colour of a component in a different place than current output. In
      // both, component 40 stays red, whether the red comes with a texture or the assembly also
      // paints a face deeper down.
      EXPECT_THAT(isOld ? colours : overrides, testing::Contains("40 red"));
    }
  }
}

// Only the job for the assembly has a component that the assembly has changed.
TEST_F(TexturePictures, CoverAChangedComponentInAJobForOneLevel) {
  folder.write("models/oak.gif", gif(1));
  model("block.prt", R"({"solids": [{"id": 10, "box": [60, 30, 10]}]})");
  // The change doubles the height and leaves the length at 60, so the highest coordinate is still
  // 60 / 20 = 3. A value of 0 would mean that the changed block, or its texture coordinates, were
  // missing from this job.
  model("top.asm", R"({"components": [{"id": 40, "model": "block.prt",
    "changes": {"solids": [{"id": 10, "box": [60, 30, 20]}]},
    "appearance": {"colour": [1, 0, 0], "texture": {"repeat": [20, 20], "file": "oak.gif"}}}]})");
  const auto writers = dvfWriters;
  dvfWriters.olV7 = dvfWriters.olV7a = dvfWriters.olV7b = dvfWriters.olV8 = noteCoordinates;
  for (const char* version : {"", "adapter/outputKStel=950\n"}) {
    recipe(std::string("adapter/useTexture=1\nadapter/supportedTextureFormats=gif\n") + version);
    highest = 0;
    EXPECT_EQ(convert("top.asm", 1), 0) << messages_;
    EXPECT_FLOAT_EQ(highest, 3) << version;
    EXPECT_THAT(overrides, testing::IsEmpty());
    EXPECT_THAT(colours, testing::IsEmpty());
  }
  dvfWriters = writers;
}

// Files that are already in the output folder may belong to another product.
TEST_F(TexturePictures, ReplaceNoOtherPicture) {
  std::filesystem::remove_all(folder.path + "output");
  recipe("adapter/useTexture=1\nadapter/supportedTextureFormats=gif\n");
  model("textured.prt", texturedPart("ash.gif"));
  // The output folder isn't emptied between the rounds. The first writes ash.gif, and the second
  // finds other content there and writes ash_2.gif. The third matches ash.gif again, and the
  // fourth passes over it and stops at ash_2.gif, so no third file appears.
  for (const char red : {1, 2, 1, 2}) {
    folder.write("models/ash.gif", gif(red));
    EXPECT_EQ(convert("textured.prt"), 0) << messages_;
  }
  EXPECT_EQ(folder.read("output/ash.gif"), gif(1));
  EXPECT_EQ(folder.read("output/ash_2.gif"), gif(2));
  EXPECT_FALSE(folder.has("output/ash_3.gif"));
}

// Linked files of one job lie in the same folder, though their models don't.
TEST_F(TexturePictures, OfLinkedFilesReplaceNoOther) {
  std::filesystem::remove_all(folder.path + "output");
  std::string components;
  for (const int red : {1, 2, 3, 1}) {
    // The length of the text so far serves as a number. It grows with each component, so ids and
    // names don't repeat: the first part is part0 with the id 40.
    const std::string id = std::to_string(components.size()), name = "part" + id;
    folder.write("models/" + name + "/yew.gif", gif(static_cast<char>(red)));
    folder.write("models/" + name + "/" + name + ".prt", texturedPart("yew.gif"));
    components += (components.empty() ? "" : ", ") + (R"({"id": 4)" + id) + R"(, "model": ")" +
                  name + R"(.prt", "loaded": false})";
  }
  recipe(
      "adapter/useTexture=1\nadapter/supportedTextureFormats=gif\nadapter/outputLink=1\n"
      "adapter/srcPath/0=" +
      folder.path + "models/...\n");
  model("top.asm", R"({"components": [)" + components + "]}");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // Each part has a yew.gif in its own folder. The second and third differ from what is already
  // written and get numbers, while the fourth equals the first and shares its file, so yew_4.gif
  // isn't needed.
  EXPECT_EQ(folder.read("output/yew.gif"), gif(1));
  EXPECT_EQ(folder.read("output/yew_2.gif"), gif(2));
  EXPECT_EQ(folder.read("output/yew_3.gif"), gif(3));
  EXPECT_FALSE(folder.has("output/yew_4.gif"));
}

}  // namespace
