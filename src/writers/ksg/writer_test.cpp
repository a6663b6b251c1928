#include "writers/ksg/writer.h"

#include <gtest/gtest.h>

#include "foundation/dpg/string_table.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "structure/dvf/shapes/curve_array.h"
#include "writers/test_bytes.h"
#include "writers/test_product.h"

namespace {

// A red triangle that belongs to a face of a solid.
struct Ksg : testing::Test, TestShape {
  Ksg() {
    file->context.bodyKind = DVF_BODY_SOLID;
    face = addRedTriangle();
  }

  std::string write() {
    EXPECT_EQ(dvfKsgShapeWrite(file.get(), node), 0);
    return file.read("out/frame.ksg");
  }

  dglFace* face;
};

TEST_F(Ksg, Text) {
  file->outputFlags |= DVF_OUTPUT_ASCII_OL;
  EXPECT_EQ(write(), R"(<KS_FILE type="KSG" version="0100">
<section_index>
  <internal_section type="4"/>
</section_index>
<section_tessellation>
  <appearance_table>
    <appearance base_color="1,0,0"/>
  </appearance_table>
  <vertex_pool vertex_count="3">
    <vertex_list vertex_count="3">
      <vertex point="0,0,0"/>
      <vertex point="1,0,0"/>
      <vertex point="0,2,0"/>
    </vertex_list>
  </vertex_pool>
  <body solid="true" single_sided="true">
    <mesh_group appearance_index="0">
      <tmesh>
        <triangle_list vertex_count="3">
          <vertex index="0"/>
          <vertex index="1"/>
          <vertex index="2"/>
        </triangle_list>
      </tmesh>
    </mesh_group>
  </body>
</section_tessellation>
</KS_FILE>
)");
}

TEST_F(Ksg, Binary) {
  for (const char* layer : {"10", "A"}) {
    dpgAttrListAddValue(&face->attributes, dpgLayerKey, dpgStringShare(layer));
  }
  dvfFileSetSkipName(file.get(), "A", false);
  const std::string bytes = write();
  ASSERT_EQ(bytes.substr(0, 10), "KS-KSG0100");
  EXPECT_EQ(numberAt(bytes, 10), 25u);
  EXPECT_EQ(numberAt(bytes, 21), bytes.size() - 25);
  EXPECT_EQ(hexOf(inflated(bytes.substr(25))),
            "0580"
            "2080"
            "21120c010000803f0000000000000000"  // a base colour
            "0000"
            "271202010141"  // the hidden layer "A"
            "2802010a"
            "290203020001"  // group of both layers
            "22123501"      // 53 bytes: a box and three plain vertices
            "000000000000000000000000"
            "0000803f0000004000000000"
            "03"
            "000000000000000000"
            "ffffff000000000000"
            "010000ffffff000000"
            "03"
            "249005"
            "3092020a0000"  // appearance 0, group of layers 0
            "3280"
            "42020401000000"
            "0000000000000000");
}

// Without a colour, the lines of a curve have the same appearance as the edges of faces, which are
// only written with the setting "outputWireframe".
TEST_F(Ksg, CurvesNeedNoColour) {
  const double start[3] = {}, along[3] = {1, 0, 0};
  dglMSCurve* curve = dglMSCurveCreate(dglCurveCreateLine(start, along));
  dglMSCurveBuildTessellation(node->shape->octree, nullptr, curve, file->limits);
  dvfCurveArray* array = dvfCurveArrayCreate();
  dvfCurveArrayAdd(array, curve);
  dvfContainerAddCurveArray(node->shape->bodies->lods->containers, array);
  file->outputFlags |= DVF_OUTPUT_ASCII_OL;
  EXPECT_NE(write().find("<lmesh>"), std::string::npos);
}

TEST_F(Ksg, AFullDiskFailsTheJob) {
  expectFailureOnAFullDisk(dvfKsgShapeWrite, "frame.ksg");
  EXPECT_EQ(dpgErrorGetLastCode(), 11164);  // the disk is full within the header
  const FullDisk disk(40);
  EXPECT_EQ(dvfKsgShapeWrite(file.get(), node), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 11205);
}

}  // namespace
