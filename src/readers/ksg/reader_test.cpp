/*
 * Checks the .ksg reader with small files put together from hex text. The fixture's `read` sets a
 * header before a section, stores the file and calls dksgShapeRead on the node. One test expects a
 * complete shape although the section holds unknown entries; the other damages or cuts off the
 * section and expects an error number and no shape.
 */
#include "readers/ksg/reader.h"

#include <gmock/gmock.h>

#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "geometry/dgl/face.h"
#include "mesh/dot/lod.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/test_file.h"

namespace {

// Two hex digits give one byte: "0580" becomes 0x05 and 0x80. An odd last digit is dropped, and
// std::stoi throws on a pair such as "zz".
std::string bytesOf(const std::string& hex) {
  std::string bytes;
  for (size_t i = 0; i + 1 < hex.size(); i += 2) {
    bytes += static_cast<char>(std::stoi(hex.substr(i, 2), nullptr, 16));
  }
  return bytes;
}

struct KsgRead : testing::Test {
  // Sections needn't be compressed.
  int read(const std::string& section, const char* minorVersion = "00") {
    file.write("part.ksg", std::string("KS-KSG01") + minorVersion +
                               bytesOf("1900000001000000"
                                       "05010000000000" +
                                       section));
    return dksgShapeRead(file.get(), node, (file.folder + "/part.ksg").c_str());
  }

  dvfTestFile file;
  // Must stay below `file`, which its initializer uses.
  dvfAssembly* node = file.addNode(file->rootLibrary, "part");
};

const std::string kPool =
    "22123501"
    "000000000000000000000000"
    "0000803f0000004000000000"
    "03"
    "000000000000000000"
    "ffffff000000000000"
    "010000ffffff000000"
    "03";

// A triangle on the hidden layer "A" in a solid.
std::string section(const std::string& unknown, const std::string& triangle,
                    const std::string& ends = "0000000000000000") {
  // The unknown entries come before kPool, so a reader that skips too few or too many bytes
  // misreads all that follows.
  return "0580"
         "271202010141" +
         unknown + kPool +
         "249005"
         "3092010400"
         "3180" +
         triangle + ends;
}

TEST_F(KsgRead, SkipsWhatItDoesNotKnow) {
  // ASSERT ends the test on failure, because the lines below follow node->shape, which is null
  // then.
  ASSERT_EQ(read(section("ff8201aa"
                         "ff0201bb"
                         "0000",
                         "42020401000000"),
                 "05"),
            0);
  const dglFace* face = node->shape->bodies->lods->containers->faces;
  EXPECT_EQ(node->shape->bodies->kind, DVF_BODY_SOLID);
  float box[6];
  dotLodSetGetBox(face->tessellation, box);
  EXPECT_THAT(box, testing::ElementsAre(0, 0, 0, 1, 2, 0));
  EXPECT_STREQ(dpgAttrListGetValue(&face->attributes, "Layer")->values[0], "A");
  EXPECT_FALSE(dvfFileNameNotSkipped(file.get(), "A"));
}

TEST_F(KsgRead, DamageHasItsNumberAndLeavesNoShape) {
  // The first three cases each change one byte of this: the last, the fourth and the third.
  const std::string triangle = "42020401000000";
  const struct {
    const char* name;
    std::string section;
    int32_t error;
  } cases[] = {
      {"a vertex that isn't there", section("", "42020401000001"), 11180},
      {"more triangles than bytes", section("", "420204ff000000"), 11180},
      {"a size beyond the end", section("", "4202ff01000000"), 11181},
      {"an end within a mesh", section("", triangle, ""), 11206},
      {"an end behind a body", section("", triangle, "000000000000"), 11189},
      {"an end within a layer", "05802782020141", 11207},
      {"an end within something unknown", "0580ff8201aa", 11174},
      {"something unknown with a size beyond the end", "0580ff8201aaff02ff", 11175},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(read(c.section), -1);
    EXPECT_EQ(dpgErrorGetLastCode(), c.error);
    EXPECT_TRUE(std::string(dpgErrorGetLastText()).ends_with("part.ksg] can't be read\n"));
    // The next case needs this too: all share one node, and the reader refuses a node with a
    // shape.
    EXPECT_FALSE(node->shape);
  }
}

}  // namespace
