/*
 * Checks how shape files are recognised and loaded, with files that the library's own writers make
 * or whose bytes are put together here. A typical test changes one of the fixture's two parts,
 * writes it, loads it again with some options, and compares the result. dvfFileWriteAssemblyShapes
 * leaves the nodes without shapes, so what a test finds afterwards has come from the file. Loading
 * needs a node without a shape, which is why the loops delete the shape at the end of each round.
 * Options and layers are set in the shared file object, so a loop must either restore them or rely
 * on the order of its cases.
 */
#include "readers/load/load.h"

#include <gmock/gmock.h>

#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/string_table.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/surface.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "mesh/dot/walk.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/simplify.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/feature.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/shapes/texture_info.h"
#include "structure/dvf/test_file.h"
#include "writers/entries/entries.h"
#include "writers/viz2/writer.h"

using testing::ElementsAre;

namespace {

// For .ol files the letter after the version decides between text and binary: A is text, B is
// binary, and C makes the file unknown. The sign after KVR makes no difference, as the cases with
// version 7 and 6 show. The numbers of the kinds aren't always those of the versions: 08 gives 10
// and 09 gives 11.
TEST(dvfFileIdentifyShapeFile, GoesByTheFirstBytes) {
  const struct {
    std::string bytes;
    int kind;
    bool text;
  } cases[] = {
      {"KVR-OL09BL", 11, false},
      {"KVR+OL08A ", 10, true},
      {"KVR+OL07B", 7, false},
      {"KVR-OL07C", 0, false},
      {"KVR-OL06A", 6, true},
      {"KVR+OL06B", 0, false},
      {"KVR-PL01", 3, false},
      {"KVR-BIZ2", 2, false},
      {"\xFEZ", 5, false},
      {std::string("\xFE\0\3\0\0\0\1\0\6\0", 10), 0, false},
      {"\xFF\x01", 4, false},
      {"KS-KSG0199", 12, false},
      {"KS-KSG02", 14, false},
      {"<KS_FILE type=\"KSG\" version=\"01.02\">", 12, true},
      {"<KS_FILE version=\"02\" type=\"KSG\">", 14, true},
      {"<KS_FILE type=\"KSS\" version=\"01\">", 0, false},
      {"<KS_FILE type=\"KSG\">", 0, false},
      {"solid x", 0, false},
      {"ol", 0, false},
  };
  TestFolder folder;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.bytes);
    std::filesystem::remove(folder.path + "shape");
    dfuFile* stream = dfuFileOpenRead(folder.write("shape", c.bytes).c_str(), nullptr, 0);
    ASSERT_TRUE(stream);
    // Starts with the wrong answer, so the test also fails if the function leaves `text` alone.
    // Unknown formats must set it to false too.
    bool text = !c.text;
    EXPECT_EQ(dvfFileIdentifyShapeFile(stream, &text), c.kind);
    EXPECT_EQ(text, c.text);
    dfuFileClose(stream);
  }
}

// Two parts, each with a triangle that tells by its size which one it is.
struct LoadTest : testing::Test {
  LoadTest() {
    // The tables of functions have to be filled before a writer is taken from them below and
    // before anything is loaded.
    dvfWritersInit();
    dvfReadersInit();
    dvfFileAddShapeWriter(file.get(), dvfWriters.olV9);
    file->outputFlags |= DVF_OUTPUT_TESSELLATION;
    plate = file.addNode(file->top, "plate");
    bolt = file.addNode(plate, "bolt");
    // The triangle of plate shows up as "1 x 2" in boxes(), and that of bolt as "3 x 4".
    file.addTriangle(plate, 1, 2);
    file.addTriangle(bolt, 3, 4);
  }

  // Returns the width and depth of each face's mesh, in the order in which the shape holds the
  // faces, so tests can check the order too. `box` has the three minimums first and then the three
  // maximums. Only differences are used, so a part that was moved gives the same text.
  static std::vector<std::string> boxes(const dvfAssembly* node) {
    std::vector<std::string> boxes;
    dvfForEachContainer(node->shape, [&](const dvfContainer* container) {
      for (const dglFace* face = container->faces; face; face = face->next) {
        float box[6];
        dotLodSetGetBox(face->tessellation, box);
        std::ostringstream text;
        text << box[3] - box[0] << " x " << box[4] - box[1];
        boxes.push_back(text.str());
      }
    });
    return boxes;
  }

  dvfTestFile file;
  dvfAssembly* plate;
  dvfAssembly* bolt;
};

TEST_F(LoadTest, ShapesThatWereWrittenMerge) {
  // Moves bolt by 10 along x. Its size stays the same, so boxes() still recognises it after the
  // merge.
  bolt->transform[12] = 10;
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  ASSERT_FALSE(plate->shape || bolt->shape);
  plate->mergeChildren = 1;
  // Neither node has a shape at this point, so the merge has to fetch both from their files. The
  // faces of the child come before those that plate had itself.
  dvfAssemblyMergeChildShapes(file.get(), plate, 0);
  ASSERT_TRUE(plate->shape);
  EXPECT_THAT(boxes(plate), ElementsAre("3 x 4", "1 x 2"));
  EXPECT_FALSE(bolt->shape);
  EXPECT_EQ(file->optionFlags & DVF_OPTION_NODE_LAYERS, 0u);

  // What is written then replaces the first shape, during the job and after it.
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  ASSERT_FALSE(plate->shape);
  EXPECT_EQ(dvfAssemblyLoadShape(file.get(), plate, 0), 1);
  EXPECT_THAT(boxes(plate), ElementsAre("3 x 4", "1 x 2"));
  // Loading again needs an empty node. The next load happens after the outputs have been moved,
  // when the file no longer has its temporary name.
  dvfAssemblyDeleteShape(plate);
  std::string output;
  ASSERT_TRUE(dvfFileMoveOutputs(file.get(), &output));
  EXPECT_EQ(dvfAssemblyLoadShape(file.get(), plate, 0), 1);
  EXPECT_THAT(boxes(plate), ElementsAre("3 x 4", "1 x 2"));
}

// Counts everything that a shape contains.
std::map<std::string, int> countsOf(const dvfShape* shape) {
  std::map<std::string, int> counts;
  const auto count = [&](const char* kind, const auto* first) {
    // A kind whose list is empty gets no entry at all. So at() throws in the test below if the
    // sample has no annotations, and two maps are equal only if the same kinds are missing from
    // both.
    for (; first; first = first->next) counts[kind]++;
  };
  count("features", shape->features);
  dvfForEachContainer(shape, [&](const dvfContainer* container) {
    count("faces", container->faces);
    count("annotations", container->annotations);
    for (const dglFace* face = container->faces; face; face = face->next) {
      counts["surfaces"] += face->surface != nullptr;
      for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
        count("coedges", loop->edges);
        // Counts the uses of edges, not the edges: one that two faces share counts twice. A coedge
        // without an edge, as at a pole, adds 0, so the difference from "coedges" is the number of
        // poles.
        for (const dglEdge* e = loop->edges; e; e = e->next) counts["edges"] += e->edge != nullptr;
      }
    }
    for (const dglEdgeList* list = container->edgeLists; list; list = list->next) {
      counts["wires"] += list->count;
    }
  });
  counts["triangles"] = static_cast<int>(dotOctreeCountTriangles(shape->octree, 0));
  return counts;
}

// Adds a part of a ball from pole to pole; two of its four sides are points.
void addPartOfBall(dvfFile* file, dvfAssembly* node) {
  // The border is drawn in the parameter plane of the ball, as a rectangle of four straight lines.
  // Sides 0 and 2 run from pole to pole, with u = 0 and u = 3. Sides 1 and 3 keep v at an end of
  // its range while u changes, so in space each of them stays at one pole.
  constexpr double kOrigin[3] = {}, kX[3] = {1, 0, 0}, kZ[3] = {0, 0, 1};
  dglSurface* ball = dglSurfaceCreateSphere(kOrigin, kX, nullptr, kZ, 0.01);
  double u[] = {0, 3}, v[] = {ball->rangeV[0], ball->rangeV[1]};
  dglSurfaceSetRange(ball, u, v);
  const double corners[][3] = {{u[0], v[0]}, {u[0], v[1]}, {u[1], v[1]}, {u[1], v[0]}};
  dglLoop* loop = dglLoopCreate();
  for (int i = 0; i < 4; i++) {
    // The remainder leads the last side back to the first corner, which closes the loop.
    const double *from = corners[i], *to = corners[(i + 1) % 4];
    const double along[3] = {to[0] - from[0], to[1] - from[1], 0};
    dglCurve* side = dglCurveCreateLine(from, along);
    if (i % 2 == 1) side->flags |= DGL_CURVE_POLE;
    // No side gets an edge in space here, only its curve in the parameter plane. The test expects
    // that after writing and loading just the two poles are still without one.
    dglLoopAddEdge(loop, dglEdgeCreate(nullptr, 1, side));
  }
  dvfAssemblyAddFaceWithLoops(file, node, ball, loop);
}

TEST_F(LoadTest, AMergeLosesNothing) {
  // Everything that can be written is asked for, except what these four flags stand for, so that a
  // loss in the merge can't hide behind something that was never written.
  file->outputFlags = ~0u & ~(DVF_OUTPUT_ASCII_OL | DVF_OUTPUT_SINGLE_SHAPE | DVF_OUTPUT_SIDED_1 |
                              DVF_OUTPUT_SIDED_2);
  file->shapeFormat = DVF_SHAPE_OL_V9;
  dvfAssembly* cover = file.addNode(file.addNode(file->top, "box"), "cover");
  ASSERT_EQ(dvfAssemblyReadShapeFile(file.get(), cover, SHAPES "/cover.ol"), 1);
  addPartOfBall(file.get(), cover);
  // The shape goes through a file once before it is counted. The counts then describe what a file
  // keeps, and the comparison at the end shows only what the merge changes.
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), cover->parent), 0);
  ASSERT_EQ(dvfAssemblyLoadShape(file.get(), cover, 0), 1);
  const auto before = countsOf(cover->shape);
  EXPECT_GT(before.at("surfaces"), 0);
  EXPECT_GT(before.at("annotations"), 0);
  EXPECT_EQ(before.at("coedges"), before.at("edges") + 2) << "the ball has poles";
  // Writes the shape that was just loaded for counting, so that the merge starts from the file
  // again.
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), cover->parent), 0);
  cover->parent->mergeChildren = 1;
  dvfAssemblyMergeChildShapes(file.get(), cover->parent, 0);
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), cover->parent), 0);
  // The merged shape belongs to the parent, so it is the parent's file that is read here, and the
  // parent's shape that must have the same counts as the cover had.
  ASSERT_EQ(dvfAssemblyLoadShape(file.get(), cover->parent, 0), 1);
  EXPECT_EQ(countsOf(cover->parent->shape), before);
}

TEST_F(LoadTest, NothingMergesWhenAFileIsDamaged) {
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  // Only the file of bolt can't be found; that of plate is good. Even so, plate must not end up
  // with just its own half, and it must not be marked as merged.
  dvfAssemblySetShapeFileName(bolt, "missing.ol");
  plate->mergeChildren = 1;
  dvfAssemblyMergeChildShapes(file.get(), plate, 0);
  EXPECT_FALSE(plate->shape);
  EXPECT_FALSE(plate->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED);
  EXPECT_EQ(dpgErrorGetLastCode(), 11155);
}

// Returns each number as four bytes, with the lowest byte first, or with the highest first if
// `big` is set. For example, 20 becomes 14 00 00 00 or 00 00 00 14 in hexadecimal.
std::string numbers(std::initializer_list<uint32_t> numbers, bool big = false) {
  std::string bytes;
  for (const uint32_t number : numbers) {
    for (int i = 0; i < 4; i++) bytes += static_cast<char>(number >> 8 * (big ? 3 - i : i));
  }
  return bytes;
}

// A plain file of one section with a copyright notice.
std::string noticeFile(bool big) {
  // kStart is the position of the section, counted from the magic: 10 bytes of magic and the 7
  // numbers up to the section make 10 + 28 = 38. Each record has its tag, the length of what
  // follows, and its content. So the header's length is 20 for five numbers, and that of the
  // notice is 10: four bytes for the 6, which is the length of the text, and six for the text. Any
  // change to the content has to adjust these lengths.
  constexpr uint32_t kHeader = 0x1, kSection = 0x01000002, kCopyright = 0x2A, kStart = 38;
  return (big ? "KVR+OL07BB" : "KVR+OL07BL") +
         numbers({kHeader, 20, 2, 0, kStart, 0x00FFFFFF, 0, kSection, 4, 0, kCopyright, 10, 6},
                 big) +
         std::string("steel", 6) + numbers({0, 0});
}

TEST_F(LoadTest, BothByteOrders) {
  for (const bool big : {false, true}) {
    file.write("notice.ol", noticeFile(big));
    dvfAssembly* node = file.addNode(file->top, "node");
    ASSERT_EQ(dvfAssemblyReadShapeFile(file.get(), node, (file.folder + "/notice.ol").c_str()), 1);
    ASSERT_TRUE(node->shape->copyrights);
    EXPECT_STREQ(node->shape->copyrights->text, "steel");
  }
}

TEST_F(LoadTest, ShapesOfPackagesGetFilesOfTheirOwn) {
  const std::string shape = noticeFile(false);
  // Each shape takes 76 bytes, so the second one starts 76 bytes after the first. The package's
  // table holds the number of shapes and these two offsets, 0 and 76, which count from the end of
  // the table. The positions inside a shape still count from its own magic: both copies say 38,
  // wherever they are in the package.
  const auto second = static_cast<uint32_t>(shape.size());
  const struct {
    const char* name;
    uint16_t index;
    const char* own;
  } cases[] = {{"part.OL", 0, "part_i0.???"}, {"a.ol", 1, "a_i1.???"}, {"xol", 1, "xol_i1.???"}};
  // The new name is the old one without its ending, then "_i" with the index, and an ending that
  // is still open. The ending is recognised in capitals too, and "xol" keeps all its letters
  // because it has no dot. The index of the node becomes 0, since the new file holds a single
  // shape.
  for (const auto& c : cases) {
    file.write(std::string("out/") + c.name, "KVR-PL01" + numbers({2, 0, second}) + shape + shape);
    dvfAssembly* node = file.addNode(file->top, "node");
    dvfAssemblySetShapeFileName(node, c.name);
    node->shapeIndex = c.index;
    ASSERT_EQ(dvfAssemblyLoadShape(file.get(), node, 0), 1);
    EXPECT_STREQ(node->shapeFileName, c.own);
    EXPECT_EQ(node->shapeIndex, 0);
  }
}

TEST_F(LoadTest, OptionsSimplify) {
  // A box has six faces even though the triangle is flat, and a point has none, but loading it
  // still counts as a success. The triangle isn't an exact face, so asking for new triangles
  // leaves its one face in place.
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  const uint32_t flags = file->outputFlags;
  const struct {
    const char* name;
    uint32_t options;
    size_t faces;
  } cases[] = {
      {"as it is", 0, 1},
      {"new triangles", DVF_LOAD_REDIVIDE, 1},
      {"box", DVF_REPLACE_BY_BOX, 6},
      {"point", DVF_REPLACE_BY_POINT, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ASSERT_EQ(dvfAssemblyLoadShape(file.get(), plate, c.options), 1);
    size_t faces = 0;
    dvfForEachContainer(plate->shape, [&](const dvfContainer* container) {
      for (const dglFace* face = container->faces; face; face = face->next) faces++;
    });
    EXPECT_EQ(faces, c.faces);
    // Options hold for one load only. Whatever loading changes in the recipe for them must be back
    // as it was.
    EXPECT_EQ(file->outputFlags, flags);
    dvfAssemblyDeleteShape(plate);
  }
}

TEST_F(LoadTest, HiddenLayersStayOut) {
  const auto add = [&](const char* first, const char* second) {
    dglFace* face = plate->shape->bodies->lods->containers->faces;
    for (const char* layer : {first, second}) {
      if (layer) dpgAttrListAddValue(&face->attributes, dpgLayerKey, dpgStringShare(layer));
    }
  };
  // The face lies on two layers, which is what makes "any is hidden" differ from "all are hidden".
  // With "threads" alone hidden, the first rule drops the face and the second keeps it.
  add("threads", "front");
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  const struct {
    std::vector<const char*> hidden;
    uint32_t options;
    size_t faces;
    // A rule other than 0 wins over DVF_LOAD_ALL_HIDDEN. The last two cases repeat earlier ones
    // with the opposite rule, and so expect the opposite number of faces.
    uint8_t rule = 0;  // of the structure file: 1 all, 2 any
  } cases[] = {
      {{}, DVF_LOAD_VISIBLE, 1},
      {{"threads"}, 0, 1},
      {{"threads"}, DVF_LOAD_VISIBLE, 0},
      {{"threads"}, DVF_LOAD_VISIBLE | DVF_LOAD_ALL_HIDDEN, 1},
      {{"threads", "front"}, DVF_LOAD_VISIBLE | DVF_LOAD_ALL_HIDDEN, 0},
      {{"threads"}, DVF_LOAD_VISIBLE, 1, 1},
      {{"threads"}, DVF_LOAD_VISIBLE | DVF_LOAD_ALL_HIDDEN, 0, 2},
  };
  for (const auto& c : cases) {
    for (const char* layer : c.hidden) dvfFileSetSkipName(file.get(), layer, false);
    file->layerRule = c.rule;
    // Loading succeeds even when no face is left, so the number of faces has to be checked
    // separately.
    ASSERT_EQ(dvfAssemblyLoadShape(file.get(), plate, c.options), 1);
    EXPECT_EQ(boxes(plate).size(), c.faces);
    dvfAssemblyDeleteShape(plate);
    // Shows the layers again, because the file object keeps them hidden for the next case
    // otherwise. The rule needs no such step, as each case sets it.
    for (const char* layer : c.hidden) dvfFileSetSkipName(file.get(), layer, true);
  }
}

// ---- What the options of the structure file ask for

dglFace* faceOf(const dvfAssembly* node) { return node->shape->bodies->lods->containers->faces; }

// Until the job ends, a file that it has written has a temporary name.
TEST_F(LoadTest, MessagesTellTheNameThatPeopleSee) {
  const struct {
    dvfShapeWriter writer;
    const char* output;
  } cases[] = {{dvfWriters.olV4, "bolt.ol"}, {dbgfShapeWrite, "bolt.vgf"}};
  // With this flag both writers make files whose type loading doesn't recognise, which brings
  // about the message that the test looks at.
  file->outputFlags |= DVF_OUTPUT_ASCII_OL;
  for (const auto& c : cases) {
    dvfAssembly* node = file.addNode(file->top, "node");
    dvfAssemblySetShapeFileName(node, "bolt.\?\?\?");
    file.addTriangle(node, 1, 2);
    ASSERT_EQ(c.writer(file.get(), node), 0);
    // The writer is called directly here, so the test itself makes sure that the node is empty
    // before loading.
    dvfAssemblyDeleteShape(node);
    testing::internal::CaptureStderr();
    EXPECT_EQ(dvfAssemblyLoadShape(file.get(), node, 0), 0);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::HasSubstr("type of file for [" + file.folder + "/out/" + c.output + "]"));
    // Starts the next case with new outputs. Without any, files get their final names at once, and
    // the test would no longer tell the two names apart.
    file->outputs.reset();
    dvfFileJoinOutputs(file.get());
  }
}

TEST_F(LoadTest, FindsTheFolderOfEachFormat) {
  file->useSubDirectories = true;
  dvfAssemblySetShapeFileName(plate, "plate.\?\?\?");
  for (const dvfShapeWriter writer : {dvfWriters.ksg, dbgfShapeWrite}) {
    ASSERT_EQ(writer(file.get(), plate), 0);
    // A second node loads the file by the name that plate has after writing, so plate keeps its
    // own shape for the next writer.
    dvfAssembly* node = file.addNode(file->top, "node");
    dvfAssemblySetShapeFileName(node, plate->shapeFileName);
    EXPECT_EQ(dvfAssemblyLoadShape(file.get(), node, 0), 1);
    file->outputs.reset();
    dvfFileJoinOutputs(file.get());
  }
}

TEST_F(LoadTest, FacesAreFoundByTheirIds) {
  dpgAttrListSetId(&faceOf(plate)->attributes, "A12");
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  const uint32_t options = file->optionFlags;
  const struct {
    uint32_t option;
    const char* id;
  } cases[] = {{DVF_OPTION_FACE_IDS, "A12"}, {DVF_OPTION_BORROWED_RECIPE, "12"}, {0, nullptr}};
  // Each case starts from the saved options, so none sees the option of the one before. With
  // DVF_OPTION_BORROWED_RECIPE the id is listed without its first letter, and without either
  // option no ids are listed.
  for (const auto& c : cases) {
    file->optionFlags = options | c.option;
    EXPECT_EQ(dvfAssemblyLoadShape(file.get(), plate, 0), 1);
    file->optionFlags = options;
    // This must stay a reference. The last check of the loop looks at the same list after the
    // shape is deleted, when it must be empty, as its pointers would lead to deleted faces.
    const auto& ids = dvfAssemblyDetailsGet(plate).faceIds;
    ASSERT_EQ(ids.size(), c.id ? 1u : 0u);
    EXPECT_TRUE(!c.id || ids.at(c.id) == faceOf(plate));
    dvfAssemblyDeleteShape(plate);
    EXPECT_TRUE(ids.empty());
  }
}

TEST_F(LoadTest, LightLoadingKnowsTheSize) {
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  file->optionFlags |= DVF_OPTION_BORROWED_RECIPE;
  EXPECT_EQ(dvfAssemblyLoadShape(file.get(), plate, 0), 1);
  file->optionFlags &= ~DVF_OPTION_BORROWED_RECIPE;
  // Minimum first, then maximum: the triangle reaches from 0 to 1 in x and from 0 to 2 in y, and
  // lies in the plane z = 0.
  EXPECT_THAT(plate->shape->octree->bbox, ElementsAre(0, 0, 0, 1, 2, 0));
}

TEST_F(LoadTest, TexturesCanBeIgnored) {
  dappAppearance* oak = dappAppearanceCreate();
  dappAppearanceSetName(oak, "oak");
  dappTexture* picture = dappTextureCreate();
  dappTextureSetName(picture, "oak.png");
  oak->diffuseTexture = dappFileKeep(file->appearances, picture);
  faceOf(plate)->appearance = dappFileKeep(file->appearances, oak);
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  // The plus turns the option into a plain number, so that both elements of the list have the same
  // type. The option is never taken back, so the round without it must come first.
  for (const uint32_t option : {0u, +DVF_OPTION_IGNORE_TEXTURES}) {
    file->optionFlags |= option;
    ASSERT_EQ(dvfAssemblyLoadShape(file.get(), plate, 0), 1);
    // The appearance itself must survive in both rounds; only its texture may be missing.
    ASSERT_TRUE(faceOf(plate)->appearance);
    EXPECT_EQ(faceOf(plate)->appearance->diffuseTexture == nullptr, option != 0);
    dvfAssemblyDeleteShape(plate);
  }
}

TEST_F(LoadTest, StripsKeepTheirVertices) {
  // The four points make a strip of two triangles, which starts at x = 5 and so shares no vertex
  // with the triangle of plate.
  const float points[4][3] = {{5, 0, 0}, {6, 0, 0}, {5, 2, 0}, {6, 2, 0}};
  dotVertex* vertices[4];
  for (int i = 0; i < 4; i++) {
    vertices[i] = dvfAssemblyAddVertex(file.get(), plate, 0, points[i], nullptr, nullptr, nullptr);
  }
  dotGroup* group = faceOf(plate)->tessellation->lods->groups;
  ASSERT_TRUE(dotGroupAddTristrip(plate->shape->octree, group, 4, vertices));
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  for (const uint32_t option : {0u, +DVF_OPTION_KEEP_STRIPS}) {
    file->optionFlags |= option;
    ASSERT_EQ(dvfAssemblyLoadShape(file.get(), plate, 0), 1);
    const dotStrip* strip = faceOf(plate)->tessellation->lods->groups->strips;
    ASSERT_TRUE(strip && strip->first);
    // The strip is there in both rounds, but it counts its four vertices only when strips are to
    // be kept.
    EXPECT_EQ(strip->count, option ? 4u : 0u);
    dvfAssemblyDeleteShape(plate);
  }
}

TEST_F(LoadTest, VerticesGetTheTextureCoordinatesOfTheirPlaces) {
  dpgAttrListSetId(&faceOf(plate)->attributes, "A12");
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  ASSERT_EQ(dvfFileWriteAssemblyShapes(file.get(), bolt), 0);
  // The coordinates are set after writing, so the files don't contain them, and loading has to
  // take them from here.
  file->textureInfo = std::make_shared<dvfTextureInfo>();
  const std::vector<dvfTextureVertex> corners = {{{0, 2, 0}, {}, {0.5, 1}, false},
                                                 {{0, 0, 0}, {}, {0.25, 0}, false},
                                                 {{1, 0, 0}, {}, {0.75, 0}, false}};
  file->textureInfo->meshes["A12"] = {DOT_VERTEX_UV, corners, "3"};
  // A face without an id is looked up by this name instead, which is how bolt gets its
  // coordinates.
  file->textureInfo->meshes["!#F1"] = {DOT_VERTEX_UV, corners, ""};
  ASSERT_EQ(dvfAssemblyLoadShape(file.get(), plate, 0), 1);
  EXPECT_STREQ(dpgAttrListGetMappingVersion(&faceOf(plate)->attributes), "3");
  const dotGroup* group = faceOf(plate)->tessellation->lods->groups;
  ASSERT_TRUE(group->kind & DOT_VERTEX_UV);
  for (const dotVertex* corner : group->triangles->corners) {
    const float* place = corner->coord->pos;
    // This formula gives the values listed above for all three corners. For the corner at (0, 2)
    // it is 0.25 + 0 + 2 / 8 = 0.5, and v is 2 / 2 = 1. Floats hold all of these numbers exactly,
    // so they can be compared without a tolerance.
    EXPECT_EQ(corner->uv[0], 0.25f + place[0] / 2 + place[1] / 8);
    EXPECT_EQ(corner->uv[1], place[1] / 2);
  }
  // The second face has no id, and texture coordinates for only one of its corners.
  ASSERT_EQ(dvfAssemblyLoadShape(file.get(), bolt, 0), 1);
  group = faceOf(bolt)->tessellation->lods->groups;
  ASSERT_TRUE(group->kind & DOT_VERTEX_UV);
  float sum = 0;
  for (const dotVertex* corner : group->triangles->corners) sum += corner->uv[0];
  // Of the listed places, the 3 x 4 triangle has only the corner at the origin, with u = 0.25. The
  // other two corners must get 0, not some leftover value.
  EXPECT_EQ(sum, 0.25f);
}

}  // namespace
