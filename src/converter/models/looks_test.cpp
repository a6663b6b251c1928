// Tests which colour is seen in the end, whoever gives it and whatever the output can store.
#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "converter/models/test_convert.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

// Notes what the viewers of each format show, as "43/1 red green": the path of a component and the
// colours of its faces.
class Looks : public ConvertTest {
 protected:
  // Replaces the table's writers with functions that only take notes. Those set for shapes get a
  // node and fill `shapes`. Those set for structures get the file and read `shapes`, so a node's
  // shape must have been noted before the structure of its file is. `writers_` gets its copy in
  // the initializer list, before the body changes anything.
  Looks() : writers_(dvfWriters) {
    dvfWriters.olV4 = dvfWriters.olV6 = dvfWriters.olV7 = dvfWriters.olV7a = noteFaces;
    dvfWriters.olV7b = dvfWriters.olV8 = noteFaces;
    dvfWriters.ksg = noteLightFaces;
    dvfWriters.edV1 = dvfWriters.edV2 = dvfWriters.edV2a = noteOlder;
    dvfWriters.edV3a = dvfWriters.edV3b = dvfWriters.edV3d = noteNewer;
    // Taken by reference, since the changes must reach the table itself and not a copy of each
    // entry.
    for (dvfFormatWriter& writer : dvfWriters.others) {
      writer.shape = noteFaces;
      writer.structure = writer.format == DVF_FORMAT_SCENE ? noteScene : noteListing;
    }
  }
  // The table is global, so without this the tests that run later in the same process would still
  // call the functions of this class.
  ~Looks() override { dvfWriters = writers_; }

  // Static because the writers are plain function pointers and have no test object at hand.
  // Formats noted under one name share a set: if two of them disagree about a component, the set
  // gets an extra entry and the comparison fails.
  static inline std::map<std::string, std::set<std::string>> seen;  // by format
  // Counts the nodes that have triangles of their own, which tells how often a model was
  // converted. Empty entries must be left out, because noteNode adds one for each node that it
  // looks up in vain.
  static int64_t shapeCount() {
    return std::count_if(shapes.begin(), shapes.end(),
                         [](const auto& shape) { return !shape.second.empty(); });
  }
  // Must be called before each conversion. Results would otherwise pile up in the sets, and
  // `shapes` has addresses of nodes as keys, which may be used again for other nodes.
  static void forget() {
    seen.clear();
    shapes.clear();
  }

 private:
  struct Format {
    bool hasPaths = false;       // assemblies colour what lies below them
    bool hasComponents = false;  // components have colours
  };
  // The id is empty if no face belongs to the triangles. The colour is "none" if they have no
  // appearance, which lets colourOf go on to the assemblies around them.
  struct Face {
    std::string id, colour;
  };
  // An assembly above a component, and the ids that lead to the component from there.
  struct Above {
    const dvfAssembly* assembly;
    // Has a colon after each id, such as "43:1:" for component 1 in component 43. It is empty as
    // long as no child has been entered.
    std::string path;
  };
  static inline std::map<const dvfAssembly*, std::map<std::string, Face>> shapes;  // by position

  static int noteOlder(dvfFile* file) { return note(file, "older", {.hasComponents = true}); }
  static int noteScene(dvfFile* file) { return note(file, "scene", {.hasComponents = true}); }
  static int noteListing(dvfFile* file) { return note(file, "listing", {}); }
  static int noteNewer(dvfFile* file) { return note(file, "newer", {true, true}); }

  // Light files have no ids of faces.
  static int noteLightFaces(dvfFile* file, dvfAssembly* node) {
    noteFaces(file, node);
    // noteFaces has just filled in the ids, so they are emptied afterwards. Places and colours
    // stay as they are.
    for (auto& [place, face] : shapes[node]) face.id.clear();
    return 0;
  }

  // Works in two steps, since the triangles don't know their face: first it collects which
  // tessellation belongs to which face id, then it walks through the triangles and looks up the id
  // by their set. The node must have a shape with an octree.
  static int noteFaces(dvfFile*, dvfAssembly* node) {
    std::map<const dotLodSet*, std::string> ids;
    dvfForEachContainer(node->shape, [&](const dvfContainer* container) {
      for (const dglFace* face = container->faces; face; face = face->next) {
        const char* id = dpgAttrListGetId(&face->attributes);
        if (id) ids[face->tessellation] = id;
      }
    });
    // Only the first entry of `lods` is read for each set.
    for (const dotLodSet* set = node->shape->octree->lodSets; set; set = set->next) {
      for (const dotGroup* group = set->lods->groups; group; group = group->next) {
        for (const dotTriangle* t = group->triangles; t; t = t->next) {
          // The place is made of the heights of the three corners, rounded so that tiny
          // differences don't count. Face 11 of the wedge lies at height 0 and gives "0 0 0 ".
          // Face 12 has one corner higher up and sorts behind it, so the colours come out in the
          // order 11, 12.
          std::string place;
          for (const dotVertex* corner : t->corners) {
            place += std::to_string(lround(corner->coord->pos[2] * 1e6)) + " ";
          }
          // Triangles with the same heights share one entry, and the last one wins. The models in
          // these tests therefore need faces at different heights.
          shapes[node][place] = {ids[set], colourName(group->appearance)};
        }
      }
    }
    return 0;
  }

  // Finds a face's colour as a viewer would, from the stored data alone and without the functions
  // of looks.h. Overrides come first, from the outermost assembly inwards, then the colour of the
  // triangles, then the default appearances from the innermost assembly outwards.
  static std::string colourOf(const Face& face, const std::vector<Above>& above, Format format) {
    std::string last;
    for (const auto& [assembly, path] : above) {  // the outermost first
      const auto* o =
          format.hasPaths ? dvfAssemblyDetailsGet(assembly).componentOverrides : nullptr;
      for (; o; o = o->next) {
        // The colon at the end keeps ids apart: "43:1:" begins the path "43:1:", but not "43:12:".
        const std::string target = std::string(o->path) + ":";
        const bool isWhole = o->faceIds.count == 0 && path.starts_with(target);
        if (isWhole || (path == target && !dvfAssemblyListHasId(&o->faceIds, face.id.c_str()))) {
          // The search goes on after a match, so the last fitting override of an assembly counts.
          last = colourName(o->appearance);
        }
      }
      // An inner assembly is asked only if those further out say nothing about the face.
      if (!last.empty()) return last;
    }
    if (face.colour != "none") return face.colour;
    for (auto at = above.rbegin(); at != above.rend() && format.hasPaths; ++at) {
      const dappAppearance* colour = dvfAssemblyDetailsGet(at->assembly).defaultAppearance;
      if (colour) return colourName(colour);
    }
    return "none";
  }

  // Walks down the tree and notes each node that has triangles. `painted` is the appearance of the
  // outermost node that has one. It is handed down and covers all below, even the colours of the
  // triangles. `above` is taken by value, because each branch extends its own copy.
  static void noteNode(const std::string& name, const dvfAssembly* node, const std::string& path,
                       std::vector<Above> above, const dappAppearance* painted, Format format) {
    if (!painted && format.hasComponents) painted = node->appearance;
    // An occurrence can get its shape and children from the node of which it is an instance. Both
    // are visited under the same path, the occurrence first, so its overrides count as further out
    // than those of the shared node.
    for (const dvfAssembly* part : {node, static_cast<const dvfAssembly*>(node->instanceOf)}) {
      if (!part) continue;
      std::string faces;
      for (const auto& [place, face] : shapes[part]) {
        faces += " " + (painted ? colourName(painted) : colourOf(face, above, format));
      }
      if (!faces.empty()) seen[name].insert(path + faces);
      above.push_back({part, ""});
      for (const dvfAssembly* child = part->firstChild; child; child = child->nextSibling) {
        std::vector<Above> around = above;
        const std::string id = child->id ? child->id : "";
        // A node without an id still adds a colon, so no override that consists of ids fits a path
        // through it. The noted name leaves such a node out.
        for (Above& each : around) each.path += id + ":";
        noteNode(name, child, id.empty() || path.empty() ? path + id : path + "/" + id, around,
                 painted, format);
      }
    }
  }

  static int note(dvfFile* file, const char* name, Format format) {
    // The top node gets an empty path, so the noted names begin with its components, as in "43/1".
    noteNode(name, file->top, "", {}, nullptr, format);
    const std::string path = dvfFileOutputPath(file, file->outputName, name);
    std::ofstream(dvfFileStartOutput(file, DVF_OUTPUT_FILE_STRUCTURE, path)) << "noted";
    return 1;
  }

  // The reference is removed from the type to get a real copy. A reference would change along with
  // the table, and nothing could be restored.
  const std::remove_reference_t<decltype(dvfWriters)> writers_;
};

// Returns `text` with colours in place of the words RED, GREEN and BLUE.
std::string paint(std::string text) {
  // Each search starts again at the beginning, which ends because the inserted text has none of
  // the words. The texts must not use these words in capitals for anything else. "RED," becomes
  // "\"colour\": [1, 0, 0],", so the comma has to come from the caller.
  for (const auto& [word, colour] :
       {std::pair{"RED", "[1, 0, 0]"}, {"GREEN", "[0, 1, 0]"}, {"BLUE", "[0, 0, 1]"}}) {
    for (size_t at; (at = text.find(word)) != std::string::npos;) {
      text.replace(at, strlen(word), std::string("\"colour\": ") + colour);
    }
  }
  return text;
}

// A part with two faces, 11 and 12, occurs twice in an assembly, which occurs twice in another one.
TEST_F(Looks, AreTheSameInAllFormats) {
  // The texts are put in front of other entries of a JSON object. Each one therefore ends with a
  // comma or is empty.
  const struct {
    const char* name;
    const char* part;       // what the part says
    const char* face;       // what its face 12 says
    const char* first;      // what the inner assembly says of its component 1
    const char* inner;      // what it says besides
    const char* component;  // what the outer assembly says of its component 43
    const char* outer;      // what it says besides
    // One entry for each occurrence of the part, with the colour of face 11 before that of face
    // 12. In the third case 43/1 is "blue blue", since the outer BLUE covers both GREEN and the
    // face's RED, while 44/2 is "none red", since only the face says something.
    std::set<std::string> seen;
  } cases[] = {
      {"A face comes before its part",
       "BLUE,",
       "RED,",
       "",
       "",
       "",
       "GREEN,",
       {"43/1 blue red", "43/2 blue red", "44/1 blue red", "44/2 blue red"}},
      {"The innermost assembly colours what has no colour",
       "",
       "RED,",
       "",
       "BLUE,",
       "",
       "GREEN,",
       {"43/1 blue red", "43/2 blue red", "44/1 blue red", "44/2 blue red"}},
      {"A component's colour covers all in it",
       "",
       "RED,",
       "GREEN,",
       "",
       "BLUE,",
       "",
       {"43/1 blue blue", "43/2 blue blue", "44/1 green green", "44/2 none red"}},
      {"It also covers what an inner assembly says of a face",
       "",
       "",
       "",
       R"("overrides": [{"on": "1 face 11", RED}],)",
       "BLUE,",
       "",
       {"43/1 blue blue", "43/2 blue blue", "44/1 red none", "44/2 none none"}},
      {"A deeper component comes before the one around it",
       "",
       "",
       "GREEN,",
       "",
       "BLUE,",
       R"("overrides": [{"on": "43/1", RED}],)",
       {"43/1 red red", "43/2 blue blue", "44/1 green green", "44/2 none none"}},
      {"A face comes before its component, whatever their order",
       "",
       "",
       "",
       "",
       "",
       R"("overrides": [{"on": "43/1", RED}, {"on": "43/1 face 12", GREEN},
                        {"on": "43/1 face 11", RED}, {"on": "43", BLUE}],)",
       {"43/1 red green", "43/2 blue blue", "44/1 none none", "44/2 none none"}},
      {"The rest of a component keeps its colours",
       "GREEN,",
       "",
       "BLUE,",
       "",
       "",
       R"("overrides": [{"on": "43/1 face 12", RED}, {"on": "44/2", RED}],)",
       {"43/1 blue red", "43/2 green green", "44/1 blue blue", "44/2 red red"}},
  };
  // The expected colours are the same for all of these settings, though they can change where the
  // colours are stored. The empty one tests the defaults.
  const char* const formats[] = {
      "",
      "adapter/conversionMode=0\n",
      "adapter/conversionMode=2\n",
      "adapter/attrFlag/TARN_MODEL=16\n",
      "adapter/outputKStel=2000\n",
      "adapter/outputKStel=1200\n",
      "adapter/outputKStel=950\n",
      "adapter/outputKStel=950\nadapter/conversionMode=0\n",
      "adapter/outputKStel=0\nadapter/outputMockup=700\n",
      "adapter/outputKStel=0\nadapter/outputMockup=700\nadapter/conversionMode=2\n",
      "adapter/outputMockup=700\nadapter/outputQAVConnect=1\n",
  };
  for (const auto& c : cases) {
    model("wedge.prt", paint(std::string("{") + c.part + R"(
        "points": [[0, 0, 0], [10, 0, 0], [0, 20, 0], [0, 0, 30]],
        "faces": [{"id": 11, "corners": [0, 2, 1]}, {)" +
                             c.face + R"("id": 12, "corners": [0, 1, 3]}]})"));
    model("pair.asm", paint(std::string("{") + c.inner + R"("components": [{)" + c.first + R"(
        "id": 1, "model": "wedge.prt"}, {"id": 2, "model": "wedge.prt"}]})"));
    // Only component 43 changes here. Component 44 has the same model without this entry, so both
    // kinds can occur side by side in one assembly.
    for (const char* isLoaded : {"true", "false"}) {
      model("top.asm", paint(std::string("{") + c.outer + R"("components": [{)" + c.component +
                             R"("id": 43, "model": "pair.asm", "loaded": )" + isLoaded + R"(},
                                {"id": 44, "model": "pair.asm"}]})"));
      for (const char* format : formats) {
        SCOPED_TRACE(std::string(c.name) + ", loaded: " + isLoaded + "\n" + format);
        recipe(format);
        forget();
        EXPECT_EQ(convert("top.asm"), 0) << messages_;
        // Without this check, a run in which no structure was noted would pass, because the loop
        // below would have nothing to compare.
        EXPECT_FALSE(seen.empty());
        for (const auto& [name, looks] : seen) EXPECT_EQ(looks, c.seen) << name;
      }
    }
  }
}

// The solid of a weld is a model of its own, whose faces can have the ids of others.
TEST_F(Looks, OfAFaceDoNotSpreadToAWeld) {
  // `more` is appended after the heights are filled in, so a Z in it would stay. The closing brace
  // comes last, which lets `more` add entries to the object.
  const auto part = [](const char* height, const char* more) {
    std::string text = R"({"points": [[0, 0, Z], [10, 0, Z], [0, 20, Z]],
      "faces": [{"id": 11, "corners": [0, 1, 2]}])";
    for (size_t at; (at = text.find('Z')) != std::string::npos;) text.replace(at, 1, height);
    return text + more + "}";
  };
  // The weld's solid lies at height 30 and the part at 0. At equal heights their faces would share
  // one entry in `shapes`, and one colour would be lost.
  model("seam.prt", part("30", ""));
  model("wedge.prt",
        part("0", R"(, "welds": [{"id": 31, "type": "fillet", "solid": "seam.prt"}])"));
  model("top.asm", paint(R"({"components": [{"id": 40, "model": "wedge.prt"}],
    "overrides": [{"on": "40 face 11", RED}]})"));
  for (const char* format : {"", "adapter/conversionMode=0\n", "adapter/outputKStel=2000\n"}) {
    SCOPED_TRACE(format);
    recipe(format);
    forget();
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // The part's face 11 is red, and the weld's face with the same id stays without colour. It
    // comes second because of its height.
    EXPECT_THAT(seen["newer"], testing::ElementsAre("40 red none"));
  }
}

// Occurrences that look the same share their shapes, also if these have the colours.
TEST_F(Looks, AreConvertedOnce) {
  model("wedge.prt", kWedge);
  std::string components;
  for (int i = 0; i < 30; i++) {
    // The looks take turns: ids 40, 43 and so on have no colour, 41, 44 and so on are red, 42, 45
    // and so on are blue, ten of each.
    components += (i ? ", " : "") + std::string(R"({"id": )") + std::to_string(40 + i) +
                  R"(, "model": "wedge.prt")" +
                  (i % 3 == 0   ? ""
                   : i % 3 == 1 ? ", RED"
                                : ", BLUE") +
                  "}";
  }
  model("top.asm", paint("{\"components\": [" + components + "]}"));
  // One shape is enough where the nodes store the colours. Where the triangles have them, each of
  // the three looks needs its own: none, red and blue.
  for (const auto& [format, count] : {std::pair{"", 1},
                                      {"adapter/outputKStel=950\n", 1},
                                      {"adapter/outputKStel=0\nadapter/outputQAVConnect=1\n", 3}}) {
    SCOPED_TRACE(format);
    recipe(format);
    forget();
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // Every occurrence has a path of its own, so 30 entries mean that none was lost by sharing.
    EXPECT_EQ(seen.begin()->second.size(), 30u);
    EXPECT_EQ(shapeCount(), count);
  }
}

// Occurrences share their shapes if they have the same picture in the same size, also below an
// embedded assembly.
TEST_F(Looks, WithOneTextureAreConvertedOnce) {
  // `size` is only the first of the two repeat numbers; the second stays 5.
  const auto picture = [](const char* file, int size) {
    return std::string(R"("appearance": {"colour": [1, 0, 0], "texture": {"file": ")") + file +
           R"(", "repeat": [)" + std::to_string(size) + ", 5]}}";
  };
  model("wedge.prt", kWedge);
  model("pair.asm", R"({"components": [{"id": 1, "model": "wedge.prt"},
                                       {"id": 2, "model": "wedge.prt"}]})");
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
    {"id": 41, "model": "wedge.prt", )" +
                       picture("oak.bmp", 5) + R"(}, {"id": 42, "model": "wedge.prt", )" +
                       picture("oak.bmp", 5) + R"(}, {"id": 43, "model": "wedge.prt", )" +
                       picture("oak.bmp", 9) + R"(}, {"id": 44, "model": "wedge.prt", )" +
                       picture("ash.bmp", 5) +
                       R"(}, {"id": 45, "model": "pair.asm", "embedded": true, )" +
                       picture("oak.bmp", 5) + "}]}");
  for (const char* mode : {"", "adapter/conversionMode=2\n"}) {
    SCOPED_TRACE(mode);
    recipe(std::string("adapter/useTexture=1\n") + mode);
    forget();
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // Only the colour is noted, so all textures look "red" here. Whether the pictures were kept
    // apart shows in the number of shapes.
    EXPECT_THAT(seen["newer"], testing::ElementsAre("40 none", "41 red", "42 red", "43 red",
                                                    "44 red", "45/1 red", "45/2 red"));
    // The four are: no texture (40), oak in size 5 (41, 42, 45/1 and 45/2), oak in size 9 (43) and
    // ash (44).
    EXPECT_EQ(shapeCount(), 4);
  }
}

}  // namespace
