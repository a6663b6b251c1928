// Passes damaged input to the readers of the foundation, see fuzz.h.
#include "foundation/fuzz/fuzz.h"

#include "foundation/dfu/parse.h"
#include "foundation/dfu/xml.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/regex.h"
#include "foundation/dreg/registry.h"

namespace {

namespace fs = std::filesystem;
using fuzz::below, fuzz::folder, fuzz::randomBits;

// Set by makeReaders before any sample is built, since compress() and zipSample() write to this
// file too.
std::string input;  // name of the file with the damaged input

// abort() runs no destructors, so the test folder stays, with the input that broke the rule.
void check(bool holds, const char* what) {
  if (holds) return;
  fprintf(stderr, "Wrong: %s\n", what);
  abort();
}

void store(const std::string& bytes) { fuzz::store(input, bytes); }

// Returns the compressed form of a text by writing it to the input file and loading the raw bytes
// back, so that damage also hits the compressed data.
std::string compress(const std::string& text) {
  dfuFile* file = dfuFileOpenWrite(input.c_str(), DFU_COMPRESSED);
  dfuFileWriteString(file, text.c_str());
  dfuFileClose(file);
  return fuzz::load(input);
}

// ---- Readers

void readXml(const std::string& bytes) {
  static dfuKeyword names[] = {{1, 0, "part"}, {2, 0, "id"}, {3, 0, "a"}, {0, 0, ""}};
  store(bytes);
  dfuFile* file = dfuXmlFileOpen(input.c_str(), nullptr, 0, names);
  if (!file) return;
  // The limit of three errors ends the loop even if the reader never reaches the end of a damaged
  // file.
  for (int errors = 0; errors < 3;) {  // a caller may continue after an error
    const int32_t type = dfuXmlTokenRead(file);
    if (type == DFU_XML_END_OF_INPUT) break;
    if (type == DFU_XML_ERROR) errors++;
    dfuXmlError(file, type, 1);
  }
  dfuFileClose(file);
}

void readTokens(const std::string& bytes) {
  static dfuKeyword names[] = {{257, 0, "begin"}, {258, 0, "end"}, {0, 0, ""}};
  // The choice below draws from the shared generator, so a seed repeats the flags as well as the
  // bytes.
  constexpr uint32_t kFlags[] = {0, DFU_IGNORE_CASE, DFU_ESCAPES, DFU_ESCAPES | DFU_JOIN_STRINGS};
  store(bytes);
  dfuFile* file =
      dfuFileParseOpen(input.c_str(), nullptr, kFlags[below(4)], nullptr, nullptr, nullptr, names);
  if (!file) return;
  dfuFileParseAddComment(file, "/*", "*/");
  dfuFileParseAddComment(file, "#", nullptr);
  int32_t numbers[3];
  while (dfuFileParseSkip(file) == 0) {
    dfuFileParseIntArray(file, 3, numbers);
    dfuFileParsePushBack(file);
  }
  dfuFileClose(file);
}

void readRegistry(const std::string& bytes) {
  store(bytes);
  dregNode* root = dregOpen(nullptr, input.c_str());
  if (!root) return;
  dregNode* copy = dregCopy(root);
  dregExport(copy, (folder + "export").c_str());
  fs::remove(folder + "export");
  dregClose(copy);
  dregClose(root);
}

// Here the damaged bytes are the pattern, and the text is fixed. The pattern is compiled from
// memory; storing it only leaves a copy to look at after a fault.
void matchRegex(const std::string& bytes) {
  static const std::string text = "part_12.prt.3 aabbaabb\nPART x{2}";
  store(bytes);
  meRegex expression;
  if (meRegexComp(&expression, bytes.c_str(), below(2)) != ME_REGEX_OK) return;
  const int length = static_cast<int>(text.size());
  if (meRegexExec(&expression, text.c_str(), length, 0, length, randomBits() & 0xF)) {
    const meRegexGroup match = expression.groups[0];
    // The text has 32 bytes, so a match from 30 to 33 would fail this check.
    check(match.start >= 0 && match.start <= match.end && match.end <= length, "place of a match");
  }
}

void unpack(const std::string& bytes) {
  store(bytes);
  // The target lies one level below "out" so that an entry that climbs out of it can be seen:
  // "../x" would land beside "target" and make the count below 2 instead of 1.
  const std::string out = folder + "out/target";
  fs::create_directories(out);
  char** paths = nullptr;
  int32_t count = 0;
  dfuUnzip(input.c_str(), out.c_str(), &paths, &count);
  for (int32_t i = 0; i < count; i++) free(paths[i]);
  free(paths);
  const auto beside = fs::directory_iterator(folder + "out");
  check(std::distance(begin(beside), end(beside)) == 1, "a file outside the target folder");
  // Removes everything unpacked, so the next round counts from an empty folder.
  fs::remove_all(folder + "out");
}

// ---- Samples

std::string zipSample() {
  fs::create_directories(folder + "in/sub");
  std::ofstream(folder + "in/a.txt") << std::string(300, 'a') << "0123456789";
  std::ofstream(folder + "in/sub/b.txt") << "text";
  dfuZipCreate((folder + "in").c_str(), input.c_str());
  return fuzz::load(input);
}

// Builds the samples while the input file is still free for use. The rounds take the readers in
// turn: with five of them, round 7 goes to index 2, the registry. Its sample names the input file
// in its own "#include" line.
std::vector<fuzz::Reader> makeReaders() {
  input = folder + "input";
  const std::string xml =
      "<?xml version=\"1.0\"?>\n<!-- a --><part id=\"&#65;&lt;1\" a=2>text &amp; more<a id=\"\"/>"
      "\n</part><a />";
  const std::string tokens =
      "begin 1 -2.5e+3 0x1F 1.5D3 \"a\\x41\\101\\n\" /* c */ \"b\" {word, #c\n end} -. 'x'\n";
  return {
      {"xml", readXml, {xml, compress(xml)}},
      {"tokens", readTokens, {tokens, compress(tokens)}},
      {"registry",
       readRegistry,
       {"; c\na/b/c=1\na/b[x/y]/d=${HOME}\\\\x\n#include=" + input + "\ne=\n\x1a"}},
      {"regex",
       matchRegex,
       {"\\(a\\|b+\\)*\\1\\{2,3\\}c?", "^[a-z_]+\\.[^0-9]*$", "\\<part\\>\\|\\`x\\'",
        "\\x41\\w\\W"}},
      {"zip", unpack, {zipSample()}},
  };
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
