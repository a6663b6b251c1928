/*
 * Builds small geometry files in memory, writes them to a test folder and reads them as the shape
 * of a node. Files are nested blocks, so calls of block() inside one another give their structure,
 * and fileOf() puts the signature, header and end around them. The fixture's read() drops the
 * node's old shape first, while appearances stay in the file structure for later reads. The tests
 * compare the result with a shape that the writer has written, with triangle counts or with error
 * numbers, and the last one tries random damage.
 */
#include "readers/biz/reader.h"

#include <gmock/gmock.h>

#include <random>

#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/test_file.h"
#include "writers/viz2/writer.h"

namespace {

// Copies the values as they lie in memory, in the machine's byte order. Callers name T to give
// literals the width of the field: bytes<uint16_t>({0x42}) has two bytes, not the four of an int.
template <class T>
std::string bytes(std::initializer_list<T> values) {
  return std::string(reinterpret_cast<const char*>(values.begin()), values.size() * sizeof(T));
}

// The size is a single byte and counts only the content. Keep contents below 256 bytes, since 256
// would be stored as 0.
std::string block(uint16_t token, const std::string& content) {
  return bytes<uint16_t>({token}) + static_cast<char>(content.size()) + content;
}

std::string fileOf(uint8_t minorVersion, const std::string& blocks,
                   const std::string& header = "") {
  return "KVR-BIZ2" + block(0x3, block(0x2002, bytes<uint8_t>({2, minorVersion})) + header) +
         blocks + block(0x5, "");
}

// Of z = 0 with normals: (0, 0), (1, 0), (1, 1), (0, 1).
const std::string kVertices = block(0x80, bytes<float>({0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}));
const std::string kMaterials = block(0x2007, "\x01");

struct Biz : testing::Test {
  // The reader refuses a node that has a shape, so the previous one is deleted first; a test can
  // thus read many files in turn.
  int read(const std::string& content) {
    const std::string name = "shape" + std::to_string(++count);
    file.write(name, content);
    dvfAssemblyDeleteShape(node);
    return dbgfShapeRead(file.get(), node, (file.folder + "/" + name).c_str());
  }
  // Follows the pointers without checking them, so call this only after a successful read.
  const dotGroup* group() { return node->shape->bodies->lodSet->lods->groups; }

  // Must stay before `node`, whose initializer uses it: members are initialized in the order of
  // their declaration.
  dvfTestFile file;
  dvfAssembly* node = file.addNode(file->rootLibrary, "square");
  int count = 0;
};

TEST_F(Biz, ReadsWhatWasWritten) {
  file->outputs.reset();
  file->outputDirectory = file.folder.c_str();
  file->outputName = "frame";
  const float red[3] = {1, 0, 0};
  dappAppearance* appearance = dappFileGetColourAppearance(file->appearances, red);
  // References to appearances can have a prefix that ends in a colon, such as lib:oak in the next
  // test. A name with a colon of its own must still lead back to this appearance.
  dappAppearanceSetName(appearance, "a:b");
  dvfAssemblySetShapeFileName(node, "first.\?\?\?");
  dvfShape* shape = dvfAssemblyCreateShape(node);
  dotLodSet* set = dvfBodyGetLodSet(shape, dvfShapeFindBody(shape, DVF_BODY_OTHER, 0, nullptr));
  const float normal[3] = {0, 0, 1}, uv[2] = {0.5, 0};
  for (const float distance : {0.f, 50.f}) {
    dotLod* lod = dotLodSetFindOrAddLod(set, distance, distance == 0 ? 50 : -1, nullptr);
    dotGroup* group = dotLodGetGroup(lod, appearance, DOT_VERTEX_NORMAL | DOT_VERTEX_UV);
    std::vector<dotVertex*> v;
    for (int i = 0; i < 5; i++) {
      // The points are (0, 0), (0, 1), (1, 0), (1, 1) and (2, 0). The strip of all five has 3
      // triangles, and the polyline through the first three has 2 lines.
      const float point[3] = {float(i / 2), float(i % 2), 0};
      v.push_back(dotOctreeInsertVertex(shape->octree, DOT_VERTEX_NORMAL | DOT_VERTEX_UV, point,
                                        normal, nullptr, uv, nullptr));
    }
    dotGroupAddTristrip(shape->octree, group, 5, v.data());
    dotGroupAddPolyline(shape->octree, group, 3, v.data());
    dotGroupAddPoint(shape->octree, group, v[4]);
  }
  ASSERT_EQ(dbgfShapeWrite(file.get(), node), 0);
  dvfAssemblyDeleteShape(node);
  ASSERT_EQ(dbgfShapeRead(file.get(), node, (file.folder + "/first.bgf").c_str()), 0);
  EXPECT_EQ(group()->appearance, appearance);
  EXPECT_EQ(group()->triangleCount, 3u);
  EXPECT_EQ(dotGroupCountLines(group()), 2u);
  EXPECT_EQ(group()->points->vertex->uv[0], 0.5f);
  dvfAssemblySetShapeFileName(node, "second.\?\?\?");
  ASSERT_EQ(dbgfShapeWrite(file.get(), node), 0);
  // Only the sizes are compared, so this notices lost or added data but not changed values.
  EXPECT_EQ(file.read("first.bgf").size(), file.read("second.bgf").size());
}

TEST_F(Biz, MaterialFilesServeLaterShapes) {
  // The explicit lengths keep the closing null byte, which a conversion from a plain literal would
  // drop.
  const std::string texture =
      block(0x10, block(0x2008, std::string("wood\0", 5)) + block(0x11, std::string("w.png\0", 6)));
  const std::string material = block(0x20, block(0x2008, std::string("oak\0", 4)) +
                                               block(0x21, std::string("\x02wood\0", 6)) +
                                               block(0x27, bytes<float>({0.5, 0.5, 0.5})));
  ASSERT_EQ(read(fileOf(8, texture + material, kMaterials)), 0);
  // The appearance is found as "oak", without the prefix before the colon.
  const std::string surface = block(0x2030, std::string("\x01lib:oak\0", 9));
  ASSERT_EQ(read(fileOf(8, block(0x40, block(0x42, surface + block(0x43, kVertices))))), 0);
  const dappAppearance* appearance = dappFileFindAppearance(file->appearances, "oak");
  ASSERT_EQ(group()->appearance, appearance);
  EXPECT_EQ(appearance->material->opacity, 0.5f);
  EXPECT_STREQ(appearance->diffuseTexture->name, "w.png");
}

TEST_F(Biz, Shapes) {
  const std::string quads = block(0x4D, bytes<uint8_t>({4}) + bytes<uint32_t>({0, 1, 2, 3}));
  // There are four vertices, 0 to 3, so index 4 leads nowhere. This triangle must be left out
  // while the two of the quad remain.
  const std::string outside = block(0x47, bytes<uint32_t>({0, 1, 4}));
  const auto object = [](const std::string& shape) { return block(0x40, block(0x42, shape)); };
  // Minor version 9 lets the reader pass over this block and still read the polygon behind it; in
  // version 8 the same block makes the file fail.
  const std::string later = block(0x4F, "new");
  const struct {
    const char* name;
    std::string content;
    int result;
    uint32_t triangles;
  } cases[] = {
      {"polygon", fileOf(8, object(block(0x43, kVertices))), 0, 2},
      {"strip", fileOf(8, object(block(0x44, kVertices))), 0, 2},
      {"polygons of a mesh", fileOf(8, object(block(0x46, kVertices + quads))), 0, 2},
      {"an index that leads nowhere", fileOf(8, object(block(0x46, kVertices + quads + outside))),
       0, 2},
      {"an unknown block in a newer file", fileOf(9, object(later + block(0x43, kVertices))), 0, 2},
      {"an unknown block", fileOf(8, object(later + block(0x43, kVertices))), -1, 0},
      {"a material in a shape", fileOf(5, block(0x20, "")), -1, 0},
      {"levels beside groups", fileOf(8, block(0x40, block(0x42, "") + block(0x41, ""))), -1, 0},
      {"a block larger than its parent", fileOf(8, block(0x40, std::string("\x42\0\x09", 3))), -1,
       0},
      {"no end", block(0x3, "").insert(0, "KVR-BIZ2"), -1, 0},
      {"another file", "KVR-OL08", -1, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // This has to be an assertion that ends the test, because group() would follow a null shape
    // after a failed read.
    ASSERT_EQ(read(c.content), c.result);
    if (c.result == 0) {
      EXPECT_EQ(group()->triangleCount, c.triangles);
    } else {
      EXPECT_FALSE(node->shape);
    }
  }
}

TEST_F(Biz, EachDamageHasItsNumber) {
  // These are 13 bytes: three indices of 4 bytes and one byte that belongs to none.
  const std::string odd = bytes<uint32_t>({0, 1, 2}) + "+";
  const struct {
    const char* name;
    std::string shape;
    int32_t error;
  } cases[] = {
      {"a polygon with two lists", block(0x43, kVertices + kVertices), 11034},
      {"a strip with two lists", block(0x44, kVertices + kVertices), 11035},
      {"a polystrip with two lists", block(0x45, kVertices + kVertices), 11036},
      {"a polygon without vertices", block(0x43, ""), 11007},
      {"triangles and a byte", block(0x46, kVertices + block(0x47, odd)), 11009},
      {"polygons without corners", block(0x46, kVertices + block(0x4D, std::string(5, '\0'))),
       11009},
      {"a strip and a byte", block(0x46, kVertices + block(0x4E, "\x03" + odd)), 11010},
      {"lines of something else", block(0x4A, block(0x47, "")), 11037},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(read(fileOf(8, block(0x40, block(0x42, c.shape)))), -1);
    EXPECT_EQ(dpgErrorGetLastCode(), c.error);
  }
}

TEST_F(Biz, DamagedFilesAreReadOrRefused) {
  const std::string strip = block(0x4E, bytes<uint8_t>({3}) + bytes<uint32_t>({0, 1, 3, 2}));
  const std::string level =
      block(0x2046, bytes<float>({0, -1})) +
      block(0x42, block(0x2030, std::string("\x01lib:x\0", 7)) + block(0x46, kVertices + strip) +
                      block(0x4A, kVertices));
  const std::string whole = fileOf(8, block(0x40, block(0x41, level)));
  // The undamaged file has to be readable, or the rounds below would prove little.
  ASSERT_EQ(read(whole), 0);
  std::mt19937 random(7);
  // The levels are global, so they are put back at the end. The loop has no ASSERT that could
  // leave the test before that.
  const int32_t errors = dpgMessage.errorLevel, warnings = dpgMessage.warningLevel;
  dpgMessage.errorLevel = dpgMessage.warningLevel = 0;
  for (int round = 0; round < 2000; round++) {
    std::string damaged = whole;
    // Counts down to 0 inclusive, so 1 to 3 bytes are overwritten.
    for (int i = random() % 3; i >= 0; i--) {
      // Spares the 8 bytes of the signature, so that the damage reaches the reading of blocks.
      damaged[8 + random() % (damaged.size() - 8)] = static_cast<char>(random());
    }
    if (round % 4 == 0) damaged.resize(random() % damaged.size());
    const bool good = read(damaged) == 0;
    // Damage may go unnoticed, so either result is right, but success and the presence of a shape
    // must agree.
    EXPECT_EQ(good, node->shape != nullptr);
  }
  dpgMessage.errorLevel = errors;
  dpgMessage.warningLevel = warnings;
}

}  // namespace
