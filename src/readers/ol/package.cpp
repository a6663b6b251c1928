// Layout of a package, with little-endian numbers:
//   8   "KVR-PL01"
//   4   count of shapes
//       for each shape 4 bytes: its offset from the end of this table
//       the shapes, each a whole binary file (reader.cpp)
#include "readers/ol/package.h"

#include <cstring>

#include "foundation/dpg/error.h"
#include "readers/content.h"
#include "readers/ol/context.h"
#include "readers/ol/reader.h"
#include "structure/dvf/assembly/assembly.h"

namespace ol {
namespace {

constexpr int64_t kTableStart = 12;
constexpr int kMagicSize = 10;  // size of the magic of each shape

// Returns the position in the package at which the shape with this index begins, or -1 after
// reporting an error. Indices count from 0.
int64_t findShape(dfuFile* package, const char* name, int32_t index) {
  char magic[8];
  int32_t count = 0, offset = -1;
  if (dfuFileRead(package, sizeof magic, 1, magic) != 0 || memcmp(magic, "KVR-PL01", 8) != 0 ||
      dfuFileRead(package, 1, sizeof count, &count) != 0) {
    return dpgError(11228, 1, "File [%s] not recognised as a Package OL v1 file\n", name);
  }
  if (index < 0 || index >= count) {
    return dpgError(11229, 1, "Give index %d is too great for Package OL file [%s]\n", index, name);
  }
  if (dfuFileSkip(package, int64_t{index} * 4) != 0 ||
      dfuFileRead(package, 1, sizeof offset, &offset) != 0 || offset < 0) {
    return dpgError(11228, 1, "Failed to read offset for index %d in package OL file [%s]\n", index,
                    name);
  }
  return kTableStart + int64_t{count} * 4 + offset;
}

bool readFrom(dfuFile* package, dvfFile* file, dvfAssembly* node, const char* name, int32_t index,
              std::vector<dglMSCurve*>* edges) {
  const int64_t start = findShape(package, name, index);
  if (start < 0) return false;
  char magic[kMagicSize + 1] = {};
  if (dfuFileSeek(package, start, SEEK_SET) != 0 ||
      dfuFileRead(package, kMagicSize, 1, magic) != 0) {
    dpgError(11229, 1, "Failed to read file id of shape index %d in package OL file [%s]\n", index,
             name);
    return false;
  }
  const int version = magic[8] == 'B' ? dol6VersionOf(magic) : 0;
  if (!version) {
    dpgError(11230, 1,
             "Failed to identify file type of shape index %d in package OL file [%s] (%lld,[%s])\n",
             index, name, static_cast<long long>(start), magic);
    return false;
  }
  dfuFileSetByteOrder(package, magic[9] == 'B' ? DFU_SWAP : DFU_PLAIN);
  return readShape(file, node, name, {package, start, version, false}, edges);
}

}  // namespace
}  // namespace ol

int dol6PackageShapeRead(dvfFile* file, dvfAssembly* node, const char* name, int32_t index,
                         std::vector<dglMSCurve*>* edges) {
  if (node->shape) return dpgError(11136, 1, "dol6ShapeRead: Assembly must not have a shape\n");
  dfuFile* package = openShapeFile(file, name);
  if (!package) return dpgError(11227, 1, "Failed to open package ol file [%s]\n", name);
  const bool good = ol::readFrom(package, file, node, name, index, edges);
  dfuFileClose(package);
  return good ? 0 : -1;
}
