// Layout of a binary file. The tenth byte determines the byte order.
//   8   "KVR-OL06" to "KVR-OL09", or, from version 7 on, "KVR+OL07" to "KVR+OL09"
//   2   "B" and the byte order: 'B' for big-endian; in text files "A" and anything
//       header: count; for each section its number, with 0x01000000 when it is compressed, and its
//       offset
//       in some files a version record
//       the sections
//
// A text file is a single stream, and its version record is within the header.
#include "readers/ol/reader.h"

#include <algorithm>
#include <memory>

#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "geometry/dgl/ms_curve.h"
#include "readers/content.h"
#include "readers/ol/context.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/ol/records/tables.h"

namespace ol {
namespace {

constexpr int kMagicSize = 10;
constexpr int32_t kCompressed = 0x01000000;

struct CloseFile {
  void operator()(dfuFile* file) const { dfuFileClose(file); }
};
using OpenFile = std::unique_ptr<dfuFile, CloseFile>;

// ---- The file's head

// Opens a shape file and checks that its first bytes are those of this version. `text` receives
// whether it is a text file. Returns null after reporting an error.
OpenFile open(const dvfFile* file, const char* name, int version, bool* text) {
  OpenFile stream(openShapeFile(file, name));
  if (!stream) {
    dpgError(11137, 1, "Failed to open ol file [%s]\n", name);
    return nullptr;
  }
  char bytes[kMagicSize] = {};
  dfuFileRead(stream.get(), kMagicSize, 1, bytes);
  const char form = bytes[8], order = bytes[9];
  if (dol6VersionOf({bytes, kMagicSize}) != version || (form != 'A' && form != 'B')) {
    dpgError(version == 6 ? 11139 : 11138, 1, "File [%s] not recognised as an OL v%d file\n", name,
             version);
    return nullptr;
  }
  *text = form == 'A';
  if (!*text) dfuFileSetByteOrder(stream.get(), order == 'B' ? DFU_SWAP : DFU_PLAIN);
  return stream;
}

struct Section {
  int32_t number;
  bool compressed;
  int64_t offset;
};

void readVersion(Input& input) {
  VersionRecord record;
  if (!input.read(&record)) return;
  if (record.flags & VersionRecord::MAJOR) input.majorVersion = record.majorVersion;
  if (record.flags & VersionRecord::MINOR) input.minorVersion = record.minorVersion;
  while (input.next() != Tag::end) input.skipUnexpected();
}

// Reads the header, which lists the sections of the file. Returns them in the order of the file,
// without those whose numbers this reader doesn't know.
std::vector<Section> readHeader(const Source& source, Input& input) {
  constexpr int32_t kLastSection = 4;
  HeaderRecord header;
  if (input.next() != Tag::header) {
    input.refuse();
    return {};
  }
  input.read(&header);
  std::vector<Section> sections;
  int64_t start = INT64_MAX;
  for (size_t i = 0; i + 1 < header.sections.size(); i += 2) {
    const int32_t word = header.sections[i], number = word & ~kCompressed;
    if (number < 0 || number > kLastSection) continue;
    const int64_t offset = source.start + header.sections[i + 1];
    sections.push_back({number, (word & kCompressed) != 0, offset});
    start = std::min(start, sections.back().offset);
  }
  // Skip everything before the first section, except the version record. In a text file, that
  // record is inside the header.
  while ((source.text || dfuFileTell(source.stream) < start) && input.next() != Tag::end) {
    input.tag() == Tag::version ? readVersion(input) : input.skipUnexpected();
  }
  return sections;
}

// ---- Sections

// Returns true when the recipe asks for what the section contains. When the file has section 4,
// section 3 isn't needed, since it has the same geometry in lower precision.
bool isWanted(const Reader* reader, const std::vector<Section>& sections, int32_t number) {
  if (number == 2) return wants(reader, DVF_OUTPUT_WIREFRAME | DVF_OUTPUT_ANALYTICAL);
  if (number < 3) return true;
  return wants(reader, DVF_OUTPUT_ANALYTICAL) &&
         (number == 4 || std::none_of(sections.begin(), sections.end(),
                                      [](const Section& section) { return section.number == 4; }));
}

constexpr void (*kSectionReaders[])(Reader*) = {readTables, readTopologySection,
                                                readWireframeSection, readGeometrySection,
                                                readGeometrySection};

void readSection(Reader* reader, const Section& section) {
  Input& input = reader->input;
  SectionRecord record;
  if (input.next() != Tag::section) {
    input.refuse();
  } else if (input.read(&record) && record.number == section.number) {
    kSectionReaders[section.number](reader);
  } else {
    input.refuse();
  }
}

bool findSection(dfuFile* file, const Section& section) {
  if (dfuFileReadReopen(file, 0, section.offset, 0) != 0) {
    dpgError(11125, 1, "Failed to read header of section %d\n", section.number);
    return false;
  }
  if (((file->flags & DFU_COMPRESSED) != 0) != section.compressed) {
    dpgWarning(1, "Section %d compression flag is wrong\n", section.number);
  }
  return true;
}

// Reads the sections in the order of their numbers, since the others refer to the tables in section
// 0. Returns false after reporting an error.
bool readBinarySections(Reader* reader, dfuFile* file, std::vector<Section> sections) {
  std::stable_sort(sections.begin(), sections.end(),
                   [](const Section& a, const Section& b) { return a.number < b.number; });
  for (const Section& section : sections) {
    if (!isWanted(reader, sections, section.number)) continue;
    reader->input.section = section.number;
    if (!findSection(file, section)) return false;
    readSection(reader, section);
  }
  return reader->input.good();
}

bool readTextSections(Reader* reader, const std::vector<Section>& sections) {
  Input& input = reader->input;
  for (const Section& section : sections) {
    input.section = section.number;
    if (isWanted(reader, sections, section.number)) {
      readSection(reader, section);
    } else if (input.next() == Tag::section) {
      input.skip();
    } else {
      input.refuse();
    }
  }
  return input.good();
}

// Stores the edges of the shape in *edges, by their numbers in the file. Edges that nothing uses
// become null.
void takeEdges(Reader* reader, std::vector<dglMSCurve*>* edges) {
  reader->elements.deleteUnused();  // they could hold edges
  *edges = reader->elements.edges;
  std::replace_if(
      edges->begin(), edges->end(), [](const dglMSCurve* edge) { return edge->refCount < 2; },
      nullptr);
}

bool fillShape(dvfFile* file, dvfAssembly* node, const Source& source,
               std::vector<dglMSCurve*>* edges) {
  Input input(source.stream, source.text, source.version);
  Reader reader = {.file = file,
                   .node = node,
                   .shape = dvfAssemblyCreateShape(node),
                   .input = input,
                   .version = source.version,
                   .light = (file->optionFlags & DVF_OPTION_BORROWED_RECIPE) != 0};
  std::vector<Section> sections = readHeader(source, input);
  const bool good =
      input.good() && (source.text ? readTextSections(&reader, sections)
                                   : readBinarySections(&reader, source.stream, sections));
  if (!good) return false;
  resolveElements(&reader);
  completeFaces(&reader);
  if (edges) takeEdges(&reader, edges);
  return true;
}

}  // namespace

bool readShape(dvfFile* file, dvfAssembly* node, const char* name, const Source& source,
               std::vector<dglMSCurve*>* edges) {
  const bool good = fillShape(file, node, source, edges);
  if (!good) {
    dpgError(11138, 1, "File [%s] can't be read\n", name);
    dvfAssemblyDeleteShape(node);
  }
  return good;
}

}  // namespace ol

int dol6VersionOf(std::string_view magic) {
  const int version = magic.size() >= 8 ? magic[7] - '0' : 0;
  const bool known = magic.starts_with("KVR-OL0") || (version > 6 && magic.starts_with("KVR+OL0"));
  return known && version >= 6 && version <= 9 ? version : 0;
}

int dol6ReadShapeFile(dvfFile* file, dvfAssembly* node, const char* name, int version,
                      std::vector<dglMSCurve*>* edges) {
  if (node->shape) return dpgError(11136, 1, "dol6ShapeRead: Assembly must not have a shape\n");
  bool text = false;
  const ol::OpenFile stream = ol::open(file, name, version, &text);
  if (!stream || !ol::readShape(file, node, name, {stream.get(), 0, version, text}, edges)) {
    return -1;
  }
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "File read completed\n");
  return 0;
}
