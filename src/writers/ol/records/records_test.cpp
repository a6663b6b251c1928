// Writes records and reads them back, in both forms of the file, complete and damaged.
#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstring>

#include "foundation/dpg/error.h"
#include "platform/plat/test_folder.h"
#include "writers/ol/records/geometry.h"
#include "writers/ol/records/input.h"
#include "writers/ol/records/markup.h"
#include "writers/ol/records/mesh.h"
#include "writers/ol/records/output.h"
#include "writers/ol/records/topology.h"

namespace ol {
namespace {

// Tests fill this by position, as in {false, 9, 4}, so the order of the fields matters. The same
// version and section must be used to write and to read a record, since both change its binary
// layout.
struct Form {
  bool text;
  int version = 9;
  int section = 3;
};

// Gives the tests two paths: written() and read() pair up for whole records, while open() is for
// handmade bytes and lets the caller drive the Input. Both ways go through real files in `folder`,
// "out" for writing and "in" for reading.
class OlRecords : public testing::Test {
 protected:
  // Returns the file's contents after writing one record. The writing functions return no result,
  // so closing the stream is the only check that the bytes were stored, and it has to come before
  // the file is read back.
  template <class Record>
  std::string written(const Record& record, const Form& form) {
    // Removed first, since on some disks overwriting a file takes long.
    std::filesystem::remove(folder.path + "out");
    Output output;
    output.file = dfuFileOpenWrite((folder.path + "out").c_str(), 0);
    output.text = form.text;
    output.version = form.version;
    output.section = form.section;
    // Must agree with the table in read(), where index 1 is "wheel" too. A binary record then
    // stores only the index of that text, while a text that isn't listed is stored in full.
    output.symbols = {{"wheel", 1}};
    write(&output, record);
    EXPECT_EQ(dfuFileClose(output.file), 0);
    return folder.read("out");
  }

  // Calls `use` with an Input for `bytes`.
  void open(const std::string& bytes, bool text, const std::function<void(Input& input)>& use) {
    // The Input starts with version 9 and without symbols. Tests that depend on a section or
    // another version set it at the start of `use`. The stream is closed as soon as `use` returns,
    // so the Input must not be kept.
    std::filesystem::remove(folder.path + "in");
    dfuFile* file = dfuFileOpenRead(folder.write("in", bytes).c_str(), nullptr, 0);
    // Has to happen before the Input reads its first number. read() doesn't do this, so
    // `byteOrder` has an effect only on tests that call open().
    dfuFileSetByteOrder(file, byteOrder);
    Input input(file, text, 9);
    use(input);
    dfuFileClose(file);
  }

  // Whether `bytes` contain a complete record.
  template <class Record>
  bool read(const std::string& bytes, const Form& form, Record* record) {
    std::filesystem::remove(folder.path + "in");
    dfuFile* file = dfuFileOpenRead(folder.write("in", bytes).c_str(), nullptr, 0);
    Input input(file, form.text, form.version);
    input.section = form.section;
    input.symbols = {"axle", "wheel"};
    // The order is fixed: next() moves to the record, read() takes its fields, and a container
    // must then end at once, because written() nests nothing in it. If one step fails, the later
    // ones are not tried and `record` may be partly filled.
    const bool found = input.next() == record->tag && input.read(record) &&
                       (!isContainer(record->tag) || input.next() == Tag::end);
    dfuFileClose(file);
    return found && input.good();
  }

  // A record that was read from one form must give the same result in the other form as the
  // original.
  template <class Record>
  void expectRoundTrip(const Record& record, int version, int section) {
    // Compares what is written instead of the fields, so records need no comparison operator, and
    // fields that a form or version doesn't store can't cause a difference. Values used here
    // should be exact as floats, such as 0.25 or 3.5, since sections 1 and 3 store four-byte
    // numbers in binary files.
    for (const bool text : {false, true}) {
      const Form form = {text, version, section};
      const Form other = {!text, version, section};
      Record copy;
      ASSERT_TRUE(read(written(record, form), form, &copy)) << written(record, form);
      EXPECT_EQ(written(copy, other), written(record, other));
    }
  }

  // Damages a valid record in three ways: the end of the file is missing, four bytes are
  // overwritten, or the fields are shortened while the rest of the record stays consistent. The
  // last two apply only to the binary form, as they rely on byte positions.
  template <class Record>
  void expectDamageIsSeen(const Record& record, const Form& form) {
    const std::string whole = written(record, form);
    Record copy;
    // Starts with two bytes, since a stream can't be opened with fewer. The last character of a
    // text is a line break.
    for (size_t size = 2; size + 2 < whole.size(); size++) {
      EXPECT_FALSE(read(whole.substr(0, size), form, &copy)) << size << " bytes";
    }
    if (form.text) return;
    // Any four bytes may be a count. The size in the record is adjusted so that it fits after a
    // cut.
    for (const uint32_t count : {0x7FFFFFFFu, 0x80000000u, 0xFFFFFFFFu, 0x10000u}) {
      // Starts behind the code and the size. Goes on byte by byte, because one-byte fields can
      // leave a count at an offset that isn't a multiple of four.
      for (size_t at = 8; at + 4 <= whole.size(); at++) {
        std::string swollen = whole;
        memcpy(&swollen[at], &count, 4);
        // The result is ignored on purpose. The bytes may belong to a coordinate, for which the
        // new value is valid. What counts is that reading returns at all, even if a count claims
        // billions of elements.
        read(swollen, form, &copy);
      }
    }
    uint32_t fields;
    memcpy(&fields, &whole[4], 4);
    for (uint32_t size = 0; size < fields; size++) {
      std::string cut = whole;
      // Removes only the tail of the fields, so the end mark of a container stays in place. For an
      // edge with 12 bytes of fields and size 5, bytes 13 to 19 of the record go, and the size
      // word becomes 5.
      cut.erase(8 + size, fields - size);
      memcpy(&cut[4], &size, 4);
      EXPECT_FALSE(read(cut, form, &copy)) << size << " bytes of fields";
    }
  }

  TestFolder folder;
  uint32_t byteOrder = 0;
};

// Copies the words in the byte order of the machine, so the tests expect a little-endian one. The
// length is passed along because the bytes contain zeros.
std::string bytesOf(const std::vector<uint32_t>& words) {
  return {reinterpret_cast<const char*>(words.data()), 4 * words.size()};
}
uint32_t bits(float number) { return std::bit_cast<uint32_t>(number); }

// Half a cylinder as a NURB surface, with a plane as its second form.
SurfaceRecord nurbSurface() {
  // The counts have to fit together: 3 points of order 3 need 6 knots in u, 2 points of order 2
  // need 4 in v, and there are 3 * 2 points of 4 numbers. The middle points have weight 0 and act
  // as directions. Halfway along u the weights add up to 0.25 + 0.25 = 0.5 and y is 0.5 * 1, so
  // the surface point has y = 0.5 / 0.5 = 1, which is on the circle.
  SurfaceRecord surface;
  surface.primary.type = SurfaceForm::NURB;
  surface.primary.flags = SurfaceForm::RANGE_V;
  surface.primary.rangeV = {0.25, 0.75};
  surface.primary.nurb = {.rational = 1,
                          .orderU = 3,
                          .knotsU = {0, 0, 0, 1, 1, 1},
                          .orderV = 2,
                          .knotsV = {0, 0, 1, 1},
                          .countU = 3,
                          .countV = 2,
                          .points = {1,  0, 0, 1, 1,  0, 5, 1,  //
                                     0,  1, 0, 0, 0,  1, 0, 0,  //
                                     -1, 0, 0, 1, -1, 0, 5, 1}};
  surface.secondary.type = SurfaceForm::PLANE;
  surface.secondary.axisX = {1, 0, 0};
  surface.secondary.axisY = {0, 1, 0};
  surface.secondary.axisZ = {0, 0, 1};
  return surface;
}

LeaderLineRecord leaderLine() {
  LeaderLineRecord leader;
  leader.startArrowStyle = 7;
  leader.points = {0, 0, 0, 1, 2, 3.5};
  leader.flags = 0x1 | LeaderLineRecord::PATH | LeaderLineRecord::ID | LeaderLineRecord::ATTACHED |
                 LeaderLineRecord::ARROWS;
  // This text is in the table of symbols and the id below is not, so a binary record covers both
  // ways of storing a text. The quotes and the backslash in the id need escaping in the text form.
  leader.path.text = "wheel";
  leader.id.text = "a \"b\" \\";
  leader.attachPoint = {9, 8, 7};
  leader.attachAppearance = 4;
  leader.arrowMeshes = {0, -1};
  return leader;
}

TEST_F(OlRecords, TextForm) {
  EXPECT_EQ(written(nurbSurface(), {.text = true}), R"ol( surface {
  primary { nurb }
  surfaceFlag { 256 }
  rational { 1 }
  orderU { 3 }
  knotCountU { 6 }
  knotU (0) { 0 }
  knotU (1) { 0 }
  knotU (2) { 0 }
  knotU (3) { 1 }
  knotU (4) { 1 }
  knotU (5) { 1 }
  orderV { 2 }
  knotCountV { 4 }
  knotV (0) { 0 }
  knotV (1) { 0 }
  knotV (2) { 1 }
  knotV (3) { 1 }
  controlPointCountU { 3 }
  controlPointCountV { 2 }
  controlPoint { 1, 0, 0, 1 }
  controlPoint { 1, 0, 5, 1 }
  controlPoint { 0, 1, 0, 0 }
  controlPoint { 0, 1, 0, 0 }
  controlPoint { -1, 0, 0, 1 }
  controlPoint { -1, 0, 5, 1 }
  rangeV { 0.25, 0.75 }
  secondary { plane }
  surfaceFlag { 0 }
  point { 0, 0, 0 }
  axisX { 1, 0, 0 }
  axisY { 0, 1, 0 }
  axisZ { 0, 0, 1 }
 }
)ol");
  // The path appears in full although it is in the table of symbols, since only binary files store
  // indices.
  EXPECT_EQ(written(leaderLine(), {.text = true}), R"ol( leaderLine {
  startArrowStyle { 7 }
  endArrowStyle { 0 }
  weight { 1 }
  lineStyle { 1 }
  pointCount { 2 }
  point (0) { 0, 0, 0 }
  point (1) { 1, 2, 3.5 }
  flags { 79 }
  path { "wheel" }
  id { "a \"b\" \\" }
  point { 9, 8, 7 }
  appearance { 4 }
  meshIndex { 0, -1 }
 }
)ol");
}

// Sizes of the fields, as in the second word of a record, computed from the format.
TEST_F(OlRecords, BinarySizes) {
  // Leaves out the code and the size word. For a container, the result still includes the 8 bytes
  // of the end mark.
  const auto size = [](const std::string& bytes) { return bytes.size() - 8; };
  const int nurb = 6 + 4 + 4 * 3 * 2 + 2;  // doubles, with one range
  // 36 numbers of the NURB and 12 of the plane, its point and three axes, make 48. In section 3
  // they take 4 bytes each, 192 in all, and in section 4 they take 8. The other 31 bytes don't
  // depend on the section.
  EXPECT_EQ(size(written(nurbSurface(), {false, 9, 3})), (nurb + 12) * 4u + 25 + 3 + 3);
  EXPECT_EQ(size(written(nurbSurface(), {false, 9, 4})), (nurb + 12) * 8u + 25 + 3 + 3);
  const int end = 8;
  EXPECT_EQ(size(written(EdgeRecord(), {false, 9, 1})), 12u + end);
  EXPECT_EQ(size(written(EdgeRecord(), {false, 9, 4})), 20u + end);
  const int shared = 4, inlined = 4 + 8;  // path and id
  // Version 8 has only the two points and 8 bytes before them. Version 9 adds a byte of flags and
  // the fields they announce: 24 + 9 + 4 + 12 + 16 + 8 = 73 bytes.
  EXPECT_EQ(size(written(leaderLine(), {false, 8, 1})), 12 * 2 + 8u);
  EXPECT_EQ(size(written(leaderLine(), {false, 9, 1})), 12 * 2 + 9u + shared + inlined + 16 + 8);
}

TEST_F(OlRecords, RoundTrips) {
  for (const int section : {1, 3, 4}) {
    SCOPED_TRACE(section);
    expectRoundTrip(nurbSurface(), 9, section);
    expectRoundTrip(EdgeRecord{.curve = 5, .range = {-0.5, 2}}, 9, section);
  }
  for (const int version : {8, 9}) {
    SCOPED_TRACE(version);
    expectRoundTrip(leaderLine(), version, 1);
  }
  // Nearly every number is different, so that two swapped fields would show in the output. The
  // ranges and mappings left empty are those whose flags aren't set.
  for (uint8_t type = SurfaceForm::NONE; type <= SurfaceForm::TORUS; type++) {
    SCOPED_TRACE(int{type});
    SurfaceRecord surface;
    surface.primary = {.type = type,
                       .flags = SurfaceForm::OFFSET | SurfaceForm::RANGE_U | SurfaceForm::MAPPING_V,
                       .point = {1, 2, 3},
                       .axisX = {4, 5, 6},
                       .axisY = {7, 8, 9},
                       .axisZ = {10, 11, 12},
                       .scaleZ = {13, 14},
                       .minorAxisX = {15, 16, 17},
                       .minorAxisY = {18, 19, 20},
                       .minorAxisZ = {21, 22, 23},
                       .direction = {24, 25, 26},
                       .curves = {27, 28},
                       .nurb = {},
                       .offset = 29,
                       .rangeU = {30, 31},
                       .rangeV = {},
                       .mappingU = {},
                       .mappingV = {32, 33}};
    expectRoundTrip(surface, 9, 4);
  }
}

TEST_F(OlRecords, DamageIsSeen) {
  for (const bool text : {false, true}) {
    SCOPED_TRACE(text);
    expectDamageIsSeen(nurbSurface(), {text});
    expectDamageIsSeen(EdgeRecord(), {text});
    expectDamageIsSeen(leaderLine(), {text});
  }
}

TEST_F(OlRecords, TextThatMakesNoRecord) {
  const struct {
    const char* name;
    const char* text;
  } cases[] = {
      {"count beyond the file", "edgeList{appearance{0}edgeCount{2000000000}edge{1}}"},
      {"negative count", "edgeList{appearance{0}edgeCount{-1}}"},
      {"another field", "edgeList{appearance{0}loopCount{0}}"},
      {"a fraction", "edgeList{appearance{0.5}edgeCount{0}}"},
      {"too large a number", "edgeList{appearance{3e9}edgeCount{0}}"},
      {"too many numbers", "edgeList{appearance{0,1}edgeCount{0}}"},
  };
  for (const auto& c : cases) {
    EdgeListRecord list;
    EXPECT_FALSE(read(c.text, {.text = true}, &list)) << c.name;
  }
  EdgeListRecord list;
  // Shows what the reader tolerates: a negative number, a colon after a tag, a comment, and a
  // number in parentheses before a value.
  EXPECT_TRUE(read("edgeList{appearance{-3} edgeCount:{1} /* one */ edge (0) {5}}", {true}, &list));
  EXPECT_EQ(list.appearance, -3);
  EXPECT_EQ(list.edges, std::vector<int32_t>{5});
}

TEST_F(OlRecords, OthersAreSkipped) {
  const uint32_t leaf = 500, block = 600 | kContainerBit;
  const std::vector<uint32_t> edge = {word(Tag::edge), 12, 5, bits(-0.5f), bits(2)};
  // The first leaf has one field. The block has one too and contains an empty leaf and an empty
  // block, so the four zeros end the inner block and then the outer one. In the same way, the last
  // four zeros below end the polyform and then the edge.
  std::vector<uint32_t> words = {leaf, 4, 1, block, 4, 2, leaf, 0, block, 0, 0, 0, 0, 0};
  words.insert(words.end(), edge.begin(), edge.end());
  words.insert(words.end(), {word(Tag::polyform), 0, leaf, 0, 0, 0, 0, 0});
  const std::string text =
      "future (1) {1, {\"}\"}} sign edge {curve {5} curveRange {-0.5, 2} polyform {lod {}}}";
  for (const bool isText : {false, true}) {
    SCOPED_TRACE(isText);
    open(isText ? text : bytesOf(words), isText, [](Input& input) {
      ASSERT_EQ(input.next(), Tag::edge);
      EdgeRecord record;
      ASSERT_TRUE(input.read(&record));
      EXPECT_EQ(record.curve, 5);
      EXPECT_EQ(record.range, (std::array{-0.5, 2.0}));
      ASSERT_EQ(input.next(), Tag::polyform);
      input.skip();
      EXPECT_EQ(input.next(), Tag::end);
      EXPECT_TRUE(input.good());
    });
  }
}

TEST_F(OlRecords, BigEndianFiles) {
  std::string bytes =
      bytesOf({word(Tag::edge), 12, 5, bits(-0.5f), bits(2), word(Tag::triangle), 8, 7, 8, 0, 0});
  // Reversing groups of four is enough because these records consist of 32-bit values only. The
  // triangle has no count: its size of 8 bytes gives two indices.
  for (size_t i = 0; i < bytes.size(); i += 4) std::reverse(&bytes[i], &bytes[i] + 4);
  byteOrder = DFU_SWAP;
  open(bytes, false, [](Input& input) {
    EdgeRecord edge;
    IndicesRecord indices;
    ASSERT_TRUE(input.next() == Tag::edge && input.read(&edge));
    ASSERT_TRUE(input.next() == Tag::triangle && input.read(&indices));
    EXPECT_EQ(edge.curve, 5);
    EXPECT_EQ(edge.range, (std::array{-0.5, 2.0}));
    EXPECT_EQ(indices.indices, (std::vector<uint32_t>{7, 8}));
  });
}

// Version 8.0 stores the size of an edge with doubles although it contains floats. Later versions
// store the correct size.
TEST_F(OlRecords, EdgesOfVersion8_0) {
  for (const int minor : {0, 1}) {
    SCOPED_TRACE(minor);
    std::vector<uint32_t> words = {word(Tag::edge), 20, 5};
    const double range[] = {1, 2};
    // The size word says 20 in both cases. For version 8.0 only 12 bytes of fields follow, the
    // curve and two floats; for 8.1 it is the curve and two doubles.
    words.resize(minor == 0 ? 5 : 7);
    if (minor == 0) {
      words[3] = bits(1);
      words[4] = bits(2);
    } else {
      // The doubles start at byte 12, which isn't a multiple of 8, so they are copied instead of
      // being stored through a pointer.
      memcpy(&words[3], range, sizeof range);
    }
    words.insert(words.end(), {0, 0});
    open(bytesOf(words), false, [&](Input& input) {
      input.section = 1;
      input.majorVersion = 8;
      input.minorVersion = minor;
      EdgeRecord edge;
      ASSERT_TRUE(input.next() == Tag::edge && input.read(&edge));
      EXPECT_EQ(edge.range, (std::array{1.0, 2.0}));
      // Proves that the right number of bytes was consumed. Trusting the size of 20 in version 8.0
      // would swallow the 8 bytes of the end mark.
      EXPECT_TRUE(input.next() == Tag::end && input.good());
    });
  }
}

TEST_F(OlRecords, PackedNormals) {
  // With a lower half of 0 the upper half is an axis number, and 7, which is out of range, gives
  // the z axis. Otherwise both are angles: 0x4000 is 45 degrees from z and 0x8000 is 180 degrees
  // around it, so y and z are both the root of 0.5.
  const struct {
    uint32_t packed;
    float normal[3];
  } cases[] = {{0, {0, 0, 1}},
               {4u << 16, {0, -1, 0}},
               {7u << 16, {0, 0, 1}},
               {0x8000, {0, -1, 0}},
               {0x8000 | 0x4000u << 16, {1, 0, 0}},
               {0x4000 | 0x8000u << 16, {0, std::sqrt(0.5f), std::sqrt(0.5f)}}};
  std::string fields = "\5";  // normals and texture coordinates
  fields += bytesOf({std::size(cases)});
  for (const auto& c : cases) {
    // A vertex takes 6 words in the file, as its normal is a single one, but 8 floats in the
    // record: position, normal, then texture coordinates.
    fields += bytesOf({bits(1), bits(2), bits(3), c.packed, bits(4), bits(5)});
  }
  const auto size = static_cast<uint32_t>(fields.size());
  open(bytesOf({word(Tag::polyform), size}) + fields, false, [&](Input& input) {
    PolyformRecord record;
    ASSERT_TRUE(input.next() == Tag::polyform && input.read(&record));
    ASSERT_EQ(record.vertices.size(), 8 * std::size(cases));
    for (size_t i = 0; i < std::size(cases); i++) {
      const float* vertex = &record.vertices[8 * i];
      EXPECT_TRUE(vertex[0] == 1 && vertex[2] == 3 && vertex[6] == 4 && vertex[7] == 5);
      for (int axis = 0; axis < 3; axis++) {
        // The sines and cosines of the stored angles aren't exact; the cosine of 90 degrees, for
        // instance, is not quite 0.
        EXPECT_NEAR(vertex[3 + axis], cases[i].normal[axis], 1e-6) << i;
      }
    }
  });
}

TEST_F(OlRecords, FailuresNameTheirPlace) {
  const struct {
    std::string bytes;
    bool text;
    const char* message;
  } cases[] = {
      {bytesOf({word(Tag::edge), 4, 1}), false, "Unexpected tag 0x12 at point 8 of section 3"},
      {"edge {\n curve {1}\n range {0, 1}\n}", true,
       "Unexpected token \"range\" on line 3 of section 3"},
  };
  for (const auto& c : cases) {
    open(c.bytes, c.text, [&](Input& input) {
      input.section = 3;
      EdgeRecord edge;
      ASSERT_EQ(input.next(), Tag::edge);
      EXPECT_FALSE(input.read(&edge));
      // After a failed read() the input reports an end, so loops over nested records stop, and
      // good() stays false.
      EXPECT_EQ(input.next(), Tag::end);
      EXPECT_FALSE(input.good());
      EXPECT_STREQ(dpgErrorGetLastText(), (std::string(c.message) + "\n").c_str());
    });
  }
}

// This version doesn't know the second form of the surface.
TEST_F(OlRecords, OneUnsoundRecordCanBePassedOver) {
  // The size of 4 covers exactly the four bytes that follow, which lets the reader find the edge
  // without understanding them. In the text form the braces serve that purpose.
  std::string binary = bytesOf({word(Tag::surface), 4}) + "\xb\1\2\3";
  binary += bytesOf({word(Tag::edge), 12, 1, 0, 0, 0, 0});
  const char text[] = "surface {primary {helix} turns {4}} edge {curve {1} curveRange {0, 0}}";
  for (const bool isText : {false, true}) {
    SCOPED_TRACE(isText);
    open(isText ? text : binary, isText, [](Input& input) {
      SurfaceRecord surface;
      ASSERT_EQ(input.next(), Tag::surface);
      // Unlike read(), a failure here doesn't stop the input: the next record can still be read.
      EXPECT_FALSE(input.readIfSound(&surface));
      EdgeRecord edge;
      ASSERT_TRUE(input.next() == Tag::edge && input.read(&edge));
      EXPECT_EQ(edge.curve, 1);
    });
  }
}

TEST(OlTags, CodesOfTheFormat) {
  const struct {
    Tag tag;
    // The code of a container includes bit 24, so section is 2 plus 0x01000000. The gap at 179
    // checks that codes aren't simply consecutive.
    uint32_t word;
  } cases[] = {{Tag::section, 0x01000002}, {Tag::volumeSet, 176}, {Tag::weight, 177},
               {Tag::wireframeCount, 178}, {Tag::backward, 180},  {Tag::maximum, 232}};
  for (const auto& c : cases) {
    Tag tag = Tag::end;
    EXPECT_EQ(word(c.tag), c.word);
    EXPECT_TRUE(fromWord(c.word, &tag) && tag == c.tag) << name(c.tag);
  }
  Tag tag;
  // Besides unused codes, these are a container without its bit (2), volumeSet with a bit it
  // shouldn't have (0x010000B0) and section with the wrong high bit (0x02000002).
  for (const uint32_t none : {179u, 233u, 2u, 0x010000B0u, 0x02000002u, ~0u}) {
    EXPECT_FALSE(fromWord(none, &tag)) << none;
  }
}

}  // namespace
}  // namespace ol
