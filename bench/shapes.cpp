// Reads a million triangles from a shape file. For comparison it decompresses the file without
// reading the records, and reads the same triangles with libassimp if libassimp-dev is installed.
// That library gets them as binary PLY and merges equal vertices, as our reader does.
#include <benchmark/benchmark.h>

#include <cmath>
#include <fstream>

#include "foundation/dfu/file.h"
#include "foundation/dpg/pool.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/face.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/strip.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "platform/plat/test_folder.h"
#include "readers/ol/reader.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/ol/writer.h"
#ifdef ASSIMP
#include <assimp/postprocess.h>
#include <assimp/scene.h>

#include <assimp/Importer.hpp>
#endif

namespace {

// The test shape is a wavy sheet with this number of squares along each side. A square has two
// triangles.
constexpr int kSide = 708;

// Six floats without padding, 24 bytes. writePly() writes arrays of this type as they lie in
// memory, so the order of the members must match the properties in the PLY header.
struct Corner {
  float position[3];
  float normal[3];
};

// The height is sin(x) * cos(y). The slopes are its partial derivatives, and the normal is
// (-slopeX, -slopeY, 1) scaled to length 1. For i = k = 0 the slopes are 1 and 0, the length is
// 1.414 and the normal is (-0.707, 0, 0.707). The length is at least 1, so the division cannot
// fail. Equal arguments give equal floats, which lets corners shared by squares be merged.
Corner cornerAt(int i, int k) {
  const float x = i * 0.1f, y = k * 0.1f;
  const float slopeX = std::cos(x) * std::cos(y), slopeY = -std::sin(x) * std::sin(y);
  const float length = std::sqrt(slopeX * slopeX + slopeY * slopeY + 1);
  return {{x, y, std::sin(x) * std::cos(y)}, {-slopeX / length, -slopeY / length, 1 / length}};
}

// Builds the sheet in memory, writes it to a temporary folder and then drops the shape, so that a
// benchmark starts with a node that has only the name of its file. The folder is declared first:
// it exists before the constructor's body needs its path, and outlives the body of the destructor.
class Sheet {
 public:
  Sheet() {
    dvfInit();
    file.recipe = &recipe;
    file.outputDirectory = folder.path.c_str();
    file.appearances = dappFileCreate();
    file.outputFlags = DVF_OUTPUT_TESSELLATION;
    node = dvfAssemblyCreate();
    // The same name as in path(), through which the benchmarks open the file.
    dvfAssemblySetShapeFileName(node, "sheet.ol");
    addFace(dvfAssemblyCreateShape(node));
    dotGroupOptimise(node->shape->octree, kLodEvery);
    if (dvfOlWriteV9(&file, node) != 0) abort();
    dvfAssemblyDeleteShape(node);
  }
  ~Sheet() {
    dvfAssemblyDelete(node);
    dappFileDelete(file.appearances);
    // Comes last, when the node and the appearances have been deleted.
    dpgPurge();
  }
  std::string path() const { return folder.path + "sheet.ol"; }

  TestFolder folder;
  drcpFile recipe = {};
  dvfFile file = {};
  dvfAssembly* node;

 private:
  // Makes one face with one level of detail and one group. With 708 squares along each side this
  // gives 709 * 709 = 502,681 vertices and 2 * 708 * 708 = 1,002,528 triangles.
  static void addFace(dvfShape* shape) {
    dotLodSet* set = dotLodSetCreate();
    dotOctreeAddLodSet(shape->octree, set);
    dotGroup* group = dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr),
                                     nullptr, DOT_VERTEX_NORMAL);
    std::vector<dotVertex*> corners;
    for (int i = 0; i <= kSide; i++) {
      for (int k = 0; k <= kSide; k++) {
        const Corner corner = cornerAt(i, k);
        corners.push_back(dotOctreeInsertVertex(shape->octree, DOT_VERTEX_NORMAL, corner.position,
                                                corner.normal, nullptr, nullptr, nullptr));
      }
    }
    for (int i = 0; i < kSide; i++) {
      for (int k = 0; k < kSide; k++) {
        // Corners lie in rows of kSide + 1, so v[1] is the next corner in k and v[kSide + 1] the
        // next in i. For i = 1, k = 0 the index is 709. Both triangles run counterclockwise seen
        // from +z, which agrees with the normals.
        dotVertex** v = &corners[i * (kSide + 1) + k];
        dotGroupAddTriangle(shape->octree, group, v[0], v[kSide + 1], v[1]);
        dotGroupAddTriangle(shape->octree, group, v[1], v[kSide + 1], v[kSide + 2]);
      }
    }
    dglFace* face = dglFaceCreate();
    dglFaceSetTessellation(face, set);
    dvfBody* body = dvfShapeFindBody(shape, DVF_BODY_SOLID, 0, nullptr);
    dvfContainerAddFace(dvfBodyLodGetContainer(dvfBodyGetLod(body, 0), 0), face);
  }
};

void loadShape(benchmark::State& state) {
  Sheet sheet;
  for (auto _ : state) {
    if (dol6ReadShapeFile(&sheet.file, sheet.node, sheet.path().c_str(), 9) != 0) abort();
    // Counting and deleting are not timed. The deletion must still happen in each iteration, so
    // that the next one reads into a node without a shape.
    state.PauseTiming();
    const dglFace* face = sheet.node->shape->bodies->lods->containers->faces;
    // Looks at the first group only, which is enough for a sheet built with a single group.
    state.counters["triangles"] = face->tessellation->lods->groups->triangleCount;
    dvfAssemblyDeleteShape(sheet.node);
    state.ResumeTiming();
  }
}
BENCHMARK(loadShape)->Unit(benchmark::kMillisecond);

void inflateShape(benchmark::State& state) {
  // The position of the table of sections in a shape file: behind the file's first ten bytes, the
  // head of the header record and the number of sections.
  constexpr int64_t kSectionTable = 10 + 8 + 4;
  Sheet sheet;
  std::vector<char> bytes(1 << 16);
  for (auto _ : state) {
    dfuFile* file = dfuFileOpenRead(sheet.path().c_str(), nullptr, 0);
    int32_t table[4];  // number and offset of sections 0 and 1
    dfuFileSkip(file, kSectionTable);
    dfuFileRead(file, 4, sizeof *table, table);
    // The table holds pairs, so the offsets are at the odd indices.
    for (const int32_t offset : {table[1], table[3]}) {
      dfuFileReadReopen(file, 0, offset, 0);
      // Each block overwrites the last one, and nothing looks at the content. The loop ends with
      // the first result other than 0.
      while (dfuFileRead(file, bytes.size(), 1, bytes.data()) == 0) {}
    }
    dfuFileClose(file);
  }
}
BENCHMARK(inflateShape)->Unit(benchmark::kMillisecond);

#ifdef ASSIMP
void writePly(const std::string& path) {
  std::ofstream file(path, std::ios::binary);
  // Six corners for each square, 3,007,584 in all: the triangles share no vertices here, and the
  // importer has to merge them.
  const int corners = 6 * kSide * kSide;
  file << "ply\nformat binary_little_endian 1.0\nelement vertex " << corners;
  for (const char* name : {"x", "y", "z", "nx", "ny", "nz"}) file << "\nproperty float " << name;
  file << "\nelement face " << corners / 3
       << "\nproperty list uchar int vertex_indices\nend_header\n";
  for (int i = 0; i < kSide; i++) {
    for (int k = 0; k < kSide; k++) {
      // The same two triangles in the same direction as in addFace(). The raw floats fit the
      // header's "binary_little_endian" only on a little-endian machine.
      const Corner v[] = {cornerAt(i, k),     cornerAt(i + 1, k), cornerAt(i, k + 1),
                          cornerAt(i, k + 1), cornerAt(i + 1, k), cornerAt(i + 1, k + 1)};
      file.write(reinterpret_cast<const char*>(v), sizeof v);
    }
  }
  for (int32_t first = 0; first < corners; first += 3) {
    const int32_t triangle[] = {first, first + 1, first + 2};
    // A face is one byte with the number of corners, then three 32-bit indices: 13 bytes without
    // padding.
    file.put(3).write(reinterpret_cast<const char*>(triangle), sizeof triangle);
  }
}

void loadPlyWithAssimp(benchmark::State& state) {
  const TestFolder folder;
  writePly(folder.path + "sheet.ply");
  for (auto _ : state) {
    auto importer = std::make_unique<Assimp::Importer>();
    // The importer owns the scene, so the number of faces must be read before reset(). Destroying
    // both happens while the timer is paused.
    const aiScene* scene =
        importer->ReadFile(folder.path + "sheet.ply", aiProcess_JoinIdenticalVertices);
    if (!scene) abort();
    state.PauseTiming();
    state.counters["triangles"] = scene->mMeshes[0]->mNumFaces;
    importer.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(loadPlyWithAssimp)->Unit(benchmark::kMillisecond);
#endif

}  // namespace
