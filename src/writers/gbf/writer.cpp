// Layout, big-endian. The first column gives the sizes of the fields in bytes, the second one their
// contents:
//
//   1        0xFE
//   2 4 2 2  3, 1, 6, 9
//
// Then for each group of triangles in full detail:
//
//   2 2      2, 2
//   4        length of the name, then the name: "G1", "G2" ...
//   2 2      3, 3
//   3 x 4    diffuse colour (single-precision numbers)
//   2 4 2    5, 1, 1
//   4        number of positions, then x, y and z of each
//   4        four times the number of triangles
//   4 x 4    for each triangle: 3, then the indices of its three positions
#include "writers/gbf/writer.h"

#include <bit>
#include <cstdint>
#include <string>
#include <type_traits>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "mesh/dot/vertex.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/shared/meshes.h"
#include "writers/shared/output_file.h"

namespace {

// saveFile gets these codes to report a file that can't be opened or can't be written.
enum : int32_t { CANT_OPEN = 11221, CANT_WRITE = 11222 };

template <class T>
void put(std::string* bytes, T value) {
  // A float is written as its 32-bit pattern, so 0.5 becomes 3f 00 00 00.
  if constexpr (std::is_same_v<T, float>) {
    put(bytes, std::bit_cast<uint32_t>(value));
  } else {
    // Goes from the highest byte to the lowest, whatever the byte order of the machine: the 16-bit
    // number 9 gives 00 09. `shift` must be signed, since the loop ends when it drops below zero.
    for (int shift = 8 * (sizeof(T) - 1); shift >= 0; shift -= 8) {
      *bytes += static_cast<char>(value >> shift);
    }
  }
}
void putShort(std::string* bytes, uint16_t value) { put(bytes, value); }
// Takes a size_t so that sizes can be passed directly, and keeps the low 32 bits.
void putInt(std::string* bytes, size_t value) { put(bytes, static_cast<uint32_t>(value)); }

void putHeader(std::string* bytes) {
  put(bytes, uint8_t{0xFE});
  putShort(bytes, 3);
  putInt(bytes, 1);
  putShort(bytes, 6);
  putShort(bytes, 9);
}

// Appends one group. Positions are numbered first, in the marks of the coordinates, and the
// triangles then refer to these numbers; `number` serves for the name alone.
void putGroup(std::string* bytes, int number, const dotGroup* group, const dvfBody* body) {
  const std::string name = "G" + std::to_string(number);
  putShort(bytes, 2);
  putShort(bytes, 2);
  putInt(bytes, name.size());
  *bytes += name;

  constexpr float kWhite[3] = {1, 1, 1};
  const bool hasColour = group->appearance && group->appearance->material;
  putShort(bytes, 3);
  putShort(bytes, 3);
  for (int i = 0; i < 3; i++) {
    put(bytes, hasColour ? group->appearance->material->diffuse[i] : kWhite[i]);
  }

  const writers::Placement placement(body);
  const std::vector<dotVertex*> corners = writers::trianglesOf(group);
  // Marks live in the mesh and may hold numbers from an earlier group or another writer. All must
  // be cleared before numbering starts, because a mark other than 0 means that the position is
  // already in the list.
  for (const dotVertex* corner : corners) corner->coord->mark = 0;
  std::vector<const dotCoord*> positions;
  for (size_t i = 0; i < corners.size(); i += 3) {
    // Numbers the corners of a triangle from last to first. For a first triangle p, q, r the list
    // becomes r, q, p, and its indices are 2, 1, 0.
    for (const size_t at : {i + 2, i + 1, i}) {
      dotCoord* position = corners[at]->coord;
      if (position->mark) continue;
      positions.push_back(position);
      // The size after the insertion is the index plus 1, which keeps 0 free for "not listed yet".
      position->mark = positions.size();
    }
  }
  putShort(bytes, 5);
  putInt(bytes, 1);
  putShort(bytes, 1);
  putInt(bytes, positions.size());
  for (const dotCoord* position : positions) {
    // movePoint changes its argument, so it gets a copy and the mesh stays as it is.
    float moved[3] = {position->pos[0], position->pos[1], position->pos[2]};
    placement.movePoint(moved);
    for (const float part : moved) put(bytes, part);
  }

  // Each triangle takes four numbers, the count 3 and three indices, so two triangles give 8.
  putInt(bytes, corners.size() / 3 * 4);
  for (size_t i = 0; i < corners.size(); i += 3) {
    // A mirror reverses the direction in which corners run round a triangle. Swapping the last
    // two, 0 1 2 to 0 2 1, restores it.
    const bool turned = placement.isMirror();
    putInt(bytes, 3);
    for (const size_t at : {i, turned ? i + 2 : i + 1, turned ? i + 1 : i + 2}) {
      putInt(bytes, corners[at]->coord->mark - 1);
    }
  }
}

}  // namespace

int dvfGbfShapeWrite(dvfFile* file, dvfAssembly* node) {
  if (!node->shape) return -1;
  const std::string name = writers::shapePath(file, node, DVF_FOLDER_LISTING, "gbf");
  std::string bytes;
  putHeader(&bytes);
  int count = 0;
  for (const writers::MeshSet& set : writers::meshSetsOf(node->shape)) {
    writers::forEachFullGroup(set.levels, [&](const dotGroup* group) {
      // Groups with nothing but lines or points are passed over before `count` grows, so the names
      // "G1", "G2" have no gaps.
      if (!group->triangles && !group->strips && !group->fans) return;
      putGroup(&bytes, ++count, group, set.body);
    });
  }
  if (count == 0) {
    // The flag lets callers tell this success without a file from a normal one.
    node->flags |= DVF_ASSEMBLY_NO_TRIANGLES;
    return 0;
  }
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_FILES,
             "Writing Shape for Assembly [%s] to gbf file [%s]\n", dpgEmptyIfNull(node->name),
             name.c_str());
  const bool good =
      writers::saveFile(file, DVF_OUTPUT_FILE_SHAPE, name, bytes, CANT_OPEN, CANT_WRITE);
  return good ? 0 : -1;
}
