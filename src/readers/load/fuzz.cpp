// Tests readers with damaged shape files of every format: foundation/fuzz/fuzz.h.
//
// In a binary file, the sections are damaged before they are compressed. Afterwards they are found
// by their first bytes and stored uncompressed, so that damage in one section doesn't hide the
// others.
#include "foundation/fuzz/fuzz.h"

#include <cstring>

#include "foundation/dfu/file.h"
#include "foundation/dpg/pool.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/edge_style.h"
#include "readers/content.h"
#include "readers/load/load.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/ksg/writer.h"
#include "writers/ol/records/tag.h"
#include "writers/ol/writer.h"
#include "writers/ol4/writer.h"

namespace {

// ---- Binary files

constexpr size_t kMagicSize = 10;

std::string bytesOf(std::initializer_list<uint32_t> numbers) {
  return {reinterpret_cast<const char*>(numbers.begin()), numbers.size() * sizeof(uint32_t)};
}

std::string sectionStart() { return bytesOf({ol::word(ol::Tag::section), 4}); }

// Returns the beginning of a shape file and all its sections, which are uncompressed, one after
// another.
std::string inflated(const std::string& file) {
  const std::string path = fuzz::folder + "sample";
  fuzz::store(path, file);
  std::string bytes = file.substr(0, kMagicSize);
  dfuFile* stream = dfuFileOpenRead(path.c_str(), nullptr, 0);
  dfuFileReadReopen(stream, 0, static_cast<int64_t>(file.find("\x1F\x8B\x08")), 0);
  for (int next; (next = dfuFileReadChar(stream)) >= 0;) bytes += static_cast<char>(next);
  dfuFileClose(stream);
  return bytes;
}

std::string assembled(const std::string& bytes) {
  std::vector<uint32_t> starts;
  for (size_t at = bytes.find(sectionStart()); at < bytes.size();
       at = bytes.find(sectionStart(), at + 1)) {
    starts.push_back(static_cast<uint32_t>(at));
  }
  const auto count = static_cast<uint32_t>(starts.size());
  std::string header = bytesOf({ol::word(ol::Tag::header), 4 + 8 * count, count});
  for (const uint32_t start : starts) {
    uint32_t number = 0;
    if (start + 12 <= bytes.size()) memcpy(&number, &bytes[start + 8], sizeof number);
    header += bytesOf({number, start + 12 + 8 * count});
  }
  return bytes.substr(0, std::min(bytes.size(), kMagicSize)) + header +
         bytes.substr(std::min(bytes.size(), kMagicSize));
}

// ---- A node in a structure file without a job

class Job {
 public:
  explicit Job(bool text = false) {
    file.recipe = &recipe;
    file.outputDirectory = fuzz::folder.c_str();
    file.appearances = dappFileCreate();
    file.edgeStyles = dglEdgeLineStyleListCreate();
    file.outputFlags = text ? ~0u : ~0u & ~DVF_OUTPUT_ASCII_OL;
    node = dvfAssemblyCreate();
    dvfAssemblySetShapeFileName(node, "copy.ol");
    std::filesystem::remove(fuzz::folder + "copy.ol");
  }
  ~Job() {
    dvfAssemblyDelete(node);
    dappFileDelete(file.appearances);
    dglEdgeLineStyleListDelete(file.edgeStyles);
    dpgPurge();
  }
  Job(const Job&) = delete;

  drcpFile recipe = {};
  dvfFile file = {};
  dvfAssembly* node;
};

// Passes a damaged shape file to its reader. If a shape could be read, it is written again, which
// must not crash either. With kText, `bytes` is a text file, else a binary file whose sections are
// still uncompressed.
template <bool kText>
void read(const std::string& bytes) {
  const std::string path = fuzz::folder + "input";
  fuzz::store(path, kText ? bytes : assembled(bytes));
  Job job;
  if (dvfAssemblyReadShapeFile(&job.file, job.node, path.c_str()))
    dvfOlWriteV9(&job.file, job.node);
}

// Passes a damaged shape file to its reader. If a shape could be read, kWriter writes it again,
// which must not crash either. This is for file formats without sections, so `bytes` is the whole
// file as it is.
template <dvfShapeWriter kWriter>
void readPlain(const std::string& bytes) {
  const std::string path = fuzz::folder + "input";
  fuzz::store(path, bytes);
  Job job;
  if (dvfAssemblyReadShapeFile(&job.file, job.node, path.c_str())) kWriter(&job.file, job.node);
}

// ---- Samples

void addDatums(Job* job) {
  constexpr double kOrigin[3] = {0, 0, 0}, kX[3] = {1, 0, 0}, kZ[3] = {0, 0, 1};
  dvfContainer* container = job->node->shape->bodies->lods->containers;
  dvfContainerAddPoint(container, dvfPointCreate(kX));
  dvfContainerAddDatumCsys(container, dvfDatumCsysCreate(kOrigin, kX, nullptr, kZ, false));
  dvfDatumAxis* axis = dvfDatumAxisCreate(kOrigin, kZ, true);
  dvfDatumAxisSetStyle(
      axis, dglEdgeLineStyleListAdd(job->file.edgeStyles, dglEdgeLineStyleCreate(0, nullptr, 0)));
  dvfContainerAddDatumAxis(container, axis);
}

// Returns a valid shape file for the tests: a part with exact geometry and annotations. `mode`
// chooses the file's version (see dvfOlWrite), `text` a text file instead of a binary one.
// `options` are the flags DVF_OPTION_... with which it is written.
std::string sample(int mode, bool text, uint32_t options = 0) {
  Job job(text);
  job.file.optionFlags = options;
  if (!dvfAssemblyReadShapeFile(&job.file, job.node, SHAPES "/cover.ol")) abort();
  addDatums(&job);
  if (dvfOlWrite(&job.file, job.node, mode) != 0) abort();
  const std::string bytes = fuzz::load(fuzz::folder + "copy.ol");
  return text ? bytes : inflated(bytes);
}

// Returns the file that `writer` writes for the shape in the file `shape`. The part from `start` on
// is uncompressed.
std::string plainSample(const char* shape, dvfShapeWriter writer, size_t start) {
  Job job;
  if (!dvfAssemblyReadShapeFile(&job.file, job.node, shape)) abort();
  if (writer(&job.file, job.node) != 0) abort();
  const std::string path = fuzz::folder + "copy.ol";
  std::string bytes = fuzz::load(path).substr(0, start), rest;
  dfuFile* stream = dfuFileOpenRead(path.c_str(), nullptr, 0);
  if (start) dfuFileReadReopen(stream, 0, static_cast<int64_t>(start), 0);
  if (!readRest(stream, &rest)) abort();
  dfuFileClose(stream);
  return bytes + rest;
}

std::vector<fuzz::Reader> makeReaders() {
  dvfInit();
  fuzz::Reader binary = {"binary", read<false>, {}}, text = {"text", read<true>, {}};
  for (const int mode : {1, 4, 5, 6}) {
    binary.samples.push_back(sample(mode, false));
    text.samples.push_back(sample(mode, true));
  }
  binary.samples.push_back(sample(6, false, DVF_OPTION_DOUBLE_PRECISION | DVF_OPTION_HOST_EDGES));
  binary.samples.push_back(inflated(fuzz::load(SHAPES "/surfaces.ol")));  // surfaces of every kind
  constexpr size_t kKsgHeader = 25;
  fuzz::Reader ksg = {"ksg", readPlain<dvfKsgShapeWrite>, {}};
  fuzz::Reader ol4 = {"ol4", readPlain<dvfOlWriteV4>, {}};
  for (const char* shape : {SHAPES "/cover.ol", SHAPES "/surfaces.ol"}) {
    ksg.samples.push_back(plainSample(shape, dvfKsgShapeWrite, kKsgHeader));
    ol4.samples.push_back(plainSample(shape, dvfOlWriteV4, 0));
  }
  return {binary, text, ksg, ol4};
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
