#include "readers/ol4/reader.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include "foundation/dpg/error.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/surface.h"
#include "mesh/dot/lod.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/test_file.h"
#include "writers/ol4/tokens.h"

namespace {

using namespace ol4;

template <class T>
void put(std::string* bytes, T value) {
  bytes->append(reinterpret_cast<const char*>(&value), sizeof value);
}
template <class... Values>
std::string record(uint8_t token, Values... values) {
  std::string bytes(1, static_cast<char>(token));
  (put(&bytes, values), ...);
  return bytes;
}

std::string compressed(const std::string& text) {
  std::string bytes(compressBound(text.size()), '\0');
  uLongf size = bytes.size();
  compress(reinterpret_cast<Bytef*>(bytes.data()), &size,
           reinterpret_cast<const Bytef*>(text.data()), text.size());
  return bytes.substr(0, size);
}

// Returns a part in millimetres with the layer "A" and a plane with the number 7.
std::string exactPart() {
  return record(MEASURE_UNIT, 2) + record(LAYER, 2, 'A', '\0') + record(FACE, 7) +
         record(PLANE, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 10.f, 0.f, 0.f) +
         std::string(record(0, -1, 0.f, 0.f, 30.f, 40.f)).substr(1) + record(END_PLANE) +
         record(END_FACE);
}

std::string triangles(int last) {
  return record(FACE, 7) + record(FACE_SET, 0) + record(LAYER_INDEX, 0) +
         record(VERTEX_ARRAY, 3, 10.f, 0.f, 0.f, 40.f, 0.f, 0.f, 10.f, 40.f, 0.f) +
         record(POLYGON_ARRAY, 1, 0, last, 1) + record(END_FACE_SET) + record(END_FACE);
}

struct Ol5 : testing::Test {
  bool read(const std::string& triangles) {
    const std::string first = compressed(exactPart()), second = compressed(triangles);
    std::string bytes = "\xFFZ";
    put(&bytes, 3);
    bytes += "5.0`12345678";
    constexpr int kStart = 18 + 12 + 24;
    const int middle = kStart + static_cast<int>(first.size());
    for (const int word :
         {1, 6, 0, 0, 0, kStart, middle, middle, middle + static_cast<int>(second.size())}) {
      put(&bytes, word);
    }
    bytes += first + second;
    file.write("old.ol", bytes);
    return dol5ShapeReadV5(file.get(), node, (file.folder + "/old.ol").c_str(), nullptr);
  }

  dvfTestFile file;
  dvfAssembly* node = file.addNode(file->rootLibrary, "part");
};

TEST_F(Ol5, AFaceStandsInBothParts) {
  file->outputFlags |= DVF_OUTPUT_ANALYTICAL;
  ASSERT_TRUE(read(triangles(2))) << dpgErrorGetLastText();
  const dglFace* face = node->shape->bodies->lods->containers->faces;
  ASSERT_FALSE(face->next);
  EXPECT_EQ(face->surface->type, DGL_SURFACE_PLANE);
  EXPECT_FALSE(dglSurfaceIsForward(face->surface));
  EXPECT_STREQ(dpgAttrListGetValue(&face->attributes, "Layer")->values[0], "A");
  float box[6];
  dotLodSetGetBox(face->tessellation, box);
  EXPECT_FLOAT_EQ(box[0], 0.01f);
  EXPECT_FLOAT_EQ(box[4], 0.04f);
}

TEST_F(Ol5, DamageLeavesNoShape) {
  EXPECT_FALSE(read(triangles(3)));
  EXPECT_TRUE(std::string(dpgErrorGetLastText())
                  .starts_with("Read failure at point 56 in section 0 of file [" + file.folder));
  EXPECT_FALSE(node->shape);
}

}  // namespace
