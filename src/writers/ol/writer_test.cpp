/*
 * Builds a small square in memory, writes it with the `dvfOlWrite...` functions and checks the
 * resulting `square.ol` as text, as raw bytes or by reading its records back. The fixture makes a
 * fresh node for each test, and tests choose the form of the file through `file.outputFlags` and
 * `file.optionFlags` before they write. For the round trip, `furnish` enriches the square, then
 * `copyRecord` and `copyAs` call each other to walk nested records from an `ol::Input` to an
 * `ol::Output`. Repeated writes in a test go to the same file name, so its content must be fetched
 * with `written` before the next write.
 */
#include "writers/ol/writer.h"

#include <gtest/gtest.h>

#include "foundation/dfu/file.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/value.h"
#include "geometry/dgl/edge_style.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/strip.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "platform/plat/test_folder.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/feature.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/test_bare_file.h"
#include "writers/ol/records/datums.h"
#include "writers/ol/records/input.h"
#include "writers/ol/records/markup.h"
#include "writers/ol/records/mesh.h"
#include "writers/ol/records/output.h"
#include "writers/ol/records/tables.h"
#include "writers/ol/records/topology.h"
#include "writers/test_bytes.h"

namespace {

// A node with one red face: a unit square made of two triangles that face up.
struct OlTest : testing::Test, dvfTestBareFile {
  OlTest() {
    node = dvfAssemblyCreate();
    dvfAssemblySetName(node, "square");
    // The writer puts its own extension in place of the question marks, which is why `written`
    // looks for `square.ol`.
    dvfAssemblySetShapeFileName(node, "square.???");

    dvfShape* shape = dvfAssemblyCreateShape(node);
    const float colour[3] = {1, 0, 0};
    red = dappFileGetColourAppearance(file.appearances, colour);
    dotLodSet* set = dotLodSetCreate();
    dotOctreeAddLodSet(shape->octree, set);
    // The range 0 to -1 without a centre appears in the expected text as `switchIn { 0 }` and
    // `switchOut { -1 }`.
    group = dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, -1, nullptr), red, DOT_VERTEX_NORMAL);
    const float up[3] = {0, 0, 1};
    const float corners[4][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    dotVertex* v[4];
    for (int i = 0; i < 4; i++) {
      v[i] = dotOctreeInsertVertex(shape->octree, DOT_VERTEX_NORMAL, corners[i], up, nullptr,
                                   nullptr, nullptr);
    }
    // The expected text of the `Ascii` test depends on the order of these two calls. The triangle
    // added last is written first, and vertices are numbered by first use: v[0], v[2], v[3] become
    // 0, 1, 2, then v[0], v[1], v[2] become 0, 3, 1.
    dotGroupAddTriangle(shape->octree, group, v[0], v[1], v[2]);
    dotGroupAddTriangle(shape->octree, group, v[0], v[2], v[3]);

    dglFace* face = dglFaceCreate();
    face->appearance = red;
    // The face and the octree refer to the same set, so triangles added to `group` are the ones
    // written in the face's `polyform`.
    dglFaceSetTessellation(face, set);
    // This becomes the attribute `!ksFId` in section 0; the face in section 1 refers to it by
    // index, through `attributeUse`.
    dpgAttrListSetFId(&face->attributes, "12");
    dvfBody* body = dvfShapeFindBody(shape, DVF_BODY_SOLID, 0, nullptr);
    // Tests reach this container again as `node->shape->bodies->lods->containers`, which works
    // because the shape has just this one body, with one level and one container.
    dvfContainerAddFace(dvfBodyLodGetContainer(dvfBodyGetLod(body, 0), 0), face);
  }
  ~OlTest() override { dvfAssemblyDelete(node); }
  std::string written() { return folder.read("square.ol"); }

  dvfAssembly* node;
  dappAppearance* red;
  // Kept so that tests can change the triangles, or borrow their corners, after the fixture is
  // built.
  dotGroup* group;
};

TEST_F(OlTest, Ascii) {
  file.outputFlags = DVF_OUTPUT_ASCII_OL;
  ASSERT_EQ(dvfOlWriteV8(&file, node), 0);
  // The whole text is compared, so spacing and the order of records count too, including the space
  // after `KVR-OL08A`. In this form the header gives -1 instead of offsets. Its third entry, also
  // numbered -1, has no section of its own.
  EXPECT_EQ(written(), R"ol(KVR-OL08A 
 header {
  sectionCount { 3 }
  section { 0, -1 }
  section { 1, -1 }
  section { -1, -1 }
  version {
    flags { 3 }
    majorVersion { 8 }
    minorVersion { 2 }
  }
 }
 section {
  sectionNumber { 0 }
  material (0) {
    ambientColor { 1, 0, 0 }
    diffuseColor { 0.85, 0, 0 }
    specularColor { 0.8, 0.8, 0.8 }
    specularPower { 32 }
    emissiveColor { 0, 0, 0 }
    opacity { 1 }
  }
  appearance (0) {
    name { "Cff0000" }
    material { 0 }
    diffuseTexture { -1 }
    diffuseModulate { 1 }
    opacityTexture { -1 }
    environmentTexture { -1 }
    bumpTexture { -1 }
  }
  attribute (0) {
    name { "!ksFId" }
    valueCount { 1 }
    value (0) { "12" }
  }
  body {
    bodyType { 1 }
    boundingBox { 0, 0, 0, 1, 1, 0 }
    matrixSet { 0 }
    regionCount { 1 }
    region { 0 }
  }
 }
 section {
  sectionNumber { 1 }
  region (0) {
    shell {
      wireframeCount { 0 }
      face {
        appearance { 0 }
        surface { -1 }
        surfaceSense { 0 }
        loopCount { 0 }
        attributeUse {
          attribute { 0 }
          valueCount { 1 }
          value (0) { 0 }
        }
        polyform {
          vertexType { 1 }
          vertexCount { 4 }
          vertex (0) { 0, 0, 0, 0, 0, 1 }
          vertex (1) { 1, 1, 0, 0, 0, 1 }
          vertex (2) { 0, 1, 0, 0, 0, 1 }
          vertex (3) { 1, 0, 0, 0, 0, 1 }
          lod {
            switchIn { 0 }
            switchOut { -1 }
            transition { 0 }
            referenceSet { 0 }
            mesh {
              decalOffset { 0 }
              appearance { 0 }
              appearanceLock { 0 }
              renderPlane { 0 }
              vertexType { 1 }
              triangle {
                0, 1, 2,
                0, 3, 1
              }
            }
          }
        }
      }
    }
  }
 }
)ol");
}

// Every section must begin at the offset in the header, be a complete gzip member and consist of
// complete records.
TEST_F(OlTest, BinarySections) {
  ASSERT_EQ(dvfOlWriteV9(&file, node), 0);
  const std::string bytes = written();
  ASSERT_EQ(bytes.substr(0, 10), "KVR-OL09BL");
  EXPECT_EQ(numberAt(bytes, 10), 1u);   // header
  // Here n is 2, the number of real sections. The content is a count of 4 bytes and three entries
  // of 8 bytes, the last of which closes the list: 4 + 24 = 28. It therefore runs from byte 18 to
  // byte 46, where the version record begins.
  EXPECT_EQ(numberAt(bytes, 14), 28u);  // 8 n + 12
  ASSERT_EQ(numberAt(bytes, 18), 3u);
  EXPECT_EQ(numberAt(bytes, 38), 0x00FFFFFFu);
  // The closing entry holds the length of the file. This lets the end of any section be read as
  // the offset in the next entry.
  EXPECT_EQ(numberAt(bytes, 42), bytes.size());
  EXPECT_EQ(numberAt(bytes, 46), 0x010000D4u);  // version
  for (uint32_t section = 0; section < 2; section++) {
    EXPECT_EQ(numberAt(bytes, 22 + 8 * section), 0x01000000 + section);
    const uint32_t begin = numberAt(bytes, 26 + 8 * section);
    // This is the offset in the following entry, 8 bytes after `begin`. For section 1 it is the
    // number at byte 42, which is the file's length.
    const uint32_t end = numberAt(bytes, 34 + 8 * section);
    const std::string content = inflated(std::string_view(bytes).substr(begin, end - begin));
    // The loop below follows sizes found in `content`, so the test stops here if an earlier check
    // has failed, including one made while inflating.
    ASSERT_FALSE(HasFailure());

    EXPECT_EQ(numberAt(content, 0), ol::word(ol::Tag::section));
    // The first 8 bytes of a record are its word and its size, so the section's number is the
    // first item of its content.
    EXPECT_EQ(numberAt(content, 8), section);
    int depth = 0;
    size_t at = 0;
    while (at < content.size()) {
      const uint32_t word = numberAt(content, at);
      // The top byte of a word tells how many levels the record opens, and a word of 0 closes one.
      // A balanced section therefore ends at depth 0.
      depth += word == 0 ? -1 : word >> 24;
      // The size excludes the word and the size field themselves, hence the 8. Closing records
      // have a size field as well.
      at += 8 + numberAt(content, at + 4);
    }
    EXPECT_EQ(at, content.size());
    EXPECT_EQ(depth, 0);
  }
}

// ---- Reading back

void copyRecord(ol::Input* input, ol::Output* output);

// Copies a record and all nested records.
template <class Record>
void copyAs(ol::Input* input, ol::Output* output) {
  Record record;
  // Some record types serve several tags, as `MassPropertyRecord` does for two and `IndicesRecord`
  // for the default case. Their tag must be set before reading; the others have a constant one.
  if constexpr (!std::is_const_v<decltype(record.tag)>) record.tag = input->tag();
  EXPECT_TRUE(input->read(&record)) << name(record.tag);
  open(output, record);
  // The loop also consumes the end mark of this container. A nested container consumes its own in
  // the recursive call, so an end seen here belongs to this record.
  if (isContainer(record.tag)) {
    while (input->next() != ol::Tag::end) copyRecord(input, output);
  }
  close(output);
}

// Expects that `next` has already moved the input to the record to copy, since the choice rests on
// the current tag. The end mark must not be passed in; `copyAs` stops at it.
void copyRecord(ol::Input* input, ol::Output* output) {
  using ol::Tag;
  switch (input->tag()) {
    case Tag::section:
      return copyAs<ol::SectionRecord>(input, output);
    case Tag::copyright:
      return copyAs<ol::CopyrightRecord>(input, output);
    case Tag::material:
      return copyAs<ol::MaterialRecord>(input, output);
    case Tag::texture:
      return copyAs<ol::TextureRecord>(input, output);
    case Tag::appearance:
      return copyAs<ol::AppearanceRecord>(input, output);
    case Tag::edgelinestyle:
      // One tag has two layouts: directly in a section it is the definition of a style, elsewhere
      // the use of one. The new record is not open yet at this point, so the last open one is its
      // parent.
      return output->open.back() == Tag::section ? copyAs<ol::LineStyleRecord>(input, output)
                                                 : copyAs<ol::LineStyleUseRecord>(input, output);
    case Tag::attribute:
      return copyAs<ol::AttributeRecord>(input, output);
    case Tag::attributeRule:
      return copyAs<ol::AttributeRuleRecord>(input, output);
    case Tag::attributeVisibility:
      return copyAs<ol::AttributeVisibilityRecord>(input, output);
    case Tag::attributeUse:
      return copyAs<ol::AttributeUseRecord>(input, output);
    case Tag::massProperty:
    case Tag::massPropertyDouble:
      return copyAs<ol::MassPropertyRecord>(input, output);
    case Tag::shapeTolerances:
      return copyAs<ol::TolerancesRecord>(input, output);
    case Tag::feature:
      return copyAs<ol::FeatureRecord>(input, output);
    case Tag::body:
      return copyAs<ol::BodyRecord>(input, output);
    case Tag::region:
      return copyAs<ol::RegionRecord>(input, output);
    case Tag::shell:
      return copyAs<ol::ShellRecord>(input, output);
    case Tag::face:
      return copyAs<ol::FaceRecord>(input, output);
    case Tag::edgeList:
      return copyAs<ol::EdgeListRecord>(input, output);
    case Tag::edge:
      return copyAs<ol::EdgeRecord>(input, output);
    case Tag::datumPointDouble:
      return copyAs<ol::DatumPointRecord>(input, output);
    case Tag::datumAxisDouble:
      return copyAs<ol::DatumAxisRecord>(input, output);
    case Tag::datumCsysDouble:
      return copyAs<ol::DatumCsysRecord>(input, output);
    case Tag::tolerance:
      return copyAs<ol::AnnotationRecord>(input, output);
    case Tag::markupText:
      return copyAs<ol::MarkupTextRecord>(input, output);
    case Tag::property:
      return copyAs<ol::PropertyRecord>(input, output);
    case Tag::reference:
      return copyAs<ol::ReferenceRecord>(input, output);
    case Tag::leaderLine:
      return copyAs<ol::LeaderLineRecord>(input, output);
    case Tag::vertexAttribute:
      return copyAs<ol::VertexAttributeRecord>(input, output);
    case Tag::polyform:
      return copyAs<ol::PolyformRecord>(input, output);
    case Tag::lod:
      return copyAs<ol::LodRecord>(input, output);
    case Tag::mesh:
      return copyAs<ol::MeshRecord>(input, output);
    default:
      // Tags without a case are taken for plain lists of indices. A new kind of record with
      // another layout needs its own case above.
      return copyAs<ol::IndicesRecord>(input, output);
  }
}

void furnishFeatures(dvfShape* shape) {
  for (const char* id : {"F1", "F2"}) {
    dvfFeature* feature = dvfFeatureCreate();
    dvfFeatureSetId(feature, id);
    dvfFeatureSetName(feature, "B\u00d6DEN");
    dpgAttrListSetName(&feature->attributes, id);
    // The shape has no features in the first pass, so F1 goes to the top level. F2 then becomes
    // its child, which gives a nested feature record.
    if (shape->features) {
      dvfFeatureAddChild(shape->features, feature);
    } else {
      dvfContainerAddFeature(shape, feature);
    }
  }
}

void furnishDatums(dvfContainer* container, dappAppearance* red, dglEdgeLineStyle* style) {
  // 0.1 has no exact binary form, so a detour through single precision would change it and the
  // comparison would notice.
  const double point[3] = {0.1, 2, 3}, x[3] = {1, 0, 0}, z[3] = {0, 0, 1};
  dvfPoint* datum = dvfPointCreate(point);
  datum->appearance = red;
  dvfContainerAddPoint(container, datum);
  dvfDatumAxis* axis = dvfDatumAxisCreate(point, z, true);
  dvfDatumAxisSetStyle(axis, style);
  dpgAttrListSetName(&axis->attributes, "A_1");
  dvfContainerAddDatumAxis(container, axis);
  dvfContainerAddDatumCsys(container, dvfDatumCsysCreate(point, x, nullptr, z, false));
}

void furnishAnnotations(dvfShape* shape, dvfContainer* container, dappAppearance* red) {
  const double points[2][3] = {{0, 0, 0}, {1, 2, 0.5}};
  dvfMarkup* frame = dvfAnnotationCreate();
  frame->kind |= DVF_MARKUP_TOLERANCE;
  dvfAnnotationSetName(frame, "%[0.1%]");
  dvfMarkupAddLeader(frame, 1, 0, red, 2, points);
  dvfMarkup* note = dvfMarkupCreatePlanar(shape);
  dvfMarkupText* text = dvfMarkupTextCreate();
  // The line break must survive inside a quoted string of the text form.
  dvfMarkupTextSetString(text, "two\nlines");
  dvfMarkupAddText(note, text);
  dvfAnnotationAddReference(note, "/40/7", "F1", false);
  dpgValueListSet(&note->properties, "a", dpgValueCreateString("b"));
  // With all 16 bits set, this is 65535 or -1 depending on whether the sign is respected, so the
  // binary and the text form must agree on that.
  dpgValueListSet(&note->properties, "c", dpgValueCreateShort(0xFFFF));
  dpgValueListSet(&note->properties, "d", dpgValueCreateDouble(0.1));
  dpgValueListSet(&note->properties, "e", dpgValueCreateBoolean(true));
  for (dvfMarkup* markup : {frame, note}) dvfContainerAddAnnotation(container, markup);
}

// Adds something for each kind of record to the square.
void furnish(dvfFile* file, dvfAssembly* node, dappAppearance* red, dotGroup* group) {
  dvfShape* shape = node->shape;
  dvfCopyright* notice = dvfCopyrightCreate();
  // The quotation marks have to be escaped in the text form and restored on reading.
  dvfCopyrightSetText(notice, "(c) \"us\"");
  dvfShapeAddCopyright(shape, notice);

  dappTexture* texture = dappTextureCreate();
  dappTextureSetName(texture, "wood");
  texture->matrix[12] = 0.5;
  dappFileAppendTexture(file->appearances, texture);
  red->bumpTexture = texture;

  // This texture keeps its defaults and gets no name, in contrast to the one above with a name and
  // a changed matrix.
  dappTexture* plain = dappTextureCreate();
  dappFileAppendTexture(file->appearances, plain);
  red->diffuseTexture = plain;

  dvfBody* body = shape->bodies;
  body->transform[13] = -2;
  for (const char* layer : {"SEEN", "HIDDEN"}) {
    // Both layers go under one key, so the body has an attribute with two values.
    dpgAttrListAddValue(&body->attributes, dpgLayerKey, dpgStringShare(layer));
  }
  // Only one of the body's two layers is a name to skip, so the file holds both a listed and an
  // unlisted layer.
  dvfFileSetSkipName(file, "HIDDEN", false);
  file->layerRule = 2;

  const float pattern[] = {1, 0.5};
  dglEdgeLineStyle* style = dglEdgeLineStyleCreate(dglEDGELINESTYLE_CUSTOM, pattern, 2);
  dglEdgeLineStyleSetThickness(style, 0.25);
  dglEdgeLineStyleSetEndStyle(style, 3);
  dglEdgeLineStyleListAppend(file->edgeStyles, style);

  dotLodSet* set = dotLodSetCreate();
  dotOctreeAddLodSet(shape->octree, set);
  const float centre[3] = {1, 2, 3};
  // Unlike the square's own level, this one has a finite range, 0 to 10, and a centre.
  dotGroup* lines = dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, 10, centre), red, 0);
  // Borrows the corners of a triangle in `group`, so the group must still have triangles when
  // `furnish` is called.
  dotVertex* const* corners = group->triangles->corners;
  dotGroupAddLine(shape->octree, lines, corners[0], corners[1]);
  dotGroupAddPoint(shape->octree, lines, corners[2]);
  // The curve has no geometry of its own; its shape comes solely from the tessellation set on the
  // next line.
  dglMSCurve* edge = dglMSCurveCreate(nullptr);
  dvfMSCurveSetTessellation(edge, set);
  dvfCurveArray* array = dvfCurveArrayCreate();
  dvfCurveArrayAdd(array, edge);
  dvfCurveArraySetStyle(array, style);
  dvfContainerAddCurveArray(body->lods->containers, array);

  furnishFeatures(shape);
  furnishDatums(body->lods->containers, red, style);
  furnishAnnotations(shape, body->lods->containers, red);

  shape->massProperties.area = 1.5;
  shape->massProperties.centre[0] = 0.1;  // the value would change in single precision
  // Marks just the area and the centre as valid, so the other mass properties stay unset.
  shape->massProperties.valid = DVF_MASS_AREA | DVF_MASS_CENTRE;
  dvfAssemblyDetailsMake(node)->maxChordHeight = 0.1;
}

// Reading must recover everything: copies of the binary and of the text form must equal the binary
// form.
TEST_F(OlTest, RecordsReadBack) {
  dglEdgeLineStyleList* styles = file.edgeStyles = dglEdgeLineStyleListCreate();
  furnish(&file, node, red, group);
  file.optionFlags = DVF_OPTION_DOUBLE_PRECISION;
  // The list needs a single element type; the unary plus turns the flag into a plain integer to
  // match `0u`.
  for (const uint32_t ascii : {0u, +DVF_OUTPUT_ASCII_OL}) {
    SCOPED_TRACE(ascii ? "text" : "binary");
    file.outputFlags = DVF_OUTPUT_MASS_PROPS;
    ASSERT_EQ(dvfOlWriteV9(&file, node), 0);
    // Kept in memory because the next write replaces the file. It is the reference for both
    // passes: in the first the binary form is written again, in the second the text form.
    const std::string binary = written();
    file.outputFlags |= ascii;
    ASSERT_EQ(dvfOlWriteV9(&file, node), 0);

    dfuFile* stream = dfuFileOpenRead((folder.path + "square.ol").c_str(), nullptr, 0);
    // Skips the signature to reach the header record. Both forms begin with 10 characters, and the
    // text form adds a line break, which makes 11.
    ASSERT_EQ(dfuFileSeek(stream, ascii ? 11 : 10, SEEK_SET), 0);
    ol::Input input(stream, ascii != 0, 9);
    ASSERT_EQ(input.next(), ol::Tag::header);
    ol::HeaderRecord header;
    ASSERT_TRUE(input.read(&header));
    ASSERT_EQ(header.sections.size(), 6u);
    ASSERT_EQ(input.next(), ol::Tag::version);
    ol::VersionRecord version;
    ASSERT_TRUE(input.read(&version));
    EXPECT_EQ(version.majorVersion, 9);
    EXPECT_EQ(input.next(), ol::Tag::end);
    // In the text form the version stands inside the braces of the header, so a second end closes
    // the header. In the binary form the header's word is 1, with a top byte of 0, and opens no
    // level.
    if (ascii) { EXPECT_EQ(input.next(), ol::Tag::end); }

    for (int section = 0; section < 2; section++) {
      SCOPED_TRACE(section);
      const uint32_t begin = numberAt(binary, 26 + 8 * section);
      const uint32_t end = numberAt(binary, 34 + 8 * section);
      // Each binary section is compressed separately, so the stream is reopened on just its bytes.
      // In the text form the next section simply follows.
      if (!ascii) { ASSERT_EQ(dfuFileReadReopen(stream, 0, begin, end - begin), 0); }
      ol::Output output;
      output.file = dfuFileOpenWrite((folder.path + "copy").c_str(), 0);
      ASSERT_EQ(input.next(), ol::Tag::section);
      copyRecord(&input, &output);
      EXPECT_TRUE(input.good());
      // The copy must be closed before it is read back, so that its last bytes are in the file.
      EXPECT_EQ(dfuFileClose(output.file), 0);
      // The copy is written uncompressed, hence the comparison with the inflated section,
      // whichever form was read.
      EXPECT_EQ(folder.read("copy"), inflated(std::string_view(binary).substr(begin, end - begin)));
    }
    dfuFileClose(stream);
  }
  // The test made this list itself, so it detaches the list from the file before deleting it.
  file.edgeStyles = nullptr;
  dglEdgeLineStyleListDelete(styles);
}

TEST_F(OlTest, TwoTrianglesMakeAStrip) {
  file.outputFlags = DVF_OUTPUT_ASCII_OL;
  dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES);
  dotGroupOptimise(node->shape->octree, kLodEvery);
  // With the numbering of the `Ascii` test, the strip 3, 1, 0, 2 stands for the triangles 3, 1, 0
  // and 0, 1, 2, which share the edge between 0 and 1.
  ASSERT_EQ(dvfOlWriteV8(&file, node), 0);
  // The strip begins at the corner that only its first triangle has.
  EXPECT_NE(written().find("tristrip {\n                3, 1, 0, 2\n"), std::string::npos)
      << written();
}

TEST_F(OlTest, DatumsAsEachVersionKnowsThem) {
  file.outputFlags = DVF_OUTPUT_ASCII_OL;
  // Only the axis gets this colour, so finding it in the text shows that the axis was written.
  // Components are scaled by 255 and cut off, not rounded: 0.5 gives 127.5 and then 127.
  const float orange[3] = {1, 0.5, 0};
  const double origin[3] = {0, 0, 0}, z[3] = {0, 0, 1};
  dvfContainer* container = node->shape->bodies->lods->containers;
  dvfContainerAddPoint(container, dvfPointCreate(origin));
  dvfDatumAxis* axis = dvfDatumAxisCreate(origin, z, true);
  axis->appearance = dappFileGetColourAppearance(file.appearances, orange);
  dvfContainerAddDatumAxis(container, axis);
  const struct {
    int (*write)(dvfFile*, dvfAssembly*);
    std::string point;
    bool hasAxis;
  } cases[] = {{dvfOlWriteV7, "", false},
               {dvfOlWriteV7a, "geompoint {", true},
               {dvfOlWriteV8, "datumPoint {", true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.point);
    ASSERT_EQ(c.write(&file, node), 0);
    const std::string text = written();
    EXPECT_EQ(text.find("color { 255, 127, 0 }") != text.npos, c.hasAxis);
    for (const char* point : {"geompoint {", "datumPoint {"}) {
      // The comparison is by content, since `c.point` is a `std::string`. A version's own name for
      // a point must occur and the other must not; for `dvfOlWriteV7` both must be absent.
      EXPECT_EQ(text.find(point) != text.npos, point == c.point) << point;
    }
  }
}

TEST_F(OlTest, AnOldFileAfterANewOneHasTextsOfTheLanguage) {
  file.outputFlags = DVF_OUTPUT_ASCII_OL;
  dpgLanguageSet(DPG_LANGUAGE_GERMAN);
  dpgAttrListSetFId(&node->shape->bodies->lods->containers->faces->attributes, "Tür");
  // The newer version goes first on purpose: it writes the ü as the two UTF-8 bytes C3 BC. The
  // older one must then switch to the single byte FC instead of keeping the encoding of the
  // previous file.
  ASSERT_EQ(dvfOlWriteV8(&file, node), 0);
  EXPECT_NE(written().find("\"T\xC3\xBCr\""), std::string::npos) << written();
  ASSERT_EQ(dvfOlWriteV7(&file, node), 0);
  EXPECT_NE(written().find("\"T\xFCr\""), std::string::npos) << written();
  // The language is not tied to `file` or `node`, so it would otherwise carry over to later tests.
  dpgLanguageSet(DPG_LANGUAGE_DEFAULT);
}

TEST_F(OlTest, AFailureLeavesNoFile) {
  // Writing fails while this object exists, so it has to stay in scope during the call below.
  const FullDisk disk(100);
  EXPECT_EQ(dvfOlWriteV8(&file, node), -1);
  EXPECT_FALSE(folder.has("square.ol"));
  // The message must name the file and end with the system's reason for the failure.
  EXPECT_TRUE(std::string(dpgErrorGetLastText()).ends_with("square.ol]: File too large\n"));
}

}  // namespace
